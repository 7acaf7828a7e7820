import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { getSortedSubIndicators } from '#chart/engine/frames/layout/getSortedSubIndicators.ts'
import type { SubPanel } from '#chart/engine/frames/layout/SubPanel.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

type Values = IndicatorResult['values']
type Params = Readonly<Record<string, unknown>>

/** What the marks need of `chart/indicators/`, which the engine may not import. */
export interface IndicatorTools {
  /** Returns the panel's upright scale, or null for an indicator whose scale is not known. */
  getSubIndicatorYMapper(
    type: string,
    values: Values,
    range: { startIndex: number; endIndex: number },
    top: number,
    height: number,
  ): ((value: number) => number) | null
  indicatorParamsMatch(type: string, requested?: Params, instance?: Params): boolean
}

/** An indicator's panel as it is on the screen. */
export interface IndicatorPanel {
  plot: Rect
  values: Values
  toY: (value: number) => number
}

/** Returns an indicator's panel, or undefined when it is collapsed or empty, or its scale is not known. */
export function openIndicatorPanel(
  context: PassContext,
  tools: IndicatorTools,
  panel: SubPanel,
): IndicatorPanel | undefined {
  const { viewport, subPanels } = context
  const { type, plotTop, plotHeight } = panel
  const entry = getSortedSubIndicators(context)[subPanels.indexOf(panel)]
  if (panel.collapsed || plotHeight <= 0 || entry?.type !== type) return undefined
  const { values } = entry.result
  const { start, end } = viewport.getVisibleRange()
  const upright = tools.getSubIndicatorYMapper(type, values, { startIndex: start, endIndex: end }, plotTop, plotHeight)
  if (!upright) return undefined
  const toY = viewport.getInvertScale() ? (value: number) => 2 * plotTop + plotHeight - upright(value) : upright
  return { plot: { ...getPlotClipRect(viewport.getConfig()), y: plotTop, height: plotHeight }, values, toY }
}
