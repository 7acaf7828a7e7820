import { z } from 'zod'
import { indicatorCalled } from '#local-services/operations/agent/answerer/question/names/indicatorNames.ts'
import { changeIndicatorParams, describeIndicatorParams } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, INDICATOR_META_MAP, type IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { ToolRefusal } from './AgentTool.ts'
import { argumentAmong, nameAmong, settingsIn } from './plainValues.ts'

export const indicatorParamsArg = z
  .record(z.string().max(40), z.union([z.number(), z.array(z.number())]))
  .describe('Those that differ from the usual ones, such as {"period": 50} for SMA or {"periods": [50]} for EMA.')

/** "EMA50", "RSI (14)", "MACD 12, 26, 9" */
const NAME_WITH_PERIODS = /^(\D*[^\s\d(_-])[\s(_-]*(\d[\d.,\s]*)\)?$/

/** Returns what is meant by a name that is no type of the catalogue, such as "Bollinger Bands" or "EMA50". */
export function spokenIndicator(text: string): { type: string; params?: IndicatorParams } | undefined {
  const types = [...INDICATOR_META_MAP.keys()]
  const exact = nameAmong(types, text)
  if (exact) return { type: exact }
  const [, name = text, periods = ''] = NAME_WITH_PERIODS.exec(text.trim()) ?? []
  const type = nameAmong(types, name) ?? indicatorCalled(name)
  const meta = type ? getIndicatorMeta(type) : undefined
  if (!type || !meta) return undefined
  const numbers = (periods.match(/\d+(?:\.\d+)?/g) ?? []).map(Number)
  if (numbers.length === 0) return { type }
  const names = Object.keys(meta.defaultParams)
  if (names.length === 1) return { type, params: { [names[0]!]: numbers } }
  if (numbers.length > names.length) return undefined
  return { type, params: Object.fromEntries(numbers.map((number, index) => [names[index]!, number])) }
}

/** Returns parameters as the indicator takes them: one period in place of a list, or the other way round, can only mean that. */
export function indicatorParamsIn(
  meta: IndicatorMeta,
  given: Readonly<Record<string, unknown>>,
): Record<string, unknown> {
  const names = Object.keys(meta.defaultParams)
  const named = Object.fromEntries(
    Object.entries(given).map(([name, value]) => [argumentAmong(names, name) ?? name, value]),
  )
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
