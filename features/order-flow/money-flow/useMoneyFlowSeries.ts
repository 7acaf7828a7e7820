/*
 * Reads a share's daily rows and keeps them fresh with two effects that drive each other. The
 * first reads the rows and settles them into `loaded`. The second then sets a timer by the date of
 * the newest row, and when it fires, `retry` raises `attempt`, which makes the first read again.
 */
import { useCallback, useEffect, useState } from 'react'
import { normalizeMoneyFlowRows } from '#app/i18n/numbers/normalizeMoneyFlowRows.ts'
import { MarketDataFacade } from '#market-data/facade/MarketDataFacade.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { officialMoneyFlowRefreshDelayMs } from './officialMoneyFlow.ts'

export type MoneyFlowRow = ReturnType<typeof normalizeMoneyFlowRows>[number]

interface Loaded {
  /**
   * The share to which the rows belong, so that those of another share are never handed out.
   */
  subject: string
  /** Oldest first. */
  data: readonly MoneyFlowRow[]
  loading: boolean
  error?: unknown
}

/** The daily money flows of a share, which are read again when newer ones are out. Until then the held ones stay. */
export function useMoneyFlowSeries({ code, market }: StockInfo, days = 30) {
  const subject = `${code} ${market}`
  const [loaded, setLoaded] = useState<Loaded>({ subject, data: [], loading: true })
  const [attempt, setAttempt] = useState(0)
  const retry = useCallback(() => setAttempt((count) => count + 1), [])
  useEffect(() => {
    // Rows of the same share survive a new read or a failure. An earlier error is dropped unless
    // `state` brings one.
    const settle = (state: Partial<Loaded>) =>
      setLoaded((before) => ({
        subject,
        data: before.subject === subject ? before.data : [],
        loading: false,
        ...state,
      }))
    settle({ loading: true })
    return readThroughOutage(
      () => MarketDataFacade.fetchMoneyFlowSeriesWithFallback({ code, market }, days),
      (rows) => settle({ data: normalizeMoneyFlowRows(rows) }),
      (error) => settle({ error }),
    )
  }, [subject, code, market, days, attempt])

  useEffect(() => {
    const timer = new Timer()
    const waitMs = officialMoneyFlowRefreshDelayMs(loaded.data.at(-1)?.tradeDate)
    // No timer runs during a read. Each settled result, a failure too, makes a new `loaded` and
    // thus a new timer.
    if (!loaded.loading) timer.startAt(Date.now() + waitMs, retry)
    return () => timer.clear()
  }, [loaded, retry])
  // Right after a change of share, a render comes before the effect has replaced the old state, so
  // it shows loading instead.
  const { data, loading, error } = loaded.subject === subject ? loaded : { data: [], loading: true, error: undefined }
  return { data, latest: data.at(-1) ?? null, loading, error, retry }
}
