-- How the town is doing, for its moderators. The database counts: of a month's likes and messages only what can be read
-- travels.

-- What happened in chats and live classes since then. Their own files fill these in. A private message has no author here:
-- it counts in the totals, and stands beside nobody's name.
create function app.chat_sent(p_since timestamptz) returns table (author_id uuid, created_at timestamptz)
language sql stable as $$ select null::uuid, null::timestamptz where false $$;
create function app.classes_started(p_since timestamptz)
returns table (id uuid, host_id uuid, title text, status text, started_at timestamptz)
language sql stable as $$ select null::uuid, null::uuid, null, null, null::timestamptz where false $$;

create function app.epoch_ms(p_at timestamptz) returns bigint
language sql stable as $$ select (extract(epoch from p_at) * 1000)::bigint $$;

-- Everything that counts since then: who did it, when, and for comments and likes the post. Planned for the time asked
-- for: else the database takes it for a third of the past, and reads all of it.
create function app.done_since(p_since timestamptz)
returns table (kind text, member uuid, at timestamptz, post uuid)
language plpgsql stable security definer set search_path = public, app, pg_temp set plan_cache_mode = force_custom_plan as $$
begin
  return query
  select 'members', id, created_at, null::uuid from profiles where created_at >= p_since
  union all select 'posts', author_id, created_at, id from threads where created_at >= p_since
  union all select 'comments', author_id, created_at, thread_id from replies where created_at >= p_since
  union all select 'likes', user_id, created_at, thread_id from likes where created_at >= p_since
  union all select 'chat', author_id, created_at, null from app.chat_sent(p_since)
  union all select 'live', host_id, started_at, null from app.classes_started(p_since)
  union all select 'reports', reporter_id, created_at, null from reports where created_at >= p_since
  union all select 'mods', actor_id, created_at, null from mod_log where created_at >= p_since;
end $$;

-- One line of the stream each; what somebody does many times a day is one line a day.
create function app.events_of(p_days timestamptz[]) returns setof jsonb
language plpgsql stable security definer set search_path = public, app, pg_temp set plan_cache_mode = force_custom_plan as $$
begin
  return query
  select jsonb_strip_nulls(jsonb_build_object('kind', 'members', 'at', app.epoch_ms(created_at), 'by', id, 'area', nullif(area, '')))
  from profiles where created_at >= p_days[1]
  union all
  select jsonb_strip_nulls(jsonb_build_object(
    'kind', 'posts', 'at', app.epoch_ms(created_at), 'by', author_id, 'post', id,
    'status', nullif(status, 'visible'), 'media', nullif(cardinality(images), 0)))
  from threads where created_at >= p_days[1]
  union all
  select jsonb_strip_nulls(jsonb_build_object(
    'kind', 'comments', 'at', app.epoch_ms(created_at), 'by', author_id, 'post', thread_id,
    'status', nullif(status, 'visible'), 'text', nullif(left(body, 141), '')))
  from replies where created_at >= p_days[1]
  union all
  select jsonb_build_object('kind', 'chat', 'at', app.epoch_ms(max(created_at)), 'by', author_id, 'times', count(*))
  from app.chat_sent(p_days[1]) where author_id is not null group by author_id, width_bucket(created_at, p_days)
  union all
  select jsonb_build_object(
    'kind', 'likes', 'at', app.epoch_ms(max(created_at)), 'by', user_id, 'times', count(*),
    'posts', (array_agg(thread_id order by created_at desc))[1:3])
  from likes where created_at >= p_days[1] group by user_id, width_bucket(created_at, p_days)
  union all
  select jsonb_build_object(
    'kind', 'live', 'at', app.epoch_ms(started_at), 'by', host_id, 'id', id, 'title', title, 'status', status)
  from app.classes_started(p_days[1])
  union all
  select jsonb_strip_nulls(jsonb_build_object(
    'kind', 'reports', 'at', app.epoch_ms(created_at), 'by', reporter_id, 'type', target_type,
    'target', case target_type when 'member' then target_id end, 'reason', reason, 'text', nullif(details, ''),
    'resolved', resolved_at is not null))
  from reports where created_at >= p_days[1]
  union all
  select jsonb_strip_nulls(jsonb_build_object(
    'kind', 'mods', 'at', app.epoch_ms(created_at), 'by', actor_id, 'action', action, 'target', target_user,
    'text', nullif(details, '')))
  from mod_log where created_at >= p_days[1];
