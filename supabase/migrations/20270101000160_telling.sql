-- E-mail ----------------------------------------------------------------------------------------------------

-- Letters wait here for the server function that sends them.
create table app.mail_outbox (
  id         uuid primary key default gen_random_uuid(),
  recipient  text not null,
  subject    text not null,
  body       text not null,
  -- The query that stops such letters, on the site's address: `email-off=…&what=…`.
  stop       text,
  created_at timestamptz not null default now(),
  attempts   int not null default 0,
  -- When it is to be sent, or tried again; null when nothing more is to be done.
  try_at     timestamptz default now(),
  sent_at    timestamptz,
  -- What the mail service said last when it did not take the letter.
  error      text
);
create index on app.mail_outbox (try_at) where try_at is not null;
create index on app.mail_outbox (created_at);

create function app.queue_mail(p_to text, p_subject text, p_body text, p_stop text default null) returns uuid
language sql security definer set search_path = public, app, pg_temp as $$
  insert into mail_outbox (recipient, subject, body, stop) values (p_to, p_subject, p_body, p_stop) returning id
$$;

-- Whether the site has the key of its mail service.
create function app.mail_ready() returns boolean
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
begin
  return exists (
    select from vault.decrypted_secrets where name = 'resend_api_key' and trim(decrypted_secret) <> ''
  );
end $$;


-- Telling a member's open pages -----------------------------------------------------------------------------
-- Pages do not ask again and again whether a message, a call or an invitation has come. Whatever writes one says
-- app.tell(array[receiver], 'chat'), and the receiver's open pages ask then.

-- One row a member, heard through the change feed. It holds a mark for each topic, another one with every telling, so
-- that a page that was away learns what it missed. Counts would repeat themselves once the database was put back to an
-- earlier hour. A deleted row tells everybody its key, which is a random one.
create table public.tav_told (
  id        uuid primary key default gen_random_uuid(),
  member_id uuid not null unique references auth.users on delete cascade,
  topics    jsonb not null default '{}'
) with (fillfactor = 50);
alter table public.tav_told enable row level security;

create policy "the member reads" on public.tav_told for select to authenticated
  using (member_id = (select auth.uid()));
grant select on public.tav_told to authenticated;

-- What the running transaction has to tell; empty between transactions.
create table app.tellings (
  id      bigint generated always as identity primary key,
  members uuid[] not null,
  topic   text not null check (topic ~ '^[a-z]{1,20}$')
);

create function app.tell(p_members uuid[], p_topic text) returns void
language sql security definer set search_path = public, app, pg_temp as $$
  insert into tellings (members, topic) values (p_members, p_topic)
$$;

-- Told at the very end, all at once and in one order: two transactions that tell the same members never wait for
-- each other in a circle, and nobody is told twice.
create function app.tell_pages() returns trigger
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  -- The first of many has told for all.
  if not exists (select from tellings where id = new.id) then
    return null;
  end if;
  -- Each page that is told asks for something: nobody keeps the town's pages busy.
  perform app.keep_pace('news', 600, '1 minute');
  with taken as (
    delete from tellings where true returning members, topic
  ),
  news as (
    select u.id, array_agg(distinct topic) as topics
    from taken cross join unnest(members) member join auth.users u on u.id = member
    group by u.id order by u.id
  )
  insert into tav_told as told (member_id, topics)
  select id, (select jsonb_object_agg(topic, random()) from unnest(topics) topic) from news
  on conflict (member_id) do update set topics = told.topics || excluded.topics;
  return null;
end $$;
create constraint trigger tell_pages after insert on app.tellings
  deferrable initially deferred for each row execute function app.tell_pages();


-- Change feed -----------------------------------------------------------------------------------------------

alter publication supabase_realtime add table
  public.threads, public.replies, public.profiles, public.warnings, public.bans, public.tav_told;
