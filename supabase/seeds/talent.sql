-- What members can do: showcases, and introductions in the professional network.

insert into threads (author_id, created_at, last_activity_at, title, body, images)
select demo.member(who), now() - age * interval '1 day', now() - age * interval '1 day', title, body,
  array(select demo.member(who) || '/' || picture from unnest(pictures) picture)
from (values
  (13, 9, '{cloth-line-07500800.webp,weaving-07500800.webp}'::text[], '[Arkelo Talent] Indigo cloth, dyed and woven by hand',
   E'Talent: Crafts & handwork\nBased in: Arkelo\nAvailable for: I can teach this skill\n\nFifty years at the same loom. It has learned a lot.'),
  (16, 12, '{drum-practice.webm}', '[Arkelo Talent] Talking drum for weddings and festivals',
   E'Talent: Music & singing\nBased in: Arkelo\nAvailable for: Available for paid work\n\nSix drummers, one heartbeat. We also play softly, if we must.'),
  (25, 15, '{}', '[Arkelo Talent] Stories for children, read aloud',
   E'Talent: Writing & poetry\nBased in: Arkelo\nAvailable for: Open to collaboration\n\nI write them at night and try them on the mats at four o’clock.'),
  (7, 11, '{}', '[Professional Network] Other professional',
   E'ARKELO PROFESSIONAL NETWORK\nI am joining as: Professional / mentor\nField: Other professional\nLocation: Arkelo\n'
   'Experience: Nurse for seven years\n\nAbout me:\nI can tell you what the training is really like.'),
  (22, 14, '{}', '[Professional Network] IT professional',
   E'ARKELO PROFESSIONAL NETWORK\nI am joining as: Graduate / seeking guidance\nField: IT professional\nLocation: Arkelo\n'
   'Experience: \n\nAbout me:\nI repair phones. I would like to write what runs on them.'),
  (15, 17, '{}', '[Professional Network] Teacher',
   E'ARKELO PROFESSIONAL NETWORK\nI am joining as: Professional / mentor\nField: Teacher\nLocation: Arkelo\n'
   'Experience: Mathematics for sixteen years\n\nAbout me:\nBring me the page where you stopped understanding. We start one page before it.'),
  (26, 18, '{}', '[Professional Network] Engineer',
   E'ARKELO PROFESSIONAL NETWORK\nI am joining as: Professional / mentor\nField: Engineer\nLocation: United States\n'
   'Experience: Civil engineer, bridges\n\nAbout me:\nI read applications and practise interviews with you, at your evening hours.'),
  (5, 19, '{}', '[Professional Network] Entrepreneur',
   E'ARKELO PROFESSIONAL NETWORK\nI am joining as: Professional / mentor\nField: Entrepreneur\nLocation: Arkelo\n'
   'Experience: Sade’s Kitchen, since 2014\n\nAbout me:\nI began with one pot and a notebook. Ask me about the notebook.'),
  (24, 20, '{}', '[Professional Network] IT professional',
   E'ARKELO PROFESSIONAL NETWORK\nI am joining as: Professional / mentor\nField: IT professional\nLocation: Arkelo\n'
   'Experience: Networks and repairs\n\nAbout me:\nYou need less equipment than you think. I will show you on an old phone.'),
  (10, 21, '{}', '[Professional Network] Other professional',
   E'ARKELO PROFESSIONAL NETWORK\nI am joining as: Professional / mentor\nField: Other professional\nLocation: United Kingdom\n'
   'Experience: Bookkeeper for small shops\n\nAbout me:\nSend me your questions about prices, taxes and first customers.')
) shown (who, age, pictures, title, body);