end $$;

-- The page sends when each day of the period began on the reader's own clock, and when the period before it did.
create function public.tav_activity(p_days timestamptz[], p_before timestamptz) returns jsonb
language plpgsql stable security definer set search_path = public, app, pg_temp set plan_cache_mode = force_custom_plan as $$
declare
  -- In this order stands what happened in the same moment.
  kinds constant text[] := array['members', 'posts', 'comments', 'chat', 'likes', 'live', 'reports', 'mods'];
  answer jsonb;
begin
  if not app.is_moderator() then
    raise exception 'Only moderators can see this page.';
  end if;
  if cardinality(p_days) not between 1 and 31 or p_before < p_days[1] - interval '32 days' then
    raise exception 'Choose a shorter period.';
  end if;

  with done as materialized (
    select kind, member, at, post, width_bucket(at, p_days) as day from app.done_since(p_before)
  ),
  events as materialized (
    select event from app.events_of(p_days) event
  ),
  -- Of equal ones comes first what others spoke about first, then what they liked first, then the newest post.
  worth as (
    select post, count(*) filter (where kind = 'comments') as comments, count(*) filter (where kind = 'likes') as likes,
      row_number() over (order by sum(case kind when 'posts' then 0.5 else 1 end) desc,
        min(at) filter (where kind = 'comments'), min(at) filter (where kind = 'likes'), max(at) desc, post) as place
    from done join threads on id = post where day > 0 group by post
  ),
  -- Of equal ones comes first who has posted last, then who has commented first.
  busy as (
    select member, count(*) as total, count(*) filter (where kind = 'posts') as posts,
      count(*) filter (where kind = 'comments') as comments, count(*) filter (where kind = 'chat') as chat,
      row_number() over (order by count(*) desc, max(at) filter (where kind = 'posts') desc nulls last,
        min(at) filter (where kind = 'comments'), min(at), member) as place
    from done where day > 0 and kind in ('posts', 'comments', 'chat') and member is not null group by member
  )
  select jsonb_build_object(
    -- In this period, and in the one before.
    'counts', (
      select coalesce(jsonb_object_agg(kind, array[now, before]), '{}')
      from (
        select kind, count(*) filter (where day > 0) as now, count(*) filter (where day = 0) as before from done group by kind
      ) kinds
    ),
    'days', (
      select jsonb_agg(array[posts, comments, chat] order by number)
      from (
        select number, count(*) filter (where kind = 'posts') as posts,
          count(*) filter (where kind = 'comments') as comments, count(*) filter (where kind = 'chat') as chat
        from generate_series(1, cardinality(p_days)) number left join done on day = number group by number
      ) days
    ),
    'people', (select coalesce(jsonb_agg(to_jsonb(busy) - 'place' order by place), '[]') from busy where place <= 5),
    'discussed', (select coalesce(jsonb_agg(to_jsonb(worth) - 'place' order by place), '[]') from worth where place <= 5),
    'categories', (
      select coalesce(jsonb_object_agg(category, posts), '{}')
      from (
        select category, count(*) as posts from threads where created_at >= p_days[1] group by category
      ) categories
    ),
    'events', (
      select coalesce(jsonb_agg(event order by event -> 'at' desc, array_position(kinds, event ->> 'kind')), '[]') from events
    ),
    -- What the lines speak of.
    'posts', (
      select coalesce(jsonb_object_agg(id, array[title, category]), '{}') from threads
      where id in (select post from done where day > 0)
    ),
    'names', (
      select coalesce(jsonb_object_agg(id, display_name), '{}') from profiles
      where id in (
        select member from done where day > 0
        union select (event ->> 'target')::uuid from events where event ? 'target'
      )
    )
  ) into answer;
  return answer;
end $$;
grant execute on function public.tav_activity to authenticated;
