import { useRef, type MouseEvent } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { focusActiveChart } from '#chart/host/useChartStop.ts'
import { reviewMessageText } from '#features/training/session/reviewMessageText.ts'
import { hasNextBar } from '#packages/core/training/position.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { directionOf, quickActionState, sideOf, type Direction, type QuickMove } from './quickMoves.ts'
import { TrainingDirectionSlider } from '#features/training/slider/TrainingDirectionSlider.tsx'

/** A double click is one order. */
const CLICK_GUARD_MS = 350

const SIZED_ACTIONS: Partial<Record<QuickMove['kind'], string>> = {
  open: 'actionOpen',
  add: 'actionAdd',
  reduce: 'actionReduce',
  reverse: 'actionReverse',
}

interface TrainingQuickPanelProps {
  run: TrainingRun
  isActing: boolean
  onTarget: (direction: Direction) => void
  onClose: () => void
}

/** One slider for the position that is wanted, and one button that finds out which order it takes. */
export function TrainingQuickPanel({ run, isActing, onTarget, onClose }: TrainingQuickPanelProps) {
  const { t } = useI18n()
  const current = directionOf(run)
  // What is chosen while an order runs is meant for the position that the order leads to.
  const [nextChoice, setNextChoice] = useStateOf<Direction | null>(run.id, null)
  // A choice belongs to the position for which it was made, and stays when only the round changes.
  const [direction, setDirection] = useStateOf(`${run.id}:${current}`, nextChoice ?? current)
  // The slider has it once the order has ended. Kept any longer, it would also outlive the next change of the position.
  if (!isActing && nextChoice !== null) setNextChoice(null)
  const choose = (chosen: Direction) => {
    setDirection(chosen)
    if (isActing) setNextChoice(chosen)
  }
  const lastPressMs = useRef(-Infinity)
  const press = (order: () => void) => (event: MouseEvent) => {
    const nowMs = performance.now()
    if (nowMs - lastPressMs.current < CLICK_GUARD_MS) return
    lastPressMs.current = nowMs
    order()
    // Space would press the button again. Who uses the pointer wants it to play.
    if (event.detail > 0) focusActiveChart()
  }

  const action = quickActionState(run, direction)
  const closing = quickActionState(run, 0)
  const isHolding = current !== 0
  const reason = reviewMessageText(action.reason, t)
  const closeReason = reviewMessageText(closing.reason, t)
  const target = targetText(direction, t)
  const canMove = !isActing && !action.isDisabled
  const canClose = !isActing && !closing.isDisabled
  return (
    <div className="training-quick">
      <div className="training-row">
        <span>{t('trainingQuickUi.targetLabel')}</span>
        <strong>{target}</strong>
      </div>
      <TrainingDirectionSlider
        value={direction}
        onChange={choose}
        current={current}
        ariaLabel={t('trainingQuickUi.sliderAria')}
        ariaValueText={target}
        tickLabel={(tick) => tickText(tick, t)}
      />
      <div className="training-quick__buttons">
        <Tooltip content={reason || (action.move.kind !== 'current' && t('trainingQuickUi.priceHint'))}>
          <Button
            variant={hasNextBar(run) ? 'primary' : 'secondary'}
            aria-disabled={!canMove}
            onClick={canMove ? press(() => onTarget(direction)) : undefined}
          >
            {reason || captionOf(action.move, direction, isHolding, t)}
          </Button>
        </Tooltip>
        <Tooltip content={closeReason || t('trainingQuickUi.closeHint')}>
          <Button
            className={isHolding ? undefined : 'is-idle'}
            aria-hidden={!isHolding}
            tabIndex={isHolding ? undefined : -1}
            aria-disabled={!canClose}
            onClick={canClose ? press(onClose) : undefined}
          >
            {t('trainingQuickUi.closeAll')}
          </Button>
        </Tooltip>
      </div>
    </div>
  )
}

function targetText(direction: Direction, t: Translate): string {
  const side = sideOf(direction)
  return side ? `${t(`miscUi.training.side.${side}`)} ${Math.abs(direction)}%` : t('trainingQuickUi.targetFlat')
}

function tickText(tick: Direction, t: Translate): string {
  if (Math.abs(tick) < 100) return String(Math.abs(tick))
  return t(tick > 0 ? 'trainingQuickUi.tickLong' : 'trainingQuickUi.tickShort', { size: '100' })
}

function captionOf({ kind }: QuickMove, direction: Direction, isHolding: boolean, t: Translate): string {
  const action = SIZED_ACTIONS[kind]
  if (action) {
    const side = direction > 0 ? 'Long' : 'Short'
    return t(`trainingQuickUi.${action}${side}`, { size: Math.abs(direction) })
  }
  if (kind === 'close') return t('trainingQuickUi.closeAll')
  return t(isHolding ? 'trainingQuickUi.idleHolding' : 'trainingQuickUi.idleFlat')
}
