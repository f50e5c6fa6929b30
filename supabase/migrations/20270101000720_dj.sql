-- The DJ Booth: moderators play music to each other live. Sound goes through a room that `tavro-dj` opens for whoever may
-- enter.

create table public.tav_dj_shows (
  id          uuid primary key default gen_random_uuid(),
  title       text not null check (char_length(title) between 3 and 100),
  description text not null default '' check (char_length(description) <= 500),
  status      text not null default 'pending' check (status in (
                'pending', 'approved', 'live', 'declined', 'cancelled', 'ended')),
  host_id     uuid not null references auth.users on delete cascade,
  -- The host's last sign of life while the show runs.
  last_seen   timestamptz,
  -- Everybody who listens is told while the DJ records.
  recording   boolean not null default false,
  created_at  timestamptz not null default now()
);
create index on public.tav_dj_shows (host_id, created_at desc);
create index on public.tav_dj_shows (created_at desc) where status in ('pending', 'live');
alter table public.tav_dj_shows enable row level security;

create policy "hosts, listeners and who approves read" on public.tav_dj_shows for select to authenticated
  using (
    host_id = (select auth.uid())
    or status = 'live' and (select app.is_moderator())
    or status = 'pending' and (select app.is_site_admin())
  );
grant select on public.tav_dj_shows to authenticated;

-- Site admins find in their inbox which shows wait for their yes.
create view app.alerts_dj as
  select 1 as place, id, auth.uid() as member_id, 'DJ show approval requested: ' || title as title,
    created_at as at, null::timestamptz as read_at,
    jsonb_build_object(
      'icon', 'dj', 'hint', 'Open DJ Booth to approve or decline this show.', 'address', '#viveverove',
      'marks', '{"data-action": "viveverove"}'::jsonb, 'call', 'TavroDJs.open', 'waits', true) as lead
  from public.tav_dj_shows where status = 'pending' and app.is_site_admin();
select app.add_alerts();
create trigger tell_admins after insert or update of status or delete on public.tav_dj_shows
  for each row execute function app.tell_admins();

-- How a moderator reaches the DJ before the show. It goes with the DJ's own details.
create table public.tav_dj_contacts (
  show_id uuid primary key references public.tav_dj_shows on delete cascade,
  host_id uuid not null references public.members on delete cascade,
  dj_name text not null check (char_length(dj_name) between 2 and 80),
  phone   text not null check (char_length(phone) between 7 and 32),
  email   text not null default '' check (char_length(email) <= 254)
);
create index on public.tav_dj_contacts (host_id);
alter table public.tav_dj_contacts enable row level security;

create policy "the DJ and moderators read" on public.tav_dj_contacts for select to authenticated
  using (host_id = (select auth.uid()) or (select app.is_moderator()));
grant select on public.tav_dj_contacts to authenticated;

-- Who listens, and what they write to each other, is forgotten with the end of the show.
create table app.dj_listeners (
  show_id   uuid not null references public.tav_dj_shows on delete cascade,
  member_id uuid not null references auth.users on delete cascade,
  -- Their page says again and again that it is still there.
  seen_at   timestamptz not null default now(),
  primary key (show_id, member_id)
);
create index on app.dj_listeners (member_id);

create table app.dj_comments (
  id        bigint generated always as identity primary key,
  show_id   uuid not null references public.tav_dj_shows on delete cascade,
  member_id uuid not null references auth.users on delete cascade,
  body      text not null,
  -- Made by the page, so that a message whose answer was lost does not come twice.
  sent_as   uuid not null default gen_random_uuid(),
  unique (show_id, member_id, sent_as)
);
create index on app.dj_comments (show_id, id);
create index on app.dj_comments (member_id);


-- How things stand ------------------------------------------------------------------------------------------

-- The page only hides the booth from others. Gives the caller's id.
create function app.dj_member() returns uuid
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
begin
  if not app.is_moderator() then
    raise exception 'DJ Booth is currently available to moderators only.';
  end if;
  return auth.uid();
end $$;

-- Whoever gave no sign of life for so long is not there any more.
create function app.is_there(p_seen timestamptz) returns boolean
language sql stable as $$ select coalesce(p_seen > now() - interval '90 seconds', false) $$;

create function app.tell_show(p_show uuid) returns void
language sql security definer set search_path = public, app, pg_temp as $$
  select app.tell(array(
    select host_id from tav_dj_shows where id = p_show
    union select member_id from dj_listeners where show_id = p_show and app.is_there(seen_at)), 'dj')
$$;

create function app.end_show(p_show uuid) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  update tav_dj_shows set status = 'ended', recording = false where id = p_show and status = 'live';
  if found then
    perform app.tell_show(p_show);
    perform app.send_out('show-' || p_show);
    delete from dj_listeners where show_id = p_show;
    delete from dj_comments where show_id = p_show;
  end if;
end $$;

