import { normalizeIndicatorParams } from '#chart/indicators/engine/normalizeIndicatorParams.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

type GivenParams = Readonly<Record<string, unknown>>

/**
 * Whether the parameters that the agent names give the same indicator as those of an instance on the chart. What
 * either side leaves out counts as the default, and keys that the catalogue does not know are ignored.
 */
export function indicatorParamsMatch(type: string, requested: GivenParams = {}, instance: GivenParams = {}): boolean {
  const defaults = getIndicatorMeta(type)?.defaultParams
  if (!defaults) return false
  const keys = Object.keys(defaults)
  if (keys.some((key) => requested[key] !== undefined && !isParamValue(requested[key]))) return false

  const [a, b] = [requested, instance].map((given) => {
    const params = Object.fromEntries(keys.map((key) => [key, given[key] ?? defaults[key]]))
    return normalizeIndicatorParams(type, params as IndicatorParams)
  })
  return keys.every((key) => String(a![key]) === String(b![key]))
}

function isParamValue(value: unknown): boolean {
  return Array.isArray(value) ? value.every(isFiniteNumber) : isFiniteNumber(value)
}
