/*
 * Renders a finished turn from top to bottom: header, answer, notes, clarifications and follow-up
 * questions. `readAnswer` derives the sections, the text, the cited ids and the answer blocks from
 * the turn, and `TurnAnswerBody` passes them on to the markdown, the sources fold and the copy
 * button. Whether the sources are open is state of the answer body, since a click on a citation
 * has to open them as well as the fold's own button. The parts listed in `TURN_PLACES` are put in
 * at fixed places and get the turn, and the cited ids with it.
 */
import { Copy } from 'lucide-react'
import { memo, useCallback, useMemo, useState, type ReactNode } from 'react'
import { useLevelMarks } from '#agent/actions/running/useLevelMarks.ts'
import { FollowUpChips } from '#agent/answers/evidence/FollowUpChips.tsx'
import { showEvidence, webReferenceId } from '#agent/answers/evidence/evidenceAnchors.ts'
import { countWebReferences } from '#agent/answers/evidence/research/ResearchEvidenceCards.tsx'
import { entryAttachedLabel } from '#agent/asking/data/entryTexts.ts'
import { ImageAttachmentStrip } from '#agent/images/ImageAttachmentStrip.tsx'
import { turnNotes } from '#agent/answers/evidence/turnNotes.ts'
import {
  answerAsOf,
  composeAnswerText,
  extractAnswerSections,
  hasEvidenceToOpen,
  latestCloseFromFacts,
  sourceLabelsOf,
} from '#agent/registry/answerSections.ts'
import { structureItemsOf } from '#agent/registry/chartAgentRegistry.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { ErrorBoundary } from '#app/kit/errors/ErrorBoundary.tsx'
import { AiMarkdown } from '#app/kit/markdown/AiMarkdown.tsx'
import { toastCopied, toastCopyFailed } from '#app/kit/toast/commonToasts.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { copyTextToClipboard } from '#app/platform/copyTextToClipboard.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { AnswerSections, Turn } from '#packages/core/agent/Turn.ts'
import { withPlainMinus } from '#packages/core/numbers/decimals.ts'
import { answerBlocksOf } from './answerBlocks.ts'
import { Citation, citedEvidenceIds, useEvidenceCitations } from './citations.tsx'
import { ClickEventLine, directTurnLabel } from './ClickEventLine.tsx'
import { boundChartLabel } from './contextLabel.ts'
import { FoldSection } from '#agent/answers/FoldSection.tsx'
import { KeyLevelLadder, type KeyLevelLadderProps } from './KeyLevelLadder.tsx'
import { TargetClarifications } from './TargetClarifications.tsx'
import { ToolProgressTimeline } from './ToolProgressTimeline.tsx'
import { refusedChanges } from './toolProgress.ts'
import { TURN_PLACES } from './turnPlaces.ts'
import { turnSlots } from './turnSlots.tsx'
import { copiedAnswer, linkedAddresses } from './turnTexts.ts'
import { useAnswerBlockActions } from './useAnswerBlockActions.ts'
import { UndoReasonPrompt } from './UndoReasonPrompt.tsx'
import './turns.css'

interface TurnActions {
  /** Sends a question that goes on from this answer. */
  followUp: (question: string, origin?: 'clarification') => void
}

interface CompletedTurnProps {
  turn: Turn
  /**
   * `CompletedTurn` is memoised and compares its props by reference. A new object at each render
   * of the parent would make the turn render again each time.
   */
  actions: TurnActions
  /** The newest turn. It alone offers questions to go on with. */
  last?: boolean
  /**
   * Blocks clarifications and follow-up questions alike. An older turn still shows its
   * clarifications, but disabled whatever this says, while its follow-up questions are left out.
   */
  followUpsDisabled?: boolean
}

