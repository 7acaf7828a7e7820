/*
 * Draws recognized patterns on the chart, taking them from the data service or, during a replay,
 * from a recognition run locally on the revealed bars. useRecognition is given one of the two
 * feeds, and an effect turns the result into annotations. The replay feed compares each step with
 * the position it last analysed, withdraws a result that no longer fits, and starts at most one
 * run per interval.
 */
import { useEffect } from 'react'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { isReplayProjection, watchShownSession } from '#chart/host/replay/shownSession.ts'
import { getResearchCandles } from '#market-data/charts/research/useResearchCandles.ts'
import type { PatternScanResult } from '#packages/core/analysis/patterns.ts'
import { selectPatternAnnotations } from '#packages/core/analysis/selectAnnotations.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isBarInterval } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { IDLE_RUNTIME, PatternRecognitionStore } from '#state/analyses/recognitionStores.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ownsStoreRuntime } from './followBars.ts'
import { lookbackFor } from './ServerAnalysisRuntime.ts'
import { followServerAnalysis, toggleSelection, useRecognition, type RuntimeFeed } from './useRecognition.ts'

const REPLAY_INTERVAL_MS = 250

const log = createLogger('Patterns')
const followServer = followServerAnalysis<PatternScanResult>(DATA_ROUTES.patterns)

/** Shows patterns on the surrounding chart while it is mounted: the service's, or in a replay those of the revealed bars. */
export function PatternRuntimeHost(): null {
  const chart = useHostedChart()
  const isReplay = useAppStore(() => isReplayProjection(chart.chartIndex))
  const { result } = useRecognition(isReplay ? followReplay : followServer, PatternRecognitionStore)
  const params = PatternRecognitionStore((state) => state.params)
  // The selection is shared by the whole store, so a chart that does not own the runtime sees null
  // and highlights nothing.
  const selectedId = PatternRecognitionStore((state) => (ownsStoreRuntime(chart) ? state.selectedId : null))

  useEffect(() => {
    const { controller } = chart
    controller.setPatternAnnotations(result && selectPatternAnnotations(result, params, selectedId), true)
    if (ownsStoreRuntime(chart))
      controller.setOnPatternLabelClick((id) => toggleSelection(PatternRecognitionStore, 'PATTERNS', id))
    // This also runs before each repeat of the effect, so old annotations are cleared before new
    // ones are set.
    return () => {
      if (!chart.isDisposed) controller.setPatternAnnotations(null, false)
    }
  }, [chart, result, params, selectedId])
  return null
}

const followReplay: RuntimeFeed<PatternScanResult> = (chart, report) => {
  const throttle = new Timer()
  // A series from readBars contains a "|", so the empty string matches none and the first step
  // counts as a new series.
  let analysed = { series: '', lastTime: Infinity }
  let isReleased = false

  function readBars() {
    const { candles, partialTail } = getResearchCandles(chart.chartId)
    // The last candle is dropped while it is still forming, so patterns rest on closed bars only.
    const closed = partialTail ? candles.slice(0, -1) : candles
    // The first bar's time is part of the series, so earlier history arriving at the front also
    // counts as a new series. Without bars, lastTime is 0.
    return { closed, series: `${chart.session.timeframe}|${closed[0]?.time}`, lastTime: closed.at(-1)?.time ?? 0 }
  }

  async function run(): Promise<void> {
    try {
      const { barsNeededFor, recognizePatterns } = await import('#analysis/patterns/recognizePatterns.ts')
      // The feed may have been released while the import was pending.
      if (isReleased) return
      // The bars are read after the import, so the run covers the steps made while it waited.
      const { closed, ...position } = readBars()
      const lookback = lookbackFor(closed.length)
      const found = recognizePatterns(toBarColumns(closed.slice(-barsNeededFor(lookback))), { lookback })
      const { symbol, timeframe, marketAuthority } = chart.session
      const adjustment = marketAuthority?.effectiveAdjustment ?? 'raw'
      const source = { instrumentId: symbol?.instrumentId ?? '', timeframe, adjustment }
      // Set only after recognition succeeds: after a failure the old position stays, and the next
      // step schedules another run.
      analysed = position
      report(
        found.status === 'ok'
          ? { status: 'ready', result: found, source }
          : { status: 'insufficient', result: null, source },
      )
    } catch (error) {
      log.warn('形态识别失败', error)
      if (!isReleased) report({ ...IDLE_RUNTIME, status: 'error' })
    }
  }

  function noticeStep(): void {
    if (!isBarInterval(chart.session.timeframe)) return report({ ...IDLE_RUNTIME, status: 'unsupported' })
    const { series, lastTime } = readBars()
    // Many notifications leave the closed bars as they were, for instance when only the forming
    // bar moves.
    if (series === analysed.series && lastTime === analysed.lastTime) return
    // After a step back, the result knows bars that the replay hides.
    if (series !== analysed.series || lastTime < analysed.lastTime) {
      // A step forward skips this block and keeps the old result until the new one is ready. Going
      // from a last bar at 900 back to 600 enters it, since 600 < 900.
      analysed = { series: '', lastTime: Infinity }
      report({ ...IDLE_RUNTIME, status: 'loading' })
    }
    // A pending timer is not restarted, so a fast replay still gets results along the way instead
    // of waiting for a pause.
    if (!throttle.isPending) throttle.start(REPLAY_INTERVAL_MS, () => void run())
  }

  return releaseAll(watchShownSession(chart, noticeStep), () => {
    isReleased = true
    throttle.clear()
  })
}
