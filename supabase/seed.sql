-- A demo town to try the site with: some thirty made-up members and what they have told each other lately. All
-- times count back from now, so that the town is awake whenever it is filled.
--
-- Sign in as member@, moderator@ or owner@arkelo.example. Moderator and owner have an authenticator app; the outbox
-- page shows its digits.
--
-- The pictures lie in `demo/photos/<member id>/<name>`: whoever runs this file also puts each of them into the
-- bucket `photos` under the same path. `demo/draw.ts` draws them.


-- Members ---------------------------------------------------------------------------------------------------

create temporary table people (
  number int primary key, full_name text, mail text, age int, quarter text, gender text, verified boolean, joined int,
  interests text[]
);
insert into people values
  ( 1, 'Bisi Adeyemo',     'member',    34, 'Soriba', 'woman', true,  60, '{Arts & culture,Volunteering}'),
  ( 2, 'Kunle Ogunbiyi',   'moderator', 41, 'Meleku', 'man',   true,  90, '{Education,Sports}'),
  ( 3, 'Folake Arogun',    'owner',     52, 'Soriba', 'woman', true,  90, '{Volunteering,Business & jobs}'),
  ( 4, 'Tunde Akinlade',   'tunde',     47, 'Ferun',  'man',   true,  80, '{Agriculture}'),
  ( 5, 'Sade Omotoso',     'sade',      38, 'Soriba', 'woman', true,  78, '{Business & jobs}'),
  ( 6, 'Emeka Nwosu',      'emeka',     33, 'Meleku', 'man',   false, 70, '{Sports,Education}'),
  ( 7, 'Halima Yusuf',     'halima',    29, 'Ferun',  'woman', true,  75, '{Volunteering,Education}'),
  ( 8, 'Josiah Ajewole',   'josiah',    71, 'Soriba', 'man',   true,  74, '{Arts & culture,Education}'),
  ( 9, 'Ngozi Ezeani',     'ngozi',     36, 'Meleku', 'woman', false, 66, '{Business & jobs,Arts & culture}'),
  (10, 'Dayo Fagbemi',     'dayo',      45, 'Outside Arkelo (diaspora)', 'man',   false, 50, '{Business & jobs}'),
  (11, 'Ronke Balarinwa',  'ronke',     39, 'Outside Arkelo (diaspora)', 'woman', false, 48, '{Arts & culture}'),
  (12, 'Seun Oladapo',     'seun',      23, 'Meleku', 'man',   true,  64, '{Tech & digital skills,Education}'),
  (13, 'Yetunde Alabede',  'yetunde',   58, 'Soriba', 'woman', true,  72, '{Arts & culture,Business & jobs}'),
  (14, 'Gbenga Ojomu',     'gbenga',    31, 'Ferun',  'man',   false, 61, '{Business & jobs,Sports}'),
  (15, 'Amaka Obiora',     'amaka',     42, 'Meleku', 'woman', true,  73, '{Education}'),
  (16, 'Wale Ayangade',    'wale',      27, 'Soriba', 'man',   false, 58, '{Arts & culture}'),
  -- Below 18: no photo, no quarter.
  (17, 'Tolu Adegoke',     'tolu',      16, 'Soriba', 'woman', false, 40, '{Education,Faith & youth fellowship}'),
  (18, 'Ife Olaniran',     'ife',       15, 'Meleku', 'man',   false, 39, '{Sports}'),
  (19, 'Kehinde Lawanson', 'kehinde',   17, 'Ferun',  'woman', false, 20, '{Tech & digital skills}'),
  (20, 'Musa Garuba',      'musa',      50, 'Ferun',  'man',   false, 55, '{Agriculture,Business & jobs}'),
  (21, 'Bukola Ayedun',    'bukola',    30, 'Soriba', 'woman', false, 52, '{Business & jobs}'),
  (22, 'Chidi Okorie',     'chidi',     26, 'Meleku', 'man',   false, 51, '{Tech & digital skills}'),
  (23, 'Morenike Dadaola', 'morenike',  63, 'Soriba', 'woman', true,  77, '{Business & jobs,Volunteering}'),
  (24, 'Femi Sobande',     'femi',      35, 'Ferun',  'man',   false, 45, '{Tech & digital skills}'),
  (25, 'Zainab Belgore',   'zainab',    25, 'Meleku', 'woman', false, 33, '{Education,Arts & culture}'),
  (26, 'Ayo Tomori',       'ayo',       37, 'Outside Arkelo (diaspora)', 'man', false, 47, '{Volunteering}'),
  (27, 'Sunday Etimbuk',   'sunday',    44, 'Ferun',  'man',   false, 12, '{Business & jobs}'),
  (28, 'Lanre Cokere',     'lanre',     28, 'Meleku', 'man',   false, 25, '{Sports}'),
  (29, 'Grace Udofia',     'grace',     33, 'Ferun',  'woman', false, 42, '{Faith & youth fellowship}'),
  -- Has not chosen a photo yet, and so may only read.
  (30, 'Titi Ademulegun',  'titi',      22, 'Soriba', 'not_said', false, 1, '{}'),
  (31, 'Peter Ogunmola',   'peter',     19, 'Ferun',  'man',   false, 18, '{Arts & culture}');