-- What the booth lists, newest first: the caller's own shows, those on the air, and for site admins those that wait, with
-- the DJ's contact. `on_air` is judged here, for many a phone's clock is wrong.
create function public.tav_dj_list() returns jsonb
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := app.dj_member();
  admin boolean := app.is_site_admin();
begin
  return (
    select coalesce(jsonb_agg(to_jsonb(listed) order by created_at desc, id), '[]') from (
      select show.id, title, description, status, show.host_id, created_at,
        status = 'live' and app.is_there(last_seen) as on_air,
        case when admin and status = 'pending' and phone is not null then
          jsonb_build_object('name', dj_name, 'phone', phone, 'email', email) end as contact
      from tav_dj_shows show left join tav_dj_contacts on show_id = show.id
      where show.host_id = me or status = 'live' and app.is_there(last_seen) or status = 'pending' and admin
      -- A DJ's old shows push nothing out that is still to come.
      order by status in ('pending', 'approved', 'live') desc, created_at desc, show.id limit 60
    ) listed);
end $$;
grant execute on function public.tav_dj_list to authenticated;


-- Before the show -------------------------------------------------------------------------------------------

-- The page names the show, so that one whose answer was lost does not come twice.
create function public.tav_dj_request_simple(
  p_title text, p_description text, p_rights boolean, p_name text, p_phone text, p_email text,
  p_id uuid default gen_random_uuid()
) returns uuid
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := app.dj_member();
  title text := trim(left(p_title, 1000));
  description text := trim(left(coalesce(p_description, ''), 1000));
  name text := trim(left(p_name, 1000));
  phone text := trim(left(p_phone, 1000));
  email text := trim(left(coalesce(p_email, ''), 1000));
begin
  if exists (select from tav_dj_shows where id = p_id and host_id = me) then
    return p_id;
  end if;
  if char_length(name) between 2 and 80 is not true then
    raise exception 'Write your DJ name in 2 to 80 characters.';
  elsif char_length(phone) between 7 and 32 is not true then
    raise exception 'Write a phone or WhatsApp number in 7 to 32 characters.';
  elsif char_length(email) > 254 then
    raise exception 'This e-mail address is too long.';
  elsif char_length(title) between 3 and 100 is not true then
    raise exception 'Write the name of the show in 3 to 100 characters.';
  elsif char_length(description) > 500 then
    raise exception 'Tell listeners what to expect in at most 500 characters.';
  elsif p_rights is not true then
    raise exception 'Confirm that you may broadcast the music.';
  elsif p_id is null or not exists (select from members where user_id = me) then
    raise exception 'This request was not sent.';
  end if;
  perform app.keep_pace('dj requests', 10, '1 hour');
  insert into tav_dj_shows (id, title, description, host_id) values (p_id, title, description, me);
  insert into tav_dj_contacts (show_id, host_id, dj_name, phone, email) values (p_id, me, name, phone, email);
  return p_id;
exception when unique_violation then
  raise exception 'This request was not sent.';
end $$;
grant execute on function public.tav_dj_request_simple to authenticated;

-- What the DJ does with a show, and site admins with one that waits. To a show that is over nothing happens, without a
-- word: a page that learns of the end last must not stumble over it.
create function public.tav_dj_action(p_show uuid, p_action text) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  -- A page whose member has signed out in another tab still ends its show.
  me uuid := case p_action when 'end' then auth.uid() else app.dj_member() end;
  show tav_dj_shows;
begin
  select * into show from tav_dj_shows where id = p_show for update;
  if p_action in ('approve', 'decline') then
    if not app.is_site_admin() then
      raise exception 'Only a site admin can approve or decline shows.';
    elsif show.status is distinct from 'pending' then
      raise exception 'This show has been decided already.';
    end if;
    update tav_dj_shows set status = case p_action when 'approve' then 'approved' else 'declined' end where id = p_show;
    return;
  end if;

  if show.host_id is distinct from me then
    raise exception 'Only the DJ of this show can do that.';
  elsif p_action = 'start' and show.status not in ('approved', 'live') then
    raise exception 'A moderator must approve this show before you start.';
  elsif p_action = 'start' and show.status = 'approved' then
    update tav_dj_shows set status = 'live', last_seen = now() where id = p_show;
  elsif p_action in ('start', 'heartbeat') then
    update tav_dj_shows set last_seen = now() where id = p_show and status = 'live';
  elsif p_action in ('record-on', 'record-off') then
    update tav_dj_shows set recording = p_action = 'record-on' where id = p_show and status = 'live';
    perform app.tell_show(p_show);
  elsif p_action = 'end' then
    update tav_dj_shows set status = 'cancelled' where id = p_show and status in ('pending', 'approved');
    perform app.end_show(p_show);
  else
    raise exception 'This is not available.';
  end if;
end $$;
grant execute on function public.tav_dj_action to authenticated;


-- On the air ------------------------------------------------------------------------------------------------

-- A listener is here, and says so again every half minute.
create function public.tav_dj_join(p_show uuid) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := app.dj_member();
  is_new boolean;
