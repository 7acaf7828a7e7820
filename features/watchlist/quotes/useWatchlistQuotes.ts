import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { isStreamFlagSet } from '#market-data/live/liveStatus.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { pickRealtimeTargets } from '#market-data/quotes/watchlist/watchlistRows.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { publishWatchlistRowQuotes } from './rowQuotes.ts'
import { WatchlistQuotePoller } from './WatchlistQuotePoller.ts'

/** The rest is polled. A desktop window may stream 500 instruments, and its charts and panels need some of them. */
export const MAX_LIVE_ROWS = 400

interface WatchlistQuotesOptions {
  enabled: boolean
  watchlist: readonly StockInfo[]
  /** These are streamed first when the list is too long for all. */
  visibleStocks: readonly StockInfo[]
}

/**
 * Keeps the rows' quotes fresh, by the stream and by polls. The service gives no quotes to a visitor who is signed out,
 * so both rest then. Rows read their own with `useWatchlistRowQuote`.
 */
export function useWatchlistQuotes({ enabled, watchlist, visibleStocks }: WatchlistQuotesOptions) {
  const userId = useAuthStore((auth) => (auth.isLoggedIn ? auth.user?.id : undefined))
  const isActive = enabled && userId !== undefined
  const [polledFor, setPolledFor] = useState<string>()
  const [hasFailed, setFailed] = useState(false)
  const subscribed = useRef(new Map<string, StockInfo>())

  useEffect(() => {
    const targets = isActive
      ? pickRealtimeTargets(watchlist, null, { preferredTargets: visibleStocks, maxTargets: MAX_LIVE_ROWS })
      : []
    subscribeOnly(subscribed.current, targets)
  }, [isActive, watchlist, visibleStocks])
  useEffect(() => {
    const held = subscribed.current
    return () => subscribeOnly(held, [])
  }, [])

  const readStream = useEffectEvent(() => ({
    wsPreferred: true,
    wsConnected: isStreamFlagSet(),
    realtimeWatchlistKeySet: new Set(subscribed.current.keys()),
  }))
  useEffect(() => {
    if (!isActive) return
    const poller = new WatchlistQuotePoller({
      watchlist,
      readStream: () => readStream(),
      onPolled(hasNoPrice) {
        setPolledFor(userId)
        setFailed(hasNoPrice)
      },
    })
    return () => poller.dispose()
  }, [isActive, userId, watchlist])
  // What one account was shown, or denied, says nothing about the next, and would be old when the panel shows again.
  useEffect(() => () => publishWatchlistRowQuotes({}), [userId])

  const isPolled = polledFor === userId
  return { quotesPending: isActive && !isPolled, quotesFailed: isActive && isPolled && hasFailed }
}

/** Changes only the difference, so that the other rows' feeds go on undisturbed. */
function subscribeOnly(held: Map<string, StockInfo>, targets: readonly StockInfo[]): void {
  const wanted = new Map(targets.map((stock) => [canonicalSymbolKey(stock), stock]))
  for (const [key, stock] of wanted) {
    if (held.has(key)) continue
    held.set(key, stock)
    realtimeDataManager.subscribe(stock)
  }
  for (const [key, stock] of held) {
    if (wanted.has(key)) continue
    held.delete(key)
    realtimeDataManager.unsubscribe(stock)
  }
}
