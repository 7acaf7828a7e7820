import { useEffect, useState } from 'react'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'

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
  const [pool, setPool] = useState(NO_LIMIT_POOL)
  useEffect(() => {
    if (!tradeDate || !enabled) {
      setPool(NO_LIMIT_POOL)
      return undefined
    }
    let isCurrent = true
    const settle = (state: Partial<LimitPoolState>) => {
      if (isCurrent) setPool({ ...NO_LIMIT_POOL, tradeDate, ...state })
    }
    setPool((before) => ({
      ...NO_LIMIT_POOL,
      status: 'loading',
      tradeDate,
      rows: before.tradeDate === tradeDate ? before.rows : [],
    }))
    marketDataApi.fetchLimitList({ tradeDate }).then(
      ({ items }) => settle({ status: items.length > 0 ? 'ready' : 'unpublished', rows: items }),
      (error: unknown) => {
        log.warn(`涨跌停池读取失败: ${tradeDate}`, error)
        settle({ status: 'error', error: messageOf(error) })
      },
    )
    return () => void (isCurrent = false)
  }, [tradeDate, enabled, refreshedAt])
  return pool
}
