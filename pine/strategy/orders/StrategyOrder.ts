import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { PineOrderCommand, TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import { restOf, signOf } from '#pine/strategy/account/quantities.ts'
import { firstPriceBeyond, type Leg } from './pricePath.ts'

export interface StrategyOrder extends Pick<PineOrderCommand, 'ocaName' | 'ocaType'> {
  id: string
  /** The id that the script gave its command. */
  signalId: string
  type: 'market' | 'limit' | 'stop' | 'stop_limit'
  /** "long" buys and "short" sells. */
  direction: TradeDirection
  /** Absent until the order is sized, when the command gave none. */
  qty?: number
  limitPrice?: number
  stopPrice?: number
  /** "pending" until the price has reached the order's stop. */
  state: 'pending' | 'active'
  createdBar: number
  isExit: boolean
  /** Placed by `strategy.order`, which nets against the position instead of reversing it. */
  isOrder?: boolean
  /** An entry in the direction that the host forbids. It may close a position, but never opens one. */
  isAgainstPolicy?: boolean
  /** Fills at the close of the bar on which it is placed. */
  immediately?: boolean
  /** Closes only the trades of this entry. */
  fromEntryId?: string
}

/** Order ids keep rising from run to run, so that they are unique within a thread. */
let orderCount = 0
onStartFresh(() => (orderCount = 0))

export function nextOrderId(): string {
  return `ord_${++orderCount}`
}

/**
 * The price of the leg at which something happens to the order: its stop is reached, or it fills.
 * A limit counts as reached only when the price has traded through it by `verifyOffset`.
 */
export function orderTriggerOn(leg: Leg, order: StrategyOrder, verifyOffset: number): number | undefined {
  const sign = signOf(order.direction)
  if (order.state === 'pending') return firstPriceBeyond(leg, order.stopPrice!, sign)
  if (order.limitPrice === undefined) return leg.from
  return firstPriceBeyond(leg, order.limitPrice - sign * verifyOffset, -sign)
}

/** Returns the orders that a fill cancels, and lowers the quantities of a group of the type "reduce". */
export function collectOcaAffectedOrderIds(filled: StrategyOrder, orders: readonly StrategyOrder[]): Set<string> {
  const cancelled = new Set<string>()
  if (!filled.ocaName || !filled.ocaType || filled.ocaType === 'none') return cancelled
  for (const order of orders) {
    if (order === filled || order.ocaName !== filled.ocaName) continue
    order.qty = filled.ocaType === 'reduce' ? restOf(order.qty ?? 0, filled.qty ?? 0) : 0
    if (order.qty === 0) cancelled.add(order.id)
  }
  return cancelled
}
