/*
 * Merges the values that the agent asks for into the parameters of an indicator. The check and the
 * merge are done by changeIndicatorParams, and a refusal from there becomes a ChartOpError whose
 * message names the indicator and the parameter in the user's language.
 */
import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { t } from '#app/i18n/i18n.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import { translateWording } from '#features/indicators/settings/texts/translateWording.ts'
import { changeIndicatorParams } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'

/** Returns the parameters with what the agent wants to change. The first bad value throws, and then nothing counts. */
export function applyAgentIndicatorParams(
  meta: Pick<IndicatorMeta, 'type' | 'paramsMeta' | 'defaultParams'>,
  current: Readonly<IndicatorParams>,
  overrides: Readonly<Record<string, unknown>>,
): IndicatorParams {
  const changed = changeIndicatorParams(meta, current, overrides)
  if (changed.ok) return changed.params
  const { reason, key } = changed
  const name = localizedIndicatorName(meta.type)
  // A name that the indicator doesn't know has no label to show, so the raw key is told. Every
  // other reason ends in the range message below.
  if (reason === 'unknownParam') {
    throw new ChartOpError('invalid_params', t('chartAgent.indicatorLogic.noParam', { name, key }))
  }
  // Without a label the key itself has to name the parameter.
  const label = meta.paramsMeta.find((each) => each.key === key)?.label
  const param = label === undefined ? key : translateWording(label, t)
  throw new ChartOpError('invalid_params', t('chartAgent.indicatorLogic.paramOutOfRange', { name, param }))
}
