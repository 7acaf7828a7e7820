import type { HoldingDayField, HoldingDayRow } from '#packages/core/review/records/HoldingDay.ts'

/** A row with what the service remembers of its origin. */
export interface StoredRow extends HoldingDayRow {
  /** What the user has said holds against every reading. */
  given?: HoldingDayField[]
}

const READ_FIELDS = ['quantity', 'cost', 'price', 'marketValue', 'pnl'] as const
/** These two enter the ledger. */
const BOOKED_FIELDS = ['quantity', 'cost'] as const

/** Overlapping pictures show some positions twice. Without a symbol, a row is known by its name. */
export function joinRows(before: readonly StoredRow[], shown: readonly StoredRow[]): StoredRow[] {
  const joined = [...before]
  for (const row of shown) {
    const place = joined.findIndex(
      (own) => (own.symbol !== undefined && own.symbol === row.symbol) || (!own.symbol && own.name === row.name),
    )
    const known = joined[place]
    if (known) joined[place] = joinReadings(known, row)
    else joined.push(row)
  }
  return joined
}

/** Nothing says which of two readings is right, so the user does. */
function joinReadings(known: StoredRow, next: StoredRow): StoredRow {
  const joined: StoredRow = { ...next, ...known }
  const conflict = new Map((known.conflict ?? []).map((own) => [own.field, own]))
  for (const field of READ_FIELDS) {
    const [old, value] = [known[field], next[field]]
    const isGiven = known.given?.some((own) => own === field)
    if (isGiven || value === undefined) continue
    const values = conflict.get(field)?.values ?? (old === undefined ? [] : [String(old)])
    if (!values.includes(String(value))) values.push(String(value))
    if (values.length > 1) conflict.set(field, { field, values })
    joined[field] = value
  }
  const missing = new Set<HoldingDayField>(joined.symbol ? [] : ['symbol'])
  for (const field of BOOKED_FIELDS) {
    if (conflict.has(field)) delete joined[field]
    if (joined[field] === undefined) missing.add(field)
  }
  return {
    ...joined,
    missing: missing.size > 0 ? [...missing] : undefined,
    conflict: conflict.size > 0 ? [...conflict.values()] : undefined,
  }
}
