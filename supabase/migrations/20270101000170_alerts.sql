-- The inbox of the top bar: what has happened to a member and what waits for their answer, in one list, newest first.
--
-- Most of it comes by one call of app.notify. What a feature keeps in a table of its own it shows by a view, whose name
-- begins with `alerts_`, and by `select app.add_alerts('its_table', 'whose_column')`. The view has these columns:
--   place      orders alerts of the same moment
--   id, member_id, title, at
--   read_at    the table's own column, which the inbox sets; or null, for what waits until somebody decides
--   lead       what the member sees beside the title, and where a tap leads: {"icon", "hint", "address"}; and if need be
--              "marks" attributes of the control, by which the owner of the place takes over
--              "call"  what is called after the tap, such as 'TavroDJs.open', and "about" what it is told
--              "waits" true, for what reading does not end
--              "answers" buttons in place of the way there, each with a "label" and "marks"

-- The start of a text in one line, for a notice. The last sign goes, with its marks: of an emoji or a flag only a part
-- may be there.
create function app.in_short(p_text text, p_most int) returns text
language sql immutable as $$
  select case when char_length(line) > p_most then rtrim(regexp_replace(left(line, p_most), '([\U0001f1e6-\U0001f1ff]+'
      '|.([\u0300-\u036f\u20e3\ufe0f\U0001f3fb-\U0001f3ff\U000e0020-\U000e007f]|\u200d.)*\u200d?)$', '')) || '…'
    else line end
  from (select trim(regexp_replace(left(p_text, 5 * p_most), '\s+', ' ', 'g')) as line) flat
$$;


-- Puts together what the views show: all of it, and the newest 80 of each for the member who asks.
create function app.join_alerts() returns void
language plpgsql as $$
declare
  everything text;
  newest text;
begin
  select string_agg(format('select * from app.%I', viewname), ' union all '),
    string_agg(format('(select * from app.%I where member_id = auth.uid() order by at desc limit 80)', viewname), ' union all ')
  into everything, newest
  from pg_views where schemaname = 'app' and viewname like 'alerts\_%';
  execute 'create or replace view app.alerts as ' || everything;
  execute 'create or replace view app.newest_alerts as ' || newest;
end $$;

-- Open pages hear when something comes to this table, is read or is decided. The column names the member.
create function app.add_alerts(p_table regclass default null, p_member name default null) returns void
language plpgsql as $$
begin
  perform app.join_alerts();
  if p_table is not null then
    execute format(
      'create trigger tell_inbox_new after insert on %1$s referencing new table as changed
         for each statement execute function app.tell_inbox(%2$L);
       create trigger tell_inbox_read after update on %1$s referencing new table as changed
         for each statement execute function app.tell_inbox(%2$L);
       create trigger tell_inbox_gone after delete on %1$s referencing old table as changed
         for each statement execute function app.tell_inbox(%2$L)',
      p_table, p_member);
  end if;
end $$;

-- What was read long ago goes without a word.
create function app.tell_inbox() returns trigger
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  perform app.tell(array_agg(distinct (to_jsonb(changed) ->> tg_argv[0])::uuid), 'inbox') from changed
  where ((to_jsonb(changed) ->> 'read_at')::timestamptz < now() - interval '90 days') is not true
  having count(*) > 0;
  return null;
end $$;

-- For what waits for a site admin's yes.
create function app.tell_admins() returns trigger
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  perform app.tell(array(select user_id from staff_roles where role = 'admin'), 'inbox');
  return null;
end $$;


create function public.tav_inbox_count() returns int
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
begin
  return (select count(*) from alerts where member_id = auth.uid() and read_at is null);
end $$;
grant execute on function public.tav_inbox_count to authenticated;

create function public.tav_inbox() returns json
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
begin
  return json_build_object('count', public.tav_inbox_count(), 'rows', (
    select coalesce(json_agg(json_build_object(
      'id', id, 'title', title, 'at', at, 'unread', read_at is null, 'lead', lead) order by at desc, place), '[]')
    from newest_alerts
  ));
end $$;
grant execute on function public.tav_inbox to authenticated;

-- The views whose rows can be read, and go when that was long ago.
create function app.readable_alerts() returns setof name
language sql stable as $$
  select viewname from pg_views join pg_attribute on attrelid = format('app.%I', viewname)::regclass and attname = 'read_at'
  where schemaname = 'app' and viewname like 'alerts\_%' and pg_column_is_updatable(attrelid, attnum, false)
$$;

-- One alert, or all. What waits for a decision stays until it is decided.
create function public.tav_inbox_read(p_id uuid default null) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  source name;
begin
  for source in select app.readable_alerts() loop
    execute format(
      'update app.%I set read_at = now() where member_id = auth.uid() and read_at is null and id = coalesce($1, id)', source)
    using p_id;
  end loop;
end $$;
grant execute on function public.tav_inbox_read to authenticated;

-- Every night: else these would become the largest tables of all.
create function app.job_forget_notices(p_now timestamptz default now()) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  source name;
begin
  for source in select app.readable_alerts() loop
    execute format('delete from app.%I where read_at < $1', source) using p_now - interval '90 days';
  end loop;
end $$;
