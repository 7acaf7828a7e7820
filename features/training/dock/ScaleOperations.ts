/*
 * Keeps the form with which an open position is enlarged or reduced, and turns it into training
 * commands. The panel sets the kind, the mode, the price and the target in one store; submitting
 * reads them together, checks them and hands a command to the dock. An open panel holds playback
 * under the name 'scale', and dragging the order's line holds it under 'line'. A position that
 * goes away closes the panel and so ends the first hold.
 */
import { createStore } from 'zustand'
import { clampToWall } from '#features/training/plan/planRules.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { centsText, referenceCents } from '#packages/core/training/position.ts'
import type { ScaleKind } from '#packages/core/training/TrainingRun.ts'
import { parseCents, scaleOrderBounds, scaleTargetOf } from './scaleTarget.ts'
import type { TrainingDock } from './TrainingDock.ts'

export type ScaleMode = 'now' | 'order'

export interface ScaleState {
  /**
   * Null means that the panel is closed. The constructor's subscription reads opening and closing
   * from this field.
   */
  scaleOpen: ScaleKind | null
  scaleMode: ScaleMode
  /** The text of the price field. */
  scaleOrderPrice: string
  /** The size after the change, in percent of the account. */
  scaleTarget: number | null
}

/**
 * Both the first state and the reset. Toggling spreads it too, so going from add to reduce drops
 * the price and the target that were meant for the other.
 */
const CLOSED: ScaleState = { scaleOpen: null, scaleMode: 'now', scaleOrderPrice: '', scaleTarget: null }

/** How an open position is made larger or smaller, at once or at a price. */
export class ScaleOperations extends Owner {
  readonly view = createStore<ScaleState>(() => CLOSED)

  constructor(private readonly dock: TrainingDock) {
    super()
    this.own(dock.view.subscribe(({ activeRun }) => activeRun?.position || this.closeScalePanel()))
    this.own(
      this.view.subscribe(({ scaleOpen }, before) => {
        // Compares with the state before, so typing a price or going from add to reduce neither
        // holds a second time nor releases early.
        if (scaleOpen && !before.scaleOpen) dock.playback.hold('scale')
        else if (!scaleOpen && before.scaleOpen) dock.playback.release('scale')
      }),
    )
  }

  closeScalePanel(): void {
    // The dock's subscription calls this on its changes while there is no position. The check
    // spares the store an update when the panel is closed already.
    if (this.view.getState().scaleOpen) this.view.setState(CLOSED)
  }

  stableToggleScale(kind: ScaleKind): void {
    this.view.setState({ ...CLOSED, scaleOpen: this.view.getState().scaleOpen === kind ? null : kind })
  }

  stableChooseScaleMode(scaleMode: ScaleMode): void {
    const { scaleOrderPrice } = this.view.getState()
    // A price that was typed before is kept when the mode changes back and forth. Just a blank
    // field is filled, with the run's reference price.
    const needsPrice = scaleMode === 'order' && scaleOrderPrice.trim() === ''
    // Needs a run, which a panel for an open position has.
    const run = this.dock.run!
    const price = needsPrice ? centsText(referenceCents(run), run.source.priceScale) : scaleOrderPrice
    this.view.setState({ scaleMode, scaleOrderPrice: price })
  }

  /** Reducing a position to nothing closes it. */
  async stableSubmitScale(): Promise<void> {
    const { scaleOpen, scaleMode, scaleTarget, scaleOrderPrice } = this.view.getState()
    const { run } = this.dock
    if (!run?.position || !scaleOpen) return
    const { fraction, changed } = scaleTargetOf(scaleOpen, run.position, scaleTarget)
    if (!changed) return
    if (scaleMode === 'now') {
      // Nothing closes the panel here, because the subscription in the constructor does so once
      // the position is gone.
      if (scaleOpen === 'reduce' && fraction >= 1) return this.dock.quickClose()
      // If the command is not taken the panel stays open, with what was entered.
      const hasScaled = await this.dock.act(() => this.dock.runTrainingCommand({ type: scaleOpen, fraction }))
      if (hasScaled) this.closeScalePanel()
      return
    }
    const priceCents = parseCents(scaleOrderPrice, run.source.priceScale)
    const { min, max } = scaleOrderBounds(run.position)
    // Both bounds are allowed: between 900 and 1100, 900 passes and 899 is refused. Text that
    // yields no price is refused with the same message.
    if (priceCents === null || priceCents < min || priceCents > max) {
      return this.dock.say('miscUi.training.err.scaleOrderPrice')
    }
    const order = { type: 'place_scale_order', scale: scaleOpen, priceCents, fraction } as const
    if (await this.dock.act(() => this.dock.runTrainingCommand(order))) this.closeScalePanel()
  }

  stableCancelScaleOrder(scale: ScaleKind): void {
    void this.dock.act(() => this.dock.runTrainingCommand({ type: 'cancel_scale_order', scale }))
  }

  /** The price of the order that is being prepared, chosen on the chart. */
  handleOrderDraft(cents: number, source: 'pick' | 'drag'): void {
    const { run } = this.dock
    if (!run?.position) return
    const allowed = clampToWall(cents, scaleOrderBounds(run.position))
    // A pick outside the bounds leaves the field alone and says why. A drag goes on with the price
    // that clampToWall allows, so the line stops instead of raising messages on the way.
    if (source === 'pick' && allowed !== cents) return this.dock.say('miscUi.training.err.scaleOrderPrice')
    this.view.setState({ scaleOrderPrice: centsText(allowed, run.source.priceScale) })
    // A good pick takes back the complaint about an earlier one.
    if (source === 'pick') this.dock.say(null)
  }

  handleOrderDragStart(): void {
    this.dock.playback.hold('line')
  }

  handleOrderDragEnd(): void {
    this.dock.playback.release('line')
  }
}
