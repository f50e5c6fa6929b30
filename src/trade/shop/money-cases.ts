/** Prices in kobo and quantities as they are typed, with the line total: for the page and the database alike. */
export const LINES: [price: number, quantity: string, total: number | string][] = [
  [1250, '2.5', 3125],
  [333, '0.5', 167],
  [199, '0.333', 66],
  [1, '0.499', 0],
  [1, '0.5', 1],
  [99_999_999_999, '99.999', 9_999_899_999_900],
  [100_000_000_000, '100', 10_000_000_000_000],
  [10_000_000_001, '999.999', 9_999_990_001_000],
  [99_996_000_160, '100.004', 'Sale total is too large.'],
  [100_000_000_000, '101', 'Sale total is too large.'],
  [100_000_000_000, '999999999.999', 'Sale total is too large.'],
  ...['-1', '1e3', '1.0005', '.5', '5.', '', '1,5', '1234567890', 'NaN'].map(
    (quantity): [number, string, string] => [
      100,
      quantity,
      'Use a quantity with up to three decimal places.',
    ],
  ),
]
