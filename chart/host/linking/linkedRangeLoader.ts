import { isWithinJump, loadBackTo, seriesKeyOf } from '#chart/host/bars/loadBackTo.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import type { LinkedRange } from './ChartSyncManager.ts'

/**
 * A chart that follows another one is held at its oldest bar when the range that it should show lies before that. The
 * function that this returns then loads back to the range and goes there. It gives up when a newer range comes, when the
 * user moves the chart or opens another series on it, and when the charts are no longer linked.
 */
export function linkedRangeLoader(chart: HostedChart, isLinked: () => boolean): (range: LinkedRange) => Promise<void> {
  const { controller } = chart
  let latest: LinkedRange | undefined

  return async (range) => {
    latest = range
    const { startTime, endTime, endDate } = range
    const hasRange = () => {
      const viewport = controller.getViewport()
      return viewport.timeToIndex(endTime) >= viewport.getVisibleCandleCount() - 1
    }
    const canLoad = !controller.isReplayMode() && !controller.hasNoMoreHistory() && isWithinJump(chart, endTime)
    if (hasRange() || !canLoad) return
    const [series, firstShown] = [seriesKeyOf(chart), firstShownTime(chart)]
    const isWanted = () =>
      latest === range && isLinked() && series === seriesKeyOf(chart) && firstShown === firstShownTime(chart)

    const reach = await loadBackTo(chart, endTime, { isWanted })
    // The bars that fill the plot up to the range's end may begin on the page before.
    if (reach === 'reached' && !hasRange()) await chart.history.nextPage()
    if (reach !== 'overtaken' && !chart.isDisposed && isWanted()) {
      controller.setExternalRangeByTime(startTime, endTime, endDate)
    }
  }
}

/** Earlier bars don't change it, but every move does. */
function firstShownTime({ controller }: HostedChart): number | undefined {
  const { candles, start } = controller.getViewport().getVisibleRange()
  return candles.time[start]
}
