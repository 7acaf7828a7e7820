/*
 * Checks the quote store through its exported functions: which of two quotes stays, how the change
 * is worked out, and who is woken. The tests share the one store of the module and count on
 * finding it empty. The last one shows this plainly, as the page event comes only with the first
 * quote accepted since the store was cleared.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import {
  getQuote,
  ingestQuote,
  ingestQuotes,
  ingestSnapshotQuote,
  quoteKeyOf,
  selectQuote,
  subscribeToQuotes,
  useQuotesStore,
} from './quotesStore.ts'

const SHARE = { instrumentId: 'cn.stock.sse.600519', code: '600519', market: 'SH' }
const NO_FIGURES = { open: null, high: null, low: null, volume: null, turnover: null, bid: null, ask: null }

/**
 * The given fields come last and override the defaults, so each test names only what matters to
 * it. Two plain quotes tie in time, transport and arrival.
 */
function quote(fields: Partial<Quote> = {}): Quote {
  const base = { instrumentId: SHARE.instrumentId, symbol: '600519.SH', price: 10, timestamp: 100, receivedAt: 1 }
  const change = { preClose: null, previousSettlement: null, change: null, changePercent: null }
  return { ...base, ...NO_FIGURES, ...change, transport: 'stream', ...fields }
}

// Each row gives the fields of the stored quote, those of the incoming one, and whether the latter
// wins. The last row has the later time and still loses, because `store` refuses a price that is
// no finite number before it compares any times.
test.each<[string, Partial<Quote>, Partial<Quote>, boolean]>([
  ['an earlier time loses, however good', { quality: 'stale' }, { timestamp: 90, quality: 'complete' }, false],
  ['no time loses against a time', {}, { timestamp: 0 }, false],
  ['a better quality wins', { quality: 'partial' }, { quality: 'complete' }, true],
  ['a worse quality loses', { quality: 'partial' }, { quality: 'stale' }, false],
  ['a lower revision loses', { revision: 4 }, { revision: 3 }, false],
  ['across transports arrival decides', { revision: 4 }, { revision: 9, transport: 'snapshot', receivedAt: 0 }, false],
  ['a tie goes to the newcomer', {}, {}, true],
  ['a price that is no number is ignored', {}, { price: NaN, timestamp: 200 }, false],
])('%s', (_, stored, incoming, wins) => {
  ingestQuotes([quote(stored), quote({ price: 11, ...incoming })])
  expect(getQuote('600519')?.price).toBe(wins ? 11 : 10)
})

// The price is 10 throughout. Against a previous close of 8 the change is 2, or 25 %, and the 99
// that came with the quote is overruled. The future is measured against its settlement of 5, which
// gives 5, or 100 %.
test.each<[string, Partial<Quote>, (number | null)[]]>([
  ['the previous close', { preClose: 8, change: 99 }, [2, 25]],
  ['a future’s settlement', { instrumentId: 'cn.futures.shfe.rb2605', preClose: 8, previousSettlement: 5 }, [5, 100]],
  [
    'nothing for a future without one',
    { instrumentId: 'cn.futures.shfe.rb2605', preClose: 8, change: 1, changePercent: 2, quality: 'complete' },
    [null, null],
  ],
  ['what a complete quote says', { change: 1, changePercent: 2, quality: 'complete' }, [1, 2]],
  ['nothing that a partial quote says', { change: 1, changePercent: 2, quality: 'partial' }, [null, null]],
])('the change goes by %s', (_, fields, expected) => {
  ingestQuote(quote(fields))
  const { change, changePercent } = useQuotesStore.getState().latestQuote!
  expect([change, changePercent]).toEqual(expected)
})