/** A question with its answer. */
export const CompletedTurn = memo(function CompletedTurn(props: CompletedTurnProps) {
  const { turn, actions, last = false, followUpsDisabled = false } = props
  const { t } = useI18n()
  return (
    <article className="turn" data-turn-id={turn.id} data-last={last || undefined} aria-label={turn.question}>
      <TurnHeader turn={turn} />
      <TurnAnswerBody turn={turn} />
      {turnNotes(turn, [], { dropStopNotice: turn.stopped === true }).map(({ text, tone }) => (
        <p key={text} className="turn__note" data-tone={tone}>
          {text}
        </p>
      ))}
      <TargetClarifications
        items={(turn.targetClarifications ?? []).slice(0, AGENT_SCHEMA_LIMITS.Turn.targetClarifications.maxItems)}
        disabled={followUpsDisabled || !last}
        onPick={(question) => actions.followUp(question, 'clarification')}
      />
      {last && (
        <FollowUpChips
          items={turn.followUps ?? []}
          disabled={followUpsDisabled}
          onPick={(question) => actions.followUp(question)}
        />
      )}
      {turn.status === 'failed' && !turn.action && (
        <p className="turn__note">{t('chartAgent.errors.answerUnavailable')}</p>
      )}
    </article>
  )
})

/** Keeps an answer that can't be shown from taking the conversation with it. */
export function TurnErrorBoundary({ turnId, children }: { turnId: string; children: ReactNode }) {
  // An error boundary catches what is thrown while rendering its children, so it has to stand
  // around a turn and can't be moved inside it. Errors in click handlers don't reach it.
  const { t } = useI18n()
  return (
    <ErrorBoundary
      reportAs={{ source: 'chart_agent_turn_render', turnId }}
      fallback={
        <p className="turn turn__note" data-turn-unavailable>
          {t('chartAgent.turn.unavailable')}
        </p>
      }
    >
      {children}
    </ErrorBoundary>
  )
}

function TurnHeader({ turn }: { turn: Turn }) {
  const { t } = useI18n()
  // The name of the chart's instrument may come later than the answer.
  useInstrumentNames()
  const { question, entry, attachments } = turn
  // A label replaces the question and its copy button, and also hides the line about the attached
  // entry. Images and progress are handed on in both cases.
  const event = directTurnLabel(turn)
  return (
    <>
      {event ? (
        <ClickEventLine turn={turn} event={event} />
      ) : (
        <div className="turn__asked">
          <p className="turn__question">{question}</p>
          <CopyButton label={t('chartAgent.turn.copyQuestion')} textOf={() => question} />
        </div>
      )}
      {!event && entry && <p className="turn__entry">{entryAttachedLabel(entry)}</p>}
      <ImageAttachmentStrip attachments={attachments} />
      <ToolProgressTimeline
        turn={turn}
        binding={structureItemsOf(turn).length > 0 ? undefined : boundChartLabel(turn)}
      />
      <DataAsOfLine turn={turn} />
    </>
  )
}

/** Up to when the answer's figures reach, and whether they came in time. */
export function DataAsOfLine({ turn }: { turn: Turn }) {
  const { t } = useI18n()
  const found = answerAsOf(turn)
  if (!found) return null
  const { asOf, sources, delayed, isPast } = found
  // There are three outcomes: delayed figures say so, figures in time are called fresh, and past
  // ones that aren't delayed get false. The filter below drops that false, so such a line ends
  // with its sources and leaves no stray separator.
  const freshness = delayed ? t('chartAgent.compliance.delayed') : !isPast && t('chartAgent.compliance.fresh')
  return (
    <p className="turn__as-of" data-delayed={delayed}>
      {[t('chartAgent.compliance.asOf', { time: asOf }), ...sources, freshness].filter(Boolean).join(' · ')}
    </p>
  )
}

