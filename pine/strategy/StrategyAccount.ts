import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import type {
  ExitKind,
  StrategyRejection,
  StrategyRejectReason,
} from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { BarPrices } from '#pine/interpreter/run/PineRun.ts'
import { AccountRules } from './account/AccountRules.ts'
import { createMarketSimModel, tradingDayKey, type MarketSimModel, type SimRefusal } from './account/marketSimModels.ts'
import { PositionLedger, type StrategyFill } from './account/PositionLedger.ts'
import { oppositeOf, signOf } from './account/quantities.ts'
import type { ExitGroup, ExitTrigger } from './orders/ExitGroup.ts'
import { OrderBook } from './orders/OrderBook.ts'
import { closeFillTiming, intrabarFillTiming } from './orders/pricePath.ts'
import type { StrategyOrder } from './orders/StrategyOrder.ts'
import type { StrategyPolicy } from './StrategyPolicy.ts'

/** The place of a fill: its bar, and the leg of that bar's path. Without a path the fill is at the close. */
export interface FillMoment {
  candle: BarPrices
  barIndex: number
  path?: { points: readonly number[]; index: number }
}

export type ForcedExit = Required<Pick<StrategyFill, 'qty' | 'orderId' | 'signalId' | 'exitKind'>>

type FillRequest = Omit<
  StrategyFill,
  'barIndex' | 'time' | 'commission' | 'slippage' | 'timing' | 'reversalCloseCommission'
>

/** These kinds of order fill at their price or a better one. */
const KINDS_WITHOUT_SLIPPAGE = new Set<StrategyOrder['type'] | ExitKind>(['limit', 'stop_limit', 'take_profit'])

const SIM_REJECT_REASONS: Record<SimRefusal, StrategyRejectReason> = {
  qty_below_lot: 'qty_below_lot',
  t1_not_sellable: 'market_sim_t1',
  short_blocked: 'market_sim_short_blocked',
  limit_up_block_buy: 'market_sim_limit_up',
  limit_down_block_sell: 'market_sim_limit_down',
}

/**
 * Executes an order or a bracket whose price has been reached: it asks the rules and the market model, applies
 * slippage and fees, and books the fill in the ledger and the order book. A refusal is recorded and never thrown.
 */
export class StrategyAccount {
  readonly ledger: PositionLedger
  readonly marketSim: MarketSimModel
  readonly rules: AccountRules
  readonly book: OrderBook
  readonly fills: StrategyFill[] = []
  readonly rejections: StrategyRejection[] = []

  constructor(
    readonly policy: StrategyPolicy,
    readonly noteWork: (count: number) => void,
  ) {
    const { initialCapital, pointValue, tickSize, marketSimMode, symbolCode } = policy
    this.ledger = new PositionLedger(initialCapital, pointValue, tickSize)
    this.marketSim = createMarketSimModel({ mode: marketSimMode, symbolCode, priceTick: tickSize })
    this.rules = new AccountRules(policy, this.ledger, this.marketSim)
    this.book = new OrderBook(this.ledger, this.rules, noteWork)
  }

  /** The order leaves the book, whether it fills or is refused. */
  applyOrderFill(order: StrategyOrder, price: number, moment: FillMoment): void {
    const reason = this.rules.entryBlockReason(order, moment.barIndex)
    if (reason) {
      this.rejectOrder(moment.barIndex, order, reason)
    } else {
      this.fillOrder(order, price, moment)
      this.book.cancelOcaSiblings(order)
    }
    this.book.removeOrder(order)
  }

  applyExitCandidate(group: ExitGroup, { price, kind }: ExitTrigger, moment: FillMoment): void {
    const qty = this.book.resolveExitQty(group)
    const orderId = `${moment.path ? 'exit' : 'exit_close'}_${moment.barIndex}_${this.book.exitGroups.indexOf(group)}`
    const { fromEntryId } = group
    const fill = this.prepareExit({ qty, orderId, signalId: fromEntryId ?? 'exit', exitKind: kind }, price, moment)
    if (!fill) return
    this.book.consumeExitReservation(group, qty, fill.qty)
    this.bookFill({ ...fill, fromEntryId })
  }

  /** Sells at the close, as far as the market allows. Returns whether anything was filled. */
  fillConstrainedExit(exit: ForcedExit, moment: FillMoment): boolean {
    const { close } = moment.candle
    const fill = exit.qty > 0 && Number.isFinite(close) && this.prepareExit(exit, close, moment)
    if (fill) this.bookFill(fill)
    return Boolean(fill)
  }

  rejectOrder(barIndex: number, { signalId, id, isExit }: StrategyOrder, reason: StrategyRejectReason): void {
    this.rejections.push({ barIndex, signalId, orderId: id, phase: isExit ? 'close' : 'entry', reason })
  }

