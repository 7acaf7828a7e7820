/*
 * Chooses between two fixed sets of sub-panel colours by whether the theme is light. Callers share
 * these objects.
 */
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

export interface SubPanelPalette {
  readonly zeroLine: string
  readonly refLine: string
  readonly refLabel: string
  readonly neutral: string
}

/**
 * These lines are translucent, so what lies beneath tints them; those of the dark set are opaque.
 */
const ON_LIGHT: SubPanelPalette = {
  zeroLine: 'rgba(19,23,34,0.18)',
  refLine: 'rgba(19,23,34,0.16)',
  refLabel: '#5a6068',
  neutral: '#9aa0aa',
}
const ON_DARK: SubPanelPalette = { zeroLine: '#4c525e', refLine: '#4c525e', refLabel: '#787b86', neutral: '#787b86' }

export function subPanelPalette(theme: ThemeConfig): SubPanelPalette {
  return isLightTheme(theme) ? ON_LIGHT : ON_DARK
}
