import { expect, test } from 'vitest'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import type { BookSnapshot } from '#packages/core/review/ledger/Holding.ts'
import { pastHoldingsOf } from './holdingHistory.ts'

const book = (date: string, quantity: number): BookSnapshot => ({
  date,
  source: 'manual',
  quantity,
  avgCost: 9,
  previousQuantity: 0,
  previousAvgCost: 0,
  recordedAt: 1,
})

test('a past day shows what was held then, and what the ledger cannot know of it', () => {
  const bought = holdingOf([entry('buy 100 @10 2026-03-02'), entry('buy 50 @12 2026-03-05')])
  const holdings = [
    bought,
    { ...bought, bookSnapshots: [book('2026-03-03', 120)] },
    holdingOf([entry('opening 100 @10 2026-03-09')]),
    holdingOf([entry('buy 100 @10 2026-03-09')]),
    { ...bought, deletedAt: 1 },
  ]
  const on = (date: string) =>
    pastHoldingsOf(holdings, date).map(({ quantity, isBeforeLedger }) => (isBeforeLedger ? 'unknown' : quantity))
  expect({ before: on('2026-03-03'), after: on('2026-03-05') }).toEqual({
    before: [100, 120, 'unknown'],
    after: [150, 150, 'unknown'],
  })
})
