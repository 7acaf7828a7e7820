/*
 * Keeps the auction's state for a panel, together with a map from share code to share that
 * supplies the names. One effect loads the results at once and lets a poll load again when
 * isAuctionDue says so; a second reads the directory until it is filled. Both depend on the
 * attempt counter, which reload raises to start them anew.
 */
import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import { fetchAShareUniverse } from '#market-data/instruments/stockUniverses.ts'
import { describeFailure } from '#features/rankings/describeFailure.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { toTsCode } from '#market-data/reference/toTsCode.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { readThroughOutage, ReturnRetry } from '#services/http/readThroughOutage.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { isAuctionDue, loadAuction, type AuctionState } from './auctionRows.ts'

const POLL_MS = 20 * SECOND_MS

const log = createLogger('AuctionBoard')

/** Loads the auction's results, and again by itself while they come in. */
export function useAuctionBoard(enabled: boolean) {
  const [state, setState] = useState<AuctionState>({ phase: 'loading' })
  const [directory, setDirectory] = useState<ReadonlyMap<string, StockInfo>>(new Map())
  const [attempt, setAttempt] = useState(0)
  // An effect event sees the latest state, so the poll need not restart whenever the state
  // changes.
  const isDue = useEffectEvent(() => isAuctionDue(state, Date.now()))

  useEffect(() => {
    if (!enabled) return undefined
    // Loads may overlap, and then the newest counts.
    let newest = 0
    // The arrow defers the use of load, which is only defined below.
    const returnRetry = new ReturnRetry(() => load())
    const load = () => {
      const number = ++newest
      const settle = (next: (before: AuctionState) => AuctionState) => {
        if (number === newest) setState(next)
      }
      loadAuction().then(
        (next) => {
          returnRetry.reset()
          settle(() => next)
        },
        (failure: unknown) => {
          returnRetry.after(failure)
          // A failed repeat leaves a list that is already shown in place; from any other phase the
          // error appears.
          settle((before) => (before.phase === 'ready' ? before : { phase: 'error', detail: describeFailure(failure) }))
        },
      )
    }
    load()
    const release = startVisibilityAwarePoll(() => {
      if (isDue()) load()
    }, POLL_MS)
    return () => {
      // No load can carry this number, so results that arrive after the cleanup are dropped.
      newest = Infinity
      returnRetry.dispose()
      release()
    }
  }, [enabled, attempt])

  const needsDirectory = enabled && directory.size === 0
  useEffect(() => {
    if (!needsDirectory) return undefined
    return readThroughOutage(
      fetchAShareUniverse,
      (stocks) => setDirectory(new Map(stocks.map((stock) => [toTsCode(stock), stock]))),
      (error) => log.warn('The names of the shares could not be read', error),
    )
  }, [needsDirectory, attempt])

  // Going back to loading first means that a failure after a reload shows as an error instead of
  // keeping the old list.
  const reload = useCallback(() => {
    setState({ phase: 'loading' })
    setAttempt((count) => count + 1)
  }, [])
  return { state, directory, reload }
}
