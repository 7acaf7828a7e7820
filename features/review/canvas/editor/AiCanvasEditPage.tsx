/*
 * Shows one canvas for editing, saves its draft and runs it. The page component loads the document
 * and mounts the editor only once both canvas and draft are there. Block edits pass through one
 * updater into the autosaved draft, and the changed blocks come back down as props. The run hook
 * checks the blocks, saves, launches and polls, in that order, so that a run uses what is on
 * screen. Its steps go to the cards, and its end is reported to the counts and to the parent.
 */
import { ClipboardX } from 'lucide-react'
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { t as translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { useReturnRetry } from '#app/kit/loading/useReturnRetry.ts'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoadingState } from '#app/kit/status/states/LoadingState.tsx'
import { blockName, canvasRunBlocker, type RunBlocker } from '#features/review/canvas/blockTexts.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { stepStatusLabel } from '#features/review/canvas/runs/stepStatusLabel.ts'
import { useRunLauncher } from '#features/review/canvas/runs/useRunLauncher.ts'
import { useRunPoll } from '#features/review/canvas/runs/useRunPoll.ts'
import { useStepReveal } from '#features/review/canvas/runs/useStepReveal.ts'
import {
  canAddRole,
  CANVAS_LIMITS,
  insertBlock,
  promptModeOf,
  roleOf,
  type CanvasBlock,
  type CanvasRole,
} from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewCanvas, ReviewCanvasLibrary, ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { aiCanvasErrorKey } from '#state/review/model/reviewErrors.ts'
import { BlockParamsPanel } from './BlockParamsPanel.tsx'
import { CanvasNameField } from './CanvasNameField.tsx'
import { BlockPicker } from './line/BlockPicker.tsx'
import { CanvasCardLine, type CardStep } from './line/CanvasCardLine.tsx'
import { CanvasCountsContext, useLineCounts } from './line/canvasCounts.ts'
import { CanvasConflictDialog } from './saving/CanvasConflictDialog.tsx'
import type { SaveState } from './saving/CanvasDocument.ts'
import { useCanvasAutosave } from './saving/useCanvasAutosave.ts'
import './AiCanvasEditPage.css'

/**
 * Only the starting value for the comparison with the blocks in useCanvasRun.
 */
const NO_BLOCKS: readonly CanvasBlock[] = []
const SAVE_TEXTS: Record<SaveState, string> = {
  saved: 'aiCanvasEdit.page.saved',
  dirty: 'aiCanvasEdit.page.dirty',
  saving: 'aiCanvasEdit.page.saving',
  error: 'aiCanvasEdit.page.saveFailed',
}

interface AiCanvasEditPageProps {
  canvasId: string
  library: ReviewCanvasLibrary
  /** The block to begin with. */
  focusUid: string | null
  /** Another number runs the canvas. */
  runToken: number | undefined
  onBack: () => void
  onOpenResult: (runId: string) => void
  onNameChange: (name: string) => void
  /** Told of the newest run, or that there is none. */
  onLastRun: (run: Pick<ReviewCanvasRun, 'id'> | null) => void
}

/** A canvas as a line of blocks, with the chosen one below it. Every change is saved by itself. */
export function AiCanvasEditPage(props: AiCanvasEditPageProps) {
  const { canvasId, onBack } = props
  const { t } = useI18n()
  const document = useCanvasAutosave(canvasId)
  const { canvas, draft, loadError } = document
  // A canvas that is gone is kept apart from other failures, because loading it again would not
  // bring it back.
  const hasFailed = loadError !== null && loadError !== 'REVIEW_WORKFLOW_NOT_FOUND'
  // The first argument has three values: true after a failure that can be retried, false once
  // there is a draft, and undefined while neither is known.
  useReturnRetry(hasFailed || (draft ? false : undefined), () => void document.reload())
  if (loadError === 'REVIEW_WORKFLOW_NOT_FOUND') {
    return (
      <EmptyState
        icon={<Icon icon={ClipboardX} size="lg" />}
        title={t('aiCanvasResult.page.gone')}
        action={{ label: t('aiCanvasResult.page.back'), onClick: onBack }}
      />
    )
  }
  // An error takes precedence over a draft that may already be there, so the editor is unmounted
  // and its local state, such as the selection, starts afresh after a successful reload.
  if (loadError) {
    return <ErrorState message={t(aiCanvasErrorKey(loadError))} onRetry={() => void document.reload()} />
  }
  if (!canvas || !draft) return <LoadingState />
  return <Editor {...props} document={document} canvas={canvas} blocks={draft.blocks} name={draft.name} />
}

