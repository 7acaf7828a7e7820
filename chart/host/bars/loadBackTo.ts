import type { HostedChart } from '#chart/host/HostedChart.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'

/** A jump into old history gives up after this many pages, and lands on the oldest bar that it has. */
const MAX_PAGES = 20
/** On a share's first day there may be a single bar, but the day's own bar begins before it. */
const LEAST_COVERED_MS = DAY_MS

/** How far a chart's bars reach back after `loadBackTo`. */
export type Reach =
  /** To the time that was asked for. */
  | 'reached'
  /** Not to that time, because the series begins later. */
  | 'beginsLater'
  /** Not to that time, because a page failed or `MAX_PAGES` were not enough. */
  | 'outOfReach'
  /** Nobody wants them any more: the chart is gone, or shows another series. */
  | 'overtaken'

export type Unreached = Exclude<Reach, 'reached' | 'overtaken'>

/** What the chart says when it can't show the time that was asked for. */
export const UNREACHED_TEXTS: Record<Unreached, string> = {
  beginsLater: 'chartUi.chartShell.noBarsFromThen',
  outOfReach: 'chartUi.chartShell.barsFromThenNotLoaded',
}

interface LoadBackOptions {
  isWanted: () => boolean
  /** Runs before each page is asked for. */
  beforePage?: () => void
  /** How many bars must lie before `timeMs`, unless the series has fewer. */
  barsBefore?: number
}

/**
 * Loads earlier pages until the chart's bars reach back to `timeMs`, or no more come. While the chart still reads its
 * series, this waits for the end of that.
 */
export async function loadBackTo(
  chart: HostedChart,
  timeMs: number,
  { isWanted, beforePage, barsBefore = 0 }: LoadBackOptions,
): Promise<Reach> {
  const timeOfBar = (index: number) => chart.controller.getViewport().getAllCandles().time[index] ?? Infinity
  const firstTime = () => timeOfBar(0)
  for (let page = 0; page < MAX_PAGES; page++) {
    if (chart.session.loading) {
      await seriesIsRead(chart)
      if (chart.isDisposed || !isWanted()) return 'overtaken'
    }
    const before = firstTime()
    if (timeMs >= timeOfBar(barsBefore)) return 'reached'
    if (chart.session.noMoreHistory) break
    beforePage?.()
    await chart.history.nextPage()
    if (chart.isDisposed || !isWanted() || firstTime() === Infinity) return 'overtaken'
    if (firstTime() === before && !chart.session.loading) break
  }
  if (timeMs >= firstTime()) return 'reached'
  return chart.session.noMoreHistory ? 'beginsLater' : 'outOfReach'
}

/** Whether a jump may get as far as `timeMs`, judging by the time that the bars so far cover. */
export function isWithinJump({ controller }: HostedChart, timeMs: number): boolean {
  const { time, length } = controller.getViewport().getAllCandles()
  return length > 0 && time[0]! - timeMs <= MAX_PAGES * Math.max(time[length - 1]! - time[0]!, LEAST_COVERED_MS)
}

/** Changes when the chart is to show another instrument or timeframe. */
export function seriesKeyOf({ session: { symbol, timeframe } }: HostedChart): string {
  return `${canonicalSymbolKey(symbol)} ${timeframe}`
}

/** Tells whether the user has moved the chart: earlier bars don't change this time, but every move does. */
export function firstShownTime({ controller }: HostedChart): number | undefined {
  const { candles, start } = controller.getViewport().getVisibleRange()
  return candles.time[start]
}

function seriesIsRead(chart: HostedChart): Promise<void> {
  return new Promise((resolve) => {
    const release = watchWorkspace(
      () => [chart.session.loading, chart.isDisposed],
      () => {
        if (chart.session.loading && !chart.isDisposed) return
        release()
        resolve()
      },
    )
  })
}
