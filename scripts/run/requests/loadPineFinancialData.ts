import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { FinancialData } from '#pine/PineExecuteOptions.ts'

/** Ten years of quarters. */
const PERIOD_COUNT = 40

/** From the id that `request.financial` takes to the field of a record. */
const INDICATOR_FIELDS = {
  EARNINGS_PER_SHARE: 'eps',
  EARNINGS_PER_SHARE_BASIC: 'eps',
  BOOK_VALUE_PER_SHARE: 'bps',
  RETURN_ON_EQUITY: 'roe',
  RETURN_ON_ASSETS: 'roa',
  CURRENT_RATIO: 'currentRatio',
  QUICK_RATIO: 'quickRatio',
  DEBT_TO_ASSETS: 'debtToAssets',
  GROSS_PROFIT_MARGIN: 'grossProfitMargin',
  NET_PROFIT_MARGIN: 'netProfitMargin',
  REVENUE_ONE_YEAR_GROWTH: 'revenueYoy',
  NET_INCOME_ONE_YEAR_GROWTH: 'netProfitYoy',
} as const

const INCOME_FIELDS = {
  TOTAL_REVENUE: 'totalRevenue',
  REVENUE: 'revenue',
  NET_INCOME: 'nIncome',
  NET_INCOME_TO_SHAREHOLDERS: 'nIncomeAttrP',
  OPERATING_PROFIT: 'operateProfit',
  TOTAL_PROFIT: 'totalProfit',
  BASIC_EPS: 'basicEps',
  DILUTED_EPS: 'dilutedEps',
} as const

type Statement<Field extends string> = { endDate: string; annDate?: string | null; fAnnDate?: string | null } & {
  [field in Field]?: number | null
}

type Reader<Fields extends Record<string, string>> = (
  symbol: StockInfo,
  periodCount: number,
) => Promise<readonly Statement<Fields[keyof Fields]>[]>

interface FinancialReaders {
  fetchFinaIndicatorsWithFallback: Reader<typeof INDICATOR_FIELDS>
  fetchIncomeStatementsWithFallback: Reader<typeof INCOME_FIELDS>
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
    readers.fetchFinaIndicatorsWithFallback(symbol, PERIOD_COUNT).catch(() => []),
    readers.fetchIncomeStatementsWithFallback(symbol, PERIOD_COUNT).catch(() => []),
  ])
  const series = [...seriesOf(indicators, INDICATOR_FIELDS), ...seriesOf(statements, INCOME_FIELDS)]
  return series.length > 0 ? Object.fromEntries(series) : undefined
}

/** A statement without an announcement date is left out: at its quarter's end nobody knew it yet. */
function seriesOf<Field extends string>(records: readonly Statement<Field>[], fields: Record<string, Field>) {
  const announced = records
    .map((record) => ({ record, endDate: record.endDate, annDate: record.annDate || record.fAnnDate || '' }))
    .filter(({ annDate }) => !Number.isNaN(dayOfDateKey(annDate)))
    .sort((a, b) => dayOfDateKey(a.annDate) - dayOfDateKey(b.annDate) || a.endDate.localeCompare(b.endDate))
  return Object.entries(fields).flatMap(([id, field]) => {
    const points = announced.flatMap(({ record, endDate, annDate }) => {
      const value: unknown = record[field]
      return isFiniteNumber(value) ? { endDate, annDate, value } : []
    })
    return points.length > 0 ? [[`${id}:FQ`, points] as const] : []
  })
}
