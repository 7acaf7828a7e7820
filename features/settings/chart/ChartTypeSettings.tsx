import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import type { ChartSettings, ChartType } from '#packages/core/chart/ChartSettings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ChoiceSetting, FlagSetting, NumberSetting } from './settingRows.tsx'

const BY_ATR = 'settings.chart.modeAtr'
const FIXED = 'settings.chart.modeFixed'
const PERCENT = 'settings.chart.modePercent'

/** The chart types that have options. A number shows only in the mode that uses it. */
const OPTIONS: Partial<Record<ChartType, { titleKey: string; rows: (settings: ChartSettings) => ReactNode }>> = {
  renko: {
    titleKey: 'toolbar.chartTypes.renko',
    rows: ({ renkoBrickSizeMode: mode }) => (
      <>
        <ChoiceSetting
          field="renkoBrickSizeMode"
          labelKey="settings.chart.sizeMode"
          options={{ atr: BY_ATR, fixed: FIXED, percent: PERCENT }}
        />
        {mode === 'atr' && <NumberSetting field="renkoAtrPeriod" labelKey="settings.chart.atrPeriod" />}
        {mode === 'atr' && <NumberSetting field="renkoAtrMultiplier" labelKey="settings.chart.atrMultiplier" />}
        {mode === 'fixed' && <NumberSetting field="renkoFixedBrickSize" labelKey="settings.chart.brickSize" />}
        {mode === 'percent' && <NumberSetting field="renkoPercentBrickSize" labelKey="settings.chart.brickPercent" />}
        <FlagSetting field="renkoOneStepBack" labelKey="settings.chart.oneStepBack" />
        <FlagSetting field="renkoShowWicks" labelKey="settings.chart.showWicks" />
      </>
    ),
  },
  range: {
    titleKey: 'toolbar.chartTypes.range',
    rows: ({ rangeBarSizeMode: mode }) => (
      <>
        <ChoiceSetting
          field="rangeBarSizeMode"
          labelKey="settings.chart.sizeMode"
          options={{ atr: BY_ATR, fixed: FIXED }}
        />
        {mode === 'atr' && <NumberSetting field="rangeAtrPeriod" labelKey="settings.chart.atrPeriod" />}
        {mode === 'fixed' && <NumberSetting field="rangeBarSize" labelKey="settings.chart.rangeSize" />}
      </>
    ),
  },
  kagi: {
    titleKey: 'toolbar.chartTypes.kagi',
    rows: ({ kagiReversalMode: mode }) => (
      <>
        <ChoiceSetting
          field="kagiReversalMode"
          labelKey="settings.chart.reversalMode"
          options={{ percent: PERCENT, absolute: FIXED }}
        />
        {mode === 'percent' && <NumberSetting field="kagiReversalPercent" labelKey="settings.chart.reversalPercent" />}
        {mode === 'absolute' && <NumberSetting field="kagiReversalAbsolute" labelKey="settings.chart.reversalAmount" />}
      </>
    ),
  },
  line_break: {
    titleKey: 'toolbar.chartTypes.lineBreak',
    rows: () => <NumberSetting field="lineBreakCount" labelKey="settings.chart.lineBreakCount" />,
  },
  baseline: {
    titleKey: 'toolbar.chartTypes.baseline',
    rows: ({ baselinePriceMode: mode }) => (
      <>
        <ChoiceSetting
          field="baselinePriceMode"
          labelKey="settings.chart.baselineMode"
          options={{ auto: 'settings.chart.modeAuto', custom: FIXED }}
        />
        {mode === 'custom' && <NumberSetting field="baselineCustomPrice" labelKey="settings.chart.baselinePrice" />}
      </>
    ),
  },
  point_figure: {
    titleKey: 'toolbar.chartTypes.pointFigure',
    rows: ({ pnfAutoBoxSize }) => (
      <>
        <FlagSetting field="pnfAutoBoxSize" labelKey="settings.chart.autoBoxSize" />
        {!pnfAutoBoxSize && <NumberSetting field="pnfBoxSize" labelKey="settings.chart.boxSize" />}
        <NumberSetting field="pnfReversalBoxes" labelKey="settings.chart.reversalBoxes" />
      </>
    ),
  },
}

export function ChartTypeSettings() {
  const { t } = useI18n()
  const settings = useAppStore((state) => state.chartSettings)
  const options = OPTIONS[settings.chartType]
  if (!options) return null
  return (
    <SettingsSection key={settings.chartType} title={t(options.titleKey)} settingKey="chart-type-options">
      {options.rows(settings)}
    </SettingsSection>
  )
}