  private fillOrder(order: StrategyOrder, price: number, moment: FillMoment): void {
    const { id: orderId, signalId, createdBar: signalBarIndex, direction, isOrder, fromEntryId } = order
    const reduces = this.ledger.positionDirection === oppositeOf(direction)
    const qty = order.isExit ? this.ledger.getEntryQty(fromEntryId) : (order.qty ?? 0)
    if (order.isExit && (!reduces || qty === 0)) return this.rejectOrder(moment.barIndex, order, 'no_position')

    // Where short sales are forbidden, an entry against the position only sells it down.
    const isExit = order.isExit || (reduces && this.marketSim.mode === 'ashare')
    const exitKind = isExit ? 'signal' : undefined
    const request = {
      orderId,
      signalId,
      signalBarIndex,
      price,
      qty,
      direction,
      isExit,
      isOrder,
      fromEntryId,
      exitKind,
    } as const
    const fill = this.prepareFill(request, order.type, moment)
    if (typeof fill === 'string') return this.rejectOrder(moment.barIndex, order, fill)
    if (reduces && !isExit && !isOrder) {
      fill.reversalCloseCommission = this.rules.calcCommission(fill.price, this.ledger.getEntryQty(), direction)
    }
    this.bookFill(fill, order)
  }

  private prepareExit(exit: ForcedExit, price: number, moment: FillMoment): StrategyFill | undefined {
    const { barIndex } = moment
    const direction = this.ledger.positionSize > 0 ? 'short' : 'long'
    const fill = this.prepareFill(
      { ...exit, signalBarIndex: barIndex, price, direction, isExit: true },
      exit.exitKind,
      moment,
    )
    if (typeof fill !== 'string') return fill
    this.rejections.push({ barIndex, signalId: exit.signalId, orderId: exit.orderId, phase: 'close', reason: fill })
    return undefined
  }

  /** Returns the fill as the market allows it, or the reason why it doesn't. */
  private prepareFill(
    request: FillRequest,
    kind: StrategyOrder['type'] | ExitKind,
    { candle, barIndex, path }: FillMoment,
  ): StrategyFill | StrategyRejectReason {
    const side = request.direction
    const { price, slippage } = this.fillWithSlippage(request.price, side, kind)
    const { positionSize } = this.ledger
    const simRequest = { price, qty: request.qty, side, positionSize, tradingDayKey: tradingDayKey(candle.time) }
    const decision = this.marketSim.filterFill(simRequest, this.rules.qtyStep)
    if (!decision.ok) return SIM_REJECT_REASONS[decision.reason]

    const { qty } = decision
    const commission = this.rules.calcCommission(price, qty, side)
    const timing = path ? intrabarFillTiming(path.points, path.index, price) : closeFillTiming(candle, price)
    const { orderId, signalId, signalBarIndex, direction, isExit, isOrder, fromEntryId, exitKind } = request
    // Written out, because spreading the request into a larger record took a sixth of a backtest's time.
    return {
      orderId,
      signalId,
      barIndex,
      signalBarIndex,
      time: candle.time,
      price,
      qty,
      direction,
      commission,
      slippage,
      isExit,
      isOrder,
      fromEntryId,
      exitKind,
      timing,
      reversalCloseCommission: 0,
    }
  }

  private bookFill(fill: StrategyFill, order?: StrategyOrder): void {
    const directionBefore = this.ledger.positionDirection
    this.book.trackFill(() => this.ledger.applyFill(fill), order)
    this.fills.push(fill)
    this.rules.syncAfterFill(fill, directionBefore)
    this.marketSim.onFill(fill.direction, fill.qty, tradingDayKey(fill.time))
  }

  private fillWithSlippage(price: number, side: TradeDirection, kind: StrategyOrder['type'] | ExitKind) {
    const { tickSize } = this.policy
    const slippage = KINDS_WITHOUT_SLIPPAGE.has(kind) ? 0 : this.policy.slippage
    return { price: roundToTick(price + signOf(side) * slippage * tickSize, tickSize), slippage }
  }
}

/** Rounds half up. A price above 0 is never rounded to 0. */
function roundToTick(price: number, tick: number): number {
  const ticksPerUnit = Math.round(1 / tick)
  // Dividing by 100 gives the float that is written 10.42; multiplying by 0.01 may not.
  const dividesOne = Math.abs(ticksPerUnit * tick - 1) < 1e-9
  const rounded = dividesOne ? Math.round(price * ticksPerUnit) / ticksPerUnit : Math.round(price / tick) * tick
  return price > 0 ? positiveOr(rounded, price) : rounded
}
