// What the user typed and picked, newest first. Each user has their own, on this device.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { asStringList, listOf } from '#packages/core/records/readFields.ts'
import { HABIT_KEYS } from '#packages/core/storage/storeKeys.ts'
import { readStoredJson, removeStoredJson, useStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { normalizeWatchlist } from '#state/watchlist/watchlistItems.ts'

const MAX_KEYWORDS = 8
const MAX_PICKS = 8

/**
 * Each scope has a stored list of its own, and components that pass the same scope share it.
 */
export function useSearchHistory(scope: string) {
  const key = `${HABIT_KEYS.pickerHistory}search:${scope}`
  return {
    history: useStoredJson(key, asStringList),
    rememberSearch: (typed: string) => {
      const keyword = typed.trim()
      if (!keyword) return
      // The list is read from the store, not taken from the rendered history, so two calls before
      // the next render both count. Case is ignored: "btc" typed after "BTC" replaces it and moves
      // to the front.
      const others = asStringList(readStoredJson(key)).filter((old) => old.toLowerCase() !== keyword.toLowerCase())
      // The newest stands first, so the cut drops the oldest once a ninth keyword comes in.
      writeStoredJson(key, [keyword, ...others].slice(0, MAX_KEYWORDS))
    },
    clearSearch: () => removeStoredJson(key),
  }
}

export function useSelectHistory(scope: string) {
  const key = `${HABIT_KEYS.pickerHistory}select:${scope}`
  return {
    history: useStoredJson(key, readPicks),
    rememberSelect: (stock: StockInfo) => {
      if (!stock.code) return
      // The qualified code decides what is the same instrument. Picking it again replaces the old
      // record and moves it to the front.
      const others = readPicks(readStoredJson(key)).filter((old) => toQualifiedCode(old) !== toQualifiedCode(stock))
      writeStoredJson(key, [stock, ...others].slice(0, MAX_PICKS))
    },
    clearSelect: () => removeStoredJson(key),
  }
}

/**
 * Stored JSON can have any shape, so both the display and the next write go through this reading.
 */
function readPicks(stored: unknown): StockInfo[] {
  return normalizeWatchlist(listOf(stored))
}
