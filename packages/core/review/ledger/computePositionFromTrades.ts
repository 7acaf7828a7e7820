import { Decimal } from '#packages/core/math/Decimal.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { tradeKindOf, type LedgerTrade } from './Holding.ts'
import { compareLedgerTrades } from './ledgerOrder.ts'

/** What a ledger amounts to. A cycle is a stretch from holding nothing to holding nothing again. */
export interface LedgerPosition {
  quantity: number
  /** What the units held have cost, with fees. */
  costBasis: number
  /** 0 when nothing is held. */
  avgCost: number
  realizedPnl: number
  dividends: number
  fees: number
  /** The sum of all cash received and paid. */
  cashFlow: number
  /** When the present cycle began with a purchase. Null when nothing is held, or when it began with an opening entry. */
  firstBuyDate: string | null
  /** When the present cycle began. */
  cycleStart: string | null
  /** The number of cycles begun. */
  cycle: number
  openingDate: string | null
  /** The first entry that can't be right, such as a sale of more than was held. */
  invalidTrade: LedgerTrade | null
  /** The cash that each entry brought in, by its id. */
  deltas: ReadonlyMap<string, number>
  /** The sales after which nothing was held. */
  clearingIds: ReadonlySet<string>
}

/** A ledger in its order, and the positions after its first so many entries. */
interface Replayed {
  sorted: readonly LedgerTrade[]
  positions: Map<number, LedgerPosition>
}

/**
 * Screens ask for the same positions on every tick of a price. A list of trades is never changed in place, so what it
 * amounts to is worked out once. Most days have no entry, and share their position with the day before.
 */
const replayed = new WeakMap<readonly LedgerTrade[], Replayed>()

/**
 * Replays a long ledger with a pause between any two steps. What it amounts to is then known to
 * `computePositionFromTrades`, so whoever needs it without a wait gets it at once.
 */
export function* replayInSteps(trades: readonly LedgerTrade[]): Generator<undefined, void> {
  const sorted = trades.toSorted(compareLedgerTrades)
  const replay = new Replay()
  for (const [index, trade] of sorted.entries()) {
    replay.take(trade)
    if (index % TRADES_PER_STEP === 0) yield
  }
  replayed.set(trades, { sorted, positions: new Map([[sorted.length, replay.position()]]) })
}

/** Replays a ledger, up to the end of the cutoff date when there is one. A wrong entry is reported and never throws. */
export function computePositionFromTrades(trades: readonly LedgerTrade[], cutoffDate?: string): LedgerPosition {
  let ledger = replayed.get(trades)
  if (!ledger || ledger.sorted.length !== trades.length) {
    ledger = { sorted: trades.toSorted(compareLedgerTrades), positions: new Map() }
    replayed.set(trades, ledger)
  }
  const { sorted, positions } = ledger
  let count = sorted.length
  if (cutoffDate !== undefined) while (count > 0 && sorted[count - 1]!.date > cutoffDate) count--
  let position = positions.get(count)
  if (!position) {
    const replay = new Replay()
    for (let index = 0; index < count; index++) replay.take(sorted[index]!)
    position = replay.position()
    positions.set(count, position)
  }
  return position
}

const TRADES_PER_STEP = 50
const ZERO = new Decimal(0)

class Replay {
  private quantity = ZERO
  private costBasis = ZERO
  private realizedPnl = ZERO
  private dividends = ZERO
  private fees = ZERO
  private cashFlow = ZERO
  private firstBuyDate: string | null = null
  private cycleStart: string | null = null
  private cycle = 0
  private openingDate: string | null = null
  private invalidTrade: LedgerTrade | null = null
  private readonly deltas = new Map<string, number>()
  private readonly clearingIds = new Set<string>()

  take(trade: LedgerTrade): void {
    if (!hasSoundNumbers(trade)) return this.report(trade)
    const kind = tradeKindOf(trade)
    if (kind === 'adjustment' && !this.adjust(trade)) return this.report(trade)
    const delta = kind === 'dividend' ? this.receive(trade) : kind === 'adjustment' ? ZERO : this.trade(trade)
    if (trade.fees) this.fees = this.fees.plus(trade.fees)
    if (delta !== ZERO) this.cashFlow = this.cashFlow.plus(delta)
    this.deltas.set(trade.id, delta.toNumber())
  }

  position(): LedgerPosition {
    const { quantity, costBasis, firstBuyDate, cycleStart, cycle, openingDate, invalidTrade, deltas } = this
    return {
      quantity: quantity.toNumber(),
      costBasis: costBasis.toNumber(),
      avgCost: quantity.gt(0) ? costBasis.div(quantity).toNumber() : 0,
      realizedPnl: this.realizedPnl.toNumber(),
      dividends: this.dividends.toNumber(),
      fees: this.fees.toNumber(),
      cashFlow: this.cashFlow.toNumber(),
      firstBuyDate,
      cycleStart,
      cycle,
      openingDate,
      invalidTrade,
      deltas,
      clearingIds: this.clearingIds,
    }
  }

  private report(trade: LedgerTrade): void {
    this.invalidTrade ??= trade
  }

  private receive({ cashAmount = 0, fees = 0 }: LedgerTrade): Decimal {
    const delta = new Decimal(cashAmount).minus(fees)
    this.dividends = this.dividends.plus(delta)
    return delta
  }

  /** Returns false when there is nothing to adjust, or when nothing would remain. */
  private adjust({ side, quantity }: LedgerTrade): boolean {
    const next = side === 'buy' ? this.quantity.plus(quantity) : this.quantity.minus(quantity)
    if (this.quantity.lte(0) || next.lte(0)) return false
    this.quantity = next
    return true
  }

  private trade(trade: LedgerTrade): Decimal {
    if (trade.quantity === 0 || trade.price === 0) return ZERO
    return trade.side === 'buy' ? this.buy(trade) : this.sell(trade)
  }

  private buy(trade: LedgerTrade): Decimal {
    const { date, quantity, price, fees = 0 } = trade
    const isOpening = trade.kind === 'opening'
    if (this.quantity.isZero()) {
      this.cycle++
      this.cycleStart = date
      this.firstBuyDate = isOpening ? null : date
    }
    if (isOpening) this.openingDate = date
    const cost = new Decimal(quantity).times(price).plus(fees)
    this.quantity = this.quantity.plus(quantity)
    this.costBasis = this.costBasis.plus(cost)
    return isOpening ? ZERO : cost.neg()
  }

  private sell(trade: LedgerTrade): Decimal {
    const { quantity, price, fees = 0 } = trade
    if (this.quantity.lt(quantity)) this.report(trade)
    const isFlat = this.quantity.isZero()
    const sold = Decimal.min(quantity, this.quantity)
    const released = isFlat ? ZERO : this.costBasis.times(sold).div(this.quantity)
    const delta = sold.times(price).minus(fees)
    this.realizedPnl = this.realizedPnl.plus(delta).minus(released)
    this.quantity = this.quantity.minus(sold)
    this.costBasis = this.costBasis.minus(released)
    if (this.quantity.isZero()) {
      this.costBasis = ZERO
      this.firstBuyDate = null
      this.cycleStart = null
      if (!isFlat) this.clearingIds.add(trade.id)
    }
    return delta
  }
}

function hasSoundNumbers({ quantity, price, fees = 0, cashAmount = 0 }: LedgerTrade): boolean {
  return [quantity, price, fees].every((value) => isFiniteNumber(value) && value >= 0) && isFiniteNumber(cashAmount)
}
