/*
 * Passes the stocks to the workspace store and turns the counts it returns into at most one toast.
 * The checks run from the most to the least urgent: failures first, then additions, then
 * duplicates, and an error that is thrown gets a message of its own.
 */
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

const AMBIENT = { priority: 'ambient' } as const
const log = createLogger('Review')

/** Adds the plan's stocks to the watchlist, and to one of its groups when there is an id, and says what came of it. */
export async function addPlanToWatchlist(stocks: readonly StockInfo[], groupId?: string): Promise<void> {
  const { watchlistGroups, addManyToWatchlist } = useAppStore.getState()
  const group = watchlistGroups.find(({ id }) => id === groupId)?.name
  // An id without a matching group ends the call silently. With no id at all, the stocks are added
  // without a group.
  if (groupId && group === undefined) return
  const text = (name: string, values: Record<string, string | number>) =>
    t(`reviewFlow.recap.addWatchlist${name}`, values)
  try {
    const result = await addManyToWatchlist(stocks, groupId)
    // Both counts are additions for the user: success 1 and grouped 2 are told as 3.
    const added = result.success + result.grouped
    const failed = result.failed + result.noData
    if (failed > 0) queuedToast.warning(text('Partial', { added, failed }), AMBIENT)
    else if (added > 0 && group) queuedToast.success(text('Grouped', { count: added, group }), AMBIENT)
    else if (added > 0) queuedToast.success(text('Added', { count: added }), AMBIENT)
    else if (result.duplicate > 0) queuedToast.info(group ? text('AllInGroup', { group }) : text('AllIn', {}), AMBIENT)
  } catch (error) {
    log.warn('The plan could not be added to the watchlist.', error)
    queuedToast.warning(text('Retry', {}), AMBIENT)
  }
}
