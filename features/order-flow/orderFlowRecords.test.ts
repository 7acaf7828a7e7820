/*
 * Checks the pure steps between the stream's raw records and what the order flow shows: reading
 * times, sorting and filtering trades, choosing a session market, writing numbers and drawing the
 * line of net buying. Most cases are tables of input and expected result. Only the session test
 * needs a fixed clock, and the number texts depend on the language spoken at that moment.
 */
import { expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { drawCvd } from './CvdChart.tsx'
import { flowFiguresOf } from './flowFigures.ts'
import { flowPriceText, fmtPct, formatFlowNumber, formatSignedFlowNumber } from './flowTexts.ts'
import type { OrderFlowViewState } from './OrderFlowFeed.ts'
import {
  dedupeAndSortTrades,
  isPlausibleTradePrice,
  largeOrderCountOf,
  orderFlowSessionMarket,
  parseTradeTimeMs,
  type OrderFlowTrade,
} from './orderFlowRecords.ts'

/**
 * The offset is written out, so the instant doesn't depend on the zone of the machine.
 */
const NOON = Date.parse('2026-03-03T12:00:00+08:00')

// Numbers below 10^12 are seconds and are multiplied by 1,000, also when they come as text. The
// space in a date becomes a `T` before parsing. Unreadable, blank, negative and null values all
// end as 0, which later steps take for no time.
test.each([
  [1_772_510_400, 1_772_510_400_000],
  ['1772510400000', 1_772_510_400_000],
  ['2026-03-03 12:00:00Z', Date.parse('2026-03-03T12:00:00Z')],
  ['soon', 0],
  [' ', 0],
  [-5, 0],
  [null, 0],
])('the time %o is %d', (value, timeMs) => {
  expect(parseTradeTimeMs(value)).toBe(timeMs)
})

test('a list has the trades of this session, each once, the newest first', () => {
  // Only `Date` is faked, as the current session is worked out from `Date.now()`. Other timers
  // stay real.
  vi.useFakeTimers({ now: NOON, toFake: ['Date'] })
  const trade = (tradeId: string, timestamp: number): OrderFlowTrade => {
    return { symbol: 'A', tradeId, timestamp, price: 1, volume: 1, turnover: 1, side: 'buy' }
  }
  const yesterday = NOON - 24 * 3_600_000
  // The second `9` is a duplicate and `old` belongs to an earlier session, so both go. `10` comes
  // before `9` because ids of one moment are compared as numbers, while as text `9` would lead.
  // `b` is 1 ms older and comes last.
  const trades = [trade('9', NOON), trade('10', NOON), trade('9', NOON), trade('old', yesterday), trade('b', NOON - 1)]
  expect(dedupeAndSortTrades(trades, 'SH', '600519.SH').map(({ tradeId }) => tradeId)).toEqual(['10', '9', 'b'])
  vi.useRealTimers()
})

const NO_BOOK = { bids: [], asks: [] }

// The band is 25% with its edge included: 12.5 is 0.25 away from 10 and passes, 12.6 is 0.26 away
// and fails. One close reference is enough, so 20 passes by the bid of 21 although it is twice the
// last price.
test.each([
  { price: 12.5, lastPrice: 10, book: NO_BOOK, isPlausible: true },
  { price: 12.6, lastPrice: 10, book: NO_BOOK, isPlausible: false },
  { price: 900, lastPrice: null, book: NO_BOOK, isPlausible: true },
  { price: 0, lastPrice: null, book: NO_BOOK, isPlausible: false },
  { price: 20, lastPrice: 10, book: { bids: [{ price: 21, volume: 1 }], asks: [] }, isPlausible: true },
])('the price $price after $lastPrice', ({ price, lastPrice, book, isPlausible }) => {
  expect(isPlausibleTradePrice(price, book, lastPrice)).toBe(isPlausible)
})

// A count of 0 without a list of large trades means unknown, while a list without a count means 0.
// Fractions are cut off, not rounded.
test.each([
  [{ recentLargeOrderCount: 0 }, null],
  [{ recentLargeOrderCount: null, recentLargeOrders: [] }, 0],
  [{ recentLargeOrderCount: 3.7 }, 3],
])('%o counts %o large trades', (derived, count) => {
  expect(largeOrderCountOf(derived as never)).toBe(count)
})

// The suffix `SHF` marks a future even without a market. An empty market without such a suffix
// falls back to `SH`.
test.each([
  [{ code: 'RB2605.SHF', market: '' }, 'FUT'],
  [{ code: '600519', market: 'sh' }, 'SH'],
  [{ code: 'AAPL', market: '' }, 'SH'],
  [null, 'SH'],
])('the sessions of %o are those of %s', (stock, market) => {
  expect(orderFlowSessionMarket(stock as never)).toBe(market)
})

test('volumes are short, and small ones keep their digits', async () => {
  await speak('zh-CN')
  const values = [0, 1e-9, 0.000012346, 0.5, 12.345, 9999.4, 12_345]
  // Chinese counts in 万 from 10,000 on, so 12,345 becomes 1.23万. In English the same number stays
  // whole.
  expect(values.map(formatFlowNumber)).toEqual(['0', '<0.00000001', '0.00001235', '0.5', '12.35', '9,999', '1.23万'])
  await speak('en')
  expect([formatFlowNumber(12_345), formatSignedFlowNumber(-1_250_000)]).toEqual(['12,345', '-1.25M'])
  expect([0.04, 1.25, -2, NaN].map(fmtPct)).toEqual(['0.0%', '+1.3%', '-2.0%', '--'])
})

test('who wants to buy, and who has bought, weighs on the side of the buyers', () => {
  // Only five levels of each side are shown.
  const bids = [10, 10, 5, 5, 0, 900].map((volume, i) => ({ price: 9 - i, volume }))
  const view = { bids, asks: [{ price: 10, volume: 10 }], buyTurnover: 60, sellTurnover: 20 } as unknown
  // The first five bids add up to 30 against 10 asked: (30 - 10) / (30 + 10) = 50%. The sixth, of
  // 900, would push this close to 100. Of the turnover, 60 / 80 = 75% was bought.
  expect(flowFiguresOf(view as OrderFlowViewState)).toEqual({ imbalance: 50, buyShare: 75, sellShare: 25 })
})

test('the line of net buying always shows its zero, and a flat price lies at the bottom', () => {
  const points = [5, 10].map((cvd, i) => ({ time: i * 60_000, cvd, price: 3 }))
  // The scale runs from 0 to 10 between y = 128 and y = 10, so 5 lies halfway at 69. Without the
  // zero, 5 itself would lie at the bottom.
  expect(drawCvd(points)).toEqual({ cvd: '0.0,69.0 320.0,10.0', price: '0.0,128.0 320.0,128.0', zeroY: '128.0' })
  expect(drawCvd(points.slice(1))).toBeUndefined()
})

test('the line of net buying leaves out the break between two sessions', () => {
  const points = [0, 30, 90, 120].map((minute) => ({ time: minute * 60_000, cvd: minute, price: 3 }))
  const { price } = drawCvd(points, [{ startMs: 30 * 60_000, endMs: 90 * 60_000 }])!
  // Without the break 60 of the 120 minutes remain. Minutes 30 and 90 therefore share x = 160,
  // half of the width of 320.
  expect(price).toBe('0.0,128.0 160.0,128.0 160.0,128.0 320.0,128.0')
})

test.each<[string, number, Partial<StockInfo>, string]>([
  ['a yen share as in the head', 1641, { code: '7203', market: 'JP', tickSize: 1 }, '1641.00'],
  [
    'a small coin with all digits of its step',
    0.000032,
    { code: 'SHIB/USDT', market: 'FX', tickSize: 1e-8 },
    '0.00003200',
  ],
  ['no price', 0, { code: '600519', market: 'SH' }, '--'],
])('prices in the book: %s', (_, price, stock, text) => {
  // The defaults come first, so that the fields of a case can replace them.
  expect(flowPriceText(price, { name: '', type: 'stock', ...stock } as StockInfo)).toBe(text)
})
