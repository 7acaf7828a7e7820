/*
 * Shows the options that belong to the current chart type, and nothing for a type without any. A
 * table maps the type to a title and a function that builds its rows from the present settings. A
 * change of mode in a row goes to the store, comes back as new settings and so swaps the number
 * rows below it.
 */
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import type { ChartSettings, ChartType } from '#packages/core/chart/ChartSettings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ChoiceSetting, FlagSetting, NumberSetting } from './settingRows.tsx'

/**
 * These three labels are shared by several chart types; the stored mode is the key in a row's
 * options and not the label.
 */
const BY_ATR = 'settings.chart.modeAtr'
const FIXED = 'settings.chart.modeFixed'
const PERCENT = 'settings.chart.modePercent'

/** The chart types that have options. A number shows only in the mode that uses it. */
const OPTIONS: Partial<Record<ChartType, { titleKey: string; rows: (settings: ChartSettings) => ReactNode }>> = {
  renko: {
    titleKey: 'toolbar.chartTypes.renko',
    // In atr mode the period and the multiplier show, in fixed or percent mode a single brick
    // size. The two flags below them hold for all three modes.
    rows: ({ renkoBrickSizeMode: mode }) => (
      <>
        <ChoiceSetting field="renkoBrickSizeMode" options={{ atr: BY_ATR, fixed: FIXED, percent: PERCENT }} />
        {mode === 'atr' && <NumberSetting field="renkoAtrPeriod" />}
        {mode === 'atr' && <NumberSetting field="renkoAtrMultiplier" />}
        {mode === 'fixed' && <NumberSetting field="renkoFixedBrickSize" />}
        {mode === 'percent' && <NumberSetting field="renkoPercentBrickSize" />}
        <FlagSetting field="renkoOneStepBack" />
        <FlagSetting field="renkoShowWicks" />
      </>
    ),
  },
  range: {
    titleKey: 'toolbar.chartTypes.range',
    rows: ({ rangeBarSizeMode: mode }) => (
      <>
        <ChoiceSetting field="rangeBarSizeMode" options={{ atr: BY_ATR, fixed: FIXED }} />
        {mode === 'atr' && <NumberSetting field="rangeAtrPeriod" />}
        {mode === 'fixed' && <NumberSetting field="rangeBarSize" />}
      </>
    ),
  },
  kagi: {
    titleKey: 'toolbar.chartTypes.kagi',
    // The stored mode is absolute although its label is the shared one for fixed, so the
    // conditions must test for absolute.
    rows: ({ kagiReversalMode: mode }) => (
      <>
        <ChoiceSetting field="kagiReversalMode" options={{ percent: PERCENT, absolute: FIXED }} />
        {mode === 'percent' && <NumberSetting field="kagiReversalPercent" />}
        {mode === 'absolute' && <NumberSetting field="kagiReversalAbsolute" />}
      </>
    ),
  },
  line_break: {
    titleKey: 'toolbar.chartTypes.lineBreak',
    rows: () => <NumberSetting field="lineBreakCount" />,
  },
  baseline: {
    titleKey: 'toolbar.chartTypes.baseline',
    rows: ({ baselinePriceMode: mode }) => (
      <>
        <ChoiceSetting field="baselinePriceMode" options={{ auto: 'settings.chart.modeAuto', custom: FIXED }} />
        {mode === 'custom' && <NumberSetting field="baselineCustomPrice" />}
      </>
    ),
  },
  point_figure: {
    titleKey: 'toolbar.chartTypes.pointFigure',
    // The switch works the other way round from a mode: the box size shows while automatic sizing
    // is off. The reversal count shows in both cases.
    rows: ({ pnfAutoBoxSize }) => (
      <>
        <FlagSetting field="pnfAutoBoxSize" />
        {!pnfAutoBoxSize && <NumberSetting field="pnfBoxSize" />}
        <NumberSetting field="pnfReversalBoxes" />
      </>
    ),
  },
}

export function ChartTypeSettings() {
  const { t } = useI18n()
  const settings = useAppStore((state) => state.chartSettings)
  // The table is partial, so a type that has no entry gives undefined and the section is left out.
  const options = OPTIONS[settings.chartType]
  if (!options) return null
  // The key gives each chart type a section of its own, so no state inside it carries over when
  // the type changes. The rows function is called as a plain function and not as a component, so
  // it must not use hooks.
  return (
    <SettingsSection key={settings.chartType} title={t(options.titleKey)} settingKey="chart-type-options">
      {options.rows(settings)}
    </SettingsSection>
  )
}
