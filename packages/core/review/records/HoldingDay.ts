/**
 * What was held on one trading day, as the broker's own list showed it. Screenshots and the user's answers fill a draft.
 * Once confirmed, it is brought into the ledger.
 */
export interface HoldingDay {
  /** "YYYY-MM-DD" */
  day: string
  /** Every write names the revision that it was made from. */
  revision: number
  status: 'draft' | 'confirmed'
  rows: HoldingDayRow[]
  /** "maybe_cut" says that the list may go on below the screenshot, and "foreign" which shares were left out of it. */
  issues: { code: 'maybe_cut' | 'foreign'; text: string }[]
  /** Positions of the last confirmed record that the rows lack. */
  absent: HoldingDayAbsentItem[]
  /** Symbols of positions in which the ledger says something else and is right, as the user has decided. */
  overruled?: string[]
  /** In milliseconds. Devices that bring the same record into the ledger give their entries the same ids by it. */
  confirmedAt?: number
}

export type HoldingDayField = 'symbol' | 'quantity' | 'cost'

export interface HoldingDayRow {
  /** With the market: "600519.SH". */
  symbol?: string
  name?: string
  quantity?: number
  cost?: number
  price?: number
  marketValue?: number
  pnl?: number
  /** When the position first appeared in the records, and when its size last changed. */
  firstAt?: string
  changedAt?: string
  /** No screenshot of the day showed it, but the user still holds it. The figures are those of an earlier record. */
  isKept?: boolean
  /** The day was confirmed with the row before, and no screenshot has shown it since. */
  isEarlier?: boolean
  /** What the user has to give. */
  missing?: HoldingDayField[]
  /** "ai_unverified" marks an instrument that was found by a name with a misread character. */
  symbolSource?: 'ai_unverified'
  /** Fields that two screenshots show differently. */
  conflict?: { field: string; values: string[] }[]
  /** Instruments that the row may mean. */
  candidates?: { symbol: string; name: string }[]
}

export interface HoldingDayAbsentItem {
  symbol: string
  name: string
  quantity: number
  cost: number
  /** Whether the last record had read the position or the user had kept it. */
  from: 'shot' | 'snapshot'
  lastDay: string | null
}

/** How a confirmed day differs from the record before it. */
export interface HoldingDayDiff {
  added: { symbol: string }[]
  cleared: { symbol: string; name: string; quantity: number; cost: number }[]
  increased: HoldingDayMove[]
  reduced: HoldingDayMove[]
  costChanged: { symbol: string }[]
}

export interface HoldingDayMove {
  symbol: string
  from: number
  to: number
}

/** The mainland's stocks and funds. The days are its trading days, so positions elsewhere have no place in them. */
export function isHoldingDaySymbol(symbol: string | undefined): boolean {
  return /^\d{6}\.(?:SH|SZ|BJ)$/.test(symbol ?? '')
}

/** Whether nothing is left that the user has to give. A list without a row may still tell what was sold. */
export function isComplete({ rows, absent }: Pick<HoldingDay, 'rows' | 'absent'>): boolean {
  return rows.length + absent.length > 0 && rows.every(({ missing = [] }) => missing.length === 0)
}
