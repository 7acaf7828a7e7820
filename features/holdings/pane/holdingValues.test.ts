/*
 * Checks how quotes, raw closes and ledger trades become priced rows, and how those rows become
 * the totals of the pane. Most cases build a holding from short trade entries, pass it through
 * `heldInstrumentsOf` and price it at a fixed noon, so that the results don't depend on the day of
 * the run.
 */
import { expect, test } from 'vitest'
import { beijing, connectDataService, listedStock, within } from '#market-data/dataService.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { heldInstrumentsOf } from './heldInstruments.ts'
import { liveHoldingQuote, pricedRowOf, sumPaneTotals } from './holdingValues.ts'
import { readRawCloses } from './useRawCloses.ts'

/**
 * Noon in China, given with its offset, so the trading day is 2026-03-10 whatever the time zone of
 * the machine.
 */
const NOON = Date.parse('2026-03-10T12:00:00+08:00')
const SHARE: StockInfo = { code: '600519', name: 'A', market: 'SH', type: 'stock' }

/**
 * All that a quote may lack starts as null, and `figures` comes last to override it, so each test
 * names only what it is about.
 */
function quoteOf(figures: Partial<Quote>): Quote {
  const unknown = { open: null, high: null, low: null, preClose: null, previousSettlement: null, change: null }
  const rest = { changePercent: null, volume: null, turnover: null, bid: null, ask: null, transport: 'stream' } as const
  return { symbol: '600519.SH', price: 10.5, receivedAt: NOON, timestamp: NOON, ...unknown, ...rest, ...figures }
}

// A previous close of 0 is no price, so it comes from the change: 10.5 - 0.5 = 10, and 0.5 / 10
// gives 5%.
test('what a quote leaves out is worked out from the rest', () => {
  expect(liveHoldingQuote(SHARE, quoteOf({ preClose: 0, change: 0.5 }), NOON)).toEqual({
    price: 10.5,
    prevClose: 10,
    changePercent: 5,
    day: '2026-03-10',
  })
})

test.each([
  { name: 'simulated', quote: quoteOf({ source: 'simulated' }) },
  { name: 'without a price', quote: quoteOf({ price: 0 }) },
  { name: 'of an earlier day', quote: quoteOf({ timestamp: NOON - 86_400_000 }) },
])('a quote that is $name prices nothing', ({ quote }) => {
  expect(liveHoldingQuote(SHARE, quote, NOON)).toBeNull()
})

// The dividend is 2 a share, which the quote's 98 has already taken off the close of 100.
test('a dividend of today counts once: the previous close is the one before it was taken off', () => {
  const trades = [entry('opening 1000 @90 2026-01-05'), entry('dividend 2000 2026-03-10')]
  const [held] = heldInstrumentsOf([holdingOf(trades, { quantity: 1000 })])
  const quote = quoteOf({ price: 98.5, preClose: 98 })
  const closes = [
    { date: '2026-03-09', close: 100 },
    { date: '2026-03-10', close: 98.5 },
  ]
  // From 100, the price loses 1.5 × 1000 and the dividend adds 2000, which makes 500. From 98 it
  // would be 2500, with the dividend counted twice. Until the closes are there, the profit stays
  // null.
  expect({
    today: pricedRowOf(held!, quote, NOON, closes).todayPnl,
    whileUnknown: pricedRowOf(held!, quote, NOON, undefined).todayPnl,
  }).toEqual({ today: 500, whileUnknown: null })
})

// Friday noon in China, when New York has not opened yet.
test.each([
  { code: '00700.HK', last: '2026-06-12' },
  { code: 'AAPL', last: '2026-06-11' },
])('the newest close of $code has the date of its trading day', async ({ code, last }) => {
  connectDataService(beijing('06-12 12:00:00'))
  const closes = await within(0, readRawCloses(listedStock(code)))
  expect(closes.at(-1)!.date).toBe(last)
})

test('totals sum what is known, and tell how many prices they lack', () => {
  const ofToday = { isDayUnknown: false, pastDay: null }
  const rows = [
    { quantity: 1, marketValue: 0.1, pnl: 1, todayPnl: 0.1, ...ofToday },
    { quantity: 1, marketValue: 0.2, pnl: 2, todayPnl: 0.2, ...ofToday },
  ]
  // This one is held but has no price, so it is counted as lacking. The sold one below has no
  // quantity and isn't, though its loss still enters the day: 0.1 + 0.2 - 1 = -0.7.
  const unpriced = { quantity: 1, marketValue: null, pnl: null, todayPnl: null, ...ofToday }
  const soldToday = { quantity: 0, marketValue: null, pnl: null, todayPnl: -1, ...ofToday }
  // The sum must be exactly 0.3, which plain floating-point addition would miss. With no price at
  // all there is no sum, so the count of missing prices is 0.
  expect([sumPaneTotals([...rows, unpriced, soldToday]), sumPaneTotals([unpriced])]).toEqual([
    { marketValue: 0.3, pnl: 3, todayPnl: -0.7, pastDay: null, unknownCount: 0, unpricedCount: 1 },
    { marketValue: null, pnl: null, todayPnl: null, pastDay: null, unknownCount: 0, unpricedCount: 0 },
  ])
})

test("on a Saturday, the last day's profit has its name, and what trades at weekends counts alone", () => {
  const row = (todayPnl: number | null, pastDay: string | null) => {
    return { quantity: 1, marketValue: 1, pnl: 0, todayPnl, isDayUnknown: todayPnl === null, pastDay }
  }
  // The newest day is the 13th: 5 + 7 = 12 with one unknown, and the 9 of a week before is left
  // out. Once a row of today joins, only its 1 counts.
  const shares = [row(5, '2026-03-13'), row(7, '2026-03-13'), row(null, '2026-03-13'), row(9, '2026-03-06')]
  expect([sumPaneTotals(shares), sumPaneTotals([...shares, row(1, null)])]).toMatchObject([
    { todayPnl: 12, pastDay: '2026-03-13', unknownCount: 1 },
    { todayPnl: 1, pastDay: null, unknownCount: 0 },
  ])
})

test('where no quote holds, the last screenshot says what a holding is worth, but nothing about today', () => {
  const holding = holdingOf([entry('buy 100 @8 2026-01-05')], { quantity: 100 })
  // 100 shares at 9 are worth 900 against a cost of 800, hence 100 and 12.5%.
  const [held] = heldInstrumentsOf([holding], undefined, new Map([[holding.symbol, 9]]))
  expect(pricedRowOf(held!, null, NOON, undefined)).toMatchObject({
    priceFromShot: true,
    marketValue: 900,
    pnl: 100,
    pnlPct: 12.5,
    todayPnl: null,
    todayPct: null,
  })
  // A valid quote goes before the screenshot: 2.5 over the cost of 8 is 31.25%, and 0.5 over the
  // previous close earns 50.
  expect(pricedRowOf(held!, quoteOf({ preClose: 10 }), NOON, undefined)).toMatchObject({
    price: 10.5,
    pnlPct: 31.25,
    todayPnl: 50,
    todayPct: 5,
  })
})

test('the list shows what is held and not hidden, the largest first', () => {
  const held = (symbol: string, quantity: number, more: Partial<Holding> = {}) =>
    holdingOf([], { symbol, quantity, avgCost: 10, ...more })
  // The costs are 10, 90, 50 and 0. The hidden one would lead if it were listed.
  const holdings = [held('small', 1), held('hidden', 9, { status: 'hidden' }), held('large', 5), held('sold', 0)]
  expect(heldInstrumentsOf(holdings).map(({ holding }) => holding.symbol)).toEqual(['large', 'small'])
})
