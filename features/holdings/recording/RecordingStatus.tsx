/*
 * Turns the state of a recording into lines of text and buttons: progress, failures, open
 * questions, the result and differences from the ledger. `RecordingStatus` only reads the state
 * from its `recording` prop and sends choices to the shared `recorder`. Once a day is confirmed
 * and nothing is running, `OutstandingNotice` compares that day with the holdings in the review
 * store, and `Difference` offers to follow the record or to keep the ledger. The comparison is
 * derived from the store, so a notice goes away by itself when the ledger catches up.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatHoldingDayLabel } from '#features/holdings/holdingNumbers.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import type { HoldingDayAnswer } from '#packages/core/wire/holdingDays.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { findOutstandingRows, findUnsold, type OutstandingRow } from './applyHoldingDayImport.ts'
import { HOLDING_DAY_ERROR_KEYS } from './holdingDayFailure.ts'
import { HoldingDayPendingBar } from './HoldingDayPendingBar.tsx'
import { isReadyToConfirm } from './holdingDayPending.ts'
import { joinNames, summarizeChanges } from './recordedRows.ts'
import { recorder, useHoldingDayImport } from './useHoldingDayImport.ts'
import './RecordingStatus.css'

/**
 * Typed by the reasons of `OutstandingRow`, so a new reason doesn't compile until it has a text
 * here.
 */
const REASON_KEYS: Record<OutstandingRow['reason'], string> = {
  incomplete: 'holdingDay.done.reasonIncomplete',
  sequence: 'holdingDay.done.reasonSequence',
  differs: 'holdingDay.done.reasonDiffers',
  pending: 'holdingDay.done.reasonPending',
}

interface RecordingStatusProps {
  recording: ReturnType<typeof useHoldingDayImport>
  /** What is wrong with the dropped files. */
  notice: string | null
  onUploadMore: () => void
  /** Opens the screen with the fields for missing figures. */
  onOpenFull?: () => void
}

/** How the recording of a day from screenshots stands, and what it needs. Nothing while there is nothing to say. */
export function RecordingStatus({ recording, notice, onUploadMore, onOpenFull }: RecordingStatusProps) {
  const { t } = useI18n()
  const { day, reading, readingIndex, readingTotal, pending, confirming, saving, held, error, recorded } = recording
  const { failure, batchFail, partial, completeDay, lastConfirmed } = recording
  // While this is true, the result, the foreign note and the ledger differences stay hidden, as
  // they could describe a state that is about to change.
  const isBusy = reading || saving || confirming
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  // `completeDay` holds a day rather than a flag, so it counts only for the day it names and not
  // for another one loaded later.
  const isReadable = day && isReadyToConfirm(day, completeDay === day.day, holdings)
  // A day that was just recorded goes before the draft. A day that is neither gives undefined, and
  // then no foreign note shows.
  const shownDay = recorded?.day ?? (day?.status === 'draft' ? day : undefined)
  const foreign = shownDay?.issues.find(({ code }) => code === 'foreign')
  // `failure` is a reason that needs this lookup, whereas `error` is already a text key and goes
  // straight to `t`.
  const failureText = failure && t(HOLDING_DAY_ERROR_KEYS[failure])
  // Part of the pictures may be unread. The hint waits while work is running or a price is asked
  // for, and it gives way to `error`, whose line has its own button for the same `confirm`.
  const mayLackPictures = partial && day?.status === 'draft' && !isBusy && pending?.kind !== 'price' && !error
  // Stands in one of two places, never both: beside the failure text if there is one, otherwise
  // beside the hint that something may be unread. It is missing when the draft isn't ready to
  // confirm, and the text then stands alone.
  const useRead = mayLackPictures && isReadable && (
    <Button size="xs" onClick={() => void recorder.confirm()}>
      {t('holdingDay.recording.useRead')}
    </Button>
  )
  // Only used when `batchFail.multi` is set, to say which segment or screenshot failed. A single
  // one gets the plain failure text.
  const failureKey = batchFail?.unit === 'segment' ? 'holdingDay.error.ofSegment' : 'holdingDay.error.ofShot'
  return (
    <div className="recording-status">
      {notice && <p role="status">{notice}</p>}
      {reading && (
        <p role="status" className="recording-status__line">
          <Spinner size="sm" decorative />
          {readingTotal > 1
            ? t('holdingDay.recording.reading', { index: readingIndex, total: readingTotal })
            : t('holdingDay.recording.readingOne')}
        </p>
      )}
      {failureText && (
        <p role="alert" className="recording-status__line">
          <span>{batchFail?.multi ? t(failureKey, { index: batchFail.index, error: failureText }) : failureText}</span>
          {useRead}
        </p>
      )}
      {mayLackPictures && !failureText && (
        <p role="status" className="recording-status__line">
          <span>{t('holdingDay.recording.maybeUnread')}</span>
          {useRead}
        </p>
      )}
      {error && (
        <p role="alert" className="recording-status__line">
          <span>{t(error)}</span>
          <Button size="xs" onClick={() => void recorder.confirm()}>
            {t('holdingDay.done.retry')}
          </Button>
        </p>
      )}
      {pending && !reading && (
        <HoldingDayPendingBar
          pending={pending}
          busy={isBusy}
          held={held}
          onToggleHeld={(symbol) => recorder.toggleHeld(symbol)}
          onPickCode={(index, symbol) => void recorder.patchRow(index, { symbol })}
          onLeaveOut={(index) => void recorder.patchRow(index, null)}
          onUploadMore={onUploadMore}
          onDismissCut={() => recorder.dismissCut()}
          onConfirmAbsent={() => void recorder.confirm()}
          onSubmitPrice={(symbol, price) => void recorder.submitPrice(symbol, price)}
          onOpenFull={onOpenFull}
        />
      )}
      {recorded && !isBusy && (
        <p role="status">
          {t('holdingDay.done.line', {
            day: formatHoldingDayLabel(recorded.day.day),
            changes: summarizeChanges(t, recorded.diff),
          })}
        </p>
      )}
      {foreign && !isBusy && <p role="status">{foreign.text}</p>}
      {lastConfirmed && !isBusy && <OutstandingNotice record={lastConfirmed} />}
    </div>
  )
}

