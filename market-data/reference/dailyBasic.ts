// The daily statistics of mainland stocks.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { queryReferenceDataset } from './referenceClient.ts'
import { toTsCode } from './toTsCode.ts'

interface DailyBasicPoint {
  /** The date is written YYYYMMDD. */
  tradeDate: string
  /** The turnover rate in percent. */
  turnoverRate: number | null
  volumeRatio: number | null
}

export function hasDailyBasics({ market, type }: StockInfo): boolean {
  return type === 'stock' && isAShareMarket(market)
}

/** The dates are YYYYMMDD. Returns the days oldest first, and rejects when the service fails. */
export async function fetchDailyBasicSeriesWithFallback(
  symbol: StockInfo,
  startDate: string,
  endDate: string,
  signal?: AbortSignal,
): Promise<DailyBasicPoint[]> {
  const tsCode = toTsCode(symbol)
  const filters = { ts_code: tsCode, start_date: startDate, end_date: endDate }
  const rows = await queryReferenceDataset('daily_basic', filters, { signal })
  return rows
    .filter((row) => row['ts_code'] === tsCode)
    .map((row) => ({
      tradeDate: trimmedText(row['trade_date']),
      turnoverRate: numberOrNull(row['turnover_rate']),
      volumeRatio: numberOrNull(row['volume_ratio']),
    }))
    .filter(({ tradeDate }) => /^\d{8}$/.test(tradeDate))
    .sort((a, b) => Number(a.tradeDate) - Number(b.tradeDate))
}

function numberOrNull(value: unknown): number | null {
  return isFiniteNumber(value) ? value : null
}
