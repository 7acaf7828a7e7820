import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import type { ChartZone } from '#chart/engine/input/targets/axes.ts'

/** The time axis leads to the latest bar. Elsewhere the view is reset, unless the host has its own use for the body. */
export function doubleClickZone({ interaction, host }: ChartContext, zone: ChartZone): void {
  if (zone === 'timeAxis') interaction.scrollToLatest()
  else if (zone === 'priceAxis' || !host.onChartBodyDoubleClick?.()) interaction.resetView()
}
