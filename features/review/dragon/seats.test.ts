/*
 * Checks the seat totals on two stocks and two seats, including the sort order of seats and the
 * order of each seat's stocks.
 */
import { expect, test } from 'vitest'
import type { DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import { aggregateDragonTigerSeats } from './seats.ts'

const seat = (exalter: string, buy: number, sell: number, entityType = 'branch') => ({
  exalter,
  buy,
  sell,
  subject: { entityType },
})

test('a seat on both sides of a stock counts once, and is summed over all stocks', () => {
  const both = seat('A', 10, 4)
  // Seat A nets 10 - 4 = 6 in One and 0 - 9 = -9 in Two. Two leads its stocks because size counts
  // there, not sign.
  const entries = [
    {
      subject: { symbol: '600001.SH', displayName: 'One' },
      buySeats: [both, seat('B', 5, 0, 'institution')],
      sellSeats: [both],
    },
    { subject: { symbol: '600002.SH', displayName: 'Two' }, buySeats: [], sellSeats: [seat('A', 0, 9)] },
  ] as unknown as DragonBoardEntry[]
  expect(
    aggregateDragonTigerSeats(entries).map(({ reps, ...sums }) => ({ ...sums, reps: reps.map(({ name }) => name) })),
  ).toEqual([
    { seat: 'B', kind: 'inst', buy: 5, sell: 0, netBuy: 5, stockCount: 1, reps: ['One'] },
    { seat: 'A', kind: 'hm', buy: 10, sell: 13, netBuy: -3, stockCount: 2, reps: ['Two', 'One'] },
  ])
})
