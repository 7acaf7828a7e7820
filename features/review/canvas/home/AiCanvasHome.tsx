/*
 * Shows a signed-in user's review canvases: the grid of them, one in the editor, or the result of
 * a run. One view record decides which is on screen, and the tabs, the grid, the editor and the
 * result page all change it through the functions of `useCanvasView`. Its lasting part is kept for
 * the tab, so a later mount can bring it back once the service has returned that canvas. Creating
 * and deleting canvases raise `refreshKey`, which is handed to the grid. The editor and the result
 * wait for the library; the grid does not.
 */
import { ClipboardCheck } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { t as translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { guardEscapeInInputs } from '#app/kit/focus/guardEscapeInInputs.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { SignInPrompt } from '#features/account/SignInPrompt.tsx'
import { HoldingsPanel } from '#features/holdings/view/HoldingsPanel.tsx'
import { hasPendingIntent, usePendingCanvasIntent, type CanvasIntent } from '#features/review/canvas/canvasHandOver.ts'
import { AiCanvasEditPage } from '#features/review/canvas/editor/AiCanvasEditPage.tsx'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { isReviewWorkflowDisabledError, useReviewModeStore } from '#features/review/canvas/reviewMode.ts'
import { AiCanvasResultPage } from '#features/review/canvas/results/AiCanvasResultPage.tsx'
import { ResultActionsContext } from '#features/review/canvas/results/ResultActions.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { aiCanvasErrorKey, parseReviewApiError, saveAsWorkflowErrorKey } from '#state/review/model/reviewErrors.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { AiCanvasGrid, type CanvasPreset } from './AiCanvasGrid.tsx'
import { CanvasModelNote } from './CanvasModelNote.tsx'
import { CanvasTabs } from './CanvasTabs.tsx'
import { createCanvas } from './createCanvas.ts'
import { clearCanvasView, LIST_VIEW, readCanvasView, writeCanvasView, type CanvasView } from './canvasView.ts'
import { useCanvasLibrary } from './useCanvasLibrary.ts'
import { useCanvasRemoval } from './useCanvasRemoval.ts'
import '#features/review/canvas/canvas.css'
import './AiCanvasHome.css'

interface AiCanvasHomeProps {
  /** The place for the tabs in the bar of the window. Without it they have a row of their own. */
  navSlot?: Element | null
}

/** The review as canvases: all of them, one in the editor, or the result of a run. */
export function AiCanvasHome({ navSlot }: AiCanvasHomeProps) {
  // Gives undefined both when nobody is logged in and when the login has no user yet, so the
  // sign-in notice covers both cases.
  const userId = useAuthStore((auth) => (auth.isLoggedIn ? auth.user?.id : undefined))
  // Another user begins anew.
  return userId ? <Home key={userId} userId={userId} navSlot={navSlot} /> : <SignInNotice />
}

function SignInNotice() {
  const { t } = useI18n()
  return (
    <SignInPrompt
      icon={ClipboardCheck}
      title={t('aiCanvasHome.signIn.title')}
      description={t('aiCanvasHome.signIn.hint')}
      afterwards={() => useReviewWorkspaceStore.getState().open()}
    />
  )
}

function Home({ userId, navSlot }: AiCanvasHomeProps & { userId: string }) {
  const { t } = useI18n()
  const { view, changeView, openEditor, openResult, backToList, refreshKey, refresh } = useCanvasView(userId)
  const { library, failed, errorCode, reload } = useCanvasLibrary()
  const [isRecording, setRecording] = useState(false)
  const markUnavailable = useReviewModeStore((state) => state.markAiUnavailable)
  // A library read earlier wins over a later "disabled" answer, so a canvas that is open does not
  // vanish from under the user.
  const isOff = errorCode === 'REVIEW_WORKFLOW_DISABLED' && !library
  // This changes a store shared with other screens, so it has to happen in an effect and not while
  // rendering.
  useEffect(() => {
    if (isOff) markUnavailable()
  }, [isOff, markUnavailable])
  const { isCreating, createBlank, recover } = useNewCanvases({ refresh, openEditor, backToList, markUnavailable })
  const removal = useCanvasRemoval({
    // Leaves the canvas if it is the open one. Otherwise the editor or the result would go on
    // showing a canvas that is hidden from the grid.
    onHidden: (id) => view.canvasId === id && backToList(),
    onRemoved: refresh,
  })
  // A run that has ended in any way counts, a failed one too. Without a run, or with one still
  // running, the result tab stays disabled.
  const hasFinishedRun = ({ lastRun }: ReviewCanvas) => lastRun !== null && lastRun.status !== 'running'
  const { page, canvasId, canvasName, runId, hasResult, focusUid, runToken } = view

  // Switching tabs clears `focusUid` and `runToken`. The editor is mounted anew each time its page
  // is shown, and would otherwise be handed the request to run or focus that it has already had.
  const bar = (
    <nav className="canvas-nav" aria-label={t('aiCanvasHome.app.navAria')}>
      <CanvasTabs
        view={view}
        onList={backToList}
        onPage={(next) => changeView({ page: next, focusUid: null, runToken: undefined })}
      />
      <span className="canvas-nav__actions">
        {page === 'list' && !isOff && (
          <>
            <Button variant="ghost" size="sm" onClick={() => setRecording(true)}>
              {t('aiCanvasHome.record.short')}
            </Button>
            <Button variant="ghost" size="sm" loading={isCreating} onClick={() => void createBlank()}>
              {t('aiCanvasHome.newCard.short')}
            </Button>
          </>
        )}
        {!isOff && <CanvasModelNote />}
      </span>
    </nav>
  )
  // The grid stays mounted behind an open canvas and learns from `active` whether it is in front,
  // while the editor and the result exist just on their own page. Both are keyed by canvas id:
  // another canvas starts with fresh state, but another run of the same canvas keeps the result
  // page. With a canvas open and no library, a failed reading shows the error and a reading under
  // way shows the skeleton.
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- It only guards the keys of the fields inside.
    <div className="ac-app" onKeyDown={guardEscapeInInputs}>
      {navSlot ? createPortal(bar, navSlot) : bar}
      {!isOff && (
        <AiCanvasGrid
          active={page === 'list'}
          hidden={removal.hidden}
          refreshKey={refreshKey}
          {...(library && { presets: library.presets })}
          creating={isCreating}
          onOpenResult={(canvas, run) => openResult(canvas, run)}
          onEdit={(canvas) => openEditor(canvas, { hasResult: hasFinishedRun(canvas) })}
          onRun={(canvas) => openEditor(canvas, { run: true, hasResult: hasFinishedRun(canvas) })}
          onNew={() => void createBlank()}
          onRecover={(preset) => void recover(preset)}
          onRemove={(canvas, isLast) => void removal.remove(canvas, isLast)}
          onUnavailable={markUnavailable}
        />
      )}
      {canvasId && !library && failed && !isOff && (
        <ErrorState message={t('aiCanvasHome.app.loadFailed')} onRetry={reload} />
      )}
      {canvasId && !library && !failed && <SkeletonRows count={6} />}
      {canvasId && library && page === 'edit' && (
        <AiCanvasEditPage
          key={canvasId}
          canvasId={canvasId}
          library={library}
          focusUid={focusUid}
          runToken={runToken}
          onBack={backToList}
          onOpenResult={(run) => openResult({ id: canvasId, name: canvasName }, run)}
          onNameChange={(name) => changeView({ canvasName: name })}
          onLastRun={(run) => changeView({ hasResult: run !== null })}
        />
      )}
      {canvasId && library && page === 'result' && (
        <ResultActionsContext value={{ onHoldings: () => setRecording(true) }}>
          <AiCanvasResultPage
            key={canvasId}
            canvasId={canvasId}
            runId={runId}
            library={library}
            onBack={backToList}
            onEdit={() => openEditor({ id: canvasId, name: canvasName }, { hasResult })}
            onRun={() => openEditor({ id: canvasId, name: canvasName }, { hasResult, run: true })}
            onOpenRun={(run) => openResult({ id: canvasId, name: canvasName }, run)}
          />
        </ResultActionsContext>
      )}
      {isRecording && <HoldingsPanel onClose={() => setRecording(false)} />}
    </div>
  )
}

