import { Decimal, decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { ClosedTrade, ReportedFill } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { BarPrices } from '#pine/interpreter/run/PineRun.ts'
import { pointsBetween, type FillTiming } from '#pine/strategy/orders/pricePath.ts'
import { createStrategyRuntime, type OpenTrade, type StrategyRuntime } from '#pine/strategy/StrategyRuntime.ts'
import { restOf, signOf } from './quantities.ts'

export interface StrategyFill extends ReportedFill {
  timing: FillTiming
  /** On an entry that reverses the position, the fee for closing the old one. It is no part of `commission` here. */
  reversalCloseCommission: number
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

  /** Returns the open trades, oldest first. */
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
    if (!Number.isFinite(price)) return
    const exposure = this.exposureOf(this.positionSize)
    runtime._markPrice = price
    runtime.equity = decimalSum(runtime.cash, decimalProduct(exposure, price))
    runtime.openprofit = exposure === 0 ? 0 : decimalProduct(exposure, decimalSum(price, -this.positionAvgPrice))
    this.peakEquity = Math.max(this.peakEquity, runtime.equity)
    runtime.max_drawdown = Math.max(runtime.max_drawdown, decimalSum(this.peakEquity, -runtime.equity))
  }

  /** What a quantity gains when the price rises by 1. A short one is below 0. */
  private exposureOf(signedQty: number): number {
    return decimalProduct(signedQty, this.runtime.pointValue)
  }

  /** Pays for a purchase, or takes in the proceeds of a sale. */
  private settle({ direction, price, commission }: StrategyFill, qty: number): void {
    const cost = decimalSum(decimalProduct(this.exposureOf(signOf(direction) * qty), price), commission)
    this.runtime.cash = decimalSum(this.runtime.cash, -cost)
  }

  /** Against the position, an entry closes it and opens its whole quantity. An order opens only what is left over. */
  private applyEntryFill(fill: StrategyFill): void {
    const held = this.getEntryQty()
    if (held === 0 || this.positionDirection === fill.direction) return this.addToPosition(fill)
    if (!fill.isOrder) {
      this.applyExitFill({ ...fill, qty: held, commission: fill.reversalCloseCommission })
      return this.addToPosition(fill)
    }
    const excess = restOf(fill.qty, held)
    const excessFee = Decimal.mul(fill.commission, excess).div(fill.qty)
    const closingFee = Decimal.sub(fill.commission, excessFee).toNumber()
    this.applyExitFill({ ...fill, qty: Math.min(fill.qty, held), commission: closingFee })
    if (excess > 0) this.addToPosition({ ...fill, qty: excess, commission: excessFee.toNumber() })
  }

  private addToPosition(fill: StrategyFill): void {
    const { signalId, barIndex, time, price, qty, direction, commission, timing } = fill
    const { runtime } = this
    const held = this.getEntryQty()
    if (held === 0) {
      runtime.position_avg_price = runtime._openEntryPrice = price
      runtime._openEntryBar = barIndex
      this.entryTimeForCurrentPos = time
    } else {
      runtime.position_avg_price = Decimal.mul(price, qty)
        .plus(Decimal.mul(this.positionAvgPrice, held))
        .div(decimalSum(held, qty))
        .toNumber()
    }
    runtime.position_size = decimalSum(runtime.position_size, signOf(direction) * qty)
    this.settle(fill, qty)
    runtime._openTradesList.push({
      serial: ++this.tradeCount,
      entryId: signalId,
      entryBar: barIndex,
      entryTime: time,
      entryPrice: price,
      entryTiming: timing,
      direction,
      filledQty: qty,
      qty,
      commission,
      highestPrice: timing.rangeAfterFill.high,
      lowestPrice: timing.rangeAfterFill.low,
    })
    const component = this.entryComponents.get(signalId)
    const entryCommission = component ? decimalSum(component.entryCommission, commission) : commission
    this.entryComponents.set(signalId, { qty: decimalSum(component?.qty ?? 0, qty), entryCommission })
  }

  private applyExitFill(fill: StrategyFill): void {
    const { runtime, positionDirection: direction, positionAvgPrice } = this
    const qty = Math.min(fill.qty, this.getEntryQty())
    if (direction === 'flat' || qty <= 0) return

    const gross = decimalProduct(this.exposureOf(signOf(direction) * qty), decimalSum(fill.price, -positionAvgPrice))
    const { released, entryId, maxRunup, maxDrawdown } = this.consumeOpenTrades(fill, qty)
    const commission = decimalSum(released, fill.commission)
    this.tally({
      entryBar: runtime._openEntryBar,
      entryTime: this.entryTimeForCurrentPos,
      entryPrice: positionAvgPrice,
      exitBar: fill.barIndex,
      exitTime: fill.time,
      exitPrice: fill.price,
      direction,
      qty,
      pnl: decimalSum(gross, -commission),
      commission,
      exitReason: fill.exitKind ?? 'signal',
      exitOrderId: fill.orderId,
      entryId,
      maxRunup,
      maxDrawdown,
    })

    this.sumOpenTrades()
    if (this.openTrades.length > 0) {
      this.settle(fill, qty)
    } else {
      runtime.cash = decimalSum(runtime.initial_capital, runtime.netprofit)
      runtime.position_avg_price = runtime.openprofit = runtime._openEntryPrice = runtime._openEntryBar = 0
    }
  }

  /** Takes the quantity from the trades of the fill's entry id first, and otherwise from the oldest. */
  private consumeOpenTrades({ fromEntryId, price, barIndex, timing }: StrategyFill, qty: number) {
    const { rangeBeforeFill } = timing
    const isNamed = (trade: OpenTrade) => trade.entryId === fromEntryId
    const trades = [...this.openTrades.filter(isNamed), ...this.openTrades.filter((trade) => !isNamed(trade))]
    const result = { entryId: trades[0]!.entryId, maxRunup: 0, maxDrawdown: 0, released: 0 }
    let remaining = qty
    for (const trade of trades) {
      if (remaining === 0) break
      const taken = Math.min(trade.qty, remaining)
      if (trade.entryBar < barIndex) widen(trade, rangeBeforeFill.high, rangeBeforeFill.low)
      else widen(trade, price, price)
      const { runup, drawdown } = computeTradeExcursion(untilExit(trade, price, timing), taken, this.runtime.pointValue)
      result.maxRunup += runup
      result.maxDrawdown += drawdown
      result.released = decimalSum(result.released, this.reduceEntryComponent(trade.entryId, taken))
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
    component.entryCommission = decimalSum(fees, -released)
    return released
  }

  private sumOpenTrades(): void {
    const { runtime, entryComponents } = this
    runtime._openTradesList = this.openTrades.filter((trade) => trade.qty > 0)
    runtime.position_size = 0
    for (const component of entryComponents.values()) component.qty = 0
    for (const { entryId, direction, qty } of this.openTrades) {
      runtime.position_size = decimalSum(runtime.position_size, signOf(direction) * qty)
      const component = entryComponents.get(entryId)!
      component.qty = decimalSum(component.qty, qty)
    }
    for (const [id, component] of entryComponents) if (component.qty === 0) entryComponents.delete(id)
  }

  private tally(trade: ClosedTrade): void {
    const { runtime } = this
    const plusResult = (sum: number) => decimalSum(sum, trade.pnl)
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
  const worth = (high: number, low: number) => decimalProduct(decimalSum(high, -low), decimalProduct(qty, pointValue))
  const rise = worth(trade.highestPrice, trade.entryPrice)
  const fall = worth(trade.entryPrice, trade.lowestPrice)
  return trade.direction === 'long' ? { runup: rise, drawdown: fall } : { runup: fall, drawdown: rise }
}

/** What an open trade has gained at the last mark, before fees. */
export function openTradeProfit(trade: OpenTrade, { _markPrice, pointValue }: StrategyRuntime): number {
  const exposure = decimalProduct(signOf(trade.direction) * trade.qty, pointValue)
  return decimalProduct(exposure, decimalSum(_markPrice, -trade.entryPrice))
}

/** A new trade's extremes hold the whole rest of its bar, which one that ends within that bar has not lived through. */
function untilExit(trade: OpenTrade, exitPrice: number, exit: FillTiming): OpenTrade {
  const points = pointsBetween(trade.entryTiming, exit)
  if (!points) return trade
  const prices = [trade.entryPrice, ...points, exitPrice]
  return { ...trade, highestPrice: Math.max(...prices), lowestPrice: Math.min(...prices) }
}

/** A comparison with NaN is false, so a missing price changes nothing. */
function widen(trade: OpenTrade, high: number, low: number): void {
  if (high > trade.highestPrice) trade.highestPrice = high
  if (low < trade.lowestPrice) trade.lowestPrice = low
}
