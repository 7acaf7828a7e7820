/*
 * Checks how ledgers of trades become closed positions: their dates, sizes, costs and order, and
 * which holdings are left out. Each ledger is written as short trade texts that `entry` parses,
 * and the expected figures can be worked out by hand from them.
 */
import { expect, test } from 'vitest'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { buildClosedPositions, moveAfterSale } from './closedPositions.ts'

// The purchases come to 1000 + 1100 + 1300 = 3400 for 300 units, hence 34 / 3. The sales bring
// 3200, and fees of 15 leave -215. The first stretch is sold out before the second begins, so
// `invested` is 1100 + 1300 + 10 = 2410.
test('a position that was closed twice tells of its last stretch, its largest size and all its purchases', () => {
  const holding = holdingOf([
    entry('buy 100 @10 -5 2026-01-05'),
    entry('sell 100 @12 2026-01-09'),
    entry('buy 100 @11 2026-02-02'),
    entry('buy 100 @13 -10 2026-02-03'),
    entry('sell 200 @10 2026-02-12'),
  ])
  const soldEarlier = holdingOf([entry('buy 100 @10 2026-01-05'), entry('sell 100 @12 2026-02-11')])
  // Passed first but expected last, as its sale is a day older.
  const [closed, ...older] = buildClosedPositions([soldEarlier, holding])
  expect(older.map(({ closedOn }) => closedOn)).toEqual(['2026-02-11'])
  expect({ ...closed, ...moveAfterSale(closed!, 11) }).toEqual({
    key: holding.id,
    stock: expect.objectContaining({ code: '600519.SH' }),
    name: holding.name,
    symbol: '600519.SH',
    firstOn: '2026-02-02',
    closedOn: '2026-02-12',
    days: 10,
    maxQuantity: 200,
    invested: 2410,
    avgCost: expect.closeTo(34 / 3),
    sellPrice: 10,
    realizedPnl: -215,
    realizedPct: expect.closeTo((-215 / 3400) * 100),
    afterPct: 10,
    afterKind: 'missed',
  })
})

test('new shares count in the size, and lower the cost that stands beside the last sale', () => {
  // The 1000 bought for 12,000 become 1200 units, so each cost 10. All 1200 are sold at 11, a gain
  // of 1200.
  const trades = [
    'buy 1000 @12 2026-01-05',
    'more 200 2026-06-10',
    'sell 1100 @11 2026-06-12',
    'sell 100 @11 2026-06-15',
  ]
  const [closed] = buildClosedPositions([holdingOf(trades.map((text) => entry(text)))])
  expect(closed).toMatchObject({
    firstOn: '2026-01-05',
    maxQuantity: 1200,
    invested: 12_000,
    avgCost: 10,
    sellPrice: 11,
    realizedPnl: 1200,
    realizedPct: 10,
  })
})

test('what is still held, was deleted or oversells is not among them', () => {
  const sold = [entry('buy 100 @10'), entry('sell 100 @12')]
  // In turn: 50 units are left, the holding is marked as deleted, and 200 are sold out of 100.
  const others = [
    holdingOf([entry('buy 100 @10'), entry('sell 50 @12')]),
    holdingOf(sold, { deletedAt: 1 }),
    holdingOf([entry('buy 100 @10'), entry('sell 200 @12')]),
  ]
  expect(buildClosedPositions(others)).toEqual([])
})
