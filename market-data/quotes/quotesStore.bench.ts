import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import {
  ingestQuote,
  ingestQuotes,
  quoteKeyOf,
  subscribeToQuotes,
  toSnapshotQuote,
  useQuotesStore,
} from './quotesStore.ts'

const ROUNDS = 15
const QUOTES_PER_ROUND = 20_000

/** Milliseconds to store the round's quotes, which go to each instrument in turn. Every instrument has a viewer. */
function timeAmong(instrumentCount: number): number {
  const quotes = Array.from({ length: instrumentCount }, (_, n) => {
    const stock = { instrumentId: `cn.stock.sse.${600_000 + n}`, code: String(600_000 + n), market: 'SH' }
    return toSnapshotQuote(stock, { price: 10, preClose: 9, time: 1 })
  })
  const releases = quotes.map(({ instrumentId }) => subscribeToQuotes([quoteKeyOf({ instrumentId })], () => {}))
  useQuotesStore.getState().clear()
  ingestQuotes(quotes)
  const startMs = performance.now()
  for (let i = 0; i < QUOTES_PER_ROUND; i++) ingestQuote(quotes[i % instrumentCount])
  const durationMs = performance.now() - startMs
  for (const release of releases) release()
  return durationMs
}

// There is one store, so the two sizes take turns in it.
const ratios = Array.from({ length: ROUNDS }, () => timeAmong(1000) / timeAmong(10))
reportFigure({
  name: 'storing a quote among 1,000 instruments, against 10',
  value: median(ratios),
  goal: 1.5,
  unit: '×',
})