/**
 * The least that opening needs. A whole `ReviewCanvas` from the grid fits, and so do the id and
 * name kept in the view.
 */
interface OpenCanvas {
  id: string
  name: string
}

interface EditorOptions {
  focusUid?: string | null
  /** Runs the canvas at once. */
  run?: boolean
  /**
   * When left out, the known value is kept if the same canvas is opened again, and is false for a
   * different one.
   */
  hasResult?: boolean
}

/** Where the user is among the canvases. The tab brings them back there. */
function useCanvasView(userId: string) {
  // This must be the shared `LIST_VIEW` object itself and not a copy: the restoring below compares
  // by identity to tell whether the user has moved yet.
  const [view, setView] = useState(LIST_VIEW)
  const [refreshKey, setRefreshKey] = useState(0)
  // Counts 1, 2, 3 across all canvases, so two requests to run the same canvas still differ in
  // their token.
  const lastToken = useRef(0)
  const refresh = () => setRefreshKey((count) => count + 1)

  // A canvas handed over from elsewhere goes first: with an intent pending, the stored view is not
  // restored.
  useEffect(() => {
    const stored = hasPendingIntent() ? null : readCanvasView(userId)
    if (!stored) return undefined
    const reading = new AbortController()
    // The name and the last run are not stored, so the canvas is read before it is shown. If that
    // fails, the stored view is forgotten and the list stays.
    reviewCanvasApi.get(stored.canvasId, reading.signal).then(
      ({ name, lastRun }) => {
        // A stored run id is enough. With none stored, the last run decides: null or 'running'
        // gives false, any other status gives true.
        const hasResult = stored.runId !== null || (lastRun !== null && lastRun.status !== 'running')
        // The user may have gone elsewhere meanwhile.
        setView((known) => (known === LIST_VIEW ? { ...LIST_VIEW, ...stored, canvasName: name, hasResult } : known))
      },
      () => !reading.signal.aborted && clearCanvasView(userId),
    )
    // Aborting also rejects the reading. The check of the signal above keeps that from wiping the
    // stored view when the user merely leaves this screen.
    return () => reading.abort()
  }, [userId])
  const { page, canvasId, runId } = view
  // The list is not written. On the first mount the view is still the list, and writing it would
  // overwrite the stored view before the service has answered. Name and focus are left out too, so
  // renaming a canvas writes nothing.
  useEffect(() => {
    if (page !== 'list' && canvasId) writeCanvasView(userId, { page, canvasId, runId })
  }, [userId, page, canvasId, runId])

  return {
    view,
    refreshKey,
    refresh,
    // Merges into the latest view, so several changes in a row do not undo each other. A key given
    // as undefined, such as `runToken`, still replaces the old value.
    changeView: (change: Partial<CanvasView>) => setView((known) => ({ ...known, ...change })),
    backToList: () => {
      refresh()
      // The effect above ignores the list, so the entry must be removed here. Otherwise the next
      // mount would open the canvas that the user has just left.
      clearCanvasView(userId)
      // A view of its own, so that a restored one no longer takes its place.
      setView({ ...LIST_VIEW })
    },
    // Builds the view from scratch, so an older `runToken` does not come along unless a run is
    // asked for. For example, with canvas A open and having a result, opening A without
    // `hasResult` keeps true, while opening B gives false.
    openEditor: ({ id, name }: OpenCanvas, { focusUid = null, run = false, hasResult }: EditorOptions = {}) =>
      setView((known): CanvasView => ({
        page: 'edit',
        canvasId: id,
        canvasName: name,
        runId: null,
        hasResult: hasResult ?? (known.canvasId === id && known.hasResult),
        focusUid,
        ...(run && { runToken: ++lastToken.current }),
      })),
    // Starts from `LIST_VIEW`, which drops the focus and run token of an earlier visit to the
    // editor.
    openResult: ({ id, name }: OpenCanvas, run: string) =>
      setView({ ...LIST_VIEW, page: 'result', canvasId: id, canvasName: name, runId: run, hasResult: true }),
  }
}

