-- What the town's editors have written.

insert into app.site_pages (id, title, body, link_label, link, published, in_menu) values
  (gen_random_uuid(), 'Clinic & emergencies',
   E'The health centre at Soriba is open every day from 8:00 to 18:00.\n\nAt night, and in an emergency, ask for the nurse on duty at the blue house behind it.',
   '', '', true, true);
