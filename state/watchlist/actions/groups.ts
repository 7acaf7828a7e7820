// The definitions of groups travel as a synced key. An item's memberships are part of its entry at the service.
import { t } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { watchlistApi } from '#state/watchlist/server/watchlistApi.ts'
import type { WatchedItem } from '#state/watchlist/server/WatchlistSyncMeta.ts'
import type { WatchlistCompletionTracker, WatchlistEdit } from '#state/watchlist/WatchlistEdit.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import { isSameGroupSet, type WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { ensureListFilled, placeOfShownItem } from './fillEmptyList.ts'

/** New groups take these in turn. They are stored with the group, so they cannot come from the theme. */
const WATCHLIST_GROUP_COLORS = [
  '#3B82F6',
  '#F59E0B',
  '#8B5CF6',
  '#06B6D4',
  '#EC4899',
  '#84CC16',
  '#F97316',
  '#64748B',
] as const

const log = createLogger('Watchlist')

/**
 * The id joins the current milliseconds with up to three random base-36 characters. If a group in
 * the given list already has it, the function calls itself for another, so the returned id is
 * unique within that list. Without an explicit colour, the count of existing groups picks one: the
 * third group gets the colour at index 2.
 */
export function createGroup(groups: readonly WatchlistGroup[], name: string, color?: string): WatchlistGroup {
  const id = `grp-${Date.now()}-${Math.random().toString(36).slice(2, 5)}`
  return groups.some((group) => group.id === id)
    ? createGroup(groups, name, color)
    : { id, name, color: color ?? colorAt(groups.length), updatedAt: Date.now() }
}

/**
 * The default group can't be removed. The destructured lists are read before the commit and still
 * hold the removed group, so its old position can be found afterwards. The definition goes first,
 * then `regroup` strips the id from each member and sends the change.
 */
export function removeGroup(edit: WatchlistEdit, groupId: string): void {
  if (groupId === DEFAULT_GROUP_ID) return
  const { watchlist, watchlistGroups } = edit.state
  edit.commit({ watchlistGroups: watchlistGroups.filter(({ id }) => id !== groupId) })
  const members = watchlist.map((stock) => edit.describe(stock)).filter(({ groupIds }) => groupIds.includes(groupId))
  const position = watchlistGroups.findIndex(({ id }) => id === groupId)
  // Members that are rolled back need their group, or the next load would make an untitled one for them.
  const putBack = () => {
    // Filtering the id out first keeps the group from appearing twice if it has come back in the
    // meantime. Other groups added since are kept, because the current list is the base. If the
    // list has become shorter than the old position, `toSpliced` appends the group at the end.
    const others = edit.state.watchlistGroups.filter(({ id }) => id !== groupId)
    if (position >= 0) edit.commit({ watchlistGroups: others.toSpliced(position, 0, watchlistGroups[position]!) })
  }
  regroup(edit, members, ({ groupIds }) => groupIds.filter((id) => id !== groupId), { onFailure: putBack })
}

/**
 * The change function receives the item's present groups, and its result is cleaned before use:
 * duplicates and the default group are dropped. A result of `['a', 'a', DEFAULT_GROUP_ID]` is
 * stored as `['a']`. For a symbol that isn't watched, the tracker still gets a resolved promise,
 * so its caller isn't left waiting.
 */
export function setGroupsOfItem(
  edit: WatchlistEdit,
  symbol: string,
  change: (groupIds: readonly string[]) => readonly string[],
  tracker?: WatchlistCompletionTracker,
): void {
  const stock = edit.find(symbol)
  if (!stock) return tracker?.onComplete(Promise.resolve())
  const groupsOf = ({ groupIds }: WatchedItem) => [...new Set(change(groupIds))].filter((id) => id !== DEFAULT_GROUP_ID)
  regroup(edit, [edit.describe(stock)], groupsOf, { tracker })
}

/** Forgets the memberships of codes that are no longer watched, and defines the groups that memberships name in vain. */
export function cleanupOrphanGroupAssigns(edit: WatchlistEdit): void {
  const assignBefore = edit.state.watchlistGroupAssign
  // The callback changes nothing; the call is made for what `rewrite` does to the assignment map.
  // The state must be read again after it, and the log line below depends on the map being a
  // different object.
  edit.rewrite((item) => item)
  const { watchlistGroupAssign, watchlistGroups } = edit.state
  if (watchlistGroupAssign !== assignBefore) log.info('规范化自选分组映射（剔除已不在自选列表的股票）')

  // Several items may name the same missing group, so the ids go through a set and each gets one
  // placeholder. With three groups defined and two missing, the placeholders are numbered 1 and 2
  // and take the colours at indexes 3 and 4.
  const usedIds = new Set(Object.values(watchlistGroupAssign).flat())
  const ids = [...usedIds].filter((id) => id !== DEFAULT_GROUP_ID && !watchlistGroups.some((group) => group.id === id))
  if (ids.length === 0) return
  const name = t('residualUi.store.groupUnnamed')
  // Without `updatedAt`, a placeholder gives way when the real definition arrives from another device.
  const placeholders = ids.map((id, index) => ({
    id,
    name: ids.length > 1 ? `${name} ${index + 1}` : name,
    color: colorAt(watchlistGroups.length + index),
  }))
  edit.commit({ watchlistGroups: [...watchlistGroups, ...placeholders] })
  log.warn(`检测到 ${ids.length} 个成员关系引用的分组定义缺失，已补建占位分组以保留股票分组归属: ${ids.join(', ')}`)
}

