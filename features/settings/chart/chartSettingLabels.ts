/*
 * Maps chart setting fields, and the modes that some of them take, to message keys. Different
 * fields may share one text: both ATR periods use `settings.chart.atrPeriod`, and
 * `volumeMaEnabled` and `volumeMaPeriod` share `chartUi.volumeSettings.ma`. The field table is
 * checked against `ChartSettings`, so a misspelt field fails to compile, while a setting without a
 * label is allowed. The mode table is keyed by plain strings, so the compiler does not notice a
 * mode that is missing there.
 */
import type { ChartSettings } from '#packages/core/chart/ChartSettings.ts'

/** The message keys of the settings' names, for the settings' page and for whoever tells of a change. */
export const CHART_SETTING_LABELS = {
  renkoBrickSizeMode: 'settings.chart.sizeMode',
  renkoAtrPeriod: 'settings.chart.atrPeriod',
  renkoAtrMultiplier: 'settings.chart.atrMultiplier',
  renkoFixedBrickSize: 'settings.chart.brickSize',
  renkoPercentBrickSize: 'settings.chart.brickPercent',
  renkoOneStepBack: 'settings.chart.oneStepBack',
  renkoShowWicks: 'settings.chart.showWicks',
  rangeBarSizeMode: 'settings.chart.sizeMode',
  rangeAtrPeriod: 'settings.chart.atrPeriod',
  rangeBarSize: 'settings.chart.rangeSize',
  kagiReversalMode: 'settings.chart.reversalMode',
  kagiReversalPercent: 'settings.chart.reversalPercent',
  kagiReversalAbsolute: 'settings.chart.reversalAmount',
  lineBreakCount: 'settings.chart.lineBreakCount',
  baselinePriceMode: 'settings.chart.baselineMode',
  baselineCustomPrice: 'settings.chart.baselinePrice',
  pnfAutoBoxSize: 'settings.chart.autoBoxSize',
  pnfBoxSize: 'settings.chart.boxSize',
  pnfReversalBoxes: 'settings.chart.reversalBoxes',
  showCrosshair: 'settings.chart.crosshair',
  showCrosshairInfoPanel: 'settings.chart.hoverInfo',
  showVolume: 'settings.chart.volume',
  showLabels: 'settings.chart.priceLabel',
  showChartWatermark: 'settings.chart.watermark',
  showGapMarks: 'settings.chart.gapMarks',
  showHighLowMarks: 'settings.chart.highLowMarks',
  verticalScale: 'settings.chart.verticalScale',
  gridIntervalMode: 'settings.chart.gridInterval',
  gridIntervalCandles: 'settings.chart.gridIntervalBars',
  showGrid: 'configUi.toolbarMore.gridLines',
  invertScale: 'configUi.toolbarMore.invertAxis',
  showDragonMarks: 'configUi.toolbarMore.dragonMarks',
  dblClickTogglesIndicators: 'configUi.toolbarMore.dblClickIndicators',
  volumeMaEnabled: 'chartUi.volumeSettings.ma',
  volumeMaPeriod: 'chartUi.volumeSettings.ma',
} as const satisfies Partial<Record<keyof ChartSettings, string>>

/**
 * Derived from the table's keys, which stay exact. A new row there widens this type, and with it
 * the fields that the switches and choices in `settingRows.tsx` can accept.
 */
export type LabelledChartSetting = keyof typeof CHART_SETTING_LABELS

/** Those of the ways in which a size or a level is found. */
export const CHART_MODE_LABELS: Readonly<Record<string, string>> = {
  auto: 'settings.chart.modeAuto',
  atr: 'settings.chart.modeAtr',
  fixed: 'settings.chart.modeFixed',
  absolute: 'settings.chart.modeFixed',
  custom: 'settings.chart.modeFixed',
  percent: 'settings.chart.modePercent',
}
