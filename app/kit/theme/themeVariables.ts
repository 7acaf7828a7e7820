/*
 * Turns a theme id and two layers of user colours into a table of CSS variables. The built-in
 * colours come first, then `customColors`, then `overrides`, so a valid override wins. Each layer
 * passes through `overlay`, which checks the values and keeps the translucent tints in step with
 * their base colours. From the merged set come the accent shades and a warning text that is
 * adjusted to the resulting backgrounds. Nothing is kept between calls.
 */
import { hexToRgba, parseColorRgb, toHex, type Rgb } from '#packages/core/theme/colorText.ts'
import type { ThemeColors, ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { legibleOnTint } from './color/contrast.ts'
import { deriveAccentColors, type AccentColors } from './color/deriveAccentColors.ts'
import type { ThemeMode } from './themeIds.ts'

type AccentTints = Record<'accentSubtle' | 'accentMuted' | 'accentStrong', string>
type PriceTints = Record<'priceUpBg' | 'priceUpMuted' | 'priceDownBg' | 'priceDownMuted', string>

/**
 * The tints are keys of their own, so a layer may name one directly, but a change of its base
 * colour in the same layer takes precedence.
 */
type ColorSet = ThemeColors & AccentTints & PriceTints
export type CustomColors = Partial<ColorSet>
/** From the chart's colour settings, as stored. A value that is no valid colour is skipped. */
export type ThemeOverrides = Readonly<Partial<Record<keyof ColorSet, unknown>>>

/**
 * `muted` is used twice: for the painted tint and for the ground on which accent text is checked.
 * A new value therefore changes the derived text colour too.
 */
const ACCENT_ALPHAS = { subtle: 0.08, muted: 0.14, strong: 0.24 }
const PRICE_ALPHAS = { bg: 0.12, muted: 0.45 }
const FOCUS_ALPHAS: Record<ThemeMode, { focus: number; selected: number }> = {
  dark: { focus: 0.7, selected: 0.14 },
  light: { focus: 0.6, selected: 0.1 },
}
/** `ground` and its alpha are those of `warning-subtle` in styles/semantic.css. */
const WARNING: Record<ThemeMode, { text: Rgb; ground: Rgb }> = {
  dark: { text: [0xe0, 0xab, 0x4e], ground: [0xdb, 0xa1, 0x3c] },
  light: { text: [0x7d, 0x52, 0x00], ground: [0xa8, 0x6a, 0x00] },
}
/**
 * As an example, the light ground over a white surface gives 245, 237, 224, and the warning text
 * has to be readable there as well as on plain white.
 */
const WARNING_GROUND_ALPHA = 0.12

const COLOR_VARIABLES = {
  background: '--ks-ds-s-bg-canvas',
  backgroundSecondary: '--ks-ds-s-bg-default',
  backgroundTertiary: '--ks-ds-s-bg-subtle',
  backgroundElevated: '--ks-ds-s-bg-muted',
  text: '--ks-ds-s-fg-default',
  textSecondary: '--ks-ds-s-fg-muted',
  textTertiary: '--ks-ds-s-fg-subtle',
  border: '--ks-ds-s-border-default',
  borderLight: '--ks-ds-s-border-strong',
  bullish: '--ks-ds-s-price-up',
  bearish: '--ks-ds-s-price-down',
  highlight: '--ks-ds-s-accent',
  accentSubtle: '--ks-ds-s-accent-subtle',
  accentMuted: '--ks-ds-s-accent-muted',
  accentStrong: '--ks-ds-s-accent-strong',
  grid: '--ks-ds-s-chart-grid',
  crosshair: '--ks-ds-s-chart-crosshair',
  crosshairLabel: '--ks-ds-s-chart-crosshair-label',
  volumeBullish: '--ks-ds-s-chart-volume-up',
  volumeBearish: '--ks-ds-s-chart-volume-down',
  priceUpBg: '--ks-ds-s-price-up-bg',
  priceUpMuted: '--ks-ds-s-price-up-muted',
  priceDownBg: '--ks-ds-s-price-down-bg',
  priceDownMuted: '--ks-ds-s-price-down-muted',
} satisfies Partial<Record<keyof ColorSet, string>>

/** Only the chart draws with these, so they have no variable. */
const CANVAS_COLORS = ['bullishFill', 'bearishFill', 'limitUp', 'limitDown', 'line'] as const

/**
 * The `Record` type demands a variable for each field of `AccentColors`, so a field added there
 * does not compile until it is named here.
 */
const ACCENT_VARIABLES: Record<keyof AccentColors, string> = {
  accentHover: '--ks-ds-s-accent-hover',
  accentActive: '--ks-ds-s-accent-active',
  accentSolid: '--ks-ds-s-accent-solid',
  accentSolidHover: '--ks-ds-s-accent-solid-hover',
  accentSolidActive: '--ks-ds-s-accent-solid-active',
  accentSolidShadow: '--ks-ds-s-accent-solid-shadow',
  bgSelected: '--ks-ds-s-bg-selected',
  accentOnTint: '--ks-ds-s-accent-on-tint',
  focusRingColor: '--ks-ds-s-focus-ring-color',
  focusRing: '--ks-ds-s-focus-ring',
}

/** `CSS.supports` passes any text that holds a `var()`, so nested functions are refused beforehand. */
const ONE_PLAIN_COLOR = /^(#\w+|rgba?\([^()]*\))$/i

/** Every style variable that depends on the user's choice of colours. The names are the same for every choice. */
export function themeVariables(
  id: ThemeId,
  customColors: CustomColors,
  overrides: ThemeOverrides = {},
): Record<string, string> {
  const mode = THEMES[id].name
  // The colours are merged before anything is derived, because the accent and the warning text
  // depend on the user's backgrounds as well as on the highlight.
  const colors = resolveThemeColors(id, customColors, overrides)
  const surfaces = [colors.background, colors.backgroundSecondary, colors.backgroundElevated]
  const accent = deriveAccentColors(colors.highlight, mode, FOCUS_ALPHAS[mode], {
    alpha: ACCENT_ALPHAS.muted,
    surfaces,
  })
  // The warning colours are fixed per mode, but a user may choose any background. The text is
  // moved toward white in dark mode or black in light mode until it reads on all four surfaces,
  // bare and tinted. If no mixture is enough, it becomes pure white or black.
  const warningText = legibleOnTint(WARNING[mode].text, mode, {
    color: WARNING[mode].ground,
    alpha: WARNING_GROUND_ALPHA,
    surfaces: [...surfaces, colors.backgroundTertiary],
  })
  // Spreading null adds nothing, so a highlight that cannot be parsed leaves out the accent
  // variables and keeps the rest.
  return {
    ...byVariable(COLOR_VARIABLES, colors),
    ...(accent && byVariable(ACCENT_VARIABLES, accent)),
    '--ks-ds-s-warning-text': toHex(warningText),
  }
}

/** The theme's colours with the user's own on top. */
export function resolveThemeColors(id: ThemeId, customColors: CustomColors, overrides: ThemeOverrides): ColorSet {
  const builtIn = { ...THEMES[id].colors, ...tintsOf(THEMES[id].colors) }
  // The inner call must be the custom colours: the outer layer replaces what it finds, and takes
  // its "before" tints from the result of the inner one.
  return overlay(overlay(builtIn, customColors), overrides)
}

/** Whether a stored value may reach a style: a colour that we can derive others from, and nothing besides. */
function isValidColor(value: unknown): value is string {
  // The type test comes first because the later tests need a string. The pattern alone is not
  // enough: `#12345` matches it, but has no readable channels and is refused by `parseColorRgb`.
  return (
    typeof value === 'string' &&
    ONE_PLAIN_COLOR.test(value.trim()) &&
    parseColorRgb(value) !== null &&
    CSS.supports('color', value)
  )
}

/** Applies the changed colours, and derives their tints anew. */
function overlay(base: ColorSet, changes: ThemeOverrides): ColorSet {
  // A copy, so that the base passed in stays unchanged.
  const colors = { ...base }
  // Going through the known keys, not those of `changes`, keeps stray keys of a stored record out
  // of the result.
  for (const key of [...keysOf(COLOR_VARIABLES), ...CANVAS_COLORS]) {
    const value = changes[key]
    if (isValidColor(value)) colors[key] = value.trim()
  }
  // Tints are compared by result, so writing the same highlight in another notation counts as no
  // change and leaves a custom tint alone. A new highlight `#ff6d00` sets `accentMuted` to
  // `rgba(255, 109, 0, 0.14)`, even if this layer or an earlier one had set that tint.
  const [before, after] = [tintsOf(base), tintsOf(colors)]
  for (const key of keysOf(after)) if (after[key] !== before[key]) colors[key] = after[key]
  return colors
}

/**
 * An alpha in the base colour is replaced, not multiplied: `#ff6d0080` and `#ff6d00` give the same
 * tints.
 */
function tintsOf({ highlight, bullish, bearish }: ThemeColors): AccentTints & PriceTints {
  return {
    accentSubtle: hexToRgba(highlight, ACCENT_ALPHAS.subtle),
    accentMuted: hexToRgba(highlight, ACCENT_ALPHAS.muted),
    accentStrong: hexToRgba(highlight, ACCENT_ALPHAS.strong),
    priceUpBg: hexToRgba(bullish, PRICE_ALPHAS.bg),
    priceUpMuted: hexToRgba(bullish, PRICE_ALPHAS.muted),
    priceDownBg: hexToRgba(bearish, PRICE_ALPHAS.bg),
    priceDownMuted: hexToRgba(bearish, PRICE_ALPHAS.muted),
  }
}

/**
 * Renames keys to variables, so `background` becomes `--ks-ds-s-bg-canvas`. `NoInfer` takes the
 * keys from `names` alone: `values` must cover them and may hold more, such as the canvas colours,
 * which are dropped.
 */
function byVariable<Key extends string>(names: Record<Key, string>, values: Record<NoInfer<Key>, string>) {
  return Object.fromEntries(keysOf(names).map((key) => [names[key], values[key]]))
}

/**
 * `Object.keys` is typed as plain strings. The cast holds as long as the table has no keys beyond
 * its type, so pass literal tables.
 */
function keysOf<Key extends string>(table: Record<Key, string>): Key[] {
  return Object.keys(table) as Key[]
}
