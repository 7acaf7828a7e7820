import type { IndicatorParams } from './IndicatorConfig.ts'
import { CATALOGUE_ROWS } from './rows/catalogueRows.ts'
import type {
  IndicatorCategory,
  IndicatorGroup,
  IndicatorTraits,
  ParamSettings,
  PlacedRow,
} from './rows/IndicatorRow.ts'

export { MOVING_AVERAGE_PERIOD_MAX } from './rows/IndicatorRow.ts'
export type { IndicatorCategory, IndicatorGroup } from './rows/IndicatorRow.ts'

export interface IndicatorParamMeta extends ParamSettings {
  readonly key: string
}

export interface IndicatorPreset {
  readonly name: string
  /** Normally names every parameter, but may leave some out. */
  readonly params: Readonly<IndicatorParams>
}

/** One entry of the catalogue of built-in indicators. Every reader shares it: copy what you mean to change. */
export interface IndicatorMeta extends IndicatorTraits {
  readonly type: string
  readonly category: IndicatorCategory
  readonly group: IndicatorGroup
  /** Has exactly the keys of `paramsMeta`. */
  readonly defaultParams: Readonly<IndicatorParams>
  /** In line order. A line that is drawn in several colours has them one after the other. */
  readonly defaultColors: readonly string[]
  /** Absent means 1 for every line. */
  readonly defaultLineWidths?: readonly number[]
  readonly paramsMeta: readonly IndicatorParamMeta[]
  readonly presets?: readonly IndicatorPreset[]
}

export const AVAILABLE_INDICATORS: readonly IndicatorMeta[] = CATALOGUE_ROWS.map(([type, row]) => toEntry(type, row))

export const INDICATOR_META_MAP: ReadonlyMap<string, IndicatorMeta> = new Map(
  AVAILABLE_INDICATORS.map((entry) => [entry.type, entry]),
)

/** What the pickers offer. Every other lookup includes the hidden entries. */
export const CATALOG_INDICATORS: readonly IndicatorMeta[] = AVAILABLE_INDICATORS.filter(({ hidden }) => !hidden)

export const OVERLAY_INDICATOR_TYPES = typesOf('overlay')
export const SUB_INDICATOR_TYPES = typesOf('sub')
export const OVERLAY_INDICATOR_TYPE_SET: ReadonlySet<string> = new Set(OVERLAY_INDICATOR_TYPES)
export const SUB_INDICATOR_TYPE_SET: ReadonlySet<string> = new Set(SUB_INDICATOR_TYPES)

/** The names of a type's drawn lines, in the order in which an instance's style addresses them. */
export const INDICATOR_OUTPUT_LINE_NAMES: ReadonlyMap<string, readonly string[]> = new Map([
  ...CATALOGUE_ROWS.flatMap(([type, { lineNames }]) => (lineNames ? [[type, lineNames] as const] : [])),
  // These types have lines to style, but no entry in the catalogue.
  ['FRACTAL', ['上分形', '下分形']],
  ['SMC', ['看涨', '看跌']],
  ['MAIN_FORCE', ['疑似吸筹', '疑似试盘', '疑似洗盘', '疑似拉升', '疑似出货']],
  ['PIVOT', ['P', 'R1', 'R2', 'R3', 'S1', 'S2', 'S3']],
  ['VOL', ['成交量']],
  ['WEEKHIGHLOW', ['52周高', '52周低']],
])

/** These types show only the listed series. Their other series only control the drawing. */
export const SHOWN_SERIES: ReadonlyMap<string, readonly string[]> = new Map([
  ['NORMDIST', ['zscore']],
  ['NINE_TURN', ['up', 'down']],
  ['WEIS_WAVE', ['volume']],
  ['EFFORT_RESULT', ['relVol']],
])

export function getIndicatorMeta(type: string): IndicatorMeta | undefined {
  return INDICATOR_META_MAP.get(type)
}

function typesOf(category: IndicatorCategory): readonly string[] {
  return AVAILABLE_INDICATORS.filter((entry) => entry.category === category).map(({ type }) => type)
}

function toEntry(type: string, row: PlacedRow): IndicatorMeta {
  const { params = {}, presets, outsidePresets = [], lineNames: _lineNames, colors, lineWidths, ...traits } = row
  const defaults = Object.entries(params).map(([key, { value }]) => [key, value] as const)
  const presetBase = Object.fromEntries(defaults.filter(([key]) => !outsidePresets.includes(key)))
  return {
    type,
    ...traits,
    defaultParams: Object.fromEntries(defaults),
    defaultColors: colors,
    ...(lineWidths && { defaultLineWidths: lineWidths }),
    paramsMeta: Object.entries(params).map(([key, { value: _value, ...settings }]) => ({ key, ...settings })),
    ...(presets && {
      presets: Object.entries(presets).map(([name, changes]) => ({ name, params: { ...presetBase, ...changes } })),
    }),
  }
}
