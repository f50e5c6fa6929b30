-- What the demo town's members have told: a road then and now, a song, and a word that waits for an editor.

insert into app.heritage_entries (
  id, author_id, title, category, account_type, year, date_note, status, source_name, credit, body, created_at, media
)
select
  ('94000000-0000-4000-8000-' || lpad(number::text, 12, '0'))::uuid, demo.member(author), title, category, account, year,
  date_note, status, source, credit, body, now() - age, media
from (values
  (1, 23, 'The market road', 'then-now', 'documented', 1962, 'First photo from 1962', 'published',
   'Sample drawings for a demo town', 'Mama Morenike',
   'I walked here with a tray on my head before there was a culvert. In the rains we carried the little ones across. Now the trucks come up, and I still greet the palm tree.',
   interval '2 days', jsonb_build_array(
     jsonb_build_object('kind', 'image', 'alt', 'The road to the market · first / then',
       'path', demo.member(23) || '/94000000-0000-4000-8000-000000000001/95000000-0000-4000-8000-000000000001.webp'),
     jsonb_build_object('kind', 'image', 'alt', 'The road to the market · second / now',
       'path', demo.member(23) || '/94000000-0000-4000-8000-000000000001/95000000-0000-4000-8000-000000000002.webp'))),
  (2, 8, 'Oríkì of the first rain', 'oriki', 'oral', null, 'Heard as a child', 'published',
   'Sample text for a demo town; told by Baba Josiah', 'Baba Josiah',
   'You who come late and are still greeted. You who knock on every roof and enter no house. Wash the hill, leave the seed. My grandfather said it with his hat in his hand.',
   interval '5 days', '[]'),
  (3, 1, 'A word for the smell of new rain', 'dialect', 'oral', null, '', 'pending',
   'Sample text for a demo town; my aunt, last Sunday', 'Bisi and her aunt',
   'My aunt has one word for the smell of dry earth after the first drops. She could not explain it, so she opened the door.',
   interval '3 hours', '[]')
) told (number, author, title, category, account, year, date_note, status, source, credit, body, age, media);

insert into tav_heritage_reports (user_id, entry_id, reason)
values (demo.member(4), '94000000-0000-4000-8000-000000000001', 'The culvert came a year later. I carried the stones.');
