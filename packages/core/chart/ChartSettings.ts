/*
 * Describes the display settings of a chart and turns unknown input into a complete settings
 * record. `RULES` pairs each field with a function that accepts, adjusts or refuses a raw value,
 * and the choice and number rules read their limits from `CHART_CHOICES` and
 * `CHART_NUMBER_LIMITS`. `normalizeChartSettings` runs these rules and lays the accepted values
 * over `CHART_SETTINGS_DEFAULTS`. A new field therefore needs a type, a default and a rule, plus a
 * row in one of the two tables when its rule is made by `within` or `choice`.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'

export const DEFAULT_VOLUME_MA_PERIOD = 20

/**
 * `ChartType` and the accepted values of `chartType` both come from this list, so a name added
 * here is at once a valid type and a valid stored value.
 */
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
  /** The vertical stretch, within the limits of `clampVerticalScale`. */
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
  /** Marks the days on which a stock was on the dragon-tiger list. */
  showDragonMarks: boolean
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

/**
 * These values are not passed through `RULES`, so each default must itself be within the limits of
 * its field.
 */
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
  showDragonMarks: true,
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

/**
 * Never returns undefined, so as a rule it brings its own fallback. 3 becomes 2, 0.2 becomes 0.5,
 * and a value that is no finite number becomes 1.
 */
export function clampVerticalScale(value: unknown): number {
  if (!isFiniteNumber(value)) return CHART_SETTINGS_DEFAULTS.verticalScale
  return clamp(value, VERTICAL_SCALE_BOUNDS.min, VERTICAL_SCALE_BOUNDS.max)
}

export const VOLUME_MA_PERIOD_BOUNDS = { min: 2, max: 250 }

/**
 * Replaces a bad period instead of moving it to the nearest limit: 300 gives 20, not 250, and 20.5
 * also gives 20.
 */
export function normalizeVolumeMaPeriod(value: unknown): number {
  const { min, max } = VOLUME_MA_PERIOD_BOUNDS
  const isValid = isFiniteNumber(value) && Number.isInteger(value) && value >= min && value <= max
  // The compiler knows that `value` is a number here through the constant `isValid`. That holds
  // only while the parameter is never reassigned.
  return isValid ? value : CHART_SETTINGS_DEFAULTS.volumeMaPeriod
}

export interface NumberLimits {
  min: number
  /**
   * Leaving this out does more than lift the upper limit: `within` then refuses a number that is
   * too low, where it would otherwise clamp it.
   */
  max?: number
  isWhole?: true
}

/**
 * `satisfies` keeps the exact keys, so `within` takes only fields that have a row here.
 * `verticalScale` shares its bounds object with `clampVerticalScale`, which keeps the two equal.
 * `Number.MIN_VALUE` is the smallest positive number, so a fixed brick size of zero is refused
 * while every positive finite size passes.
 */
export const CHART_NUMBER_LIMITS = {
  verticalScale: VERTICAL_SCALE_BOUNDS,
  gridIntervalCandles: { min: 1, isWhole: true },
  renkoFixedBrickSize: { min: Number.MIN_VALUE },
  renkoAtrPeriod: { min: 1, isWhole: true },
  renkoAtrMultiplier: { min: 0.1 },
  renkoPercentBrickSize: { min: 0.001 },
  kagiReversalPercent: { min: 0.001 },
  kagiReversalAbsolute: { min: 0.000001 },
  lineBreakCount: { min: 1, max: 100, isWhole: true },
  baselineCustomPrice: { min: 0 },
  rangeBarSize: { min: 0.000001 },
  rangeAtrPeriod: { min: 1, max: 1000, isWhole: true },
  pnfBoxSize: { min: 0.000001 },
  pnfReversalBoxes: { min: 1, max: 20, isWhole: true },
} satisfies Partial<Record<keyof ChartSettings, NumberLimits>>

/**
 * The type check proves that each listed value belongs to its field, but not that the list is
 * complete. A member added to `ScaleType` alone would compile, and normalizing would then replace
 * it with the default.
 */
export const CHART_CHOICES = {
  chartType: CHART_TYPES,
  scaleType: ['linear', 'log', 'percent'],
  gridIntervalMode: ['auto', 'fixed'],
  drawingDefaultTimeframeScope: ['all', 'current'],
  renkoBrickSizeMode: ['atr', 'fixed', 'percent'],
  kagiReversalMode: ['percent', 'absolute'],
  baselinePriceMode: ['auto', 'custom'],
  rangeBarSizeMode: ['atr', 'fixed'],
} as const satisfies { [Field in keyof ChartSettings]?: readonly ChartSettings[Field][] }

