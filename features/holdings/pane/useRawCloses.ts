import { useEffect, useMemo, useState } from 'react'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { dailyBarDate } from '#packages/core/markets/settledDays.ts'
import { shiftDateText } from '#packages/core/markets/zones/tradeDates.ts'
import { marketDateOf } from '#packages/core/review/ledger/Holding.ts'
import { hasPayoutOn } from '#packages/core/review/ledger/profits.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { LOOK_BACK_DAYS, type HeldInstrument } from './heldInstruments.ts'

const CANDLES = 15

/** The unadjusted closes of one instrument, oldest first. */
export type RawCloses = readonly { date: string; close: number }[]

const log = createLogger('Holdings')

/**
 * On the day of a payout, quotes lower their previous close by it. With the payout also in the ledger it would count
 * twice, so such a holding needs the close as it was. Returns them by the holding's id.
 */
export function useRawCloses(held: readonly HeldInstrument[]): ReadonlyMap<string, RawCloses> {
  const [closes, setCloses] = useState<ReadonlyMap<string, RawCloses>>(new Map())
  const paid = useMemo(() => held.filter(hasRecentPayout), [held])

  useEffect(() => {
    const reads = paid.map(({ holding, stock }) =>
      readThroughOutage(
        (signal) => readRawCloses(stock, signal),
        (raw) => setCloses((known) => new Map(known).set(holding.id, raw)),
        (failure) => log.debug('The raw closes of a holding could not be read.', failure),
      ),
    )
    return releaseAll(...reads)
  }, [paid])
  return closes
}

export async function readRawCloses(stock: StockInfo, signal?: AbortSignal): Promise<RawCloses> {
  const { candles } = await fetchCandlesFirstPage(stock, '1d', signal, { countBack: CANDLES, adjust: 'none' })
  return candles.map(({ time, close }) => ({ date: dailyBarDate(stock, time), close }))
}

function hasRecentPayout({ holding, trades }: HeldInstrument): boolean {
  const start = shiftDateText(marketDateOf(Date.now(), holding.market), -LOOK_BACK_DAYS)
  return trades.some(({ date }) => date > start && hasPayoutOn(trades, date))
}
