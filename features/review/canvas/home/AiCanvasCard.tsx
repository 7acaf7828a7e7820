/*
 * Shows one canvas as a card with the state of its newest run, and offers to run, edit or remove
 * it. What the card says and which buttons it has depend on `running` from `useCardRun`, while the
 * result to open comes from `canvas.lastRun`. The card changes nothing itself: every action goes
 * to the parent through a callback.
 */
import { Pencil, Trash2 } from 'lucide-react'
import type { MouseEvent } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { cardWhenLabel } from '#features/review/canvas/runTimes.ts'
import { useCardRun, type CardRun } from '#features/review/canvas/runs/useCardRun.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { isBuiltinWorkflowPreset } from '#state/review/model/model.ts'

/**
 * Clicks inside one of these belong to the control itself, not to the card around it.
 */
const CONTROLS = 'button, a, input'

interface AiCanvasCardProps {
  canvas: ReviewCanvas
  /** The list is on the screen. */
  active: boolean
  onOpenResult: (runId: string) => void
  onEdit: () => void
  onRun: () => void
  onRemove: () => void
  /** The canvas's run has ended. */
  onChanged: () => void
}

/** A canvas with what its newest run said. A click anywhere on it opens that result. */
export function AiCanvasCard(props: AiCanvasCardProps) {
  const { canvas, active, onOpenResult, onEdit, onRun, onRemove, onChanged } = props
  const { t } = useI18n()
  const cardRun = useCardRun(canvas, active, onChanged)
  const { running } = cardRun
  // Null when the canvas has never run, and also when its last known run is still under way, since
  // neither has a result to open.
  const finished = canvas.lastRun && canvas.lastRun.status !== 'running' ? canvas.lastRun : null
  // Without a finished result, or while a new run is under way, the click leads to the editor
  // instead. An older result is thus not opened during a run.
  const open = () => (finished && !running ? onOpenResult(finished.id) : onEdit())
  const status = statusOf(t, canvas, cardRun)
  const name = canvas.name || t('aiCanvasResult.page.untitled')
  // A canvas can't be removed while it runs, and the label then has its own text for that state.
  const removeLabel = t(running ? 'aiCanvasHome.card.removeRunning' : 'aiCanvasHome.card.remove')
  return (
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions -- The name inside is the button for the keyboard.
    <li
      className="canvas-card"
      data-state={status.state}
      onClick={({ target }: MouseEvent) => {
        // A click on the name or a button also bubbles up to here. Without this check the name
        // would call `open` twice, and the remove button would open the canvas as well.
        if (!(target as Element).closest(CONTROLS)) open()
      }}
    >
      <h3>
        <button type="button" className="canvas-card__name" onClick={open}>
          {name}
        </button>
        {isBuiltinWorkflowPreset(canvas.presetId) && <Badge>{t('aiCanvasShared.officialBadge')}</Badge>}
      </h3>
      <p className="canvas-card__status">{status.text}</p>
      <footer>
        <span className="canvas-muted">{running ? '' : cardWhenLabel(t, finished)}</span>
        <span className="canvas-card__more">
          <Tooltip content={t('aiCanvasHome.card.edit')}>
            <IconButton icon={<Icon icon={Pencil} />} aria-label={t('aiCanvasHome.card.edit')} onClick={onEdit} />
          </Tooltip>
          <Tooltip content={removeLabel}>
            <IconButton
              icon={<Icon icon={Trash2} />}
              aria-label={removeLabel}
              disabled={running}
              {...(!running && { onClick: onRemove })}
            />
          </Tooltip>
        </span>
        {running ? (
          <Button onClick={onEdit}>{t('aiCanvasHome.card.progress')}</Button>
        ) : (
          <Button variant="primary" className="canvas-card__run" onClick={onRun}>
            {t('aiCanvasShared.run.label')}
          </Button>
        )}
      </footer>
    </li>
  )
}

interface CardStatus {
  text: string
  state: 'running' | 'failed' | 'normal' | 'none'
}

/**
 * The live state goes first, because `lastRun` may still describe the run before. After that the
 * status of `lastRun` decides.
 */
function statusOf(t: Translate, { lastRun }: ReviewCanvas, { running, step, total }: CardRun): CardStatus {
  const text = (key: string, values?: Record<string, string | number>) => t(`aiCanvasHome.card.${key}`, values)
  // Step 2 of 5 gives the text with both numbers. While `total` is 0 there is nothing to count
  // against, so the plain text is used.
  if (running) return { state: 'running', text: total ? text('running', { n: step, total }) : text('runningPlain') }
  const headline = lastRun?.headline ?? ''
  switch (lastRun?.status) {
    case 'failed':
      return { state: 'failed', text: headline ? text('failedWith', { headline }) : text('failed') }
    // `lastRun` is null for a canvas that has never run, which makes the status undefined here.
    case undefined:
      return { state: 'none', text: text('never') }
    // Takes every other status. The text is the headline alone, and is empty when the run has
    // none.
    default:
      return { state: 'normal', text: headline }
  }
}
