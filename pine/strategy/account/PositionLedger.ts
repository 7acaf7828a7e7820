import { Decimal } from '#packages/core/math/Decimal.ts'
import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { ClosedTrade, ReportedFill } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { BarPrices } from '#pine/interpreter/run/PineRun.ts'
import type { FillTiming } from '#pine/strategy/orders/pricePath.ts'
import { createStrategyRuntime, type OpenTrade, type StrategyRuntime } from '#pine/strategy/StrategyRuntime.ts'
import { addQty, restOf, signOf } from './quantities.ts'

export interface StrategyFill extends ReportedFill, FillTiming {
  /** On an entry that reverses the position, the fee for closing the old one. It is no part of `commission` here. */
  reversalCloseCommission?: number
}

/** The open trades of one entry id, taken together. */
interface EntryComponent {
  qty: number
  /** The entry fees that no closed trade has taken over yet. */
  entryCommission: number
}

/**
 * The books of one strategy run: position, open and closed trades, cash and equity. The ledger decides nothing; it
 * books what the broker has filled. Money is worked out in decimals and stored as floats.
 *
 * The open trades are the one record of quantities. The position's size and each entry id's share are their sums, so
 * that the three can't drift apart.
 */
export class PositionLedger {
  private readonly runtime: StrategyRuntime
  private readonly entryComponents = new Map<string, EntryComponent>()
  private entryTimeForCurrentPos = 0
  private tradeCount = 0
  private peakEquity: number
  /** What a mark needs of the position. Making decimals is slow, so these are kept until the next fill. */
  private valuation: { exposure: Decimal; cost: Decimal; cash: Decimal } | undefined

  constructor(initialCapital: number, pointValue: number, tickSize: number) {
    this.runtime = createStrategyRuntime(initialCapital, pointValue, tickSize)
    this.peakEquity = initialCapital
  }

  /** Below 0 for a short position. */
  get positionSize(): number {
    return this.runtime.position_size
  }

  get positionAvgPrice(): number {
    return this.runtime.position_avg_price
  }

  get positionDirection(): TradeDirection | 'flat' {
    return this.positionSize > 0 ? 'long' : this.positionSize < 0 ? 'short' : 'flat'
  }

  /** Oldest first. */
  get openTrades(): readonly OpenTrade[] {
    return this.runtime._openTradesList
  }

  get closedTrades(): readonly ClosedTrade[] {
    return this.runtime._closedTradesList
  }

  getRuntimeRef(): Readonly<StrategyRuntime> {
    return this.runtime
  }

  /** The open quantity under an entry id. Without an id, that of the whole position. */
  getEntryQty(entryId?: string): number {
    return entryId === undefined ? Math.abs(this.positionSize) : (this.entryComponents.get(entryId)?.qty ?? 0)
  }

  applyFill(fill: StrategyFill): void {
    this.valuation = undefined
    if (fill.isExit) this.applyExitFill(fill)
    else this.applyEntryFill(fill)
  }

  /** A trade that was entered on this bar takes only the close: the rest of the bar after its fill is in already. */
  markTradeExcursions({ high, low, close }: BarPrices, barIndex: number): void {
    for (const trade of this.openTrades) {
      if (trade.entryBar < barIndex) widen(trade, high, low)
      else widen(trade, close, close)
    }
  }

  /** Values the position at a price. The drawdown is measured here only, never at a fill. */
  updateMark(price: number): void {
    const { runtime } = this
    if (!Number.isFinite(price) || (price === runtime._markPrice && this.valuation)) return
    const { exposure, cost, cash } = (this.valuation ??= this.prepareValuation())
    const value = this.positionSize === 0 ? undefined : exposure.times(price)
    runtime._markPrice = price
    runtime.equity = value ? value.plus(cash).toNumber() : runtime.cash
    runtime.openprofit = value ? value.minus(cost).toNumber() : 0
    this.peakEquity = Math.max(this.peakEquity, runtime.equity)
    // The floats only tell whether the decimals are worth their time; they may differ in the last digit.
    if (this.peakEquity - runtime.equity > runtime.max_drawdown * (1 + 1e-12)) {
      runtime.max_drawdown = Decimal.sub(this.peakEquity, runtime.equity).toNumber()
    }
  }

