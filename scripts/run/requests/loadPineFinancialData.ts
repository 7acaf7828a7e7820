import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import {
  buildFinancialData,
  FINANCIAL_PERIOD_COUNT,
  type IncomeRecord,
  type IndicatorRecord,
} from '#pine/backtest/financialData.ts'
import type { FinancialData } from '#pine/PineExecuteOptions.ts'

const MAX_SHARED_READS = 160

type Reader<Row> = (symbol: StockInfo, periodCount: number) => Promise<readonly Row[]>

interface FinancialReaders {
  fetchFinaIndicatorsWithFallback: Reader<IndicatorRecord>
  fetchIncomeStatementsWithFallback: Reader<IncomeRecord>
}

let readers: FinancialReaders | undefined
const reads = new LruMap<string, { startedAt: number; pending: Promise<FinancialData | undefined> }>(MAX_SHARED_READS)
onStartFresh(() => {
  readers = undefined
  reads.clear()
})

/** Until the owner of the financial statements has called this, scripts get none. */
export function provideFinancialReaders(provided: FinancialReaders): void {
  readers = provided
}

/**
 * The many runs of a sweep and the ticks of an active script share one read for a minute, also one that failed or found
 * nothing.
 */
export async function loadPineFinancialData(symbol: StockInfo): Promise<FinancialData | undefined> {
  if (!readers) return undefined
  const key = canonicalSymbolKey(symbol)
  const now = Date.now()
  let read = reads.get(key)
  if (!read || read.startedAt < now - MINUTE_MS) {
    reads.set(key, (read = { startedAt: now, pending: readFinancialData(symbol, readers) }))
  }
  return read.pending
}

/** A source that fails counts as one without records. The engine tells the script's author what is missing. */
async function readFinancialData(symbol: StockInfo, from: FinancialReaders): Promise<FinancialData | undefined> {
  const [indicators, statements] = await Promise.all([
    from.fetchFinaIndicatorsWithFallback(symbol, FINANCIAL_PERIOD_COUNT).catch(() => []),
    from.fetchIncomeStatementsWithFallback(symbol, FINANCIAL_PERIOD_COUNT).catch(() => []),
  ])
  return buildFinancialData(indicators, statements)
}
