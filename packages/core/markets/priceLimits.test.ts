/*
 * Checks the present limit of each board, the instant at which earlier limits gave way, and which
 * names carry the ST mark. The present limit from `inferPriceLimitPct` is handed to
 * `resolveAsharePriceLimitPct`, which decides whether an earlier one held at the given time.
 */
import { expect, test } from 'vitest'
import { inferPriceLimitPct, resolveAsharePriceLimitPct } from './priceLimits.ts'

// 8307991 has seven digits, so it misses the anchored Beijing pattern and falls back to the main
// board.
test.each([
  [undefined, 0.1],
  ['600519.SH', 0.1],
  ['300750', 0.2],
  ['301236.SZ', 0.2],
  ['302132.SZ', 0.2],
  ['689009.SH', 0.2],
  ['830799.BJ', 0.3],
  ['920002', 0.3],
  ['8307991', 0.1],
])('the present limit of %s is %d', (code, pct) => {
  expect(inferPriceLimitPct(code)).toBe(pct)
})

test.each([
  { code: '600519.SH', name: '贵州茅台', date: '1996-12-16', before: 0, from: 0.1 },
  { code: '688981', name: '*ST中芯', date: '1996-12-16', before: 0, from: 0.2 },
  { code: '300750.SZ', name: '宁德时代', date: '2020-08-24', before: 0.1, from: 0.2 },
  { code: '300023', name: '*ST宝德', date: '2020-08-24', before: 0.05, from: 0.2 },
  { code: '920002.BJ', name: '万达轴承', date: '2020-07-27', before: 0, from: 0.3 },
  { code: '000004', name: 'ST国华', date: '2026-07-06', before: 0.05, from: 0.1 },
])('$code $name goes from $before to $from at midnight of $date', ({ code, name, date, before, from }) => {
  // A bare date parses as midnight UTC; China's midnight comes eight hours earlier.
  const midnight = Date.parse(date) - 8 * 3_600_000
  const at = (time: number) => resolveAsharePriceLimitPct(code, name, time, inferPriceLimitPct(code))
  // The last millisecond before the change still has the old limit, and midnight itself has the
  // new one.
  expect([at(midnight - 1), at(midnight)]).toEqual([before, from])
})

test.each([
  ['st 国华', 0.05],
  ['S*ST前锋', 0.05],
  ['SST华新', 0.05],
  ['Guohua *ST', 0.05],
  ['STAR Lake', 0.1],
  ['ST50', 0.1],
  ['EAST 材料', 0.1],
  ['', 0.1],
])('a main-board stock named "%s" had a limit of %d', (name, pct) => {
  // The date lies before the main board's change in 2026, so a marked name gives 0.05 and any
  // other the 0.1 passed in.
  expect(resolveAsharePriceLimitPct('600000', name, Date.UTC(2024, 0, 2), 0.1)).toBe(pct)
})

test('an instrument without a limit never had one', () => {
  // Without the zero, this name and date would give ChiNext's earlier 0.05.
  expect(resolveAsharePriceLimitPct('300750', 'ST', Date.UTC(2019, 0, 2), 0)).toBe(0)
})
