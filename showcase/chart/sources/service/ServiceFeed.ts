/*
 * Connects one chart to one series of the bar service for as long as the feed lives. Building it
 * empties the chart, starts the first read and, if asked, follows live bars by stream or by
 * polling. A full load replaces all bars, live bars go through a filter that drops those older
 * than the chart's last one, and requests for history prepend pages at the old end. The start of
 * the oldest bar is the state these paths share: it is the cursor for the next page and shows
 * whether a page still fits. Disposing aborts the reads, releases the subscriptions and silences
 * the reports.
 */
import type { ChartController } from '#chart/engine/ChartController.ts'
import { countBefore } from '#market-data/bars/candleFacts.ts'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import type { FirstPageOptions, FirstPageResult } from '#market-data/bars/pipeline/FirstPageRead.ts'
import { getErrorDetail } from '#market-data/facade/MarketDataError.ts'
import { installRealtimeReconnectNotifier } from '#market-data/live/installRealtimeReconnectNotifier.ts'
import { REALTIME_BAR_EVENT, type RealtimeBarDetail } from '#market-data/live/liveEvents.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { answerHistoryRequests } from '#showcase/chart/sources/historyRequests.ts'

/** The feed polls as often as the markets tick. */
const POLL_MS = 3000
/**
 * For reads that must show the present state of the service: polling, catching up and retrying.
 */
const FRESH: FirstPageOptions = { bypassLocalCache: true }

/** What the page shows beside the chart, by label. */
export type FeedReport = Partial<Record<'Read' | 'Quality' | 'Span' | 'Service', string>>

interface FeedOptions {
  stock: StockInfo
  timeframe: string
  isLive: boolean
  onReport: (report: FeedReport) => void
}

/** Fills a chart from the bar service, pages back through history, and keeps the last bar alive. */
export class ServiceFeed extends Owner {
  private readonly bars = getKlineService()
  /**
   * One controller for all reads of this feed, aborted when it is disposed.
   */
  private readonly requests = new AbortController()
  /**
   * Start of the oldest bar on the chart. It is undefined until a load has brought bars, and
   * paging back is refused until then.
   */
  private oldestMs: number | undefined
  private isLoadingEarlier = false

  constructor(
    private readonly chart: ChartController,
    private readonly options: FeedOptions,
  ) {
    super()
    const { stock, timeframe } = options
    this.own(() => this.requests.abort())
    this.own(() => this.bars.clearPrefetchForSeries(stock, timeframe))
    // The release clears the shared slot only if it still holds this feed's function, so disposing
    // late does not remove a newer feed's answer.
    this.own(answerHistoryRequests(() => this.loadEarlier()))
    this.own(eventBus.on('datasource:warning', ({ message }) => message && this.report({ Service: message })))
    this.own(eventBus.on('data:history-quality-upgraded', () => this.load()))
    chart.setSymbol(toQualifiedCode(stock), stock.name, stock.market, stock.type, stock.kind, stock.sessionProfile)
    chart.setTimeframe(timeframe)
    chart.setCandles([])
    // Not awaited, so following starts while the first read is still under way. Live bars that
    // come earlier are dropped, because the chart has no last bar yet.
    void this.read()
    if (options.isLive) this.follow()
  }

  /** Reads the newest bars as a chart that opens does, and tells where they came from and how long they took. */
  async read(): Promise<void> {
    const startMs = performance.now()
    this.report({ Read: 'Loading…', Service: '' })
    // The time measured includes handing the bars to the chart, not just the request.
    const result = await this.load()
    const durationMs = Math.round(performance.now() - startMs)
    this.report({ Read: result ? `${result.candles.length} bars · ${result.source} · ${durationMs} ms` : 'Failed' })
  }

  private async load(options?: FirstPageOptions): Promise<FirstPageResult | undefined> {
    const result = await this.readNewest(options)
    // After a failure the chart keeps its bars and the cursor stays as it was.
    if (!result) return undefined
    const { candles, meta } = result
    this.chart.setCandles(candles)
    // An earlier series of pages may have reached the end of history. Without the reset,
    // `loadEarlier` would go on refusing after the bars are replaced.
    this.chart.resetNoMoreHistory()
    // An empty answer makes this undefined, which turns paging off.
    this.oldestMs = candles[0]?.time
    this.report({
      Quality:
        meta.degradedReason?.replaceAll('_', ' ') ?? [meta.seriesQuality, meta.marketState].filter(Boolean).join(' · '),
    })
    this.reportSpan()
    return result
  }

