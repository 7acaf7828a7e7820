import { mainPaneBottom } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { withinReach } from '#chart/engine/series/primitives/barGeometry.ts'
import type { BaselineOptions } from '#chart/engine/series/seriesOptions.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { fillFading, LINE_WIDTH_PX, projectPrices, strokeLine, traceLine, type Points } from './polyline.ts'
import type { SeriesDrawContext } from './SeriesDrawContext.ts'

const AREA_ALPHA = { top: 0x40 / 0xff, bottom: 0x05 / 0xff }
const BAND_ALPHA = { top: 0x30 / 0xff, bottom: 0x10 / 0xff }
const DOT = { minSlotPx: 6, slotShare: 0.3, minRadiusPx: 2, maxRadiusPx: 4 }

const LEVEL = { color: '#787b86', dashPx: 4, gapPx: 4 }
const BASELINE_WIDTH_PX = 2
const FILL_ALPHA = { far: 0x30 / 0xff, near: 0x05 / 0xff }

export function drawLine(context: SeriesDrawContext, bars: VisibleBars): void {
  strokeCloses(context, projectPrices(context, bars, bars.close))
}

export function drawMarkers(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, viewport, style } = context
  const points = projectPrices(context, bars, bars.close)
  strokeCloses(context, points)
  const slot = viewport.getCandleWidth()
  if (slot < DOT.minSlotPx) return

  const { x, y, length } = points
  const radius = clamp(slot * DOT.slotShare, DOT.minRadiusPx, DOT.maxRadiusPx)
  ctx.beginPath()
  for (let i = 0; i < length; i++) {
    ctx.moveTo(x[i]! + radius, y[i]!)
    ctx.arc(x[i]!, y[i]!, radius, 0, 2 * Math.PI)
  }
  ctx.fillStyle = style.lineColor
  ctx.fill()
}

export function drawStepLine(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, style } = context
  const { x, y, length } = projectPrices(context, bars, bars.close)
  // Horizontal and vertical lines are snapped, because between pixels each would have a different weight.
  const grid = Math.ceil(LINE_WIDTH_PX * metrics.scaleX)
  let level = metrics.lineY(y[0]!, grid)
  ctx.beginPath()
  ctx.moveTo(x[0]!, level)
  for (let i = 1; i < length; i++) {
    const corner = metrics.lineX(x[i]!, grid)
    ctx.lineTo(corner, level)
    level = metrics.lineY(y[i]!, grid)
    ctx.lineTo(corner, level)
  }
  strokeLine(ctx, style.lineColor)
}

export function drawArea(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, viewport, style } = context
  const config = viewport.getConfig()
  const bottom = mainPaneBottom(config)
  const points = projectPrices(context, bars, bars.close)
  traceLine(ctx, points, { toLevelY: bottom })
  fillFading(
    ctx,
    style.lineColor,
    { y: config.padding.top, alpha: AREA_ALPHA.top },
    { y: bottom, alpha: AREA_ALPHA.bottom },
  )
  strokeCloses(context, points)
}

/** Draws the close line in a band from the highs to the lows. */
export function drawHlcArea(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, viewport, style } = context
  const { padding, height } = viewport.getConfig()
  traceLine(ctx, projectPrices(context, bars, bars.high))
  const { x, y, length } = projectPrices(context, bars, bars.low)
  for (let i = length - 1; i >= 0; i--) ctx.lineTo(x[i]!, y[i]!)
  fillFading(ctx, style.lineColor, { y: padding.top, alpha: BAND_ALPHA.top }, { y: height, alpha: BAND_ALPHA.bottom })
  drawLine(context, bars)
}

/**
 * Draws the closes in the rising colour where they are higher than a baseline price, and in the falling one where
 * lower.
 */
