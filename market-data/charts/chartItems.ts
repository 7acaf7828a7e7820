// Which charts the data runtime serves, and how its parts learn that this has changed.
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { externalFeedRegistry, isExternalFeed } from '#state/workspace/externalFeeds.ts'
import { chartIndexOf, type ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { showsSymbol, showsTimeframe } from '#state/workspace/sessions/sessionSeries.ts'
import type { ChartDataItem } from './chartEvents.ts'
import { toStockInfo } from './DefaultDatafeedAdapter.ts'

/**
 * Returns the charts that show an instrument, without those that a drill feeds. The workspace keeps one session for
 * each chart of the grid, with the chart's symbol and timeframe.
 */
export function getChartDataItems(): ChartDataItem[] {
  return Object.values(useAppStore.getState().chartSessions).flatMap(({ chartId, symbol, timeframe }) =>
    symbol && !isExternalFeed(chartId, symbol) ? [{ chartId, symbol: toStockInfo(symbol), timeframe }] : [],
  )
}

/** Calls the listener with the charts at once, and again when one comes or goes, or its record or timeframe changes. */
export function watchChartDataItems(listener: (items: ChartDataItem[]) => void): Release {
  const readInputs = () => [
    externalFeedRegistry.getState().charts,
    ...Object.values(useAppStore.getState().chartSessions).flatMap(({ symbol, timeframe }) => [symbol, timeframe]),
  ]
  return watchWorkspace(readInputs, () => listener(getChartDataItems()))
}

/**
 * Calls `onChange` at once, and again after one of the values that `readInputs` returns has changed. Those later calls
 * wait for a microtask, because one action may change the store in several steps, and only its end state is meant.
 * `readInputs` runs at every new price, so it should only pick fields.
 */
export function watchWorkspace(readInputs: () => unknown[], onChange: () => void): Release {
  let inputs = readInputs()
  let isQueued = false
  let isReleased = false
  const compare = () => {
    const next = readInputs()
    if (next.length === inputs.length && next.every((value, i) => value === inputs[i])) return
    inputs = next
    if (isQueued) return
    isQueued = true
    queueMicrotask(() => {
      isQueued = false
      if (!isReleased) onChange()
    })
  }
  const release = releaseAll(
    useAppStore.subscribe(compare),
    useChartPreferencesStore.subscribe(compare),
    externalFeedRegistry.subscribe(compare),
    () => (isReleased = true),
  )
  onChange()
  return release
}

export function seriesKeyOf({ symbol, timeframe }: ChartDataItem): string {
  return `${canonicalSymbolKey(symbol)}|${timeframe}`
}

/** Returns the chart's session when it holds the item's series and no load is under way. */
export function loadedSessionOf({ chartId, symbol, timeframe }: ChartDataItem): ChartSession | undefined {
  const session = useAppStore.getState().chartSessions[chartId]
  if (!session || session.loading || session.seriesSymbolKey === null || isExternalFeed(chartId, symbol))
    return undefined
  return showsSymbol(session, symbol) && showsTimeframe(session, timeframe) ? session : undefined
}

export function isReplayChart(chartId: string): boolean {
  const { replayMode, replayChartIndex } = useAppStore.getState()
  return replayMode && (replayChartIndex === null || replayChartIndex === chartIndexOf(chartId))
}
