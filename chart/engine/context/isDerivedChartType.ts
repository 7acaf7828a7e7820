import type { ChartType } from '#packages/core/chart/ChartSettings.ts'

const DERIVED_TYPES: ReadonlySet<ChartType> = new Set(['renko', 'range', 'line_break', 'kagi', 'point_figure'])

/** These draw elements of their own in place of bars, so nothing that is tied to a bar's slot can be shown with them. */
export function isDerivedChartType(chartType: ChartType): boolean {
  return DERIVED_TYPES.has(chartType)
}
