/*
 * Lists the chart types as radio items, ticks the one in the chart settings and writes a clicked
 * one back to them.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ChoiceItem } from '#workbench/controls/ChoiceItem.tsx'
import type { MenuProps } from '#workbench/places/rows.ts'
import { CHART_TYPE_OPTIONS } from '#workbench/toolbar/chartTypes.tsx'

export function ChartTypeMenu({ onClose }: MenuProps) {
  const { t } = useI18n()
  const current = useAppStore((state) => state.chartSettings.chartType)
  return CHART_TYPE_OPTIONS.map(({ type, labelKey, icon }) => (
    <ChoiceItem
      key={type}
      kind="radio"
      isChecked={type === current}
      icon={<Icon icon={icon} />}
      label={t(labelKey)}
      onClick={() => {
        onClose()
        // Only chartType is passed, as a partial change; the action is read from the store at
        // click time, without a subscription.
        useAppStore.getState().updateChartSettings({ chartType: type })
      }}
    />
  ))
}
