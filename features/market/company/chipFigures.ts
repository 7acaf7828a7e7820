import type {
  fetchChipPerfWithFallback,
  fetchMoneyFlowSeriesWithFallback,
} from '#market-data/reference/trading/tradingStatistics.ts'

export type ChipRecord = Awaited<ReturnType<typeof fetchChipPerfWithFallback>>[number]
type FlowRecord = Awaited<ReturnType<typeof fetchMoneyFlowSeriesWithFallback>>[number]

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

const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0)

export type ChipScope = 'all' | 'main'
export type ChipLevel = '90' | '70'

/** The prices between which so many of the shares were bought. The main force has no narrow band. */
export function chipPriceBand(
  record: ChipRecord,
  scope: ChipScope,
  level: ChipLevel,
): { low: number; high: number } | null {
  if (scope === 'main' && level === '70') return null
  if (scope === 'all' && level === '90') return { low: record.cost5pct, high: record.cost95pct }
  return { low: record.cost15pct, high: record.cost85pct }
}
