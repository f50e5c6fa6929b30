-- Who in town does what.

insert into app.artisans (
  user_id, business_name, trade, other_work, address, experience_years, description, availability, photo_path, created_at
)
select demo.member(member), name, trade, other, address, years, description, available,
  case when has_photo then demo.member(member) || '/' || demo.member(member) || '.webp' else '' end,
  now() - age * interval '1 day'
from (values
  (9, 'Sade''s Fabrics', 'Tailor', '', 'Soriba road, beside the bakery', 14, 'School uniforms, wedding clothes and repairs.', 'Monday to Saturday', true, 12),
  (13, 'The loom at Ferun', 'Other work', 'Weaver', 'Ferun', 30, 'Aṣọ òkè and cloth for every day, woven by hand.', '', true, 30),
  (12, 'Seun', 'Computer repairer', '', 'Meleku, above the school', 4, 'Laptops and printers. I also teach on Saturdays.', 'After 4 pm', true, 3),
  (14, 'Road and roof', 'Builder / bricklayer', '', 'Arkelo and around', 1, 'Walls, gutters and small repairs.', '', false, 7)
) work (member, name, trade, other, address, years, description, available, has_photo, age);