-- By number, as the features' parts of the demo town name them too, or by first name.
create schema demo;
create function demo.member(p_number int) returns uuid language sql immutable as $$
  select ('00000000-0000-4000-8000-' || lpad(p_number::text, 12, '0'))::uuid
$$;
create function pg_temp.member(p_name text) returns uuid language sql as $$
  select demo.member(number) from people where full_name like p_name || ' %'
$$;

insert into auth.users (
  instance_id, id, aud, role, email, email_confirmed_at, created_at, updated_at, raw_app_meta_data, raw_user_meta_data,
  confirmation_token, recovery_token, email_change, email_change_token_new
)
select
  '00000000-0000-0000-0000-000000000000', demo.member(number), 'authenticated', 'authenticated',
  mail || '@arkelo.example', now(), now() - make_interval(days => joined), now(),
  '{"provider": "email", "providers": ["email"]}', '{}', '', '', '', ''
from people;
insert into auth.identities (id, provider_id, user_id, identity_data, provider, created_at, updated_at)
select
  gen_random_uuid(), id::text, id, jsonb_build_object('sub', id, 'email', email), 'email', created_at, updated_at
from auth.users where email like '%@arkelo.example';

-- Everybody's birthday lies some days back; Bukola's is today.
insert into members (
  user_id, full_name, phone, date_of_birth, age_group, quarter, celebration_gender, account_type, business_name,
  rules_accepted_at
)
select
  demo.member(number), full_name, '+2348000000' || lpad(number::text, 3, '0'), born, app.age_group(born), quarter, gender,
  case when business is null then 'member' else 'business' end, coalesce(business, ''), now() - make_interval(days => joined)
from people
cross join lateral (select (current_date - make_interval(years => age, days => abs(number - 21) * 9))::date as born) birth
left join (values
  (5, 'Sade’s Kitchen'), (9, 'Needle & Hill'), (13, 'Yetunde Indigo'), (21, 'Warm Bread'), (22, 'Okorie Phones')
) as shops (owner, business) on owner = number;

insert into profiles (id, display_name, area, interests, avatar_path, verified, created_at)
select
  id, split_part(full_name, ' ', 1) || ' ' || left(split_part(full_name, ' ', 2), 1) || '.', quarter, interests,
  case when age >= 18 and number <> 30 then id || '/avatar-' || left(replace(id::text, '-', ''), 24) || '10000144.webp' end,
  verified, now() - make_interval(days => joined)
from people cross join lateral demo.member(number) as id;

select app.set_owner(pg_temp.member('Folake'));
insert into admins values (pg_temp.member('Kunle'));
insert into hosts values (pg_temp.member('Halima')), (pg_temp.member('Seun'));

-- A fresh key each time: 32 signs of five chance bits each.
create function pg_temp.authenticator_key() returns text language sql volatile as $$
  select string_agg(substr('ABCDEFGHIJKLMNOPQRSTUVWXYZ234567', 1 + (get_byte(bytes, i) & 31), 1), '')
  from sha256(uuid_send(gen_random_uuid()) || uuid_send(gen_random_uuid())) as bytes, generate_series(0, 31) as i
