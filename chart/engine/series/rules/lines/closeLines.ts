/*
 * Draws the chart types that are built on a line through the closes: plain, dotted, stepped, or
 * with a fading fill. Prices become points through `projectPrices`, and the points are traced into
 * a path that is then stroked or filled. The projected columns are shared, so a path must be
 * traced before the next projection overwrites them. Fills go first so that the line stays visible
 * on top.
 */
import { mainPaneBottom } from '#chart/engine/frames/getPlotClipRect.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { fillFading, LINE_WIDTH_PX, projectPrices, strokeLine, traceLine, type Points } from './polyline.ts'

const AREA_ALPHA = { top: 0x40 / 0xff, bottom: 0x05 / 0xff }
const BAND_ALPHA = { top: 0x30 / 0xff, bottom: 0x10 / 0xff }
const DOT = { minSlotPx: 6, slotShare: 0.3, minRadiusPx: 2, maxRadiusPx: 4 }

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
  // A slot of 6 px gives 1.8, raised to 2; 10 px gives 3; 20 px gives 6, cut to 4.
  const radius = clamp(slot * DOT.slotShare, DOT.minRadiusPx, DOT.maxRadiusPx)
  ctx.beginPath()
  for (let i = 0; i < length; i++) {
    // Moves to where the arc begins, since otherwise a straight edge would join each dot to the
    // previous one and be filled too.
    ctx.moveTo(x[i]! + radius, y[i]!)
    ctx.arc(x[i]!, y[i]!, radius, 0, 2 * Math.PI)
  }
  ctx.fillStyle = style.lineColor
  ctx.fill()
}

export function drawStepLine(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, style } = context
  const { x, y, length } = projectPrices(context, bars, bars.close)
  // Level and upright lines that fall between pixels would each have another weight.
  const grid = Math.ceil(LINE_WIDTH_PX * metrics.scaleX)
  let level = metrics.lineY(y[0]!, grid)
  ctx.beginPath()
  ctx.moveTo(x[0]!, level)
  // The old level runs up to the bar's x before the new close is read, so the price jumps at the
  // bar itself. Closes of 10 and 12 run level at 10 to the second bar, then go straight to 12
  // there.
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
  // Tracing the closes again starts a new path, so the fill's other edges get no stroke.
  strokeCloses(context, points)
}

/** The close line in a band from the highs to the lows. */
export function drawHlcArea(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, viewport, style } = context
  const { padding, height } = viewport.getConfig()
  // The highs must be in the path before the lows are projected into the same columns.
  traceLine(ctx, projectPrices(context, bars, bars.high))
  const { x, y, length } = projectPrices(context, bars, bars.low)
  // Going back from right to left makes highs and lows one outline around the band.
  for (let i = length - 1; i >= 0; i--) ctx.lineTo(x[i]!, y[i]!)
  fillFading(ctx, style.lineColor, { y: padding.top, alpha: BAND_ALPHA.top }, { y: height, alpha: BAND_ALPHA.bottom })
  drawLine(context, bars)
}

function strokeCloses({ ctx, style }: SeriesDrawContext, points: Points): void {
  traceLine(ctx, points)
  strokeLine(ctx, style.lineColor)
}
