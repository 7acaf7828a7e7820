import type { fetchChipPerfWithFallback } from '#market-data/reference/trading/tradingStatistics.ts'

export type ChipRecord = Awaited<ReturnType<typeof fetchChipPerfWithFallback>>[number]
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
