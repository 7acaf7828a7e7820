import type { Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Its cloud reaches past the last bar. */
const PROJECTING_TYPE = 'ICHIMOKU'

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
export function mapSeries(result: IndicatorResult, change: (series: Column, name: string) => Column): IndicatorResult {
  const changed = Object.entries(result.values).map(([name, series]) => [name, change(series, name)] as const)
  const isSame = changed.every(([name, series]) => series === result.values[name])
  return isSame ? result : { type: result.type, values: Object.fromEntries(changed) }
}

function withoutInfinities(series: Column): Column {
  const isClean = !series.includes(Infinity) && !series.includes(-Infinity)
  return isClean ? series : series.map((value) => (Number.isFinite(value) ? value : NaN))
}
