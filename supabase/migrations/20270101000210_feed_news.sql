-- Follows, followers and views are not in the change feed, so every page that shows posts asks for them once a minute:
-- in one question, which says what the page already knows. Almost always nothing is new, and the answer is `{}`. Each
-- part comes with the mark by which the page names it the next time. Followers and views are counted for the members
-- and posts on show alone.
create function public.tav_feed_news(
  p_known jsonb default '{}', p_members uuid[] default '{}', p_posts uuid[] default '{}'
) returns jsonb
language sql stable security definer set search_path = public, app, pg_temp as $$
  select coalesce(jsonb_object_agg(part, jsonb_build_object('mark', mark, 'rows', rows)), '{}')
  from (values
    ('follows', (
      select json_agg(own) from (
        select id, follower_id, following_id, status, created_at from tav_member_follows
        where follower_id = auth.uid() or following_id = auth.uid()
        order by created_at desc, id limit 2000
      ) own
    )),
    ('followers', (
      select json_agg(json_build_array(member, (
        select count(*) from tav_member_follows where following_id = member and status = 'approved'
      )))
      from unnest(p_members[1:1000]) member
    )),
    ('views', (
      select json_agg(json_build_array(id, views)) from (
        select t.id, count(v.member_id) as views
        from threads t left join post_views v on v.thread_id = t.id
        where t.id = any (p_posts[1:1000]) and t.author_id = auth.uid() group by t.id order by t.id
      ) counts
    ))
  ) news (part, rows)
  cross join lateral (select md5(coalesce(rows::text, '')) as mark) marked
  where mark is distinct from p_known ->> part
$$;
grant execute on function public.tav_feed_news to anon, authenticated;
