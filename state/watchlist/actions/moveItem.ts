import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { watchlistApi } from '#state/watchlist/server/watchlistApi.ts'
import type { WatchlistCompletionTracker, WatchlistEdit } from '#state/watchlist/WatchlistEdit.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { ensureListFilled, showsForeignList } from './fillEmptyList.ts'

const log = createLogger('Watchlist')

/** Each request names the whole order, so that only the newest one matters. */
let newestNo = 0
/** The order that the service has, while one is on its way to it. */
let takenOrder: string[] | undefined
const onTheirWay = new Set<Promise<unknown>>()

onStartFresh(() => {
  takenOrder = undefined
  onTheirWay.clear()
})

export function moveItem(edit: WatchlistEdit, from: number, to: number, tracker?: WatchlistCompletionTracker): void {
  const before = edit.state.watchlist
  const moved = before[from]
  if (from === to || !moved || !before[to]) return tracker?.onComplete(Promise.resolve())
  edit.commit({ watchlist: before.toSpliced(from, 1).toSpliced(to, 0, moved) })
  edit.finish(sendOrder(edit, before), tracker)
}

/** Tells later whether a row has been moved since. */
export function watchMoves(): () => boolean {
  const seen = newestNo
  return () => newestNo !== seen
}

/** When the last of several requests fails, the rows go back to where the service has them. */
export async function sendOrder(edit: WatchlistEdit, before: readonly StockInfo[]): Promise<void> {
  if (!edit.isSignedIn) return
  const no = ++newestNo
  const order = edit.state.watchlist.map(watchlistEntryKey)
  takenOrder ??= before.map(watchlistEntryKey)
  const positions = order.map((symbol, index) => ({ symbol, order: index }))
  const sending = ensureListFilled(edit).then(async () => {
    if (!showsForeignList(edit)) await watchlistApi.reorder(positions)
  })
  onTheirWay.add(sending)
  try {
    await sending
    takenOrder = order
  } catch (error) {
    onTheirWay.delete(sending)
    log.warn('reorderWatchlist API 失败:', messageOf(error))
    // An earlier one may still arrive.
    await Promise.allSettled(onTheirWay)
    if (no !== newestNo) return
    edit.commit({ watchlist: inOrder(edit.state.watchlist, takenOrder) })
    edit.warn('stateUi.watchlist.orderNotSaved')
    throw error
  } finally {
    onTheirWay.delete(sending)
    if (onTheirWay.size === 0) takenOrder = undefined
  }
}

/** What the order doesn't name has been added since, and keeps its place. */
function inOrder(watchlist: readonly StockInfo[], order: readonly string[]): StockInfo[] {
  const places = new Map(order.map((symbol, index) => [symbol, index]))
  const placeOf = (stock: StockInfo) => places.get(watchlistEntryKey(stock))
  const known = watchlist.filter((stock) => placeOf(stock) !== undefined).sort((a, b) => placeOf(a)! - placeOf(b)!)
  return watchlist.map((stock) => (placeOf(stock) === undefined ? stock : known.shift()!))
}
