/*
 * Lets a pointer drag change the order of the sub-panels. The constructor marks the panel as
 * dragged, `move` works out its index from the current layout and writes a new order of types, and
 * the cleanup handed to `own` clears the mark. The panel is remembered by type, because its index
 * changes on the way.
 */
import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import type { SubPanel } from '#chart/engine/frames/layout/SubPanel.ts'
import { moveMouseCrosshair } from '#chart/engine/input/pointer/crosshair.ts'
import type { Point } from '#chart/engine/input/pointer/Pointer.ts'
import { Gesture } from './Gesture.ts'

/** A panel, held by its title, takes the place of another once its centre has passed the other's. */
export class PanelReorderDrag extends Gesture {
  readonly cursor = 'grabbing'
  private readonly type: string
  private startY: number

  constructor(context: ChartContext, panel: SubPanel, start: Point) {
    super(context)
    this.type = panel.type
    this.startY = start.y
    this.markDragged(context.subPanels.indexOf(panel))
    this.own(() => {
      context.subPanelDragging = null
      context.redraw()
    })
  }

  move({ y }: Point): void {
    const { context } = this
    const panels = context.subPanels
    const types = panels.map((panel) => panel.type)
    const from = types.indexOf(this.type)
    if (from < 0) return this.cancel()

    const movedCentre = centreOf(panels[from]!) + y - this.startY
    // With centres at 50, 150 and 250, the first panel pulled down by 101 px reaches 151, passes
    // one other and goes to index 1.
    const to = panels.filter((other, index) => index !== from && centreOf(other) < movedCentre).length
    moveMouseCrosshair(context, null)
    if (to === from) return
    context.subPanelOrder = types.toSpliced(from, 1).toSpliced(to, 0, this.type)
    // The panel now has a new place, so the pull is measured afresh from there. Otherwise the same
    // distance would count twice.
    this.startY = y
    this.markDragged(to)
    context.renderPipeline.updateLayout()
  }

  private markDragged(panelIndex: number): void {
    this.context.subPanelDragging = { panelIndex }
    this.context.redraw()
  }
}

function centreOf({ top, height }: SubPanel): number {
  return top + height / 2
}
