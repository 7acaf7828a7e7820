// The service's list is the truth. A load first tells the service what it has missed, and then shows its list.
import { t } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { stockFromWatchlistItem } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import type { WatchlistItem, WatchlistSeed } from '#packages/core/wire/watchlist.ts'
import { reconcileUnsentItems, uploadMissingWatchlistItems } from '#state/watchlist/server/uploadItems.ts'
import { creationTimeOf, groupIdsOfItem, watchlistApi } from '#state/watchlist/server/watchlistApi.ts'
import {
  clearWatchlistDirty,
  isWatchlistDirty,
  listUnsentItems,
  listWatchlistDeletions,
} from '#state/watchlist/server/watchlistOutbox.ts'
import type { WatchedItem } from '#state/watchlist/server/WatchlistSyncMeta.ts'
import { whenEditsSettled, type WatchlistEdit } from '#state/watchlist/WatchlistEdit.ts'
import {
  DEFAULT_SYMBOL,
  hasPlaceholderName,
  isDefaultWatchlist,
  isRealWatchlist,
  watchlistEntryKey,
} from '#state/watchlist/watchlistItems.ts'
import { forgetExplicitClear, hasExplicitClear, readRecoverySnapshot } from '#state/watchlist/watchlistRecovery.ts'
import { cleanupOrphanGroupAssigns } from './groups.ts'
import { flushDeletionsWithRecovery } from './removeItems.ts'

/** A failure after which the local list stays as it is. */
class UploadFailed extends Error {}

const log = createLogger('Watchlist')

/** For an item of the list, the JSON of the entry that it was made from. Converting an entry costs far more than this. */
const sourceOf = new WeakMap<StockInfo, string>()

/** Resolves to the notice for the user, or to null when all went well. */
export async function loadWatchlist(edit: WatchlistEdit): Promise<string | null> {
  try {
    for (;;) {
      const hasNewerEdit = await whenEditsSettled()
      edit.assertCurrent()
      await flushDeletionsWithRecovery(edit)
      edit.assertCurrent()
      if (hasNewerEdit()) continue
      if (listWatchlistDeletions().length > 0) return t('stateUi.watchlist.deletePendingNotice')
      const items = withLeftOut(convert(edit, await readReconciledList(edit)))
      edit.assertCurrent()
      // An answer that is older than the user's last edit would take that edit back.
      if (hasNewerEdit()) continue
      edit.replace(items)
      log.info(`自选股从 API 加载 ${items.length} 条`)
      cleanupOrphanGroupAssigns(edit)
      repairNames(edit)
      return null
    }
  } catch (error) {
    return edit.isCurrent ? recoverFrom(error, edit) : null
  }
}

async function readReconciledList(edit: WatchlistEdit): Promise<WatchlistItem[]> {
  const serverItems = await watchlistApi.getAll()
  edit.assertCurrent()
  const isCleared = serverItems.length === 0 && listUnsentItems().length === 0 && hasExplicitClear()
  if (isCleared) log.info('自选股为用户显式清空，保持空列表（跳过本地/恢复快照回填）')
  if (serverItems.length > 0) forgetExplicitClear()

  const isRefilled =
    serverItems.length === 0
      ? !hasExplicitClear() && (await refillEmptyList(edit))
      : isBrokenOffSeed(edit, serverItems) && (await seedDefaultList(edit))
  let current = isRefilled ? await watchlistApi.getAll() : serverItems
  const unsent = listUnsentItems()
  if (unsent.length > 0) {
    await upload('自选股对账失败，保留本地快照，暂不覆盖:', reconcileUnsentItems(edit, unsent, current))
    current = await watchlistApi.getAll()
  }
  edit.assertCurrent()
  if (isWatchlistDirty()) await clearWatchlistDirty([])
  return current
}

/**
 * Uploads the user's own list, else the one of their last sign-out, else the built-in one. Resolves to false when the
 * service refuses it, since the user has emptied the list on another device.
 */
async function refillEmptyList(edit: WatchlistEdit): Promise<boolean> {
  const { watchlist } = edit.state
  const local = watchlist.map((stock) => edit.describe(stock))
  if (isRealWatchlist(watchlist)) {
    return upload('云端自选为空，本地回写失败，保留本地数据:', uploadWhole(edit, local, 'refill'))
  }
  const snapshot = readRecoverySnapshot()
  if (snapshot.length > 0) {
    edit.replace(snapshot)
    const refill = uploadWhole(edit, snapshot, 'refill')
    const isRefilled = await upload('自选股恢复快照回填云端失败，先恢复本地显示:', refill)
    if (isRefilled) log.info(`自选股从恢复快照回填云端 ${snapshot.length} 条`)
    return isRefilled
  }
  return isDefaultWatchlist(watchlist) && seedDefaultList(edit)
}

