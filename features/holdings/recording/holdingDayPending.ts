import {
  isComplete,
  type HoldingDay,
  type HoldingDayAbsentItem,
  type HoldingDayRow,
} from '#packages/core/review/records/HoldingDay.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { isSoldInLedger } from './applyHoldingDayImport.ts'

/** What the recording asks the user, one thing at a time. */
export type HoldingDayPrompt =
  | { kind: 'price'; items: readonly HoldingDayAbsentItem[] }
  | { kind: 'code'; row: HoldingDayRow; index: number }
  | { kind: 'fill'; field: 'quantity' | 'cost'; count: number; row: HoldingDayRow; index: number }
  | { kind: 'cut'; text: string }
  | { kind: 'absent'; items: readonly HoldingDayAbsentItem[] }

/** What a draft still needs. The prices of sold positions are asked for elsewhere, since only a confirmation needs them. */
export function holdingDayPending(
  { day, rows, issues, absent }: HoldingDay,
  cutDismissed: boolean,
  holdings: readonly Holding[],
): HoldingDayPrompt | null {
  const missingOf = ({ missing = [] }: HoldingDayRow) => missing
  const unnamed = rows.findIndex((row) => missingOf(row).includes('symbol'))
  if (unnamed >= 0) return { kind: 'code', row: rows[unnamed]!, index: unnamed }
  const index = rows.findIndex((row) => missingOf(row).length > 0)
  if (index >= 0) {
    const row = rows[index]!
    const field = missingOf(row).includes('quantity') ? 'quantity' : 'cost'
    return { kind: 'fill', field, count: rows.flatMap(missingOf).length, row, index }
  }
  const cut = issues.find(({ code }) => code === 'maybe_cut')
  if (cut && !cutDismissed) return { kind: 'cut', text: cut.text }
  const items = absent.filter(({ symbol }) => !isSoldInLedger(day, symbol, holdings))
  return items.length > 0 ? { kind: 'absent', items } : null
}

/** Whether a draft may be confirmed without asking anything. Positions that it lacks are never sold unasked. */
export function isReadyToConfirm(day: HoldingDay, cutDismissed: boolean, holdings: readonly Holding[]): boolean {
  return day.status === 'draft' && isComplete(day) && holdingDayPending(day, cutDismissed, holdings) === null
}
