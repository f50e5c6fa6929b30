-- The demo town's calendar: a homecoming, a town meeting today, a dinner with tickets, and a suggestion that waits.

create or replace function pg_temp.event(p_number int) returns uuid language sql as $$
  select ('90000000-0000-4000-8000-' || lpad(p_number::text, 12, '0'))::uuid
$$;
-- A moment on the town's clock, so many days from today.
create or replace function pg_temp.town_time(p_days int, p_time time) returns timestamptz language sql as $$
  select (app.lagos_day() + p_days + p_time) at time zone 'Africa/Lagos'
$$;

insert into town_events (id, kind, title, starts_at, ends_at, place, details, status, created_by, price_kobo) values
  (
    pg_temp.event(1), 'homecoming', 'Arkelo Day homecoming', pg_temp.town_time(6, '10:00'), pg_temp.town_time(6, '18:00'),
    'Town hall, Soriba', 'Everybody who can come home comes home. Bring a dish, and a photo of your grandparents.',
    'published', demo.member(2), 0
  ),
  (
    pg_temp.event(2), 'meeting', 'Town meeting: the Ferun road', pg_temp.town_time(9, '16:00'), null,
    'Ferun primary school', 'What the road committee has found out, and what we can do before the rains.',
    'published', demo.member(2), 0
  ),
  (
    pg_temp.event(3), 'other', 'Harvest dinner for the clinic', pg_temp.town_time(20, '18:30'), null,
    'Meleku market square', 'Three courses from our own farms. What is left over goes to the clinic.',
    'published', demo.member(2), 250000
  ),
  (
    pg_temp.event(4), 'festival', 'New yam festival', pg_temp.town_time(-40, '09:00'), pg_temp.town_time(-39, '17:00'),
    'Soriba', '', 'published', demo.member(2), 0
  ),
  (
    pg_temp.event(5), 'other', 'Chess for beginners', pg_temp.town_time(12, '15:00'), null,
    'Library, Meleku', 'Boards are there. From eight years on.', 'pending', demo.member(12), 0
  );

insert into town_event_rsvps (event_id, user_id, coming_from)
select pg_temp.event(1), demo.member(number), case when number in (10, 11, 26) then 'abroad' when number = 6 then 'nigeria' else 'arkelo' end
from unnest(array[2, 3, 4, 5, 6, 8, 10, 11, 13, 26]) number;
