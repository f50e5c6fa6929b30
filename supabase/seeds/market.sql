-- What the town buys and sells.

insert into tav_market_items (
  seller_id, trade, category, title, quantity, unit, price, condition, location, details, business_name, phone, images, created_at
)
select demo.member(seller), trade, category, title, quantity, unit, price, condition, location, details, business, phone,
  case when photo = '' then '{}' else array[demo.member(seller) || '/' || photo] end, now() - age * interval '1 hour'
from (values
  (9, 'sell', 'fashion', 'Aṣọ òkè for a wedding', 6, 'piece', 18000, 'New', 'Soriba', 'Sewn to your measure in a week.', 'Sade''s Fabrics', '', 'tailor-07500800.webp', 3),
  (13, 'sell', 'fashion', 'Hand-woven cloth', 12, 'bundle', 9500, 'New', 'Ferun', 'Blue, white and gold. Come and choose.', '', '', 'weaving-07500800.webp', 9),
  (5, 'sell', 'food', 'Smoked fish', 20, 'kg', 4200, '', 'Kuve market, Arkelo', 'Fresh from the fire every Friday.', '', '', 'kitchen-fire-07500800.webp', 20),
  (12, 'sell', 'electronics', 'Laptop for school', 1, 'piece', 145000, 'Fairly used', 'Meleku', '8 GB, new battery.', '', '', '', 30),
  (7, 'buy', 'tools', 'Second-hand generator', 1, 'piece', null::numeric, 'In working order', 'Soriba', 'Small and quiet, for a shop.', '', '', '', 44),
  (15, 'sell', 'farm', 'Yam tubers', 80, 'piece', 1500, '', 'Ferun', '', '', '', '', 50)
) items (seller, trade, category, title, quantity, unit, price, condition, location, details, business, phone, photo, age);

insert into tav_market_items (
  seller_id, trade, category, title, quantity, minimum_order, unit, currency, price, condition, location, details,
  business_name, international, export_details, images, created_at
) values (
  demo.member(4), 'sell', 'cocoa', 'Dry cocoa beans', 4, 0.5, 'tonne', 'USD', 3100, 'Dry fermented beans', 'Arkelo',
  'Dried on raised beds for eight days.', 'Akinlade Farm', true,
  '{"origin": "Arkelo, Ondo State, Nigeria", "specification": "Fermented six days, moisture 7 %", "packing": "64 kg bags",
    "supply": "Monthly from October to March", "delivery": "From the store at Meleku", "documents": "Phytosanitary certificate"}',
  array[demo.member(4) || '/cocoa-drying-07500800.webp', demo.member(4) || '/cocoa-pods-07500800.webp'], now() - interval '6 hours'
);
