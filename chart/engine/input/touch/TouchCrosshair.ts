import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { setMousePosition } from '#chart/engine/input/pointer/crosshair.ts'
import { rebuildPointAt } from '#chart/engine/input/snap/ChartPoint.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { TOUCH_OPTIONS } from './options.ts'

/**
 * Manages the crosshair that a long press shows. It stays after the touch ends, because the finger hides what it points
 * at.
 */
export class TouchCrosshair extends Owner {
  private readonly fadeTimer = this.own(new Slot())
  private isShown = false

  constructor(private readonly context: ChartContext) {
    super()
  }

  /** Whether the crosshair stays until the next tap. */
  get isPinned(): boolean {
    return this.isShown && this.context.mobile && !!this.context.mousePosition
  }

  moveTo({ x, y }: Point): void {
    this.fadeTimer.clear()
    this.isShown = true
    setMousePosition(this.context, rebuildPointAt(this.context.viewport, x, y))
  }

  letGo(): void {
    const { mobile, clock } = this.context
    if (!mobile) this.fadeTimer.set(clock.setTimer(() => this.dismiss(), TOUCH_OPTIONS.crosshairFadeMs))
  }

  dismiss(): void {
    if (!this.isShown) return
    this.fadeTimer.clear()
    this.isShown = false
    setMousePosition(this.context, null)
  }
}
