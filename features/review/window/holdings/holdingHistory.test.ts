import { expect, test } from 'vitest'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import type { BookSnapshot } from '#packages/core/review/ledger/Holding.ts'
import { pastHoldingsOf } from './holdingHistory.ts'

const book = (date: string, previousQuantity: number, quantity: number): BookSnapshot => ({
  date,
  source: 'manual',
  quantity,
  avgCost: 9,
  previousQuantity,
  previousAvgCost: 0,
  recordedAt: 1,
})

test('a past day shows what was held then, and what the ledger cannot know of it', () => {
  const bought = holdingOf([entry('buy 100 @10 2026-03-02'), entry('buy 50 @12 2026-03-05')])
  const holdings = [
    bought,
    // Typed as 1000, and corrected since.
    holdingOf([entry('opening 120 @9 2026-03-03')], { bookSnapshots: [book('2026-03-03', 0, 1000)] }),
    // The second book has rewritten what the first one said.
    holdingOf([entry('opening 80 @9 2026-03-03')], {
      bookSnapshots: [book('2026-03-03', 0, 40), book('2026-03-05', 40, 80)],
    }),
    holdingOf([entry('buy 10 @9'), entry('sell 10 @9')]),
    holdingOf([entry('opening 100 @10 2026-03-09')], { symbol: '600526.SH' }),
    // Bought again, and recorded from a list. The days before are told by the holding that it had then.
    holdingOf([entry('opening 100 @10 2026-03-09')]),
    holdingOf([entry('buy 100 @10 2026-03-09')]),
    { ...bought, deletedAt: 1 },
  ]
  const on = (date: string) =>
    pastHoldingsOf(holdings, date).map(({ quantity, isBeforeLedger }) => (isBeforeLedger ? 'unknown' : quantity))
  expect({ before: on('2026-03-03'), after: on('2026-03-05') }).toEqual({
    before: [100, 120, 40, 'unknown', 0],
    after: [150, 120, 80, 'unknown', 0],
  })
})
