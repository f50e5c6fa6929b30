-- A challenge with entries and votes, and one that is over.

-- The last Monday on which it was eight o'clock already.
insert into challenges (id, title, description, rules, entry_type, starts_on, ends_on)
select
  ('32000000-0000-4000-8000-00000000000' || n)::uuid, title, description, rules, 'text', monday, monday + 6
from (values
  (1, 0, 'The proverb that raised me', 'Which saying did you hear at home every week, and who said it?',
    'In any language of the town, with its meaning in English.'),
  (2, 7, 'My first day at the market', 'Tell it in a few lines.', '')
) as planned (n, ago, title, description, rules)
cross join lateral (select date_trunc('week', app.lagos_day(now() - interval '8 hours'))::date - ago as monday) week;

insert into challenge_entries (id, challenge_id, author_id, body, created_at)
select
  ('32100000-0000-4000-8000-0000000000' || lpad(number::text, 2, '0'))::uuid, ('32000000-0000-4000-8000-00000000000' || n)::uuid,
  demo.member(author), body, opens_at + number * interval '5 minutes'
from (values
  (1, 1, 8, 'Àgbà kì í wà lọ́jà kí orí ọmọ tuntun wọ́. An elder does not sit in the market and let a baby’s head hang. My father said it whenever somebody looked away.'),
  (2, 1, 5, '“The pot that cooks for many is never small.” My mother, each Sunday, over the same pot.'),
  (3, 1, 16, 'Drummers rest last. My uncle, and he meant dishes.'),
  (4, 2, 13, 'I sold four yards of cloth and gave back change for five. The woman came back the next day with the money and a yam.'),
  (5, 2, 14, 'I carried tomatoes for my aunt and arrived with soup.'),
  (6, 2, 21, 'Nobody bought bread until I ate one myself.')
) as told (number, n, author, body)
join challenges on id = ('32000000-0000-4000-8000-00000000000' || n)::uuid;

insert into challenge_votes (challenge_id, voter_id, entry_id)
select challenge_id, demo.member(voter), entry.id
from (values (1, 4), (1, 6), (2, 7), (4, 9), (4, 12), (5, 15)) as votes (number, voter)
join challenge_entries entry on entry.id = ('32100000-0000-4000-8000-0000000000' || lpad(number::text, 2, '0'))::uuid;

insert into challenge_awards (challenge_id, user_id, place, points) values
  ('32000000-0000-4000-8000-000000000002', demo.member(13), 1, 30),
  ('32000000-0000-4000-8000-000000000002', demo.member(14), 2, 20),
  ('32000000-0000-4000-8000-000000000002', demo.member(21), 0, 3);
update challenges set winners_confirmed_at = closes_at + interval '1 hour' where id = '32000000-0000-4000-8000-000000000002';
