import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { changeSettings } from '#chart/engine/assembly/settings.ts'
import { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import type { MovableLegend } from '#chart/engine/parts.ts'
import type { Point } from '#packages/core/math/Point.ts'

/**
 * Handles a press on the Dow theory legend. Returns the drag that it begins, true for one of its buttons, or false for
 * a miss.
 */
export function pressLegend(context: ChartContext, { x, y }: Point): Gesture | boolean {
  const legend = context.renderers.analysesRenderer?.getDowTheoryLegend()
  const result = legend?.handleLegendMouseDown(x, y)
  if (!legend || !result) return false
  if (result === 'drag') return new LegendDrag(context, legend)
  if (result === 'settings') context.host.onOpenAnalysisSettings?.('DOW_THEORY')
  else changeSettings(context, { isDowLegendCollapsed: !legend.isCollapsed })
  return true
}

/** The drag that moves the legend. The legend stays where it was dragged, even after a cancel. */
class LegendDrag extends Gesture {
  readonly cursor = 'move'

  constructor(
    context: ChartContext,
    private readonly legend: MovableLegend,
  ) {
    super(context)
    this.own(() => {
      const position = legend.handleLegendMouseUp()
      if (!position) return
      changeSettings(context, { dowLegendPosition: position })
      context.host.onDowLegendMoved?.(position)
    })
  }

  move({ x, y }: Point): void {
    if (this.legend.handleLegendMouseMove(x, y)) this.context.redraw()
  }
}
