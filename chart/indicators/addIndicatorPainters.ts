import type { FrameContext } from '#chart/engine/assembly/createChartRenderers.ts'
import { IndicatorRenderer } from './overlays/IndicatorRenderer.ts'
import { SubIndicatorRenderer } from './panels/SubIndicatorRenderer.ts'

/** Both threads load this file when a chart gets its first indicator. */
export function addIndicatorPainters(context: FrameContext): void {
  context.renderers.indicatorRenderer = new IndicatorRenderer(context)
  context.renderers.subIndicatorRenderer = new SubIndicatorRenderer(context)
}
