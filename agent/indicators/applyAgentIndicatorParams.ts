import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { t } from '#app/i18n/i18n.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorMeta, IndicatorParamMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

const MAX_PERIODS = 10

type ParamsMeta = Pick<IndicatorMeta, 'name' | 'paramsMeta' | 'defaultParams'>

/** Returns the parameters with what the agent wants to change. The first bad value throws, and then nothing counts. */
export function applyAgentIndicatorParams(
  { name, paramsMeta, defaultParams }: ParamsMeta,
  current: Readonly<IndicatorParams>,
  overrides: Readonly<Record<string, unknown>>,
): IndicatorParams {
  const changed = new Map(Object.entries(current))
  for (const [key, value] of Object.entries(overrides)) {
    const meta = paramsMeta.find((param) => param.key === key)
    const initial = Object.hasOwn(defaultParams, key) ? defaultParams[key] : undefined
    if (!meta && initial === undefined) {
      throw new ChartOpError('invalid_params', t('chartAgent.indicatorLogic.noParam', { name, key }))
    }
    const isList = meta ? meta.type === 'multi-period' : Array.isArray(initial)
    if (!(isList ? isPeriodList(value, meta) : isAcceptable(value, meta))) {
      const param = meta?.label ?? key
      throw new ChartOpError('invalid_params', t('chartAgent.indicatorLogic.paramOutOfRange', { name, param }))
    }
    changed.set(key, Array.isArray(value) ? [...(value as number[])] : (value as number))
  }
  return Object.fromEntries(changed)
}

function isPeriodList(value: unknown, meta: IndicatorParamMeta | undefined): value is number[] {
  return (
    Array.isArray(value) &&
    value.length >= 1 &&
    value.length <= MAX_PERIODS &&
    value.every((period) => isAcceptable(period, meta))
  )
}

function isAcceptable(value: unknown, meta: IndicatorParamMeta | undefined): value is number {
  const { min = -Infinity, max = Infinity, decimals } = meta ?? {}
  return isFiniteNumber(value) && value >= min && value <= max && (decimals !== undefined || Number.isInteger(value))
}
