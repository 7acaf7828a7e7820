// The charts that are on the page, for the folders above that act on one of them by its place in the grid. What runs
// beside a chart, or shows over it, gets it from `useHostedChart` instead.
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

const charts = new Map<number, HostedChart>()

export function addMountedChart(chart: HostedChart): Release {
  charts.set(chart.chartIndex, chart)
  return () => {
    // A chart that was built anew has taken the place already.
    if (charts.get(chart.chartIndex) === chart) charts.delete(chart.chartIndex)
  }
}

export function mountedChart(chartIndex: number): HostedChart | undefined {
  return charts.get(chartIndex)
}

/** Undefined until the code of the drawings has loaded, which is soon after the first bars. */
export function drawingsOfChart(chartIndex: number): DrawingManager | undefined {
  return mountedChart(chartIndex)?.status.getState().drawings?.manager
}

/**
 * Returns the chart's drawings while it shows the instrument, and otherwise those of another chart that does. A chart whose
 * type shows no drawings does not count.
 */
export function drawingsOfInstrument(instrumentKey: string, chartIndex: number): DrawingManager | undefined {
  const managers = [chartIndex, ...charts.keys()].map(drawingsOfChart)
  return managers.find((manager) => manager?.getInstrumentKey() === instrumentKey && !manager.isDerivedAxisHidden())
}