  /**
   * Does not reject when a read fails: it reports the error and returns undefined. An abort is
   * left out of the report, since disposing the feed causes it.
   */
  private async readNewest(options?: FirstPageOptions): Promise<FirstPageResult | undefined> {
    const { stock, timeframe } = this.options
    try {
      return await this.bars.getCandlesWithMeta(stock, timeframe, this.requests.signal, options)
    } catch (error) {
      if (!isAbortError(error)) this.report({ Service: getErrorDetail(error).message })
      return undefined
    }
  }

  /** The stream carries the standard timeframes, and only for somebody who is signed in. Anything else is polled. */
  private follow(): void {
    const { stock, timeframe } = this.options
    realtimeDataManager.subscribe(stock, timeframe)
    this.own(() => realtimeDataManager.unsubscribe(stock, timeframe))
    if (!isSignedIn() || timeframe.startsWith('custom_')) {
      // Ten bars overlap with the last poll, so a bar that closed in between still gets its final
      // values. A failed poll becomes an empty list and changes nothing.
      const poll = async () => this.showLatest((await this.readNewest({ ...FRESH, countBack: 10 }))?.candles ?? [])
      const timer = setInterval(() => void poll(), POLL_MS)
      this.own(() => clearInterval(timer))
      return
    }
    installRealtimeReconnectNotifier()
    this.own(eventBus.on('realtime:reconnected', () => this.catchUp()))
    this.own(eventBus.on('data:retry-load', () => this.load(FRESH)))
    this.own(
      listen(window, REALTIME_BAR_EVENT, ({ detail }: CustomEvent<RealtimeBarDetail>) => {
        // The event is sent on the window, so bars of other series can arrive here too.
        if (detail.instrumentId !== stock.instrumentId || detail.timeframe !== timeframe) return
        this.showLatest([{ ...detail.bar, _factState: detail.factState }])
      }),
    )
  }

  /** After a break that was longer than a page, the chart starts anew, so that it has no hole. */
  private async catchUp(): Promise<void> {
    const candles = (await this.readNewest(FRESH))?.candles
    // An empty chart counts as 0, so a page with bars then leads to a full load.
    const lastMs = this.chart.getViewport().getAllCandles().last?.time ?? 0
    if (!candles?.[0]) return
    // If the chart ends at 12:00 and the new page starts at 09:00, they overlap and the page is
    // merged. If the page starts at 12:30, bars between them could be missing, so everything is
    // loaded.
    if (candles[0].time <= lastMs) this.showLatest(candles)
    else await this.load()
  }

  /** Both ways of following repeat closed bars, which the chart has left behind. */
  private showLatest(candles: Candle[]): void {
    const lastMs = this.chart.getViewport().getAllCandles().last?.time
    // With bars at 1, 2, 3 and 4 and the chart's last bar at 3, two are skipped, and 3 and 4 are
    // passed on. Bar 3 stays in because it may still be changing.
    if (lastMs !== undefined) this.chart.updateLatestCandles(candles.slice(countBefore(candles, lastMs)))
  }

  /**
   * True means only that a page has been asked for. Its outcome arrives later.
   */
  private loadEarlier(): boolean {
    if (this.oldestMs === undefined || this.isLoadingEarlier || this.chart.hasNoMoreHistory()) return false
    void this.prependPage(this.oldestMs)
    return true
  }

  private async prependPage(beforeMs: number): Promise<void> {
    const { stock, timeframe } = this.options
    // Set before the first await, so a second request in the meantime is refused instead of
    // fetching the same page twice.
    this.isLoadingEarlier = true
    const page = await this.bars.ensureEarlierHistory(stock, timeframe, beforeMs, { signal: this.requests.signal })
    this.isLoadingEarlier = false
    this.chart.resetLoadMore()
    // If a full load moved the oldest bar during the wait, this page no longer joins the chart and
    // is dropped.
    if (this.isDisposed || beforeMs !== this.oldestMs) return
    if (page.status === 'boundary') this.chart.markNoMoreHistory()
    // A boundary comes through here as well, so its reason is shown after the chart has been
    // marked.
    if (page.status !== 'ok') return this.report({ Service: page.reason })
    this.chart.prependCandles(page.candles)
    this.oldestMs = page.nextTime
    this.reportSpan()
  }

  private reportSpan(): void {
    const times = [this.oldestMs, this.chart.getViewport().getAllCandles().last?.time]
    // 1700000000000 becomes `2023-11-14 22:13`. An end that is not known is shown as `--`.
    const texts = times.map((timeMs) => (timeMs ? new Date(timeMs).toISOString().slice(0, 16).replace('T', ' ') : '--'))
    this.report({ Span: `${texts.join(' to ')} UTC` })
  }

  private report(report: FeedReport): void {
    // Work that was under way when the feed was disposed may still finish, and must not write into
    // the readouts of the next feed.
    if (!this.isDisposed) this.options.onReport(report)
  }
}
