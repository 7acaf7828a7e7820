import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { instrumentOf } from '#chart/engine/context/ChartState.ts'
import { COLUMN_NAMES } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { toCanonicalTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { alignComparisons, type ComparisonInput } from './comparisons.ts'
import { HeldBackBars } from './HeldBackBars.ts'
import { applyLimitFlags, fillPrevCloseInBatch, limitRuleFor, type LimitRule } from './limitFlags.ts'
import { isQuotePrice } from './live/formingBar.ts'
import { LiveBars } from './live/LiveBars.ts'
import { markLatestQuotePriceDirty, shownPrice } from './live/tickRegions.ts'
import { clearMarks, moveMarks } from './moveMarks.ts'
import { filterRenderableBars } from './validBars.ts'

const log = createLogger('ChartDataManager')

/**
 * The only entry point for a chart's bars, quotes and instrument. It validates the input, adds previous closes and
 * limit flags to the chart's own copy, updates everything that refers to a bar by index, and requests a frame. It never
 * modifies the caller's data.
 */
export class ChartDataManager extends Owner {
  private readonly heldBack = this.own(new Slot<HeldBackBars>())
  private readonly live: LiveBars
  private limitRule: LimitRule | null = null
  private comparisonInputs: readonly ComparisonInput[] = []
  private comparisonAlignSignature = ''
  private isHistoryRecalcDeferred = false

  constructor(private readonly context: ChartContext) {
    super()
    this.live = new LiveBars(context, {
      limitRule: () => this.limitRule,
      onBarAdded: () => this.syncComparisonAlignment(),
    })
    this.own(() => (this.comparisonInputs = []))
  }

  /** Replaces the series. Without a size no window can be chosen, so the bars wait until the container has one. */
  setCandles(candles: readonly Candle[], keepPosition = false): void {
    if (keepPosition && this.isReplayStep(candles)) return this.takeReplayStep(candles.at(-1)!)
    const bars = filterRenderableBars(candles)
    this.live.dropQueue()
    if (this.containerHasSize()) {
      this.heldBack.clear()
      this.matchContainerSize()
      this.applyCandlesToViewport(keepPosition ? this.withoutNewDuringPan(bars) : bars, keepPosition, {
        forceImmediate: true,
      })
      return
    }
    // The position on screen is not worth keeping when a series that was to replace it never showed.
    const keeps = keepPosition && (this.heldBack.current?.keepPosition ?? true)
    this.heldBack.set(new HeldBackBars(bars, keeps, this.context.clock, () => this.retryPendingCandles()))
  }

  /** Applies the bars that were held back. The resize that first gives the viewport a size calls it. */
  applyPendingCandles(): void {
    const held = this.heldBack.current
    if (!held) return
    this.heldBack.clear()
    this.applyCandlesToViewport(held.candles, held.keepPosition, { forceImmediate: false })
    this.live.flush()
  }

  /** Takes one live bar. During a pan the last bar keeps updating, and newer bars wait until the pan ends. */
  appendCandle(candle: Candle): void {
    if (this.heldBack.current) return this.live.queue([candle])
    this.flushPendingTicks()
    this.live.apply(this.live.queueNewDuringPan([candle]), (times) => log.warn('忽略早于末根的实时 K 线帧', times))
  }

  updateLatestCandles(candles: readonly Candle[]): void {
    if (this.heldBack.current) return this.live.queue(candles)
    this.flushPendingTicks()
    this.live.apply(this.live.queueNewDuringPan(candles), (times) =>
      log.warn('忽略非尾部 K 线增量，等待完整快照同步', { ...times, batchSize: candles.length }),
    )
  }

  flushPendingTicks(): void {
    if (!this.heldBack.current && !this.context.isDragging) this.live.flush()
  }

  /** Adds older history. A host that defers the recalculation calls `flushDeferredHistoryRecalc` when the pan ends. */
  prependCandles(candles: readonly Candle[], { deferAdvancedRecalc = false } = {}): void {
    const { context } = this
    const bars = filterRenderableBars(candles)
    if (this.heldBack.current) return this.heldBack.current.prepend(bars)
    if (bars.length === 0) return

    const addedBars = this.rebuildSeries(() => context.viewport.prependCandles(bars))
    if (addedBars > 0) {
      context.scripts?.offsetScriptBarIndices(addedBars)
      context.analyses?.shiftResults(addedBars)
      context.indicatorManager?.syncToBars()
      this.isHistoryRecalcDeferred = true
      if (!deferAdvancedRecalc) this.flushDeferredHistoryRecalc()
    }
    context.redraw()
  }

  flushDeferredHistoryRecalc(): void {
    if (!this.isHistoryRecalcDeferred) return
    this.isHistoryRecalcDeferred = false
    this.context.analyses?.requestAdvancedRecalc(false, true)
  }

  /** Without a usable price the price line goes back to the last close. */
  setLatestQuotePrice(price: number | null | undefined, timestamp = 0): void {
    const { context } = this
    const previousPrice = shownPrice(context)
    context.latestQuotePrice = isQuotePrice(price) ? price : null
    context.latestQuoteTimestamp = isQuotePrice(price) && timestamp > 0 ? timestamp : 0
    const hasBarMoved = this.syncFormingCandleToQuote(context.latestQuotePrice, context.latestQuoteTimestamp)
    if (!hasBarMoved && shownPrice(context) === previousPrice) return
    markLatestQuotePriceDirty(context, previousPrice)
    context.render()
  }

  /** Returns whether the forming bar changed; the caller then asks for a frame. */
  syncFormingCandleToQuote(price: number | null, timestamp: number): boolean {
    if (!this.live.followQuote(price, timestamp)) return false
    this.context.analyses?.requestAdvancedRecalc(true)
    return true
  }

  /** Sets the instrument. When no market is given, the current one stays. */
  setSymbol(
    code: string,
    name = '',
    market?: string,
    assetType?: string,
    kind?: string,
    sessionProfile?: string,
    category?: string,
  ): void {
    const { context } = this
    const isOtherInstrument = code !== context.currentSymbolCode || (!!market && market !== context.currentMarket)
    context.currentSymbolCode = code
    context.currentSymbolName = name || code
    context.currentMarket = market || context.currentMarket
    context.currentAssetType = assetType
    context.currentSymbolKind = kind
    context.currentSessionProfile = sessionProfile
    context.currentSymbolCategory = category
    context.latestQuotePrice = null
    context.latestQuoteTimestamp = 0
    this.adoptMarketContext()

    if (isOtherInstrument) {
      this.forgetSeriesState()
      if (context.viewport.getAllCandles().length > 0) context.analyses?.requestAdvancedRecalc(false, true)
    }
    context.redraw()
  }

  setTimeframe(timeframe: string): void {
    const { context } = this
    const canonical = toCanonicalTimeframe(timeframe)
    if (canonical === context.currentTimeframe) return
    context.currentTimeframe = canonical
    this.adoptMarketContext()
    this.forgetSeriesState()
    context.redraw()
  }

  setTheme(theme: ThemeConfig): void {
    const { context } = this
    if (JSON.stringify(theme) === JSON.stringify(context.theme)) return
    context.theme = theme
    context.renderers.candlestickRenderer.setTheme(theme)
    context.renderers.pointFigureRenderer.setTheme(theme)
    context.redraw()
  }

  setComparisonSeries(inputs: readonly ComparisonInput[]): void {
    if (inputs.length === 0 && !this.hasComparisonSeries()) return
    this.comparisonInputs = [...inputs]
    this.realignComparisons()
    this.context.redraw()
  }

  hasComparisonSeries(): boolean {
    return this.comparisonInputs.length > 0
  }

  /** Aligns the comparisons again if the bars' times or the instrument have changed. */
  syncComparisonAlignment(): void {
    if (this.comparisonSignature() !== this.comparisonAlignSignature) this.realignComparisons()
  }

  syncScriptReplayMode(): void {
    this.context.scripts?.syncScriptReplayMode()
  }

  /**
   * During a pan, queues the bars after the last one on screen and returns the rest. A series that does not continue
   * the one on screen is returned whole.
   */
  private withoutNewDuringPan(bars: readonly Candle[]): readonly Candle[] {
    const lastTime = this.context.viewport.getAllCandles().time.at(-1)
    const continues = this.context.isDragging && bars.findLast(({ time }) => time === lastTime)
    return continues ? this.live.queueNewDuringPan(bars) : bars
  }

  /** Whether the list is the replay's series and one bar more. Like a replay, it judges by the two ends. */
  private isReplayStep(candles: readonly Candle[]): boolean {
    const { isReplay, viewport } = this.context
    const shown = viewport.getAllCandles()
    const last = shown.length - 1
    if (!isReplay || this.heldBack.current || viewport.getClipIndex() < 0 || candles.length !== last + 2) return false
    return [0, last].every((index) => COLUMN_NAMES.every((name) => candles[index]?.[name] === shown[name][index]))
  }

  /** Whether every bar on screen stays at its index with its prices. Another price adjustment moves one of the ends. */
  private continuesShownBars(bars: readonly Candle[]): boolean {
    const shown = this.context.viewport.getAllCandles()
    const lastClosed = shown.length - 2
    if (lastClosed < 0 || bars.length < shown.length) return false
    return [0, lastClosed].every(
      (index) => bars[index]!.time === shown.time[index] && bars[index]!.close === shown.close[index],
    )
  }

  /** Appends the next replay bar, at a cost that does not depend on the number of earlier bars. */
  private takeReplayStep(bar: Candle): void {
    this.live.apply([bar])
    this.context.redraw()
  }

  private applyCandlesToViewport(
    bars: readonly Candle[],
    keepPosition: boolean,
    { forceImmediate }: { forceImmediate: boolean },
  ): void {
    const { context } = this
    const keepsFindings = keepPosition && !context.isReplay && this.continuesShownBars(bars)
    context._noMoreHistory = context._loadMoreRequested = this.isHistoryRecalcDeferred = false
    this.rebuildSeries(() => context.viewport.setCandles(bars, keepPosition, context.isReplay && keepPosition))
    if (!keepPosition) context.renderers.candlestickRenderer.resetTailMotion()
    this.live.followLatestQuote()

    // A refresh keeps what the analyses have found until they have looked again, which can take seconds.
    if (!keepsFindings) context.analyses?.dropResults()
    context.scripts?.syncScriptLayersAfterCandlesReplaced()
    context.indicatorManager?.syncToBars()
    context.analyses?.requestAdvancedRecalc(false, forceImmediate)
    context.redraw()
  }

  /**
   * Runs a change that moves bars to other indices, and then restores marks, previous closes, limit flags and
   * comparisons.
   */
  private rebuildSeries<Result>(change: () => Result): Result {
    const { viewport } = this.context
    const { time: oldTimes } = viewport.getAllCandles()
    // Comparison closes that are aligned to the old indices must not affect the new price range.
    if (this.hasComparisonSeries()) viewport.withholdComparePriceSources()
    const result = change()
    moveMarks(this.context, oldTimes, viewport.getAllCandles().time)
    fillPrevCloseInBatch(viewport.getAllCandles())
    applyLimitFlags(viewport.getAllCandles(), this.limitRule)
    if (this.hasComparisonSeries()) this.realignComparisons()
    return result
  }

  private adoptMarketContext(): void {
    const { viewport, currentSymbolCode: code, currentSymbolName, currentMarket, currentTimeframe } = this.context
    viewport.setMarketContext(currentMarket, currentTimeframe, code, instrumentOf(this.context))
    this.limitRule = limitRuleFor(
      code,
      currentSymbolName,
      currentMarket,
      currentTimeframe,
      this.context.currentAssetType,
    )
    applyLimitFlags(viewport.getAllCandles(), this.limitRule)
    viewport.getAllCandles().markRewritten()
    this.syncComparisonAlignment()
  }

  /**
   * Drops what belongs to the bars on screen, because those of another instrument or timeframe are about to replace
   * them.
   */
  private forgetSeriesState(): void {
    const { renderers, analyses } = this.context
    this.live.dropQueue()
    clearMarks(this.context)
    renderers.candlestickRenderer.resetTailMotion()
    analyses?.cancelAllPending()
    analyses?.dropResults()
  }

  private realignComparisons(): void {
    const { context } = this
    const { time } = context.viewport.getAllCandles()
    const series = alignComparisons(this.comparisonInputs, time, instrumentOf(context), context.currentTimeframe)
    this.comparisonAlignSignature = this.comparisonSignature()
    context.comparisonSeries = series
    context.viewport.setComparePriceSources(
      series.filter(({ hidden }) => !hidden).map(({ aligned }) => ({ values: aligned, rebase: true })),
    )
  }

  private comparisonSignature(): string {
    if (!this.hasComparisonSeries()) return ''
    const { viewport, currentTimeframe, currentMarket, currentSymbolCode } = this.context
    const { time } = viewport.getAllCandles()
    return [currentTimeframe, currentMarket, currentSymbolCode, time.length, time[0], time.at(-1)].join('|')
  }

  private retryPendingCandles(): void {
    if (!this.containerHasSize()) return
    this.matchContainerSize()
    this.applyPendingCandles()
  }

  private containerHasSize(): boolean {
    const { clientWidth, clientHeight } = this.context.container
    return clientWidth > 0 && clientHeight > 0
  }

  private matchContainerSize(): void {
    const { container, viewport } = this.context
    const { width, height } = viewport.getConfig()
    if (width !== container.clientWidth || height !== container.clientHeight) this.context.resize()
  }
}
