/*
 * Words a change of settings for the user. `settingOpText` gives the text of one op, which the
 * card shows as a line of its own, and the summary joins the same texts with the language's list
 * separator. A turn without ops yields an empty summary.
 */
import { chartTypeWord } from '#app/i18n/chartTypeWord.ts'
import { t } from '#app/i18n/i18n.ts'
import type { PriceColors, SettingOp } from '#packages/core/agent/actions/memberActions.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { CHART_TYPES } from '#packages/core/chart/ChartSettings.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'

export function settingsChangeSummary({ action }: ActionTurn): string {
  return (action?.settingsChange?.ops ?? []).map(settingOpText).join(t('chartAgent.common.listSeparator'))
}

export function settingOpText(op: SettingOp): string {
  if (op.setting === 'theme') {
    return t('chartAgent.memberManage.settings.theme', { theme: t(`theme.names.${op.theme}`) })
  }
  if (op.setting === 'price_colors') {
    return t('chartAgent.memberManage.settings.priceColors', { colors: colorsText(op.priceColors) })
  }
  // Guards the translation key: a chart type that isn't known leaves the type blank instead of
  // asking for a key built from it.
  const type = isOneOf(op.chartType, CHART_TYPES) ? t(`toolbar.chartTypes.${chartTypeWord(op.chartType)}`) : ''
  return t('chartAgent.memberManage.settings.chartType', { type })
}

function colorsText({ up, down, preset }: PriceColors): string {
  // Without a preset the two colours themselves are named.
  if (!preset) return t('chartAgent.memberManage.settings.priceCustom', { up, down })
  return t(`chartAgent.memberManage.settings.${preset === 'red_up' ? 'priceRedUp' : 'priceGreenUp'}`)
}
