import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, type IndicatorParamMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'

type ParamValue = IndicatorParams[string]

/**
 * A copy in which every parameter that the catalogue declares lies within its limits and on its grid. Absent ones
 * stay absent, since the calculators know their own defaults; undeclared keys and unknown types pass unchanged.
 */
export function normalizeIndicatorParams(type: string, params: IndicatorParams): IndicatorParams {
  const normalized = { ...params }
  const entry = getIndicatorMeta(type)
  if (!entry) return normalized

  for (const meta of entry.paramsMeta) {
    const given = params[meta.key]
    if (given === undefined) continue
    const normalize = meta.type === 'multi-period' ? normalizePeriods : normalizeNumber
    normalized[meta.key] = normalize(given, entry.defaultParams[meta.key]!, meta)
  }
  return normalized
}

function normalizeNumber(given: ParamValue, fallback: ParamValue, meta: IndicatorParamMeta): number {
  return snapToGrid(Number(Number.isFinite(given) ? given : fallback), meta)
}

function normalizePeriods(given: ParamValue, fallback: ParamValue, meta: IndicatorParamMeta): ParamValue {
  const listed = Array.isArray(given) ? given : [typeof given === 'number' ? given : fallback].flat()
  const periods = listed.filter(Number.isFinite).map((period) => snapToGrid(period, meta))
  return periods.length > 0 ? [...new Set(periods)] : given
}

/** Returns the legal value that is nearest. */
export function snapToGrid(value: number, meta: IndicatorParamMeta): number {
  const { min, max, step } = meta
  const onGrid = min + roundHalfUp((clamp(value, min, max) - min) / step) * step
  const scale = 10 ** decimalsOf(meta)
  return clamp(roundHalfUp(onGrid * scale) / scale, min, max)
}

/** Rounds halves up despite floating-point error: 0.0225 / 0.001 gives 22.499…, which `Math.round` would round down. */
function roundHalfUp(value: number): number {
  return Math.floor(snapToWhole(value + 0.5))
}

export function decimalsOf({ decimals, step }: IndicatorParamMeta): number {
  return decimals ?? String(step).split('.')[1]?.length ?? 0
}
