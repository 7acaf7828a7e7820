import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { parseRgba, withAlpha } from '#packages/core/theme/colorText.ts'
import { relativeLuminance } from '#packages/core/theme/relativeLuminance.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { AUTO_COLOR } from './DrawingStyle.ts'

export const DARK_INK = '#131722'
const LIGHT_INK = '#ffffff'
/** Above this luminance dark ink has the better contrast by a clear margin. */
const LIGHT_COLOR_LUMINANCE = 0.35
/** Earlier versions stored this in every drawing whose colour the user had not chosen. */
const LEGACY_DEFAULT_COLOR = '#2962ff'

export interface DrawingThemeColors {
  /** The ink of drawings and labels without a colour of their own. */
  text: string
  secondaryText: string
  /** The ground of value boxes and labels. */
  tooltipBg: string
  controlPointFill: string
  controlPointBorder: string
  controlPointHover: string
  selectionGlow: string
  /** Helper strokes, such as the base of a pitchfork. */
  guideLine: string
  panelBg: string
  onColorText: string
}

const colorsByTheme = new WeakMap<ThemeConfig, DrawingThemeColors>()

export function drawingThemeColors(theme: ThemeConfig): DrawingThemeColors {
  const known = colorsByTheme.get(theme)
  if (known) return known
  const { text, textSecondary, background, backgroundElevated, highlight } = theme.colors
  const colors = {
    text,
    secondaryText: textSecondary,
    tooltipBg: withAlpha(backgroundElevated, 0.92),
    controlPointFill: background,
    controlPointBorder: highlight,
    controlPointHover: highlight,
    selectionGlow: withAlpha(highlight, isLightTheme(theme) ? 0.45 : 0.6),
    guideLine: withAlpha(textSecondary, 0.6),
    panelBg: backgroundElevated,
    onColorText: LIGHT_INK,
  }
  colorsByTheme.set(theme, colors)
  return colors
}

export function isAutoColor(color: string | undefined): color is undefined {
  return !color || color === AUTO_COLOR || color === LEGACY_DEFAULT_COLOR
}

/** The ink that reads on a fill of this colour. */
export function readableTextColor(color: string): string {
  const rgb = parseCssColor(color)
  return rgb && relativeLuminance(rgb.r, rgb.g, rgb.b) > LIGHT_COLOR_LUMINANCE ? DARK_INK : LIGHT_INK
}

export function parseCssColor(text: unknown): { r: number; g: number; b: number } | null {
  const rgba = typeof text === 'string' ? parseRgba(text) : null
  return rgba && { r: Math.round(rgba.r), g: Math.round(rgba.g), b: Math.round(rgba.b) }
}
