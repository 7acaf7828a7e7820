import { t } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'

/** A timeframe as the chart's menu has it. Empty for none. */
export function timeframeAskLabel(timeframe: string): string {
  return timeframe.trim() && translateTimeframeLabel(normalizeTimeframe(timeframe), t)
}
