import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import type { Point } from '#chart/engine/input/pointer/Pointer.ts'

/** A legend box on the canvas, with a gear and a toggle, that can be dragged by the rest of it. */
export interface MovableLegend {
  /** "toggle" has been carried out, and "drag" has begun. */
  handleLegendMouseDown(x: number, y: number): 'settings' | 'toggle' | 'drag' | false
  handleLegendMouseMove(x: number, y: number): boolean
  handleLegendMouseUp(): void
}

/** A press on the Dow theory legend: the drag that it begins, true for one of its buttons, false when it missed. */
export function pressLegend(context: ChartContext, { x, y }: Point): Gesture | boolean {
  const legend = context.analyses?.getDowTheoryLegend?.()
  const result = legend?.handleLegendMouseDown(x, y)
  if (!legend || !result) return false
  if (result === 'drag') return new LegendDrag(context, legend)
  if (result === 'settings') context.host.onOpenAnalysisSettings?.('DOW_THEORY')
  else context.redraw()
  return true
}

/** However it ends, the legend stays where it was brought. */
class LegendDrag extends Gesture {
  readonly cursor = 'move'

  constructor(
    context: ChartContext,
    private readonly legend: MovableLegend,
  ) {
    super(context)
    this.own(() => {
      legend.handleLegendMouseUp()
      context.redraw()
    })
  }

  move({ x, y }: Point): void {
    if (this.legend.handleLegendMouseMove(x, y)) this.context.redraw()
  }
}
