import { countBefore } from '#market-data/bars/candleFacts.ts'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { CompareStatus } from './compareSymbolsStore.ts'

const EARLIER_PAGE_BARS = 1000
/** The wait after a failed page doubles from the first figure to the second. */
const RETRY_MS = { first: 2000, most: 60_000 }

const log = createLogger('ChartCompare')

/** The bars of one compared instrument, in one timeframe and one price adjustment. Disposing it drops late answers. */
export class ComparedBars extends Owner {
  candles: readonly Candle[] = []
  status: CompareStatus = 'loading'
  private readonly requests = new AbortController()
  private readonly retry = new Timer()
  private exhausted = false
  private loadingEarlier = false
  private earlierFailures = 0

  constructor(
    private readonly symbol: StockInfo,
    private readonly timeframe: string,
    private readonly onChange: () => void,
  ) {
    super()
    this.own(() => this.requests.abort())
    this.own(() => this.retry.clear())
    void this.load()
  }

  /** A failure leaves the bars as they are. */
  async refresh(): Promise<void> {
    if (this.status === 'loading') return
    const fresh = await this.read({
      forceRefresh: true,
      bypassLocalCache: true,
      requestReason: 'compare-overlay-refresh',
    })
    if (this.isDisposed || !fresh[0]) return
    const kept = countBefore(this.candles, fresh[0].time)
    const twin = this.candles[kept]
    // A bar that has changed its open shows that a dividend has moved every adjusted price.
    const joins = twin?.time === fresh[0].time && twin.open === fresh[0].open
    if (!joins) this.exhausted = false
    this.candles = joins ? this.candles.slice(0, kept).concat(fresh) : fresh
    this.status = 'ready'
    this.onChange()
  }

  /** Reads one earlier page if the bars begin after `timeMs`. */
  async reachBack(timeMs: number): Promise<void> {
    const first = this.candles[0]
    if (!first || first.time <= timeMs || this.exhausted || this.loadingEarlier || this.retry.isPending) return
    this.loadingEarlier = true
    const page = await getKlineService()
      .getEarlierCandles(this.symbol, this.timeframe, first.time, EARLIER_PAGE_BARS, this.requests.signal, {
        requestPriority: 'low',
      })
      .catch(() => ({ status: 'error', candles: [] }))
    this.loadingEarlier = false
    if (this.isDisposed || page.status === 'aborted') return
    if (page.status === 'error') {
      return this.retry.start(Math.min(RETRY_MS.first * 2 ** this.earlierFailures++, RETRY_MS.most), this.onChange)
    }
    // A refresh may have replaced the bars meanwhile, and the page would then leave a hole.
    if (this.candles[0]?.time === first.time) {
      const earlier = page.candles.filter(({ time }) => time < first.time)
      this.exhausted = earlier.length === 0
      this.earlierFailures = 0
      this.candles = [...earlier, ...this.candles]
    }
    this.onChange()
  }

  private async load(): Promise<void> {
    const candles = await this.read({ requestReason: 'compare-overlay' })
    if (this.isDisposed) return
    this.candles = candles
    this.status = candles.length > 0 ? 'ready' : 'error'
    this.onChange()
  }

  /** Returns no bars after a failure, which it logs. */
  private async read(options: {
    forceRefresh?: boolean
    bypassLocalCache?: boolean
    requestReason: string
  }): Promise<Candle[]> {
    const { symbol, timeframe, requests } = this
    try {
      return await getKlineService().getCandles(symbol, timeframe, requests.signal, {
        requestPriority: 'low',
        ...options,
      })
    } catch (error) {
      if (!this.isDisposed) log.info(`The bars of ${symbol.code} could not be read.`, error)
      return []
    }
  }
}
