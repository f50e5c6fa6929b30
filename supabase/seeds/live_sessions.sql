-- Live classes of the demo town: one that is over, one that is planned, and two members who would like to hold one.

create or replace function pg_temp.class(p_number int) returns uuid language sql as $$
  select ('50000000-0000-4000-8000-' || lpad(p_number::text, 12, '0'))::uuid
$$;

-- Halima and Seun lead classes.
insert into tav_live_requests (user_id, status, reason, created_at, updated_at) values
  (demo.member(7), 'approved', 'First aid at home', now() - interval '9 days', now() - interval '8 days'),
  (demo.member(12), 'approved', 'JAMB maths: the last questions', now() - interval '2 days', now() - interval '1 day'),
  (demo.member(20), 'pending', 'Keeping cocoa dry in the rains', now() - interval '5 hours', now() - interval '5 hours'),
  (demo.member(21), 'pending', 'Sewing a school uniform at home', now() - interval '1 hour', now() - interval '1 hour');
insert into app.live_invitations (host_id, request_id, created_at)
select user_id, id, created_at from tav_live_requests;

insert into live_sessions (id, host_id, title, description, starts_at, mode, status, started_at, summary, next_meeting_at) values
  (
    pg_temp.class(1), demo.member(7), 'First aid at home',
    'What to do until the nurse comes: burns, cuts, and a child that has swallowed something.',
    now() - interval '7 days', 'class', 'ended', now() - interval '7 days',
    'Cool a burn under running water for twenty minutes. Keep the clinic''s number by the door.', now() + interval '14 days'
  ),
  (
    pg_temp.class(2), demo.member(12), 'JAMB maths: the last questions',
    'Bring the questions that you could not solve. We do them together.',
    now() + interval '2 days', 'meeting', 'scheduled', null, '', null
  );

insert into app.live_people (session_id, member_id, state, since)
select pg_temp.class(class), demo.member(person), 'admitted', now() - interval '7 days'
from (values (1, 1), (1, 5), (1, 13), (1, 30), (2, 17), (2, 19)) guests (class, person);

insert into live_comments (session_id, author_id, body, created_at)
select pg_temp.class(1), demo.member(author), body, now() - interval '7 days' + make_interval(mins => minute)
from (values
  (5, 4, 'Good evening from Soriba! I hear you well.'),
  (1, 12, 'Is butter on a burn really wrong? My grandmother swore by it.'),
  (7, 13, 'Only water, please. Butter keeps the heat in.'),
  (13, 31, 'Thank you, Halima. The children sat down and listened too.')
) said (author, minute, body);
