import type { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import type { TimeParts } from '#chart/engine/time/TimeParts.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ScaleType } from '#packages/core/chart/ChartSettings.ts'

/**
 * The padding around the main plot, in CSS px. `right` holds the price axis, `bottom` the time axis and all sub-panels.
 */
export interface ViewportPadding {
  top: number
  right: number
  bottom: number
  left: number
}

/** The size of the chart canvas in CSS px. */
export interface ViewportConfig {
  width: number
  height: number
  padding: ViewportPadding
}

/** The window of slots, which may reach into the empty space on both sides of the bars, and the prices shown. */
export interface ViewportRange {
  readonly startIndex: number
  readonly endIndex: number
  readonly startTime: number
  readonly endTime: number
  readonly minPrice: number
  readonly maxPrice: number
}

/**
 * The visible bars, from `start` to `end` inclusive, within the data and the replay clip. It is empty when `end <
 * start`.
 */
export interface VisibleRange {
  readonly candles: ChartBars
  readonly start: number
  readonly end: number
}

/** A series that widens the automatic price range. */
export interface PriceSource {
  /** The values by bar index. NaN, null and holes count as empty. */
  readonly values: ArrayLike<number | null | undefined>
  /** When true, the values are scaled to start at the main series' price, as a comparison symbol is drawn. */
  readonly rebase?: boolean
}

export interface CandleCoords {
  x: number
  openY: number
  closeY: number
  highY: number
  lowY: number
}

/** The view of a chart as renderers and passes see it, on the page and in the render worker. Lengths are in CSS px. */
export interface ReadonlyViewport {
  getConfig(): ViewportConfig
  /** Returns the width of the main plot, without the price axis. */
  getChartWidth(): number
  getChartHeight(): number

  getAllCandles(): ChartBars
  /** Returns the visible bars as indices, for loops over the columns. */
  getVisibleRange(): VisibleRange
  /**
   * Returns the visible bars as records. They are rebuilt after each change of the view, so avoid this in per-frame
   * code.
   */
  getVisibleCandles(): readonly Candle[]
  getRange(): ViewportRange
  getStartIndex(): number
  getEndIndex(): number
  /** Returns the last bar that may show in replay, or -1. */
  getClipIndex(): number

  getCandleWidth(): number
  /** Returns the gap between two bodies. Adding the candle width gives the step from one bar to the next. */
  getCandleSpacing(): number
  getScaleType(): ScaleType
  getInvertScale(): boolean
  /** Returns false once the user has set the price range by hand. */
  getAutoScale(): boolean
  /** Returns the price that the percent scale calls 0 %. */
  getPercentBasePrice(): number | null

  priceToY(price: number): number
  yToPrice(y: number): number
  /** Returns the centre of the slot. */
  indexToX(index: number): number
  /** Returns the nearest slot, which need not hold a bar. */
  xToIndex(x: number): number
  getCandleCoords(candle: Candle, index: number): CandleCoords

  /** Returns the start of the slot's period, also outside the data. */
  indexToTime(index: number): number
  /** Returns the slot whose period holds the time; in a gap, the next one. */
  timeToIndex(time: number): number
  /** Returns the wall time in the market's zone, unless another is given. */
  getTimeParts(time: number, zone?: string): TimeParts
  getMarketTimezone(): string

  /** Returns a counter that increases whenever the window, the size or a transform changes. */
  getVersion(): number
  /** Returns a counter that increases whenever a bar changes. */
  getDataVersion(): number
}

/** Returns the last bar that the user may know of: a replay hides the later ones. −1 without bars. */
export function lastKnownIndex(viewport: ReadonlyViewport): number {
  return clippedEnd(viewport.getAllCandles().length - 1, viewport.getClipIndex())
}

export function getVisibleRange(candles: ChartBars, start: number, end: number, clipIndex: number): VisibleRange {
  return { candles, start: Math.max(0, start), end: Math.min(clippedEnd(end, clipIndex), candles.length - 1) }
}

export function clippedEnd(end: number, clipIndex: number): number {
  return clipIndex >= 0 ? Math.min(end, clipIndex) : end
}
