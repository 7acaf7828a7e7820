// Keeps the quotes of the charts' instruments coming: from the stream where it serves them, and by polling elsewhere.
import type { ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { watchChartDataItems } from '#market-data/charts/chartItems.ts'
import { getPollingFallbackSet, isStreamFlagSet, onLiveStatusChange } from '#market-data/live/liveStatus.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { canonicalSymbolKey, symbolCodeKey, symbolKeySetHas } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isGlobalMarketInstrument } from '#packages/core/instruments/classifyInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Owner, releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { markFetchedAt, nextFetchDueAt, notifyChartFeedListeners } from './freePollingStore.ts'
import { refreshChartQuotes } from './refreshChartQuotes.ts'

const STALE_CHECK_MS = 5000
/** A connected stream that has brought no quote for so long is not relied on. */
const QUOTE_STALE_MS = 20_000
/** The shortest timeframe among the charts decides. */
const POLL_INTERVALS = [
  { upToMinutes: 1, intervalMs: 5000 },
  { upToMinutes: 60, intervalMs: 10_000 },
  { upToMinutes: Infinity, intervalMs: 15_000 },
]

const log = createLogger('ChartDataRuntime')

/** Subscribes every chart's series to the stream. The manager counts references, and outlasts changes of account. */
export function subscribeChartsToStream(): Release {
  let subscribed: ChartDataItem[] = []
  const subscribe = (items: ChartDataItem[]) => {
    // The new series are subscribed first, so that one which stays is never without a reference and keeps its stream.
    for (const { symbol, timeframe } of items) realtimeDataManager.subscribe(symbol, timeframe)
    for (const { symbol, timeframe } of subscribed) realtimeDataManager.unsubscribe(symbol, timeframe)
    subscribed = items
  }
  return releaseAll(() => subscribe([]), watchChartDataItems(subscribe))
}

/**
 * Polls the charts' quotes in one batch while the stream should serve them and does not. It also reads them once after
 * each load. Instruments of the global markets are left out, because their charts poll for themselves.
 */
export class HttpQuotePolling extends Owner {
  private items: ChartDataItem[] = []
  private lastQuoteAt: number | undefined
  /** Names what the running poll was started for. */
  private plan = ''
  private readonly poll = this.own(new Slot())
  private readonly readAfterLoad = this.own(new Slot())

  constructor() {
    super()
    const staleCheck = setInterval(() => this.replan(), STALE_CHECK_MS)
    this.own(() => clearInterval(staleCheck))
    this.own(realtimeDataManager.addQuoteListener(() => (this.lastQuoteAt = Date.now())))
    this.own(
      realtimeDataManager.addStateListener(() => {
        this.lastQuoteAt = undefined
        this.replan()
      }),
    )
    this.own(onLiveStatusChange(() => this.replan()))
    this.own(pageVisibility.onChange(() => this.replan()))
    this.own(
      watchChartDataItems((items) => {
        this.items = items.filter(({ symbol }) => !isGlobalMarketInstrument(symbol))
        this.replan()
      }),
    )
    this.own(
      useAppStore.subscribe(({ loadingSymbols }, before) => {
        if (loadingSymbols !== before.loadingSymbols) this.readLoaded(before.loadingSymbols, loadingSymbols)
      }),
    )
  }

  private get symbols(): StockInfo[] {
    return [...distinctSymbolsOf(this.items).values()]
  }

  private get need(): 'none' | 'once' | 'repeatedly' {
    if (this.items.length === 0 || !isStreamFlagSet() || pageVisibility.isPageHidden()) return 'none'
    if (realtimeDataManager.state !== 'connected') return 'repeatedly'
    if (this.lastQuoteAt === undefined) return 'once'
    return Date.now() - this.lastQuoteAt < QUOTE_STALE_MS ? 'none' : 'repeatedly'
  }

  private replan(): void {
    const { need, symbols } = this
    const minutes = Math.min(...this.items.map(({ timeframe }) => getMinutes(timeframe)))
    const { intervalMs } = POLL_INTERVALS.find(({ upToMinutes }) => minutes <= upToMinutes)!
    const plan = [need, intervalMs, ...symbols.map(canonicalSymbolKey)].join()
    if (plan === this.plan) return
    this.plan = plan
    if (need === 'none') return this.poll.clear()

    const reads = new AbortController()
    const read = () =>
      void refreshChartQuotes(symbols, reads.signal).catch((error: unknown) => {
        if (!reads.signal.aborted) log.warn('polling quotes failed', error)
      })
    const timers = need === 'repeatedly' ? [startVisibilityAwarePoll(read, intervalMs)] : []
    this.poll.set(releaseAll(() => reads.abort(), ...timers))
    read()
  }

  private readLoaded(before: Record<string, boolean>, now: Record<string, boolean>): void {
    const { symbols } = this
    const hasLoaded = symbols.map(symbolCodeKey).some((key) => before[key] && !now[key])
    if (!hasLoaded || !isStreamFlagSet() || pageVisibility.isPageHidden()) return
    const read = new AbortController()
    this.readAfterLoad.set(() => read.abort())
    refreshChartQuotes(symbols, read.signal).catch((error: unknown) => log.debug('No quotes after the load', error))
  }
}

/**
 * Polls, one by one, the charts' instruments that the stream does not serve at all: those that it has refused, or all
 * of them while the page has no stream. Each poll reads the quote, and makes the tail recovery read the bars.
 */
export class SymbolQuotePolling extends Owner {
  private items: ChartDataItem[] = []
  private readonly timers = this.own(new Slot())
  private readonly lifetime = new AbortController()

  constructor() {
    super()
    this.own(() => this.lifetime.abort())
    this.own(onLiveStatusChange(() => this.armTimers()))
    this.own(pageVisibility.onChange(() => this.armTimers()))
    this.own(
      watchChartDataItems((items) => {
        this.items = items
        this.armTimers()
      }),
    )
  }

  private armTimers(): void {
    const isPolled = ({ symbol }: ChartDataItem) =>
      !isStreamFlagSet() || symbolKeySetHas(getPollingFallbackSet(), symbol)
    const polled = distinctSymbolsOf(pageVisibility.isPageHidden() ? [] : this.items.filter(isPolled))
    this.timers.set(releaseAll(...Array.from(polled, ([key, symbol]) => this.startPolling(key, symbol))))
  }

  private startPolling(key: string, symbol: StockInfo): Release {
    const timer = new Timer()
    const arm = () => timer.start(Math.max(0, nextFetchDueAt(key)! - Date.now()), poll)
    const poll = () => {
      // A list may have polled the instrument in the meantime.
      if (Date.now() < nextFetchDueAt(key)!) return arm()
      markFetchedAt(key)
      arm()
      notifyChartFeedListeners(key)
      refreshChartQuotes([symbol], this.lifetime.signal).catch((error: unknown) => log.debug(key, error))
    }
    // The chart is being loaded just now, so the first poll can wait for one interval.
    if (nextFetchDueAt(key) === undefined) markFetchedAt(key)
    arm()
    return () => timer.clear()
  }
}

function distinctSymbolsOf(items: ChartDataItem[]): Map<string, StockInfo> {
  return new Map(items.map(({ symbol }) => [canonicalSymbolKey(symbol), symbol]))
}
