/*
 * Fits the colours that scripts give to the chart's theme. One path swaps in the theme's colour
 * for a named role. The other darkens pale colours and raises faint alphas on a light theme, by
 * limits that depend on the usage, and keeps its results in a cache shared by the whole module.
 */
import { BoundedCache } from '#packages/core/records/BoundedCache.ts'
import { colorWithAlpha, formatRgba, normalizeCanvasColor, parseRgba } from '#packages/core/theme/colorText.ts'
import { relativeLuminance } from '#packages/core/theme/relativeLuminance.ts'
import type { ThemeColors, ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

export type ColorUsage = 'line' | 'fill' | 'text'

interface Adaptation {
  /** The share by which the channels are lowered. */
  darkening: (luminance: number, saturation: number) => number
  /**
   * A floor: a colour that is more opaque keeps its own alpha.
   */
  minAlpha: number
}

const LIGHT_THEME_NAMES: ReadonlySet<string> = new Set(['light', 'classic-light', 'eye-light'])

/**
 * For lines and fills, the first limit takes very pale colours of any hue, and the second takes
 * greyish ones that are slightly darker. Text is also darkened whenever it is nearly grey, however
 * dark it is.
 */
const ON_LIGHT_GROUND: Record<ColorUsage, Adaptation> = {
  line: {
    darkening: (light, saturation) => (light > 0.78 ? 0.42 : light > 0.68 && saturation < 0.2 ? 0.28 : 0),
    minAlpha: 0.5,
  },
  fill: {
    darkening: (light, saturation) => (light > 0.9 ? 0.45 : light > 0.8 && saturation < 0.2 ? 0.3 : 0),
    minAlpha: 0.06,
  },
  text: { darkening: (light, saturation) => (light > 0.7 || saturation < 0.12 ? 0.55 : 0), minAlpha: 0.82 },
}

const adapted = new BoundedCache<string>(1024)

/**
 * The name decides, not the background, so a new light theme has to be added to the set above.
 */
export function isLightTheme(theme: ThemeConfig): boolean {
  return LIGHT_THEME_NAMES.has(theme.name)
}

/** Returns the theme's colour for a role that a script names, with the alpha of the script's own eight-digit colour. */
export function resolveThemeRoleColor(theme: ThemeConfig, color: string, role?: string): string {
  const roleColor = role && Object.hasOwn(theme.colors, role) && theme.colors[role as keyof ThemeColors]
  if (!roleColor) return color
  // The script's alpha multiplies the role colour's own alpha. Other notations, even `rgba()`,
  // lose theirs.
  return /^#[\da-f]{8}$/i.test(color) ? colorWithAlpha(roleColor, parseRgba(color)!.a) : roleColor
}

/** Scripts are mostly written on dark charts. This keeps their pale colours readable on a light one. */
export function adaptiveScriptColor(theme: ThemeConfig, color: string, usage: ColorUsage = 'line'): string {
  if (!isLightTheme(theme)) return normalizeCanvasColor(color)
  // The theme is not part of the key, because all light themes use the same table.
  const key = `${color}|${usage}`
  return adapted.get(key) ?? adapted.set(key, adapt(color, ON_LIGHT_GROUND[usage]))
}

function adapt(color: string, { darkening, minAlpha }: Adaptation): string {
  const rgba = parseRgba(color)
  if (!rgba) return normalizeCanvasColor(color)
  const { r, g, b, a } = rgba
  const strongest = Math.max(r, g, b)
  // Black is caught first, since 0 / 0 would give NaN.
  const saturation = strongest === 0 ? 0 : (strongest - Math.min(r, g, b)) / strongest
  const kept = 1 - darkening(relativeLuminance(r, g, b), saturation)
  return formatRgba(
    { r: Math.round(r * kept), g: Math.round(g * kept), b: Math.round(b * kept) },
    Math.max(a, minAlpha),
  )
}
