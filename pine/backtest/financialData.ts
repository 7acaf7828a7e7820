// What `request.financial` reads, made from the books of a company.
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { FinancialData } from '#pine/PineExecuteOptions.ts'

/** Ten years of quarters. */
export const FINANCIAL_PERIOD_COUNT = 40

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

/** One quarter. */
type Statement<Field extends string> = { endDate: string; annDate?: string | null; fAnnDate?: string | null } & {
  [field in Field]?: number | null
}

export type IndicatorRecord = Statement<(typeof INDICATOR_FIELDS)[keyof typeof INDICATOR_FIELDS]>
export type IncomeRecord = Statement<(typeof INCOME_FIELDS)[keyof typeof INCOME_FIELDS]>

/** Returns nothing for a company without figures. */
export function buildFinancialData(
  indicators: readonly IndicatorRecord[],
  statements: readonly IncomeRecord[],
): FinancialData | undefined {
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
