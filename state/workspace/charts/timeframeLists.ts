// The doors for timeframes that come from storage, the cloud and templates.
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

export const PINNED_TIMEFRAMES_MAX = 4
const EXTENDED_PINNED_TIMEFRAMES_MAX = 6
export const DEFAULT_PINNED_TIMEFRAMES: readonly string[] = ['15m', '1h', '1d', '1w']

/** No workspace opens on these. */
const SECONDS_TIMEFRAMES = ['1s', '5s', '10s', '30s', 'tick']
const IDENTIFIER = /^\w{1,24}$/

export interface CustomTimeframe {
  id: string
  label: string
  minutes?: number
  /** Count and unit letter, such as "90m". */
  customTimeframe?: string
}

export function maxPinnedTimeframes(isExtended: boolean): number {
  return isExtended ? EXTENDED_PINNED_TIMEFRAMES_MAX : PINNED_TIMEFRAMES_MAX
}

/**
 * Returns undefined for whatever is not 1 to 24 word characters after trimming, so callers can
 * drop the entry. The special names are handled before the general normalizing: "5s" becomes "1m",
 * while "1D" goes on and becomes "1d".
 */
export function normalizePersistedTimeframe(value: unknown): string | undefined {
  const text = trimmedText(value)
  if (!IDENTIFIER.test(text)) return undefined
  if (text === 'call_auction') return 'intraday'
  return SECONDS_TIMEFRAMES.includes(text) ? '1m' : normalizeTimeframe(text)
}

/**
 * Entries without an id are dropped. The id and label come after the spread so that they replace
 * the stored ones, and a blank label falls back to the id.
 */
export function normalizeCustomTimeframes(list: readonly unknown[]): CustomTimeframe[] {
  return list.filter(isRecord).flatMap((entry) => {
    if (!trimmedText(entry['id'])) return []
    const id = normalizeTimeframe(entry['id'])
    return { ...entry, id, label: trimmedText(entry['label']) || id }
  })
}

export function normalizePinnedTimeframes(list: readonly unknown[]): string[] {
  // Duplicates are removed after normalizing, since "60m" and "1h" are the same pin. The cut below
  // uses the extended limit because the user's setting is not known here.
  const ids = new Set(list.flatMap((entry) => normalizePersistedTimeframe(entry) ?? []))
  return [...ids].slice(0, EXTENDED_PINNED_TIMEFRAMES_MAX)
}

export function normalizeChartTimeframeOverrides(record: Record<string, unknown>): Record<number, string> {
  const entries = Object.entries(record).map(([slot, value]) => [slot, normalizePersistedTimeframe(value)])
  return Object.fromEntries(entries.filter(([slot, timeframe]) => isSubChartKey(slot!) && timeframe))
}

/**
 * Accepts "1" or "12" but not "0", "01" or "x".
 */
export function isSubChartKey(key: string): boolean {
  return /^[1-9]\d*$/.test(key)
}
