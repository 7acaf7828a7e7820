// What the screens that add to the watchlist have in common.
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { WatchlistAddResult } from '#state/watchlist/actions/addItems.ts'
import type { WatchlistCompletionTracker } from '#state/watchlist/WatchlistEdit.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'

/** The group that additions go to: the one that the panel shows, if that is one of the user's own. */
export function activeGroupIdOf({ watchlistGroups, watchlistActiveGroup }: AppState): string | undefined {
  return watchlistGroups.find(({ id }) => id === watchlistActiveGroup)?.id
}

export function toastWatchlistAddResult(result: WatchlistAddResult, stock: StockInfo): void {
  if (result !== 'duplicate') return
  const name = instrumentDisplayName(stock)
  notify.info(t('platformUi.toast.watchlistDuplicate', { name }), { priority: 'ambient' })
}

/** An instrument that is watched already joins the group too, or the panel would go on without it. That is no duplicate. */
export function joinActiveGroup(stock: StockInfo, tracker?: WatchlistCompletionTracker): WatchlistAddResult {
  const workspace = useAppStore.getState()
  const groupId = activeGroupIdOf(workspace)
  const result = workspace.addToWatchlist(stock, groupId, tracker)
  const code = watchlistEntryKey(stock)
  if (result !== 'duplicate' || !groupId || workspace.watchlistGroupAssign[code]?.includes(groupId)) return result
  workspace.toggleStockGroup(code, groupId)
  return 'ok'
}

export function addToActiveGroup(stock: StockInfo): void {
  toastWatchlistAddResult(joinActiveGroup(stock), stock)
}

export function watchCurrentInstrument(): void {
  const stock = selectCurrentStock(useAppStore.getState())
  if (stock) addToActiveGroup(stock)
}
