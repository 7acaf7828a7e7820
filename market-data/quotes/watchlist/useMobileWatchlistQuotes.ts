import { useEffect, useEffectEvent } from 'react'
import { FREE_POLLING_INTERVAL_MS } from '#market-data/charts/quotes/freePollingStore.ts'
import { usePollingFallbackSet, useStreamFlag } from '#market-data/live/liveStatus.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { refreshQuotesInBatches } from '#market-data/quotes/reads/refreshQuotesInBatches.ts'
import { isHttpQuotable } from '#market-data/quotes/reads/Security.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { canonicalSymbolKey, symbolKeySetHas } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isUnanswered, ReturnRetry } from '#services/http/readThroughOutage.ts'

const BATCH_TIMEOUT_MS = 5000
const RETRY_MS = 5000

const log = createLogger('useMobileWatchlistQuotes')

/**
 * Keeps the quotes store up to date for a list: by the stream, and over HTTP at the start, on return to the page, and
 * once a minute for whatever the stream does not serve. Rows read their prices with `useQuote`.
 */
export function useMobileWatchlistQuotes(
  watchlist: readonly StockInfo[],
  { enabled = true, maxTargets }: { enabled?: boolean; maxTargets?: number } = {},
): void {
  const isLoggedIn = useAuthStore((auth) => auth.isLoggedIn)
  const isStreaming = useStreamFlag()
  const pollingFallback = usePollingFallbackSet()
  const targets = enabled ? watchlist.filter(isHttpQuotable).slice(0, maxTargets) : []
  // The effects follow the instruments, not the list, which a caller may build anew in every render.
  const targetsKey = targets.map(canonicalSymbolKey).join()
  const currentTargets = useEffectEvent(() => targets)

  useEffect(() => {
    const subscribed = currentTargets()
    for (const stock of subscribed) realtimeDataManager.subscribe(stock)
    const unsubscribe = () => subscribed.forEach((stock) => realtimeDataManager.unsubscribe(stock))
    return isLoggedIn ? releaseAll(unsubscribe, readFirstPrices(subscribed)) : unsubscribe
  }, [targetsKey, isLoggedIn])

  useEffect(() => {
    const polled = currentTargets().filter((stock) => !isStreaming || symbolKeySetHas(pollingFallback, stock))
    if (!isLoggedIn || polled.length === 0) return undefined
    // The resume event below already refreshes on return.
    return startVisibilityAwarePoll(() => refresh('free poll', polled), FREE_POLLING_INTERVAL_MS, {
      catchUpOnResume: false,
    })
  }, [targetsKey, isLoggedIn, isStreaming, pollingFallback])

  useEffect(() => {
    if (!isLoggedIn) return undefined
    return eventBus.on('app:ws-visibility-resume', () => refresh('visibility resume', currentTargets()))
  }, [isLoggedIn])
}

/**
 * What a slow line has left without a price is read again, since the stream tells nothing before its next trade. A service
 * that is away is asked once it is back.
 */
function readFirstPrices(stocks: StockInfo[]): Release {
  const readMissing = () => void read(stocks.filter((stock) => !selectQuote(stock)))
  const returnRetry = new ReturnRetry(readMissing)
  const retry = new Timer()
  let isWanted = true
  async function read(missing: StockInfo[]): Promise<void> {
    const [failure] = await refresh('subscribe', missing)
    if (!isWanted || failure === undefined) return
    if (isUnanswered(failure)) returnRetry.wait()
    else retry.start(RETRY_MS, readMissing)
  }
  void read(stocks)
  return () => {
    isWanted = false
    releaseAll(returnRetry, () => retry.clear())()
  }
}

/** Resolves to the failures of the reads. */
async function refresh(reason: string, stocks: StockInfo[]): Promise<unknown[]> {
  if (stocks.length === 0) return []
  const result = await refreshQuotesInBatches(stocks, { batchTimeoutMs: BATCH_TIMEOUT_MS })
  const { attempted, ingested, failedBatches, timedOutBatches, errors } = result
  log.debug(`${reason} HTTP snapshot done`, { attempted, ingested, failedBatches, timedOutBatches })
  return errors
}