interface EditorProps extends AiCanvasEditPageProps {
  document: ReturnType<typeof useCanvasAutosave>
  canvas: ReviewCanvas
  blocks: readonly CanvasBlock[]
  name: string
}

function Editor(props: EditorProps) {
  const { canvasId, library, focusUid, document, blocks, name, onNameChange, onOpenResult } = props
  const { t } = useI18n()
  const { problems, saveState, conflict, edit } = document
  // Read once on mount. A later change of focusUid does not move the selection; an empty canvas
  // starts with none.
  const [selected, setSelected] = useState(() => focusUid ?? blocks[0]?.uid ?? null)
  // Starts at 1 when a block was asked for, so the panel takes the focus at once. At 0 the focus
  // stays where it is.
  const [focusToken, setFocusToken] = useState(focusUid ? 1 : 0)
  // The position in the line where the picker is open, or null while it is closed.
  const [plusAt, setPlusAt] = useState<number | null>(null)
  const { counts, countsStale, reportSample, reportRun } = useLineCounts(blocks)
  const runs = useCanvasRun({ ...props, reportRun })
  const { running, blocker, steps, current } = runs
  // Keeps the context value the same object between renders, so its readers don't render again
  // with each keystroke here.
  const countsContext = useMemo(() => ({ reportSample }), [reportSample])
  // Another device may have named the canvas too.
  const tellName = useEffectEvent(onNameChange)
  // Runs on mount and when the name changes. A new callback from the parent alone does not trigger
  // it, as the effect event reads the latest one.
  useEffect(() => tellName(name), [name])

  // The update gets the blocks of the draft at the time of the edit, not those of the render that
  // made the callback. The undo below depends on this, since it may be clicked much later.
  const setBlocks = (update: (known: CanvasBlock[]) => CanvasBlock[]) =>
    edit((draft) => ({ ...draft, blocks: update(draft.blocks) }))
  // The picker closes even when insertBlock has nothing to add. An added block is selected through
  // select, so that its first field gets the focus.
  function insert(role: CanvasRole, at: number): void {
    const added = insertBlock(library, blocks, role, at)
    setPlusAt(null)
    if (!added) return
    setBlocks(() => added.blocks)
    select(added.uid)
  }
  // Counting the token up moves the focus into the panel even if the block was selected already.
  // The cards use setSelected instead, which leaves the focus on the line.
  function select(uid: string): void {
    setSelected(uid)
    setFocusToken((token) => token + 1)
  }
  function remove(uid: string): void {
    const at = blocks.findIndex((block) => block.uid === uid)
    const removed = blocks[at]
    if (!removed) return
    setBlocks((known) => known.filter((block) => block.uid !== uid))
    // The selection goes to the block before the removed one: removing index 2 selects index 1.
    // Before index 0 there is none, so it becomes null. Removing a block that isn't selected
    // leaves the selection alone.
    if (selected === uid) setSelected(blocks[at - 1]?.uid ?? null)
    notify.info(translate('aiCanvasEdit.page.blockRemoved', { name: blockName(translate, removed) }), {
      dedupeKey: false,
      action: {
        label: translate('aiCanvasEdit.page.undo'),
        // The block returns to its old index. If the line has become shorter than that, toSpliced
        // puts it at the end.
        onClick: () =>
          setBlocks((known) => {
            // The block may be back already, and a second copy would give two blocks the same uid.
            if (known.some((block) => block.uid === uid)) return known
            // Others may have taken its place meanwhile, and a canvas over its limits can't be saved.
            if (canAddRole(library.limits, known, roleOf(removed))) return known.toSpliced(at, 0, removed)
            notify.warning(translate('aiCanvasEdit.page.undoFull', { name: blockName(translate, removed) }))
            return known
          }),
      },
    })
  }
  return (
    <div className="canvas-editor">
      <header className="canvas-editor__head">
        <CanvasNameField
          name={name}
          max={CANVAS_LIMITS.name}
          disabled={running}
          onChange={(next) => edit((draft) => ({ ...draft, name: next }))}
        />
        {blocker && (
          <span role="alert" className="canvas-editor__blocker">
            {blocker.text}
          </span>
        )}
        <span role="status" className="canvas-muted" data-state={saveState}>
          {t(SAVE_TEXTS[saveState])}
        </span>
        {runs.finishedId && (
          <Button onClick={() => onOpenResult(runs.finishedId!)}>{t('aiCanvasEdit.page.result')}</Button>
        )}
        <Button
          variant="primary"
          className="canvas-editor__run"
          loading={runs.isStarting}
          disabled={running}
          onClick={() => void runs.start(select)}
        >
          {t('aiCanvasShared.run.label')}
        </Button>
      </header>
      <div className="canvas-editor__line">
        <CanvasCardLine
          blocks={blocks}
          library={library}
          problems={problems}
          selected={selected}
          running={running}
          steps={steps}
          current={current}
          counts={counts}
          countsStale={countsStale}
          problemUid={blocker?.uid ?? null}
          plusAt={plusAt}
          picker={
            plusAt !== null && (
              <BlockPicker library={library} blocks={blocks} at={plusAt} onPick={(role) => insert(role, plusAt)} />
            )
          }
          full={blocks.length >= library.limits.blocks}
          onSelect={setSelected}
          onRemove={remove}
          onMove={(from, to) => setBlocks((known) => known.toSpliced(from, 1).toSpliced(to, 0, known[from]!))}
          onPlus={setPlusAt}
        />
      </div>
      <CanvasCountsContext value={countsContext}>
        <BlockParamsPanel
          canvasId={canvasId}
          block={blocks.find(({ uid }) => uid === selected)}
          blocks={blocks}
          library={library}
          problems={problems}
          running={running}
          focusToken={focusToken}
          onUpdate={(uid, update) =>
            setBlocks((known) => known.map((block) => (block.uid === uid ? update(block) : block)))
          }
        />
      </CanvasCountsContext>
      {conflict && <CanvasConflictDialog conflict={conflict} onResolve={document.resolve} />}
    </div>
  )
}

