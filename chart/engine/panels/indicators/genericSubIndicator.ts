/*
 * Draws a panel from nothing but its indicator's series, as lines on one shared scale, and the
 * value box that goes with it. Both entry points map the result onto the panel's entries with
 * `resultOn` and then ask `scaleOf` for the range, so the box reads off the same scale as the
 * lines. The scale is worked out anew on each call from the visible entries, so it follows
 * scrolling and zooming. Where no visible value is finite there is no scale, and nothing is drawn.
 */
import { indicatorColors, paletteColor } from '#chart/engine/color/indicatorColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import { clipTo, type Rect } from '#chart/engine/frames/Surface.ts'
import { drawSubPanelYAxis, drawValueBox, valueToY, type PanelScale } from '#chart/engine/panels/drawSubPanelYAxis.ts'
import { panelBarsOf, resultOn, type PanelBars } from '#chart/engine/panels/panelBars.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { traceSeries } from '#chart/engine/series/primitives/traceBrokenLine.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { LINE_DASH_PATTERNS } from '#packages/core/indicators/lineDashPatterns.ts'

const RANGE_PADDING = 0.1
const HAIRLINE_WIDTH = 0.5
const ZERO_DASH = [2, 2]
const LEVEL_DASH = [4, 4]
/**
 * A level shows only while it lies inside the current range, and it does not widen that range.
 */
const REFERENCE_LEVELS: ReadonlyMap<string, readonly number[]> = new Map([['CR', [100, 200, 300]]])

/** Draws every series as a plain line on one scale, for types that have no drawing of their own. */
export function renderGenericSubIndicator(context: PassContext, entry: SubIndicatorEntry, plot: Rect): void {
  const { ctx, pixelRatio } = context
  const { config } = entry
  const bars = panelBarsOf(context)
  const result = resultOn(bars, entry.result)
  const colors = indicatorColors(entry.type, entry.colors ?? [], context.theme)
  const scale = scaleOf(context, bars, result, plot)
  if (!scale) return
  ctx.save()
  clipTo(ctx, [plot], pixelRatio)
  drawLevels(context, scale, plot, [0], ZERO_DASH)
  drawLevels(context, scale, plot, REFERENCE_LEVELS.get(result.type) ?? [], LEVEL_DASH)
  const style = config?.style
  Object.values(result.values).forEach((series, k) => {
    // `scaleOf` still counts a hidden line, so hiding one leaves the others where they are.
    if (style?.lineVisibility?.[k] === false) return
    ctx.strokeStyle = colors[k] || paletteColor(k)
    ctx.lineWidth = style?.lineWidths?.[k] ?? style?.lineWidth ?? 1
    // The dash is canvas state and carries over from one stroke to the next, so it is set for
    // solid lines too.
    ctx.setLineDash(LINE_DASH_PATTERNS[style?.lineStyles?.[k] ?? 'solid'])
    ctx.lineJoin = 'bevel'
    traceSeries(ctx, bars, series, (value) => valueToY(scale, value))
    ctx.stroke()
  })
  // Lifts the clip to the plot before the axis is drawn.
  ctx.restore()
  drawSubPanelYAxis(context, scale)
}

/** Draws the value at the pointer's height, on the axis. */
export function drawGenericValueBox(context: PassContext, result: IndicatorResult, plot: Rect, pointerY: number): void {
  const bars = panelBarsOf(context)
  const scale = scaleOf(context, bars, resultOn(bars, result), plot)
  if (scale) drawValueBox(context, scale, pointerY)
}

function scaleOf(
  { viewport }: PassContext,
  { start, end }: PanelBars,
  { values }: IndicatorResult,
  plot: Rect,
): PanelScale | undefined {
  let min = Infinity
  let max = -Infinity
  for (const series of Object.values(values)) {
    for (let i = start; i <= end; i++) {
      const value = series[i]!
      if (!Number.isFinite(value)) continue
      if (value < min) min = value
      if (value > max) max = value
    }
  }
  // Both bounds keep their starting infinities when no finite value was found.
  if (min > max) return undefined
  // Values from 20 to 70 give a padding of 5 and a scale from 15 to 75. A flat series has a span
  // of 0, which counts as 1, so the scale never has zero height.
  const padding = (max - min || 1) * RANGE_PADDING
  return {
    top: plot.y,
    height: plot.height,
    min: min - padding,
    max: max + padding,
    inverted: viewport.getInvertScale(),
  }
}

function drawLevels(
  { ctx, theme }: PassContext,
  scale: PanelScale,
  plot: Rect,
  levels: readonly number[],
  dash: number[],
): void {
  const line = beginHairline(ctx, { width: HAIRLINE_WIDTH, dash })
  for (const level of levels) {
    // A level exactly on the edge of the range is left out.
    if (level > scale.min && level < scale.max) line.horizontal(valueToY(scale, level), plot.x, plot.x + plot.width)
  }
  ctx.strokeStyle = theme.colors.grid
  ctx.stroke()
  ctx.globalAlpha = 1
}
