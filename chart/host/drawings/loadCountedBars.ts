import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { isWithinJump, loadBackTo, seriesKeyOf } from '#chart/host/bars/loadBackTo.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'

/**
 * Regressions, volume profiles and anchored VWAPs count the bars of their range. After a reload the chart has only the
 * newest bars, so this loads the others once those are shown. The view stays where it is.
 */
export function loadCountedBars(chart: HostedChart, manager: DrawingManager): Release {
  const { controller } = chart
  let isReleased = false
  let isLoading = false
  /** What was tried last. A time that stayed out of reach is not asked for again at every tick. */
  let lastAttempt = ''

  const load = async () => {
    if (isLoading || isReleased || controller.isReplayMode() || controller.hasNoMoreHistory()) return
    const firstMs = manager.getFirstCountedTime()
    const loadedMs = controller.getViewport().getAllCandles().time[0] ?? -Infinity
    const series = seriesKeyOf(chart)
    const attempt = `${series} ${firstMs} ${loadedMs}`
    if (firstMs >= loadedMs || attempt === lastAttempt || !isWithinJump(chart, firstMs)) return
    lastAttempt = attempt
    isLoading = true
    const reach = await loadBackTo(chart, firstMs, { isWanted: () => !isReleased && series === seriesKeyOf(chart) })
    isLoading = false
    if (reach === 'overtaken') await load()
  }

  const loadSoon = () => void load()
  loadSoon()
  return releaseAll(
    chart.barsChanged.add(loadSoon),
    manager.onDrawingContentChange(loadSoon),
    () => (isReleased = true),
  )
}
