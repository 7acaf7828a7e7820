// Brings the parameter records of older versions, and those that the settings are editing, into their stored form.
import { normalizeIndicatorParams } from '#chart/indicators/engine/normalizeIndicatorParams.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, type IndicatorParamMeta } from '#packages/core/indicators/indicatorMeta.ts'

const NUMBERED_PERIOD = /^period\d+$/
const DEFAULT_PERIODS = [5, 10, 20, 60]

/** These types draw one line for each entry of their parameter `periods`. */
export function hasPeriodList(type: string): boolean {
  return type === 'MA' || type === 'EMA'
}

/** Returns a copy without the keys of older versions, and with every value within the catalogue's limits. */
export function finalizeIndicatorParams(type: string, params: IndicatorParams): IndicatorParams {
  const finished = structuredClone(params)
  if (type === 'MACD') delete finished['period']
  if (hasPeriodList(type) && Array.isArray(finished['periods'])) {
    finished['periods'] = distinctPeriods(finished['periods'])
    for (const key of Object.keys(finished)) if (NUMBERED_PERIOD.test(key)) delete finished[key]
  }
  return normalizeIndicatorParams(type, finished)
}

/** Older versions stored the periods of a moving average as `period1`, `period2` and so on, or as one number. */
export function migrateLegacyPeriods(
  type: string,
  params: IndicatorParams,
  paramsMetaList: readonly IndicatorParamMeta[] = getIndicatorMeta(type)?.paramsMeta ?? [],
): IndicatorParams {
  const takesList = paramsMetaList.some((meta) => meta.key === 'periods' && meta.type === 'multi-period')
  if (!takesList || Array.isArray(params['periods'])) return params
  const numbered = Object.entries(params).flatMap(([key, value]) => (NUMBERED_PERIOD.test(key) ? value : []))
  const candidates = [
    distinctPeriods(numbered).sort((a, b) => a - b),
    distinctPeriods([params['period'], params['periods']]).slice(0, 1),
    hasPeriodList(type) ? [...DEFAULT_PERIODS] : [],
  ]
  const periods = candidates.find((list) => list.length > 0)
  return periods ? { ...params, periods } : params
}

/** Keeps the positive numbers, rounded, each where it first occurs. */
export function distinctPeriods(values: readonly unknown[]): number[] {
  const positive = values.filter((value): value is number => Number.isFinite(value) && (value as number) > 0)
  return [...new Set(positive.map(Math.round))]
}
