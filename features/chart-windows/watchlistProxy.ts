// The watchlist of a chart window. It lives in memory, as the main window's snapshots bring it, and every change is sent
// to the main window.
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import type { ChartWatchlistEdit, ChartWatchlistSnapshot } from '#packages/core/desktop/chartWindows.ts'
import { isGlobalMarketInstrument } from '#packages/core/instruments/classifyInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import type { WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { isInWatchlistGroup, watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import type { WatchlistSlice } from '#state/watchlist/watchlistSlice.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'

const list = () => useAppStore.getState().watchlist
/**
 * Compares keys and not objects, because the stock at hand may be another object than the entry in
 * the list.
 */
const isAbsent = (stock: StockInfo) => !list().some((item) => watchlistEntryKey(item) === watchlistEntryKey(stock))

/**
 * Results are worked out at once from this window's copy of the list, without waiting for the main
 * window, so they are a forecast of what it will do. Except for a reordering, the copy itself
 * stays as it is until a snapshot brings the change.
 */
const PROXY: Partial<WatchlistSlice> = {
  addToWatchlist(stock, ...rest) {
    if (isExternalFeedSymbol(stock) || stock.availabilityStatus === 'unsupported') return 'no-data'
    if (!isAbsent(stock)) return 'duplicate'
    send('addToWatchlist', stock, ...rest)
    return 'ok'
  },
  addManyToWatchlist: (...values) => addMany('addManyToWatchlist', ...values),
  batchAddStocks: (...values) => addMany('batchAddStocks', ...values),
  removeFromWatchlist: (...values) => send('removeFromWatchlist', ...values),
  removeAllGlobalSymbols() {
    send('removeAllGlobalSymbols')
    // Sending leaves the local list alone, so the entries that are about to go can still be
    // counted here.
    return list().filter(isGlobalMarketInstrument).length
  },
  clearWatchlistGroup(groupId, ...rest) {
    send('clearWatchlistGroup', groupId, ...rest)
    const { watchlistGroupAssign } = useAppStore.getState()
    return list().filter((stock) => isInWatchlistGroup(watchlistGroupAssign, stock, groupId)).length
  },
  /** It shows at once, or the row would jump back under the pointer until the next snapshot. */
  reorderWatchlist(fromIndex, toIndex) {
    // An index outside the list gives undefined, and then nothing is sent or moved.
    const [moved, target] = [list()[fromIndex], list()[toIndex]]
    if (!moved || !target || moved === target) return
    send('reorderWatchlist', watchlistEntryKey(moved), watchlistEntryKey(target))
    // The target index counts in the list without the moved row. In A, B, C, D, E a move from 3 to
    // 1 takes D out and puts it in at 1: A, D, B, C, E.
    useAppStore.setState({ watchlist: list().toSpliced(fromIndex, 1).toSpliced(toIndex, 0, moved) })
  },
  addWatchlistGroup(...values) {
    send('addWatchlistGroup', ...values)
    return 'ok'
  },
  removeWatchlistGroup: (...values) => send('removeWatchlistGroup', ...values),
  renameWatchlistGroup: (...values) => send('renameWatchlistGroup', ...values),
  reorderWatchlistGroups: (...values) => send('reorderWatchlistGroups', ...values),
  setStockGroups: (...values) => send('setStockGroups', ...values),
  toggleStockGroup: (...values) => send('toggleStockGroup', ...values),
  // The list comes with the snapshots, so the store's own loading and tidying are replaced by
  // actions that do nothing.
  cleanupOrphanGroupAssigns: () => {},
  loadWatchlistFromCloud: () => Promise.resolve(),
  retryLoadWatchlist: () => Promise.resolve(),
}

/** Call it once the workspace has loaded, which brings the store's own actions. */
export function installChartWindowWatchlistProxy(): void {
  // This merges into the store: its data and the actions that the proxy doesn't name stay.
  useAppStore.setState(PROXY)
}

export function applyChartWatchlistSnapshot({ watchlist, groups, assign }: ChartWatchlistSnapshot): void {
  // List, groups and assignments are set in one step, so no subscriber sees a list with the groups
  // of an earlier snapshot. The main window's order also replaces one that was shown early by a
  // drag.
  useAppStore.setState({
    // The main window sends these from its own store.
    watchlist: watchlist as StockInfo[],
    watchlistGroups: groups as WatchlistGroup[],
    watchlistGroupAssign: assign,
    isWatchlistLoaded: true,
  })
}

export function subscribeChartWatchlistSnapshot(): Release {
  // A bridge without this channel yields a release that does nothing, so callers needn't check for
  // it.
  return getDesktopBridge().onChartWatchlistSnapshot?.(applyChartWatchlistSnapshot) ?? (() => {})
}

async function addMany(
  action: 'addManyToWatchlist' | 'batchAddStocks',
  stocks: readonly StockInfo[],
  ...rest: unknown[]
) {
  // With five stocks of which two are in the list, the answer is three successes and two
  // duplicates. The other counts stay 0, as this window can't know them.
  send(action, stocks, ...rest)
  const success = stocks.filter(isAbsent).length
  return { success, duplicate: stocks.length - success, grouped: 0, noData: 0, failed: 0 }
}

/** Callbacks can't leave the window. Nobody waits for them there: what they would tell comes with a snapshot. */
function send(action: ChartWatchlistEdit['action'], ...values: unknown[]): void {
  // A record with a function in one of its fields is dropped whole, not just that field.
  const holdsCallback = (value: unknown) =>
    typeof value === 'function' ||
    (isRecord(value) && Object.values(value).some((field) => typeof field === 'function'))
  // A dropped value leaves undefined in its place, so that the arguments after it keep their
  // positions.
  const args = values.map((value) => (holdsCallback(value) ? undefined : value))
  // Only the tail is cut: a stock followed by a callback goes out as the stock alone, while a
  // callback followed by an id stays as undefined and the id.
  while (args.length > 0 && args.at(-1) === undefined) args.pop()
  getDesktopBridge().chartWatchlistEdit?.({ action, args })
}
