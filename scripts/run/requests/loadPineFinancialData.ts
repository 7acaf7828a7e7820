import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import {
  buildFinancialData,
  FINANCIAL_PERIOD_COUNT,
  type IncomeRecord,
  type IndicatorRecord,
} from '#pine/backtest/financialData.ts'
import type { FinancialData } from '#pine/PineExecuteOptions.ts'

type Reader<Row> = (symbol: StockInfo, periodCount: number) => Promise<readonly Row[]>

interface FinancialReaders {
  fetchFinaIndicatorsWithFallback: Reader<IndicatorRecord>
  fetchIncomeStatementsWithFallback: Reader<IncomeRecord>
}

let readers: FinancialReaders | undefined
onStartFresh(() => (readers = undefined))

/** Until the owner of the financial statements has called this, scripts get none. */
export function provideFinancialReaders(provided: FinancialReaders): void {
  readers = provided
}

/** A source that fails counts as one without records. The engine tells the script's author what is missing. */
export async function loadPineFinancialData(symbol: StockInfo): Promise<FinancialData | undefined> {
  if (!readers) return undefined
  const [indicators, statements] = await Promise.all([
    readers.fetchFinaIndicatorsWithFallback(symbol, FINANCIAL_PERIOD_COUNT).catch(() => []),
    readers.fetchIncomeStatementsWithFallback(symbol, FINANCIAL_PERIOD_COUNT).catch(() => []),
  ])
  return buildFinancialData(indicators, statements)
}
