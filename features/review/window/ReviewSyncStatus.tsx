/*
 * Shows a button with details while review changes are not synced, and retries failed syncs. The
 * login state picks one of two components: one offers to sign in, the other derives its label from
 * the review store and hands the same facts to useRetries. Tries start from a timer, from the
 * network coming back or from a click, and all call hydrateFromCloud. Its promise is ignored; the
 * outcome is read from the store's fields.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

/**
 * The index is the number of automatic tries already made. After failures the waits are 2, 5 and
 * 15 seconds; index 3 finds nothing, and that ends the row.
 */
const RETRY_DELAYS_MS = [2 * SECOND_MS, 5 * SECOND_MS, 15 * SECOND_MS]

/** Tells where the review is kept. In sync it shows nothing. */
export function ReviewSyncStatus({ visible }: { visible: boolean }) {
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  // These are two component types, so signing in or out unmounts one and mounts the other. Timers,
  // the count of tries and an open dropdown don't carry over.
  return isSignedIn ? <AccountSync visible={visible} /> : <KeptHere visible={visible} />
}

/** Without an account, nothing waits to be synced. */
function KeptHere({ visible }: { visible: boolean }) {
  const { t } = useI18n()
  const hasWritten = useReviewWorkspaceStore((review) => review.outbox.length > 0)
  const { button, dropdown } = useDropdown()
  if (!hasWritten) return null
  return (
    <>
      <Button size="xs" variant="ghost" className="review-sync" {...button}>
        {t('reviewFlow.panel.keptHere')}
      </Button>
      <DropdownPortal
        {...dropdown}
        isOpen={dropdown.isOpen && visible}
        placement="bottom-end"
        role="dialog"
        className="ks-popover review-sync__details"
        ariaLabel={t('reviewFlow.panel.syncDetails')}
      >
        <p>{t('reviewFlow.panel.keptHereDetail')}</p>
        <Button size="sm" onClick={() => requestLogin()}>
          {t('rightPanel.watchlist.signIn')}
        </Button>
      </DropdownPortal>
    </>
  )
}

/** Tells what is not at the service yet, and keeps trying for a while. */
function AccountSync({ visible }: { visible: boolean }) {
  const { t } = useI18n()
  const error = useReviewWorkspaceStore((review) => review.cloudError)
  const isBusy = useReviewWorkspaceStore((review) => review.cloudLoading || review.cloudSyncing)
  const isRetryable = useReviewWorkspaceStore((review) => review.cloudRetryable)
  const count = useReviewWorkspaceStore((review) => review.outbox.length)
  const { button, dropdown } = useDropdown()
  // This has to come before the early return below, since hooks must run on each render. It also
  // lets the count of tries go back to zero while nothing is shown.
  const retry = useRetries({ visible, isBusy, isRetryable, hasError: error !== null, isOwed: count > 0 })
  if (!error && !isBusy && count === 0) return null

  const needsAttention = error !== null && !isRetryable
  // The order matters: a running sync hides an earlier error, and an error that needs the user
  // comes before the count. The last case is left for a retryable error with an empty outbox. With
  // 2 changes owed and a retryable error, the label is the pending count, and the error's text is
  // in the details.
  const label = isBusy
    ? t('reviewFlow.common.syncInProgress')
    : needsAttention
      ? t('reviewFlow.panel.syncNeedsAttention')
      : count > 0
        ? t('reviewFlow.panel.pendingSync', { count })
        : t('reviewFlow.panel.cloudUnavailable')
  return (
    <>
      <Button size="xs" variant="ghost" className="review-sync" {...button}>
        {label}
      </Button>
      <DropdownPortal
        {...dropdown}
        isOpen={dropdown.isOpen && visible}
        placement="bottom-end"
        role="dialog"
        className="ks-popover review-sync__details"
        ariaLabel={t('reviewFlow.panel.syncDetails')}
      >
        <p>{t('reviewFlow.panel.syncExplanation')}</p>
        {count > 0 && <p>{t('reviewFlow.panel.pendingSync', { count })}</p>}
        {needsAttention && <p>{t('reviewFlow.panel.syncNeedsReview')}</p>}
        {error && <p>{error}</p>}
        {(error || count > 0) && (
          <Button size="sm" disabled={isBusy} onClick={retry}>
            {t('reviewFlow.panel.retrySync')}
          </Button>
        )}
      </DropdownPortal>
    </>
  )
}

interface SyncFacts {
  visible: boolean
  isBusy: boolean
  isRetryable: boolean
  hasError: boolean
  isOwed: boolean
}

/** Returns the way to try again at once, which also starts the row of automatic tries anew. */
function useRetries({ visible, isBusy, isRetryable, hasError, isOwed }: SyncFacts): () => void {
  // A ref, since counting a try must not render by itself. The timer effect reads it when one of
  // its dependencies changes.
  const tries = useRef(0)
  const [isOnline, setOnline] = useState(() => navigator.onLine)
  const isInSync = !hasError && !isOwed
  function retry(): void {
    tries.current = 0
    void useReviewWorkspaceStore.getState().hydrateFromCloud()
  }
  // The listeners below are attached once, yet this sees the facts of the latest render. Unlike
  // the timer, it needs no error: changes that are merely owed are also sent when the network
  // returns. A hidden view, a running sync or an error that can't be retried stops it.
  const returnOnline = useEffectEvent(() => {
    if (visible && !isBusy && isRetryable && !isInSync) retry()
  })
  useEffect(() => {
    const follow = () => {
      setOnline(navigator.onLine)
      if (navigator.onLine) returnOnline()
    }
    return releaseAll(listen(window, 'online', follow), listen(window, 'offline', follow))
  }, [])
  useEffect(() => {
    // Each load clears the last error, so only its end tells whether all is well.
    if (isInSync && !isBusy) tries.current = 0
    const delayMs = RETRY_DELAYS_MS[tries.current]
    // While offline no timer is set; isOnline is a dependency, so coming back runs this effect
    // again. An error that can't be retried is left to the button.
    if (!visible || isBusy || !isRetryable || !hasError || !isOnline || delayMs === undefined) return undefined
    const timer = setTimeout(() => {
      tries.current++
      void useReviewWorkspaceStore.getState().hydrateFromCloud()
    }, delayMs)
    // Any change of the facts cancels the waiting try. When a click makes the store busy, for
    // example, the old timer can't start a second load beside it.
    return () => clearTimeout(timer)
  }, [visible, isBusy, isRetryable, hasError, isOnline, isInSync])
  return retry
}
