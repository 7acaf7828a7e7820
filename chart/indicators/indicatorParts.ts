/*
 * Hands a chart the factories for its indicator manager and both indicator renderers, with the
 * renderers imported up front and no painter loader passed to the manager.
 */
import type { ChartParts } from '#chart/engine/ChartControllerOptions.ts'
import { ChartIndicatorManager } from './manager/ChartIndicatorManager.ts'
import { IndicatorRenderer } from './overlays/IndicatorRenderer.ts'
import { SubIndicatorRenderer } from './panels/SubIndicatorRenderer.ts'

/** Lets a chart show indicators: `new ChartController({ parts: indicatorParts(), … })`. */
export function indicatorParts() {
  // `satisfies` checks the shape yet keeps these three keys as present in the inferred type.
  return {
    indicatorManager: (context) => new ChartIndicatorManager(context),
    indicatorRenderer: (context) => new IndicatorRenderer(context),
    subIndicatorRenderer: (context) => new SubIndicatorRenderer(context),
  } satisfies ChartParts
}
