/*
 * Hands the stocks to the store and words the counts that come back. Counts above zero become
 * phrases, and the store's reason follows them in warnings and errors. What was added or grouped
 * decides between an error, a warning, a success and a neutral note.
 */
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { activeGroupIdOf } from '#features/watchlist/addToWatchlist.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/**
 * The phrases appear in this order, and each name must be a field of the store's result.
 */
const COUNT_TEXTS = [
  ['success', 'rightPanel.watchlist.importSuccess'],
  ['duplicate', 'rightPanel.watchlist.importDuplicate'],
  ['grouped', 'rightPanel.watchlist.importGrouped'],
  ['noData', 'rightPanel.watchlist.importNoData'],
  ['failed', 'rightPanel.watchlist.importFailed'],
] as const

/** Adds to the active group and tells the outcome in one toast. It rejects when there were failures and nothing else. */
export async function importWatchlistStocks(stocks: readonly StockInfo[]): Promise<void> {
  const workspace = useAppStore.getState()
  const result = await workspace.addManyToWatchlist(stocks, activeGroupIdOf(workspace))
  const parts = COUNT_TEXTS.filter(([name]) => result[name] > 0).map(([name, key]) => t(key, { count: result[name] }))
  const counts = parts.join(t('residualUi.list.separator'))
  const message = [counts, result.reason].filter(Boolean).join(' · ')
  const hasChanged = result.success + result.grouped > 0

  // Three failures and two duplicates reject without a toast; three failures and one success give
  // a warning.
  if (result.failed > 0 && !hasChanged) throw new Error(t('residualUi.watchlist.batchImportFailed', { message }))
  if (result.failed > 0) notify.warning(message)
  else if (hasChanged) notify.success(counts)
  else notify.info(counts || t('toolbar.watchlist.nothingToImport'))
}
