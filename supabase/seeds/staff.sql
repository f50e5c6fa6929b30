-- Who helps the moderators, and what they have published.

insert into app.staff_access (member_id, title, duties, accepted_at, expires_at) values
  (demo.member(12), 'Learning & opportunities', '{opportunities}', now() - interval '20 days', now() + interval '70 days'),
  (demo.member(15), 'Posts assistant', '{content}', null, now() + interval '30 days');
insert into app.staff_activity (actor_id, action, scope, member_id, created_at) values
  (demo.member(3), 'assigned', 'opportunities', demo.member(12), now() - interval '21 days'),
  (demo.member(12), 'accepted', 'own duties', demo.member(12), now() - interval '20 days'),
  (demo.member(3), 'assigned', 'content', demo.member(15), now() - interval '1 hour');

insert into app.opportunities (
  id, name, agency, url, source, category, region, benefit, who, steps, note, status, deadline, checked
) values
  (gen_random_uuid(), 'Solar installation course', 'Ondo Skills Centre', 'https://skills.example/solar', 'https://skills.example',
   'Practical skills', 'ondo', 'Eight weeks of training with tools and lunch.', 'Anybody from 18 who finished school.',
   'Fill in the form and come to the open day.', 'Bring two photographs.', 'open', app.lagos_day() + 24, app.lagos_day()),
  (gen_random_uuid(), 'Grants for young traders', 'Small Business Fund', 'https://fund.example/traders', 'https://fund.example',
   'Business', 'national', 'Up to ₦250,000 to begin or enlarge a shop.', 'Traders below 35 with a business name.',
   '', 'Nobody has to pay a fee for it.', 'check', null, app.lagos_day() - 6);
