-- Calls in the demo town: the first member's log is not empty.

create temporary table rung (minutes int, caller int, other int, answered boolean, seconds int);
insert into rung values
  (30, 11, 1, true, 754), (190, 5, 1, false, null), (1500, 1, 5, true, 75), (2900, 1, 11, false, null),
  (4100, 11, 1, true, 2231);

with called as (
  insert into app.calls (chat_id, caller_id, created_at, answered_at, ended_at)
  select chats.id, a.id, at, case when answered then at + interval '9 seconds' end,
    at + make_interval(secs => 9 + coalesce(seconds, 36))
  from rung
  cross join lateral (select demo.member(caller) as id) a
  cross join lateral (select demo.member(other) as id) b
  cross join lateral (select now() - make_interval(mins => minutes) as at) moment
  join app.chats on pair = app.pair_of(a.id, b.id)
  returning *
)
insert into app.call_people (call_id, member_id, status, since, answered_at, left_at, seen_at)
select called.id, member, case when called.answered_at is null and member <> caller_id then 'invited' else 'left' end,
  called.created_at, called.answered_at, called.ended_at, called.ended_at
from called join app.chats on chats.id = chat_id cross join unnest(pair) member;