interface NewCanvasOptions {
  refresh: () => void
  openEditor: (canvas: ReviewCanvas, options: EditorOptions) => void
  backToList: () => void
  markUnavailable: () => void
}

/** The three ways to a new canvas: an empty one, an official one that was deleted, and a draft of the agent. */
function useNewCanvases({ refresh, openEditor, backToList, markUnavailable }: NewCanvasOptions) {
  // The ref changes at once, the state just with the next render. A second click before that
  // render is stopped by the ref alone; the state serves the loading look of the buttons.
  const isBusy = useRef(false)
  const [isCreating, setCreating] = useState(false)

  async function createBlank(): Promise<void> {
    if (isBusy.current) return
    isBusy.current = true
    setCreating(true)
    try {
      // The purpose is the same for each blank canvas, so a try after a lost answer repeats the
      // earlier request and does not make a second canvas.
      const canvas = await createCanvas('blank', { source: 'blank', presetId: null, draft: null })
      refresh()
      // The editor begins with the first prompt block, or with no particular block if the new
      // canvas has none.
      const focusUid = canvas.blocks.find(({ kind }) => kind === 'prompt')?.uid ?? null
      openEditor(canvas, { focusUid, hasResult: false })
    } catch (failure) {
      warnOfFailure(translate('aiCanvasHome.newCard.failed'), failure)
    } finally {
      isBusy.current = false
      setCreating(false)
    }
  }

  // The user stays on the list, where the refresh makes room for the recovered canvas. The preset
  // id is part of the purpose, so lost answers for two different presets are not mixed up.
  async function recover({ id: presetId, name }: CanvasPreset): Promise<void> {
    try {
      await createCanvas(`preset ${presetId}`, { source: 'preset', presetId, draft: null })
      refresh()
      notify.info(translate('aiCanvasHome.recover.done', { name }))
    } catch (failure) {
      warnOfFailure(translate('aiCanvasHome.recover.failed', { name }), failure)
    }
  }

  // Ends on the list and not in the editor. `backToList` refreshes by itself, and the fresh view
  // object it sets keeps a restored canvas from taking over.
  async function createFrom({ turnId, draft }: CanvasIntent): Promise<void> {
    try {
      await createCanvas(`turn ${turnId}`, { source: 'draft', presetId: null, draft })
      backToList()
    } catch (failure) {
      // An intent can arrive before the library has told that the feature is off, so this failure
      // has to report it as well.
      if (isReviewWorkflowDisabledError(failure)) markUnavailable()
      notify.warning(translate(saveAsWorkflowErrorKey(parseReviewApiError(failure).code)))
    }
  }
  usePendingCanvasIntent((intent) => void createFrom(intent))
  return { isCreating, createBlank, recover }
}

/**
 * The title names the action that failed, and the description gives the reason found from the
 * error code.
 */
function warnOfFailure(title: string, failure: unknown): void {
  notify.warning(title, { description: translate(aiCanvasErrorKey(parseReviewApiError(failure).code)) })
}
