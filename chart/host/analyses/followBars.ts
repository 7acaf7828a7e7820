import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { watchShownSession } from '#chart/host/replay/shownSession.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

/** The rest after a computation. A busy market sends many more ticks than anybody could follow in a lamp. */
const PAUSE_MS = 200

interface BarsAnalysis<Result> {
  compute: (bars: BarColumns, signal: AbortSignal) => Promise<Result>
  /** Gets undefined while there is no result that fits the chart's bars. */
  publish: (result: Result | undefined) => void
  failureMessage: string
}

const log = createLogger('Analyses')

/**
 * Keeps a result in step with the bars that a chart shows. It reads the engine's own bars, up to a replay's cursor, so
 * that the result's indexes are the chart's. A tick waits for the running computation. Another series, earlier bars or
 * a step back in a replay end it, and take its result off the chart at once.
 */
export function followBars<Result>(
  chart: HostedChart,
  { compute, publish, failureMessage }: BarsAnalysis<Result>,
): Release {
  const pause = new Timer()
  let running: AbortController | undefined
  // A change of settings starts a new feed. The result of the old one stays until the first computation has ended.
  let seen = readPosition()
  let isDue = true

  function readPosition() {
    const viewport = chart.controller.getViewport()
    const { time, version } = viewport.getAllCandles()
    const { seriesSymbolKey, seriesTimeframe } = chart.session
    const series = `${seriesSymbolKey}|${seriesTimeframe}|${time[0]}`
    return { series, length: lastKnownIndex(viewport) + 1, version }
  }

  function stop(): void {
    running?.abort()
    running = undefined
    pause.clear()
  }

  function noticeBars(): void {
    const next = readPosition()
    const isOther = next.series !== seen.series || next.length < seen.length
    isDue ||= isOther || next.version !== seen.version || next.length !== seen.length
    seen = next
    if (isOther) {
      stop()
      publish(undefined)
    }
    void runIfDue()
  }

  async function runIfDue(): Promise<void> {
    if (!isDue || seen.length === 0 || running || pause.isPending) return
    isDue = false
    const { signal } = (running = new AbortController())
    // The engine changes its bars in place, and would do so under the running computation.
    const bars = structuredClone(sliceBars(chart.controller.getViewport().getAllCandles(), 0, seen.length))
    const result = await compute(bars, signal).catch((error: unknown) => {
      if (!signal.aborted) log.warn(failureMessage, error)
      return undefined
    })
    if (signal.aborted) return
    running = undefined
    pause.start(PAUSE_MS, () => void runIfDue())
    publish(result)
  }

  return releaseAll(chart.barsChanged.add(noticeBars), watchShownSession(chart, noticeBars), stop)
}

/** The stores that the panels read hold the results of the first chart only. */
export function ownsStoreRuntime({ chartIndex }: HostedChart): boolean {
  return chartIndex === 0
}
