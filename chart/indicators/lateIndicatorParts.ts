import type { ChartParts } from '#chart/engine/ChartControllerOptions.ts'
import type { IndicatorTools } from '#chart/engine/marks/indicatorPanels.ts'
import { LazyAnalysesPainter } from './analyses/LazyAnalysesPainter.ts'
import { indicatorParamsMatch } from './catalogue/indicatorParamsMatch.ts'
import { ChartIndicatorManager, type LoadIndicatorPainters } from './manager/ChartIndicatorManager.ts'
import { getSubIndicatorYMapper } from './strokes/scales/getSubIndicatorYMapper.ts'

/** The tools that `marksParts` needs to place divergences and notes in the indicators' panels. */
export const INDICATOR_TOOLS: IndicatorTools = { getSubIndicatorYMapper, indicatorParamsMatch }

/**
 * Lets a chart show indicators: `new ChartController({ parts: lateIndicatorParts(loadPainters), … })`. Their painters load
 * when the chart gets its first one.
 */
export function lateIndicatorParts(loadPainters?: LoadIndicatorPainters) {
  return {
    indicatorManager: (context) => new ChartIndicatorManager(context, loadPainters),
    analysesRenderer: (context, redrawAfter) => new LazyAnalysesPainter(context, redrawAfter),
  } satisfies ChartParts
}