/** A rule returns undefined for a value that it refuses, and the field then takes its default. */
type Rule<Value> = (value: unknown) => Value | undefined

/**
 * Takes real booleans only, so 1 and 'true' are refused. False is an accepted value and must not
 * be confused with the undefined of a refusal.
 */
const flag: Rule<boolean> = (value) => (typeof value === 'boolean' ? value : undefined)
/**
 * Returns the entry found in the table rather than the input, which gives the result its narrow
 * type without a cast. The match is strict, so 'Candle' is refused.
 */
const choice =
  <Field extends keyof typeof CHART_CHOICES>(field: Field): Rule<(typeof CHART_CHOICES)[Field][number]> =>
  (value) =>
    CHART_CHOICES[field].find((known) => known === value)
/** A whole number with both limits is moved into them. Any other number below its limit is refused. */
const within =
  (field: keyof typeof CHART_NUMBER_LIMITS): Rule<number> =>
  (value) => {
    // The annotation widens the row, so that `max` and `isWhole` can be read from rows that do not
    // have them.
    const { min, max, isWhole }: NumberLimits = CHART_NUMBER_LIMITS[field]
    if (!isFiniteNumber(value)) return undefined
    // Rounding down comes before the limits. A `lineBreakCount` of 0.5 becomes 0 and is then
    // raised to 1, while a `gridIntervalCandles` of 0.5 becomes 0, is refused and ends as the
    // default 20.
    const number = isWhole ? Math.floor(value) : value
    // For `pnfReversalBoxes`, 50 becomes 20 and 0 becomes 1.
    if (max !== undefined) return clamp(number, min, max)
    return number >= min ? number : undefined
  }

/**
 * The mapped type demands a rule for every field, so a field added to `ChartSettings` does not
 * compile until it has one here.
 */
const RULES: { [Field in keyof ChartSettings]: Rule<ChartSettings[Field]> } = {
  chartType: choice('chartType'),
  scaleType: choice('scaleType'),
  verticalScale: clampVerticalScale,
  showGrid: flag,
  gridIntervalMode: choice('gridIntervalMode'),
  gridIntervalCandles: within('gridIntervalCandles'),
  showCrosshair: flag,
  showCrosshairInfoPanel: flag,
  showVolume: flag,
  volumeMaEnabled: flag,
  volumeMaPeriod: normalizeVolumeMaPeriod,
  showLabels: flag,
  showChartWatermark: flag,
  invertScale: flag,
  showGapMarks: flag,
  showHighLowMarks: flag,
  showDragonMarks: flag,
  dblClickTogglesIndicators: flag,
  drawingDefaultTimeframeScope: choice('drawingDefaultTimeframeScope'),
  renkoBrickSizeMode: choice('renkoBrickSizeMode'),
  renkoFixedBrickSize: within('renkoFixedBrickSize'),
  renkoAtrPeriod: within('renkoAtrPeriod'),
  renkoAtrMultiplier: within('renkoAtrMultiplier'),
  renkoPercentBrickSize: within('renkoPercentBrickSize'),
  renkoOneStepBack: flag,
  renkoShowWicks: flag,
  kagiReversalMode: choice('kagiReversalMode'),
  kagiReversalPercent: within('kagiReversalPercent'),
  kagiReversalAbsolute: within('kagiReversalAbsolute'),
  lineBreakCount: within('lineBreakCount'),
  baselinePriceMode: choice('baselinePriceMode'),
  baselineCustomPrice: within('baselineCustomPrice'),
  rangeBarSizeMode: choice('rangeBarSizeMode'),
  rangeBarSize: within('rangeBarSize'),
  rangeAtrPeriod: within('rangeAtrPeriod'),
  pnfAutoBoxSize: flag,
  pnfBoxSize: within('pnfBoxSize'),
  pnfReversalBoxes: within('pnfReversalBoxes'),
}

/** The door for settings from storage, the cloud and files. It returns a complete record with every field in bounds. */
export function normalizeChartSettings(raw: unknown): ChartSettings {
  // Input that is no record counts as an empty one. Each rule then sees undefined, and the result
  // equals the defaults.
  const given = isRecord(raw) ? raw : {}
  // The loop runs over `RULES` and not over the input, so keys that are no settings are dropped.
  const accepted = Object.entries(RULES).map(([field, rule]) => [field, rule(given[field])])
  // Refused values must be filtered out first, because a spread undefined would overwrite the
  // default. `Object.fromEntries` yields `any` here, so the compiler does not check this merge,
  // and the types rest on `RULES`.
  return { ...CHART_SETTINGS_DEFAULTS, ...Object.fromEntries(accepted.filter(([, value]) => value !== undefined)) }
}
