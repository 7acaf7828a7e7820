import { firstShownTime, isWithinJump, loadBackTo, seriesKeyOf, type Unreached } from '#chart/host/bars/loadBackTo.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import type { LinkedRange } from './ChartSyncManager.ts'

/**
 * A chart that follows another one is held at its oldest bar when the range that it should show lies before that. The
 * function that this returns then loads back to the range and goes there, or notes that the chart can't show it. It gives
 * up when a newer range comes, when the user moves the chart or opens another series on it, and when the charts are no
 * longer linked.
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
    const noteMiss = (reach: Unreached) => {
      const isMissed = endTime < (controller.getViewport().getAllCandles().time[0] ?? -Infinity)
      chart.status.setState({ missedLink: isMissed ? { reach } : null })
    }
    if (chart.status.getState().missedLink) chart.status.setState({ missedLink: null })
    if (hasRange() || controller.isReplayMode()) return
    if (controller.hasNoMoreHistory()) return noteMiss('beginsLater')
    if (!isWithinJump(chart, endTime)) return noteMiss('outOfReach')
    const [series, firstShown] = [seriesKeyOf(chart), firstShownTime(chart)]
    const isWanted = () =>
      latest === range && isLinked() && series === seriesKeyOf(chart) && firstShown === firstShownTime(chart)

    const reach = await loadBackTo(chart, endTime, { isWanted })
    // The bars that fill the plot up to the range's end may begin on the page before.
    if (reach === 'reached' && !hasRange()) await chart.history.nextPage()
    if (reach === 'overtaken' || chart.isDisposed || !isWanted()) return
    controller.setExternalRangeByTime(startTime, endTime, endDate)
    if (reach !== 'reached') noteMiss(reach)
  }
}
