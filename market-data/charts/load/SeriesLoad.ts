import { localeStore } from '#app/i18n/i18n.ts'
import { countBefore, preserveNewerTail } from '#market-data/bars/candleFacts.ts'
import { BAR_SIZES } from '#market-data/bars/options.ts'
import { priceBasisOf } from '#market-data/bars/Series.ts'
import type { ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { seriesKeyOf } from '#market-data/charts/chartItems.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import {
  readBars,
  type BarsAnswer,
  type DefaultDatafeedAdapter,
  type PeriodParams,
} from '#market-data/charts/DefaultDatafeedAdapter.ts'
import { sessionStatusOf } from '#market-data/charts/seriesStatus.ts'
import {
  describeUnsupportedData,
  getErrorDetail,
  marketDataErrorMessage,
  type MarketDataErrorCode,
} from '#market-data/facade/MarketDataError.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { MAX_BARS_PER_PAGE } from '#packages/core/wire/bars.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { finishFirstPageTiming, startFirstPageTiming } from '#services/data/firstPageTiming.ts'
import {
  normalizeObservabilityTimeframe,
  recentPickerClick,
  watchKlineRenderAck,
} from '#services/reporting/pickerMarketObservability.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import type { ReplaceCandlesOptions } from '#state/workspace/sessions/sessionSlice.ts'
import { resolveMainChartReplayCutoff } from './resolveMainChartReplayCutoff.ts'

/** The delay doubles with each attempt. */
const RETRY_DELAY_MS = { first: 2000, max: 60_000 }
/** A read may be refused because it overtook the restoring of the session. */
const AUTH_RACE = { delayMs: 1000, maxRetries: 3 }
/** A replay's moment is looked for in this many bars, which is about as far as a jump to a date goes. */
const MAX_REPLAY_BARS = 50_000

export interface LoadOptions {
  /** The session says that it is loading, and its error goes. Other reloads are not noticed until they have ended. */
  isShown?: boolean
  /** The bar service's memory has just been given the service's bars. */
  trustsCache?: boolean
  /** A load that is under way will do. Otherwise another one follows it. */
  coalesceIfBusy?: boolean
}

interface SeriesAnswer extends BarsAnswer {
  /** The series begins with these bars. */
  noMoreHistory?: boolean
}

const log = createLogger('AppDataRuntime')

/**
 * Loads one series into a chart, and keeps at it until the service has given sound bars. It shows a cached copy at
 * once, marked stale, and then asks the service. Later loads keep what the chart has gained since: its earlier pages
 * and its live bars. Disposing it cancels everything.
 */
export class SeriesLoad extends Owner {
  lastSuccessAt = -Infinity
  /** The error of the last load, if it failed. */
  errorCode: MarketDataErrorCode | undefined
  private readonly lifetime = new AbortController()
  private readonly retryTimer = new Timer()
  /** The next try may be minutes away when the service is back. */
  private readonly returnRetry = this.own(new ReturnRetry(() => this.load()))
  private readonly priceBasis: string
  private requestId: number | undefined
  private isBusy = false
  private nextLoad: LoadOptions | undefined
  private attempts = 0
  private authRaceRetries = 0

  /** `ownsBars` tells whether the bars that the chart holds are of this series and its price adjustment. */
  constructor(
    private readonly datafeed: DefaultDatafeedAdapter,
    readonly item: ChartDataItem,
    public ownsBars: boolean,
    private readonly priorityOf: () => PeriodParams['requestPriority'] = () => 'urgent',
  ) {
    super()
    const { chartId, symbol, timeframe } = item
    this.priceBasis = priceBasisOf(symbol, timeframe)
    datafeed.subscribeSeriesUpdates(symbol, timeframe, (bars) => this.takeBackgroundBars(bars), chartId)
    this.own(localeStore.subscribe(() => this.translateError()))
    this.own(() => {
      this.lifetime.abort()
      this.retryTimer.clear()
      datafeed.unsubscribeSeriesUpdates(chartId)
      datafeed.dataService.clearPrefetchForSeries(symbol, timeframe)
      useAppStore.getState().setSymbolLoading(symbolCodeKey(symbol), false)
    })
  }

  /** A name for log lines. */
  get name(): string {
    return `${this.item.symbol.code}/${this.item.timeframe}`
  }

  get isWaitingToRetry(): boolean {
    return this.retryTimer.isPending
  }

  /** False once the user has chosen another price adjustment, or other hours. */
  get hasCurrentBasis(): boolean {
    return priceBasisOf(this.item.symbol, this.item.timeframe) === this.priceBasis
  }

  /** Whether the item names this series, at the same price adjustment. */
  isOf({ symbol, timeframe }: ChartDataItem): boolean {
    const isSame = isSameInstrument(this.item.symbol, symbol) && this.item.timeframe === timeframe
    return isSame && this.hasCurrentBasis && priceBasisOf(symbol, timeframe) === this.priceBasis
  }

