/*
 * Labels the bar where the first suitable drawing starts, flashes an arrow there, and takes the
 * label away after a delay. The timers are kept per chart, outside any component, and are cleared
 * on a fresh start.
 */
import { t } from '#app/i18n/i18n.ts'
import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import { mountedChart } from '#chart/host/linking/mountedCharts.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

const LABEL_MS = 4000

/** For each chart, what clears its label. */
const timers = new Map<number, Timer>()
onStartFresh(() => {
  for (const timer of timers.values()) timer.clear()
  timers.clear()
})

/** Shows for a moment where the agent has begun to draw. Levels cross the whole chart, and are seen without that. */
export function announceDrawings(chartIndex: number, drawings: readonly DrawingRecord[]): void {
  const controller = mountedChart(chartIndex)?.controller
  // A batch of levels alone gives no label. Otherwise the first other drawing sets the place,
  // while the count in the text still covers the whole batch.
  const first = drawings.find(({ type }) => type !== 'horizontalLine')
  if (!controller || !first) return
  // The lower bound keeps the index on the first bar when the point lies before it.
  const index = Math.max(0, lastAtOrBefore(controller.getViewport().getAllCandles().time, first.points[0]!.time))
  const subText = trimmedText(first['text'])
  controller.setPatternGuideLabel({
    index,
    text: t('chartAgent.chartOps.drawAnnounce', { count: drawings.length }),
    ...(subText && { subText }),
    color: controller.getContext().theme.colors.highlight,
  })
  controller.flashArrowAtIndex(index, 'neutral', { stayMs: LABEL_MS })
  // Each chart keeps one timer, so an earlier announcement has no timer of its own that could
  // remove a later label.
  const timer = timers.get(chartIndex) ?? new Timer()
  timers.set(chartIndex, timer)
  timer.start(LABEL_MS, () => controller.setPatternGuideLabel(null))
}
