import { fetchWatchlistQuotes } from '#market-data/quotes/watchlist/fetchWatchlistQuotes.ts'
import { isFreshStreamQuote, type StreamCoverage } from '#market-data/quotes/watchlist/WatchlistQuote.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { publishWatchlistRowQuotes, readRowQuotes } from './rowQuotes.ts'

/** A long list costs the service more, and polls are only the stream's stopgap while that is connected. */
const POLL_INTERVALS = [
  { upToRows: 100, aloneMs: 5000, besideStreamMs: 15_000 },
  { upToRows: Infinity, aloneMs: 10_000, besideStreamMs: 30_000 },
]

interface PollerOptions {
  watchlist: readonly StockInfo[]
  /** It is asked afresh at each decision. */
  readStream: () => Omit<StreamCoverage, 'previousQuotes'>
  /** Runs after every poll. `hasFailed` tells that no row has a price because the service failed. */
  onPolled: (hasFailed: boolean) => void
}

const log = createLogger('WatchlistData')

/** Reads over HTTP what the stream does not keep fresh, for one list, from its creation until it is disposed. */
export class WatchlistQuotePoller extends Owner {
  private readonly timer = new Timer()
  private readonly run = new AbortController()
  private isFetching = false

  constructor(private readonly options: PollerOptions) {
    super()
    this.own(() => this.run.abort())
    this.own(() => this.timer.clear())
    this.own(pageVisibility.onChange(() => this.refreshIfNeeded()))
    if (!pageVisibility.isPageHidden()) void this.fetch()
  }

  private refreshIfNeeded(): void {
    if (pageVisibility.isPageHidden()) this.timer.clear()
    else if (this.isRefreshNeeded()) void this.fetch()
    else this.schedule()
  }

  private isRefreshNeeded(): boolean {
    const coverage = this.readCoverage()
    return this.options.watchlist.some((stock) => {
      const marketOpen = getMarketSessionStatus(stock).open
      return !isFreshStreamQuote(canonicalSymbolKey(stock), { ...coverage, stock, marketOpen })
    })
  }

  private async fetch(): Promise<void> {
    if (this.isFetching) return
    const { watchlist, onPolled } = this.options
    const { signal } = this.run
    let suggestedMs = 0
    let hasFailed = false
    this.isFetching = true
    try {
      const { quotes, suggestedRefreshMs } = await fetchWatchlistQuotes({ ...this.readCoverage(), watchlist, signal })
      if (signal.aborted) return
      publishWatchlistRowQuotes(quotes)
      suggestedMs = suggestedRefreshMs ?? 0
      // A refresh is put off only after a failure.
      hasFailed = suggestedRefreshMs !== null && Object.keys(quotes).length === 0
    } catch (failure) {
      if (signal.aborted) return
      log.warn('fetch quotes failed:', failure)
    }
    this.isFetching = false
    onPolled(hasFailed)
    this.schedule(suggestedMs)
  }

  private schedule(suggestedMs = 0): void {
    if (pageVisibility.isPageHidden()) return
    const { watchlist, readStream } = this.options
    const { aloneMs, besideStreamMs } = POLL_INTERVALS.find(({ upToRows }) => watchlist.length <= upToRows)!
    this.timer.start(Math.max(readStream().wsConnected ? besideStreamMs : aloneMs, suggestedMs), () =>
      this.refreshIfNeeded(),
    )
  }

  private readCoverage(): StreamCoverage {
    return { ...this.options.readStream(), previousQuotes: readRowQuotes(this.options.watchlist) }
  }
}
