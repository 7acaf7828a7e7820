// What the pattern and the Wyckoff layer share.
import { useCallback, useEffect, useState } from 'react'
import { useChartFeed, useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { isReplayProjection } from '#chart/host/replay/shownSession.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import { isLastCandleLive } from '#market-data/charts/seriesStatus.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { postDataKlineJson } from '#services/data/dataKlineClient.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { IDLE_RUNTIME, type AnalysisRuntime, type AnalysisRuntimeStatus } from '#state/analyses/recognitionStores.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { showsSymbol, showsTimeframe } from '#state/workspace/sessions/sessionSeries.ts'
import { ownsStoreRuntime } from './followBars.ts'
import { lookbackFor, ServerAnalysisRuntime, type ServerAnalysisQuestion } from './ServerAnalysisRuntime.ts'

/**
 * Starts on a chart, passes each new state to `report`, and returns the release that ends it.
 */
export type RuntimeFeed<Result> = (chart: HostedChart, report: (runtime: AnalysisRuntime<Result>) => void) => Release

interface RecognitionStore<Result> {
  getState(): {
    selectedId: string | null
    select: (id: string | null) => void
    setRuntime(runtime: AnalysisRuntime<Result>): void
  }
}

/** Runs the feed on the surrounding chart. The first chart also hands its outcome to the store, for the panel. */
export function useRecognition<Result>(
  feed: RuntimeFeed<Result>,
  store: RecognitionStore<Result>,
): AnalysisRuntime<Result> {
  const chart = useHostedChart()
  const [runtime, setRuntime] = useState<AnalysisRuntime<Result>>(IDLE_RUNTIME)
  // The callback changes with `feed`, so a caller should pass the same function on each render.
  // Building the feed during a render would give a new callback every time.
  useChartFeed(
    chart,
    useCallback((hosted: HostedChart) => feed(hosted, setRuntime), [feed]),
  )
  useEffect(() => {
    if (ownsStoreRuntime(chart)) store.getState().setRuntime(runtime)
  }, [chart, store, runtime])
  // Kept apart from the effect above, because a cleanup there would set the store to idle between
  // any two states. Here it runs when the chart or the store changes, or on unmount.
  useEffect(
    () => () => {
      if (ownsStoreRuntime(chart)) store.getState().setRuntime(IDLE_RUNTIME)
    },
    [chart, store],
  )
  return runtime
}

/** The service analyses its own latest bars. A replay or a drill must not see those, and reports "unsupported". */
export function followServerAnalysis<Result extends { asOf: number }>(path: string): RuntimeFeed<Result> {
  return (chart, report) => {
    const runtime = new ServerAnalysisRuntime<Result>(
      (request, signal) => postDataKlineJson(path, request, signal),
      report,
    )
    // The last closed time is listed beside the number of candles because a daily bar closes
    // without a new one being added. Sign-in is missing here because the auth store has its own
    // subscription below.
    const readInputs = () => {
      const { symbol, timeframe, loading, marketAuthority, candles } = chart.session
      return [symbol, timeframe, loading, marketAuthority, candles.length, lastClosedTimeOf(chart), isSuspended(chart)]
    }
    const ask = () => runtime.ask(questionOf(chart))
    // The runtime belongs to this feed and is released together with both subscriptions.
    return releaseAll(watchWorkspace(readInputs, ask), useAuthStore.subscribe(ask), runtime)
  }
}

/** A click on a label selects it and opens its card, or lets go of it. */
export function toggleSelection(store: RecognitionStore<never>, type: string, id: string): void {
  // `selectedId` keeps the selection from before the click, so the last line still compares with
  // it after `select`. With "a" selected, a click on "a" clears the selection and opens nothing,
  // while one on "b" selects it and opens the settings.
  const { selectedId, select } = store.getState()
  select(id === selectedId ? null : id)
  if (id !== selectedId) eventBus.emit('advanced-indicator:open-settings', { type })
}

function isSuspended({ chartIndex, chartId }: HostedChart): boolean {
  return isReplayProjection(chartIndex) || isExternalFeedChart(chartId)
}

/** A day's bar is over at the close, long before the next one begins. */
function lastClosedTimeOf({ session: { symbol, timeframe, candles } }: Pick<HostedChart, 'session'>): number {
  const isForming = !!symbol && isLastCandleLive(candles, { symbol, timeframe })
  // With three bars and the last one live, this is the time of the second; after the close it is
  // that of the third. No bars, or a single live one, give 0.
  return candles.at(isForming ? -2 : -1)?.time ?? 0
}

/**
 * Returns either a question to send or a status to show in its place. The order matters: a
 * suspended chart is "unsupported" whether or not the user is signed in, and the bars are looked
 * at last.
 */
function questionOf(chart: HostedChart): ServerAnalysisQuestion | AnalysisRuntimeStatus {
  if (isSuspended(chart)) return 'unsupported'
  const { isLoggedIn, isRestoring } = useAuthStore.getState()
  // While a login is being restored, the user is not yet told to sign in.
  if (!isLoggedIn) return isRestoring ? 'loading' : 'signedOut'
  const { symbol, timeframe, candles, marketAuthority, loading } = chart.session
  if (!symbol) return 'idle'
  // The symbol or timeframe may already have changed while the session holds the bars before. A
  // question now would join the new symbol to the old bars' count and closing time.
  if (!showsSymbol(chart.session, symbol) || !showsTimeframe(chart.session, timeframe))
    return loading ? 'loading' : 'insufficient'
  if (candles.length === 0) return loading ? 'loading' : 'insufficient'
  // The id that came with the bars takes precedence over the symbol's own. Without either there is
  // nothing to ask about.
  const instrumentId = marketAuthority?.instrumentId ?? symbol.instrumentId
  if (!instrumentId) return 'unsupported'
  return {
    symbol: symbol.code,
    instrumentId,
    timeframe,
    adjustment: marketAuthority?.effectiveAdjustment ?? 'raw',
    lookback: lookbackFor(candles.length),
    lastClosedTime: lastClosedTimeOf(chart),
    seriesRevision: marketAuthority?.seriesRevision ?? 0,
  }
}