begin
  insert into dj_listeners as listener (show_id, member_id)
  select id, me from tav_dj_shows where id = p_show and status = 'live' and host_id <> me
  on conflict (show_id, member_id) do update set seen_at = now()
  returning xmax = 0 into is_new;
  if is_new then
    perform app.tell_show(p_show);
  end if;
end $$;
grant execute on function public.tav_dj_join to authenticated;

create function public.tav_dj_leave(p_show uuid) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := auth.uid();
begin
  delete from dj_listeners where show_id = p_show and member_id = me;
  if found then
    perform app.tell_show(p_show);
  end if;
end $$;
grant execute on function public.tav_dj_leave to authenticated;

-- For everybody in the show. Of the chat it gives the latest 50 messages, newest first, and only those that came after the
-- one that the page names.
create function public.tav_dj_status(p_show uuid, p_after bigint default 0) returns jsonb
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := app.dj_member();
  show tav_dj_shows;
begin
  select * into show from tav_dj_shows
  where id = p_show and (host_id = me or status not in ('pending', 'approved'));
  return jsonb_build_object(
    'status', coalesce(show.status, 'ended'),
    'host_name', coalesce(
      (select dj_name from tav_dj_contacts where show_id = p_show), app.display_name(show.host_id)),
    'listeners', (select count(*) from dj_listeners where show_id = p_show and app.is_there(seen_at)),
    'recording', coalesce(show.recording, false),
    'comments', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', app.display_name(member_id), 'body', body)
        order by id desc), '[]')
      from (select * from dj_comments where show_id = show.id and id > p_after order by id desc limit 50) latest));
end $$;
grant execute on function public.tav_dj_status to authenticated;

create function public.tav_dj_comment(p_show uuid, p_body text, p_id uuid default gen_random_uuid()) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := app.dj_member();
begin
  if char_length(p_body) between 1 and 300 is not true or app.is_blank(p_body) then
    raise exception 'Write a message of at most 300 characters.';
  elsif not exists (select from tav_dj_shows where id = p_show and status = 'live') then
    raise exception 'This show has ended.';
  end if;
  perform app.keep_pace('dj comments', 30, '1 minute');
  perform app.keep_text_pace(p_body);
  insert into dj_comments (show_id, member_id, body, sent_as) values (p_show, me, trim(p_body), coalesce(p_id, gen_random_uuid()))
  on conflict do nothing;
  perform app.tell_show(p_show);
end $$;
grant execute on function public.tav_dj_comment to authenticated;


-- Who may enter the room ------------------------------------------------------------------------------------

-- What the caller may send there, or null. The room service asks without the second step of the sign-in; the pass was given
-- to nobody who had not taken it.
create function app.may_send_in_show(p_show uuid) returns text[]
language sql stable security definer set search_path = public, app, pg_temp as $$
  select case when host_id = auth.uid() then '{microphone}'::text[] else '{}' end
  from tav_dj_shows
  where id = p_show and (status = 'live' or status = 'approved' and host_id = auth.uid())
    and exists (select from admins where user_id = auth.uid()) and not app.is_suspended(auth.uid())
$$;

-- For `tavro-dj`. A DJ who comes back after a break has lost the recording with the page.
create function public.tav_dj_pass(p_show uuid) returns jsonb
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := app.dj_member();
  may text[] := app.may_send_in_show(p_show);
begin
  if may is null then
    raise exception 'This show is not on the air.';
  end if;
  perform app.keep_pace('dj passes', 60, '1 minute');
  update tav_dj_shows set recording = false where id = p_show and host_id = me and recording;
  return jsonb_build_object('room', 'show-' || p_show, 'id', me, 'name', app.display_name(me), 'may', may);
end $$;
grant execute on function public.tav_dj_pass to authenticated;

-- Whoever is no moderator any more, or is suspended, neither plays nor listens.
create function app.leave_shows() returns trigger
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  member uuid := case tg_op when 'DELETE' then old.user_id else new.user_id end;
begin
  if tg_table_name = 'bans' and not app.is_suspended(member) then
    return null;
  end if;
  perform app.end_show(id) from tav_dj_shows where host_id = member and status = 'live';
  perform app.send_out('show-' || show_id, member) from dj_listeners where member_id = member;
  delete from dj_listeners where member_id = member;
  return null;
end $$;
create trigger leave_shows after insert or update on public.bans
  for each row execute function app.leave_shows();
create trigger leave_shows after delete on public.admins
  for each row execute function app.leave_shows();

-- A show that waits leaves nobody to call once the DJ's details are gone.
create function app.cancel_shows() returns trigger
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  perform app.end_show(id) from tav_dj_shows where host_id = old.user_id and status = 'live';
  update tav_dj_shows set status = 'cancelled' where host_id = old.user_id and status in ('pending', 'approved');
  return null;
end $$;
create trigger cancel_shows after delete on public.members
  for each row execute function app.cancel_shows();