function TurnAnswerBody({ turn }: { turn: Turn }) {
  const { t, locale } = useI18n()
  // Held here and not in `SourcesFold`, because `openEvidence` must be able to open the fold from
  // within the text.
  const [areSourcesOpen, setAreSourcesOpen] = useState(false)
  // Read again only for another turn object or another locale. A turn changed in place would keep
  // its old text, so an update has to bring a new object.
  const { sections, text, citedIds, blocks, links } = useMemo(() => readAnswer(turn, locale), [turn, locale])
  const openEvidence = useCallback(
    (evidenceId: string) => {
      // Set to true instead of toggled, so that a second citation doesn't close a fold that is
      // already open.
      setAreSourcesOpen(true)
      // The fold shows its content with the next render.
      requestAnimationFrame(() => showEvidence(turn.id, evidenceId))
    },
    [turn.id],
  )
  // This count limits the numbers that `webCitations` accepts. `readAnswer` takes the same count
  // for the ids it lists as cited, so the two agree on which pages exist.
  const webReferences = countWebReferences(turn.webEvidence)
  const citeEvidence = useEvidenceCitations(text, openEvidence, webReferences)
  // Memoised so that the markdown gets the same function as long as neither the count nor the
  // turn's id changes.
  const cite = useMemo(() => webCitations(webReferences, openEvidence), [webReferences, openEvidence])
  const actions = useAnswerBlockActions(turn, copyText, openEvidence)
  const slots = useMemo(() => {
    // A structure analysis has a ladder of its own.
    const levels = structureItemsOf(turn).length > 0 ? [] : (sections?.keyLevels ?? [])
    // Without levels this is false, not an element. `AnswerLevels` is then never mounted, and its
    // hook for the marks doesn't run.
    const ladder = levels.length > 0 && (
      <AnswerLevels turn={turn} levels={levels} latestClose={latestCloseFromFacts(turn)} />
    )
    // The ladder goes in as a slot of the text, so it appears inside the markdown and not after
    // it. False becomes null here, which gives the slot one value for "no ladder".
    return turnSlots(blocks, { keyLevels: ladder || null, actions })
  }, [turn, sections, blocks, actions])
  return (
    <>
      <div className="turn__answer" data-agent-answer={turn.id}>
        {text && (
          <AiMarkdown content={text} slots={slots} citeEvidence={citeEvidence} links={links} {...(cite && { cite })} />
        )}
        {TURN_PLACES.answer.map((Part, index) => (
          <Part key={index} turn={turn} citedIds={citedIds} />
        ))}
        <SourcesFold
          turn={turn}
          citedIds={citedIds}
          risks={sections?.risks ?? []}
          open={areSourcesOpen}
          onToggle={() => setAreSourcesOpen(!areSourcesOpen)}
        />
      </div>
      {sections && sections.keyLevels.length > 0 && <UndoReasonPrompt turn={turn} />}
      {turn.stopped && (
        <p className="turn__note">{t(text.trim() ? 'chartAgent.stop.partialNote' : 'chartAgent.stop.marker')}</p>
      )}
      {TURN_PLACES.cards.map((Card, index) => (
        <Card key={index} turn={turn} citedIds={citedIds} />
      ))}
      {refusedChanges(turn, text).map((refusal) => (
        <p key={refusal} className="turn__note">
          {refusal}
        </p>
      ))}
      {text && (
        <div className="turn__tools">
          <CopyButton label={t('chartAgent.turn.copyAnswer')} textOf={() => copiedAnswer(turn, text, sections)} />
          {TURN_PLACES.tools.map((Tool, index) => (
            <Tool key={index} turn={turn} citedIds={citedIds} />
          ))}
        </div>
      )}
    </>
  )
}

/** The locale takes no part but through the texts that the answer is composed with. */
function readAnswer(turn: Turn, _locale: string) {
  // The order matters: the text is composed from the sections, and the cited ids are then read
  // from the finished text.
  const sections = extractAnswerSections(turn)
  const text = composeAnswerText(turn, sections)
  const addresses = linkedAddresses(turn)
  // The ids of web pages come first and are all listed, whether or not the text cites them. With 2
  // pages and one other id found in the text, `citedIds` has 3 entries.
  return {
    sections,
    text,
    citedIds: [...webReferenceIds(countWebReferences(turn.webEvidence)), ...citedEvidenceIds(text)],
    blocks: new Map(answerBlocksOf(turn).map((block) => [block.id, block])),
    // True only for addresses that `linkedAddresses` gave for this turn. The set is built once per
    // reading, so each check is a plain lookup.
    links: (address: string) => addresses.has(address),
  }
}

type AnswerLevelsProps = Pick<KeyLevelLadderProps, 'levels' | 'latestClose'> & { turn: Turn }

