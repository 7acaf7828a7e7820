import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

export const DEFAULT_VOLUME_MA_PERIOD = 20

export const CHART_TYPES = [
  'candle',
  'hollow',
  'volume_candle',
  'ohlc',
  'line',
  'markers',
  'step',
  'area',
  'hlc_area',
  'baseline',
  'column',
  'high_low',
  'heikinashi',
  'renko',
  'range',
  'line_break',
  'kagi',
  'point_figure',
] as const
export type ChartType = (typeof CHART_TYPES)[number]

export type ScaleType = 'linear' | 'log' | 'percent'

/** "fixed" draws a vertical line every `gridIntervalCandles` bars. */
export type GridIntervalMode = 'auto' | 'fixed'

/** The display settings that all charts of a workspace share. */
export interface ChartSettings {
  chartType: ChartType
  scaleType: ScaleType
  /** Vertical stretch, see `clampVerticalScale`. */
  verticalScale: number
  showGrid: boolean
  gridIntervalMode: GridIntervalMode
  gridIntervalCandles: number
  showCrosshair: boolean
  showCrosshairInfoPanel: boolean
  showVolume: boolean
  volumeMaEnabled: boolean
  volumeMaPeriod: number
  showLabels: boolean
  showChartWatermark: boolean
  invertScale: boolean
  showGapMarks: boolean
  showHighLowMarks: boolean
  dblClickTogglesIndicators: boolean
  /** Whether a new drawing shows on every timeframe, or on the one it was drawn on. */
  drawingDefaultTimeframeScope: 'all' | 'current'
  renkoBrickSizeMode: 'atr' | 'fixed' | 'percent'
  renkoFixedBrickSize: number
  renkoAtrPeriod: number
  renkoAtrMultiplier: number
  renkoPercentBrickSize: number
  renkoOneStepBack: boolean
  renkoShowWicks: boolean
  kagiReversalMode: 'percent' | 'absolute'
  kagiReversalPercent: number
  kagiReversalAbsolute: number
  lineBreakCount: number
  baselinePriceMode: 'auto' | 'custom'
  baselineCustomPrice: number
  rangeBarSizeMode: 'atr' | 'fixed'
  rangeBarSize: number
  rangeAtrPeriod: number
  pnfAutoBoxSize: boolean
  pnfBoxSize: number
  pnfReversalBoxes: number
}

export const CHART_SETTINGS_DEFAULTS: Readonly<ChartSettings> = {
  chartType: 'candle',
  scaleType: 'linear',
  verticalScale: 1,
  showGrid: true,
  gridIntervalMode: 'auto',
  gridIntervalCandles: 20,
  showCrosshair: true,
  showCrosshairInfoPanel: true,
  showVolume: false,
  volumeMaEnabled: true,
  volumeMaPeriod: DEFAULT_VOLUME_MA_PERIOD,
  showLabels: true,
  showChartWatermark: true,
  invertScale: false,
  showGapMarks: false,
  showHighLowMarks: true,
  dblClickTogglesIndicators: false,
  drawingDefaultTimeframeScope: 'all',
  renkoBrickSizeMode: 'atr',
  renkoFixedBrickSize: 1,
  renkoAtrPeriod: 14,
  renkoAtrMultiplier: 1,
  renkoPercentBrickSize: 1,
  renkoOneStepBack: false,
  renkoShowWicks: false,
  kagiReversalMode: 'percent',
  kagiReversalPercent: 1,
  kagiReversalAbsolute: 1,
  lineBreakCount: 3,
  baselinePriceMode: 'auto',
  baselineCustomPrice: 0,
  rangeBarSizeMode: 'atr',
  rangeBarSize: 1,
  rangeAtrPeriod: 14,
  pnfAutoBoxSize: true,
  pnfBoxSize: 1,
  pnfReversalBoxes: 3,
}

const VERTICAL_SCALE_BOUNDS = { min: 0.5, max: 2 }

export function clampVerticalScale(value: unknown): number {
  if (!isFiniteNumber(value)) return CHART_SETTINGS_DEFAULTS.verticalScale
  return clamp(value, VERTICAL_SCALE_BOUNDS.min, VERTICAL_SCALE_BOUNDS.max)
}