test('a price from a bar keeps the day’s figures, and does not shut out the next full quote', () => {
  ingestQuote(quote({ open: 9, volume: 500, preClose: 8 }))
  // The first of these notes 100 as the time of the last full quote, and the second carries that
  // note on.
  for (const timestamp of [120, 130]) ingestQuote(quote({ price: 12, timestamp, priceOnly: true }))
  expect(selectQuote(SHARE)).toMatchObject({
    price: 12,
    change: 4,
    open: 9,
    volume: 500,
    timestamp: 130,
    priceOnly: true,
  })
  // Time 90 lies before the last full quote at 100, so its volume of 400 is refused.
  ingestQuote(quote({ timestamp: 90, volume: 400 }))
  expect(selectQuote(SHARE)?.volume).toBe(500)
  // Time 125 is earlier than the bar's 130 but later than the full quote's 100, so it wins. It
  // replaces the whole record, and the previous close of 8 and the `priceOnly` mark go with the
  // old one.
  ingestQuote(quote({ price: 12, timestamp: 125, volume: 600 }))
  expect(selectQuote(SHARE)).toEqual(quote({ price: 12, timestamp: 125, volume: 600 }))
})

test('an older snapshot returns the streamed quote', () => {
  ingestQuote(quote())
  // The item's time of 50 loses to the stored 100, so the caller gets back the price of 10, not
  // its own 9.
  expect(ingestSnapshotQuote(SHARE, { price: '9', time: 50 }, 'http')).toMatchObject({ price: 10, transport: 'stream' })
})

test('a symbol of two instruments leads to neither', () => {
  const coins = ['binance', 'okx'].map((venue) => ({
    instrumentId: `global.crypto-spot.${venue}.btcusdt`,
    code: 'BTC/USDT',
  }))
  // The index serves as the price, so the first coin costs 0, which is a valid price and must not
  // be taken for a missing one.
  ingestQuotes(coins.map(({ instrumentId }, price) => quote({ instrumentId, symbol: 'BTC/USDT', price })))
  expect([getQuote('BTC/USDT'), ...coins.map((coin) => selectQuote(coin)?.price)]).toEqual([null, 0, 1])
})

test('a thousand instruments fit with their aliases, and the one heard of longest ago makes room', () => {
  const numbered = (n: number) =>
    quote({ instrumentId: `cn.stock.sse.${600_000 + n}`, symbol: `${600_000 + n}.SH`, receivedAt: n })
  for (let n = 0; n < 1000; n++) ingestQuote(numbered(n))
  // It ties with the stored quote in time and so replaces it. Number 0 is now the latest heard of,
  // which leaves number 1 as the oldest.
  ingestQuote({ ...numbered(0), receivedAt: 5000 })
  ingestQuote(numbered(1000))
  const { quotesBySymbol, quoteKeysByAlias } = useQuotesStore.getState()
  // Each instrument takes two entries, one under its identifier and one under its symbol, hence
  // 2000 for 1000 instruments.
  expect([quotesBySymbol.size, quoteKeysByAlias.size]).toEqual([2000, 1000])
  expect(['600000.SH', '600001.SH', '601000.SH'].map((symbol) => getQuote(symbol) !== null)).toEqual([
    true,
    false,
    true,
  ])
})

test('a quote wakes those who show its instrument, and the first one tells the page', () => {
  const [own, other, visible] = [vi.fn<() => void>(), vi.fn<() => void>(), vi.fn<() => void>()]
  // This listener waits under both keys of the share, and each accepted quote changes both, yet it
  // must be called only once for it.
  onTestFinished(subscribeToQuotes([quoteKeyOf(SHARE), quoteKeyOf('600519')], own))
  onTestFinished(subscribeToQuotes([quoteKeyOf('AAPL')], other))
  onTestFinished(eventBus.on('market:data-visible', visible))
  // The quote of time 90 is refused and wakes nobody, so three quotes make two calls.
  for (const timestamp of [100, 90, 110]) ingestQuote(quote({ timestamp }))
  expect([own, other, visible].map(({ mock }) => mock.calls.length)).toEqual([2, 0, 1])
})
