import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const log = createLogger('Watchlist')

/**
 * Serves the keys for the next and the previous instrument while the panel is hidden. Once shown, its list does. Returns
 * false when another pane has the focus, which scrolls by these keys.
 */
export function openNeighborLater(key: 'ArrowUp' | 'ArrowDown'): boolean {
  if (document.activeElement?.closest('aside')) return false
  importWithRecovery(() => import('./openWatchlistNeighbor.ts'))
    .then(({ openWatchlistNeighbor }) => openWatchlistNeighbor(key))
    .catch((error: unknown) => {
      log.error('The next instrument of the watchlist could not be opened.', error)
      notify.error(t('shellUi.mainLayout.paneFailed'))
    })
  return true
}
