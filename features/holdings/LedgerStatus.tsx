import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { LEDGER_OUTBOX_KINDS } from '#state/review/outbox/ReviewOutboxEntry.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import './LedgerStatus.css'

/** Says what is stored only on this device, and who gets no prices. */
export function LedgerStatus() {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const error = useReviewWorkspaceStore((review) => review.cloudError)
  const isOwed = useReviewWorkspaceStore(({ outbox }) => outbox.some(({ kind }) => LEDGER_OUTBOX_KINDS.has(kind)))
  if (!isSignedIn) {
    return (
      <div className="ledger-status">
        <span>{t('holdingDay.pane.signIn')}</span>
        <Button size="xs" variant="ghost" onClick={() => requestLogin()}>
          {t('rightPanel.watchlist.signIn')}
        </Button>
      </div>
    )
  }
  if (!error) return null
  const textKey = isOwed
    ? 'reviewFlow.holdingsStep.cloudError.pending'
    : 'reviewFlow.holdingsStep.cloudError.unavailable'
  return (
    <div className="ledger-status ledger-status--failure" role="alert">
      <span>{t(textKey, { error })}</span>
      <Button size="xs" variant="ghost" onClick={() => void useReviewWorkspaceStore.getState().hydrateFromCloud()}>
        {t('common.retry')}
      </Button>
    </div>
  )
}
