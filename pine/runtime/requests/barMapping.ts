// Which requested bar each bar of the chart shows. With look-ahead off there is one rule: a requested bar counts from
// the first chart bar that closes no earlier than it does.
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { isPineNa } from '#pine/runtime/values/conversions.ts'
import type { PineValue } from '#pine/runtime/values/PineValue.ts'
import { periodReader, timeBeforeFirstBar, type TimedBars } from './barTimes.ts'

/** For each chart bar, the index of the requested bar that it shows, or -1. */
export type BarPicks = Int32Array

export function pickLastClosed(chart: TimedBars, { closeTimes }: TimedBars): BarPicks {
  return pickLastUpTo(closeTimes, chart.closeTimes)
}

/** Looks ahead: a bar is shown from its start, with the values that it has at its end. */
export function pickLastStarted(chart: TimedBars, { bars }: TimedBars): BarPicks {
  return pickLastUpTo(bars.time, chart.bars.time)
}

/** Looks ahead in bars of the chart's own instrument: each chart bar shows the longer one that it is a part of. */
export function pickContaining(chart: TimedBars, { bars, timeframe }: TimedBars): BarPicks {
  const periodOf = periodReader(chart, timeframe)
  return pickLastUpTo(
    bars.time,
    chart.bars.time.map((time) => periodOf(time).time),
  )
}

/** Lets the last chart bar show the requested bar that is still forming. */
export function showFormingBar(picks: BarPicks, chart: TimedBars, { bars }: TimedBars): BarPicks {
  const forming = lastIndexWhere(bars.length, (index) => bars.time[index]! < chart.closeTimes.at(-1)!)
  picks[picks.length - 1] = Math.max(picks.at(-1) ?? -1, forming)
  return picks
}

/** The finer bars that close within chart bar i are those from `starts[i]` to before `starts[i + 1]`. */
export function mapBarsByTime(chart: TimedBars, inner: TimedBars): Int32Array {
  return pickLastUpTo(inner.closeTimes, [timeBeforeFirstBar(chart), ...chart.closeTimes]).map((last) => last + 1)
}

export function pickInner(chart: TimedBars, inner: TimedBars, which: 'first' | 'last'): BarPicks {
  const starts = mapBarsByTime(chart, inner)
  return starts
    .subarray(1)
    .map((end, index) => (end === starts[index] ? -1 : which === 'first' ? starts[index]! : end - 1))
}

/** The last requested bar that had closed before the chart's first bar began, or -1. */
export function pickBeforeChart(chart: TimedBars, { closeTimes }: TimedBars): number {
  return pickLastUpTo(closeTimes, [timeBeforeFirstBar(chart)])[0]!
}

/**
 * With gaps, a value shows only on the bar where it arrives. Without, it stays, and with `bridgesNa` also over na. What
 * had arrived by `pickBefore` is older than the chart's first bar.
 */
export function mapValues(
  values: readonly PineValue[],
  picks: BarPicks,
  options: { hasGaps: boolean; bridgesNa: boolean; pickBefore: number },
): PineValue[] {
  const { hasGaps, bridgesNa, pickBefore } = options
  const older = hasGaps ? [] : values.slice(bridgesNa ? 0 : Math.max(0, pickBefore), pickBefore + 1)
  let shown = older.findLast((value) => !isPineNa(value)) ?? null
  return Array.from(picks, (pick, index) => {
    const isNew = pick > pickBefore && pick !== picks[index - 1]
    const value = isNew && !isPineNa(values[pick]) ? values[pick]! : null
    if (hasGaps || value !== null || (isNew && !bridgesNa)) shown = value
    return shown
  })
}

/** For each limit, the last index whose key is not above it. Both lists ascend. */
function pickLastUpTo(keys: ArrayLike<number>, limits: ArrayLike<number>): BarPicks {
  let index = -1
  return Int32Array.from(limits, (limit) => {
    while (keys[index + 1]! <= limit) index++
    return index
  })
}
