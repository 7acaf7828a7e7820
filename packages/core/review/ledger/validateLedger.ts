import { Decimal } from '#packages/core/math/Decimal.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { reviewMarketToday } from '#packages/core/review/reviewMarkets.ts'
import { computePositionFromTrades } from './computePositionFromTrades.ts'
import { TRADE_KINDS, tradeKindOf, type LedgerTrade } from './Holding.ts'
import { compareLedgerTrades } from './ledgerOrder.ts'

/** Why a ledger is refused: the key of its text, and the values in it. */
export interface LedgerError {
  key: string
  values?: Record<string, string>
}

const MAX_AMOUNT = 1e12
export const LEDGER_DECIMALS = 8
const LAST_DECIMAL_PLACES = 10 ** LEDGER_DECIMALS
/** Up to here, a number times 10 to the 8th is still exact as a float. */
const MAX_QUICK_AMOUNT = 9e7
const TIME = /^([01]\d|2[0-3]):[0-5]\d(:[0-5]\d)?$/

/** Returns the first fault of an entry. Callers who know the instrument's market give its own today. */
export function validateLedgerEntry(trade: LedgerTrade, latestDate = reviewMarketToday()): LedgerError | null {
  const code = entryFaultOf(trade, latestDate)
  return code ? { key: `reviewDomain.ledger.${code}` } : null
}

/** Returns the first fault of a ledger, such as a sale of more than was held. */
export function validateLedger(trades: readonly LedgerTrade[], latestDate = reviewMarketToday()): LedgerError | null {
  const ids = new Set<string>()
  let opening: LedgerTrade | undefined
  let openings = 0
  for (const trade of trades) {
    const fault = validateLedgerEntry(trade, latestDate)
    if (fault) return fault
    if (ids.has(trade.id)) return { key: 'reviewDomain.ledger.errorDuplicate' }
    ids.add(trade.id)
    if (trade.kind !== 'opening') continue
    opening = trade
    openings++
  }
  if (openings > 1) return { key: 'reviewDomain.ledger.errorMultipleOpening' }
  if (opening && trades.some((trade) => compareLedgerTrades(trade, opening) < 0)) {
    return { key: 'reviewDomain.ledger.errorOpeningOrder' }
  }
  const { invalidTrade } = computePositionFromTrades(trades)
  return invalidTrade && { key: 'reviewDomain.ledger.errorOversell', values: { date: invalidTrade.date } }
}

/**
 * The fault that a change brings into a ledger. One that was joined from two devices may sell too much already; then each
 * step that puts it right is let through, also one that isn't enough.
 */
export function faultOfChange(
  before: readonly LedgerTrade[],
  after: readonly LedgerTrade[],
  latestDate = reviewMarketToday(),
): LedgerError | null {
  const fault = validateLedger(after, latestDate)
  return fault && fault.key === validateLedger(before, latestDate)?.key ? null : fault
}

function entryFaultOf(trade: LedgerTrade, latestDate: string): string | undefined {
  const { id, side, date, time, price, quantity, fees = 0, cashAmount = 0 } = trade
  if (![price, quantity, fees, cashAmount].every(isStorable)) return 'errorPrecision'
  if (!id || !isDate(date) || date > latestDate) return 'errorDate'
  if (time && !TIME.test(time)) return 'errorTime'
  if (side !== 'buy' && side !== 'sell') return 'errorSide'
  const kind = tradeKindOf(trade)
  if (!isOneOf(kind, TRADE_KINDS)) return 'errorKind'
  if (fees < 0) return 'errorFees'
  if (kind === 'dividend') return cashAmount > 0 && price === 0 && quantity === 0 ? undefined : 'errorDividend'
  if (quantity <= 0) return 'errorQuantity'
  if (kind === 'adjustment') return price === 0 && fees === 0 ? undefined : 'errorAdjustment'
  if (kind === 'opening' && (side !== 'buy' || fees !== 0)) return 'errorOpening'
  return price > 0 ? undefined : 'errorPrice'
}

function isStorable(value: number): boolean {
  if (!isFiniteNumber(value) || Math.abs(value) > MAX_AMOUNT) return false
  if (Number.isInteger(value)) return true
  if (Math.abs(value) < MAX_QUICK_AMOUNT) return Math.round(value * LAST_DECIMAL_PLACES) / LAST_DECIMAL_PLACES === value
  return new Decimal(value).decimalPlaces() <= LEDGER_DECIMALS
}

function isDate(value: unknown): value is string {
  return typeof value === 'string' && /^\d{4}-/.test(value) && !Number.isNaN(dayOfDateKey(value))
}
