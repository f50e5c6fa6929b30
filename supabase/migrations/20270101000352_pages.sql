-- The site's own words: its welcome, a notice on the home page, and pages that the town's editors write.

-- An empty text means the normal wording.
create table app.site_texts (
  only_row       boolean primary key default true check (only_row),
  welcome_title  text not null default '',
  welcome_text   text not null default '',
  tagline        text not null default '',
  notice_enabled boolean not null default false,
  notice_title   text not null default '',
  notice_body    text not null default ''
);
insert into app.site_texts default values;

create table app.site_pages (
  id         uuid primary key,
  title      text not null,
  body       text not null,
  link_label text not null,
  link       text not null,
  published  boolean not null,
  in_menu    boolean not null,
  created_at timestamptz not null default now()
);

-- Counts what was published, so that every open page hears of it and reads it anew.
create table public.tav_site_edition (
  id     int primary key default 1 check (id = 1),
  number int not null default 1
);
insert into public.tav_site_edition default values;
alter table public.tav_site_edition enable row level security;
create policy "everyone reads" on public.tav_site_edition for select to anon, authenticated using (true);
grant select on public.tav_site_edition to anon, authenticated;
alter publication supabase_realtime add table public.tav_site_edition;

create function app.count_edition() returns trigger
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  update tav_site_edition set number = number + 1 where true;
  return null;
end $$;
create trigger count_edition after update on app.site_texts for each statement execute function app.count_edition();
create trigger count_edition after insert or update on app.site_pages
  for each statement execute function app.count_edition();

create function app.site_settings() returns jsonb
language sql stable security definer set search_path = public, app, pg_temp as $$
  select to_jsonb(t) - 'only_row' from site_texts t
$$;

-- Visitors too. The page compares it as text: nothing in it changes by itself.
-- A page that has it all keeps it, and says so by the `mark` of what it has: then the answer is null.
create function public.tav_site_public_content(p_known text default null) returns jsonb
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
declare
  content jsonb := jsonb_build_object('settings', app.site_settings(), 'pages', (
    select coalesce(jsonb_agg(to_jsonb(p) - array['published', 'created_at'] order by created_at, id), '[]')
    from site_pages p where published
  ));
  mark text := md5(content::text);
begin
  return case when mark is distinct from p_known then content || jsonb_build_object('mark', mark) end;
end $$;
grant execute on function public.tav_site_public_content to anon, authenticated;

create function app.site_list() returns jsonb
language sql stable security definer set search_path = public, app, pg_temp as $$
  select jsonb_build_array(jsonb_build_object('kind', 'settings', 'settings', app.site_settings())) || (
    select coalesce(jsonb_agg(to_jsonb(p) - 'created_at' || '{"kind": "page"}' order by created_at, id), '[]')
    from site_pages p
  )
$$;

-- What is not among them stays as it is.
create function app.save_site_texts(p_texts jsonb) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  texts jsonb := app.site_settings() || p_texts;
begin
  if jsonb_typeof(p_texts) is distinct from 'object' then
    raise exception 'There is no text to publish.';
  end if;
  update site_texts set
    welcome_title = app.typed(texts, 'welcome_title', 'The welcome heading', 0, 140),
    welcome_text = app.typed(texts, 'welcome_text', 'The welcome message', 0, 600),
    tagline = app.typed(texts, 'tagline', 'The tagline', 0, 140),
    notice_enabled = coalesce((texts ->> 'notice_enabled')::boolean, false),
    notice_title = app.typed(texts, 'notice_title', 'The notice heading', 0, 140),
    notice_body = app.typed(texts, 'notice_body', 'The notice message', 0, 2000)
  where only_row;
  perform app.note_work('published', 'website text');
end $$;

create function app.save_site_page(p_page jsonb) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  insert into site_pages (id, title, body, link_label, link, published, in_menu)
  values (
    coalesce(nullif(p_page ->> 'id', '')::uuid, gen_random_uuid()),
    app.typed(p_page, 'title', 'The title', 1, 140),
    app.typed(p_page, 'body', 'The details', 1, 10000),
    app.typed(p_page, 'link_label', 'The button text', 0, 60),
    app.typed_link(p_page, 'link', 'The website link', 0),
    coalesce((p_page ->> 'published')::boolean, false),
    coalesce((p_page ->> 'in_menu')::boolean, false)
  )
  on conflict (id) do update set
    title = excluded.title, body = excluded.body, link_label = excluded.link_label, link = excluded.link,
    published = excluded.published, in_menu = excluded.in_menu;
  perform app.note_work(
    case when (p_page ->> 'published')::boolean then 'published a page' else 'saved a draft' end, p_page ->> 'title');
end $$;

create function app.hide_site_page(p_page uuid) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  hidden text;
begin
  update site_pages set published = false where id = p_page returning title into hidden;
  if hidden is null then
    raise exception 'This page is no longer here.';
  end if;
  perform app.note_work('hid a page', hidden);
end $$;

create or replace function app.staff_site(p_action text, p_data jsonb) returns jsonb
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  if p_action = 'site_list' then
    return app.site_list();
  elsif p_action = 'page_hide' then
    perform app.hide_site_page((p_data ->> 'id')::uuid);
  elsif p_data ->> 'kind' = 'page' then
    perform app.save_site_page(p_data);
  else
    perform app.save_site_texts(p_data -> 'settings');
  end if;
  return null;
end $$;
