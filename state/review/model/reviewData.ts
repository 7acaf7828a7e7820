// What a question to the agent tells about the review that it comes from. Empty members are left out.
import {
  clipEntryText,
  normalizeEntryCount,
  normalizeEntryDate,
  roundEntryNumber,
} from '#packages/core/agent/entryChecks.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { dateOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedWallTimeToMs } from '#packages/core/markets/zones/zonedDate.ts'
import type { Holding, LedgerTrade } from '#packages/core/review/ledger/Holding.ts'

/**
 * Holds for buys and sells separately, so a trade tells at most twelve fills.
 */
const MAX_FILLS = 6
const PRICE_DECIMALS = 6

interface Fill {
  timeMs: number
  price: number
}

export interface ReviewAskContext {
  kind: 'review'
  view: 'step' | 'recap' | 'trade'
  /** "YYYY-MM-DD" */
  date: string
  step?: string
  recap?: { count: number }
  trade?: {
    instrumentId?: string
    symbol: { code: string; market?: string }
    holdingId?: string
    buys: Fill[]
    sells: Fill[]
  }
  /**
   * Because of this, the compiler accepts a misspelled member as a further field.
   */
  [field: string]: unknown
}

type FillSource = Pick<LedgerTrade, 'date' | 'time' | 'price'>
type AskedHolding = Pick<Holding, 'symbol'> & Partial<Pick<Holding, 'id' | 'instrumentId' | 'market' | 'type'>>

export function buildReviewStepAskContext({ date, step }: { date: string; step?: string }): ReviewAskContext | null {
  const day = normalizeEntryDate(date)
  // Spreading an empty or undefined step adds nothing, so the key is absent rather than empty.
  return day ? { kind: 'review', view: 'step', date: day, ...(step && { step }) } : null
}

export function buildReviewRecapAskContext({ date, count }: { date: string; count: number }): ReviewAskContext | null {
  const day = normalizeEntryDate(date)
  return day ? { kind: 'review', view: 'recap', date: day, recap: { count: normalizeEntryCount(count) } } : null
}

export function buildReviewTradeAskContext(asked: {
  date: string
  holding: AskedHolding
  buys: readonly FillSource[]
  sells: readonly FillSource[]
}): ReviewAskContext | null {
  const { holding } = asked
  const date = normalizeEntryDate(asked.date)
  const code = clipEntryText(holding.symbol, 24)
  // A question needs a real day and a symbol. The other texts are optional, and a fill that can't
  // be placed costs only itself.
  if (!date || !code) return null
  const instrumentId = clipEntryText(holding.instrumentId, 191)
  const holdingId = clipEntryText(holding.id, 64)
  const market = clipEntryText(holding.market, 8)
  const trade = {
    ...(instrumentId && { instrumentId }),
    symbol: { code, ...(market && { market }) },
    ...(holdingId && { holdingId }),
    buys: fillsOf(asked.buys, holding),
    sells: fillsOf(asked.sells, holding),
  }
  return { kind: 'review', view: 'trade', date, trade }
}

/**
 * Keeps the order in which the fills were given; nothing is sorted here, so "first" means first in
 * the ledger's list as passed.
 */
function fillsOf(fills: readonly FillSource[], holding: AskedHolding): Fill[] {
  const placed = fills.flatMap(({ date, time, price }): Fill[] => {
    const timeMs = fillTimeMs(date, time, holding)
    // Written as a negation because NaN fails every comparison: `timeMs < 0` would let a fill
    // without a real date through.
    if (!(timeMs >= 0) || !isFiniteNumber(price)) return []
    return [{ timeMs, price: roundEntryNumber(price, PRICE_DECIMALS) }]
  })
  // The cut comes after the dropping, so an unusable fill takes no place: of ten fills with one
  // bad date, nine remain and six are told.
  return placed.slice(0, MAX_FILLS)
}

/** NaN for a date that doesn't exist. A fill without a time counts as made at midnight. */
function fillTimeMs(date: string, time: string | undefined, { market, type, symbol }: AskedHolding): number {
  const day = dayOfDateKey(normalizeEntryDate(date) ?? '')
  if (Number.isNaN(day)) return NaN
  // The pattern is tied only to the start, so "09:30:15" gives 9 and 30 and loses its seconds.
  // Without a match both parts default to 0.
  const [, hours = 0, minutes = 0] = /^(\d\d?):(\d\d)/.exec(time ?? '') ?? []
  // Minutes since midnight, with each part clamped on its own: "25:75" becomes 23:59, which is
  // 1439, and stays on the same day.
  const minute = clamp(Number(hours), 0, 23) * 60 + clamp(Number(minutes), 0, 59)
  // The time is read on the clock of the holding's market, not of the device. Minute 1439 of
  // 2026-03-02 for a US stock is 23:59 at UTC−5.
  return zonedWallTimeToMs(dateOfDay(day), minute, marketTimeZone({ market, type, code: symbol }))
}
