/*
 * Checks the pure functions behind the watchlist: turning quotes into rows, choosing stream
 * targets, grouping by market and reading dates. Most tests are tables of inputs and expected
 * results. The row tests index the rows first and then pass quotes through `toWatchlistQuote`,
 * where an earlier result can serve as the previous quote for the next one.
 */
import { expect, test } from 'vitest'
import { beijing, listedStock } from '#market-data/dataService.testing.ts'
import { toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { globalSymbolGroup, watchlistMarketGroup } from './watchlistMarketGroup.ts'
import { indexWatchlistRows, toWatchlistQuote } from './WatchlistQuote.ts'
import { normalizeDateText, pickRealtimeTargets } from './watchlistRows.ts'

/**
 * Leaves out `instrumentId`, so a quote has to find such a row by its code and market.
 */
const share = (code: string): StockInfo => ({ code, name: code, market: 'SH', type: 'stock' })

// `shown` lists only the fields that matter to the case. Numbers are compared exactly, so a
// rounding residue in 0.00002134 - 0.00002 would fail the first one. The third takes its previous
// close from the earlier quote: (6 - 5) / 5 is 20 %.
test.each([
  {
    name: 'a coin with eight decimals',
    symbol: 'BTC/USDT',
    item: { price: 0.00002134, preClose: 0.00002 },
    shown: { change: 0.00000134, changePercent: 6.7 },
  },
  {
    name: 'a future without settlement',
    symbol: 'RB9999.SHF',
    item: { price: 11, preClose: 10 },
    shown: { change: null },
  },
  {
    name: 'a stock without previous close',
    symbol: '600519.SH',
    item: { price: 6 },
    shown: { preClose: 5, changePercent: 20 },
  },
  {
    name: 'a suspended stock',
    symbol: '600519.SH',
    item: { price: 5, preClose: 5, volume: 0 },
    shown: { isSuspended: true },
  },
  {
    name: 'a stock whose price has moved before its volume is told',
    symbol: '600519.SH',
    item: { price: 6, preClose: 5, volume: 0 },
    shown: { isSuspended: false },
  },
  {
    name: 'a stock before the opening',
    symbol: '600519.SH',
    at: '09:00:00',
    item: { price: 5, preClose: 5, volume: 0 },
    shown: { isSuspended: false },
  },
])('the row of $name, after a quote with a previous close of 5', ({ symbol, item, shown, at = '10:00:00' }) => {
  const row = listedStock(symbol)
  const rows = indexWatchlistRows([row])
  // Both quotes get this time, written after the spread so that it replaces any other. Zero volume
  // at an unchanged price counts as a suspension at 10:00 but not at 09:00.
  const receivedAt = beijing(`03-03 ${at}`)
  const previous = toWatchlistQuote(rows, { ...toSnapshotQuote(row, { price: 5, preClose: 5 }), receivedAt })?.quote
  expect(toWatchlistQuote(rows, { ...toSnapshotQuote(row, item), receivedAt }, previous)?.quote).toMatchObject(shown)
})

test('a streamed quote finds the row that has no identifier, and no other', () => {
  const rows = indexWatchlistRows([share('600519'), share('600000')])
  const keyOf = (symbol: string) => toWatchlistQuote(rows, toSnapshotQuote(listedStock(symbol), { price: 1 }))?.stockKey
  // The second symbol has no row, so it yields no key instead of a near match.
  expect([keyOf('600519.SH'), keyOf('000001.SZ')]).toEqual(['600519.SH|stock', undefined])
})

test('the stream gets the active row, then the preferred ones, then the rest', () => {
  const [a, b, c, d] = ['600001', '600002', '600003', '600004'].map(share)
  // Unsupported, and therefore never picked, although it comes first both in the rows and among
  // the preferred ones.
  const gone: StockInfo = { ...share('600005'), availabilityStatus: 'unsupported' }
  const rows = [gone, a!, b!, c!, d!]
  // `d` leads as the active row and is not repeated as a preferred one. `c` follows, `a` takes the
  // third place, and `b` is cut off.
  expect(pickRealtimeTargets(rows, d, { preferredTargets: [gone, c!, d!], maxTargets: 3 })).toEqual([d, c, a])
  // A negative limit counts as zero. Passed on to `slice`, -1 would drop only the last row.
  expect(pickRealtimeTargets(rows, d, { maxTargets: -1 })).toEqual([])
})

// Arguments are market, type, session profile and category. The `SZ` case shows a category being
// ignored, the first `FX` case shows it winning over both type and profile.
test.each<[Parameters<typeof watchlistMarketGroup>, string]>([
  [['HK', 'index'], 'INDEX'],
  [['SZ', 'etf', undefined, 'energy'], 'ETF'],
  [['SH', 'bond'], 'BOND'],
  [['CSI', 'stock'], 'A_STOCK'],
  [['FX', 'crypto', 'crypto-24x7', 'precious-metals'], 'PRECIOUS_METALS'],
  [['FX', 'futures', 'cme-energy'], 'ENERGY'],
  [['US', 'stock'], 'US_STOCK'],
  [['JP', 'stock', undefined, 'jp'], 'OTHER'],
])('a row of %j is grouped under %s', (row, group) => {
  expect(watchlistMarketGroup(...row)).toBe(group)
})

test('a global symbol tells its group', () => {
  // No type is given, so the symbol alone decides. `AAPL` is no pair and gets no group.
  const symbols = ['xyz:GOLD', 'BTC/USDT', 'WTI/USD', 'ZC1/USD', 'EUR/USD', 'AAPL']
  expect(symbols.map((symbol) => globalSymbolGroup(symbol))).toEqual([
    'PRECIOUS_METALS',
    'CRYPTO',
    'ENERGY',
    'INTL_FUTURES',
    'FX',
    undefined,
  ])
})

test('only real dates are read', () => {
  // 30 February has the right form but is no day. The last text has a digit too many after the
  // date.
  const texts = ['20250228', '2025-02-28T09:30', '2025-02-30', '2025-02-281']
  expect(texts.map(normalizeDateText)).toEqual(['2025-02-28', '2025-02-28', undefined, undefined])
})
