/*
 * Tells the user how the ledger stands: a short text on where it is stored, and status lines for
 * what needs attention. All of it is derived from the review workspace store and the sign-in
 * state, and nothing is kept here. A holding recorded twice gets its own line, which can stand
 * beside one fault line. The two parts share the outbox test: an entry of a ledger kind means that
 * changes still wait to be sent.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { StatusLine } from '#app/kit/status/StatusLine.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { ledgerTradesOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { shareInAccount } from '#packages/core/review/ledger/openHoldingOf.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { LEDGER_OUTBOX_KINDS } from '#state/review/outbox/ReviewOutboxEntry.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import './LedgerStatus.css'

/** Where the ledger is stored at present. A failure to load it is told by `LedgerStatus`. */
export function LedgerSync() {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  // The order of the checks matters: being signed out outranks everything, and an error outranks
  // progress while changes are owed. The selector returns a text key, so changes in the store that
  // lead to the same key cause no new render.
  const textKey = useReviewWorkspaceStore(({ outbox, cloudError, cloudLoading, hydratedDates }) => {
    if (!isSignedIn) return 'reviewFlow.holdingsStep.sync.localOnly'
    const isOwed = outbox.some(({ kind }) => LEDGER_OUTBOX_KINDS.has(kind))
    if (isOwed && cloudError) return 'reviewFlow.holdingsStep.sync.localPending'
    if (isOwed || cloudLoading) return 'reviewFlow.common.syncInProgress'
    // An error with nothing owed gives no text, nor does a workspace where no date has been
    // hydrated, since "synced" would claim too much.
    return cloudError || Object.keys(hydratedDates).length === 0 ? null : 'reviewFlow.holdingsStep.sync.synced'
  })
  return textKey && <span className="ledger-sync">{t(textKey)}</span>
}

interface LedgerStatusProps {
  onOpenTrades: (holdingId: string) => void
}

/** Says which ledgers can't be right, what is stored only on this device, and who gets no prices. */
export function LedgerStatus({ onOpenTrades }: LedgerStatusProps) {
  return (
    <>
      <HeldTwice onOpenTrades={onOpenTrades} />
      <LedgerFault onOpenTrades={onOpenTrades} />
    </>
  )
}

/** A correction or a restored holding can make one account hold a share twice, which may be meant. */
function HeldTwice({ onOpenTrades }: LedgerStatusProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  const newer = useMemo(() => findHeldTwice(holdings), [holdings])
  if (!newer) return null
  return (
    <StatusLine action={{ label: t('reviewFlow.holdingsStep.checkTrades'), onClick: () => onOpenTrades(newer.id) }}>
      {t('holdingDay.pane.heldTwice', { name: nameOf(holdingInstrument(newer)) })}
    </StatusLine>
  )
}

/** The newer of two open holdings of the same share in the same account. */
function findHeldTwice(holdings: readonly Holding[]): Holding | undefined {
  // Holds the account and share keys met so far in the search below.
  const known = new Set<string>()
  // Deleted and sold out holdings are left out, so buying a share again after selling all of it is
  // no duplicate.
  const open = holdings.filter(({ deletedAt, quantity }) => !deletedAt && quantity > 0)
  // Goes from oldest to newest and stops at the first key met before. With holdings of one key
  // created at 10, 20 and 30, the one from 20 is returned.
  return open
    .toSorted((a, b) => a.createdAt - b.createdAt)
    .find((holding) => {
      const key = shareInAccount(holding)
      const isSecond = known.has(key)
      // This must follow the lookup above, or each holding would find its own key and the first
      // would count as a duplicate.
      known.add(key)
      return isSecond
    })
}

/**
 * Shows at most one line, the most pressing: trades that contradict each other, then a missing
 * sign-in, then a cloud error. Sold out holdings are checked too, as their trades can still be
 * invalid.
 */
function LedgerFault({ onOpenTrades }: LedgerStatusProps) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  const error = useReviewWorkspaceStore((review) => review.cloudError)
  const isOwed = useReviewWorkspaceStore(({ outbox }) => outbox.some(({ kind }) => LEDGER_OUTBOX_KINDS.has(kind)))
  // Two devices may each have sold the same units.
  const conflicts = useMemo(
    () =>
      holdings.filter(
        (holding) => !holding.deletedAt && computePositionFromTrades(ledgerTradesOf(holding)).invalidTrade,
      ),
    [holdings],
  )
  // The count covers all conflicts but the button opens the first. Once that one is settled, the
  // next takes its place.
  if (conflicts[0]) {
    const { id } = conflicts[0]
    return (
      <StatusLine
        isFailure
        action={{ label: t('reviewFlow.holdingsStep.checkTrades'), onClick: () => onOpenTrades(id) }}
      >
        {t('reviewFlow.holdingsStep.ledgerConflict', { count: conflicts.length })}
      </StatusLine>
    )
  }
  if (!isSignedIn) {
    return (
      <StatusLine action={{ label: t('rightPanel.watchlist.signIn'), onClick: () => requestLogin() }}>
        {t('holdingDay.pane.signIn')}
      </StatusLine>
    )
  }
  if (!error) return null
  // With changes owed the text speaks of what is pending, otherwise of a ledger that could not be
  // reached.
  const textKey = isOwed
    ? 'reviewFlow.holdingsStep.cloudError.pending'
    : 'reviewFlow.holdingsStep.cloudError.unavailable'
  return (
    <StatusLine
      isFailure
      action={{
        label: t('common.retry'),
        onClick: () => void useReviewWorkspaceStore.getState().hydrateFromCloud(),
      }}
    >
      {t(textKey, { error })}
    </StatusLine>
  )
}
