-- What the demo town is asked: two open polls, and one that has ended.

insert into app.voting_polls (id, question, owner_id, created_at, closes_at) values
  ('96000000-0000-4000-8000-000000000101', 'Which skill should our next workshop teach?', demo.member(12),
   now() - interval '1 day', now() + interval '6 days'),
  ('96000000-0000-4000-8000-000000000102', 'When should the market open on Saturdays?', demo.member(13),
   now() - interval '2 days', now() + interval '1 day'),
  ('96000000-0000-4000-8000-000000000103', 'What shall we plant along the school road?', demo.member(4),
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
select poll.id, demo.member(who), 1 + (who * 7 + extract(day from poll.created_at)::int) % 3
from app.voting_polls poll, generate_series(2, 29) who
where (who + extract(hour from poll.closes_at - poll.created_at)::int) % 3 <> 0 and poll.id::text like '96000000%';
