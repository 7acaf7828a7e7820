import { z } from 'zod'
import { changeIndicatorParams, describeIndicatorParams } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { ToolRefusal } from './AgentTool.ts'

export const indicatorParamsArg = z
  .record(z.string().max(40), z.union([z.number(), z.array(z.number())]))
  .describe('Those that differ from the usual ones, such as {"period": 50} for SMA or {"periods": [50]} for EMA.')

/** Returns the usual parameters with the given ones, or refuses and names those that there are. */
export function indicatorParamsWith(
  meta: IndicatorMeta,
  given: Readonly<Record<string, unknown>> = {},
): IndicatorParams {
  const changed = changeIndicatorParams(meta, meta.defaultParams, given)
  if (changed.ok) return changed.params
  throw new ToolRefusal('invalid_arguments', `The parameters of ${meta.type}: ${describeIndicatorParams(meta)}.`)
}
