import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { dateDaysAgo } from './columns.ts'
import { fetchReferenceDataset } from './referenceClient.ts'

/**
 * So many calendar days back there is always a trading day with figures, even on the morning after the longest holiday:
 * the Spring Festival of 2026 closed the markets for ten days.
 */
export const RECENT_DAYS = 15

interface DayOfRows {
  /** The date is written YYYYMMDD. */
  tradeDate: string
  rows: ReferenceRow[]
}

/**
 * Looks back from today for the latest day of a dataset that has rows. A day whose read fails is passed over. Two in a row
 * mean that the service itself fails, and it is not asked for further days. When no day was found, the last failure is
 * thrown, and without one the answer is null.
 */
export async function findLatestDay(dataset: string, daysBack: number): Promise<DayOfRows | null> {
  let failure: unknown
  let failuresInRow = 0
  for (let back = 0; back <= daysBack && failuresInRow < 2; back++) {
    const tradeDate = dateDaysAgo(back)
    try {
      const rows = await fetchReferenceDataset(dataset, tradeDate)
      if (rows.length > 0) return { tradeDate, rows }
      failuresInRow = 0
    } catch (error) {
      failure = error
      failuresInRow++
    }
  }
  if (failure !== undefined) throw failure
  return null
}
