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
const DARK_DASH = [2, 6]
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
  const strokeFaded = (gradient: CanvasGradient) => {
    const edge = colorWithAlpha(theme.colors.grid, FADE.alpha)
    gradient.addColorStop(0, edge)
    gradient.addColorStop(FADE.length, theme.colors.grid)
    gradient.addColorStop(1 - FADE.length, theme.colors.grid)
    gradient.addColorStop(1, edge)
    ctx.strokeStyle = gradient
    ctx.stroke()
  }

  ctx.save()
  const line = beginHairline(ctx, { dash: isLightTheme(theme) ? [] : DARK_DASH })
  for (const y of lines.ys) if (y >= top && y <= bottom) line.horizontal(y, left, right)
  strokeFaded(ctx.createLinearGradient(left, 0, right, 0))
  ctx.beginPath()
  for (const x of lines.xs) if (x >= left && x <= right) line.vertical(x, top, bottom)
  strokeFaded(ctx.createLinearGradient(0, top, 0, bottom))
  ctx.restore()
}