  /** A record that has just got its identifier is cached under another key, and one with other hours has other bars. */
  isReadLike(item: ChartDataItem): boolean {
    return (
      seriesKeyOf(this.item) === seriesKeyOf(item) &&
      tradingScheduleOf(this.item.symbol) === tradingScheduleOf(item.symbol)
    )
  }

  load(options: LoadOptions = {}): void {
    if (this.isDisposed) return
    if (this.isBusy) {
      if (!options.coalesceIfBusy) this.nextLoad = options
      return
    }
    this.isBusy = true
    this.retryTimer.clear()
    void this.run(options)
      .catch((error: unknown) => log.error('加载 K 线流程异常:', messageOf(error)))
      .finally(() => {
        const next = this.nextLoad
        this.isBusy = false
        this.nextLoad = undefined
        if (next) this.load(next)
      })
  }

  commit(bars: readonly Candle[], options: ReplaceCandlesOptions): boolean {
    const { chartId, symbol, timeframe } = this.item
    const { requestId, ownsBars: preserveEarlierHistory } = this
    const target = { requestId, symbol, timeframe, preserveEarlierHistory }
    // The chart draws the bars at once, so the wait for that begins before they are stored.
    const stopWaiting = preserveEarlierHistory || bars.length === 0 ? undefined : this.awaitRender(bars.length)
    const isStored = chartSnapshotStore.commitSnapshot(chartId, bars, { ...target, ...options })
    if (!isStored) stopWaiting?.()
    this.ownsBars ||= isStored
    return isStored
  }

  /** The first load does this by itself. A load that has to wait its turn calls it earlier. */
  async showCachedBars(): Promise<void> {
    const { symbol, timeframe } = this.item
    // A replay looks for its moment in the first bars that arrive, and the cached ones may not reach it.
    if (this.replayCutoffMs !== undefined) return
    const cached = await this.datafeed.dataService.getLocalCandles(symbol, timeframe)
    const hasAnswer = this.lastSuccessAt > 0
    if (cached && !hasAnswer && !this.isDisposed) {
      this.commit(cached.slice(-BAR_SIZES.firstPage), { freshness: 'stale', klineStatus: 'stale_visible' })
    }
  }

  /** Only instruments that were clicked in the picker a moment ago are followed to the chart. */
  private awaitRender(rowCount: number): Release | undefined {
    const click = recentPickerClick(toQualifiedCode(this.item.symbol))
    const timeframe = click && normalizeObservabilityTimeframe(this.item.timeframe)
    if (!click || !timeframe) return undefined
    const { interactionId, symbol } = click
    return watchKlineRenderAck({ interactionId, symbol, timeframe, rowCount })
  }

  private get replayCutoffMs(): number | undefined {
    const { chartId, timeframe } = this.item
    const isReplayed = chartId === chartIdOf(useAppStore.getState().replayChartIndex ?? 0)
    return isReplayed ? resolveMainChartReplayCutoff(timeframe) : undefined
  }

  private get shownBars(): readonly Candle[] {
    return this.ownsBars ? chartSnapshotStore.getCandles(this.item.chartId) : []
  }

  private async run({ isShown, trustsCache }: LoadOptions): Promise<void> {
    const { chartId, symbol, timeframe } = this.item
    const { signal } = this.lifetime
    const { setSymbolLoading } = useAppStore.getState()
    const isFirst = this.requestId === undefined && this.shownBars.length === 0
    const timing = isFirst ? startFirstPageTiming(symbol, timeframe, this.priceBasis.split('|')[0]) : null
    if (isShown) {
      this.requestId = chartSnapshotStore.beginRequest(chartId, symbol, timeframe)
      setSymbolLoading(symbolCodeKey(symbol), true)
    }
    const cachedShown = isFirst ? this.showCachedBars() : undefined
    try {
      const answer = await this.read(trustsCache)
      if (signal.aborted) return
      if (timing) timing.dataArrivedAt = performance.now()
      this.take(answer)
      finishFirstPageTiming(timing, { result: 'ok', source: 'network', bars: answer.bars.length })
    } catch (failure) {
      // The cached bars must be there before the error is, because storing bars clears it.
      await cachedShown
      if (signal.aborted) return
      this.fail(failure)
      finishFirstPageTiming(timing, { result: 'error', source: 'network', bars: 0, failureClass: this.errorCode })
    }
    setSymbolLoading(symbolCodeKey(symbol), false)
  }

