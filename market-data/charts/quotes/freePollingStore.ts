// The clock of the instruments that are polled because the stream does not serve them. Each poll also tells the
// listeners here, which refresh the instrument's bars.
import { create } from 'zustand'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

export const FREE_POLLING_INTERVAL_MS = 60_000

/** The time of each instrument's last poll, by its `canonicalSymbolKey`. */
export const useLastFetchStore = create<{ lastFetchAt: ReadonlyMap<string, number> }>(() => ({
  lastFetchAt: new Map(),
}))

const chartFeedListeners = new Listeners<[symbolKey: string]>('chart feed', createLogger('ChartDataRuntime'))

storeStartsFresh(useLastFetchStore)

export function markFetchedAt(symbolKey: string, timeMs = Date.now()): void {
  if (!symbolKey) return
  useLastFetchStore.setState(({ lastFetchAt }) => ({ lastFetchAt: new Map(lastFetchAt).set(symbolKey, timeMs) }))
}

export function nextFetchDueAt(symbolKey: string): number | undefined {
  const fetchedAt = useLastFetchStore.getState().lastFetchAt.get(symbolKey)
  return fetchedAt === undefined ? undefined : fetchedAt + FREE_POLLING_INTERVAL_MS
}

export function addChartFeedListener(listener: (symbolKey: string) => void): Release {
  return chartFeedListeners.add(listener)
}

export function notifyChartFeedListeners(symbolKey: string): void {
  chartFeedListeners.emit(symbolKey)
}
