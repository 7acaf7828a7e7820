import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { fillPrevCloseFromSeries, liveLimitFlag, type LimitRule } from '#chart/engine/bars/limitFlags.ts'
import { filterRenderableBars } from '#chart/engine/bars/validBars.ts'
import { instrumentOf } from '#chart/engine/context/ChartState.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { barAfterQuote, candleChangeNeedsFullRedraw, isQuoteInBar, isQuotePrice } from './formingBar.ts'
import { markLatestQuotePriceDirty, markLiveBarDirty, shownPrice } from './tickRegions.ts'

interface LiveBarsHost {
  limitRule(): LimitRule | null
  onBarAdded(): void
}

/** Called for a live bar that is older than the last bar. */
type OnLateBar = (times: { candleTime: number; currentLastTime: number }) => void

/**
 * Keeps the tail of a chart's series up to date. It applies live bars, or queues them during a pan, moves the forming
 * bar with the latest quote, and marks what the next frame has to draw.
 */
export class LiveBars {
  /** The queued bars by time. A later update replaces an earlier one for the same bar. */
  private readonly queued = new Map<number, Candle>()

  constructor(
    private readonly context: ChartContext,
    private readonly host: LiveBarsHost,
  ) {}

  /**
   * Applies live bars. Those older than the last bar are skipped; to correct the past, the host replaces the series.
   */
  apply(candles: readonly Candle[], onLateBar?: OnLateBar): void {
    const bars = filterRenderableBars(candles)
    if (bars.length === 0) return
    const { context } = this
    const previousPrice = shownPrice(context)
    let hasChanged = false
    for (const bar of bars) {
      const currentLastTime = context.viewport.getAllCandles().time.at(-1) ?? -Infinity
      if (bar.time < currentLastTime) {
        onLateBar?.({ candleTime: bar.time, currentLastTime })
      } else {
        this.put(bar)
        hasChanged = true
      }
    }
    if (!this.followLatestQuote() && !hasChanged) return
    markLatestQuotePriceDirty(context, previousPrice)
    context.analyses?.requestAdvancedRecalc(true)
    context.render()
  }

  queue(candles: readonly Candle[]): void {
    for (const bar of filterRenderableBars(candles)) this.queued.set(bar.time, { ...bar })
  }

  /**
   * During a pan, queues the bars after the last one and returns the others. A new bar would move the chart under the
   * pointer.
   */
  queueNewDuringPan(candles: readonly Candle[]): readonly Candle[] {
    const lastTime = this.context.viewport.getAllCandles().time.at(-1)
    if (!this.context.isDragging || lastTime === undefined) return candles
    this.queue(candles.filter(({ time }) => time > lastTime))
    return candles.filter(({ time }) => !(time > lastTime))
  }

  flush(): void {
    const bars = [...this.queued.values()].sort((a, b) => a.time - b.time)
    this.dropQueue()
    this.apply(bars)
  }

  dropQueue(): void {
    this.queued.clear()
  }

  /** Returns whether the forming bar changed. The caller asks for the frame. */
  followQuote(price: number | null, timestamp: number): boolean {
    const { context } = this
    const last = context.viewport.getAllCandles().last
    if (last?._factState !== 'forming' || !isQuotePrice(price)) return false
    if (timestamp > 0 && !isQuoteInBar(last, timestamp, instrumentOf(context), context.currentTimeframe)) return false
    const moved = barAfterQuote(last, price, timestamp)
    if (moved) this.put(moved)
    return !!moved
  }

  /** Applies the stored quote again. One without a time is left out, because it could belong to any bar. */
  followLatestQuote(): boolean {
    const { latestQuotePrice, latestQuoteTimestamp } = this.context
    return latestQuoteTimestamp > 0 && this.followQuote(latestQuotePrice, latestQuoteTimestamp)
  }

  private put(given: Candle): void {
    const { viewport, dirtyTracker } = this.context
    const series = viewport.getAllCandles()
    const last = series.last
    const bar = { ...given }
    fillPrevCloseFromSeries(bar, series)
    bar.limitFlag = liveLimitFlag(bar, series, this.host.limitRule())

    if (last?.time === bar.time) {
      viewport.updateLastCandle(bar)
      if (candleChangeNeedsFullRedraw(last, bar)) dirtyTracker.markFullDirty()
      else markLiveBarDirty(this.context)
    } else {
      viewport.appendNewCandle(bar)
      this.host.onBarAdded()
      dirtyTracker.markFullDirty()
    }
  }
}
