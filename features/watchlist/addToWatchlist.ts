// What the screens that add to the watchlist have in common.
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { WatchlistAddResult } from '#state/watchlist/actions/addItems.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'

/** The group that additions go to: the one that the panel shows, if that is one of the user's own. */
export function activeGroupIdOf({ watchlistGroups, watchlistActiveGroup }: AppState): string | undefined {
  return watchlistGroups.find(({ id }) => id === watchlistActiveGroup)?.id
}

export function toastWatchlistAddResult(result: WatchlistAddResult, { name }: StockInfo): void {
  if (result === 'duplicate') notify.info(t('platformUi.toast.watchlistDuplicate', { name }), { priority: 'ambient' })
}

export function watchCurrentInstrument(): void {
  const workspace = useAppStore.getState()
  const stock = selectCurrentStock(workspace)
  if (stock) toastWatchlistAddResult(workspace.addToWatchlist(stock, activeGroupIdOf(workspace)), stock)
}