export function drawBaseline(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, viewport, style, options } = context
  const price = baselinePriceOf(bars, options.baseline)
  if (bars.length < 2 || price === undefined) return
  const levelY = withinReach(viewport.priceToY(price))
  drawLevel(context, levelY)

  const config = viewport.getConfig()
  const points = projectPrices(context, bars, bars.close)
  const isInverted = viewport.getInvertScale()
  const sides = [
    { isAbove: true, farY: config.padding.top, color: isInverted ? style.bearishColor : style.bullishColor },
    { isAbove: false, farY: mainPaneBottom(config), color: isInverted ? style.bullishColor : style.bearishColor },
  ]
  for (const { isAbove, farY, color } of sides) {
    // A baseline outside the plot leaves no room on its far side.
    if (farY < levelY !== isAbove) continue
    traceSideArea(ctx, points, levelY, isAbove)
    fillFading(ctx, color, { y: farY, alpha: FILL_ALPHA.far }, { y: levelY, alpha: FILL_ALPHA.near })
  }
  for (const { isAbove, color } of sides) {
    traceSide(ctx, points, levelY, isAbove)
    strokeLine(ctx, color, BASELINE_WIDTH_PX)
  }
}

function strokeCloses({ ctx, style }: SeriesDrawContext, points: Points): void {
  traceLine(ctx, points)
  strokeLine(ctx, style.lineColor)
}

function baselinePriceOf({ close, length }: VisibleBars, { mode, price }: BaselineOptions): number | undefined {
  if (mode === 'custom') return price || undefined
  let lowest = Infinity
  let highest = -Infinity
  for (let k = 0; k < length; k++) {
    if (close[k]! < lowest) lowest = close[k]!
    if (close[k]! > highest) highest = close[k]!
  }
  return (lowest + highest) / 2
}

function drawLevel({ ctx, metrics, viewport }: SeriesDrawContext, levelY: number): void {
  const { cssWidth, deviceWidth } = metrics.lineWidth(1)
  const y = metrics.lineY(levelY, deviceWidth)
  ctx.beginPath()
  // Each dash is drawn on whole pixels, because the browser's own dashes end slightly differently on a worker's canvas.
  const right = Math.min(viewport.indexToX(viewport.getEndIndex()), viewport.getConfig().width)
  for (let x = Math.max(0, viewport.indexToX(viewport.getStartIndex())); x < right; x += LEVEL.dashPx + LEVEL.gapPx) {
    ctx.moveTo(metrics.edgeX(x), y)
    ctx.lineTo(metrics.edgeX(Math.min(x + LEVEL.dashPx, right)), y)
  }
  strokeLine(ctx, LEVEL.color, cssWidth)
}

/** Starts a new path of the line's pieces on one side of the level, cut where they cross it. */
function traceSide(ctx: Surface, points: Points, levelY: number, isAbove: boolean): void {
  const { x, y, length } = points
  ctx.beginPath()
  let wasInside = y[0]! <= levelY === isAbove
  for (let i = 0; i < length; i++) {
    const isInside = y[i]! <= levelY === isAbove
    if (isInside !== wasInside) {
      const crossX = crossingX(points, i, levelY)
      if (isInside) ctx.moveTo(crossX, levelY)
      else ctx.lineTo(crossX, levelY)
    }
    if (isInside) ctx.lineTo(x[i]!, y[i]!)
    wasInside = isInside
  }
}

/**
 * Starts a new path around the area between the level and the line's pieces on one side of it. A clip at the level
 * would be simpler, but a worker's canvas cuts its edge differently from the page's.
 */
function traceSideArea(ctx: Surface, points: Points, levelY: number, isAbove: boolean): void {
  const { x, y, length } = points
  ctx.beginPath()
  ctx.moveTo(x[0]!, levelY)
  for (let i = 0; i < length; i++) {
    const isInside = y[i]! <= levelY === isAbove
    if (i > 0 && isInside !== (y[i - 1]! <= levelY === isAbove)) ctx.lineTo(crossingX(points, i, levelY), levelY)
    if (isInside) ctx.lineTo(x[i]!, y[i]!)
  }
  ctx.lineTo(x[length - 1]!, levelY)
}

/** Returns where the segment that ends at point `i` crosses the level. */
function crossingX({ x, y }: Points, i: number, levelY: number): number {
  return x[i]! + ((levelY - y[i]!) / (y[i - 1]! - y[i]!)) * (x[i - 1]! - x[i]!)
}
