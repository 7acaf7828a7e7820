import type { Day } from '#packages/core/markets/zones/days.ts'
import { Decimal, decimalProduct } from '#packages/core/math/Decimal.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { StrategyRejectReason, StrategyRiskSettings } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { StrategyOrder } from '#pine/strategy/orders/StrategyOrder.ts'
import type { StrategyPolicy } from '#pine/strategy/StrategyPolicy.ts'
import type { MarketSimModel } from './marketSimModels.ts'
import type { PositionLedger, StrategyFill } from './PositionLedger.ts'
import { QTY_EPSILON, quantizeQtyToStep } from './quantities.ts'

/** Far beyond any market. Larger orders are refused, because their value could overflow to an equity that is no number. */
const MAX_ORDER_QTY = 1e24
/** A margin call sells this many times the quantity that would just restore the margin. */
const MARGIN_CALL_MULTIPLE = 4

/**
 * The rules around every fill: how large an order is, whether it may enter, what it costs, and when the script's risk
 * limits halt trading or the margin runs out. They read the ledger and never write to it; the broker acts on them.
 */
export class AccountRules {
  /** The script's `strategy.risk.*` calls write into this record, so a limit applies from the moment it is set. */
  readonly riskSettings: StrategyRiskSettings = { allowedDirection: 'all' }
  readonly riskHaltBars: number[] = []
  readonly qtyStep: number
  riskHaltReason: 'risk_drawdown_stop' | 'risk_daily_loss' | undefined
  private sameDirectionEntries = 0
  private lastBarDate: Day | undefined
  private intradayStartEquity: number

  constructor(
    private readonly policy: StrategyPolicy,
    private readonly ledger: PositionLedger,
    private readonly marketSim: MarketSimModel,
  ) {
    this.qtyStep = positiveOr(policy.qtyStep, marketSim.resolveLotSize(policy.lotSize))
    this.intradayStartEquity = policy.initialCapital
  }

  /** Fixes the order's quantity, which then stays while the order waits. Returns a reason when there is none. */
  initializeOrderQty(order: StrategyOrder, referencePrice: number): StrategyRejectReason | undefined {
    if (order.qty === undefined && positiveOr(referencePrice, 0) === 0) return 'invalid_entry_price'
    order.qty = this.quantizeQty(order.qty ?? this.defaultQty(order.direction, referencePrice))
    if (order.qty > MAX_ORDER_QTY) return 'risk_position_size'
    return order.qty > 0 ? undefined : 'qty_below_lot'
  }

  /** A percentage of a quantity in whole steps, but at least the smallest quantity that can be traded. */
  percentOfQty(qty: number, percent: number): number {
    const { qtyStep } = this
    const smallest = Math.max(1, Math.ceil(this.policy.minQty / qtyStep - QTY_EPSILON)) * qtyStep
    return quantizeQtyToStep(Math.max(smallest, (qty * percent) / 100), qtyStep)
  }

  /** Asked when an order is about to fill. An order that may not enter as it is can be cut, or turned into a close. */
  entryBlockReason(order: StrategyOrder, barIndex: number): StrategyRejectReason | undefined {
    if (order.isExit) return undefined
    if (order.isAgainstPolicy) return this.closeInstead(order)
    if (!this.canPyramid(order)) return 'pyramiding_limit'
    if (this.evaluateRiskHalt(barIndex)) return this.riskHaltReason
    const { allowedDirection } = this.riskSettings
    if (allowedDirection !== 'all' && allowedDirection !== order.direction) return this.closeInstead(order)
    return this.limitPositionSize(order)
  }

  /** Counts the entries in the position's direction. */
  syncAfterFill(fill: StrategyFill, directionBefore: TradeDirection | 'flat'): void {
    const earlier = this.ledger.positionDirection === directionBefore ? this.sameDirectionEntries : 0
    const added = fill.isExit || fill.isOrder ? 0 : 1
    this.sameDirectionEntries = Math.min(earlier + added, this.ledger.openTrades.length)
  }

  /** Returns whether trading is halted, and halts it when a limit has been reached. */
  evaluateRiskHalt(barIndex: number): boolean {
    if (this.riskHaltReason) return true
    this.riskHaltReason = this.reachedLimit()
    if (this.riskHaltReason) this.riskHaltBars.push(barIndex)
    return this.riskHaltReason !== undefined
  }

  /** A new day lifts a halt for the day's loss, unless the script limits the drawdown too. */
  checkIntradayReset(day: Day): void {
    if (day === this.lastBarDate) return
    this.lastBarDate = day
    this.intradayStartEquity = this.ledger.getRuntimeRef().equity
    const { maxDrawdownPct, maxDrawdownCash, maxIntradayLossPct, maxIntradayLossCash } = this.riskSettings
    const limitsDrawdown = (maxDrawdownPct ?? maxDrawdownCash) !== undefined
    if (!limitsDrawdown && (maxIntradayLossPct ?? maxIntradayLossCash) !== undefined) this.riskHaltReason = undefined
  }

