/*
 * Decides which series the main chart loads and when it is read again. A change in the watched
 * workspace inputs runs followWorkspace, which derives the wanted series and then keeps, reloads
 * or replaces the one SeriesLoad in the slot. Page events act on that same load, after a check of
 * its name, age or cooldown. Some of them reload it directly, while others set a forced refresh in
 * the store, which comes back through followWorkspace and shows as loading.
 */
import type { ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import { toStockInfo, type DefaultDatafeedAdapter } from '#market-data/charts/DefaultDatafeedAdapter.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onNetworkBack } from '#services/live/pageSignals.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { externalFeedRegistry, isExternalFeed } from '#state/workspace/externalFeeds.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { awaitsLoad, SeriesLoad } from './SeriesLoad.ts'

/**
 * This merges the event into the shared interface for the type checker alone and adds nothing at
 * run time.
 */
declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** A series has been completed, and the main chart should show these bars. */
    'datasource:backfill-complete': { candles: Candle[]; timeframe: string; symbolKey?: string }
  }
}

const MAIN_CHART_ID = chartIdOf(0)
/** These views load their own data. */
export const UNLOADED_TIMEFRAMES = ['intraday', 'call_auction', '1s']
/** A notice that a series is out of date, so soon after its load, was sent before that load. */
const RETRY_LOAD_SUPPRESSION_MS = 5000
const CATCH_UP_COOLDOWN_MS = 30_000

const log = createLogger('AppDataRuntime')

/**
 * Keeps the main chart's series loaded. It watches which series the workspace wants, holds one `SeriesLoad` for it, and
 * turns the page's events into reloads. Any part of the page forces one with `triggerForceRefresh`.
 */
export class MainChartLoader extends Owner {
  private readonly series = this.own(new Slot<SeriesLoad>())
  /**
   * Minus infinity makes the elapsed time infinite, so the first catch-up for each cause is
   * admitted.
   */
  private catchUpAt = { reconnect: -Infinity, resume: -Infinity }

  constructor(private readonly datafeed: DefaultDatafeedAdapter) {
    super()
    this.own(watchWorkspace(readInputs, () => this.followWorkspace()))
    // A load without a pending retry is left alone. For the others this replaces a wait of up to a
    // minute.
    this.own(onNetworkBack(() => this.series.current?.isWaitingToRetry && this.series.current.load()))
    this.own(eventBus.on('realtime:reconnected', () => this.catchUpAfterReconnect()))
    this.own(eventBus.on('app:ws-visibility-resume', () => this.catchUpAfterResume()))
    this.own(eventBus.on('auth:login', () => this.healAfterLogin()))
    this.own(eventBus.on('data:retry-load', (named) => this.reloadInvalidated(named)))
    this.own(eventBus.on('data:backend-stale', (named) => this.reloadStale(named)))
    this.own(eventBus.on('data:history-quality-upgraded', (named) => this.reloadUpgraded(named)))
    this.own(eventBus.on('datasource:backfill-complete', (backfill) => this.takeBackfill(backfill)))
  }

  private followWorkspace(): void {
    const { forceRefreshSymbol, clearForceRefresh } = useAppStore.getState()
    // The local copy keeps the symbol for the check below. The store's copy goes at once, even if
    // it names another symbol, so that no old request fires later.
    if (forceRefreshSymbol) clearForceRefresh()
    const wanted = wantedSeries()
    if (!wanted) return this.series.clear()

    const before = this.series.current
    // A session that was switched away and back has lost its bars, so it counts as another series
    // although the names match.
    const isSameSeries = !!before && before.isOf(wanted) && !awaitsLoad(MAIN_CHART_ID)
    // Many watched changes, such as an unrelated preference, end here without a read.
    if (isSameSeries && before.isReadLike(wanted)) {
      if (forceRefreshSymbol === toQualifiedCode(wanted.symbol)) before.load({ isShown: true })
      return
    }
    // The same series may need another read, for instance once its record has an identifier. Its
    // bars then stay on the chart, whereas those of another price adjustment are not passed on.
    const ownsBars = isSameSeries && before.ownsBars
    // The old load must go before the new one is constructed. Its disposal ends the chart's
    // subscription by chart id, and would otherwise end the one that the new constructor makes.
    this.series.clear()
    this.series.set(new SeriesLoad(this.datafeed, wanted, ownsBars))
    this.catchUpAt = { reconnect: -Infinity, resume: -Infinity }
    this.series.current?.load({ isShown: true })
  }

  private catchUpAfterReconnect(): void {
    const series = this.series.current
    if (!series) return
    // The cooldown is asked first, so an admitted reconnect is stamped even when a retry is
    // waiting. A waiting retry gets through a refusal, because its series still lacks sound bars.
    if (!this.admitsCatchUp('reconnect') && !series.isWaitingToRetry) {
      return log.debug(`[realtime catchup] ${series.name} 30s 内已补拉过，跳过本次重连刷新`)
    }
    log.info(`[realtime catchup] 重连后补拉 ${series.item.symbol.code} / ${series.item.timeframe}`)
    series.load({ coalesceIfBusy: true })
  }

