-- Short videos of the town's creators, drawn by `demo/films.ts`. One waits for a moderator.

insert into vantu_videos (
  creator_id, caption, hashtags, category, storage_path, thumb_path, duration_secs, width, height, size_bytes, status, created_at
)
select demo.member(creator), caption, string_to_array(tags, ' '), category,
  format('review/%s/%s.webm', demo.member(creator), name), format('review/%s/thumbs/%s.jpg', demo.member(creator), name),
  5, 640, 360, 100000, status, now() - hours * interval '1 hour'
from (values
  (1, 13, 'How a wrapper is woven', E'Blue first, then white, then gold.\nThe loom was my mother''s.', 'arkelo weaving', 'culture', 'published', 3),
  (2, 5, 'Smoked fish, the way we do it', 'Start the fire before the sun is up.', 'arkelofood', 'food', 'published', 9),
  (3, 6, 'The goal that won the match', '', 'arkelodance football', 'entertainment', 'published', 20),
  (4, 4, 'Six days of cocoa', 'Turn the beans every morning, or they taste of it.', 'cocoa', 'documentary', 'published', 31),
  (5, 8, 'Morning on the hill', 'An old man''s walk, and what he saw.', 'arkelo hills', 'tourism', 'published', 48),
  (6, 1, 'Market day in one minute', '', 'market', 'lifestyle', 'published', 70),
  (7, 21, 'Bread at five in the morning', 'Come early: it is gone by seven.', 'arkelofood bread', 'food', 'published', 96),
  (8, 11, 'My first snow', 'Nobody had told me that it is so quiet.', 'diaspora', 'diaspora', 'processing', 2)
) as films (number, creator, title, description, tags, category, status, hours)
cross join lateral (
  select lpad(number::text, 32, '0') as name, title || case description when '' then '' else E'\n\n' || description end as caption
) as said;

-- The first films were seen by most of the town.
insert into app.video_views (video_id, member_id, created_at)
select v.id, demo.member(n), now() - interval '1 day'
from vantu_videos v cross join generate_series(1, 29) n
where v.status = 'published' and n % (9 - left(right(v.storage_path, 6), 1)::int) <> 0;

insert into app.video_likes (video_id, member_id)
select video_id, member_id from app.video_views join profiles on id = member_id where right(member_id::text, 1) < '4';
insert into app.video_comments (video_id, member_id, body, created_at)
select v.id, demo.member(author), body, now() - hours * interval '1 hour'
from (values
  (1, 9, 'I have waited years to see this written down, and now it moves.', 2),
  (1, 5, 'Your mother''s loom! Mine is in the roof.', 1),
  (2, 21, 'I can smell it from here.', 7),
  (5, 26, 'Thank you. I walked there with you, from Leeds.', 30)
) as said (number, author, body, hours)
join vantu_videos v on v.storage_path like '%' || number || '.webm';

insert into app.video_challenges (title, description, hashtag, ends_at) values
  ('Arkelo Food Challenge', 'One pot, one minute: show us what your house is known for.', 'arkelofood', now() + interval '5 days');
