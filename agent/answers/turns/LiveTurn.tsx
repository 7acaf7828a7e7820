/*
 * Shows a turn that has no finished answer yet, from the live record, the request and the texts
 * the panel passes in. `LiveTurn` picks which text counts: the streamed one while `pending`, the
 * stopped draft afterwards. `StreamedAnswer` renders that text as markdown, and `RecoveryLine`
 * offers ways out while an answer is being looked for. Question and attachments can come from the
 * request alone, so the turn can be shown before there is a live record.
 */
import { useMemo, type Ref } from 'react'
import { entryAttachedLabel } from '#agent/asking/data/entryTexts.ts'
import { ImageAttachmentStrip } from '#agent/images/ImageAttachmentStrip.tsx'
import type { LiveTurnRecord, RecoveryPhase } from '#agent/panel/PanelState.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { AiMarkdown } from '#app/kit/markdown/AiMarkdown.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import { attachedEntryOf } from '#packages/core/agent/entryChecks.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { useEvidenceCitations } from './citations.tsx'
import { contextLabel } from './contextLabel.ts'
import { completeStreamedText } from './streamedText.ts'
import { ToolProgressTimeline } from './ToolProgressTimeline.tsx'
import { turnSlots } from './turnSlots.tsx'
import { useElapsedSeconds } from './useElapsedSeconds.ts'
import './turns.css'

/**
 * One shared map, so that renders without blocks pass the same object and the memoised slots
 * aren't built anew.
 */
const NO_BLOCKS: ReadonlyMap<string, AnswerBlock> = new Map()
/** A shorter wait needs no clock. */
const SHOWN_WAIT_SECONDS = 3

interface LiveTurnProps {
  /** Absent while nothing has been received, as after a reload. */
  live: LiveTurnRecord | null
  request: TurnRequest | null
  /** The stream is running. */
  pending: boolean
  /**
   * Counts only once the stream has ended. While `pending`, the timeline is told false.
   */
  unresolved: boolean
  /**
   * Ends the wait for the clock, even if no text has arrived.
   */
  answered: boolean
  answerText: string
  streamRef?: Ref<HTMLDivElement>
  stoppedText?: string | undefined
  /**
   * Shown as the answer's text after the stream has ended, whereas `stoppedText` is a note below
   * it.
   */
  stoppedDraftText?: string | undefined
  /** The model that the panel has changed to for this turn. */
  modelSwitch?: { displayName: string } | undefined
  recoveryText?: string | undefined
  recoveryPhase?: RecoveryPhase | undefined
  /**
   * Called by the button that is hidden during polling.
   */
  onView?: () => void
  onStopWaiting?: () => void
}

/** A question whose answer is being written, was stopped, or is being looked for. */
export function LiveTurn(props: LiveTurnProps) {
  const { live, request, pending, unresolved, answered, answerText, stoppedText, stoppedDraftText, modelSwitch } = props
  const { t } = useI18n()
  // The name of the chart's instrument may come later than the question.
  useInstrumentNames()
  // The clock runs only between the start of a live record and the first text. The note appears
  // from 3 seconds on, so a wait of 2 shows nothing.
  const waitedSeconds = useElapsedSeconds(pending && !answerText && !answered && live !== null, live?.startedAt)
  const entryData = request?.entry?.data
  // Text still streaming may break off in mid-markup, so it goes through `completeStreamedText`
  // first. Once `pending` is false, `answerText` is no longer used: without a stopped draft the
  // text is empty and no answer is rendered here.
  const text = pending ? completeStreamedText(answerText) : (stoppedDraftText ?? '')
  return (
    <>
      {modelSwitch && (
        <p className="turn__divider">{t('chartAgent.model.switched', { name: modelSwitch.displayName })}</p>
      )}
      <article className="turn" data-live-turn aria-label={live?.question ?? request?.question}>
        <p className="turn__question">{live?.question ?? request?.question}</p>
        {entryData && <p className="turn__entry">{entryAttachedLabel(attachedEntryOf(entryData))}</p>}
        <ImageAttachmentStrip attachments={request?.attachments} />
        <ToolProgressTimeline
          events={live?.events ?? []}
          busy={pending}
          unresolved={!pending && unresolved}
          binding={request?.context ? contextLabel(request.context) : undefined}
        />
        {waitedSeconds >= SHOWN_WAIT_SECONDS && (
          <p className="turn__note">{t('chartAgent.progress.elapsed', { seconds: waitedSeconds })}</p>
        )}
        {text && <StreamedAnswer {...props} text={text} />}
        {stoppedText && <p className="turn__note">{stoppedText}</p>}
        <RecoveryLine {...props} />
      </article>
    </>
  )
}

function StreamedAnswer({ live, pending, streamRef, text }: LiveTurnProps & { text: string }) {
  const blocks = live?.blocks ?? NO_BLOCKS
  // Built again only when the map of blocks is replaced, not with each piece of text. No ladder or
  // actions are passed, unlike for a completed turn.
  const slots = useMemo(() => turnSlots(blocks), [blocks])
  const citeEvidence = useEvidenceCitations(text)
  return (
    // The panel reads the whole answer out once it is complete.
    <div ref={streamRef} className="turn__answer" aria-live="off" aria-busy={pending}>
      <AiMarkdown content={text} streaming={pending} slots={slots} citeEvidence={citeEvidence} />
    </div>
  )
}

function RecoveryLine({ recoveryText, recoveryPhase, onView, onStopWaiting }: LiveTurnProps) {
  const { t } = useI18n()
  // The text decides whether the line exists. A phase without a text shows nothing.
  if (!recoveryText) return null
  // The button to stop waiting is there in each phase. The one to view is missing only during
  // 'polling', so an undefined phase shows both.
  return (
    <div className="turn__recovery" data-recovery={recoveryPhase} role="status">
      <p>{recoveryText}</p>
      {recoveryPhase !== 'polling' && (
        <Button size="sm" variant="primary" onClick={onView}>
          {t('chartAgent.panel.recoveryView')}
        </Button>
      )}
      <Button size="sm" title={t('chartAgent.panel.recoveryStopTitle')} onClick={onStopWaiting}>
        {t('chartAgent.panel.recoveryStop')}
      </Button>
    </div>
  )
}
