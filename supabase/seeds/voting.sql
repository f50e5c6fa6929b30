-- What the demo town is asked: two open polls, and one that has ended.

create or replace function pg_temp.member(p_number int) returns uuid language sql as $$
  select ('00000000-0000-4000-8000-' || lpad(p_number::text, 12, '0'))::uuid
$$;

insert into app.voting_polls (id, question, owner_id, created_at, closes_at) values
  ('96000000-0000-4000-8000-000000000101', 'Which skill should our next workshop teach?', pg_temp.member(12),
   now() - interval '1 day', now() + interval '6 days'),
  ('96000000-0000-4000-8000-000000000102', 'When should the market open on Saturdays?', pg_temp.member(13),
   now() - interval '2 days', now() + interval '1 day'),
  ('96000000-0000-4000-8000-000000000103', 'What shall we plant along the school road?', pg_temp.member(4),
   now() - interval '20 days', now() - interval '13 days');

insert into app.voting_options (poll_id, number, label)
select ('96000000-0000-4000-8000-0000000001' || poll)::uuid, number, label
from (values
  ('01', '{Solar power,Tailoring,Bookkeeping for shops}'::text[]),
  ('02', '{At six,At seven,At eight}'),
  ('03', '{Mango,Cashew,Flame trees}')
) asked (poll, answers), unnest(answers) with ordinality as a (label, number);

-- Everybody but Bisi has voted somewhere.
insert into app.voting_votes (poll_id, member_id, number)
select poll.id, pg_temp.member(who), 1 + (who * 7 + extract(day from poll.created_at)::int) % 3
from app.voting_polls poll, generate_series(2, 29) who
where (who + extract(hour from poll.closes_at - poll.created_at)::int) % 3 <> 0 and poll.id::text like '96000000%';
