import { isDerivedChartType } from '#chart/engine/context/isDerivedChartType.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { hoveredElementAt } from '#chart/engine/series/derived/derivedAxis.ts'
import { lastKnownIndex } from '#chart/engine/viewport/lastKnownIndex.ts'

/** The slot under the pointer or, on a derived chart, the bar that made the element there. */
export function getHoveredSourceIndex(context: PassContext): number | undefined {
  const { mousePosition, chartType } = context
  if (!mousePosition) return undefined
  return isDerivedChartType(chartType) ? hoveredElementAt(context, mousePosition.x)?.index : mousePosition.index
}

/** The bar that legends tell: the hovered one, else the latest, and never one that a replay hides. −1 without bars. */
export function getReadoutIndex(context: PassContext): number {
  const last = lastKnownIndex(context.viewport)
  return Math.min(last, Math.max(0, getHoveredSourceIndex(context) ?? last))
}
