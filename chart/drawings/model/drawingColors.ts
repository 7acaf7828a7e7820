import { adaptiveScriptColor, isLightTheme } from '#chart/engine/color/themeColors.ts'
import { parseRgba, withAlpha } from '#packages/core/theme/colorText.ts'
import { relativeLuminance } from '#packages/core/theme/relativeLuminance.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { AUTO_COLOR } from './DrawingStyle.ts'

export const DARK_INK = '#131722'
const LIGHT_INK = '#ffffff'
/** Above this luminance dark ink has the better contrast by a clear margin. */
const LIGHT_COLOR_LUMINANCE = 0.35
/** Earlier versions stored this in every drawing whose colour the user had not chosen. */
export const LEGACY_DEFAULT_COLOR = '#2962ff'

/** The colours of the agent's drawings: lines below the price, lines above it, and all else. */
export const AGENT_COLORS = { cyan: '#0b6580', fuchsia: '#8f3a9c', gold: '#855800' }

/** The tools' and the agent's own deep colours, which are stored as they are, and what a dark theme paints for them. */
const ON_DARK_GROUND = new Map([
  [AGENT_COLORS.cyan, '#53aec6'],
  [AGENT_COLORS.fuchsia, '#c57fce'],
  [AGENT_COLORS.gold, '#d6a245'],
  ['#9c27b0', '#c069d6'],
  ['#673ab7', '#a083dd'],
  ['#3f51b5', '#7f8cdb'],
])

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

/** Darkens a pale colour on a light theme, and lightens a tool's deep one on a dark theme. */
export function adaptDrawingColor(theme: ThemeConfig, color: string): string {
  return (!isLightTheme(theme) && ON_DARK_GROUND.get(color)) || adaptiveScriptColor(theme, color)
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