$$;
insert into auth.mfa_factors (id, user_id, friendly_name, factor_type, status, secret, created_at, updated_at) values
  (gen_random_uuid(), pg_temp.member('Kunle'), 'Tavro Arkelo', 'totp', 'verified', pg_temp.authenticator_key(), now(), now()),
  (gen_random_uuid(), pg_temp.member('Folake'), 'Tavro Arkelo', 'totp', 'verified', pg_temp.authenticator_key(), now(), now());


-- Posts -----------------------------------------------------------------------------------------------------

-- The digits behind a photo's name tell its shape and that a smaller one lies beside it, as after an upload.
create temporary table posts (
  number int primary key, who text, ago interval, pictures text[], title text, body text,
  -- How many of a hundred members like it.
  liked int
);
insert into posts values
  (1, 'Kunle', '24 days', '{}', 'Welcome to our town square',
   'This is the place for Arkelo people, at home and abroad. Share the day’s news, ask a question, thank a neighbour.

Three small rules: be kind, keep phone numbers private, and tell a moderator when something is not right. We read every report.', 62),
  (2, 'Sade', '35 minutes', '{cooking-07500800.webp,kitchen-fire-07500800.webp}', 'Daily update',
   'Ẹ káàárọ̀! Pounded yam and stew are ready, and the pepper is behaving itself today. Teachers and nurses eat first, as always.

📍 Taxi park, Soriba, Arkelo, Ondo, Nigeria', 34),
  (3, 'Tunde', '110 minutes', '{cocoa-drying-07500800.webp,cocoa-pods-07500800.webp}', 'First cocoa on the mats',
   'Six dry days in a row, thank God. If the sun stays with us until Friday, the first bags go down the hill on Saturday. Who still has space in a truck?', 42),
  (4, 'Halima', '3 hours', '{}', 'Free blood pressure check',
   'Thursday from 9 to 1 at the Ferun health post. No card, no fee, just come. Bring your grandmother, and have yourself checked too: half of the people who need it feel perfectly well.', 48),
  (5, 'Bisi', '5 hours', '{market-morning-07500800.webp}', 'Daily update',
   'The market before seven is another country. Tomatoes are down, oranges are sweet, and Mama Morenike gave me three extra for greeting her properly.', 51),
  (6, 'Gbenga', '8 hours', '{road-open-again-07500800.webp}', 'Meleku road is open',
   'The new culvert holds. Small cars too, but go slowly past the school, the edge is still soft. Thank you to everyone who carried stones on Saturday.', 55),
  (7, 'Emeka', '20 hours', '{football-07500800.webp,football-team-07500800.webp}', 'Soriba 3, Ferun 2',
   'What a match! Two goals down at half time, and then Ife woke up. Same field next Sunday at four. This time we need a referee who is nobody’s uncle.', 58),
  (8, 'Ronke', '26 hours', '{first-snow-07500800.webp}', 'Greetings from the cold',
   'It snowed all night, and I wore my mother’s gele to work. Three people asked where they can buy one. I said: Arkelo, ask for Mama Yetunde.', 64),
  (9, 'Wale', '30 hours', '{drum-practice.webm}', 'Drum practice',
   'Getting ready for the festival. If you cannot hear us in Meleku, we are not yet loud enough.', 60),
  (10, 'Amaka', '34 hours', '{school-07500800.webp}', 'Daily update',
   'Primary 5 read aloud to the whole school today. Nobody cried, not even the teacher. We still need storybooks: if yours have outgrown their children, please bring them to the gate.', 45),
  (11, 'Yetunde', '2 days', '{cloth-line-07500800.webp,weaving-07500800.webp}', 'New indigo',
   'Dried this morning. The wave is my grandmother’s pattern; she said the lines are the road up our hill. I teach on Wednesdays. You will go home with blue hands.', 66),
  (12, 'Dayo', '52 hours', '{}', 'Coming home after four years',
   'I land in Lagos on a Friday evening in three weeks. Travel up the same night, or sleep first? And what should I bring that nobody ever asks for?', 30),
  (13, 'Seun', '58 hours', '{computer-class-07500800.webp}', 'Eleven people, nine keyboards',
   'The youngest in our first computer class is 14. The oldest is Baba Josiah, who types with one finger and makes no mistakes. Next Saturday: write a letter, save it, find it again.', 52),
  (14, 'Chidi', '3 days', '{goat-at-the-shop-07500800.webp}', 'Whose customer is this?',
   'Three days in a row this goat has come to my shop. It looks at the chargers, buys nothing and leaves at closing time.', 70),
  (15, 'Josiah', '80 hours', '{morning-mist-07500800.webp}', 'Daily update',
   'At six this morning the hills were standing in milk. When I was a boy we said: if you see the top before you see your own feet, the rain will wait. It has waited.', 57),
  (16, 'Femi', '4 days', '{}', 'Light is back in Soriba',
   'The transformer behind the post office has been changed. If your bulbs are very bright or very dim, switch off the fridge and tell me here. Please do not touch the pole.', 44),
  (17, 'Bukola', '5 days', '{fresh-bread-07500800.webp}', 'Daily update',
   'Forty loaves were gone before eight. Tomorrow I bake sixty. Coconut bread on Fridays is now a law.', 49),
  (18, 'Zainab', '5 days 9 hours', '{}', 'Reading corner, four o’clock',
   'Every weekday behind the library, on the mats under the mango tree. Big ones read to small ones. Small ones correct them.', 36),
  (19, 'Ayo', '6 days', '{borehole-07500800.webp}', 'The Ferun borehole runs',
   'From Houston I have only seen it on my phone, but my aunt filled the first bucket. 214 people gave, from seven countries. What was spent on what hangs at the health post, every naira.', 72),
  (20, 'Morenike', '7 days', '{clean-up-07500800.webp,new-yams-07500800.webp}', 'The market is clean',
   'Thirty-one people swept, and the drain behind the yam row can breathe again. I saw four men holding brooms. I will remember your names.', 54),
  (21, 'Ngozi', '8 days', '{tailor-07500800.webp}', 'Festival clothes',
   'Everything that was ordered before last week will be ready. For the rest I will pray, and sew at night.', 33),
  (22, 'Tolu', '9 days', '{}', 'We won the debate!',
   'Four schools, one question: do phones belong in class? I had to say no. I said it very well, with mine in my bag.', 61),
  (23, 'Grace', '11 days', '{}', 'Daily update',
   'Thank you to everybody who came to sing for Baba Afolabi. He heard every voice, and at the third verse he joined in.', 40),
  (24, 'Wale', '12 days', '{festival-07500800.webp}', 'Last year on the hill',
   'For those who were not there, and for those who were and do not remember it. Rehearsals are on Tuesdays and Thursdays behind the town hall.', 56),
  (25, 'Folake', '15 days', '{}', 'Thank you, Halima',
   'Nurse Halima walked to eleven houses in the rain on Sunday, because eleven people had not come for their medicine. This town is richer than it looks.', 68),
  (26, 'Peter', '16 days', '{}', 'Guitar',
   'My uncle left me one with five strings. Who can teach me, and who sells the sixth?', 22),
  (27, 'Bisi', '18 days', '{hills-at-dusk-07500800.webp}', 'Daily update',
   'The hour when everybody’s light goes on. I counted to two hundred, then the food was ready.', 59),
  (28, 'Lanre', '50 minutes', '{}', 'Generator for sale',
   'Hardly used, very quiet. Call 0800 000 0000 before evening.', 0),
  (29, 'Sunday', '51 hours', '{}', 'Money that grows',
   'Double your money in seven days. Ask me how.', 0);

create function pg_temp.post(p_number int) returns uuid language sql as $$
  select ('10000000-0000-4000-8000-' || lpad(p_number::text, 12, '0'))::uuid
$$;

insert into threads (id, author_id, created_at, last_activity_at, title, body, images, category, pinned, status)
select
  pg_temp.post(number), author, now() - ago, now() - ago, title, body,
  array(select author || '/' || picture from unnest(pictures) with ordinality as p (picture, place) order by place),
  -- Daily Updates are for members; thanks and good news greet visitors too.
  case when number in (7, 19, 20, 22, 25) then 'shoutouts' else 'discussion' end,
  number = 1,
  case number when 28 then 'held' when 29 then 'hidden' else 'visible' end
from posts cross join lateral pg_temp.member(who) as author;


-- Comments --------------------------------------------------------------------------------------------------

create temporary table comments (number int primary key, post int, answers int, who text, ago interval, body text);
insert into comments values
  (1, 1, null, 'Josiah', '23 days', 'In my time the town square had one tree and no rules. This is better, but I miss the tree.'),
  (2, 1, 1, 'Folake', '23 days', 'We will plant one, Baba. A real one.'),
  (3, 1, null, 'Ronke', '22 days', 'Reading this on a train five thousand miles away. Thank you for building it.'),
  (4, 2, null, 'Amaka', '30 minutes', 'Teachers eat first! Primary 5 heard that. I am bringing my own plate.'),
  (5, 2, null, 'Gbenga', '25 minutes', 'Keep one for me, I am still in Ferun.'),
  (6, 2, 5, 'Sade', '21 minutes', 'Drive carefully. The yam will wait, the stew makes no promises.'),
  (7, 3, null, 'Gbenga', '95 minutes', 'I can take eight bags on Saturday, going down empty anyway.'),
  (8, 3, 7, 'Tunde', '80 minutes', 'Eight is exactly what I have. God is writing this himself.'),
  (9, 3, null, 'Musa', '70 minutes', 'Turn them at noon, not in the evening. You will taste the difference.'),
  (10, 4, null, 'Morenike', '2 hours 40 minutes', 'I will send the whole yam row. They all say they are fine.'),
  (11, 4, null, 'Grace', '2 hours', 'Is it also for those who are afraid of the machine?'),
  (12, 4, 11, 'Halima', '100 minutes', 'Especially for them. It only hugs your arm.'),
  (13, 5, null, 'Morenike', '4 hours 30 minutes', 'You greet well. Your mother did too.'),
  (14, 5, null, 'Dayo', '4 hours', 'I can smell this picture.'),
  (15, 5, null, 'Sade', '3 hours 20 minutes', 'So it was you who finished the good peppers!'),
  (16, 6, null, 'Amaka', '7 hours', 'Thank you for slowing down at the school. The children wave at every car.'),
  (17, 6, null, 'Halima', '6 hours', 'Fifteen minutes to the clinic again, where it took us forty. You do not know what that means.'),
  (18, 7, null, 'Ife', '19 hours', 'I was awake from the start. I was saving energy.'),
  (19, 7, 18, 'Emeka', '18 hours 30 minutes', 'Save less next Sunday.'),
  (20, 7, null, 'Tunde', '18 hours', 'Ferun will return. Write it down.'),
  (21, 7, null, 'Lanre', '17 hours', 'That goalkeeper should go and sell groundnuts.'),
  (22, 8, null, 'Yetunde', '25 hours', 'Wear it proudly, my daughter. I will send two more, one for each ear.'),
  (23, 8, null, 'Kehinde', '24 hours', 'Is the snow really quiet? Our teacher says you can hear that you hear nothing.'),
  (24, 8, 23, 'Ronke', '23 hours', 'Your teacher is right. Come and listen one day.'),
  (25, 9, null, 'Josiah', '29 hours', 'The second dancer is late. Her grandmother was also late, and she danced for kings.'),
  (26, 9, null, 'Zainab', '28 hours', 'We heard you in Meleku. The baby did too.'),
  (27, 10, null, 'Bisi', '33 hours', 'I have a box of them. I will bring it on Monday.'),
  (28, 10, null, 'Ayo', '30 hours', 'Which age do you need most? I can post a parcel from here.'),
  (29, 10, 28, 'Amaka', '29 hours', 'Eight to ten, please. And anything with football in it.'),
  (30, 11, null, 'Ngozi', '47 hours', 'Save me six yards of the wave. I know exactly whose wedding it is for.'),
  (31, 11, null, 'Ronke', '45 hours', 'My wall here needs this more than it needs paint.'),
  (32, 12, null, 'Gbenga', '51 hours', 'Sleep first. The road is better in the light, and so are you.'),
  (33, 12, null, 'Seun', '50 hours', 'Old laptops, with their chargers! Two of our keyboards have no letter E.'),
  (34, 12, null, 'Morenike', '49 hours', 'Bring yourself, and bring your children. Everything else we have.'),
  (35, 12, 33, 'Dayo', '48 hours', 'Four laptops are in the bag. With E.'),
  (36, 13, null, 'Josiah', '57 hours', 'One finger is enough if you know what you want to say.'),
  (37, 13, null, 'Kehinde', '56 hours', 'Can I come too? I can bring a keyboard.'),
  (38, 13, 37, 'Seun', '55 hours', 'You can come, and the keyboard sits in the first row.'),
  (39, 14, null, 'Musa', '70 hours', 'That is Duchess. She is mine. She wants a phone with a good camera.'),
  (40, 14, 39, 'Chidi', '69 hours', 'Tell Duchess we have a discount on Mondays.'),
  (41, 14, null, 'Tolu', '68 hours', 'She has seen the prices. Let her think.'),
  (42, 15, null, 'Bisi', '78 hours', 'Please write these sayings down, Baba. All of them.'),
  (43, 16, null, 'Bukola', '94 hours', 'My oven thanks you. So will your breakfast.'),
  (44, 17, null, 'Kunle', '117 hours', 'As a moderator I can confirm: it is a law.'),
  (45, 19, null, 'Halima', '5 days 20 hours', 'Fewer stomach cases already this week. I wanted all 214 of you to know that.'),
  (46, 19, null, 'Musa', '5 days 18 hours', 'Duchess also says thank you.'),
  (47, 20, null, 'Tunde', '6 days 20 hours', 'I held the broom, and I also swept. Put that beside my name.'),
  (48, 21, null, 'Wale', '7 days 20 hours', 'I ordered yesterday. I am praying with you.'),
  (49, 22, null, 'Amaka', '8 days 22 hours', 'The whole staff room shouted. So proud of you!'),
  (50, 22, null, 'Zainab', '8 days 20 hours', 'Come and tell the small ones how you did it. Thursday, under the mango tree?'),
  (51, 25, null, 'Halima', '14 days 20 hours', 'It was ten houses. At the eleventh they gave me food and I stayed.'),
  (52, 26, null, 'Wale', '15 days 20 hours', 'Bring it on Tuesday after rehearsal. Five strings are enough to begin.'),
  (53, 26, 52, 'Peter', '15 days 18 hours', 'I will be there before you.'),
  (54, 27, null, 'Ayo', '17 days 20 hours', 'The third light from the left is my aunt. She never sleeps before ten.');

create function pg_temp.comment(p_number int) returns uuid language sql as $$
  select ('20000000-0000-4000-8000-' || lpad(p_number::text, 12, '0'))::uuid
$$;
insert into replies (id, thread_id, parent_id, author_id, created_at, body)
select pg_temp.comment(number), pg_temp.post(post), pg_temp.comment(answers), pg_temp.member(who), now() - ago, body
from comments order by number;


-- Likes, reposts, follows, looks ----------------------------------------------------------------------------

-- The same "chance" for a pair each time the town is filled: 0 to 99.
create function pg_temp.chance(p_one text, p_other text) returns int language sql as $$
  select (get_byte(digest, 0) * 256 + get_byte(digest, 1)) % 100 from sha256(convert_to(p_one || p_other, 'utf8')) as digest
$$;

insert into likes (thread_id, user_id, created_at)
select pg_temp.post(p.number), demo.member(m.number), now() - p.ago * (pg_temp.chance(m.mail, p.title) / 100.0)
from posts p join people m on m.full_name not like p.who || ' %' and m.number <> 30
where pg_temp.chance(p.body, m.mail) < p.liked;

insert into app.post_views (thread_id, member_id)
select pg_temp.post(p.number), demo.member(m.number)
from posts p join people m on m.full_name not like p.who || ' %'
where p.number < 28 and pg_temp.chance(p.body, m.mail) < p.liked + 25;

-- Of posts that have left the home page: there they would stand twice.
insert into tav_post_reposts (user_id, thread_id, created_at) values
  (pg_temp.member('Morenike'), pg_temp.post(25), now() - interval '2 hours'),
  (pg_temp.member('Dayo'), pg_temp.post(26), now() - interval '5 days'),
  (pg_temp.member('Ronke'), pg_temp.post(21), now() - interval '40 hours'),
  (pg_temp.member('Bisi'), pg_temp.post(24), now() - interval '7 hours');

insert into tav_member_follows (follower_id, following_id, status, created_at)
select demo.member(a.number), demo.member(b.number), 'approved', now() - make_interval(days => least(a.joined, b.joined) / 2)
from people a join people b on a.number <> b.number and 27 not in (a.number, b.number) and 30 not in (a.number, b.number)
where pg_temp.chance(a.mail, b.mail) < case when b.verified then 34 else 12 end;
-- Two requests wait for Bisi.
insert into tav_member_follows (follower_id, following_id, created_at) values
  (pg_temp.member('Peter'), pg_temp.member('Bisi'), now() - interval '40 minutes'),
  (pg_temp.member('Zainab'), pg_temp.member('Bisi'), now() - interval '9 hours')
on conflict (follower_id, following_id) do update set status = 'pending', created_at = excluded.created_at;

insert into badges (month, user_id)
select app.last_month(), pg_temp.member(name)
from unnest(array['Bisi', 'Tunde', 'Sade', 'Halima', 'Josiah', 'Seun', 'Yetunde', 'Wale', 'Amaka', 'Morenike']) as name;


-- What moderators have to do, and have done -----------------------------------------------------------------

insert into bans (user_id, until, reason, banned_by) values
  (pg_temp.member('Sunday'), now() + interval '26 days', 'Promised members to double their money', pg_temp.member('Kunle'));
insert into warnings (user_id, message, created_at) values
  (pg_temp.member('Lanre'), 'Please keep to the Community rules: phone numbers belong in private messages.', now() - interval '40 minutes');

insert into reports (reporter_id, target_type, target_id, reason, details, created_at, resolved_at, resolved_by) values
  (pg_temp.member('Ife'), 'reply', pg_temp.comment(21), 'insult', 'He is my friend and he is 15.', now() - interval '16 hours', null, null),
  (pg_temp.member('Emeka'), 'reply', pg_temp.comment(21), 'insult', '', now() - interval '15 hours', null, null),
  (pg_temp.member('Grace'), 'member', pg_temp.member('Sunday'), 'scam', 'He also wrote to my mother about this.', now() - interval '30 hours', null, null),
  (pg_temp.member('Femi'), 'thread', pg_temp.post(29), 'scam', '', now() - interval '50 hours', now() - interval '49 hours', pg_temp.member('Kunle'));

insert into mod_log (actor_id, action, target_user, details, created_at) values
  (pg_temp.member('Folake'), 'made a moderator of', pg_temp.member('Kunle'), null, now() - interval '25 days'),
  (pg_temp.member('Kunle'), 'pinned a post by', pg_temp.member('Kunle'), 'Welcome to our town square', now() - interval '24 days'),
  (pg_temp.member('Kunle'), 'verified', pg_temp.member('Halima'), null, now() - interval '20 days'),
  (pg_temp.member('Kunle'), 'made a host of', pg_temp.member('Seun'), null, now() - interval '10 days'),
  (null, 'held a post by', pg_temp.member('Sunday'), 'Filtered word', now() - interval '51 hours'),
  (pg_temp.member('Kunle'), 'hid a post by', pg_temp.member('Sunday'), 'Money that grows', now() - interval '49 hours'),
  (pg_temp.member('Kunle'), 'suspended', pg_temp.member('Sunday'), 'Promised members to double their money', now() - interval '49 hours'),
  (null, 'held a post by', pg_temp.member('Lanre'), 'Phone number', now() - interval '50 minutes'),
  (pg_temp.member('Kunle'), 'warned', pg_temp.member('Lanre'), null, now() - interval '40 minutes');


drop table people, posts, comments;
drop function
  pg_temp.member(text), pg_temp.post(int), pg_temp.comment(int), pg_temp.authenticator_key(),
  pg_temp.chance(text, text);
