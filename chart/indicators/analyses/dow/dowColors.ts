/*
 * Builds the colour set for Dow theory drawings from the chart theme, then picks single colours
 * out of it. The theme's name selects a dark or a light base set, and the candle colours replace
 * the part of it that depends on direction.
 */
import {
  directionColors,
  DOW_THEORY_COLORS_DARK,
  DOW_THEORY_COLORS_LIGHT,
  type DowTheoryColors,
} from '#packages/core/analysis/dowTheoryParams.ts'
import type { DowSwingLabel } from '#packages/core/analysis/DowTheoryResult.ts'
import { colorWithAlpha } from '#packages/core/theme/colorText.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

const BAND_ALPHA = 0.06
const SWING_COLORS = { HH: 'hhMarker', HL: 'hlMarker', LH: 'lhMarker', LL: 'llMarker' } as const

/** Whatever shows a direction takes the candles' colours, which the user may have changed. */
export function pickColorsByTheme({ name, colors: { bullish, bearish } }: ThemeConfig): DowTheoryColors {
  const tints = { up: colorWithAlpha(bullish, BAND_ALPHA), down: colorWithAlpha(bearish, BAND_ALPHA) }
  // The order of the spreads matters: a key from `directionColors` must come last to win over the
  // same key in the base set.
  return {
    ...(name === 'dark' ? DOW_THEORY_COLORS_DARK : DOW_THEORY_COLORS_LIGHT),
    ...directionColors({ up: bullish, down: bearish }, tints),
  }
}

export function patternColor(colors: DowTheoryColors, { kind }: { kind: 'bearish' | 'bullish' }): string {
  return kind === 'bearish' ? colors.bearishPattern : colors.bullishPattern
}

export function swingColor(colors: DowTheoryColors, label: DowSwingLabel): string {
  return colors[SWING_COLORS[label]]
}
