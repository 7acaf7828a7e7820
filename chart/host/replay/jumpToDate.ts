import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { loadBackTo, seriesKeyOf, UNREACHED_TEXTS } from '#chart/host/bars/loadBackTo.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { focusWithoutRing } from '#chart/host/useChartStop.ts'
import { BAR_SIZES } from '#market-data/bars/options.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { barIndexOfDate, beginsAfter, startOfDate } from './replayDates.ts'
import { replaySituationOf } from './shownSession.ts'

/** The newest one wins, since the bars of an earlier one may take longer. */
let lastJump = 0

/**
 * Takes the replay to the first bar of a date, written "YYYY-MM-DD". Missing bars are loaded first, and as many before
 * them as a chart begins with, or the indicators would lack their past. When the date can't be reached, the replay stays.
 */
export async function jumpToDate(chart: HostedChart, date: string): Promise<void> {
  const jump = ++lastJump
  // The oldest bar that the chart has may stand in the middle of its day.
  if (barIndexOfDate(replayedSeriesOf(chart), date) === 0) {
    const [series, situation] = [seriesKeyOf(chart), replaySituationOf(chart.chartIndex)]
    const isWanted = () =>
      jump === lastJump && series === seriesKeyOf(chart) && situation === replaySituationOf(chart.chartIndex)
    const startMs = startOfDate(replayedSeriesOf(chart), date)
    const reach = await loadBackTo(chart, startMs, { isWanted, barsBefore: BAR_SIZES.firstPage })
    if (reach === 'overtaken') return
    // The series may begin on that very date.
    if (reach !== 'reached' && beginsAfter(replayedSeriesOf(chart), date))
      return void notify.info(t(UNREACHED_TEXTS[reach]))
  }
  const index = barIndexOfDate(replayedSeriesOf(chart), date)
  if (index === undefined) return
  // The field goes once a start is chosen. The control in its place would choose another at the next Space, which plays.
  const isInField = document.activeElement?.closest('.replay-date-jump')
  if (isInField && replaySituationOf(chart.chartIndex) === 'selecting') focusWithoutRing(chart.container.parentElement!)
  useAppStore.getState().setReplayIndex(index)
}

/** A running replay has bars of its own. */
function replayedSeriesOf({ session }: HostedChart): ChartSession {
  return useAppStore.getState().replaySnapshot ?? session
}
