import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { LEGACY_TIMEFRAME_ALIASES } from './timeframeConfig.ts'

/** The unit "m" is left out on purpose, because upper-casing it would turn minutes into months. */
const CUSTOM_WITH_SMALL_UNIT = /^custom_[1-9]\d*[hdw]$/

/** Folds aliases and loose spellings into the canonical identifier. It does not validate: unknown texts pass through. */
export function normalizeTimeframe(value: unknown): string {
  const text = typeof value === 'number' ? String(value) : trimmedText(value)
  if (!text) return '1d'
  if (CUSTOM_WITH_SMALL_UNIT.test(text)) return text.slice(0, -1) + text.slice(-1).toUpperCase()
  return LEGACY_TIMEFRAME_ALIASES.get(text) ?? text
}

/** The identifier that a chart stores as its timeframe. */
export const toCanonicalTimeframe = normalizeTimeframe
