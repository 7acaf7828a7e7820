import { listSomeTexts } from '#app/i18n/joinTexts.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { stockFromWatchlistItem } from '#packages/core/instruments/normalizeStockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { WatchlistItem } from '#packages/core/wire/watchlist.ts'
import type { WatchlistEdit } from '#state/watchlist/WatchlistEdit.ts'
import { isSameGroupSet, watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { groupIdsOfItem, watchlistApi, type WatchlistAddOptions } from './watchlistApi.ts'
import { clearWatchlistDirty, listWatchlistDeletions } from './watchlistOutbox.ts'
import type { UnsentItem, WatchedItem } from './WatchlistSyncMeta.ts'

/** The notes, by their stamps, of the items that this page has named as left out. */
const namedStamps = new Set<number>()

/**
 * Brings the service up to date with the items, and takes their notes away. It stops at the first failure, except that
 * what a full list has no room for keeps its notes, and so stays on this device. The user is told once what that is.
 */
export async function reconcileUnsentItems(
  edit: WatchlistEdit,
  items: readonly UnsentItem[],
  serverItems: readonly WatchlistItem[],
): Promise<void> {
  let leftOut: readonly UnsentItem[] = []
  await uploadMissingWatchlistItems(edit, items, serverItems).catch(async (error) => {
    if (!(error instanceof HttpError) || error.code !== 'WATCHLIST_LIMIT_EXCEEDED') throw error
    const stored = indexBySymbol(await watchlistApi.getAll())
    leftOut = items.filter(({ symbol }) => !stored.has(upperText(symbol)))
  })
  await pushMissingGroupMemberships(edit, items, serverItems)
  edit.assertCurrent()
  await clearWatchlistDirty(items.filter((item) => !leftOut.includes(item)))
  if (leftOut.some(({ changedAt }) => !namedStamps.has(changedAt))) {
    edit.warn('stateUi.watchlist.leftOut', { names: listSomeTexts(leftOut.map(({ stock }) => stock.name)) })
  }
  for (const { changedAt } of leftOut) namedStamps.add(changedAt)
}

/**
 * Appends, in their order, the items that the service lacks. Another device may add one at the same time, which then keeps
 * its groups unless the item has some here. A seed stops at the first item that the service refuses, and resolves to what
 * is left.
 */
export async function uploadMissingWatchlistItems(
  edit: WatchlistEdit,
  items: readonly WatchedItem[],
  serverItems: readonly WatchlistItem[],
  { seed }: WatchlistAddOptions = {},
): Promise<readonly WatchedItem[]> {
  const known = indexBySymbol(serverItems)
  let order = Math.max(-1, ...serverItems.map((item) => item.order).filter(isFiniteNumber)) + 1
  for (const [index, { symbol, stock, groupIds, addedAt }] of items.entries()) {
    edit.assertCurrent()
    const isRemovedMeanwhile = listWatchlistDeletions().some((entry) => entry.symbol === symbol)
    if (known.has(upperText(symbol)) || isRemovedMeanwhile) continue
    const givenGroupIds = groupIds.length > 0 ? groupIds : undefined
    try {
      known.set(upperText(symbol), await watchlistApi.add(stock, givenGroupIds, order++, { addedAt, seed }))
    } catch (error) {
      if (error instanceof HttpError && error.code === 'WATCHLIST_SEED_REFUSED') return items.slice(index)
      throw error
    }
  }
  return []
}

/**
 * An item keeps the groups that it has at the service, since another device may have given it those, but for the ones that
 * it has left here.
 */
async function pushMissingGroupMemberships(
  edit: WatchlistEdit,
  items: readonly UnsentItem[],
  serverItems: readonly WatchlistItem[],
): Promise<void> {
  const known = indexBySymbol(serverItems)
  for (const { symbol, groupIds, leftGroupIds = [] } of items) {
    edit.assertCurrent()
    const serverItem = known.get(upperText(symbol))
    if (!serverItem) continue
    const serverGroupIds = groupIdsOfItem(serverItem)
    const kept = serverGroupIds.filter((id) => !leftGroupIds.includes(id))
    const wanted = [...new Set([...kept, ...groupIds])]
    if (!isSameGroupSet(wanted, serverGroupIds)) await watchlistApi.setGroups(serverItem.symbol, wanted)
  }
}

/** An older client may have spelled an entry's symbol in another way than this one would. */
function indexBySymbol(serverItems: readonly WatchlistItem[]): Map<string, WatchlistItem> {
  const spellingsOf = (item: WatchlistItem) => [item.symbol, watchlistEntryKey(stockFromWatchlistItem(item))]
  return new Map(serverItems.flatMap((item) => spellingsOf(item).map((symbol) => [upperText(symbol), item] as const)))
}