  private prepareValuation() {
    const exposure = Decimal.mul(this.positionSize, this.runtime.pointValue)
    return { exposure, cost: exposure.times(this.positionAvgPrice), cash: new Decimal(this.runtime.cash) }
  }

  /** Against the position, an entry closes it and opens its whole quantity. An order opens only what is left over. */
  private applyEntryFill(fill: StrategyFill): void {
    const held = this.getEntryQty()
    if (held === 0 || this.positionDirection === fill.direction) return this.addToPosition(fill)
    if (!fill.isOrder) {
      this.applyExitFill({ ...fill, qty: held, commission: fill.reversalCloseCommission ?? 0 })
      return this.addToPosition(fill)
    }
    const excess = restOf(fill.qty, held)
    const excessFee = Decimal.mul(fill.commission, excess).div(fill.qty)
    const closingFee = Decimal.sub(fill.commission, excessFee).toNumber()
    this.applyExitFill({ ...fill, qty: Math.min(fill.qty, held), commission: closingFee })
    if (excess > 0) this.addToPosition({ ...fill, qty: excess, commission: excessFee.toNumber() })
  }

  private addToPosition({ signalId, barIndex, time, price, qty, direction, commission, rangeAfterFill }: StrategyFill) {
    const { runtime } = this
    const held = this.getEntryQty()
    const cost = Decimal.mul(price, qty)
    if (held === 0) {
      runtime.position_avg_price = runtime._openEntryPrice = price
      runtime._openEntryBar = barIndex
      this.entryTimeForCurrentPos = time
    } else {
      runtime.position_avg_price = cost.plus(Decimal.mul(this.positionAvgPrice, held)).div(addQty(held, qty)).toNumber()
    }
    runtime.position_size = addQty(runtime.position_size, signOf(direction) * qty)
    runtime.cash = Decimal.sub(runtime.cash, cost.times(signOf(direction) * runtime.pointValue))
      .minus(commission)
      .toNumber()
    runtime._openTradesList.push({
      serial: ++this.tradeCount,
      entryId: signalId,
      entryBar: barIndex,
      entryTime: time,
      entryPrice: price,
      direction,
      filledQty: qty,
      qty,
      commission,
      highestPrice: rangeAfterFill.high,
      lowestPrice: rangeAfterFill.low,
    })
    const component = this.entryComponents.get(signalId)
    const entryCommission = component ? Decimal.add(component.entryCommission, commission).toNumber() : commission
    this.entryComponents.set(signalId, { qty: addQty(component?.qty ?? 0, qty), entryCommission })
  }

  private applyExitFill(fill: StrategyFill): void {
    const { runtime, positionDirection: direction, positionAvgPrice } = this
    const qty = Math.min(fill.qty, this.getEntryQty())
    if (direction === 'flat' || qty <= 0) return

    const exposure = Decimal.mul(signOf(direction) * qty, runtime.pointValue)
    const { released, ...consumed } = this.consumeOpenTrades(fill, qty)
    const commission = released.plus(fill.commission)
    this.tally({
      entryBar: runtime._openEntryBar,
      entryTime: this.entryTimeForCurrentPos,
      entryPrice: positionAvgPrice,
      exitBar: fill.barIndex,
      exitTime: fill.time,
      exitPrice: fill.price,
      direction,
      qty,
      pnl: Decimal.sub(fill.price, positionAvgPrice).times(exposure).minus(commission).toNumber(),
      commission: commission.toNumber(),
      exitReason: fill.exitKind ?? 'signal',
      exitOrderId: fill.orderId,
      ...consumed,
    })

    this.sumOpenTrades()
    if (this.openTrades.length > 0) {
      runtime.cash = exposure.times(fill.price).plus(runtime.cash).minus(fill.commission).toNumber()
    } else {
      runtime.cash = Decimal.add(runtime.initial_capital, runtime.netprofit).toNumber()
      runtime.position_avg_price = runtime.openprofit = runtime._openEntryPrice = runtime._openEntryBar = 0
    }
  }

