/*
 * Picks the series of an indicator result that the legend names: a fixed choice for some types,
 * else every key in the result's own order.
 */
import { marketBreadthKey } from '#chart/engine/panels/indicators/marketBreadthKey.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Types whose other series only steer their drawing. */
const SHOWN_KEYS: ReadonlyMap<string, readonly string[]> = new Map([
  ['NORMDIST', ['zscore']],
  ['NINE_TURN', ['up', 'down']],
  ['WEIS_WAVE', ['volume']],
  ['EFFORT_RESULT', ['relVol']],
])

export function getLegendSeriesKeys(
  type: string,
  values: IndicatorResult['values'],
  params?: IndicatorParams,
): string[] {
  const shown = type === 'MKTBREADTH' ? [marketBreadthKey(params)] : SHOWN_KEYS.get(type)
  // A listed key without a series is dropped, so the result may be empty.
  return shown ? shown.filter((key) => values[key]) : Object.keys(values)
}
