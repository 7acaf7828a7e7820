export const THEME_IDS = ['classic-dark', 'classic-light', 'eye-dark', 'eye-light'] as const
export type ThemeId = (typeof THEME_IDS)[number]

/** Each is "#rrggbb" or an rgba text. Candle, line and highlight colours are always the first: drawing code appends an alpha. */
export interface ThemeColors {
  /** The chart's canvas. */
  background: string
  /** Panels, toolbars and side bars. */
  backgroundSecondary: string
  /** Inputs and hover states. */
  backgroundTertiary: string
  /** Floating layers. */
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
  /** Accent and selection. */
  highlight: string
  volumeBullish: string
  volumeBearish: string
  /** A candle that closes at its daily limit; `bullish` when absent. */
  limitUp?: string
  /** `bearish` when absent. */
  limitDown?: string
  /** The line of line charts; `bullish` when absent. */
  line?: string
}

export interface ThemeConfig {
  /** The brightness family. */
  name: 'dark' | 'light'
  colors: ThemeColors
}
