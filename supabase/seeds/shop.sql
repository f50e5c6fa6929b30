-- The shop of member@arkelo.example, with what stands on its shelves and this week's sales.

do $$
declare
  me uuid := (select id from auth.users where email = 'member@arkelo.example');
  soriba uuid := gen_random_uuid();
  item record;
  sale record;
begin
  -- As the shopkeeper, through the same functions as the till.
  perform set_config('request.jwt.claims', json_build_object('sub', me, 'role', 'authenticated')::text, true);
  perform tav_pos_v3_shop_save('Dabrin Stores', 'Kuve market road, Arkelo', 'Thank you for shopping with us.', '', '');
  perform tav_pos_branch_save(soriba, 'Soriba shop', 'Beside the bakery, Soriba');
  for item in select * from (values
    ('Cocoa beans', 'kg', 320000, 64.5, 10, ''),
    ('Rice, 50 kg', 'bag', 7850000, 9, 3, '6151234567891'),
    ('Palm oil', 'litre', 180000, 22.25, 5, ''),
    ('Washing soap', 'piece', 45000, 4, 12, '5012345678900'),
    ('Exercise book', 'piece', 25000, 130, 20, '6009876543210'),
    ('Ankara cloth', 'metre', 240000, 38, 10, 'CLOTH-7')
  ) items (name, unit, price, stock, low, code) loop
    perform tav_pos_product_save(gen_random_uuid(), jsonb_build_object(
      'name', item.name, 'unit', item.unit, 'price_kobo', item.price, 'stock', item.stock, 'low_stock', item.low,
      'sku', item.code, 'active', true, 'version', null));
  end loop;
  for sale in select * from (values
    ('Rice, 50 kg', '1', 'transfer', 'Bola'), ('Cocoa beans', '2.5', 'cash', ''), ('Washing soap', '3', 'cash', 'Ruth')
  ) sales (name, quantity, method, customer) loop
    perform tav_pos_v2_checkout(null, gen_random_uuid(), jsonb_agg(jsonb_build_object(
        'id', id, 'quantity', sale.quantity, 'price_kobo', price_kobo)),
      sale.method, app.line_total(max(price_kobo), sale.quantity::numeric), sale.customer)
    from app.shop_items where name = sale.name;
  end loop;
  perform set_config('request.jwt.claims', '', true);
end $$;
