import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The only indicator whose series reach past the last bar. */
const PROJECTING_TYPE = 'ICHIMOKU'

/** Ichimoku's series of one entry, which belongs to no bar. */
const UNPLACED_SERIES = 'displacement'

/** The chart's bars from a result's first one on, as they were when it arrived. Views, not copies. */
export type Origin = Pick<BarColumns, 'time' | 'open'>

interface Placement {
  origin: Origin
  /** What `placed` depends on. */
  key?: string
  placed?: IndicatorResult
}

/**
 * Aligns indicator results with the chart's bars. A result is computed asynchronously, so the chart may have loaded
 * more history or switched instrument since. The placer remembers which bars each result came from, and shifts or
 * empties it to match, until a newer result arrives.
 */
export class ResultPlacer {
  private readonly placements = new WeakMap<IndicatorResult, Placement>()

  /** `bars` is the chart's one object, which changes in place. */
  constructor(private readonly bars: BarColumns) {}

  /**
   * The result by the chart's present indexes, and the same object for as long as these stay. It has no series when
   * its bars are not the chart's. Without a `firstBarTime`, it starts at the bar that was the first when it arrived.
   */
  place(result: IndicatorResult, firstBarTime = this.bars.time[0]): IndicatorResult {
    const placement = this.placements.get(result) ?? this.admit(result, firstBarTime)
    const offset = placement ? findOffset(placement.origin, this.bars) : null
    if (!placement || offset === null) return { type: result.type, values: {} }

    const longest = Math.max(0, ...Object.values(result.values).map(({ length }) => length))
    const key = `${offset}|${Math.min(this.bars.length, offset + longest)}`
    if (placement.placed && placement.key === key) return placement.placed
    const shifted = mapSeries(result, (series, name) => (name === UNPLACED_SERIES ? series : shift(series, offset)))
    placement.key = key
    placement.placed = sanitizeIndicatorResult(shifted, this.bars.length)
    return placement.placed
  }

  private admit(result: IndicatorResult, firstBarTime: number | undefined): Placement | undefined {
    const { time, open } = this.bars
    const first = indexOfTime(time, firstBarTime)
    if (first < 0) return undefined
    const placement = { origin: { time: time.subarray(first), open: open.subarray(first) } }
    this.placements.set(result, placement)
    return placement
  }
}

/**
 * Returns the index of the origin's first bar among `bars`, negative when `bars` start later. Times alone do not
 * identify a series: the earliest shared bar must also have the same open, which rules out another instrument, and the
 * next bar must match too, which rules out another timeframe.
 */
export function findOffset(origin: Origin, bars: Origin): number | null {
  const sharedTime = Math.max(origin.time[0]!, bars.time[0] ?? NaN)
  const inOrigin = indexOfTime(origin.time, sharedTime)
  const inBars = indexOfTime(bars.time, sharedTime)
  if (inOrigin < 0 || origin.open[inOrigin] !== bars.open[inBars]) return null
  const nextTimes = [origin.time[inOrigin + 1], bars.time[inBars + 1]]
  return nextTimes.includes(undefined) || nextTimes[0] === nextTimes[1] ? inBars - inOrigin : null
}

function indexOfTime(times: Column, time = NaN): number {
  const index = lastAtOrBefore(times, time)
  return times[index] === time ? index : -1
}

export function shift(series: Column, offset: number): Column {
  if (offset === 0 || series.length === 0) return series
  if (offset < 0) return series.subarray(-offset)
  const shifted = emptyColumn(offset + series.length)
  shifted.set(series, offset)
  return shifted
}

/**
 * Cuts the series to the bars and empties their infinities. What needs neither stays the same object: the viewport
 * and the render worker's bridge compare by identity.
 */
export function sanitizeIndicatorResult(result: IndicatorResult, barCount: number): IndicatorResult {
  const maxLength = result.type === PROJECTING_TYPE ? Infinity : barCount
  return mapSeries(result, (series) =>
    withoutInfinities(series.length > maxLength ? series.subarray(0, maxLength) : series),
  )
}

/** The result itself when `change` gives every series back. */
function mapSeries(result: IndicatorResult, change: (series: Column, name: string) => Column): IndicatorResult {
  const changed = Object.entries(result.values).map(([name, series]) => [name, change(series, name)] as const)
  const isSame = changed.every(([name, series]) => series === result.values[name])
  return isSame ? result : { type: result.type, values: Object.fromEntries(changed) }
}

function withoutInfinities(series: Column): Column {
  const isClean = !series.includes(Infinity) && !series.includes(-Infinity)
  return isClean ? series : series.map((value) => (Number.isFinite(value) ? value : NaN))
}
