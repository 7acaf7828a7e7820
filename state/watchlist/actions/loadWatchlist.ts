// The service's list is the truth. A load first tells the service what it has missed, and then shows its list.
import { t } from '#app/i18n/i18n.ts'
import { stockFromWatchlistItem } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import type { WatchlistItem } from '#packages/core/wire/watchlist.ts'
import { reconcileUnsentItems } from '#state/watchlist/server/uploadItems.ts'
import { creationTimeOf, groupIdsOfItem, watchlistApi } from '#state/watchlist/server/watchlistApi.ts'
import {
  clearWatchlistDirty,
  isWatchlistDirty,
  listUnsentItems,
  listWatchlistDeletions,
} from '#state/watchlist/server/watchlistOutbox.ts'
import type { WatchedItem } from '#state/watchlist/server/WatchlistSyncMeta.ts'
import { whenEditsSettled, type WatchlistEdit } from '#state/watchlist/WatchlistEdit.ts'
import { hasPlaceholderName, isRealWatchlist, watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { hasExplicitClear, readRecoverySnapshot } from '#state/watchlist/watchlistRecovery.ts'
import { readFilledList, upload, UploadFailed } from './fillEmptyList.ts'
import { cleanupOrphanGroupAssigns } from './groups.ts'
import { flushDeletionsWithRecovery } from './removeItems.ts'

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
  let current = await readFilledList(edit)
  const unsent = listUnsentItems()
  if (unsent.length > 0) {
    await upload('自选股对账失败，保留本地快照，暂不覆盖:', reconcileUnsentItems(edit, unsent, current))
    current = await watchlistApi.getAll()
  }
  edit.assertCurrent()
  if (isWatchlistDirty()) await clearWatchlistDirty([])
  return current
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
