-- The town's businesses.

insert into sponsors (name, tagline, link_url, placement, starts_on, ends_on, created_at)
select name, tagline, link, placement, app.lagos_day() + starts, app.lagos_day() + ends, now() + starts * interval '1 day'
from (values
  ('Ferun Phones & Accessories', '10% off phone repairs for Tavro members this month', 'https://ferun-phones.example', 'banner', -9, 18),
  ('Soriba Bakery', 'Warm bread from six in the morning', '', 'banner', -3, 3),
  ('Meleku Cocoa Union', 'Fair weights since 1988', 'https://meleku-cocoa.example', 'sidebar', -30, 60),
  ('Arkelo Motors', 'Your lift to Akure and back', 'https://arkelo-motors.example', 'sidebar', -12, 15),
  ('Harvest Fair', 'Two days of music and yam', '', 'banner', -40, -33)
) spots (name, tagline, link, placement, starts, ends);
insert into sponsor_clicks (sponsor_id, clicks) select id, 20 + char_length(tagline) from sponsors where link_url <> '';

insert into ad_requests (business, contact_name, phone, weeks, preferred_start, tagline, notes, created_at) values
  ('Sade''s Fabrics', 'Sade Omotoso', '0800 000 0005', 4, app.lagos_day() + 3, 'New aṣọ òkè every Friday',
   E'[TavroBusiness:advert:advert-month] Four-week advert | ₦10,000 · 28 days\nCan you help with the picture?', now() - interval '5 hours'),
  ('Akinlade Farm', 'Tunde Akinlade', '0800 000 0004', 4, app.lagos_day() + 7, '',
   E'[TavroBusiness:service:cocoa-partner] Cocoa supplier introductions | Free\nTwelve bags a month, dried well.', now() - interval '2 days');