  /** Even a cached series that counts as fresh may end in a bar that has closed since, so the service is always asked. */
  private async read(trustsCache = false): Promise<SeriesAnswer> {
    const { datafeed, item } = this
    const period = { signal: this.lifetime.signal, requestPriority: this.priorityOf(), countBack: BAR_SIZES.firstPage }
    const answer = await readBars(datafeed, item, { ...period, firstDataRequest: true, bypassLocalCache: !trustsCache })
    const cutoffMs = this.replayCutoffMs
    let { bars } = answer
    // A replay that changes its timeframe needs a bar that has ended by its moment, and as many before that as a live chart
    // begins with, or its indicators would have other values.
    while (cutoffMs !== undefined && bars[0]) {
      const count = countBefore(bars, cutoffMs)
      if (count > 0 ? count >= BAR_SIZES.firstPage : bars.length >= MAX_REPLAY_BARS) break
      const countBack = count > 0 ? BAR_SIZES.firstPage : Math.min(bars.length, MAX_BARS_PER_PAGE)
      const page = { ...period, countBack, firstDataRequest: false, toMs: bars[0].time }
      const earlier = await readBars(datafeed, item, page)
      bars = earlier.bars.concat(bars)
      if (earlier.bars.length === 0) return { ...answer, bars, noMoreHistory: true }
    }
    return { ...answer, bars }
  }

  private take({ bars, meta, noMoreHistory }: SeriesAnswer): void {
    const { chartId, symbol, timeframe } = this.item
    const { shownBars } = this
    const status = sessionStatusOf(meta, timeframe, bars.length > 0)
    this.errorCode = undefined
    if (bars.length === 0 && shownBars.length > 0) {
      chartSnapshotStore.finishRequest(chartId, this.requestId!, { freshness: 'stale' })
      return this.scheduleRetry()
    }

    // When the service cannot adjust the prices, it sends unadjusted ones. Live bars must not be mixed with those.
    const shownAdjustment = chartSnapshotStore.getSession(chartId).marketAuthority?.effectiveAdjustment
    const isSameScale = (shownAdjustment ?? meta.effectiveAdjustment) === meta.effectiveAdjustment
    const candles = isSameScale ? preserveNewerTail(shownBars, bars).candles : bars
    const emptyMessage = bars.length === 0 ? describeUnsupportedData(symbol, timeframe) : null
    this.commit(candles, { ...status, emptyMessage, ...(noMoreHistory && { noMoreHistory }) })
    this.lastSuccessAt = Date.now()
    if (status.freshness === 'stale') return this.scheduleRetry()
    this.attempts = 0
    this.returnRetry.reset()
  }

  private fail(failure: unknown): void {
    const { chartId, symbol, timeframe } = this.item
    const { code, isRetryable } = getErrorDetail(failure)
    this.errorCode = code
    // Bars of the price adjustment before would pass for the chosen one, and live bars would be joined to them.
    if (!this.ownsBars && chartSnapshotStore.getCandles(chartId).length > 0) this.commit([], {})
    if (code === 'AUTH_REQUIRED' && this.retryAuthRace(code)) return
    const status = this.shownBars.length > 0 && ({ freshness: 'stale', klineStatus: 'stale_visible' } as const)
    const message = marketDataErrorMessage(code, timeframe, symbol)
    chartSnapshotStore.setError(chartId, message, { requestId: this.requestId, ...status })
    if (isRetryable) this.scheduleRetry()
    else this.returnRetry.after(failure)
  }

  /** The session holds the error as a text. */
  private translateError(): void {
    const { chartId, symbol, timeframe } = this.item
    if (!this.errorCode || !chartSnapshotStore.getSession(chartId).error) return
    chartSnapshotStore.setError(chartId, marketDataErrorMessage(this.errorCode, timeframe, symbol))
  }

  private retryAuthRace(reason: string): boolean {
    const hasSession = isSignedIn() || useAuthStore.getState().isRestoring
    if (!hasSession || this.authRaceRetries >= AUTH_RACE.maxRetries) return false
    const { delayMs } = AUTH_RACE
    log.info(`[auth race retry] ${this.name} ${reason}, retry #${++this.authRaceRetries} in ${delayMs / SECOND_MS}s`)
    this.retryTimer.start(delayMs, () => this.load())
    return true
  }

  private scheduleRetry(): void {
    const delayMs = Math.min(RETRY_DELAY_MS.first * 2 ** this.attempts++, RETRY_DELAY_MS.max)
    this.retryTimer.start(delayMs, () => this.load())
    this.returnRetry.wait()
  }

  /** Another reader's refresh has found these. They start at the last bar that the cache had, which the chart may lack. */
  private takeBackgroundBars(bars: Candle[]): void {
    const { chartId, symbol, timeframe } = this.item
    const last = this.shownBars.at(-1)
    if (!last || !this.hasCurrentBasis) return
    if (bars[0]!.time > last.time) this.load({ trustsCache: true })
    else chartSnapshotStore.patchTail(chartId, bars, { symbol, timeframe })
  }
}

/** A session that was pointed at another series and straight back has lost its bars, although it looks unchanged. */
export function awaitsLoad(chartId: string): boolean {
  const { freshness, loading } = chartSnapshotStore.getSession(chartId)
  return freshness === 'switching' && !loading
}
