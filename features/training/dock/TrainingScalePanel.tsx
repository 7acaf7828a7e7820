/*
 * Draws the controls that resize or close an open position, a row for an order that rests at a
 * price, and the form that picks a new target size. The open form, its mode, the typed price and
 * the chosen target live in the store `scale.view`, which the panel and the form both read. Slider
 * and price field write straight into that store, while opening, mode changes, cancelling and
 * submitting go through methods of `scale`. The panel itself keeps refs alone, to bring keyboard
 * focus back when a form or an order row goes away.
 */
import { Clock } from 'lucide-react'
import { useEffect, useRef, type MouseEvent } from 'react'
import { useStore } from 'zustand'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { formatWholePercent } from '#features/training/archive/trainingFormat.ts'
import { TrainingPositionSlider } from '#features/training/slider/TrainingPositionSlider.tsx'
import { centsText, isExitLocked, referenceCents } from '#packages/core/training/position.ts'
import type { ScaleKind, ScaleOrder, TrainingPosition, TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { parseCents, scaleOrderBounds, scaleTargetOf } from './scaleTarget.ts'
import type { TrainingDock } from './TrainingDock.ts'

/**
 * Sizes are fractions of a whole position. The tolerance lets 0.9999995, a sum that rounding left
 * just short of 1, still count as full.
 */
const FULL = 1 - 1e-6
/**
 * Gives the order of the rows: a resting add stands above a resting reduce. The literal types let
 * an entry serve as a `ScaleKind`.
 */
const KINDS = ['add', 'reduce'] as const

interface TrainingScalePanelProps {
  dock: TrainingDock
  run: TrainingRun
  position: TrainingPosition
  /**
   * While true, a click on the close button does nothing, though the button is not marked as
   * disabled.
   */
  isActing: boolean
}

/** Makes an open position larger or smaller, now or at a price, and closes it. */
export function TrainingScalePanel({ dock, run, position, isActing }: TrainingScalePanelProps) {
  const { t } = useI18n()
  const { scale } = dock
  // Holds the kind whose form is open, or null when none is.
  const { scaleOpen } = useStore(scale.view)
  const text = (name: string) => t(`miscUi.training.dock.${name}`)
  // Either false or the translated reason, so one value serves as the flag and as the tooltip
  // text.
  const blocked = isExitLocked(run) && t('trainingQuickUi.err.locked')
  const isFull = position.size >= FULL
  // Tied to an open form, so that Escape stays free for others while there is nothing to close.
  useEscapeClose(() => scale.closeScalePanel(), scaleOpen !== null, undefined, { capture: true })

  // The buttons that open the forms, by kind. React sets an entry to null when its button
  // unmounts, which is why `returnTo` calls `focus` optionally.
  const openers = useRef<Partial<Record<ScaleKind, HTMLButtonElement | null>>>({})
  // A ref and not state: a change needs no new render, and the cleanup below reads the latest
  // input device, not the one in use when the form opened.
  const isByKeyboard = useRef(false)
  const returnTo = (kind: ScaleKind) => openers.current[kind]?.focus()
  // The cleanup runs after `scaleOpen` has changed, and still sees the kind that was open before.
  // Closing the add form by Escape thus leads back to the add button. When the user moves from add
  // to reduce by keyboard, focus already sits on the reduce button and not on the body, so it
  // stays there.
  useEffect(() => {
    if (!scaleOpen) return undefined
    return () => {
      // The form has gone with its focus. Who uses the pointer wants Space to play.
      if (isByKeyboard.current && document.activeElement === document.body) returnTo(scaleOpen)
    }
  }, [scaleOpen])

  // Uses `aria-disabled` because a button that is really disabled takes no focus, and its tooltip
  // could not tell keyboard users why it is off. The click handler therefore has to be left out by
  // hand.
  const kindButton = (kind: ScaleKind, isOff: boolean, hint: string) => (
    <Tooltip content={hint}>
      <Button
        ref={(button) => void (openers.current[kind] = button)}
        aria-expanded={scaleOpen === kind}
        aria-disabled={isOff}
        onClick={isOff ? undefined : () => scale.stableToggleScale(kind)}
      >
        {text(kind)}
      </Button>
    </Tooltip>
  )
  // The capture handlers run before those of the buttons inside, so the input device is already
  // noted when a key press or a pointer opens or closes a form.
  return (
    <div
      className="training-scale"
      onKeyDownCapture={() => (isByKeyboard.current = true)}
      onPointerDownCapture={() => (isByKeyboard.current = false)}
    >
      <div className="training-dock__actions">
        {kindButton('reduce', blocked !== false, blocked || text('reduceHint'))}
        {kindButton('add', isFull, text(isFull ? 'addFullHint' : 'addHint'))}
        <Tooltip content={blocked || text(position.side === 'long' ? 'sellNowHint' : 'coverNowHint')}>
          <Button
            aria-disabled={blocked !== false}
            onClick={blocked || isActing ? undefined : () => void dock.quickClose()}
          >
            {text('closePosition')}
          </Button>
        </Tooltip>
      </div>
      {KINDS.map((kind) => {
        const order = position.scaleOrders?.[kind]
        if (!order) return null
        // Cancelling takes the row away together with the focused button. The effect above does
        // not help here, as `scaleOpen` need not change.
        const cancel = (event: MouseEvent) => {
          scale.stableCancelScaleOrder(kind)
          // A click made by keyboard has a `detail` of 0, one by mouse counts from 1. So a mouse
          // user's focus is not moved.
          if (event.detail === 0) returnTo(kind)
        }
        return <RestingOrder key={kind} run={run} kind={kind} order={order} onCancel={cancel} />
      })}
      {scaleOpen && <ScaleForm dock={dock} run={run} position={position} kind={scaleOpen} />}
    </div>
  )
}

interface RestingOrderProps {
  run: TrainingRun
  kind: ScaleKind
  order: ScaleOrder
  onCancel: (event: MouseEvent) => void
}

/**
 * For a reduce order `run.position` must be set, since the size shown is worked out from it.
 */
function RestingOrder({ run, kind, order, onCancel }: RestingOrderProps) {
  const { t } = useI18n()
  const price = centsText(order.priceCents, run.source.priceScale)
  // The fraction of an add is shown as it is, while that of a reduce is a share of what is held:
  // 0.5 of a position of 0.6 shows as 0.3 of the whole.
  const size = formatWholePercent(kind === 'add' ? order.fraction : order.fraction * run.position!.size)
  // A reduce order for the whole position is named as a close, to match the button that does the
  // same at once.
  const name = kind === 'reduce' && order.fraction >= 1 ? 'closePosition' : kind
  return (
    <div className="training-scale__order">
      <Icon icon={Clock} />
      <span>
        {t('miscUi.training.dock.scaleOrderSummary', { kind: t(`miscUi.training.dock.${name}`), price, size })}
      </span>
      <Button size="sm" variant="ghost" onClick={onCancel}>
        {t('miscUi.training.dock.scaleOrderCancel')}
      </Button>
    </div>
  )
}

interface ScaleFormProps {
  dock: TrainingDock
  run: TrainingRun
  position: TrainingPosition
  kind: ScaleKind
}

/**
 * Keeps no state of its own. Moving the slider stores a new target, and the next render derives
 * the labels and the state of the submit button from it.
 */
function ScaleForm({ dock, run, position, kind }: ScaleFormProps) {
  const { t } = useI18n()
  const { scale, playback } = dock
  const { scaleMode, scaleOrderPrice, scaleTarget } = useStore(scale.view)
  const text = (name: string, values?: Record<string, string>) => t(`miscUi.training.dock.${name}`, values)
  // `changed` decides whether the form can be submitted, and whether the bubble shows both sizes
  // or just the target.
  const { target, range, currentPercent, changed } = scaleTargetOf(kind, position, scaleTarget)
  // Worked out in both modes but shown for an order alone. If an order of this kind already rests,
  // the note about replacing it takes the place of the hint, while a problem still shows as an
  // error.
  const hint = orderHint(run, position, scaleOrderPrice, t)
  return (
    <form
      className="training-scale__form"
      aria-label={text(kind)}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        void scale.stableSubmitScale()
      }}
    >
      <div className="training-row">
        <span>{text('scaleTargetLabel')}</span>
        <Segmented
          aria-label={text('scaleModeAria')}
          value={scaleMode}
          options={[
            { value: 'now', label: text('scaleModeNow'), title: text('scaleModeNowHint') },
            { value: 'order', label: text('scaleModeOrder'), title: text('scaleModeOrderHint') },
          ]}
          onChange={(mode) => scale.stableChooseScaleMode(mode)}
        />
      </div>
      {scaleMode === 'order' && (
        <Input
          fullWidth
          inputMode="decimal"
          autoComplete="off"
          label={text('scaleOrderPriceLabel')}
          placeholder={centsText(referenceCents(run), run.source.priceScale)}
          value={scaleOrderPrice}
          error={hint.isProblem && hint.text}
          hint={position.scaleOrders?.[kind] ? text('scaleOrderReplaceNote', { kind: text(kind) }) : hint.text}
          onChange={({ target: field }) => scale.view.setState({ scaleOrderPrice: field.value })}
        />
      )}
      <TrainingPositionSlider
        value={target}
        range={range}
        current={currentPercent}
        ariaLabel={text('scaleTargetAria')}
        ariaValueText={text('scaleTargetText', { to: `${target}%`, from: `${currentPercent}%` })}
        bubbleText={changed ? `${currentPercent}% → ${target}%` : `${target}%`}
        onChange={(chosen) => scale.view.setState({ scaleTarget: chosen })}
        onDragStart={() => playback.hold('slider')}
        onDragEnd={() => playback.release('slider')}
      />
      <div className="training-row">
        <span>{text('scaleCurrent', { size: `${currentPercent}%` })}</span>
        <Button type="submit" variant="primary" disabled={!changed}>
          {text('scaleApply')}
        </Button>
      </div>
    </form>
  )
}

/** What a typed price would wait for, or why no order can rest there. */
function orderHint(run: TrainingRun, position: TrainingPosition, typed: string, t: Translate) {
  // The price is compared in whole units of the run's price scale, not as typed text.
  const cents = parseCents(typed, run.source.priceScale)
  const { min, max } = scaleOrderBounds(position)
  const close = referenceCents(run)
  // Comes before the range check, so that a field not yet filled in shows neither hint nor error.
  if (typed.trim() === '') return { text: '', isProblem: false }
  // Both bounds are themselves allowed. With bounds of 900 and 1100 and a reference of 1000, 950
  // gives the hint for below, 1000 the one for at the close, and 1150 a problem.
  if (cents === null || cents < min || cents > max) {
    return { text: t('miscUi.training.err.scaleOrderPrice'), isProblem: true }
  }
  const name = cents === close ? 'scaleOrderAtClose' : cents < close ? 'scaleOrderBelow' : 'scaleOrderAbove'
  return { text: t(`miscUi.training.dock.${name}`), isProblem: false }
}
