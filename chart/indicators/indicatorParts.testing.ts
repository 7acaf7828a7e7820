import type { ChartParts } from '#chart/engine/ChartControllerOptions.ts'
import { lateIndicatorParts } from './lateIndicatorParts.ts'
import { IndicatorRenderer } from './overlays/IndicatorRenderer.ts'
import { SubIndicatorRenderer } from './panels/SubIndicatorRenderer.ts'

/** Lets a chart show indicators from its first frame: `new ChartController({ parts: indicatorParts(), … })`. */
export function indicatorParts() {
  return {
    ...lateIndicatorParts(),
    indicatorRenderer: (context) => new IndicatorRenderer(context),
    subIndicatorRenderer: (context) => new SubIndicatorRenderer(context),
  } satisfies ChartParts
}
