/*
 * Clears the user's holdings ledger after a confirmation that spells out what will go. The
 * recorded days are counted first, page by page and only for a signed-in user, then the ledger is
 * read from the store for the other figures. Once confirmed, the account's ledger or the local one
 * is cleared, and an event and a toast follow. A failed count doesn't stop the clearing, while a
 * failed clearing is logged and shown.
 */
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { holdingDayApi } from '#features/holdings/recording/holdingDayApi.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { ledgerTradesOf } from '#packages/core/review/ledger/Holding.ts'
import type { HoldingDayPage } from '#packages/core/wire/holdingDays.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { clearReviewLedger, useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

const log = createLogger('Holdings')

const DAYS_PER_PAGE = 60
const MAX_PAGES = 40

/** Asks first, and says how much goes. A guest's ledger is on this device only. */
export async function clearLedger(): Promise<void> {
  // A guest gets 0 without a request. Undefined stands for a failed count, which must stay
  // distinct from 0.
  const days = isSignedIn() ? await countRecordedDays() : 0
  const recorded = days === undefined ? '' : t('holdingDay.clear.recordedDays', { days })
  // Read after the count has been awaited, so the figures are those of the moment the dialog
  // opens.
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
      recorded,
    }),
    confirmText: t('holdingDay.clear.confirm'),
  })
  if (!isConfirmed) return
  try {
    // Asked anew, since the sign-in can have changed while the dialog was open.
    if (isSignedIn()) await clearReviewLedger()
    else clearLedgerLocal()
    // Reached only when the clearing did not throw, so listeners don't hear of a clearing that
    // failed.
    eventBus.emit('review:holding-snapshot-changed', { reason: 'cleared' })
    notify.success(t('holdingDay.clear.done'))
  } catch (failure) {
    log.warn('The ledger was not cleared.', failure)
    notify.error(t('holdingDay.clear.failed'))
  }
}

/** Undefined when they can't be read. */
async function countRecordedDays(): Promise<number | undefined> {
  let count = 0
  let before: string | null = null
  try {
    // Each request needs the cursor of the page before it, so the pages can't load in parallel.
    // With 60 days asked per page, 40 pages make 2400 days the most this expects to count.
    for (let page = 0; page < MAX_PAGES && before !== ''; page++) {
      const { items, next }: HoldingDayPage = await holdingDayApi.listHoldingDays(before, DAYS_PER_PAGE)
      count += items.length
      before = next
    }
  } catch (failure) {
    log.debug('The recorded days could not be counted.', failure)
    // The pages counted so far are dropped too, so a partial number is not shown as the whole.
    return undefined
  }
  return count
}

function readLedger() {
  const review = useReviewWorkspaceStore.getState()
  const { holdings, capitalLedger } = review
  // The arrow calls the method on the state object, which keeps its `this`.
  return { holdings, capitalLedger, clearLedgerLocal: () => review.clearLedgerLocal() }
}
