import { mountedChart } from '#chart/host/linking/mountedCharts.ts'
import { shownSessionOf } from '#chart/host/replay/shownSession.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { isChartSessionReady } from '#state/workspace/sessions/ChartSession.ts'

interface WaitOptions {
  timeoutMs: number
  signal?: AbortSignal | undefined
}

/** Resolves to true once the chart shows the timeframe with its own bars, and to false when that takes too long. */
export function waitForChartTimeframe(
  chartIndex: number,
  timeframe: string,
  { timeoutMs, signal }: WaitOptions,
): Promise<boolean> {
  const chart = mountedChart(chartIndex)
  if (!chart) return Promise.resolve(false)
  const isThere = () => {
    const session = shownSessionOf(chart)
    return (
      isChartSessionReady(session) &&
      session.freshness !== 'switching' &&
      session.seriesTimeframe === normalizeTimeframe(timeframe) &&
      chart.controller.getViewport().getAllCandles().last?.time === session.candles.at(-1)!.time
    )
  }
  if (isThere()) return Promise.resolve(true)
  return new Promise((resolve) => {
    const end = (isDone: boolean) => {
      release()
      clearTimeout(timer)
      signal?.removeEventListener('abort', giveUp)
      resolve(isDone)
    }
    const giveUp = () => end(false)
    // The engine tells of its bars after it has taken them, which is later than the store.
    const release = chart.barsChanged.add(() => isThere() && end(true))
    const timer = setTimeout(giveUp, timeoutMs)
    signal?.addEventListener('abort', giveUp)
  })
}
