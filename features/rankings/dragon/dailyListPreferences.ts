/*
 * Keeps the filter, order and layout of the daily list in stored JSON. Stored data may be missing
 * or malformed, so reading checks each value against the current choices.
 */
import { fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { DAILY_FILTERS, DAILY_SORT_KEYS, type DailyFilter, type DailySortKey } from './dailyEntries.ts'
import type { SortDirection } from '#features/rankings/SortHeader.tsx'

const STORAGE_KEY = 'dragon-daily-list'

/** How the user last looked at the daily list. */
export interface DailyListPreferences {
  filter: DailyFilter
  sort: { key: DailySortKey; direction: SortDirection }
  mode: 'card' | 'compact'
}

/**
 * Each field falls back by itself, so an unknown filter does not cost the user a valid order or
 * mode. With nothing stored, the result is `all`, `net` descending and cards.
 */
export function readDailyListPreferences(): DailyListPreferences {
  const { filter, sort, mode } = fieldsOf(readStoredJson(STORAGE_KEY))
  const { key, direction } = fieldsOf(sort)
  return {
    filter: isOneOf(filter, DAILY_FILTERS) ? filter : 'all',
    sort: { key: isOneOf(key, DAILY_SORT_KEYS) ? key : 'net', direction: direction === 'asc' ? 'asc' : 'desc' },
    mode: mode === 'compact' ? 'compact' : 'card',
  }
}

export function writeDailyListPreferences(preferences: DailyListPreferences): void {
  writeStoredJson(STORAGE_KEY, preferences)
}
