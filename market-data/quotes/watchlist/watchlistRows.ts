import { isHttpQuotable } from '#market-data/quotes/reads/Security.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

/** Chooses the rows that the stream serves: the active one, then the preferred ones, then the rest in their order. */
export function pickRealtimeTargets(
  rows: readonly StockInfo[],
  activeRow: StockInfo | null | undefined,
  { preferredTargets = rows, maxTargets }: { preferredTargets?: readonly StockInfo[]; maxTargets: number },
): StockInfo[] {
  const eligible = new Map(rows.filter(isHttpQuotable).map((row) => [canonicalSymbolKey(row), row]))
  const keys = new Set([activeRow, ...preferredTargets, ...rows].map(canonicalSymbolKey))
  return [...keys].flatMap((key) => eligible.get(key) ?? []).slice(0, Math.max(0, maxTargets))
}

/** Reads YYYYMMDD, or YYYY-MM-DD with or without a time, as YYYY-MM-DD. Returns nothing unless the date exists. */
export function normalizeDateText(text: unknown): string | undefined {
  const day = dayOfDateKey(/^\d{8}$|^\d{4}-\d\d-\d\d(?=$|[T ])/.exec(trimmedText(text))?.[0] ?? '')
  return Number.isNaN(day) ? undefined : dateKeyOfDay(day)
}
