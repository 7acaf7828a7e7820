/*
 * Shows one run of a canvas, finished or still going. The page reads the canvas and polls the run
 * side by side, and sorts out the cases in which one of them is missing. Once both are at hand,
 * `ResultDocument` lays out the banners, the line of blocks, the answers and the list of stocks.
 * Running again and editing are left to the caller's callbacks, and a poll that ends the run
 * updates the same document in place.
 */
import { ArrowRight, ClipboardCheck, ClipboardX } from 'lucide-react'
import { useEffect, useEffectEvent, useState, type ReactNode } from 'react'
import { ProvenanceTooltipLayer } from '#agent/answers/blocks/table/ProvenanceTooltipLayer.tsx'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoadingState } from '#app/kit/status/states/LoadingState.tsx'
import { blockName, scopeLine } from '#features/review/canvas/blockTexts.ts'
import { whenCanvasesSaved } from '#features/review/canvas/editor/saving/useCanvasAutosave.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { dayLabel, runWhenLabel } from '#features/review/canvas/runTimes.ts'
import { RunProgress } from '#features/review/canvas/runs/RunProgress.tsx'
import { stepStatusLabel } from '#features/review/canvas/runs/stepStatusLabel.ts'
import { useRunPoll } from '#features/review/canvas/runs/useRunPoll.ts'
import { groupOf, isSource, promptModeOf, roleOf, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type {
  ReviewCanvas,
  ReviewCanvasLibrary,
  ReviewCanvasRun,
  ReviewRunStep,
} from '#packages/core/canvas/ReviewCanvas.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import { trackEvent } from '#services/reporting/trackEvent.ts'
import { parseReviewApiError } from '#state/review/model/reviewErrors.ts'
import { AnswerSection } from './AnswerSection.tsx'
import { AnswerSlide } from './AnswerSlide.tsx'
import { composeRunSections } from './composeRunSections.ts'
import { useResultActions } from './ResultActions.ts'
import { resultViewedRecord } from './resultViewedRecord.ts'
import { RunHistorySelect, useRunHistory } from './RunHistorySelect.tsx'
import { countListed, RunListSection } from './RunListSection.tsx'
import '#features/review/canvas/canvas.css'
import './AiCanvasResultPage.css'

/**
 * The HTTP status that sets a canvas or run that is gone apart from a failure worth another try.
 */
const NOT_FOUND = 404

interface AiCanvasResultPageProps {
  canvasId: string
  /** The newest run when null. */
  runId: string | null
  library: ReviewCanvasLibrary | undefined
  onBack: () => void
  onEdit: () => void
  /** Opens the editor and runs the canvas there. */
  onRun: () => void
  onOpenRun?: (runId: string) => void
}

/** One run of a canvas: what it read, what it answers, and the stocks that are left. */
export function AiCanvasResultPage(props: AiCanvasResultPageProps) {
  const { canvasId, onBack, onRun } = props
  const { t } = useI18n()
  const { canvas, failure, reload } = useCanvas(canvasId)
  // A run that was asked for can be polled before the canvas has arrived. Otherwise the id stays
  // null until the canvas tells its last run.
  const runId = props.runId ?? canvas?.lastRun?.id ?? null
  const poll = useRunPoll(canvasId, runId, true)
  const { run, error } = poll
  // Lost means that no run was ever read and the poll has given up. With a run at hand, the error
  // goes to the document and is shown beside it.
  const isRunLost = run === null && error !== null && !error.retrying

  // Must come before the general failure below, which a lost run with status 404 would match too,
  // offering a retry where there is nothing left to read.
  if (failure === 'gone' || (isRunLost && error.status === NOT_FOUND)) {
    return (
      <EmptyState
        icon={<Icon icon={ClipboardX} size="lg" />}
        title={t('aiCanvasResult.page.gone')}
        action={{ label: t('aiCanvasResult.page.back'), onClick: onBack }}
      />
    )
  }
  // A failed reading of the canvas counts just while there is none to show; an older one stays on
  // screen.
  if ((failure && !canvas) || isRunLost) {
    // Either reading may have failed, so both start again.
    const retry = () => {
      reload()
      poll.retry()
    }
    return <ErrorState message={t('aiCanvasResult.page.loadFailed')} onRetry={retry} />
  }
  // Has to precede the loading state: a canvas that has never run has no run to wait for and would
  // seem to load forever.
  if (canvas && !runId) {
    return (
      <EmptyState
        icon={<Icon icon={ClipboardCheck} size="lg" />}
        title={t('aiCanvasResult.page.notRun')}
        action={{ label: t('aiCanvasShared.run.label'), onClick: onRun }}
      />
    )
  }
  if (!canvas || !run) return <LoadingState />
  return <ResultDocument {...props} canvas={canvas} run={run} error={error} onRetry={poll.retry} />
}

/** A canvas of the service. The one at hand stays while it is read again. */
function useCanvas(canvasId: string) {
  const [canvas, setCanvas] = useState<ReviewCanvas | null>(null)
  const [failure, setFailure] = useState<'gone' | 'error' | null>(null)
  const [attempt, setAttempt] = useState(0)
  useEffect(() => {
    // The reading waits for `whenCanvasesSaved`, because the version read here decides whether the
    // result is shown as out of date.
    return readThroughOutage(
      (signal) => whenCanvasesSaved().then(() => reviewCanvasApi.get(canvasId, signal)),
      (latest) => {
        setCanvas(latest)
        setFailure(null)
      },
      (error) => setFailure(parseReviewApiError(error).status === NOT_FOUND ? 'gone' : 'error'),
    )
  }, [canvasId, attempt])
  return { canvas, failure, reload: () => setAttempt((count) => count + 1) }
}

interface ResultDocumentProps extends AiCanvasResultPageProps {
  canvas: ReviewCanvas
  run: ReviewCanvasRun
  error: ReturnType<typeof useRunPoll>['error']
  onRetry: () => void
}

function ResultDocument(props: ResultDocumentProps) {
  const { canvas, run, error, library, onRun, onEdit, onOpenRun, onRetry } = props
  const { t } = useI18n()
  const { onHoldings } = useResultActions()
  // The key changes when another run is opened and also when the same run ends, as from
  // `r7:running` to `r7:done`.
  const history = useRunHistory(canvas.id, `${run.id}:${run.status}`)
  useUsageReport(run)
  // The first entry of the history is taken as the newest run. While the history is empty the
  // shown run passes for the latest, so the banner for older runs does not flash up.
  const latestId = history[0]?.id
  const isLatest = latestId === undefined || latestId === run.id
  const isRunning = run.status === 'running'
  // Left undefined during a run, so the answers get no way to start another.
  const onRerun = isRunning ? undefined : onRun
  const composed = composeRunSections(run, t)
  // Without a composition each answer becomes a section of its own, in the order of the run.
  const sections = composed?.sections ?? run.answers.map((answer) => ({ answer, names: undefined }))
  // At most one banner appears. An older run points to the latest one. The latest run is called
  // stale if the canvas has moved on, as with a run of version 3 and a canvas at version 5, but
  // not while it is still running.
  return (
    <ProvenanceTooltipLayer label={t('aiCanvasResult.page.provLabel')} className="canvas-result">
      {!isLatest && onOpenRun && (
        <Banner
          text={t('aiCanvasResult.history.older', { day: dayLabel(run.date) || run.date })}
          action={t('aiCanvasResult.history.toLatest')}
          onAction={() => onOpenRun(latestId)}
        />
      )}
      {isLatest && canvas.version > run.version && !isRunning && (
        <Banner text={t('aiCanvasResult.banner.stale')} action={t('aiCanvasShared.rerun.label')} onAction={onRun} />
      )}
      <header className="canvas-result__head">
        <h2>{canvas.name || t('aiCanvasResult.page.untitled')}</h2>
        <span className="canvas-muted">{runWhenLabel(t, run)}</span>
        <span className="canvas-result__actions">
          {onOpenRun && <RunHistorySelect runs={history} runId={run.id} onOpenRun={onOpenRun} />}
          <Button onClick={onEdit}>{t('aiCanvasResult.page.edit')}</Button>
          <Button variant="primary" disabled={isRunning} onClick={onRun}>
            {t('aiCanvasShared.rerun.label')}
          </Button>
        </span>
      </header>
      <RunLine run={run} library={library} />
      {isRunning && <RunProgress run={run} />}
      {isRunning && error && (
        <p className="canvas-muted" role="status">
          {error.retrying ? t('aiCanvasResult.page.pollFailed') : t('aiCanvasResult.page.pollStopped')}
          {!error.retrying && (
            <>
              {' · '}
              <Button variant="ghost" size="xs" className="canvas-link" onClick={onRetry}>
                {t('aiCanvasResult.page.retry')}
              </Button>
            </>
          )}
        </p>
      )}
      {(run.status === 'failed' || run.failure) && (
        <InlineNotice>{run.failure?.message || t('aiCanvasResult.page.failed')}</InlineNotice>
      )}
      {composed && !isRunning && (
        <p className="canvas-muted">{t('aiCanvasResult.page.composedLead', { n: composed.covered })}</p>
      )}
      {composed?.filterLines.map((line) => (
        <p key={line} className="canvas-muted">
          {line}
        </p>
      ))}
      {sections.map(({ answer, names }) => {
        // `answers` is passed just for composed sections and is otherwise left out altogether, not
        // set to undefined.
        const shared = { answer, onRerun, ...(names && { answers: names }) }
        // What went into the step that gave this answer, or null if the run has no such step.
        const from = run.steps.find(({ uid }) => uid === answer.uid)?.in ?? null
        return answer.layout ? (
          <AnswerSlide key={answer.uid} {...shared} />
        ) : (
          <AnswerSection key={answer.uid} {...shared} from={from} />
        )
      })}
      {!isRunning && lacksHoldings(run) && onHoldings && (
        <div>
          <Button onClick={onHoldings}>{t('aiCanvasHome.record.short')}</Button>
        </div>
      )}
      {run.list && countListed(run.list) > 0 && (
        <RunListSection key={run.id} list={run.list} folded={run.answers.length > 0} />
      )}
      {!isRunning && run.disclaimer && <footer className="canvas-muted">{run.disclaimer}</footer>}
    </ProvenanceTooltipLayer>
  )
}

/** The canvas asks about the holdings, and the ledger has none. */
function lacksHoldings({ blocks: [source], steps: [first] }: ReviewCanvasRun): boolean {
  // Looks at the first block and the first step alone. The count must be exactly 0: a step that is
  // missing or has no count yet does not bring up the button.
  return source?.kind === 'group' && groupOf(source) === 'hold' && first?.out === 0
}

function Banner({ text, action, onAction }: { text: ReactNode; action: string; onAction: () => void }) {
  return (
    <p className="canvas-result__banner" role="status">
      {text}
      <Button size="sm" onClick={onAction}>
        {action}
      </Button>
    </p>
  )
}

/** The blocks of the run with what each of them has let through. */
function RunLine({ run, library }: { run: ReviewCanvasRun; library: ReviewCanvasLibrary | undefined }) {
  const { t } = useI18n()
  return (
    <ol className="canvas-result__line">
      {run.blocks.map((block, index) => {
        // Matched by uid and not by position, so a block without a step shows its name with no
        // state.
        const step = run.steps.find(({ uid }) => uid === block.uid)
        // A source is named by the scope it covers, for which the library has the texts; any other
        // block goes by its own name.
        const name = isSource(block) ? scopeLine(t, library, library?.kinds[block.kind], block) : blockName(t, block)
        return (
          <li key={block.uid}>
            {index > 0 && <Icon icon={ArrowRight} size="sm" aria-hidden />}
            {name} {step && <b>{lineState(t, block, step)}</b>}
          </li>
        )
      })}
    </ol>
  )
}

/** How many stocks a block has left over, or what has become of it. */
function lineState(t: Translate, block: CanvasBlock, step: ReviewRunStep): string {
  const isFilter = promptModeOf(block) === 'filter'
  // A prompt has a meaningful count just as a filter; other prompts show their status instead. A
  // finished filter with 12 stocks left and the note "strict" reads "12 · strict", and without a
  // note just "12".
  const isCounted = step.status === 'done' && step.out !== null && (block.kind !== 'prompt' || isFilter)
  if (!isCounted) return stepStatusLabel(t, roleOf(block), step, isFilter)
  return [formatCount(step.out!), step.note].filter(Boolean).join(' · ')
}

/** Each run counts once while the page is open, and what it held once it has ended. */
function useUsageReport(run: ReviewCanvasRun): void {
  // Made once and changed in place, since nothing on screen depends on it.
  const [shown] = useState(() => new Set<string>())
  const [viewed] = useState(() => new Set<string>())
  const hasEnded = run.status !== 'running'
  // A run opened while going on is counted as shown at first and reported as viewed when it ends.
  // One that has already ended does both at once.
  const report = useEffectEvent(() => {
    if (!shown.has(run.id)) countFeatureUse('review_wf_result')
    shown.add(run.id)
    if (hasEnded && !viewed.has(run.id)) {
      viewed.add(run.id)
      void trackEvent('review_wf_result_viewed', 'review', resultViewedRecord(run))
    }
  })
  // Depends on the id and on having ended, not on the run itself, so polls that just bring
  // progress report nothing. The effect event still sees the newest run.
  useEffect(() => report(), [run.id, hasEnded])
}
