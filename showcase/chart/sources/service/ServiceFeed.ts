import type { ChartController } from '#chart/engine/ChartController.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import { answerHistoryRequests } from '#showcase/chart/sources/historyRequests.ts'
import { INSTRUMENTS, type ServiceSymbol } from './instruments.ts'
import { SeriesClient } from './SeriesClient.ts'

const PAGE_BARS = 1000
/** The markets' own tick. Also the wait before a new attempt. */
const POLL_MS = 3000

export interface FeedOptions {
  symbol: ServiceSymbol
  interval: BarInterval
  token: string | undefined
  isLive: boolean
  onStatus: (status: string) => void
}

/** Fills a chart from the data service, pages back through history, and keeps the last bar alive. */
export class ServiceFeed extends Owner {
  private readonly client: SeriesClient
  private oldestMs: number | undefined
  private isLoadingEarlier = false

  constructor(
    private readonly chart: ChartController,
    private readonly options: FeedOptions,
  ) {
    super()
    const { symbol, interval, token } = options
    const requests = new AbortController()
    this.client = new SeriesClient({ instrumentId: INSTRUMENTS[symbol].instrumentId, interval, token }, requests.signal)
    this.own(() => requests.abort())
    this.own(answerHistoryRequests(() => this.loadEarlier()))
    void this.run()
  }

  /** After a break it starts from the newest page again, which leaves no hole however long the break was. */
  private async run(): Promise<void> {
    const { isLive, token } = this.options
    this.report('Loading')
    while (!this.isDisposed) {
      try {
        await this.load()
        if (!isLive) return this.report('Loaded')
        await (token ? this.stream() : this.poll())
        this.report('Reconnecting')
      } catch (error) {
        this.report(String(error))
      }
      await pause()
    }
  }

  private async load(): Promise<void> {
    const { chart, client } = this
    const { symbol, interval } = this.options
    const [{ name, sessionProfile }, { candles, hasMore }] = await Promise.all([
      client.readInstrument(),
      client.readBars(PAGE_BARS),
    ])
    const { market, type } = INSTRUMENTS[symbol]
    chart.setSymbol(symbol, name, market, type, undefined, sessionProfile)
    chart.setTimeframe(interval)
    chart.setCandles(candles)
    this.oldestMs = candles[0]?.time
    if (hasMore) chart.resetNoMoreHistory()
    else chart.markNoMoreHistory()
  }

  private stream(): Promise<void> {
    return this.client.streamBars((candle) => {
      this.report('Streaming')
      this.show([candle])
    })
  }

  private async poll(): Promise<never> {
    this.report('Polling')
    for (;;) {
      await pause()
      this.show((await this.client.readBars(2)).candles)
    }
  }

  /** Polling and streaming both repeat the last closed bar, which the chart already has. */
  private show(candles: Candle[]): void {
    const lastMs = this.chart.getViewport().getAllCandles().last?.time ?? 0
    if (!this.isDisposed) this.chart.updateLatestCandles(candles.filter(({ time }) => time >= lastMs))
  }

  private loadEarlier(): boolean {
    if (this.oldestMs === undefined || this.isLoadingEarlier || this.chart.hasNoMoreHistory()) return false
    void this.prependPage(this.oldestMs)
    return true
  }

  private async prependPage(beforeMs: number): Promise<void> {
    this.isLoadingEarlier = true
    try {
      const { candles, hasMore } = await this.client.readBars(PAGE_BARS, beforeMs)
      if (beforeMs !== this.oldestMs) return
      this.chart.prependCandles(candles)
      this.oldestMs = candles[0]?.time
      if (!hasMore) this.chart.markNoMoreHistory()
    } catch (error) {
      this.report(String(error))
    } finally {
      this.isLoadingEarlier = false
      this.chart.resetLoadMore()
    }
  }

  private report(status: string): void {
    if (!this.isDisposed) this.options.onStatus(status)
  }
}

function pause(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, POLL_MS))
}