/** Where the last recorded day and the ledger say something different, and what stands in the way. */
function OutstandingNotice({ record: { day, diff } }: { record: HoldingDayAnswer }) {
  const { t } = useI18n()
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  // Before any date is loaded, the store's holdings can't be compared yet: recorded positions
  // would look as if the ledger lacked them.
  const isLoaded = useReviewWorkspaceStore((review) => Object.keys(review.hydratedDates).length > 0)
  // Both searches go through the trades of the holdings, so they run again only when the record or
  // the holdings change.
  const [rows, unsold] = useMemo(
    () => [findOutstandingRows(day, holdings), findUnsold(day, diff, holdings)],
    [day, diff, holdings],
  )
  // Must stay below the hooks, which React needs to run in the same order on each render.
  if (!isLoaded) return null
  const positions = rows.map(({ row }) => row)
  // One sentence covers all rows, so it names one reason: the first that isn't "pending". With
  // pending, sequence and differs in that order, it is sequence. Only if all are pending does it
  // say so.
  const rowsReason = rows.find(({ reason }) => reason !== 'pending')?.reason ?? 'pending'
  const isUnclear = unsold.some(({ reason }) => reason === 'differs')
  return (
    <>
      {rows.length > 0 && (
        <Difference
          text={t('holdingDay.done.notInLedger', {
            names: joinNames(t, positions),
            reason: t(REASON_KEYS[rowsReason]),
          })}
          positions={positions}
          retryKey="holdingDay.done.retry"
          keepKey="holdingDay.done.keepLedger"
        />
      )}
      {unsold.length > 0 && (
        <Difference
          text={t('holdingDay.done.notSold', {
            names: joinNames(t, unsold),
            reason: isUnclear ? t('holdingDay.done.reasonDiffers') : '',
          })}
          positions={unsold}
          retryKey="holdingDay.done.recordSale"
          keepKey="holdingDay.done.stillHeld"
        />
      )}
    </>
  )
}

interface DifferenceProps {
  text: string
  positions: readonly { symbol?: string }[]
  /** Follows the record. */
  retryKey: string
  /** Leaves the ledger as it is. */
  keepKey: string
}

function Difference({ text, positions, retryKey, keepKey }: DifferenceProps) {
  const { t } = useI18n()
  // A click applies to the whole list at once, not to a single position.
  const symbols = positions.map(({ symbol = '' }) => symbol)
  return (
    <div role="status" className="recording-status__line">
      <span>{text}</span>
      <div className="recording-status__choice">
        <Button size="xs" onClick={() => void recorder.retryLedger(symbols)}>
          {t(retryKey)}
        </Button>
        <Button size="xs" variant="ghost" onClick={() => void recorder.keepLedger(symbols)}>
          {t(keepKey)}
        </Button>
      </div>
    </div>
  )
}
