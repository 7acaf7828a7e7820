import type { ThemeMode } from '#app/kit/theme/themeIds.ts'
import { hexToRgba, parseColorRgb, toHex, type Rgb } from '#packages/core/theme/colorText.ts'
import { BLACK, contrastRatio, legibleOnTint, mix, mixUntil, TEXT_CONTRAST, WHITE } from './contrast.ts'

export interface AccentColors {
  accentHover: string
  accentActive: string
  /** The ground of primary buttons, under white text. */
  accentSolid: string
  accentSolidHover: string
  accentSolidActive: string
  accentSolidShadow: string
  bgSelected: string
  focusRingColor: string
  /** A box shadow: a gap in the canvas colour, then the ring. */
  focusRing: string
  /** The accent colour, adjusted for use as text. */
  accentOnTint: string
}

/** The built-in accents have a solid form that was chosen by eye. It is darkened only as far as hovering demands. */
const CHOSEN_SOLIDS = new Map<string, Rgb>([
  ['#777af7', [0x5b, 0x5e, 0xf4]],
  ['#9098e6', [0x60, 0x68, 0xb8]],
])
const SOLID_HOVER_SHARE = 0.08
/** The highest contrast against white. A darker primary button would be hard to see on a dark canvas. */
const DARKEST_SOLID_CONTRAST = 7
/** The least contrast of a shape with its ground. */
const SHAPE_CONTRAST = 3
/** An accent with less contrast against a surface would make the tint of a selection invisible. */
const FAINTEST_TINT_CONTRAST = 2

export function deriveAccentColors(
  color: string,
  mode: ThemeMode,
  alphas: { focus: number; selected: number },
  tint?: { alpha: number; surfaces: readonly string[] },
): AccentColors | null {
  const accent = parseColorRgb(color)
  if (!accent) return null
  const isDark = mode === 'dark'
  const surfaces = (tint?.surfaces ?? []).map(parseColorRgb).filter((surface) => surface !== null)
  const standsOut = (shade: Rgb, least: number) => surfaces.every((surface) => contrastRatio(shade, surface) >= least)
  const solid = deriveSolid(accent, mode)
  const selection = standsOut(accent, FAINTEST_TINT_CONTRAST)
    ? accent
    : mixUntil(accent, isDark ? WHITE : BLACK, (mixed) => standsOut(mixed, SHAPE_CONTRAST))
  const asText = isDark ? mix(accent, WHITE, 0.25) : mix(accent, BLACK, 0.12)
  const accentOnTint = tint ? toHex(legibleOnTint(asText, mode, { color: selection, ...tint })) : color
  const focusRingColor = hexToRgba(standsOut(accent, SHAPE_CONTRAST) ? color : accentOnTint, alphas.focus)
  return {
    accentHover: toHex(isDark ? mix(accent, WHITE, 0.14) : mix(accent, BLACK, 0.1)),
    accentActive: toHex(mix(accent, BLACK, 0.16)),
    accentSolid: toHex(solid),
    accentSolidHover: toHex(mix(solid, WHITE, SOLID_HOVER_SHARE)),
    accentSolidActive: toHex(mix(solid, BLACK, 0.1)),
    accentSolidShadow: hexToRgba(toHex(solid), 0.18),
    bgSelected: hexToRgba(toHex(selection), alphas.selected),
    focusRingColor,
    focusRing: `0 0 0 2px var(--ks-ds-s-bg-canvas), 0 0 0 4px ${focusRingColor}`,
    accentOnTint,
  }
}

function deriveSolid(accent: Rgb, mode: ThemeMode): Rgb {
  const visible =
    mode === 'dark' ? mixUntil(accent, WHITE, (mixed) => contrastRatio(mixed, WHITE) <= DARKEST_SOLID_CONTRAST) : accent
  return mixUntil(
    CHOSEN_SOLIDS.get(toHex(accent)) ?? visible,
    BLACK,
    (mixed) => contrastRatio(mix(mixed, WHITE, SOLID_HOVER_SHARE), WHITE) >= TEXT_CONTRAST,
  )
}