  private catchUpAfterResume(): void {
    const series = this.series.current
    if (!series || !this.admitsCatchUp('resume')) return
    log.info(`[visibility resume] 切回前台触发 ${series.item.symbol.code} / ${series.item.timeframe} K 线尾静默刷新`)
    series.load({ coalesceIfBusy: true })
  }

  /**
   * Admission also stamps the time, and a refusal does not. Calls at 0, 10 and 31 seconds are
   * admitted, refused and admitted.
   */
  private admitsCatchUp(cause: keyof MainChartLoader['catchUpAt']): boolean {
    if (Date.now() - this.catchUpAt[cause] < CATCH_UP_COOLDOWN_MS) return false
    this.catchUpAt[cause] = Date.now()
    return true
  }

  private healAfterLogin(): void {
    const series = this.series.current
    if (series?.errorCode !== 'AUTH_REQUIRED') return
    // With the code cleared, a second login event before the reload has ended does not force
    // another one.
    series.errorCode = undefined
    log.info(`[auth login heal] ${series.name} 重拉曾被 401 挡下的 K 线`)
    useAppStore.getState().triggerForceRefresh(toQualifiedCode(series.item.symbol))
  }

  private reloadInvalidated(named: NamedSeries): void {
    const series = this.seriesNamed(named)
    if (!series) return
    // Before the first success the age is infinite, so the notice is not suppressed.
    const ageMs = Math.round(Date.now() - series.lastSuccessAt)
    if (ageMs >= RETRY_LOAD_SUPPRESSION_MS) series.load({ coalesceIfBusy: true })
    else log.debug(`[retry-load 抑制] ${series.name} 成功加载后 ${ageMs}ms 内的失效通知跳过`)
  }

  private reloadStale(named: NamedSeries): void {
    const series = this.seriesNamed(named)
    // A pending retry already handles the stale answer. A forced refresh would cancel its timer
    // and read at once, which defeats the growing delays.
    if (!series || series.isWaitingToRetry || series.errorCode) return
    log.info(`[后端 SWR 自愈] ${series.name} 检测到 stale 响应，触发 forceRefresh`)
    useAppStore.getState().triggerForceRefresh(toQualifiedCode(series.item.symbol))
  }

  private reloadUpgraded(named: NamedSeries): void {
    const series = this.seriesNamed(named)
    if (!series) return
    log.info(`[历史质量升级] ${series.name} 本地 partial/stale 已被网络 ready 替换，刷新状态栏`)
    // The better bars are already in the cache, so the read need not bypass it.
    series.load({ trustsCache: true })
  }

  private takeBackfill({
    candles,
    timeframe,
    symbolKey,
  }: {
    candles: Candle[]
    timeframe: string
    symbolKey?: string
  }) {
    // Without a symbol key the bars are taken to be for the current symbol, but the timeframe must
    // still match.
    const series = this.seriesNamed({ symbol: symbolKey ?? symbolCodeKey(this.series.current?.item.symbol), timeframe })
    if (!series || candles.length === 0) return
    log.info(`[首屏补拉] 收到 backfill-complete，提交 ${candles.length} 根K线并重置视图`)
    // The option overrides what commit would choose for a load that owns its bars, so earlier
    // pages are not kept.
    series.commit(candles, { freshness: 'fresh', preserveEarlierHistory: false })
  }

  private seriesNamed({ symbol, timeframe }: NamedSeries): SeriesLoad | undefined {
    const series = this.series.current
    const isNamed = series && symbolCodeKey(symbol) === symbolCodeKey(series.item.symbol)
    return isNamed && normalizeTimeframe(timeframe) === series.item.timeframe ? series : undefined
  }
}

interface NamedSeries {
  symbol: string
  timeframe: string
}

/**
 * These are the inputs on which the choice of series depends. The last one catches a switch away
 * and back, after which symbol and timeframe look unchanged.
 */
function readInputs(): unknown[] {
  const state = useAppStore.getState()
  return [
    state.currentSymbol,
    state.timeframe,
    state.isStoreLoaded,
    state.marketDataReady,
    state.dataSourceReady,
    state.forceRefreshSymbol,
    useChartPreferencesStore.getState(),
    externalFeedRegistry.getState().charts,
    awaitsLoad(MAIN_CHART_ID),
  ]
}

/**
 * Undefined makes the loader drop its current load, so a store that is not ready, an external feed
 * or a view with its own data stops the reading.
 */
function wantedSeries(): ChartDataItem | undefined {
  const { currentSymbol, timeframe, isStoreLoaded, marketDataReady, dataSourceReady } = useAppStore.getState()
  if (!currentSymbol || !isStoreLoaded || !marketDataReady || !dataSourceReady) return undefined
  if (isExternalFeed(MAIN_CHART_ID, currentSymbol) || UNLOADED_TIMEFRAMES.includes(timeframe)) return undefined
  return { chartId: MAIN_CHART_ID, symbol: toStockInfo(currentSymbol), timeframe }
}
