import type { Surface } from '#chart/engine/frames/Surface.ts'
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { CHART_SETTINGS_DEFAULTS } from '#packages/core/chart/ChartSettings.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { colorWithAlpha } from '#packages/core/theme/colorText.ts'
import { barTimeReaderOf } from './time/BarTimeReader.ts'
import type { TimeAxisMark, TimeTick } from './time/TimeTick.ts'

const MAX_INTERVAL_BARS = 10_000
/** Where no time labels say where the lines belong. */
const AUTO_COLUMNS = 6
const DARK_DASH = [2, 6] as const
const DASH_PERIOD_PX = DARK_DASH[0] + DARK_DASH[1]
/** Lines fade over this share of their length at both ends, down to this share of their alpha. */
const FADE = { length: 0.12, alpha: 0.15 }

export function normalizeGridIntervalCandles(value: unknown): number {
  return isFiniteNumber(value)
    ? clamp(Math.floor(value), 1, MAX_INTERVAL_BARS)
    : CHART_SETTINGS_DEFAULTS.gridIntervalCandles
}

/** Returns the x of each vertical line; some may lie outside the plot. */
export function verticalGridLines(
  context: PassContext,
  timeTicks: readonly TimeTick[],
  marks: readonly TimeAxisMark[] | null,
): number[] {
  const { viewport } = context
  const isFixed = context.gridIntervalMode === 'fixed'
  if (!isFixed && timeTicks.length > 0 && barTimeReaderOf(context).barMinutes !== null) {
    return timeTicks.map(({ x }) => x)
  }

  const { start, end } = viewport.getVisibleRange()
  const step = isFixed
    ? normalizeGridIntervalCandles(context.gridIntervalCandles)
    : Math.max(1, Math.floor((marks?.length ?? end - start + 1) / AUTO_COLUMNS))
  if (marks) return marks.filter((_, position) => position % step === 0).map(({ x }) => x)
  const lines: number[] = []
  for (let index = isFixed ? Math.ceil(start / step) * step : start; index <= end; index += step) {
    lines.push(viewport.indexToX(index))
  }
  return lines
}

export function renderGridLines({ ctx, viewport, theme }: PassContext, lines: { xs: number[]; ys: number[] }): void {
  const { x: left, y: top, width, height } = getPlotClipRect(viewport.getConfig())
  const right = left + width
  const bottom = top + height
  const color = theme.colors.grid
  const ys = lines.ys.filter((y) => y >= top && y <= bottom)
  const xs = lines.xs.filter((x) => x >= left && x <= right)

  ctx.save()
  const line = beginHairline(ctx, { dash: isLightTheme(theme) ? [] : DARK_DASH })
  strokeFaded(ctx, color, left, right, ctx.createLinearGradient(left, 0, right, 0), (from, to) => {
    for (const y of ys) line.horizontal(y, from, to)
  })
  strokeFaded(ctx, color, top, bottom, ctx.createLinearGradient(0, top, 0, bottom), (from, to) => {
    for (const x of xs) line.vertical(x, from, to)
  })
  ctx.restore()
}

/**
 * A gradient is dear to paint, so only the two faded ends get one, and the stretch between them is flat. The stretches
 * meet after whole dashes, which keeps the pattern unbroken.
 */
function strokeFaded(
  ctx: Surface,
  color: string,
  start: number,
  end: number,
  gradient: CanvasGradient,
  addLines: (from: number, to: number) => void,
): void {
  const edge = colorWithAlpha(color, FADE.alpha)
  gradient.addColorStop(0, edge)
  gradient.addColorStop(FADE.length, color)
  gradient.addColorStop(1 - FADE.length, color)
  gradient.addColorStop(1, edge)
  const dashCount = (end - start) / DASH_PERIOD_PX
  const flatStart = Math.min(end, start + Math.ceil(dashCount * FADE.length) * DASH_PERIOD_PX)
  const flatEnd = Math.max(flatStart, start + Math.floor(dashCount * (1 - FADE.length)) * DASH_PERIOD_PX)

  ctx.beginPath()
  addLines(start, flatStart)
  addLines(flatEnd, end)
  ctx.strokeStyle = gradient
  ctx.stroke()
  ctx.beginPath()
  addLines(flatStart, flatEnd)
  ctx.strokeStyle = color
  ctx.stroke()
}
