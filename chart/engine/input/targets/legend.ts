import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { changeSettings } from '#chart/engine/assembly/settings.ts'
import { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import type { MovableLegend } from '#chart/engine/parts.ts'
import type { Point } from '#packages/core/math/Point.ts'

/**
 * Returns a press on the Dow theory legend: the drag that it begins, true for one of its buttons, false when it
 * missed.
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

/** However it ends, the legend stays where it was brought. */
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