/**
 * A component of its own, so that `useLevelMarks` is called only where a ladder is shown. What
 * that hook returns is spread after the levels and the close, and would win over them under the
 * same name.
 */
function AnswerLevels({ turn, ...ladder }: AnswerLevelsProps) {
  // The last close of chosen bars isn't that of the chart, so its row says when it was.
  const closeDate = turn.context?.selectedRange && answerAsOf(turn)?.asOf
  return (
    <KeyLevelLadder
      {...ladder}
      {...useLevelMarks(turn)}
      {...(closeDate && { closeDate })}
      instrumentId={turn.context?.instrumentId}
    />
  )
}

interface SourcesFoldProps {
  turn: Turn
  /**
   * Handed on unchanged to each part in `TURN_PLACES.sources`. The fold itself doesn't read them.
   */
  citedIds: readonly string[]
  risks: AnswerSections['risks']
  /**
   * The fold keeps no state of its own: the parent holds it and changes it through `onToggle`.
   */
  open: boolean
  onToggle: () => void
}

/** What the answer rests on, and what speaks against it. */
function SourcesFold({ turn, citedIds, risks, open, onToggle }: SourcesFoldProps) {
  const { t } = useI18n()
  const sourceLabels = sourceLabelsOf(turn)
  // Either sources or risks are enough for a fold. With neither, nothing is rendered, not even a
  // closed one.
  const hasSources = hasEvidenceToOpen(turn)
  if (!hasSources && risks.length === 0) return null
  // Parts that don't apply are false and fall out after flattening. Sources A and B with one risk
  // give the title for sources, A, B and the title for risks, joined by dots. With risks alone,
  // the label is just their title, which is why the heading inside is left out then.
  const label = [
    hasSources && [t('chartAgent.answer.sources'), ...sourceLabels],
    risks.length > 0 && t('chartAgent.answer.risks'),
  ]
  return (
    <FoldSection label={label.flat().filter(Boolean).join(' · ')} open={open} onToggle={onToggle}>
      {TURN_PLACES.sources.map((Source, index) => (
        <Source key={index} turn={turn} citedIds={citedIds} />
      ))}
      {risks.length > 0 && (
        <>
          {hasSources && <h4 className="turn__fold-title">{t('chartAgent.answer.risks')}</h4>}
          <ul className="turn__risks">
            {risks.map((risk) => (
              <li key={risk}>{risk}</li>
            ))}
          </ul>
        </>
      )}
    </FoldSection>
  )
}

/** The citations "[3]" of web pages. Without such pages, the text stays as it is. */
function webCitations(count: number, open: (evidenceId: string) => void) {
  // The caller spreads `cite` in only if it exists, so the markdown gets no such prop at all here.
  if (count === 0) return undefined
  // Page numbers start at 1. With a count of 3, "[3]" becomes a citation, while 0 and 4 give
  // undefined, as there is no page to open.
  return (number: number) =>
    number >= 1 && number <= count ? (
      <Citation number={number} onOpen={() => open(webReferenceId(number))} />
    ) : undefined
}

function webReferenceIds(count: number): string[] {
  // The index starts at 0 but the ids at 1, hence the shift: a count of 2 gives the ids for 1 and
  // 2, and a count of 0 an empty list.
  return Array.from({ length: count }, (_, index) => webReferenceId(index + 1))
}

function copyText(text: string): void {
  // Used by the copy buttons and by the actions of answer blocks, so both put the same plain minus
  // on the clipboard. The user is told of a failed copy as well as of a successful one.
  void copyTextToClipboard(withPlainMinus(text)).then((isCopied) => (isCopied ? toastCopied() : toastCopyFailed()))
}

/**
 * Takes a function instead of a text, so the text to copy is put together at the click and not at
 * each render.
 */
function CopyButton({ label, textOf }: { label: string; textOf: () => string }) {
  return (
    <Tooltip content={label}>
      <IconButton
        size="sm"
        icon={<Icon icon={Copy} size="sm" />}
        aria-label={label}
        onClick={() => copyText(textOf())}
      />
    </Tooltip>
  )
}
