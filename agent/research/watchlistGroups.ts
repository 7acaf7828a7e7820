import { clamp } from '#packages/core/math/clamp.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'

const MAX_GROUPS = 20
const MAX_ID_LENGTH = 64
const MAX_NAME_LENGTH = 20
const MAX_COUNT = 1000

export interface WatchlistGroupSummary {
  id: string
  name: string
  count: number
}

/** The groups of the watchlist and how many instruments each has. Empty when the user has made none. */
export function watchlistGroupsSummary(): WatchlistGroupSummary[] {
  const { watchlist, watchlistGroups, watchlistGroupAssign } = useAppStore.getState()
  const groupsOfItems = watchlist.map((item) => watchlistGroupAssign[watchlistEntryKey(item)] ?? [])
  const countOf = (id: string) =>
    groupsOfItems.filter((groups) => (id === DEFAULT_GROUP_ID ? groups.length === 0 : groups.includes(id))).length
  return normalizeWatchlistGroups(watchlistGroups.map(({ id, name }) => ({ id, name, count: countOf(id) })))
}

/** Keeps the groups within what the service accepts. Of two with one id, the first counts. */
export function normalizeWatchlistGroups(groups: readonly WatchlistGroupSummary[]): WatchlistGroupSummary[] {
  const seen = new Set<string>()
  return groups
    .map(({ id, name, count }) => ({
      id,
      name: cutText(name.trim(), MAX_NAME_LENGTH),
      count: clamp(Math.floor(count), 0, MAX_COUNT),
    }))
    .filter(({ id, name }) => {
      const isKept = id.length > 0 && id.length <= MAX_ID_LENGTH && name !== '' && !seen.has(id)
      seen.add(id)
      return isKept
    })
    .slice(0, MAX_GROUPS)
}
