import { z } from 'zod'
import { changeIndicatorParams, describeIndicatorParams } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { ToolRefusal } from './AgentTool.ts'
import { nameAmong, settingsIn } from './plainValues.ts'

export const indicatorParamsArg = z
  .record(z.string().max(40), z.union([z.number(), z.array(z.number())]))
  .describe('Those that differ from the usual ones, such as {"period": 50} for SMA or {"periods": [50]} for EMA.')

/** Returns parameters as the indicator takes them: one period in place of a list, or the other way round, can only mean that. */
export function indicatorParamsIn(
  meta: IndicatorMeta,
  given: Readonly<Record<string, unknown>>,
): Record<string, unknown> {
  const names = Object.keys(meta.defaultParams)
  const nameOf = (name: string) =>
    nameAmong(names, name) ?? names.find((known) => known === `${name}s` || name === `${known}s`) ?? name
  const named = Object.fromEntries(Object.entries(given).map(([name, value]) => [nameOf(name), value]))
  return settingsIn(named, (params) => changeIndicatorParams(meta, meta.defaultParams, params).ok)
}

/** Returns the usual parameters with the given ones, or refuses and names those that there are. */
export function indicatorParamsWith(
  meta: IndicatorMeta,
  given: Readonly<Record<string, unknown>> = {},
): IndicatorParams {
  const changed = changeIndicatorParams(meta, meta.defaultParams, indicatorParamsIn(meta, given))
  if (changed.ok) return changed.params
  throw new ToolRefusal('invalid_arguments', `The parameters of ${meta.type}: ${describeIndicatorParams(meta)}.`)
}
