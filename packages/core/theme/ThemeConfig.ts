export const THEME_IDS = ['classic-dark', 'classic-light', 'eye-dark', 'eye-light'] as const
export type ThemeId = (typeof THEME_IDS)[number]

/** Each is "#rrggbb" or an rgba text. Candle, line and highlight colours are always the first: drawing code appends an alpha. */
export interface ThemeColors {
  /** The background of the chart's canvas. */
  background: string
  /** Panels, toolbars and side bars. */
  backgroundSecondary: string
  /** The background of inputs and hover states. */
  backgroundTertiary: string
  /** The background of floating layers. */
  backgroundElevated: string
  text: string
  textSecondary: string
  textTertiary: string
  border: string
  /** Despite its name the stronger of the two borders. */
  borderLight: string
  /** Outline and wick of a rising candle. */
  bullish: string
  bearish: string
  /** Body of a rising candle. */
  bullishFill: string
  bearishFill: string
  grid: string
  crosshair: string
  /** Ground of the crosshair's axis labels. */
  crosshairLabel: string
  /** The colour of accents and selections. */
  highlight: string
  volumeBullish: string
  volumeBearish: string
  /** A candle that closes at its daily limit; `bullish` when absent. */
  limitUp?: string
  /** The default is `bearish`. */
  limitDown?: string
  /** The line of line charts; `bullish` when absent. */
  line?: string
}

export interface ThemeConfig {
  /** Whether this is a dark or a light theme. */
  name: 'dark' | 'light'
  colors: ThemeColors
}
