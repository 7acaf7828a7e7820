/*
 * Tries the catalogue first, then a custom count with its unit, and last the label of the
 * timeframe adapter.
 */
import { CUSTOM_UNIT_TRAITS, splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { getLabel } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { LEGACY_TIMEFRAME_ALIASES } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import type { Translate } from './i18n.ts'

export function translateTimeframeLabel(timeframe: string, t: Translate): string {
  const key = `toolbar.timeframes.${LEGACY_TIMEFRAME_ALIASES.get(timeframe) ?? timeframe}`
  const label = t(key)
  // A text equal to its key means that the catalogue has none.
  if (label !== key) return label
  const custom = splitCustomTimeframe(timeframe)
  // No space is added here: the one in '90 min' comes from the unit's text.
  return custom ? `${custom.count}${t(CUSTOM_UNIT_TRAITS[custom.unit].labelKey)}` : getLabel(timeframe)
}
