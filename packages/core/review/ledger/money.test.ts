/*
 * Checks the money side of the ledger: what one day earns, how cash runs through the capital
 * timeline, how much capital the trades need, and how totals are summed over holdings. Ledgers are
 * written as short texts, and the expected figures can be worked out by hand. Null stands for a
 * result that can't be known, as opposed to a zero.
 */
import { expect, test } from 'vitest'
import {
  buildCapitalTimeline,
  estimateCashBalance,
  lowestInitialCapital,
  requiredCapitalOf,
  type CapitalEntry,
} from './capital.ts'
import { entry, holdingOf } from './ledger.testing.ts'
import { computeHoldingDayPnl, summarizeHoldings } from './profits.ts'

/**
 * One day after the date that `entry` falls back to, so an entry without a date was already held
 * when this day began.
 */
const DAY = '2026-03-03'

/**
 * The sign decides the type and stays in the amount, so a withdrawal is negative. The id comes
 * from the date alone, so two entries of one date would share it.
 */
const capital = (amount: number, date: string): CapitalEntry => ({
  id: `cap-${date}`,
  date,
  ts: Date.parse(date),
  type: amount > 0 ? 'deposit' : 'withdraw',
  amount,
})

test.each<{ name: string; entries: string[]; price: number | null; previous: number | null; profit: number | null }>([
  { name: 'held all day', entries: ['buy 100 @10'], price: 12, previous: 11, profit: 100 },
  { name: 'bought on the day', entries: [`buy 100 @10 -5 ${DAY}`], price: 11, previous: null, profit: 95 },
  {
    name: 'sold on the day',
    entries: ['buy 100 @10', `sell 100 @12 -2 ${DAY}`],
    price: null,
    previous: 11,
    profit: 98,
  },
  {
    name: 'a payout, against the raw close',
    entries: ['buy 1000 @90', `dividend 2000 ${DAY}`],
    price: 98.5,
    previous: 100,
    profit: 500,
  },
  { name: 'opened on the day', entries: [`opening 100 @10 ${DAY}`], price: 12, previous: 11, profit: null },
  { name: 'opened since', entries: ['opening 100 @10 2026-03-04'], price: 12, previous: 11, profit: null },
  { name: 'without a close', entries: ['buy 100 @10'], price: 12, previous: 0, profit: null },
  { name: 'oversold before', entries: ['buy 1 @1', 'sell 2 @1'], price: 12, previous: 11, profit: null },
])('the profit of a day: $name', ({ entries, price, previous, profit }) => {
  // For the payout: 1000 at 98.5 plus 2000 in cash, less 1000 at the raw close of 100, leaves 500.
  const trades = entries.map((text) => entry(text))
  expect(computeHoldingDayPnl(trades, DAY, price, previous)).toBe(profit)
})

test('the timeline runs from the initial capital to the cash balance', () => {
  // Listed out of order on purpose: the rows below must come out by date. The opening entry gets
  // no row and moves no cash, yet its 5 shares can be sold later.
  const holding = holdingOf([
    entry('sell 100 @15 2026-03-04'),
    entry('buy 100 @10 2026-03-02 10:00'),
    entry('opening 5 @1 2026-02-02'),
    entry('sell 5 @15 2026-03-05'),
  ])
  const entries = [capital(500, '2026-03-02'), capital(-200, '2026-03-06')]
  // The deleted copy holds the same trades, so counting it would double each trade row.
  const rows = buildCapitalTimeline(1000, entries, [holding, { ...holding, deletedAt: 1 }], 'Start')
  expect(rows.map(({ kind, delta, balanceAfter }) => `${kind} ${delta} ${balanceAfter}`)).toEqual([
    'init 1000 1000',
    'deposit 500 1500',
    'buy -1000 500',
    'sell 1500 2000',
    'clear 75 2075',
    'withdraw -200 1875',
  ])
  expect(estimateCashBalance(1000, entries, [holding])).toBe(1875)
  expect(buildCapitalTimeline(0, [], [])).toEqual([])
  expect(buildCapitalTimeline(0, [capital(5, DAY)], [])[0]).toMatchObject({ kind: 'init', delta: 0 })
})

test('the capital that a ledger needs', () => {
  const trading = holdingOf([entry('buy 100 @10 2026-03-02'), entry('sell 100 @15 2026-03-04')])
  const withdrawal = capital(-1500, '2026-03-04')
  // The purchase takes 1000 before the sale brings in 1500, so the later profit doesn't lower the
  // need.
  expect(requiredCapitalOf([trading])).toBe(1000)
  expect(lowestInitialCapital([withdrawal], [trading])).toBe(1000)
  expect(lowestInitialCapital([withdrawal, capital(400, '2026-03-01')], [trading])).toBe(600)

  const reinvested = holdingOf([entry('buy 150 @10 2026-03-04')])
  expect(requiredCapitalOf([reinvested, trading]), 'proceeds pay for a purchase of the same day').toBe(1000)
})

test('totals tell what is missing, and never sum a part as the whole', () => {
  const known = holdingOf([entry('buy 100 @10')])
  const unpriced = holdingOf([entry('buy 10 @5'), entry('dividend 7')])
  const oversold = holdingOf([entry('buy 1 @1'), entry('sell 2 @1')])
  // Prices are matched by identity, so any holding other than `known` itself has no quote. A rise
  // of 20% to 12 puts the previous close at 10, hence 200 for the day.
  const sum = (...holdings: (typeof known)[]) =>
    summarizeHoldings(
      holdings,
      (holding) => (holding === known ? 12 : null),
      (holding) => (holding === known ? 20 : null),
      DAY,
    )
  expect(sum(known)).toMatchObject({ marketValue: 1200, pnl: 200, todayPnl: 200, missingQuoteCount: 0 })
  expect(sum(known, unpriced)).toMatchObject({
    marketValue: null,
    knownMarketValue: 1200,
    dividends: 7,
    todayPnl: null,
    missingQuoteCount: 1,
  })
  expect(sum(known, oversold)).toMatchObject({ realizedPnl: null, knownPnl: 200, invalidLedgerCount: 1 })
  expect(sum({ ...known, deletedAt: 1 })).toMatchObject({ marketValue: 0, todayPnl: 0 })
})
