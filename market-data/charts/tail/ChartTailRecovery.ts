import {
  AUTHORITATIVE_REFRESH_EVENT,
  AUTHORITATIVE_REFRESH_REASONS,
  BAR_GAP_EVENT,
  STREAM_BAR_EVENT,
  type AuthoritativeKlineRefreshEvent,
  type BarGap,
  type ChartDataItem,
  type ChartEventTarget,
  type KlineGapEvent,
  type StreamBarEvent,
} from '#market-data/charts/chartEvents.ts'
import { isReplayChart, loadedSessionOf, seriesKeyOf, watchChartDataItems } from '#market-data/charts/chartItems.ts'
import type { DefaultDatafeedAdapter } from '#market-data/charts/DefaultDatafeedAdapter.ts'
import { isMarketInSession, isOpenAt } from '#market-data/charts/marketHours.ts'
import { addChartFeedListener } from '#market-data/charts/quotes/freePollingStore.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import type { ConnectionState } from '#market-data/live/StreamState.ts'
import { canonicalSymbolKey, symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { normalizeInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { ADJUSTMENT_CHANGED, type MarketResyncRequest } from '#packages/core/wire/stream.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onServiceReturn } from '#services/http/reachability.ts'
import { refreshChartTail, type TailRefreshOptions } from './refreshChartTail.ts'
import { createTailBackfillController } from './TailBackfillController.ts'

/** After each whole minute. By then the service has sealed the minute's bar. */
const TAIL_REFRESH_OFFSET_MS = 3000
const RECONNECT_REFRESH_DELAY_MS = 100
/** A chart whose last streamed bar is older than this needs the timed refresh. */
const STREAM_BAR_HEALTHY_MS = 30_000

const GAP_MESSAGES = {
  'bar-time': '检测到开市时段 K 线柱时间缺口，触发尾部 REST 恢复',
  'series-audit': '检测到加载序列缺口（巡检），触发定点 REST 恢复',
}

interface ServedChart {
  item: ChartDataItem
  codeKey: string
  streamBarAt: number
  /** The earliest gap that no refresh has closed yet. It outlives a refresh that fails or is cancelled. */
  gap?: BarGap | undefined
  /** A timed refresh was due, and none has succeeded since the market closed: the day's last values may be missing. */
  lacksClose?: boolean
  refresh?: AbortController
}

const log = createLogger('ChartTailRecovery')

/**
 * Repairs the newest bars of every chart with reads from the service. Once a minute it refreshes the charts that the
 * stream does not keep up to date, and after the close until that has succeeded once. A gap, a correction, a reconnect or
 * a symbol poll refreshes a chart at once. Each chart has at most one refresh under way, and a new one cancels only that.
 */
export class ChartTailRecovery extends Owner {
  private charts: ServedChart[] = []
  private readonly minuteTimer = new Timer()
  private readonly reconnectTimer = new Timer()
  private readonly backfill

  constructor(private readonly datafeed: DefaultDatafeedAdapter) {
    super()
    this.backfill = this.own(createTailBackfillController(() => this.charts.map(({ item }) => item), datafeed))
    this.own(() => {
      this.minuteTimer.clear()
      this.reconnectTimer.clear()
      this.serve([])
    })
    this.own(watchChartDataItems((items) => this.serve(items)))
    this.own(realtimeDataManager.addStateListener((state) => this.followStream(state)))
    this.own(addChartFeedListener((symbolKey) => this.refreshPolled(symbolKey)))
    this.own(eventBus.on('market:v2-resync-required', (request) => this.followPayout(request)))
    this.own(onServiceReturn(() => this.refreshDue()))
    this.hear<StreamBarEvent>(STREAM_BAR_EVENT, (chart) => (chart.streamBarAt = Date.now()))
    this.hear<KlineGapEvent>(BAR_GAP_EVENT, (chart, event) => this.recoverGap(chart, event))
    this.hear<AuthoritativeKlineRefreshEvent>(AUTHORITATIVE_REFRESH_EVENT, (chart, event) => this.reread(chart, event))
    this.armMinuteTimer()
  }

  private serve(items: ChartDataItem[]): void {
    const before = this.charts
    this.charts = items.map((item) => {
      const known = before.find((chart) => chart.item.chartId === item.chartId)
      if (known && seriesKeyOf(known.item) === seriesKeyOf(item)) return Object.assign(known, { item })
      return { item, codeKey: symbolCodeKey(item.symbol), streamBarAt: -Infinity }
    })
    for (const chart of before) if (!this.charts.includes(chart)) chart.refresh?.abort()
    this.backfill.onSessionsChanged()
  }

  /** Events about a chart or a series that is not served are ignored. */
  private hear<Detail extends ChartEventTarget>(type: string, act: (chart: ServedChart, detail: Detail) => void): void {
    this.own(
      listen(window, type, ({ detail }: CustomEvent<Detail>) => {
        const chart = this.charts.find(({ item }) => item.chartId === detail.chartId)
        if (chart?.item.timeframe === detail.timeframe && chart.codeKey === symbolCodeKey(detail.symbol))
          act(chart, detail)
      }),
    )
  }

  private armMinuteTimer(): void {
    const delayMs = MINUTE_MS - ((Date.now() - TAIL_REFRESH_OFFSET_MS) % MINUTE_MS)
    this.minuteTimer.start(delayMs, () => {
      this.armMinuteTimer()
      this.backfill.tick()
      this.refreshDue()
    })
  }

  private refreshDue(): void {
    for (const chart of this.charts) {
      if (!needsTimedRefresh(chart)) continue
      chart.lacksClose = true
      void this.refresh(chart)
    }
  }

  private followStream(state: ConnectionState): void {
    for (const chart of this.charts) chart.streamBarAt = -Infinity
    if (state !== 'connected') return
    this.reconnectTimer.start(RECONNECT_REFRESH_DELAY_MS, () => {
      this.backfill.tick()
      for (const chart of this.charts) if (isLive(chart.item)) void this.refresh(chart, { force: true })
    })
  }

  private recoverGap(chart: ServedChart, { reason, previousBarTime, receivedBarTime }: KlineGapEvent): void {
    const gap = { previousBarTime, receivedBarTime }
    log.warn(GAP_MESSAGES[reason], { ...describe(chart.item), reason, ...gap })
    noteGap(chart, gap)
    if (isLive(chart.item)) void this.refresh(chart, { force: true })
  }

  private reread(chart: ServedChart, { reason, barTime }: AuthoritativeKlineRefreshEvent): void {
    if (!AUTHORITATIVE_REFRESH_REASONS.includes(reason)) return
    log.info('权威K线刷新请求', { ...describe(chart.item), reason })
    if (barTime !== undefined) noteGap(chart, { previousBarTime: barTime, receivedBarTime: barTime })
    // The service also corrects bars while the market is closed.
    const isDue = reason === 'provider-correction' ? !isReplayChart(chart.item.chartId) : isLive(chart.item)
    if (isDue) void this.refresh(chart, { force: true })
  }

  /** The refresh finds a chart's earlier bars in the prices from before the payout, and has that chart load anew. */
  private followPayout({ reason, instrumentId }: MarketResyncRequest): void {
    if (reason !== ADJUSTMENT_CHANGED) return
    for (const chart of this.charts) {
      if (normalizeInstrumentId(chart.item.symbol.instrumentId) === instrumentId && isLive(chart.item))
        void this.refresh(chart, { force: true })
    }
  }

  private refreshPolled(symbolKey: string): void {
    for (const chart of this.charts) {
      if (canonicalSymbolKey(chart.item.symbol) !== symbolKey || !isLive(chart.item)) continue
      void this.refresh(chart, { force: true, isSymbolPoll: true })
    }
  }

  private async refresh(chart: ServedChart, options: TailRefreshOptions = {}): Promise<void> {
    const { item, gap } = chart
    chart.refresh?.abort()
    const { signal } = (chart.refresh = new AbortController())
    try {
      const isRefreshed = await refreshChartTail(item, this.datafeed, signal, { ...options, gap })
      if (isRefreshed && chart.gap === gap) chart.gap = undefined
      // An empty chart can't be refreshed. The service would be asked for it every minute until the market opens.
      const isSettled = isRefreshed || loadedSessionOf(item)?.candles.length === 0
      if (isSettled && !signal.aborted && !isOpenAt(item.symbol, Date.now())) chart.lacksClose = false
    } catch (error) {
      if (!signal.aborted) log.warn(`[K线恢复] ${item.symbol.code}/${item.timeframe} 失败`, error)
    }
  }
}

/** Whether the chart shows bars that can still change. */
function isLive({ chartId, symbol, timeframe }: ChartDataItem): boolean {
  return getMinutes(timeframe) > 0 && !isReplayChart(chartId) && isMarketInSession(symbol)
}

function needsTimedRefresh({ item, gap, streamBarAt, lacksClose }: ServedChart): boolean {
  const session = loadedSessionOf(item)
  if (!session || session.marketState === 'suspended' || isReplayChart(item.chartId)) return false
  if (!isLive(item)) return lacksClose === true
  // A bar that closed between the chart's load and its subscription has missed its final values.
  const hasUnsealedBar = session.candles.at(-2)?._factState === 'forming'
  return gap !== undefined || hasUnsealedBar || Date.now() - streamBarAt >= STREAM_BAR_HEALTHY_MS
}

function noteGap(chart: ServedChart, gap: BarGap): void {
  chart.gap = { ...gap, previousBarTime: Math.min(gap.previousBarTime, chart.gap?.previousBarTime ?? Infinity) }
}

function describe({ chartId, symbol, timeframe }: ChartDataItem) {
  return { chartId, symbol: symbol.code, timeframe }
}
