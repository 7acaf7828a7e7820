import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'

export const MOVING_AVERAGE_PERIOD_MAX = 9999

/** "overlay" draws over the candles, "sub" in a panel of its own. */
export type IndicatorCategory = 'overlay' | 'sub'
export type IndicatorGroup = 'trend' | 'momentum' | 'volume' | 'volatility'
type IndicatorTier = 'core' | 'standard' | 'advanced'

/** How the settings offer one parameter. A legal value lies within the limits, on the grid `min` + k × `step`. */
export interface ParamSettings {
  readonly label: string
  /** The text of the parameter's tooltip. */
  readonly description?: string
  /** "multi-period" is a list of legal values without repeats. */
  readonly type: 'number' | 'multi-period'
  readonly min: number
  readonly max: number
  readonly step: number
  /** The default is the number of decimals in `step`. */
  readonly decimals?: number
  readonly unit?: string
  /** Stays folded away until the user opens the advanced settings. */
  readonly advanced?: true
}

/** What an entry of the catalogue takes over from its row as it stands. */
export interface IndicatorTraits {
  readonly name: string
  /** The default is "standard". */
  readonly tier?: IndicatorTier
  /** Never listed by the pickers, but valid everywhere else. */
  readonly hidden?: true
  /** Always computed from whole bars: no source is offered, and a stored one is ignored. */
  readonly supportsSource?: false
  /** Series that are no prices. They must stay out of the price axis's range, or they would flatten the candles. */
  readonly nonPriceOutputKeys?: readonly string[]
}

/** An indicator as the files of this folder write it: every fact once. */
interface IndicatorRow extends IndicatorTraits {
  /** In the order of the settings. Keys and defaults must be the calculator's. */
  params?: Record<string, ParamSettings & { value: IndicatorParams[string] }>
  /** The presets by name. Each holds only the values that differ from the defaults. */
  presets?: Record<string, IndicatorParams>
  /** Parameters that choosing a preset leaves alone. */
  outsidePresets?: string[]
  lineNames?: string[]
  colors: string[]
  lineWidths?: number[]
}

export interface PlacedRow extends IndicatorRow {
  category: IndicatorCategory
  group: IndicatorGroup
}

export function param(
  label: string,
  value: IndicatorParams[string],
  [min, max]: [number, number],
  more?: Partial<Pick<ParamSettings, 'step' | 'decimals' | 'unit' | 'advanced' | 'description'>>,
): ParamSettings & { value: IndicatorParams[string] } {
  return { label, value, type: Array.isArray(value) ? 'multi-period' : 'number', min, max, step: 1, ...more }
}

export function section<Type extends string>(
  category: IndicatorCategory,
  group: IndicatorGroup,
  rows: Record<Type, IndicatorRow>,
): Record<Type, PlacedRow> {
  const placed = Object.entries<IndicatorRow>(rows).map(([type, row]) => [type, { category, group, ...row }])
  return Object.fromEntries(placed)
}
