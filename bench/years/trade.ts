import { ANYBODY, ME, one, rows, text, type Years } from '../years.ts'

/** Every hundredth shop is the asking member's. */
export default {
  written: [
    rows(
      'tav_market_items',
      { aYear: 1000 },
      {
        id: one('listing'),
        seller_id: ANYBODY,
        trade: `'sell'`,
        category: `'farm'`,
        title: `'Yams ' || n`,
        quantity: '5',
        unit: `'bag'`,
        price: '1000',
        location: `'Arkelo'`,
        details: text(300),
        status: `case when n > 400 then 'sold' else 'active' end`,
        created_at: 'at',
        updated_at: 'at',
      },
    ),
    rows(
      'app.artisans',
      { aYear: 100 },
      {
        user_id: `md5('member ' || n)::uuid`,
        business_name: `'Workshop ' || n`,
        trade: `(app.kinds_of_work())[1 + n % 5]`,
        address: text(40),
        experience_years: '5',
        description: text(200),
        created_at: 'at',
      },
    ),
    rows(
      'app.artisan_reports',
      { aYear: 5 },
      {
        artisan_id: `md5('member ' || n)::uuid`,
        reporter_id: ANYBODY,
        reason: `(app.artisan_report_reasons())[1]`,
      },
    ),
    rows(
      'app.shops',
      { aYear: 20 },
      {
        owner_id: `md5('member ' || n)::uuid`,
        name: `'Shop ' || n`,
        address: `'Market road'`,
        receipt_email: `''`,
        receipt_note: `''`,
        logo_data_url: `'data:image/jpeg;base64,/9j/' || repeat('A', 30000)`,
      },
    ),
    rows(
      'app.shop_branches',
      { aYear: 20 },
      {
        id: one('branch'),
        owner_id: `md5('member ' || n)::uuid`,
        name: `'Main'`,
        address: `''`,
        is_main: 'true',
      },
    ),
    rows(
      'app.shop_letterheads',
      { aYear: 20 },
      {
        owner_id: `md5('member ' || n)::uuid`,
        letterhead: `'first'`,
        shop: `jsonb_build_object('name', 'Shop', 'logo_data_url', 'data:image/jpeg;base64,/9j/' || repeat('A', 30000))`,
      },
    ),
    (years) => `insert into app.shop_items (id, owner_id, name, sku, unit, price_kobo, low_stock, active)
      select md5('item ' || n || ' ' || item)::uuid, md5('member ' || n)::uuid, 'Item ' || item, '', (app.selling_units())[1], 5000, 1, true
      from generate_series(1, ${20 * years}) n, generate_series(1, 60) item`,
    (years) => `insert into app.shop_stock (branch_id, item_id, stock)
      select ${one('branch')}, md5('item ' || n || ' ' || item)::uuid, 7 from generate_series(1, ${20 * years}) n, generate_series(1, 60) item`,
    rows(
      'app.shop_stock_changes',
      { aYear: 20_000 },
      {
        branch_id: one('branch', '1 + n % 20'),
        item_id: `md5('item ' || (1 + n % 20) || ' ' || (1 + n % 60))::uuid`,
        before_stock: '7',
        after_stock: '6',
        reason: `'Sale'`,
        created_at: 'at',
      },
    ),
    rows(
      'app.shop_sales',
      { aYear: 15_000 },
      {
        owner_id: `md5('member ' || (1 + n % 20))::uuid`,
        branch_id: one('branch', '1 + n % 20'),
        request_id: one('request'),
        receipt_no: 'n',
        created_at: 'at',
        method: `'cash'`,
        customer: `''`,
        total_kobo: '5000',
        paid_kobo: '5000',
        items: `'[{"name": "Rice", "quantity": "1", "price_kobo": 5000}]'`,
        letterhead: `'first'`,
      },
    ),
    rows(
      'app.payments',
      { aYear: 500 },
      {
        payer_id: ANYBODY,
        email: `'a@example.com'`,
        purpose: `'donation'`,
        amount: '100000',
        state: `'settled'`,
        created_at: 'at',
      },
    ),
  ],
  questions: {
    'the newest listings': { ask: 'select * from tav_market_items order by created_at desc, id limit 60' },
    'the member’s listings': {
      ask: `select * from tav_market_items where seller_id = ${ME} order by created_at desc limit 300`,
    },
    'what changed on the market': { ask: `tav_market_news(now() - interval '1 minute')` },
    artisans: { ask: 'tav_artisan_directory()' },
    'artisans who know a word': {
      ask: `tav_artisan_directory('zzz')`,
      because: 'looks through all, once somebody has typed',
    },
    'the till': { ask: 'tav_pos_v2_snapshot(null)' },
    'older sales': { ask: `tav_pos_older_sales(${one('branch', '1')}, 20, 50)` },
  },
} satisfies Years