/**
 * Shows the new memberships at once, then sends one request for each item. Items succeed or fail
 * on their own, and a failed one returns to its earlier groups. The given items must describe the
 * state before the change, since both the rollback and the list of groups left are taken from
 * them.
 */
function regroup(
  edit: WatchlistEdit,
  items: readonly WatchedItem[],
  groupsOf: (item: WatchedItem) => readonly string[],
  { tracker, onFailure }: { tracker?: WatchlistCompletionTracker; onFailure?: () => void },
): void {
  // The new groups are worked out once, before the state changes, so the rewrite, the requests and
  // the rollback check all use the same arrays.
  const nextGroups = new Map(items.map((item) => [item.symbol, groupsOf(item)]))
  edit.rewrite((item) => ({ ...item, groupIds: nextGroups.get(item.symbol) ?? item.groupIds }))

  const failures = new Map<string, unknown>()
  const leftOut: string[] = []
  // All items await the same promise for the filled list. If it rejects, each of them lands in the
  // catch below and is handled like a failed request of its own.
  const send = async (before: WatchedItem, listFilled: Promise<void>) => {
    const groupIds = nextGroups.get(before.symbol)!
    try {
      await listFilled
      await sendMemberships(edit, before, groupIds)
    } catch (error) {
      // An instrument that a full list has no room for stays on this device, and so do its groups.
      if (error instanceof HttpError && error.code === 'WATCHLIST_LIMIT_EXCEEDED') {
        leftOut.push(before.symbol)
        return
      }
      failures.set(before.symbol, error)
      // Only an item that still has the groups set here is rolled back. If the user has regrouped
      // it while the request ran, that later choice stays.
      const stock = edit.find(before.symbol)
      const isUntouched = stock && isSameGroupSet(edit.describe(stock).groupIds, groupIds)
      if (isUntouched) edit.update(before.symbol, { groupIds: before.groupIds })
    }
  }
  const stocks = items.map(({ stock }) => stock)
  // Holds the groups that each item leaves: going from `a, b` to `b, c` gives `a`.
  const leftGroups = new Map(
    items.map(({ symbol, groupIds }) => [symbol, groupIds.filter((id) => !nextGroups.get(symbol)!.includes(id))]),
  )
  const sent = edit.whileUnsent(
    stocks,
    async () => {
      if (edit.isSignedIn && items.length > 0) {
        const listFilled = ensureListFilled(edit)
        await Promise.all(items.map((item) => send(item, listFilled)))
      }
      // Items left out for lack of room are reported as unsent too, but they aren't in `failures`,
      // so they cause no warning and no rejection.
      return [...failures.keys(), ...leftOut]
    },
    (symbol) => leftGroups.get(symbol) ?? [],
  )
  const work = sent.then(() => {
    // The throw ends the loop in its first round. However many items failed, `onFailure` runs
    // once, one warning appears, and the tracked work rejects with the first error recorded.
    for (const error of failures.values()) {
      onFailure?.()
      edit.warn('stateUi.watchlist.groupsNotSaved')
      throw error
    }
  })
  edit.finish(work, tracker)
}

/**
 * A 404 is taken to mean that the service doesn't have the item, so it is added together with its
 * groups and its original `addedAt`. Any other error goes to the caller, which rolls back.
 */
async function sendMemberships(edit: WatchlistEdit, { symbol, addedAt }: WatchedItem, groupIds: readonly string[]) {
  try {
    await watchlistApi.setGroups(symbol, groupIds)
  } catch (error) {
    if (!(error instanceof HttpError && error.status === 404)) throw error
    edit.assertCurrent()
    // The item is looked up again because it may have been removed during the request. Adding it
    // then would bring it back at the service.
    const stock = edit.find(symbol)
    if (!stock) return
    const order = placeOfShownItem(edit, edit.state.watchlist.indexOf(stock))
    await watchlistApi.add(stock, groupIds, order, { addedAt })
  }
}

/**
 * Positions past the end start over: with eight colours, position 8 gives index 0 and position 9
 * gives index 1.
 */
function colorAt(position: number): string {
  return WATCHLIST_GROUP_COLORS[position % WATCHLIST_GROUP_COLORS.length]!
}
