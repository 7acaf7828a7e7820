/*
 * Translates between a theme and a flat set of user colours under dotted keys. One table drives
 * both directions: reading a theme also fills in the wick keys, while applying overrides walks
 * only the table, so wick keys and unknown keys drop out. The given theme is not changed, because
 * its colours are copied first.
 */
import type { ThemeColors, ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

/**
 * `crosshair.labelColor` sets the theme's general `text` colour, so an override reaches whatever
 * else uses that.
 */
const APPLIED_KEYS = {
  'candle.up.color': 'bullishFill',
  'candle.up.borderColor': 'bullish',
  'candle.down.color': 'bearishFill',
  'candle.down.borderColor': 'bearish',
  'pane.background': 'background',
  'pane.gridColor': 'grid',
  'scale.textColor': 'textSecondary',
  'scale.lineColor': 'border',
  'crosshair.color': 'crosshair',
  'crosshair.labelBackground': 'crosshairLabel',
  'crosshair.labelColor': 'text',
  'volume.up.color': 'volumeBullish',
  'volume.down.color': 'volumeBearish',
} as const satisfies Record<string, keyof ThemeColors>

/** A theme has no wick colours of its own: wicks follow the border, and these keys are never applied. */
const WICK_KEYS = { 'candle.up.wickColor': 'bullish', 'candle.down.wickColor': 'bearish' } as const

/** A user's colours for one chart. */
export type ChartStyleOverrides = Partial<Record<keyof typeof APPLIED_KEYS | keyof typeof WICK_KEYS, string>>

export function themeToStyleOverrides({ colors }: ThemeConfig): ChartStyleOverrides {
  return Object.fromEntries(Object.entries({ ...APPLIED_KEYS, ...WICK_KEYS }).map(([key, name]) => [key, colors[name]]))
}

export function applyStyleOverrides(theme: ThemeConfig, overrides?: ChartStyleOverrides | null): ThemeConfig {
  // The same object comes back, so a comparison by identity sees no change.
  if (!overrides || Object.keys(overrides).length === 0) return theme
  const colors = { ...theme.colors }
  for (const [key, name] of Object.entries(APPLIED_KEYS)) {
    // With `||` instead of `??`, an empty string also falls back to the theme's colour.
    colors[name] = overrides[key as keyof typeof APPLIED_KEYS] || colors[name]
  }
  return { ...theme, colors }
}
