/*
 * Reads the user's canvases and shows them as cards, with buttons below for the presets that no
 * canvas stands for. `useCanvasList` holds the list and its error; a new `refreshKey`, a retry, or
 * a card whose run has ended makes it read again. The grid then picks between an error,
 * placeholders and the cards. When it is not active it is merely hidden, so the list it has read
 * is kept.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { SkeletonCards } from '#app/kit/status/placeholders/Skeleton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { whenCanvasesSaved } from '#features/review/canvas/editor/saving/useCanvasAutosave.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { isReviewWorkflowDisabledError } from '#features/review/canvas/reviewMode.ts'
import type { ReviewCanvas, ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { isBuiltinWorkflowPreset } from '#state/review/model/model.ts'
import { parseReviewApiError } from '#state/review/model/reviewErrors.ts'
import { AiCanvasCard } from './AiCanvasCard.tsx'
import './AiCanvasGrid.css'

export type CanvasPreset = ReviewCanvasLibrary['presets'][number]

interface AiCanvasGridProps {
  /** The list is on the screen. Only then the cards follow their runs. */
  active: boolean
  /** The canvases whose deletion can still be taken back. */
  hidden: ReadonlySet<string>
  /** Another value reads the list again. */
  refreshKey: number
  presets?: readonly CanvasPreset[]
  creating: boolean
  onOpenResult: (canvas: ReviewCanvas, runId: string) => void
  onEdit: (canvas: ReviewCanvas) => void
  onRun: (canvas: ReviewCanvas) => void
  onNew: () => void
  onRecover: (preset: CanvasPreset) => void
  /**
   * `isLastOfPreset` tells that no other visible canvas comes from the same preset.
   */
  onRemove: (canvas: ReviewCanvas, isLastOfPreset: boolean) => void
  /** The service has no canvases. */
  onUnavailable: () => void
}

const NO_PRESETS: readonly CanvasPreset[] = []
/**
 * Made once, outside the component: a new ref on each render would make React detach and attach it
 * every time.
 */
const cardsAsOneStop = asOneStop('li', { orientation: 'horizontal' })

/** All canvases of the user, and the official ones that can be added back. */
export function AiCanvasGrid(props: AiCanvasGridProps) {
  const { active, hidden, refreshKey, presets = NO_PRESETS, creating, onNew, onRecover } = props
  const { t } = useI18n()
  const { canvases, errorCode, reload } = useCanvasList(refreshKey, props.onUnavailable)
  // Must be checked before the list, because a failure also sets `canvases` to null and would
  // otherwise look like waiting.
  if (errorCode !== null) {
    const isClosing = errorCode === 'REVIEW_WORKFLOW_ACCOUNT_CLOSING'
    return (
      <div hidden={!active}>
        <ErrorState
          message={t(isClosing ? 'aiCanvasShared.error.closing' : 'aiCanvasHome.app.loadFailed')}
          onRetry={reload}
        />
      </div>
    )
  }
  // Null before the first answer, and again during a retry after a failure. An empty list is not
  // null and goes on to the tile for a new canvas.
  if (!canvases) {
    return (
      <div className="canvas-grid__waiting" hidden={!active}>
        <SkeletonCards count={4} />
      </div>
    )
  }
  const visible = canvases.filter(({ id }) => !hidden.has(id))
  // Looks at `canvases` and not at `visible`: a preset whose canvas is only hidden isn't offered
  // yet, as its deletion can still be taken back.
  const missing = presets.filter((preset) => !canvases.some(({ presetId }) => presetId === preset.id))
  // Counts only visible canvases. If a preset has two and one is already hidden, the other is the
  // last. A canvas that comes from none of the `presets` never is.
  const isLastOfPreset = ({ id, presetId }: ReviewCanvas) =>
    presets.some((preset) => preset.id === presetId) &&
    !visible.some((other) => other.id !== id && other.presetId === presetId)
  return (
    <div className="canvas-grid" hidden={!active}>
      <ul ref={cardsAsOneStop}>
        {visible.map((canvas) => (
          <AiCanvasCard
            key={canvas.id}
            canvas={canvas}
            active={active}
            onOpenResult={(runId) => props.onOpenResult(canvas, runId)}
            onEdit={() => props.onEdit(canvas)}
            onRun={() => props.onRun(canvas)}
            onRemove={() => props.onRemove(canvas, isLastOfPreset(canvas))}
            onChanged={reload}
          />
        ))}
        {visible.length === 0 && (
          <li className="canvas-card canvas-card--new">
            <NewCanvasTile busy={creating} onNew={onNew} />
          </li>
        )}
      </ul>
      {missing.length > 0 && (
        <p className="canvas-grid__recover">
          <span className="canvas-muted">{t('aiCanvasHome.recover.lead')}</span>
          {missing.map((preset) => (
            <Button key={preset.id} variant="ghost" size="sm" onClick={() => onRecover(preset)}>
              {t('aiCanvasHome.recover.add', { name: preset.name })}
              {isBuiltinWorkflowPreset(preset.id) && <Badge>{t('aiCanvasShared.officialBadge')}</Badge>}
            </Button>
          ))}
        </p>
      )}
    </div>
  )
}

export function NewCanvasTile({ busy, onNew }: { busy: boolean; onNew: () => void }) {
  const { t } = useI18n()
  return (
    <Button loading={busy} onClick={onNew}>
      {t('aiCanvasHome.newCard.label')}
    </Button>
  )
}

/** The list stays while it is read again. An overtaken answer is dropped. */
function useCanvasList(refreshKey: number, onUnavailable: () => void) {
  const { locale } = useI18n()
  const [attempt, setAttempt] = useState(0)
  const [canvases, setCanvases] = useState<readonly ReviewCanvas[] | null>(null)
  const [errorCode, setErrorCode] = useState<string | null>(null)
  // Calls the newest callback without being a dependency of the effect, so a parent that passes a
  // new function on each render doesn't cause a new reading.
  const tellUnavailable = useEffectEvent(onUnavailable)
  useEffect(() => {
    // Waits for saves under way, so that an edit made just before the editor closed is in the
    // list. A save that fails resolves too and doesn't hold the list back. The returned function
    // is the effect's cleanup, which ends this reading when another begins.
    return readThroughOutage(
      (signal) => whenCanvasesSaved().then(() => reviewCanvasApi.list(signal)),
      ({ items }) => {
        setCanvases(items)
        setErrorCode(null)
      },
      (failure) => {
        // Leaves the list and the error as they are, and the parent decides what to show instead.
        if (isReviewWorkflowDisabledError(failure)) return tellUnavailable()
        setCanvases(null)
        setErrorCode(parseReviewApiError(failure).code)
      },
    )
  }, [refreshKey, attempt, locale])
  const reload = () => {
    // After a failure this brings back the placeholders, since the list is null by then. Otherwise
    // the cards stay in place until the new answer arrives.
    setErrorCode(null)
    setAttempt((count) => count + 1)
  }
  return { canvases, errorCode, reload }
}
