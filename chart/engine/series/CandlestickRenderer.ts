/*
 * Turns the viewport's candles into a drawn price series, whatever the chart type. A frame narrows
 * the data to the bars on screen, lets the tail motion adjust the last one, and passes them with a
 * shared context to the type's draw rule. The Renko, range and line-break types have display bars
 * of their own, which live in the caches and can be prepared, searched and cleared from outside.
 * Theme, script colours and options are only stored here and take effect at the next draw.
 */
import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import type { LineBreakBar } from './builders/buildLineBreakBars.ts'
import type { RangeBar } from './builders/buildRangeBars.ts'
import type { RenkoBrick } from './builders/buildRenkoBricks.ts'
import type { DerivedDisplayBar, DisplayViewport, ElementSlot } from './derived/DerivedDisplayCache.ts'
import { TailMotion } from './motion/TailMotion.ts'
import type { MotionClock } from './motion/ValueTween.ts'
import { crispLineMetrics, snapCentre } from './primitives/crispLineMetrics.ts'
import { drawRuleOf } from './rules/drawRules.ts'
import { SeriesBuffers } from './rules/SeriesBuffers.ts'
import {
  candleStyleOf,
  type CandleRenderStyle,
  type ScriptBarcolors,
  type SeriesDrawContext,
} from './rules/SeriesDrawContext.ts'
import { SeriesCaches } from './SeriesCaches.ts'
import {
  changeSeriesOptions,
  defaultSeriesOptions,
  type BaselineOptions,
  type KagiOptions,
  type LineBreakOptions,
  type RangeOptions,
  type SeriesOptions,
  type RenkoOptions,
} from './seriesOptions.ts'
import { sampleBars } from './thinning.ts'
import { VisibleBars } from './VisibleBars.ts'

/**
 * Draws a chart's price series. Each frame it takes the visible bars, eases the live one, and hands them to the draw
 * rule of the chart type. The option setters return whether anything changed; the caller then redraws.
 */
export class CandlestickRenderer {
  private style: CandleRenderStyle
  private scriptBarcolors: ScriptBarcolors | null = null
  /**
   * The caches hold this same object, so it has to be changed in place. A new object would leave
   * them with the old settings.
   */
  private readonly options = defaultSeriesOptions()
  private readonly bars = new VisibleBars()
  private readonly buffers = new SeriesBuffers()
  private readonly caches: SeriesCaches
  private readonly tailMotion: TailMotion
  /**
   * The wrapper tells "not computed yet" from a computed result of null.
   */
  private thinning: { key: string; kept: Int32Array | null } | undefined

  constructor(
    private readonly ctx: Surface,
    private readonly viewport: DisplayViewport,
    theme: ThemeConfig,
    clock: MotionClock = performance,
  ) {
    this.style = candleStyleOf(theme)
    this.caches = new SeriesCaches(viewport, this.options)
    this.tailMotion = new TailMotion(clock)
  }

  /** Draws the series. If `fromX` is given, the bars to the left of it are skipped. */
  render(chartType: string = 'candle', fromX?: number): void {
    // This also advances the live bar's motion, so it belongs before the check for an empty range.
    const bars = this.getRealtimeSmoothedCandles(fromX)
    if (bars.length === 0) return
    this.buffers.clear()
    this.ctx.save()
    // A draw rule that throws must not leave its clip, alpha or transform on the canvas for
    // whatever is drawn next.
    try {
      drawRuleOf(chartType)(this.buildRenderContext(bars), bars)
    } finally {
      this.ctx.restore()
    }
  }

  /** Returns the visible bars as they look at this moment. The next call overwrites them. */
  getRealtimeSmoothedCandles(fromX?: number): VisibleBars {
    const { viewport, bars } = this
    const { candles, start, end } = viewport.getVisibleRange()
    // A range set from outside can hold more bars than fit at the smallest candle width.
    const { padding, width } = viewport.getConfig()
    // One bar more is taken on either side, so that candles cut by the plot's edge are still
    // drawn. If the plot spans indexes 100 to 900, bars 99 to 901 are shown, as far as the range
    // holds them.
    const first = Math.max(start, viewport.xToIndex(fromX ?? padding.left) - 1)
    const last = Math.min(end, viewport.xToIndex(width - padding.right) + 1)
    bars.show(candles, first, last)

    // Only the newest bar eases. When it is out of view the motion is dropped, so it does not
    // glide from an old position once it returns. The length check comes first because with no
    // candles `last` can equal `candles.length - 1` at -1.
    if (bars.length > 0 && last === candles.length - 1) this.tailMotion.smooth(bars, candles.time[last]!)
    else this.tailMotion.reset()
    return bars
  }

  /**
   * Returns the bars to keep when there are more of them than CSS pixels across the plot, or null
   * when all can be drawn. At a width of 800, 800 bars give null and 801 are sampled.
   */
  getDownsampleIndices(bars: VisibleBars): Int32Array | null {
    const width = this.viewport.getChartWidth()
    if (bars.length <= width) return null
    // Everything that may change the sample has to be in this key. The eased values of the live
    // bar are not, so the frames of a glide reuse one sample.
    const key = `${width}:${bars.first}:${bars.length}:${this.viewport.getAllCandles().generation}`
    if (this.thinning?.key !== key) this.thinning = { key, kept: sampleBars(bars, width) }
    return this.thinning.kept
  }

