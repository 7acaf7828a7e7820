/*
 * Runs the short animation of an arrow over one bar. Each step reads the arrow from the context,
 * updates its age, asks for the next frame and draws the overlay, until the time is up or the
 * arrow's bar is gone.
 */
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { FLASH_DURATION_MS } from '#chart/engine/highlights/arrows.ts'
import type { PatternArrowMarker } from '#chart/engine/highlights/highlights.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'

/**
 * Animates the context's `flashArrow` with one overlay frame after the other, and leaves a still arrow when it ends.
 */
export class ArrowFlash extends Owner {
  private readonly frame = this.own(new Slot())
  private readonly startMs: number

  constructor(
    private readonly context: ChartContext,
    marker: PatternArrowMarker,
  ) {
    super()
    this.startMs = context.clock.now()
    context.flashArrow = { ...marker, elapsedMs: 0 }
    // Runs on any end, early or not, so no half-finished arrow stays on the overlay.
    this.own(() => {
      context.flashArrow = null
      context.render('overlay')
    })
    this.requestStep()
  }

  private requestStep(): void {
    this.frame.set(this.context.clock.requestFrame(() => this.step()))
  }

  private step(): void {
    const { context } = this
    // Read anew at each step, not kept from the constructor, because its index moves when earlier
    // bars are added.
    const flash = context.flashArrow
    if (!flash || flash.index >= context.viewport.getAllCandles().length) return this.dispose()
    flash.elapsedMs = context.clock.now() - this.startMs
    if (flash.elapsedMs <= FLASH_DURATION_MS) {
      this.requestStep()
      return context.renderPipeline.renderSync('overlay')
    }
    // Only a flash that ran its full time gets here and leaves the still arrow.
    context.patternArrowMarker = { index: flash.index, direction: flash.direction, color: flash.color }
    this.dispose()
    context.redraw()
  }
}
