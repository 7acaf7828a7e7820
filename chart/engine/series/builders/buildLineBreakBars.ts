/*
 * Builds line break bars in one pass over the closes. A close within the state's bounds changes
 * nothing, while one beyond them adds a single line, however far it went. The step then takes new
 * bounds from the last `count` lines, so it depends on finding its earlier results in `lines`.
 */
import type { SlottedElement } from '#chart/engine/series/derived/DerivedDisplayCache.ts'
import { buildElements, type ElementBuilder } from '#chart/engine/series/derived/ElementSeries.ts'
import { normalizeSeriesOptions, type LineBreakOptions } from '#chart/engine/series/seriesOptions.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

export interface LineBreakBar extends SlottedElement {
  isUp: boolean
}

/** The extremes of the last lines, which a close has to break. */
interface LineBreakState {
  top: number
  bottom: number
}

export const LINE_BREAK_BUILDER: ElementBuilder<LineBreakOptions, LineBreakBar, LineBreakState, LineBreakBar> = {
  cap: Infinity,
  // These bounds are inside out, so the first finite close breaks them.
  start: () => ({ top: -Infinity, bottom: Infinity }),
  step: stepLineBreak,
  elementOf: (line) => line,
}

export function buildLineBreakBars(bars: BarColumns, options: Partial<LineBreakOptions> = {}): LineBreakBar[] {
  return buildElements(LINE_BREAK_BUILDER, bars, normalizeSeriesOptions('lineBreak', options))
}

function stepLineBreak(
  state: LineBreakState,
  bars: BarColumns,
  index: number,
  { count }: LineBreakOptions,
  lines: LineBreakBar[],
): void {
  const close = bars.close[index]!
  if (!Number.isFinite(bars.open[index]! + close) || (close <= state.top && close >= state.bottom)) return

  const previous = lines.at(-1)
  // After a line from 10 to 12, a close of 13 gives 12 to 13, and a close of 9 gives 10 to 9.
  const open = previous ? (close > state.top ? previous.high : previous.low) : bars.open[index]!
  const high = Math.max(open, close)
  const low = Math.min(open, close)
  lines.push({ isUp: close >= open, open, close, high, low, sourceIndex: index, time: bars.time[index]! })

  state.top = high
  state.bottom = low
  // Older lines drop out, so the bounds can tighten. With a count of 3, rising lines from 10 to 14
  // in steps of 1 leave the bottom at 11.
  for (let i = Math.max(0, lines.length - count); i < lines.length; i++) {
    state.top = Math.max(state.top, lines[i]!.high)
    state.bottom = Math.min(state.bottom, lines[i]!.low)
  }
}
