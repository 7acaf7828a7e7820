export type IndicatorParams = Record<string, number | number[]>

export type IndicatorLineStyle = 'solid' | 'dashed' | 'dotted'

/** The analyses that the workspace switches on and off apart from ordinary indicators. */
export const ADVANCED_INDICATOR_TYPES = [
  'CHANLUN',
  'SMC',
  'DOW_THEORY',
  'PATTERNS',
  'RESONANCE',
  'DIVERGENCE_PANEL',
  'VOLUME_PROFILE',
  'WYCKOFF',
  'MAIN_FORCE',
] as const
export type AdvancedIndicatorType = (typeof ADVANCED_INDICATOR_TYPES)[number]

/** The lists hold one entry for each line, in the order of the indicator's line names. */
export interface IndicatorStyle {
  /** Empty means the catalogue's colours. */
  colors: string[]
  lineWidth: number
  /** These widths take precedence over `lineWidth`. */
  lineWidths?: number[]
  lineVisibility?: boolean[]
  lineStyles?: IndicatorLineStyle[]
}

/** An indicator that the user has put on the chart, as the workspace stores it. */
export interface IndicatorConfig {
  type: string
  params: IndicatorParams
  style: IndicatorStyle
  /** An indicator is visible unless this is false. */
  visible?: boolean
  /** The default is "sub". */
  panelId?: 'main' | 'sub'
  /** The input series chosen in the settings. */
  source?: string
  /** The type of the analysis that adds and removes this instance as part of its bundle. */
  bundledBy?: string
  /** The agent's layer that added the instance. */
  origin?: { layerId: string }
  /** When not empty, the instance is drawn on these timeframes only. */
  visibleTimeframes?: string[]
}