/** The first entry of the default list is sent before the others are noted, and its answer may have been lost. */
function isBrokenOffSeed({ state }: WatchlistEdit, serverItems: readonly WatchlistItem[]): boolean {
  const isFirstOnly = serverItems.length === 1 && serverItems[0]!.symbol === watchlistEntryKey(DEFAULT_SYMBOL)
  return isFirstOnly && isDefaultWatchlist(state.watchlist)
}

/** Resolves to false when the service refuses the default list. */
async function seedDefaultList(edit: WatchlistEdit): Promise<boolean> {
  const local = edit.state.watchlist.map((stock) => edit.describe(stock))
  try {
    await uploadMissingWatchlistItems(edit, local.slice(0, 1), [], { seed: 'default' })
  } catch (error) {
    if (isRefusedSeed(error)) return false
    throw error
  }
  return uploadWhole(edit, local, 'default')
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
      try {
        await uploadMissingWatchlistItems(edit, items, [], { seed })
        return []
      } catch (error) {
        if (!isRefusedSeed(error)) throw error
        isTaken = false
        return items.map(({ symbol }) => symbol)
      }
    },
  )
  return isTaken
}

function isRefusedSeed(error: unknown): boolean {
  return error instanceof HttpError && error.code === 'WATCHLIST_SEED_REFUSED'
}

function upload<Result>(logText: string, work: Promise<Result>): Promise<Result> {
  return work.catch((cause) => {
    throw new UploadFailed(`${logText} ${messageOf(cause)}`)
  })
}

/** What a full list at the service has no room for stays on this device, after the others. */
function withLeftOut(items: WatchedItem[]): WatchedItem[] {
  const known = new Set(items.map(({ symbol }) => symbol))
  return [...items, ...listUnsentItems().filter(({ symbol }) => !known.has(symbol))]
}

/** An item that has not changed keeps its objects, so a load that brings no news renders and stores nothing. */
function convert(edit: WatchlistEdit, serverItems: WatchlistItem[]): WatchedItem[] {
  const local = new Map(edit.state.watchlist.map((stock) => [watchlistEntryKey(stock), stock]))
  return serverItems
    .toSorted((a, b) => a.order - b.order)
    .map((entry) => {
      const stock = toStock(entry, local.get(entry.symbol))
      const { symbol, groupIds: localGroupIds, addedAt } = edit.describe(stock)
      const groupIds = isSameStoredValue(localGroupIds, groupIdsOfItem(entry)) ? localGroupIds : groupIdsOfItem(entry)
      return { symbol, stock, groupIds, addedAt: creationTimeOf(entry) ?? addedAt }
    })
}

function toStock(entry: WatchlistItem, known: StockInfo | undefined): StockInfo {
  const source = JSON.stringify(entry)
  if (known && sourceOf.get(known) === source) return known
  const converted = stockFromWatchlistItem(entry)
  const stock = known && isSameStoredValue(known, converted) ? known : converted
  sourceOf.set(stock, source)
  return stock
}

/** The list shows meanwhile. An instrument that the catalogue lacks is not asked for at every load. */
function repairNames(edit: WatchlistEdit): void {
  const nameless = edit.state.watchlist.filter(
    (item) => item.availabilityStatus !== 'unsupported' && hasPlaceholderName(item),
  )
  if (nameless.length === 0) return
  import('./repairPlaceholderNames.ts')
    .then(({ repairPlaceholderNames }) => repairPlaceholderNames(edit, nameless))
    .catch((error) => log.warn('The names could not be repaired.', error))
}

function recoverFrom(error: unknown, edit: WatchlistEdit): string {
  const message = messageOf(error)
  if (error instanceof UploadFailed) {
    log.warn(message)
    return t('stateUi.watchlist.syncFailedNotice')
  }
  if (hasExplicitClear()) {
    log.warn('自选股 API 失败，但存在显式清空标记，跳过恢复快照回填:', message)
    return t('stateUi.watchlist.syncFailedNotice')
  }
  const snapshot = readRecoverySnapshot()
  if (snapshot.length > 0 && !isRealWatchlist(edit.state.watchlist)) {
    edit.replace(snapshot)
    log.warn(`自选股 API 失败，已回退恢复快照: ${message}`)
    return t('stateUi.watchlist.restoredLocallyNotice')
  }
  log.warn('自选股从 API 加载失败:', message)
  edit.toast('error', t('stateUi.watchlist.loadNetworkFailed'))
  return t('stateUi.watchlist.loadFailedNotice')
}
