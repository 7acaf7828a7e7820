/*
 * Edits two things about a holding: the decision for one day of the review and the lasting reason
 * for holding it. The decision is written to that day's record as soon as it is chosen. The reason
 * belongs to the holding itself and is kept as a draft, which is written after a pause, on blur,
 * on a requested flush and on unmount. Both go through the review store and come back from it as
 * the values shown.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { LabelledSelect } from '#features/holdings/LabelledSelect.tsx'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { fieldsOnDay, type DayAddress } from '#state/review/fieldsOnDay.ts'
import { HOLDING_DECISION_OPTIONS } from '#state/review/model/model.ts'
import { reviewDateKey } from '#state/review/outbox/ReviewOutboxEntry.ts'
import { registerNoteEditFlush } from '#state/review/pendingNoteEdits.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import './HoldingReviewNote.css'

const SAVE_DELAY_MS = 800
const MAX_THESIS_LENGTH = 240

interface HoldingReviewNoteProps {
  holding: Holding
  /** The day of the review that the decision belongs to. */
  day: DayAddress
}

/** Everything is saved as it is entered. */
export function HoldingNoteDialog({ holding, day, onClose }: HoldingReviewNoteProps & { onClose: () => void }) {
  const { nameOf } = useInstrumentNames()
  return (
    <TitledDialog
      open
      onOpenChange={onClose}
      size="sm"
      title={[nameOf(holdingInstrument(holding)), holding.accountName].filter(Boolean).join(' · ')}
    >
      <DialogBody className="holding-note">
        <HoldingReviewNote holding={holding} day={day} />
      </DialogBody>
    </TitledDialog>
  )
}

/** What the user has decided about a holding on that day, and why it is held. */
function HoldingReviewNote({ holding, day }: HoldingReviewNoteProps) {
  const { t } = useI18n()
  // Undefined both when the day has no decision and when its record isn't loaded yet.
  const decision = useReviewWorkspaceStore(
    (review) =>
      fieldsOnDay(review, day).holdingReviewsByDate[day.date]?.find(({ holdingId }) => holdingId === holding.id)
        ?.decision,
  )
  const loadUnknownDay = useEffectEvent(() => {
    const review = useReviewWorkspaceStore.getState()
    // Only a day without any entry is fetched. An entry of whatever value stops a second request
    // from here.
    if (review.hydratedDates[reviewDateKey(day.date, day.market)] === undefined) void review.hydrateFromCloud(day)
  })
  useEffect(() => loadUnknownDay(), [])
  // No decision is shown as the empty option, and choosing that option stores undefined. The key
  // gives another holding a field of its own, so a draft can't end up in the wrong one.
  return (
    <>
      <LabelledSelect
        label={t('reviewFlow.holdingsStep.decisionLabel')}
        options={[
          { value: '' as const, label: t('reviewDomain.decision.unknown') },
          ...HOLDING_DECISION_OPTIONS.map(({ key, labelKey }) => ({ value: key, label: t(labelKey) })),
        ]}
        value={decision ?? ''}
        onChange={(value) =>
          useReviewWorkspaceStore
            .getState()
            .onDay(day)
            .updateHoldingReview(holding.id, { decision: value || undefined })
        }
      />
      <ThesisField key={holding.id} holding={holding} />
    </>
  )
}

/** Saves in a pause of the typing, and at the latest when the field or the page goes away. */
function ThesisField({ holding: { id, thesis } }: { holding: Holding }) {
  const { t } = useI18n()
  const [draft, setDraft] = useState(thesis)
  const [stored, setStored] = useState(thesis)
  // Another device may have changed it.
  if (stored !== thesis) {
    // Remembering the text last seen makes the condition false in the next render, which ends the
    // loop. A draft that wasn't saved yet gives way to the text that arrived.
    setStored(thesis)
    setDraft(thesis)
  }
  const timer = useRef(new Timer())
  function save(): void {
    // Drops the waiting save, so a blur isn't followed by another one from the timer.
    timer.current.clear()
    // Unchanged text writes nothing, so the blur, the timer, the flush and the unmount can all
    // call this freely.
    if (draft !== thesis) useReviewWorkspaceStore.getState().updateHolding(id, { thesis: draft })
  }
  // Sees the draft of the latest render. The effect that runs once would otherwise save the text
  // from the mount.
  const saveLatest = useEffectEvent(save)
  useEffect(() => {
    const pause = timer.current
    // Each change starts the pause anew: keys pressed at 0, 300 and 600 ms lead to one save at
    // 1,400 ms.
    pause.start(SAVE_DELAY_MS, () => saveLatest())
    return () => pause.clear()
  }, [draft])
  useEffect(() => {
    const release = registerNoteEditFlush(() => saveLatest())
    // Unmounting also clears the timer, so text typed within the last pause would be lost without
    // this save.
    return () => {
      release()
      saveLatest()
    }
  }, [])
  return (
    <Textarea
      fullWidth
      autoResize
      maxRows={3}
      maxLength={MAX_THESIS_LENGTH}
      label={t('reviewFlow.holdingsStep.holdingNote.aria')}
      value={draft}
      onChange={({ target }) => setDraft(target.value)}
      onBlur={save}
    />
  )
}
