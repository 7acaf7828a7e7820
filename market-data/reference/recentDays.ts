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
 * Looks back from today for the latest day of a dataset that has rows. A day whose read fails is passed over. When no
 * day has rows, the last of these failures is thrown, and without one the answer is null.
 */
export async function findLatestDay(dataset: string, daysBack: number): Promise<DayOfRows | null> {
  let failure: unknown
  for (let back = 0; back <= daysBack; back++) {
    const tradeDate = dateDaysAgo(back)
    try {
      const rows = await fetchReferenceDataset(dataset, tradeDate)
      if (rows.length > 0) return { tradeDate, rows }
    } catch (error) {
      failure = error
    }
  }
  if (failure !== undefined) throw failure
  return null
}
