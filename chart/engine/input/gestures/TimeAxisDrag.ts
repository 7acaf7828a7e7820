/*
 * Turns the sideways travel since the last move into zoom steps, and hands them to the viewport
 * together with the pointer's x.
 */
import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import type { Point } from '#chart/engine/input/pointer/Pointer.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { ViewDrag } from './ViewDrag.ts'

const ZOOM_STEPS_PER_PX = 0.05
const MAX_STEPS_PER_MOVE = 4

export class TimeAxisDrag extends ViewDrag {
  readonly cursor = 'ew-resize'
  override readonly carriesCrosshair = true
  private lastX: number

  constructor(context: ChartContext, start: Point) {
    super(context, 'isTimeAxisDragging')
    this.lastX = start.x
  }

  move({ x }: Point): void {
    // A move of 40 px gives 2 steps. One of 200 px would give 10 and is cut to 4; the rest is
    // dropped, because `lastX` moves on regardless.
    const steps = clamp((x - this.lastX) * ZOOM_STEPS_PER_PX, -MAX_STEPS_PER_MOVE, MAX_STEPS_PER_MOVE)
    this.lastX = x
    this.context.viewport.zoom(steps, x)
    this.context.interaction.showViewChange()
  }
}
