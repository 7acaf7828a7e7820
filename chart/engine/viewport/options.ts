import type { ViewportPadding } from './ReadonlyViewport.ts'

export const DEFAULT_PADDING: Readonly<ViewportPadding> = { top: 6, right: 64, bottom: 28, left: 4 }

/** The tuning of the window. Widths are in CSS px, and ratios are shares of the slots that fit in the plot. */
export const WINDOW_OPTIONS = {
  defaultCandleWidth: 8,
  minCandleWidth: 1,
  maxCandleWidth: 50,
  /** The gap as a share of the candle width. */
  spacingRatio: 0.25,
  minSpacing: 1,
  zoomStepFactor: 1.05,
  /** How far the bars can be pushed out of the plot: a quarter of it always holds bars. */
  rightMarginRatio: 0.75,
  leftMarginRatio: 0.75,
  /** The room right of the last bar in a fresh view. */
  rightOffsetRatio: 0.05,
  minRightOffsetBars: 3,
  /** A short history is widened to fill the plot, but no further than to this many slots. */
  minInitialSlots: 60,
} as const

export const PRICE_OPTIONS = {
  /** Room above and below the extremes, as a share of their distance. */
  paddingRatio: 0.08,
  /** The padding when all prices are equal, as a share of the price. */
  flatPaddingRatio: 0.01,
  /** A tall legend on a small chart must leave room for the bars. */
  maxTopInsetFraction: 0.4,
  /** A tracked range starts to narrow once it is this many times the automatic one. */
  trackingSlack: 1.3,
  trackingEase: 0.12,
  zoomGestureEase: 0.35,
  zoomFactorPerPx: 1.01,
  maxZoomPx: 24,
  minHalfSpan: 0.01,
  minLogHalfSpan: 0.0001,
  maxLogHalfSpan: 25,
  /** The bound of a dragged log range, as a natural logarithm. It keeps the range far from 0 and from infinity. */
  logPriceBound: 60,
} as const