  /** The quantity that a margin call sells at this close; 0 while the margin holds. */
  marginCallQty(close: number): number {
    const { positionDirection } = this.ledger
    const margin = positionDirection === 'flat' ? 1 : this.marginShare(positionDirection)
    if (margin === 1 || !(close > 0)) return 0
    const held = this.ledger.getEntryQty()
    const marginPerUnit = Decimal.mul(close, this.policy.pointValue).times(margin)
    const shortfall = marginPerUnit.times(held).minus(this.ledger.getRuntimeRef().equity)
    const coverQty = quantizeQtyToStep(shortfall.div(marginPerUnit).toNumber(), this.qtyStep)
    return Math.min(held, MARGIN_CALL_MULTIPLE * coverQty)
  }

  calcCommission(price: number, qty: number, side: TradeDirection): number {
    return this.marketSim.resolveTradeFee({ price, qty, side, baseCommission: this.baseCommission(price, qty) })
  }

  private baseCommission(price: number, qty: number): number {
    const { commission, commissionType, pointValue } = this.policy
    if (commission === 0 || commissionType === 'cash_per_order') return commission
    const fee = decimalProduct(commission, qty)
    // A price below zero must not turn the fee into an income.
    return commissionType === 'percent' ? decimalProduct(fee, decimalProduct(Math.abs(price), pointValue)) : fee
  }

  private defaultQty(direction: TradeDirection, price: number): number {
    const { defaultQtyType, defaultQtyValue, pointValue } = this.policy
    if (defaultQtyType === 'fixed') return defaultQtyValue
    const { equity } = this.ledger.getRuntimeRef()
    const cash = defaultQtyType === 'cash' ? defaultQtyValue : Decimal.mul(equity, defaultQtyValue).div(100)
    return Decimal.div(cash, Decimal.mul(price, pointValue).times(this.marginShare(direction))).toNumber()
  }

  /** The share of a position's value that the equity must cover; 1 without leverage. */
  private marginShare(direction: TradeDirection): number {
    const percent = direction === 'long' ? this.policy.marginLong : this.policy.marginShort
    return percent > 0 && percent < 100 ? percent / 100 : 1
  }

  private quantizeQty(qty: number): number {
    const quantized = quantizeQtyToStep(qty, this.qtyStep)
    return quantized < this.policy.minQty ? 0 : quantized
  }

  private canPyramid({ isOrder, direction }: StrategyOrder): boolean {
    if (isOrder || direction !== this.ledger.positionDirection) return true
    return this.sameDirectionEntries < positiveOr(this.policy.pyramiding, 1)
  }

  /** An entry in a forbidden direction still ends a position in the allowed one, but opens nothing. */
  private closeInstead(order: StrategyOrder): StrategyRejectReason | undefined {
    const { positionDirection } = this.ledger
    if (order.isOrder || positionDirection === 'flat' || positionDirection === order.direction) {
      return 'risk_direction_blocked'
    }
    order.isExit = true
    order.qty = this.ledger.getEntryQty()
    return undefined
  }

  /** An entry is cut to the room that is left. An order of `strategy.order` fits whole or is refused. */
  private limitPositionSize(order: StrategyOrder): StrategyRejectReason | undefined {
    const limit = positiveOr(this.riskSettings.maxPositionSize, Infinity)
    const { qty = 0, isOrder, direction } = order
    const held = this.ledger.getEntryQty()
    const start = direction === this.ledger.positionDirection ? held : isOrder ? -held : 0
    if (Math.abs(start + qty) <= limit + QTY_EPSILON) return undefined
    if (!isOrder) order.qty = this.quantizeQty(limit - start)
    return isOrder || order.qty === 0 ? 'risk_position_size' : undefined
  }

  private reachedLimit(): AccountRules['riskHaltReason'] {
    const { max_drawdown, initial_capital, equity } = this.ledger.getRuntimeRef()
    const {
      maxDrawdownPct = NaN,
      maxDrawdownCash = NaN,
      maxIntradayLossPct = NaN,
      maxIntradayLossCash = NaN,
    } = this.riskSettings
    const drawdownPct = initial_capital > 0 ? (max_drawdown / initial_capital) * 100 : 0
    if (drawdownPct >= maxDrawdownPct || max_drawdown >= maxDrawdownCash) return 'risk_drawdown_stop'
    const loss = this.intradayStartEquity - equity
    const lossPct = this.intradayStartEquity > 0 ? (loss / this.intradayStartEquity) * 100 : NaN
    return loss >= maxIntradayLossCash || lossPct >= maxIntradayLossPct ? 'risk_daily_loss' : undefined
  }
}
