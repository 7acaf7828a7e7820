// What the form of a ledger entry holds, and what becomes of it.
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { noteTextOf, withNoteText } from '#packages/core/review/ledger/bookSnapshots.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import {
  holdingCurrency,
  tradeKindOf,
  type Holding,
  type LedgerTrade,
  type TradeKind,
  type TradeSide,
  ledgerTradesOf,
} from '#packages/core/review/ledger/Holding.ts'
import { faultOfChange, type LedgerError } from '#packages/core/review/ledger/validateLedger.ts'
import { parseHoldingNumber, toFieldText } from '#features/holdings/holdingNumbers.ts'

/** A holding that is still to be made has no id. */
export type FormHolding = Pick<Holding, 'symbol' | 'name' | 'market'> & Partial<Holding>

export type AmountField = 'price' | 'quantity' | 'fees' | 'cashAmount'

/** All numbers stay texts while they are edited. */
export interface TradeFields extends Record<AmountField, string> {
  kind: TradeKind
  side: TradeSide
  date: string
  time: string
  note: string
  accountName: string
  thesis: string
}

/** The amounts that an entry of each kind has. All others are 0. */
export const AMOUNT_FIELDS: Record<TradeKind, readonly AmountField[]> = {
  trade: ['price', 'quantity', 'fees'],
  opening: ['price', 'quantity'],
  dividend: ['cashAmount', 'fees'],
  adjustment: ['quantity'],
}

const USUAL_QUANTITY = '100'
const TRADED_TYPES = ['stock', 'hk_stock', 'us_stock', 'etf', 'fund']

export function startFields(
  holding: FormHolding,
  trade: LedgerTrade | undefined,
  start: Pick<TradeFields, 'kind' | 'side' | 'date'>,
): TradeFields {
  const { accountName = '', thesis = '' } = holding
  const own = { accountName, thesis }
  if (!trade)
    return { ...start, ...own, time: '', price: '', quantity: USUAL_QUANTITY, fees: '0', cashAmount: '', note: '' }
  const { side, date, time = '', price, quantity, fees = 0, cashAmount = 0, note } = trade
  return {
    ...own,
    kind: tradeKindOf(trade),
    side,
    date,
    time,
    price: toFieldText(price),
    quantity: toFieldText(quantity),
    fees: toFieldText(fees),
    cashAmount: toFieldText(cashAmount),
    note: noteTextOf(note),
  }
}

/** The entry that the fields describe, or null while one of its amounts is no number. An empty amount is 0. */
export function readTrade(fields: TradeFields, id: string, edited?: LedgerTrade): LedgerTrade | null {
  const { kind, side, date, time, note } = fields
  const amountOf = (field: AmountField) => {
    if (!AMOUNT_FIELDS[kind].includes(field) || !fields[field].trim()) return 0
    return parseHoldingNumber(fields[field]) ?? NaN
  }
  const [price, quantity, fees, cashAmount] = [
    amountOf('price'),
    amountOf('quantity'),
    amountOf('fees'),
    amountOf('cashAmount'),
  ]
  if ([price, quantity, fees, cashAmount].some(Number.isNaN)) return null
  return {
    id,
    kind,
    side: kind === 'opening' || kind === 'dividend' ? 'buy' : side,
    date,
    ...(time && { time }),
    price,
    quantity,
    fees,
    ...(kind === 'dividend' && { cashAmount }),
    note: withNoteText(edited?.note, note.trim()),
    ...(edited?.bookNote && { bookNote: edited.bookNote }),
  }
}

/** The list with the entry in place of its earlier version, or at its end. */
export function withTrade(trades: readonly LedgerTrade[], entry: LedgerTrade): LedgerTrade[] {
  const isKnown = trades.some(({ id }) => id === entry.id)
  return isKnown ? trades.map((trade) => (trade.id === entry.id ? entry : trade)) : [...trades, entry]
}

/** What was held at the end of a day, leaving out the entry that is being edited. Without a day, all that is held. */
export function quantityHeldOn(trades: readonly LedgerTrade[], date: string, editedId: string): number {
  return computePositionFromTrades(
    trades.filter(({ id }) => id !== editedId),
    date || undefined,
  ).quantity
}

/** Mainland stocks and funds are held in whole units. */
export function isLotBoundInstrument({ market, type }: Pick<Holding, 'market' | 'type'>): boolean {
  return isAShareMarket(upperText(market)) && ['stock', 'etf'].includes(type || 'stock')
}

interface ChangedLedger {
  holding: FormHolding
  fields: TradeFields
  entry: LedgerTrade | null
  trades: readonly LedgerTrade[]
  /** All that the user has. */
  holdings: readonly Holding[]
  today: string
}

/** The first reason not to save. */
export function refusalOf({ holding, fields, entry, trades, holdings, today }: ChangedLedger): LedgerError | null {
  const { type } = holding
  if (type && !TRADED_TYPES.includes(type)) return { key: 'reviewFlow.tradeForm.instrumentUnsupported' }
  if (!entry) return { key: 'reviewFlow.tradeForm.invalidNumber' }
  if (isLotBoundInstrument(holding) && !Number.isInteger(entry.quantity)) {
    return { key: 'reviewFlow.tradeForm.quantityInteger' }
  }
  const fault = faultOfChange(ledgerTradesOf(holding), trades, today)
  if (fault) return fault
  const isTwin = (other: Holding) =>
    !other.deletedAt &&
    other.quantity > 0 &&
    accountKeyOf(other) === accountKeyOf({ ...holding, accountName: fields.accountName })
  return !holding.id && holdings.some(isTwin) ? { key: 'reviewFlow.tradeForm.accountDuplicate' } : null
}

/** Equal for two holdings of one instrument in one account. */
function accountKeyOf(holding: FormHolding): string {
  const { symbol, market, accountName = '' } = holding
  return [toQualifiedCode({ code: symbol, market }), holdingCurrency(holding), accountName.trim()].join('|')
}
