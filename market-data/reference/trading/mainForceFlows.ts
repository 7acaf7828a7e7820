// What the large orders of a mainland share have bought and sold. Each screen has a "main force" of its own:
// - the boards of `boardDetail.ts` show the dataset's own net amount, which counts orders of every size;
// - the holdings' industries count large orders and the largest (`summarizeMainForceFlow`);
// - the chip card counts only the largest (`mainForceFlowPercent`).
import type { fetchMoneyFlowSeriesWithFallback } from './tradingStatistics.ts'

type FlowRecord = Awaited<ReturnType<typeof fetchMoneyFlowSeriesWithFallback>>[number]

/** In yuan per unit of the moneyflow dataset. */
const WAN = 10_000

export const MAIN_FORCE_WINDOW_DAYS = 30

const SIZES = ['Sm', 'Md', 'Lg', 'Elg'] as const

/** How much more the largest orders bought than sold, in percent of all that was traded. */
export function mainForceFlowPercent(
  records: readonly FlowRecord[],
  window = MAIN_FORCE_WINDOW_DAYS,
): { pct: number; daysUsed: number } | null {
  const days = records.slice(-window).flatMap((record) => {
    const amounts = SIZES.flatMap((size) => [record[`buy${size}Amount`], record[`sell${size}Amount`]])
    const known = amounts.filter((amount) => amount !== null)
    return known.length === amounts.length
      ? [{ net: record.buyElgAmount! - record.sellElgAmount!, total: sumOf(known) }]
      : []
  })
  const total = sumOf(days.map((day) => day.total))
  return total > 0 ? { pct: (100 * sumOf(days.map((day) => day.net))) / total, daysUsed: days.length } : null
}

export interface MainForceFlow {
  /** In yuan. */
  net: number
  tradeDate: string
}

/** What large orders have bought less what they have sold on the latest day, in yuan. */
export function summarizeMainForceFlow(days: readonly FlowRecord[]): MainForceFlow | null {
  const latest = days.at(-1)
  if (!latest) return null
  const { tradeDate, buyLgAmount, sellLgAmount, buyElgAmount, sellElgAmount } = latest
  if (buyLgAmount === null || sellLgAmount === null || buyElgAmount === null || sellElgAmount === null) return null
  return { tradeDate, net: (buyLgAmount - sellLgAmount + buyElgAmount - sellElgAmount) * WAN }
}

const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0)