  /**
   * Collects what a draw rule needs for one frame. It is built anew each time, so a theme or
   * script colours set in between are picked up, and so is a changed canvas scale.
   */
  buildRenderContext(bars: VisibleBars): SeriesDrawContext {
    const { ctx, viewport, style, options, caches, buffers, scriptBarcolors } = this
    const dsSortedIndices = this.getDownsampleIndices(bars)
    return {
      ctx,
      metrics: crispLineMetrics(ctx),
      viewport,
      style,
      options,
      caches,
      dsSortedIndices,
      buffers,
      scriptBarcolors,
    }
  }

  /**
   * Only reports; the motion advances when the bars are read. A caller that stops drawing while
   * this is true leaves the bar short of its final values.
   */
  hasActiveRealtimeMotion(): boolean {
    return this.tailMotion.isActive()
  }

  /**
   * Whether the live bar is gliding, but would look as it did when it was last drawn. A tick moves it by a few pixels, so
   * that is so in most frames of a glide.
   */
  isTailStill(pixelRatio: number): boolean {
    // Prices are compared after snapping to device pixels, so two that land on the same pixel
    // count as no movement.
    return this.tailMotion.isStill((price) => snapCentre(this.viewport.priceToY(price), 0, pixelRatio))
  }

  /**
   * Needed when the instrument changes: the next tick then jumps into place and does not glide
   * from the other instrument's price.
   */
  resetTailMotion(): void {
    this.tailMotion.reset()
  }

  setTheme(theme: ThemeConfig): void {
    this.style = candleStyleOf(theme)
  }

  /** The record of a chart type is replaced when one of its options changes. */
  getOptions(): Readonly<SeriesOptions> {
    return this.options
  }

  getScriptBarcolors(): ScriptBarcolors | null {
    return this.scriptBarcolors
  }

  /**
   * The array is kept, not copied, and is indexed by the bar's position in the full data. Null
   * removes the colours. Unlike the option setters this reports no change.
   */
  setScriptBarcolors(colors: ScriptBarcolors | null): void {
    this.scriptBarcolors = colors
  }

  /**
   * The comparison is made on normalised values, so a period of 14.9 returns false when 14 is
   * already held.
   */
  setRenkoOptions(changes: Partial<RenkoOptions>): boolean {
    return changeSeriesOptions(this.options, 'renko', changes)
  }

  setRangeOptions(changes: Partial<RangeOptions>): boolean {
    return changeSeriesOptions(this.options, 'range', changes)
  }

  setKagiOptions(changes: Partial<KagiOptions>): boolean {
    return changeSeriesOptions(this.options, 'kagi', changes)
  }

  setLineBreakOptions(changes: Partial<LineBreakOptions>): boolean {
    return changeSeriesOptions(this.options, 'lineBreak', changes)
  }

  setBaselineOptions(changes: Partial<BaselineOptions>): boolean {
    return changeSeriesOptions(this.options, 'baseline', changes)
  }

  /**
   * A copy, so that a caller can edit it without bypassing the setter and its check for changes.
   */
  getRenkoOptions(): RenkoOptions {
    return { ...this.options.renko }
  }

  getLineBreakOptions(): LineBreakOptions {
    return { ...this.options.lineBreak }
  }

  /**
   * Goes through the caches' own method, which has the viewport and the options at hand. The
   * getters and finders below read the cache as it stands, so call this first when the data or
   * options may have changed.
   */
  prepareRenkoDisplay(): readonly DerivedDisplayBar<RenkoBrick>[] {
    return this.caches.renkoDisplay()
  }

  clearRenkoDisplay(): void {
    this.caches.renko.clear()
  }

  getRenkoDisplayBricks(): readonly DerivedDisplayBar<RenkoBrick>[] {
    return this.caches.renko.displayBars
  }

  /**
   * `x` is a horizontal position on the chart and not a bar index; getRenkoSlot is the lookup by
   * index.
   */
  findRenkoDisplayBrick(x: number): DerivedDisplayBar<RenkoBrick> | undefined {
    return this.caches.renko.find(x)
  }

  getRenkoSlot(sourceIndex: number): ElementSlot | undefined {
    return this.caches.renko.slotOf(sourceIndex)
  }

  /**
   * Range bars follow the same order as Renko bricks: prepare, then read or search, and clear when
   * done.
   */
  prepareRangeDisplay(): readonly DerivedDisplayBar<RangeBar>[] {
    return this.caches.rangeDisplay()
  }

  clearRangeDisplay(): void {
    this.caches.range.clear()
  }

  getRangeDisplayBars(): readonly DerivedDisplayBar<RangeBar>[] {
    return this.caches.range.displayBars
  }

  findRangeDisplayBar(x: number): DerivedDisplayBar<RangeBar> | undefined {
    return this.caches.range.find(x)
  }

  getRangeSlot(sourceIndex: number): ElementSlot | undefined {
    return this.caches.range.slotOf(sourceIndex)
  }

  prepareLineBreakDisplay(): readonly DerivedDisplayBar<LineBreakBar>[] {
    return this.caches.lineBreakDisplay()
  }

  clearLineBreakDisplay(): void {
    this.caches.lineBreak.clear()
  }

  /**
   * Returns the cache's own list, not a copy, hence the readonly type.
   */
  getLineBreakDisplayBars(): readonly DerivedDisplayBar<LineBreakBar>[] {
    return this.caches.lineBreak.displayBars
  }

  findLineBreakDisplayBar(x: number): DerivedDisplayBar<LineBreakBar> | undefined {
    return this.caches.lineBreak.find(x)
  }

  getLineBreakSlot(sourceIndex: number): ElementSlot | undefined {
    return this.caches.lineBreak.slotOf(sourceIndex)
  }
}
