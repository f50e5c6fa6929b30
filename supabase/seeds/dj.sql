-- The DJ Booth of the demo town: a moderator may begin one show, and waits for the owner's yes to another.

with asked as (
  insert into tav_dj_shows (title, description, status, host_id, created_at) values
    ('Friday Cocoa Groove', 'Highlife for the end of the week, and your greetings in between.', 'approved', demo.member(2), now() - interval '2 days'),
    ('Songs of the old dance bands', 'Records that our parents danced to.', 'pending', demo.member(2), now() - interval '3 hours')
  returning id, host_id
)
insert into tav_dj_contacts (show_id, host_id, dj_name, phone, email)
select id, host_id, 'DJ Kunle', '+234 803 555 0102', '' from asked;
