/*
 * Reads the limit list of one trade date and hands it out as a state that a panel can show
 * directly. The effect stores each outcome together with the date and the refresh it was asked
 * for, and the memo compares both with the present arguments. So an answer for another date or an
 * earlier refresh never passes for the current one.
 */
import { useEffect, useMemo, useState } from 'react'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

const log = createLogger('DragonBoard')

/** The stocks that touched their price limit on a day. */
export interface LimitPoolState {
  status: 'idle' | 'loading' | 'ready' | 'unpublished' | 'error'
  tradeDate: string
  rows: readonly LimitListRow[]
  error: string | null
}

export const NO_LIMIT_POOL: LimitPoolState = { status: 'idle', tradeDate: '', rows: [], error: null }

/** Loads again whenever an argument changes, so a refresh of the list also refreshes its pool. */
export function useLimitPool(tradeDate: string | null, enabled: boolean, refreshedAt: number): LimitPoolState {
  const [loaded, setLoaded] = useState<LimitPoolState & { refreshedAt: number }>()
  const wanted = enabled ? tradeDate : null
  useEffect(() => {
    // What was loaded stays in the state, so the same date and refresh are shown again at once
    // when the hook is enabled anew, even while it asks again.
    if (!wanted) return undefined
    const settle = (state: Partial<LimitPoolState>) =>
      setLoaded({ ...NO_LIMIT_POOL, tradeDate: wanted, refreshedAt, ...state })
    return readThroughOutage(
      () => marketDataApi.fetchLimitList({ tradeDate: wanted }),
      ({ items }) => settle({ status: items.length > 0 ? 'ready' : 'unpublished', rows: items }),
      (error) => {
        log.warn(`涨跌停池读取失败: ${wanted}`, error)
        settle({ status: 'error', error: messageOf(error) })
      },
    )
  }, [wanted, refreshedAt])
  return useMemo(() => {
    if (!wanted) return NO_LIMIT_POOL
    const own = loaded?.tradeDate === wanted ? loaded : undefined
    if (own?.refreshedAt === refreshedAt) return own
    // Rows of the same date stay visible during a refresh. Another date, or one whose last read
    // failed, starts with none.
    return { ...NO_LIMIT_POOL, status: 'loading', tradeDate: wanted, rows: own?.rows ?? [] }
  }, [loaded, wanted, refreshedAt])
}
