import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { mapDefaultIndicatorColors } from '#packages/core/indicators/mapDefaultIndicatorColors.ts'
import { formatRgba, parseRgba, withAlpha } from '#packages/core/theme/colorText.ts'
import { relativeLuminance } from '#packages/core/theme/relativeLuminance.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { adaptiveScriptColor, isLightTheme } from './themeColors.ts'

const WHITE = '#ffffff'
const WHITE_ON_LIGHT_GROUND = '#1f2937'
/**
 * The luminances beyond which a thin line is hard to see: a contrast of 3 : 1 on the dark background, 1.75 : 1 on
 * white.
 */
const TOO_DIM_BELOW = 0.115
const TOO_PALE_ABOVE = 0.55
const MIXED_SHARE = 0.25
const MIN_LINE_ALPHA = 0.6
/** This indicator's translucent colours are fills, and are meant to be faint. */
const TYPE_WITH_FILL_COLORS = 'HALFTREND'

/** Unlike the candles' colours, this green and red are the same in both editions. */
export const GREEN = '#089981'
export const RED = '#ee6570'

const DEFAULT_SERIES_PALETTE = ['#5b5ef4', '#ff6d00', '#00acc1', '#ab47bc', '#e91e63', '#7cb342']

/**
 * Returns the colours in which an indicator is drawn. Every instance carries a copy of the catalogue's colours, which
 * are the same for all themes. A colour that still equals its default is mapped to the product's palette and adjusted
 * to show on the theme's background.
 */
export function indicatorColors(type: string, colors: readonly string[], theme: ThemeConfig): readonly string[] {
  const defaults = getIndicatorMeta(type)?.defaultColors ?? []
  const mappedDefaults = mapDefaultIndicatorColors(type, defaults)
  return mapDefaultIndicatorColors(type, colors).map((given, position) => {
    if (colors[position] !== defaults[position]) return given
    const color = mappedDefaults[position]!
    const isFaintLine = type !== TYPE_WITH_FILL_COLORS && (parseRgba(color)?.a ?? 1) < MIN_LINE_ALPHA
    return isFaintLine ? withAlpha(color, MIN_LINE_ALPHA) : visibleOnTheme(color, theme)
  })
}

/** Adjusts a default colour so that it shows on the theme's background. A translucent colour is returned unchanged. */
export function visibleOnTheme(color: string, theme: ThemeConfig): string {
  if (parseRgba(color)?.a !== 1) return color
  if (!isLightTheme(theme)) return luminanceOf(color) < TOO_DIM_BELOW ? mixWith(color, 255) : color
  if (color === WHITE) return WHITE_ON_LIGHT_GROUND
  const adapted = adaptiveScriptColor(theme, color)
  return luminanceOf(adapted) > TOO_PALE_ABOVE ? mixWith(adapted, 0) : adapted
}

/** Returns the colour for a series that has none of its own. */
export function paletteColor(position: number): string {
  return DEFAULT_SERIES_PALETTE[position % DEFAULT_SERIES_PALETTE.length]!
}

function luminanceOf(color: string): number {
  const { r, g, b } = parseRgba(color)!
  return relativeLuminance(r, g, b)
}

function mixWith(color: string, grey: number): string {
  const { r, g, b } = parseRgba(color)!
  const mix = (channel: number) => Math.round(channel + (grey - channel) * MIXED_SHARE)
  return formatRgba({ r: mix(r), g: mix(g), b: mix(b) }, 1)
}
