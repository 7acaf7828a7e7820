import type { HostedChart } from '#chart/host/HostedChart.ts'

/** A jump into old history gives up after this many pages, and lands on the oldest bar that it has. */
const MAX_PAGES = 20

/**
 * Loads earlier pages until the chart's bars reach back to `timeMs`, or no more come. `beforePage` runs before each page
 * is asked for. Resolves to false as soon as `isWanted` says so after a page; then the chart may show another series.
 */
export async function loadBackTo(
  chart: HostedChart,
  timeMs: number,
  { isWanted, beforePage }: { isWanted: () => boolean; beforePage?: () => void },
): Promise<boolean> {
  const firstTime = () => chart.controller.getViewport().getAllCandles().time[0] ?? Infinity
  for (let page = 0; page < MAX_PAGES; page++) {
    const before = firstTime()
    if (timeMs >= before || chart.session.noMoreHistory) break
    beforePage?.()
    await chart.history.nextPage()
    if (chart.isDisposed || !isWanted() || firstTime() === Infinity) return false
    if (firstTime() === before) break
  }
  return true
}
