// The colours that the chart settings can change, and the schemes that set several at once.
import { hexToRgba, parseColorRgb, toHex } from '#packages/core/theme/colorText.ts'
import type { ThemeColors } from '#packages/core/theme/ThemeConfig.ts'
import { DEFAULT_BEARISH_COLOR, DEFAULT_BULLISH_COLOR } from '#packages/core/theme/themes.ts'

const VOLUME_ALPHA = 0.5

/** Null removes an override, and the theme's colour shows again. */
type ColorPatch = Partial<Record<keyof ThemeColors, string | null>>

export const COLOR_PRESETS = [
  {
    id: 'ashare',
    nameKey: 'settings.chart.presetAshare',
    descriptionKey: 'settings.chart.presetAshareDesc',
    bullish: DEFAULT_BULLISH_COLOR,
    bearish: DEFAULT_BEARISH_COLOR,
  },
  {
    id: 'international',
    nameKey: 'settings.chart.presetIntl',
    descriptionKey: 'settings.chart.presetIntlDesc',
    bullish: DEFAULT_BEARISH_COLOR,
    bearish: DEFAULT_BULLISH_COLOR,
  },
  {
    id: 'blue_orange',
    nameKey: 'settings.chart.presetBlueOrange',
    descriptionKey: 'settings.chart.presetBlueOrangeDesc',
    bullish: '#5b5ef4',
    bearish: '#f59e0b',
  },
] as const

type ColorPreset = (typeof COLOR_PRESETS)[number]

interface ColorRow {
  key: keyof ThemeColors
  labelKey: string
  /** What shows while the colour has no value of its own. */
  fallback?: 'bullish' | 'bearish'
  mainlandOnly?: true
}

export const COLOR_ROWS: readonly ColorRow[] = [
  { key: 'bullish', labelKey: 'settings.chart.bullish' },
  { key: 'bearish', labelKey: 'settings.chart.bearish' },
  { key: 'limitUp', labelKey: 'settings.chart.limitUp', fallback: 'bullish', mainlandOnly: true },
  { key: 'limitDown', labelKey: 'settings.chart.limitDown', fallback: 'bearish', mainlandOnly: true },
  { key: 'line', labelKey: 'settings.chart.lineColor', fallback: 'bullish' },
  { key: 'volumeBullish', labelKey: 'settings.chart.volumeBullish' },
  { key: 'volumeBearish', labelKey: 'settings.chart.volumeBearish' },
  { key: 'grid', labelKey: 'settings.chart.gridColor' },
  { key: 'crosshair', labelKey: 'settings.chart.crosshairColor' },
]

/** What a scheme decides. */
const CANDLE_COLORS = [
  'bullish',
  'bearish',
  'bullishFill',
  'bearishFill',
  'volumeBullish',
  'volumeBearish',
  'limitUp',
  'limitDown',
  'line',
] as const

export const RESET_COLORS: ColorPatch = {
  ...Object.fromEntries(COLOR_ROWS.map(({ key }) => [key, null])),
  bullishFill: null,
  bearishFill: null,
}

/** A candle's colour takes its body and its volume along. */
export function patchOfColor(key: keyof ThemeColors, color: string): ColorPatch {
  const volume = hexToRgba(color, VOLUME_ALPHA)
  if (key === 'bullish') return { bullish: color, bullishFill: color, volumeBullish: volume }
  if (key === 'bearish') return { bearish: color, bearishFill: color, volumeBearish: volume }
  return { [key]: color }
}

/** The scheme that the theme follows gives the theme's own candles, which may be softer. `theme` has no overrides. */
export function patchOfPreset(preset: ColorPreset, theme: ThemeColors): ColorPatch {
  if (preset === activePreset(theme, {})) return Object.fromEntries(CANDLE_COLORS.map((key) => [key, null]))
  const { bullish, bearish } = preset
  return {
    ...patchOfColor('bullish', bullish),
    ...patchOfColor('bearish', bearish),
    limitUp: null,
    limitDown: null,
    line: null,
  }
}

/**
 * `colors` are those in effect. Returns nothing for a scheme of the user's own. A theme may have softer colours than the
 * schemes, and then follows the one with its order of red and green.
 */
export function activePreset(colors: ThemeColors, overrides: ColorPatch): ColorPreset | undefined {
  if (CANDLE_COLORS.every((key) => !overrides[key])) {
    return COLOR_PRESETS.find(({ bullish }) => isReddish(bullish) === isReddish(colors.bullish))
  }
  if (overrides.limitUp || overrides.limitDown || overrides.line) return undefined
  return COLOR_PRESETS.find(
    ({ bullish, bearish }) =>
      [colors.bullish, colors.bullishFill].every((color) => color === bullish) &&
      [colors.bearish, colors.bearishFill].every((color) => color === bearish) &&
      sameRgb(colors.volumeBullish, bullish) &&
      sameRgb(colors.volumeBearish, bearish),
  )
}

export function isHexColor(text: string): boolean {
  return /^#[\da-f]{6}$/i.test(text)
}

/** Drops the alpha. A text that is no colour comes back as it is. */
export function toHexColor(text: string): string {
  const rgb = isHexColor(text) ? null : parseColorRgb(text)
  return rgb ? toHex(rgb) : text
}

function isReddish(color: string): boolean {
  const [red, green] = parseColorRgb(color) ?? [0, 0]
  return red > green
}

function sameRgb(a: string, b: string): boolean {
  return toHexColor(a).toLowerCase() === toHexColor(b).toLowerCase()
}
