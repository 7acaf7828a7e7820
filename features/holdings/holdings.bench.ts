/*
 * Measures the whole way from stored holdings to priced rows and pane totals against replaying
 * each holding's trades once. The holdings and quotes are made up beforehand, so that their making
 * isn't timed, while both sides pay for fresh copies of the lists.
 */
import { toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { heldInstrumentsOf } from './pane/heldInstruments.ts'
import { pricedRowOf, sumPaneTotals } from './pane/holdingValues.ts'

const HOLDINGS = 300
const TRADES = 10_000
/**
 * A fixed moment serves both as the quotes' time and as the present, so a run doesn't depend on
 * when it starts.
 */
const NOON = Date.parse('2026-03-10T12:00:00+08:00')

const twoDigits = (value: number) => String(value).padStart(2, '0')
const holdings = Array.from({ length: HOLDINGS }, (_, index) => {
  // Rounded up, 10,000 trades over 300 holdings give 34 each, so 10,200 are replayed in all. Every
  // fourth is a sale.
  const trades = Array.from({ length: Math.ceil(TRADES / HOLDINGS) }, (_trade, place) =>
    entry(
      `${place % 4 === 3 ? 'sell 100' : 'buy 300'} @${10 + (place % 9)}.37 -5.13 2025-${twoDigits((place % 12) + 1)}-${twoDigits((place % 27) + 1)}`,
    ),
  )
  return holdingOf(trades, { symbol: `${600_000 + index}.SH`, quantity: 6600, avgCost: 14 })
})
/** A list of trades is replayed once, so each round needs lists of its own. */
const fresh = () => holdings.map((holding) => ({ ...holding, trades: [...holding.trades] }))
const stocks = heldInstrumentsOf(holdings).map(({ stock }) => stock)
const quotes = new Map<string, Quote>(
  stocks.map((stock) => [stock.code, toSnapshotQuote(stock, { price: 15, preClose: 14.8, time: NOON })]),
)

const rowsOf = (held: ReturnType<typeof heldInstrumentsOf>) =>
  held.map((own) => pricedRowOf(own, quotes.get(own.stock.code)!, NOON, undefined))

await compareSpeed({
  name: `the rows of ${HOLDINGS} holdings with ${TRADES.toLocaleString('en')} trades, and their totals, against one replay each`,
  goal: 2,
  subject: () => sumPaneTotals(rowsOf(heldInstrumentsOf(fresh()))),
  baseline: () => fresh().map(({ trades }) => computePositionFromTrades(trades).avgCost),
})