  /** Takes the quantity from the trades of the fill's entry id first, and otherwise from the oldest. */
  private consumeOpenTrades({ fromEntryId, price, barIndex, rangeBeforeFill }: StrategyFill, qty: number) {
    const isNamed = (trade: OpenTrade) => trade.entryId === fromEntryId
    const trades = [...this.openTrades.filter(isNamed), ...this.openTrades.filter((trade) => !isNamed(trade))]
    const result = { entryId: trades[0]!.entryId, maxRunup: 0, maxDrawdown: 0, released: new Decimal(0) }
    let remaining = qty
    for (const trade of trades) {
      if (remaining === 0) break
      const taken = Math.min(trade.qty, remaining)
      if (trade.entryBar < barIndex) widen(trade, rangeBeforeFill.high, rangeBeforeFill.low)
      else widen(trade, price, price)
      const { runup, drawdown } = computeTradeExcursion(trade, taken, this.runtime.pointValue)
      result.maxRunup += runup
      result.maxDrawdown += drawdown
      result.released = result.released.plus(this.reduceEntryComponent(trade.entryId, taken))
      trade.commission *= 1 - taken / trade.qty
      trade.qty = restOf(trade.qty, taken)
      remaining = restOf(remaining, taken)
    }
    return result
  }

  /** Returns the share of the id's entry fees that goes with the quantity. */
  private reduceEntryComponent(entryId: string, qty: number): number {
    const component = this.entryComponents.get(entryId)!
    const rest = restOf(component.qty, qty)
    const fees = component.entryCommission
    const released = rest === 0 ? fees : Decimal.mul(fees, qty).div(component.qty).toNumber()
    component.qty = rest
    component.entryCommission = rest === 0 ? 0 : Decimal.sub(fees, released).toNumber()
    return released
  }

  private sumOpenTrades(): void {
    const { runtime, entryComponents } = this
    runtime._openTradesList = this.openTrades.filter((trade) => trade.qty > 0)
    runtime.position_size = 0
    for (const component of entryComponents.values()) component.qty = 0
    for (const { entryId, direction, qty } of this.openTrades) {
      runtime.position_size = addQty(runtime.position_size, signOf(direction) * qty)
      const component = entryComponents.get(entryId)!
      component.qty = addQty(component.qty, qty)
    }
    for (const [id, component] of entryComponents) if (component.qty === 0) entryComponents.delete(id)
  }

  private tally(trade: ClosedTrade): void {
    const { runtime } = this
    const plusResult = (sum: number) => Decimal.add(sum, trade.pnl).toNumber()
    runtime.closedtrades = runtime._closedTradesList.push(trade)
    runtime.netprofit = plusResult(runtime.netprofit)
    if (trade.pnl > 0) {
      runtime.grossprofit = plusResult(runtime.grossprofit)
      runtime.wintrades++
    } else if (trade.pnl < 0) {
      runtime.grossloss = plusResult(runtime.grossloss)
      runtime.losstrades++
    }
  }
}

/** The most that a quantity of a trade has stood in profit, and in loss. Both are 0 or above. */
export function computeTradeExcursion(trade: OpenTrade, qty: number, pointValue: number) {
  const worth = (high: number, low: number) =>
    Decimal.sub(high, low)
      .times(qty * pointValue)
      .toNumber()
  const rise = worth(trade.highestPrice, trade.entryPrice)
  const fall = worth(trade.entryPrice, trade.lowestPrice)
  return trade.direction === 'long' ? { runup: rise, drawdown: fall } : { runup: fall, drawdown: rise }
}

/** What an open trade has gained at the last mark, before fees. */
export function openTradeProfit(trade: OpenTrade, { _markPrice, pointValue }: StrategyRuntime): number {
  const exposure = Decimal.mul(signOf(trade.direction) * trade.qty, pointValue)
  return Decimal.sub(_markPrice, trade.entryPrice).times(exposure).toNumber()
}

/** A comparison with NaN is false, so a missing price changes nothing. */
function widen(trade: OpenTrade, high: number, low: number): void {
  if (high > trade.highestPrice) trade.highestPrice = high
  if (low < trade.lowestPrice) trade.lowestPrice = low
}
