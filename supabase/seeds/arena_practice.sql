-- What the demo town's students do.

-- Few enough that somebody who tries the site out meets the limit.
create or replace function app.exam_sets_a_day() returns int
language sql immutable as $$ select 8 $$;

insert into app.arenas (id, kind, title, host_id, status, created_at) values
  ('81000000-0000-4000-8000-000000000001', 'debate', 'Should every student learn a practical skill?', demo.member(7),
   'waiting', now() - interval '3 hours'),
  ('81000000-0000-4000-8000-000000000002', 'spelling', 'Junior spelling bee', demo.member(7),
   'finished', now() - interval '6 days');

insert into app.arena_players (arena_id, member_id, team, turns, score)
select ('81000000-0000-4000-8000-00000000000' || arena)::uuid, demo.member(who), team, turns, score
from (values
  (1, 17, 'For', 0, 0), (1, 18, 'Against', 0, 0),
  (2, 17, 'Speller', 5, 4), (2, 18, 'Speller', 5, 3), (2, 19, 'Speller', 5, 2)
) joined (arena, who, team, turns, score);

update app.arenas arena set winners = app.arena_winners(arena) where status = 'finished';
