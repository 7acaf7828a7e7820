/*
 * Chooses where the vertical grid lines stand. In automatic mode an intraday chart with time
 * labels puts a line at each label. Otherwise the lines skip evenly over the derived marks, or
 * over the visible bars when there are no marks, by a step from the settings or a sixth of the
 * count.
 */
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { CHART_SETTINGS_DEFAULTS } from '#packages/core/chart/ChartSettings.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { barTimeReaderOf } from './time/BarTimeReader.ts'
import type { TimeAxisMark, TimeTick } from './time/TimeTick.ts'

const MAX_INTERVAL_BARS = 10_000
/** The number of grid columns when there are no time labels to align with. */
const AUTO_COLUMNS = 6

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
  // With 120 visible bars the automatic step is 20. Below six it stays at 1, since a step of 0
  // would never end the loop.
  const step = isFixed
    ? normalizeGridIntervalCandles(context.gridIntervalCandles)
    : Math.max(1, Math.floor((marks?.length ?? end - start + 1) / AUTO_COLUMNS))
  if (marks) return marks.filter((_, position) => position % step === 0).map(({ x }) => x)
  const lines: number[] = []
  // A fixed grid begins at the first multiple of the step, so its lines keep to the same bars in a
  // pan: a start of 45 and a step of 20 give 60, 80 and so on.
  for (let index = isFixed ? Math.ceil(start / step) * step : start; index <= end; index += step) {
    lines.push(viewport.indexToX(index))
  }
  return lines
}
