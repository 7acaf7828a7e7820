/*
 * Polls live quotes for the listed members of a board and merges each answer into the quotes
 * already held. The effect restarts when the members or `enabled` change, and its cleanup aborts
 * the request under way. The state outlives such a restart, so earlier quotes stay in the lookup
 * while new ones arrive.
 */
import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useStableValue } from '#app/kit/useStableValue.ts'
import { quoteStaleness } from '#features/watchlist/quotes/quoteStaleness.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { isSuspendedAt } from '#market-data/quotes/isSuspendedAt.ts'
import { pickQuoteForSecurity } from '#market-data/quotes/reads/AggregatedQuote.ts'
import { toSecurity } from '#market-data/quotes/reads/Security.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { LoadOutcome, MemberQuote } from './boardLoaders.ts'

const POLL_INTERVAL_MS = 6000

interface MemberQuotes extends LoadOutcome {
  /** The quotes, by ts code. */
  lookup: ReadonlyMap<string, MemberQuote>
  partial: boolean
}

const NO_QUOTES: MemberQuotes = { lookup: new Map(), error: null, stale: false, partial: false }

const log = createLogger('BoardPicker')

/** A member for which a poll brings nothing keeps its last quote. */
export function useBoardMemberQuotes(
  listed: readonly { tsCode: string; stock: StockInfo }[],
  enabled = true,
): MemberQuotes {
  const [state, setState] = useState(NO_QUOTES)
  // The joined codes stand for the list, so that a caller may pass a new array on each render
  // without restarting the poll.
  const members = useStableValue(listed, listed.map(({ tsCode }) => tsCode).join())

  useEffect(() => {
    if (!enabled || members.length === 0) return
    const run = new AbortController()
    // Built in the order of `members`, because the quotes are matched by index below.
    const securities = members.map(({ stock }) => toSecurity(stock))
    let isPolling = false

    async function poll(): Promise<void> {
      // A tick that comes while a slow request is still running is skipped, so answers cannot
      // overtake each other.
      if (isPolling) return
      isPolling = true
      try {
        const { quotes } = await marketDataApi.fetchQuotes({ securities, signal: run.signal })
        const fresh = members.flatMap(({ tsCode, stock }, index) => {
          const quote = pickQuoteForSecurity(quotes, securities[index]!)
          if (!quote) return []
          // A suspended member has a price but no change, and that of an old quote is not today's.
          const isSuspended = isSuspendedAt(stock, { ...quote, timestamp: quote.time }, Date.now())
          const isOld = quoteStaleness(stock, { eventTime: quote.time, source: 'http', isSuspended })
          return [[tsCode, { close: quote.price, pctChg: isSuspended || isOld ? null : quote.changePercent }] as const]
        })
        // The effect may have been cleaned up during the wait, and a late answer must not touch
        // the state of the next run.
        if (run.signal.aborted) return
        setState((before) => {
          // Fresh entries come last and so replace older ones with the same code. With 10 members,
          // 8 fresh quotes and 9 members found in the merged lookup, 9 > 8 makes the result stale,
          // and 8 < 10 makes it partial. Quotes of members no longer listed do not count towards
          // either.
          const lookup = new Map([...before.lookup, ...fresh])
          return {
            lookup,
            error: null,
            stale: members.filter(({ tsCode }) => lookup.has(tsCode)).length > fresh.length,
            partial: fresh.length < members.length,
          }
        })
      } catch (failure) {
        // An aborted request is the result of the cleanup, so it is neither logged nor shown as an
        // error.
        if (run.signal.aborted) return
        log.warn('加载板块成分股实时行情失败', failure)
        const error = messageOf(failure) || t('chartUi.picker.memberQuoteLoadFailed')
        setState(({ lookup }) => ({ lookup, error, stale: lookup.size > 0, partial: true }))
      } finally {
        // Also reached by the early returns above. If the flag stayed set, no later tick would
        // poll.
        isPolling = false
      }
    }

    void poll()
    return releaseAll(startVisibilityAwarePoll(poll, POLL_INTERVAL_MS), () => run.abort())
  }, [members, enabled])

  return state
}
