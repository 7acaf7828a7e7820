import { t } from '#app/i18n/i18n.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { clearIndicatorCache } from '#chart/host/indicators/indicatorCode.ts'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import type { EarlierCandlesResult } from '#market-data/bars/pipeline/fetchEarlier.ts'
import { priceBasisOf } from '#market-data/bars/Series.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { toStockInfo } from '#market-data/charts/DefaultDatafeedAdapter.ts'
import { hasCompleteServerHistory } from '#packages/core/instruments/classifyInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeed } from '#state/workspace/externalFeeds.ts'

export type HistoryLoadState =
  | { phase: 'idle' }
  | { phase: 'loading'; pageBars: number }
  | { phase: 'retrying'; attempt: number; delayMs: number }
  | { phase: 'exhausted'; reason: string }
  | { phase: 'no-more'; earliestTime: number }

export type ChanLunRecalcReport = { phase: 'recalc-start' | 'recalc-end' } | { phase: 'applied'; count: number }

const IDLE: HistoryLoadState = { phase: 'idle' }

const log = createLogger('ChartHistory')

/**
 * Loads the page before a chart's first bar when the engine asks for it, one page at a time, and puts it into the
 * session. A page is dropped when the series or its price adjustment has changed since it was asked for.
 */
export class HistoryPaging extends Owner {
  private request: AbortController | undefined
  private page: Promise<void> | undefined
  private seriesKey = ''
  private barsAddedDuringPan = 0
  private barsToTakeIn = 0

  constructor(private readonly chart: HostedChart) {
    super()
    this.own(() => this.request?.abort())
    const readInputs = () => [chart.session.symbol, chart.session.timeframe, useChartPreferencesStore.getState()]
    this.own(watchWorkspace(readInputs, () => this.followSeries()))
  }

  /**
   * While the user scrolls, only the active chart gets earlier pages, and those that are linked with it, because it scrolls
   * them along.
   */
  private get isAllowed(): boolean {
    const { activeChartIndex, chartSyncEnabled } = useAppStore.getState()
    return activeChartIndex === this.chart.chartIndex || chartSyncEnabled
  }

  /** Returns false when the engine should ask again later. A jump to a date loads on any chart, unlike scrolling. */
  loadMore({ isJump = false } = {}): boolean {
    const { chartId, controller, session } = this.chart
    const { symbol, candles, noMoreHistory, loading } = session
    if (this.request) return true
    if (noMoreHistory || isExternalFeed(chartId, symbol)) {
      controller.markNoMoreHistory()
      return true
    }
    if (!isJump && !this.isAllowed) return false
    // While the series is read again, the bars on the chart may still be those of the price adjustment before.
    if (!symbol || !candles[0] || loading) return false
    this.page = this.loadPage(symbol, candles[0].time)
    return true
  }

  /** Resolves when the page before the first bar has arrived or failed, and at once when none can be asked for. */
  async nextPage(): Promise<void> {
    this.loadMore({ isJump: true })
    await this.page
  }

  /** The analyses are computed again once, for all the pages that arrived during a drag. */
  endPan(): void {
    this.chart.controller.flushDeferredHistoryRecalc()
    if (this.barsAddedDuringPan > 0) this.announceAddedBars(this.barsAddedDuringPan)
    this.barsAddedDuringPan = 0
  }

  /** The count of added bars waits for the end of the recalculation that takes them in. */
  reportChanLunRecalc(report: ChanLunRecalcReport): void {
    const { status } = this.chart
    if (report.phase === 'applied') this.barsToTakeIn += report.count
    if (report.phase === 'recalc-start') status.setState({ chanLunRecalc: report })
    if (report.phase !== 'recalc-end') return
    const count = this.barsToTakeIn
    this.barsToTakeIn = 0
    status.setState({ chanLunRecalc: count > 0 ? { phase: 'applied', count } : null })
  }

  private followSeries(): void {
    const { controller, session } = this.chart
    const { symbol, timeframe } = session
    const key = symbol ? [symbol.code, symbol.market, timeframe, priceBasisOf(symbol, timeframe)].join('|') : ''
    if (key === this.seriesKey) return
    this.seriesKey = key
    this.request?.abort()
    this.request = undefined
    this.barsAddedDuringPan = this.barsToTakeIn = 0
    this.show(IDLE)
    controller.resetLoadMore()
  }

  private async loadPage(symbol: StockInfo, beforeMs: number): Promise<void> {
    const { controller, session } = this.chart
    const request = (this.request = new AbortController())
    const { signal } = request
    const showsProgress = !hasCompleteServerHistory(symbol)
    try {
      const page = await getKlineService().ensureEarlierHistory(toStockInfo(symbol), session.timeframe, beforeMs, {
        signal,
        visibleCount: controller.getViewport().getVisibleCandleCount(),
        requestPriority: 'urgent',
        onProgress: (progress) => showsProgress && !signal.aborted && this.show(progress),
      })
      this.followSeries()
      if (!signal.aborted) this.show(this.take(page, beforeMs))
    } catch (error) {
      if (signal.aborted) return
      log.warn('加载更多历史数据异常:', error)
      this.show(exhausted(t('chartUi.indicatorHooks.historyLoadError')))
    } finally {
      if (this.request === request) {
        this.request = undefined
        controller.resetLoadMore()
      }
    }
  }

  private take(page: EarlierCandlesResult, beforeMs: number): HistoryLoadState {
    const { chartId, controller, session } = this.chart
    // After a reload that begins at a later bar, the page would leave a hole behind it.
    const firstTime = session.candles[0]?.time ?? Infinity
    if (page.status === 'aborted' || firstTime > beforeMs) return IDLE
    if (page.status === 'error') return exhausted(page.reason || describeFailure(page))
    if (page.candles.length === 0) {
      if (page.status !== 'boundary') return exhausted(t('chartUi.indicatorHooks.historyNoPage'))
      log.info(`${chartId} 已到达历史边界`)
      chartSnapshotStore.markNoMoreHistory(chartId)
      controller.markNoMoreHistory()
      return hasCompleteServerHistory(session.symbol) ? IDLE : { phase: 'no-more', earliestTime: firstTime }
    }

    const earlier = page.candles.filter(({ time }) => time < firstTime)
    if (earlier.length === 0) return exhausted(t('chartUi.indicatorHooks.historyNoCursor'))
    // Earlier bars say nothing about the newest ones, so a series that is marked stale stays so.
    chartSnapshotStore.prependHistory(chartId, earlier, { noMoreHistory: false })
    log.info(`${chartId} ${earlier.length} 条更早历史 K 线`)
    if (controller.isUserDragging()) this.barsAddedDuringPan += earlier.length
    else this.announceAddedBars(earlier.length)
    return IDLE
  }

  private announceAddedBars(count: number): void {
    const { indicators } = useAppStore.getState()
    const showsChanLun = indicators.some(({ type, visible }) => type === 'CHANLUN' && visible !== false)
    if (showsChanLun) this.reportChanLunRecalc({ phase: 'applied', count })
    clearIndicatorCache(this.chart.session.symbol)
  }

  private show(history: HistoryLoadState): void {
    const { status } = this.chart
    if (!isSameStoredValue(history, status.getState().history)) status.setState({ history })
  }
}

function exhausted(reason: string): HistoryLoadState {
  return { phase: 'exhausted', reason }
}

function describeFailure({ retryExhausted }: EarlierCandlesResult): string {
  return t(retryExhausted ? 'chartUi.indicatorHooks.historyIncomplete' : 'chartUi.indicatorHooks.historyLoadFailed')
}
