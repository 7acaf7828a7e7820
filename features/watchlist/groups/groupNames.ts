import { t } from '#app/i18n/i18n.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import type { WatchlistGroup } from '#state/watchlist/watchlistItems.ts'

/** The store never defines the default group, so every list of groups puts it first itself. */
export function withDefaultGroup(groups: readonly WatchlistGroup[]): WatchlistGroup[] {
  return [
    { id: DEFAULT_GROUP_ID, name: t('accountUi.watchlist.defaultGroup'), color: 'var(--ks-ds-s-fg-subtle)' },
    ...ownGroupsOf(groups),
  ]
}

export function ownGroupsOf(groups: readonly WatchlistGroup[]): WatchlistGroup[] {
  return groups.filter(({ id }) => id !== DEFAULT_GROUP_ID)
}

/** Compared with all groups but the one that is being renamed. */
export function isGroupNameTaken(groups: readonly WatchlistGroup[], name: string, ownId?: string): boolean {
  return withDefaultGroup(groups).some((group) => group.id !== ownId && group.name === name.trim())
}
