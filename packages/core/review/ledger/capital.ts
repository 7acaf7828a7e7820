import { decimalSum } from '#packages/core/math/Decimal.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { computePositionFromTrades, type LedgerPosition } from './computePositionFromTrades.ts'
import { ledgerTradesOf, tradeKindOf, type Holding, type LedgerTrade } from './Holding.ts'
import { compareLedgerTrades, createdAtOf } from './ledgerOrder.ts'

/** The id of the entry as which the initial capital travels. */
export const INITIAL_CAPITAL_ID = 'cap-init'

/** One movement of the user's own money. */
export interface CapitalEntry {
  id: string
  /** "YYYY-MM-DD" */
  date: string
  /** When it was made, in milliseconds. */
  ts: number
  type: 'deposit' | 'withdraw' | 'init'
  /** Below zero for a withdrawal. */
  amount: number
  note?: string
}

export interface CapitalTimelineRow {
  id: string
  /** Empty for the initial capital. */
  date: string
  ts: number
  kind: 'init' | 'deposit' | 'withdraw' | 'buy' | 'sell' | 'clear' | 'dividend'
  symbol?: string
  name?: string
  delta: number
  note: string
  balanceAfter: number
}

/** What becomes of a guest's initial capital in an account that has one: the sum of both stays what it was. */
export function toDeposit(initial: CapitalEntry): CapitalEntry {
  return { ...initial, id: `cap-${initial.ts}-guest`, type: initial.amount < 0 ? 'withdraw' : 'deposit' }
}

type MovingHolding = Pick<Holding, 'symbol' | 'name' | 'market' | 'trades' | 'deletedAt'>

/** Every movement of cash, oldest first. `initialNote` stands beside the initial capital. */
export function buildCapitalTimeline(
  initialCapital: number,
  entries: readonly CapitalEntry[],
  holdings: readonly MovingHolding[],
  initialNote = '',
): CapitalTimelineRow[] {
  if (!initialCapital && entries.length === 0 && holdings.length === 0) return []
  const rows: Omit<CapitalTimelineRow, 'balanceAfter'>[] = [
    { id: INITIAL_CAPITAL_ID, date: '', ts: 0, kind: 'init', delta: amountOf(initialCapital), note: initialNote },
    ...entries.map(({ id, date, ts, type, amount, note = '' }) => {
      return { id, date, ts, kind: type, delta: amountOf(amount), note }
    }),
    ...holdings.filter(({ deletedAt }) => !deletedAt).flatMap(tradeRowsOf),
  ]
  rows.sort((a, b) => (a.date === b.date ? a.ts - b.ts : a.date < b.date ? -1 : 1))
  let balance = 0
  return rows.map((row) => ({ ...row, balanceAfter: (balance = decimalSum(balance, row.delta)) }))
}

/** The initial capital with all deposits and withdrawals. */
export function totalCapitalOf(initialCapital: number, entries: readonly CapitalEntry[]): number {
  return entries.reduce((sum, { amount }) => decimalSum(sum, amountOf(amount)), amountOf(initialCapital))
}

/** The last balance of the timeline. */
export function estimateCashBalance(
  initialCapital: number,
  entries: readonly CapitalEntry[],
  holdings: readonly Pick<Holding, 'trades' | 'deletedAt'>[],
): number {
  return holdings
    .filter(({ deletedAt }) => !deletedAt)
    .reduce(
      (sum, holding) => decimalSum(sum, computePositionFromTrades(ledgerTradesOf(holding)).cashFlow),
      totalCapitalOf(initialCapital, entries),
    )
}

/**
 * How far below zero the trades, and the withdrawals at the end of their days, would have taken an empty account. Nobody
 * recorded in which order one day's trades of several holdings were made, so those that brought in money come first.
 */
export function requiredCapitalOf(
  holdings: readonly Pick<Holding, 'trades' | 'deletedAt'>[],
  entries: readonly CapitalEntry[] = [],
): number {
  const trading = holdings.filter(({ deletedAt }) => !deletedAt).flatMap((holding) => dailyMovesOf(holding))
  const withdrawals = entries
    .filter(({ amount }) => amount < 0)
    .map(({ date, amount }): DayMoves => ({ date, deltas: [amount], sum: amount, isWithdrawal: true }))
  let cash = 0
  let lowest = 0
  for (const { deltas } of [...trading, ...withdrawals].sort(compareMoves)) {
    for (const delta of deltas) {
      cash = decimalSum(cash, delta)
      lowest = Math.min(lowest, cash)
    }
  }
  return Math.abs(lowest)
}

/** The least initial capital with which the cash never falls below zero. Deposits lower it. */
export function lowestInitialCapital(
  entries: readonly CapitalEntry[],
  holdings: readonly Pick<Holding, 'trades' | 'deletedAt'>[],
): number {
  const deposits = entries.filter(({ amount }) => amount > 0).map(({ amount }) => amount)
  return Math.max(0, decimalSum(requiredCapitalOf(holdings, entries), -sumOf(deposits)))
}

/** The cash that one holding moved on one day, entry by entry, or one withdrawal. */
interface DayMoves {
  date: string
  deltas: number[]
  sum: number
  isWithdrawal: boolean
}

function dailyMovesOf(holding: Pick<Holding, 'trades'>): DayMoves[] {
  const trades = ledgerTradesOf(holding)
  const { deltas } = computePositionFromTrades(trades)
  const days: DayMoves[] = []
  for (const { id, date } of trades.toSorted(compareLedgerTrades)) {
    if (days.at(-1)?.date !== date) days.push({ date, deltas: [], sum: 0, isWithdrawal: false })
    const day = days.at(-1)!
    const delta = deltas.get(id) ?? 0
    day.deltas.push(delta)
    day.sum = decimalSum(day.sum, delta)
  }
  return days
}

function compareMoves(a: DayMoves, b: DayMoves): number {
  if (a.date !== b.date) return a.date < b.date ? -1 : 1
  return Number(a.isWithdrawal) - Number(b.isWithdrawal) || b.sum - a.sum
}

function tradeRowsOf(holding: MovingHolding): Omit<CapitalTimelineRow, 'balanceAfter'>[] {
  const trades = ledgerTradesOf(holding)
  const position = computePositionFromTrades(trades)
  return trades.flatMap((trade) => {
    const delta = position.deltas.get(trade.id)
    if (!delta) return []
    const { id, date, note = '' } = trade
    const { symbol, name, market } = holding
    return { id, date, ts: timeOf(trade, market), kind: kindOf(trade, position), symbol, name, delta, note }
  })
}

function kindOf(trade: LedgerTrade, { clearingIds }: LedgerPosition): CapitalTimelineRow['kind'] {
  if (tradeKindOf(trade) === 'dividend') return 'dividend'
  if (trade.side === 'buy') return 'buy'
  return clearingIds.has(trade.id) ? 'clear' : 'sell'
}

/** When the trade was made, or when it was written down if it has no time. */
function timeOf(trade: LedgerTrade, market: string): number {
  const [hours, minutes] = (trade.time ?? '').split(':').map(Number)
  if (minutes === undefined) return createdAtOf(trade)
  return instantOnDay(dayOfDateKey(trade.date), hours! * 60 + minutes, marketTimeZoneForMarket(market))
}

function sumOf(amounts: readonly number[]): number {
  return amounts.reduce(decimalSum, 0)
}

function amountOf(value: number): number {
  return isFiniteNumber(value) ? value : 0
}
