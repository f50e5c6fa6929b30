-- Who has introduced themselves, what they say in their groups, and what is on the board.

insert into app.home_abroad_members (
  member_id, enabled, side, circle, introduction, country, teach, learn, timezone, availability, joined_at
)
select demo.member(number), true, side, circle, about, country, teach, learn, zone, free, now() - age * interval '1 day'
from (values
  (8, 'arkelo', 'heritage', 'I know the names of the hills, and who gave them.', '', 'Proverbs and praise names', 'Typing with two fingers',
   'Africa/Lagos', 'weekdays', 40),
  (10, 'abroad', 'enterprise', 'Four years away, and still on Arkelo time.', 'United Kingdom', 'Keeping a shop’s books', '',
   'Europe/London', 'evenings', 21),
  (11, 'abroad', 'heritage', 'I teach my children the songs. They teach me the dances.', 'Canada', '', 'Weaving', 'America/Toronto', 'weekends', 19),
  (12, 'arkelo', 'technology', 'I repair laptops and teach on Saturdays.', '', 'Spreadsheets', 'Programming', 'Africa/Lagos', 'weekends', 16),
  (13, 'arkelo', 'heritage', 'Indigo, from the leaf to the cloth.', '', 'Weaving and dyeing', '', 'Africa/Lagos', 'flexible', 11),
  (26, 'abroad', 'education', 'Engineer. Ask me about studying far from home.', 'United States', 'Interviews and applications', '',
   'America/Chicago', 'weekends', 6)
) known (number, side, circle, about, country, teach, learn, zone, free, age);

insert into app.home_abroad_messages (id, circle, author_id, created_at, body)
select gen_random_uuid(), 'heritage', demo.member(who), now() - ago::interval, body
from (values
  (11, '2 days 3 hours', 'My daughter asks why the drum is called mother. What do I tell her?'),
  (8, '2 days 1 hour', 'Because the others answer when it calls.'),
  (13, '1 day 20 hours', 'And because it is always right.')
) said (who, ago, body);

insert into threads (author_id, created_at, last_activity_at, title, body)
select demo.member(who), now() - age * interval '1 day', now() - age * interval '1 day', title, body
from (values
  (10, 9, '[Home & Abroad] Visit: ' || to_char(now() + interval '1 month', 'YYYY-MM') || ' · A talk about running a small shop',
   'Coming home in: ' || to_char(now() + interval '1 month', 'YYYY-MM') || E'\nI can help with: A talk about running a small shop\n\n'
   'Two hours, bring your own questions. I bring the biscuits.'),
  (8, 10, '[Home & Abroad] Story: The year the river moved',
   E'Arkelo story · History or memory\nSource / credit: My grandfather\n\n'
   'One morning the women came back with dry buckets. The river had found a shorter way to Ferun.'),
  (26, 13, '[Home & Abroad] School: Community High School · Offer learning help',
   E'School: Community High School\nConnection: Offer learning help\n\nMathematics on Saturday evenings, for whoever sits the exam this year.')
) board (who, age, title, body);
