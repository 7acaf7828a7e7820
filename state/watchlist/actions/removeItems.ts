/*
 * Removes watched items from the list at once and then carries the removal to the service through
 * an outbox. The exported removals differ in how they pick rows and word their messages; they
 * share `removeWhere`, which drops the rows, and `sendRemoval`, which queues and flushes them. A
 * removal that can't be queued is undone, while one that is queued but not yet accepted stays
 * hidden and waits. Flushing covers the whole outbox, so its result may concern other removals
 * too, and loading the list uses the same flush.
 */
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { isGlobalMarketInstrument } from '#packages/core/instruments/classifyInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { reconcileUnsentItems } from '#state/watchlist/server/uploadItems.ts'
import { watchlistApi } from '#state/watchlist/server/watchlistApi.ts'
import {
  enqueueWatchlistDeletions,
  flushWatchlistDeletionOutbox,
  markWatchlistDirty,
  type WatchlistFlushResult,
} from '#state/watchlist/server/watchlistOutbox.ts'
import type { WatchlistCompletionTracker, WatchlistEdit } from '#state/watchlist/WatchlistEdit.ts'
import { isInWatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { forgetExplicitClear, markExplicitClear } from '#state/watchlist/watchlistRecovery.ts'
import { ensureListFilled } from './fillEmptyList.ts'

/** How one kind of removal is named in the log and to the user. */
interface Removal {
  logName: string
  /**
   * Set for removals of many items. Its presence also turns on the notice about a partly accepted
   * batch.
   */
  batchId?: string
  /** The message for a removal that could not be noted, and has been taken back. */
  failedKey: string
  /** The message for a removal that waits in the outbox. */
  pendingKey: string
  params?: Record<string, string>
}

const log = createLogger('Watchlist')

/**
 * The display name is read before the row is dropped, and the symbol stands in when there is none.
 * An unknown symbol matches no row, so nothing is queued and the tracker completes at once.
 */
export function removeItem(edit: WatchlistEdit, symbol: string, tracker?: WatchlistCompletionTracker): void {
  const stock = edit.find(symbol)
  const removal = {
    logName: `removeFromWatchlist（${symbol}）`,
    failedKey: 'stateUi.watchlist.removeFailed',
    pendingKey: 'stateUi.watchlist.removePending',
    params: { name: (stock && instrumentDisplayName(stock)) || symbol },
  }
  removeWhere(edit, (item) => item === stock, removal, tracker)
}

export function removeGlobalItems(edit: WatchlistEdit): number {
  return removeWhere(edit, isGlobalMarketInstrument, {
    logName: 'removeAllGlobalSymbols ',
    batchId: createBatchId('remove-global'),
    failedKey: 'stateUi.watchlist.batchClearFailed',
    pendingKey: 'stateUi.watchlist.batchClearPending',
  })
}

/**
 * Members leave the whole watchlist, not just the group, and the group's definition isn't touched
 * here. The number returned is known before the service has answered.
 */
export function removeItemsOfGroup(edit: WatchlistEdit, groupId: string, tracker?: WatchlistCompletionTracker): number {
  const removal = {
    logName: `clearWatchlistGroup（${groupId}）`,
    batchId: createBatchId('clear-group'),
    failedKey: 'stateUi.watchlist.clearGroupFailed',
    pendingKey: 'stateUi.watchlist.clearGroupPending',
  }
  return removeWhere(
    edit,
    (item) => isInWatchlistGroup(edit.state.watchlistGroupAssign, item, groupId),
    removal,
    tracker,
  )
}

/** Sends the outbox. A batch that the service accepted only in part is put back, here and there. */
export async function flushDeletionsWithRecovery(
  edit: WatchlistEdit,
  { showsToast = false } = {},
): Promise<WatchlistFlushResult> {
  const result = await flushWatchlistDeletionOutbox(() => ensureListFilled(edit))
  // After the session has changed, the rolled-back items must not be put into the list that is now
  // shown.
  if (result.rolledBack.length === 0 || !edit.isCurrent) return result
  edit.insert(result.rolledBack)
  forgetExplicitClear()
  // The items are marked before the request, so a failure below leaves them recorded as still to
  // be sent. That is why the error is only logged.
  const restored = markWatchlistDirty(result.rolledBack)
  try {
    await reconcileUnsentItems(edit, restored, await watchlistApi.getAll())
  } catch (error) {
    log.warn('批量删除部分成功后的云端恢复未完成，已保留本地完整列表等待重试:', messageOf(error))
  }
  if (showsToast) edit.warn('stateUi.watchlist.batchPartialRecovered')
  return result
}

function removeWhere(
  edit: WatchlistEdit,
  isRemoved: (stock: StockInfo) => boolean,
  removal: Removal,
  tracker?: WatchlistCompletionTracker,
): number {
  // The order is the row's index before anything is dropped, which lets a rollback restore the
  // place. Removing B and D from A, B, C, D records 1 and 3.
  const items = edit.state.watchlist.flatMap((stock, order) =>
    isRemoved(stock) ? { ...edit.describe(stock), order } : [],
  )
  if (items.length === 0) {
    tracker?.onComplete(Promise.resolve())
    return 0
  }
  edit.drop(items.map(({ symbol }) => symbol))
  // This has to follow the drop, as it tests what is left. The marker keeps a failed load from
  // filling a deliberately emptied list from the recovery snapshot.
  if (edit.state.watchlist.length === 0) markExplicitClear()
  edit.finish(sendRemoval(edit, items, removal), tracker)
  return items.length
}

/**
 * The two stages fail differently: before the removal is queued, an error brings the rows back;
 * afterwards, the queued removal remains and the user hears that it is pending. Both reject, so
 * the tracker learns of the failure.
 */
async function sendRemoval(edit: WatchlistEdit, items: Parameters<WatchlistEdit['insert']>[0], removal: Removal) {
  const { logName, batchId, params } = removal
  try {
    await enqueueWatchlistDeletions(items, batchId)
  } catch (error) {
    log.warn(`${logName}删除任务持久化失败，恢复本地:`, messageOf(error))
    // The rows return, so the list no longer counts as cleared on purpose.
    if (edit.isCurrent) forgetExplicitClear()
    edit.insert(items)
    edit.warn(removal.failedKey, params)
    throw error
  }
  // Signed out, the work ends successfully here with the removal still in the outbox.
  if (!edit.isSignedIn) return

  const symbols = new Set(items.map(({ symbol }) => symbol))
  // Failures of older removals in the same flush must not make this one fail.
  const isOwn = ({ symbol }: { symbol: string }) => symbols.has(symbol)
  let wasRolledBack = false
  try {
    const { failed, rolledBack } = await flushDeletionsWithRecovery(edit, { showsToast: batchId !== undefined })
    wasRolledBack = rolledBack.some(isOwn)
    if (wasRolledBack) throw new Error('watchlist_delete_rolled_back')
    if (failed.some(isOwn)) throw new Error('watchlist_sync_pending')
  } catch (error) {
    log.warn(`${logName}同步未完成，保留删除任务等待重试:`, messageOf(error))
    // Rows that were rolled back are visible again, so calling their removal pending would be
    // untrue.
    if (!wasRolledBack) edit.warn(removal.pendingKey, params)
    throw error
  }
}

function createBatchId(kind: string): string {
  return `${kind}-${Date.now()}-${Math.random().toString(16).slice(2)}`
}
