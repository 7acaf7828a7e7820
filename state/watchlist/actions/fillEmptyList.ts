// The service has no list for a new account, until a page sends the one that it shows. That must happen before the service
// hears of the first change. Otherwise an entry that is added or put into a group would be the whole list, and after a
// removal the service takes an empty list for the user's own choice.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { MAX_WATCHLIST_ENTRIES, type WatchlistItem, type WatchlistSeed } from '#packages/core/wire/watchlist.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { uploadMissingWatchlistItems } from '#state/watchlist/server/uploadItems.ts'
import { watchlistApi } from '#state/watchlist/server/watchlistApi.ts'
import { listUnsentItems, listWatchlistDeletions } from '#state/watchlist/server/watchlistOutbox.ts'
import type { WatchedItem } from '#state/watchlist/server/WatchlistSyncMeta.ts'
import type { WatchlistEdit } from '#state/watchlist/WatchlistEdit.ts'
import { DEFAULT_WATCHLIST_SYMBOLS, isRealWatchlist, watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { forgetExplicitClear, hasExplicitClear, readRecoverySnapshot } from '#state/watchlist/watchlistRecovery.ts'

/** A failure after which the local list stays as it is. */
export class UploadFailed extends Error {}

const DEFAULT_KEYS = DEFAULT_WATCHLIST_SYMBOLS.map(watchlistEntryKey)

const log = createLogger('Watchlist')

/** What this page knows of one user's list at the service. */
class KnownList {
  readonly context = persistenceManager.captureNamespaceContext()
  /** Two fills at once would disturb each other. */
  readonly fills = new SerialQueue()
  /** This page has read the list, and filled it if that was due. */
  isFilled = false
  /** The list came from this page, or begins with the built-in one. An order of the built-in entries then holds for it. */
  isAsShown = false
}

let known = new KnownList()

/** Reads the service's list. An empty one is filled first, unless the user has emptied it. */
export function readFilledList(edit: WatchlistEdit): Promise<WatchlistItem[]> {
  edit.assertCurrent()
  const list = listOfCurrentUser()
  return list.fills.run(() => fillAndRead(edit, list))
}

/**
 * Every change waits for this before it goes to the service. Meanwhile the user may have taken the edit back, so the
 * caller looks again. It rejects when the user has changed.
 */
export async function ensureListFilled(edit: WatchlistEdit): Promise<void> {
  edit.assertCurrent()
  const list = listOfCurrentUser()
  if (list.isFilled) return
  await list.fills.run(async () => {
    if (list.isFilled) return
    await fillAndRead(edit, list, { leavesUnsent: true }).catch((error) => {
      throw error instanceof UploadFailed ? error.cause : error
    })
  })
  edit.assertCurrent()
}

/**
 * Whether the page still shows the built-in list although the account has another one, as a new device does until the first
 * load. The built-in entries are the ones without a time at which they were added. Ask once the list is filled.
 */
export function showsForeignList({ state }: WatchlistEdit): boolean {
  const isBuiltIn = (stock: StockInfo) => !Object.hasOwn(state.watchlistAddedAt, watchlistEntryKey(stock))
  return !state.isWatchlistLoaded && !listOfCurrentUser().isAsShown && state.watchlist.some(isBuiltIn)
}

/** Where the service inserts an item of this page that it lacks. In a list that the page doesn't show yet, that is the end. */
export function placeOfShownItem(edit: WatchlistEdit, order: number): number {
  return showsForeignList(edit) ? MAX_WATCHLIST_ENTRIES : order
}

function listOfCurrentUser(): KnownList {
  const isCurrent = known.context === persistenceManager.captureNamespaceContext()
  return (known = isCurrent ? known : new KnownList())
}

/** The unsent items are left to the actions that are about to send them, and that answer for a refusal. */
async function fillAndRead(
  edit: WatchlistEdit,
  list: KnownList,
  { leavesUnsent = false } = {},
): Promise<WatchlistItem[]> {
  const found = await watchlistApi.getAll()
  edit.assertCurrent()
  if (found.length > 0) forgetExplicitClear()
  const isUploaded =
    found.length === 0
      ? await fillEmptyList(edit, leavesUnsent)
      : isUnfinishedSeed(edit, list, found) && (await seedDefaultList(edit))
  const items = isUploaded ? await watchlistApi.getAll() : found
  list.isFilled = true
  list.isAsShown ||= isUploaded || DEFAULT_KEYS.every((symbol, index) => found[index]?.symbol === symbol)
  return items
}

/**
 * Uploads the user's own list, else the one of their last sign-out, else the built-in one. Resolves to false when there is
 * nothing to upload, or when the service refuses it: the user has emptied the list, here or on another device.
 */
async function fillEmptyList(edit: WatchlistEdit, leavesUnsent: boolean): Promise<boolean> {
  if (hasExplicitClear()) {
    log.info('自选股为用户显式清空，保持空列表（跳过本地/恢复快照回填）')
    return false
  }
  const { watchlist } = edit.state
  const snapshot = isRealWatchlist(watchlist) ? [] : readRecoverySnapshot()
  if (snapshot.length > 0) {
    edit.replace(snapshot)
    const refill = uploadWhole(edit, snapshot, 'refill')
    const isRefilled = await upload('自选股恢复快照回填云端失败，先恢复本地显示:', refill)
    if (isRefilled) log.info(`自选股从恢复快照回填云端 ${snapshot.length} 条`)
    return isRefilled
  }
  if (watchlist.length === 0) return false
  if (isDefaultButForEdits(edit)) return seedDefaultList(edit)
  const left = leavesUnsent ? symbolsOf(listUnsentItems()) : new Set<string>()
  const local = watchlist.map((stock) => edit.describe(stock)).filter(({ symbol }) => !left.has(symbol))
  return upload('云端自选为空，本地回写失败，保留本地数据:', uploadWhole(edit, local, 'refill'))
}

/**
 * Whether the service has only the beginning of the default list. Either an upload broke off, or another device is in the
 * middle of one. This page then uploads the list too: after its user's first removal, the service refuses the rest of the
 * other device's upload. It also refuses this one when the user has removed the missing entries, which a page that has
 * seen the whole list knows without asking.
 */
function isUnfinishedSeed(edit: WatchlistEdit, list: KnownList, serverItems: readonly WatchlistItem[]): boolean {
  const isBeginning =
    serverItems.length < DEFAULT_KEYS.length && serverItems.every(({ symbol }, index) => symbol === DEFAULT_KEYS[index])
  return isBeginning && !list.isFilled && isDefaultButForEdits(edit)
}

/** Whether the list is the built-in one, but for additions and removals that the service has not heard of. */
function isDefaultButForEdits({ state }: WatchlistEdit): boolean {
  const removed = symbolsOf(listWatchlistDeletions())
  const unsent = symbolsOf(listUnsentItems())
  const kept = DEFAULT_KEYS.filter((symbol) => !removed.has(symbol))
  // Another tab may have removed what this one still shows.
  const symbols = state.watchlist.map(watchlistEntryKey).filter((symbol) => !removed.has(symbol))
  return (
    kept.every((symbol, index) => symbols[index] === symbol) &&
    symbols.slice(kept.length).every((symbol) => unsent.has(symbol))
  )
}

/**
 * Resolves to false when the service refuses the default list from the start. What the user has added to it is sent by
 * itself.
 */
async function seedDefaultList(edit: WatchlistEdit): Promise<boolean> {
  const items = edit.state.watchlist.map((stock) => edit.describe(stock))
  const local = items.filter(({ symbol }) => DEFAULT_KEYS.includes(symbol))
  const refused = await uploadMissingWatchlistItems(edit, local.slice(0, 1), [], { seed: 'default' })
  if (refused.length > 0) return false
  await uploadWhole(edit, local, 'default')
  return true
}

/**
 * The items are noted first. After an upload that broke off, the next load would otherwise show only its beginning.
 * Resolves to false when the service refuses them. Only what had been unsent before is then still noted.
 */
async function uploadWhole(edit: WatchlistEdit, items: readonly WatchedItem[], seed: WatchlistSeed): Promise<boolean> {
  let isTaken = true
  await edit.whileUnsent(
    items.map(({ stock }) => stock),
    async () => {
      const refused = await uploadMissingWatchlistItems(edit, items, [], { seed })
      if (refused.length === 0) return []
      isTaken = await uploadRefused(edit, items, refused)
      return items.map(({ symbol }) => symbol)
    },
  )
  return isTaken
}

/**
 * The service refuses the rest of an upload once the user has removed something on another device. If it has none of that
 * rest, the other device saw only the beginning of the list, and the rest is still wanted. If it has some, the other device
 * has uploaded the whole list itself, and what is missing was removed. Resolves to false when the user has emptied the list.
 */
async function uploadRefused(
  edit: WatchlistEdit,
  items: readonly WatchedItem[],
  refused: readonly WatchedItem[],
): Promise<boolean> {
  const serverItems = await watchlistApi.getAll()
  const stored = new Set(serverItems.map(({ symbol }) => symbol))
  const isStored = ({ symbol }: WatchedItem) => stored.has(symbol)
  if (!items.some(isStored)) return false
  if (!refused.some(isStored)) await uploadMissingWatchlistItems(edit, refused, serverItems)
  return true
}

function symbolsOf(items: readonly WatchedItem[]): ReadonlySet<string> {
  return new Set(items.map(({ symbol }) => symbol))
}

export function upload<Result>(logText: string, work: Promise<Result>): Promise<Result> {
  return work.catch((cause) => {
    throw new UploadFailed(`${logText} ${messageOf(cause)}`, { cause })
  })
}
