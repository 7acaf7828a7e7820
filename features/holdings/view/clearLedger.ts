import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { ledgerTradesOf } from '#packages/core/review/ledger/Holding.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { clearReviewLedger, useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

const log = createLogger('Holdings')

/** Asks first, and says how much goes. A guest's ledger is on this device only. */
export async function clearLedger(): Promise<void> {
  const { holdings, capitalLedger, clearLedgerLocal } = readLedger()
  const isConfirmed = await confirmDialog({
    variant: 'danger',
    initialFocus: 'cancel',
    title: t('holdingDay.clear.title'),
    message: t('holdingDay.clear.message', {
      holdings: holdings.length,
      closed: holdings.filter(({ status, quantity }) => status === 'closed' || quantity <= 0).length,
      trades: holdings.reduce((count, holding) => count + ledgerTradesOf(holding).length, 0),
      capital: capitalLedger.length,
    }),
    confirmText: t('holdingDay.clear.confirm'),
  })
  if (!isConfirmed) return
  try {
    if (isSignedIn()) await clearReviewLedger()
    else clearLedgerLocal()
    eventBus.emit('review:holding-snapshot-changed', { reason: 'cleared' })
    notify.success(t('holdingDay.clear.done'))
  } catch (failure) {
    log.warn('The ledger was not cleared.', failure)
    notify.error(t('holdingDay.clear.failed'))
  }
}

function readLedger() {
  const review = useReviewWorkspaceStore.getState()
  const { holdings, capitalLedger } = review
  return { holdings, capitalLedger, clearLedgerLocal: () => review.clearLedgerLocal() }
}