/**
 * One shared map, so that having no run gives the same reference each time.
 */
const NO_STEPS: ReadonlyMap<string, CardStep> = new Map()

interface CanvasRunOptions extends EditorProps {
  reportRun: (run: ReviewCanvasRun, options?: { isOld: boolean }) => void
}

/** Runs the canvas as it stands, shows its steps on the blocks, and then leads to the result. */
function useCanvasRun(options: CanvasRunOptions) {
  const { canvasId, library, canvas, blocks, document, runToken, reportRun, onOpenResult, onLastRun } = options
  const { t } = useI18n()
  const lastRun = canvas.lastRun
  // Stays set after the run has ended, until the next launch replaces it, so its result can still
  // be opened.
  const [launched, setLaunched] = useState<ReviewCanvasRun | null>(null)
  const [blocker, setBlocker] = useState<RunBlocker | null>(null)
  const { launch, busy } = useRunLauncher(canvasId)
  // A run that was started elsewhere is followed too.
  const runId = launched?.id ?? (lastRun?.status === 'running' ? lastRun.id : null)
  const poll = useRunPoll(canvasId, runId, true)
  // Another device may have deleted the canvas since. A run that can't be read any more must not lock the editor.
  const isLost = poll.error !== null && !poll.error.retrying
  // The launched run fills in until the first poll answers; from then on the polled one is
  // fresher.
  const run = isLost ? null : (poll.run ?? launched)
  const { byUid, current, finished } = useStepReveal(run)
  const hasRun = run !== null
  // Lasts until the steps have been revealed to the end, which may be later than the run's own
  // end. The editor stays locked for as long.
  const running = hasRun && !finished

  const readAgain = useEffectEvent(() => void document.refresh())
  useEffect(() => {
    if (isLost) readAgain()
  }, [isLost])

  // Each stage stops the rest when it fails: the check on the blocks here, the save, the problems
  // the save returns, then the launch. showBlock leads to the block at fault.
  async function start(showBlock: (uid: string) => void): Promise<void> {
    const found = canvasRunBlocker(t, library, blocks)
    // Set without a condition, so that a null result also clears the blocker of an earlier
    // attempt.
    setBlocker(found)
    if (found) {
      if (found.uid) showBlock(found.uid)
      return
    }
    const saved = await document.save()
    // A conflict asks by itself.
    if (!saved) {
      if (document.lastFailure() === 'error') notify.warning(translate('aiCanvasShared.error.generic'))
      return
    }
    // The run would fail there, and take the place of the last result.
    const [problem] = saved.problems
    if (problem) {
      setBlocker(problem)
      showBlock(problem.uid)
      return
    }
    // Launches the version just saved. Without a run in return, the canvas is read again.
    const started = await launch(saved.version)
    if (started) setLaunched(started)
    // It may have been changed elsewhere since it was opened.
    else void document.refresh()
  }
  // A run started by the token leaves selection and focus alone, hence the empty showBlock. The
  // blocker text still appears.
  const startByToken = useEffectEvent(() => void start(() => {}))
  // Taken out of the document so that the effect depends on this function and not on the whole
  // object.
  const save = document.save
  // An undefined token runs nothing, so merely opening the page starts no run. start saves once
  // more by itself and deals with the outcome there, which is why the result of this first save is
  // not looked at.
  useEffect(() => {
    // What is still to be saved belongs to the run.
    if (runToken !== undefined) void save().then(() => startByToken())
  }, [runToken, save])

  // Counts and last run are reported however the run ended. Only a 'done' run opens its result;
  // after another end the user stays in the editor.
  const tellEnd = useEffectEvent(() => {
    if (!run) return
    reportRun(run)
    onLastRun(run)
    if (run.status === 'done') onOpenResult(run.id)
  })
  // Depends on the two flags and not on the run, so a new run object from polling does not report
  // the same end twice.
  useEffect(() => {
    if (hasRun && finished) tellEnd()
  }, [hasRun, finished])

  // Fills the line with the counts of the last run when a canvas is opened, marked as old. A run
  // still going is skipped, because polling follows it and tellEnd reports it. The returned
  // function aborts the reading when the canvas changes or the editor closes.
  const readLastCounts = useEffectEvent(() => {
    if (!lastRun || lastRun.status === 'running') return undefined
    const reading = new AbortController()
    reviewCanvasApi.getRun(canvasId, lastRun.id, reading.signal).then(
      (latest) => !reading.signal.aborted && reportRun(latest, { isOld: true }),
      // The line only lacks its counts then.
      () => {},
    )
    return () => reading.abort()
  })
  useEffect(() => readLastCounts(), [canvasId])

  // What kept the canvas from running is forgotten with the next change. A save returns equal blocks, which is none.
  const [blockedBlocks, setBlockedBlocks] = useState(NO_BLOCKS)
  // State is set during the render here, so React renders again before anything is painted, and an
  // outdated blocker doesn't show beside changed blocks. The second pass finds both lists equal,
  // which ends the loop.
  if (!isSameJson(blockedBlocks, blocks)) {
    setBlockedBlocks(blocks)
    setBlocker(null)
  }
  // Labels are made from the blocks stored with the run, not from the draft. A block without a
  // revealed step is left out.
  const steps = useMemo((): ReadonlyMap<string, CardStep> => {
    if (!run) return NO_STEPS
    const shown = run.blocks.flatMap((block) => {
      const step = byUid.get(block.uid)
      if (!step) return []
      const text = stepStatusLabel(t, roleOf(block), step, promptModeOf(block) === 'filter')
      return [[block.uid, { status: step.status, text }] as const]
    })
    return new Map(shown)
  }, [t, run, byUid])
  // finishedId is null during a run. Otherwise it is the followed run, or else the last one,
  // unless that is still marked as running: a run that was lost from polling offers no result.
  return {
    start,
    isStarting: busy,
    running,
    blocker,
    steps,
    current,
    finishedId: running ? null : (run?.id ?? (lastRun?.status === 'running' ? null : (lastRun?.id ?? null))),
  }
}
