/*
 * Puts together the chart tab from colours, options of the current chart type, display switches,
 * axes and general settings. Most rows name a field of the chart settings and leave reading and
 * writing to the shared row components. The general section differs: its values lie outside the
 * chart settings, so it reads them and passes the setters itself.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { changePriceAdjustment } from '#chart/host/replay/useReplayChartBridge.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ChartColorSection } from './ChartColorSection.tsx'
import { ChartTypeSettings } from './ChartTypeSettings.tsx'
import { ChoiceSetting, FlagSetting, NumberSetting, SelectRow, SwitchRow } from './settingRows.tsx'

/**
 * The order here is the order on screen. The field doubles as the React key, so it may occur once.
 * A row without descriptionKey simply passes none.
 */
const DISPLAY_SWITCHES = [
  { field: 'showCrosshair', ariaKey: 'settings.chart.crosshairAria' },
  {
    field: 'showCrosshairInfoPanel',
    descriptionKey: 'settings.chart.hoverInfoDesc',
    ariaKey: 'settings.chart.hoverInfoAria',
  },
  { field: 'showVolume', ariaKey: 'settings.chart.volumeAria' },
  { field: 'showLabels', ariaKey: 'settings.chart.priceLabelAria' },
  { field: 'showChartWatermark', ariaKey: 'settings.chart.watermarkAria' },
  {
    field: 'showGapMarks',
    descriptionKey: 'settings.chart.gapMarksDesc',
    ariaKey: 'settings.chart.gapMarksAria',
  },
  {
    field: 'showHighLowMarks',
    descriptionKey: 'settings.chart.highLowMarksDesc',
    ariaKey: 'settings.chart.highLowMarksAria',
  },
] as const

/**
 * The keys are the values that klineAdjust takes and that a choice hands on; the texts are
 * translation keys for their labels.
 */
const ADJUSTMENTS = {
  qfq: 'settings.chart.adjustForward',
  hfq: 'settings.chart.adjustBackward',
  none: 'settings.chart.adjustNone',
}

export function ChartTab() {
  return (
    <>
      <ChartColorSection />
      <ChartTypeSettings />
      <ChartDisplaySettings />
      <AxesSettings />
      <WorkspaceSettings />
    </>
  )
}

function ChartDisplaySettings() {
  const { t } = useI18n()
  return (
    <SettingsSection title={t('settings.chart.display')} settingKey="chart-display" contentClassName="settings-matrix">
      {DISPLAY_SWITCHES.map((row) => (
        <FlagSetting key={row.field} {...row} />
      ))}
    </SettingsSection>
  )
}

function AxesSettings() {
  const { t } = useI18n()
  // The selector yields a boolean, so this section renders again when the mode turns to or from
  // fixed and not at other changes of the chart settings. In auto mode the number of candles has
  // no row.
  const isFixed = useAppStore((state) => state.chartSettings.gridIntervalMode === 'fixed')
  return (
    <SettingsSection title={t('settings.chart.axes')} settingKey="chart-axes">
      <NumberSetting field="verticalScale" descriptionKey="settings.chart.verticalScaleDesc" />
      <ChoiceSetting
        field="gridIntervalMode"
        options={{ auto: 'settings.chart.modeAuto', fixed: 'settings.chart.modeFixed' }}
      />
      {isFixed && <NumberSetting field="gridIntervalCandles" />}
    </SettingsSection>
  )
}

function WorkspaceSettings() {
  const { t } = useI18n()
  // Read from the preferences store, but changed through changePriceAdjustment and not by a setter
  // of that store. A new way to change it here should take the same path.
  const klineAdjust = useChartPreferencesStore((state) => state.klineAdjust)
  const isLinked = useAppStore((state) => state.chartSyncEnabled)
  const pinsSix = useAppStore((state) => state.extendedPinnedTimeframesEnabled)
  // The setters are read once per render without a subscription; the values beside them have their
  // own, which move the switches after a change.
  const { setChartSyncEnabled, setExtendedPinnedTimeframesEnabled } = useAppStore.getState()
  return (
    <SettingsSection
      title={t('settings.chart.general')}
      scope={t('settings.scope.allCharts')}
      settingKey="chart-general"
    >
      <SelectRow
        labelKey="settings.chart.adjust"
        descriptionKey="settings.chart.adjustDesc"
        options={ADJUSTMENTS}
        value={klineAdjust}
        onChange={(adjustment) => void changePriceAdjustment(adjustment)}
      />
      <SwitchRow
        labelKey="settings.chart.linked"
        descriptionKey="settings.chart.linkedDesc"
        isOn={isLinked}
        onChange={setChartSyncEnabled}
      />
      <SwitchRow
        labelKey="settings.chart.sixTimeframes"
        descriptionKey="settings.chart.sixTimeframesDesc"
        isOn={pinsSix}
        onChange={setExtendedPinnedTimeframesEnabled}
      />
    </SettingsSection>
  )
}
