// Decides what fills within a bar, and in which order. The path is walked once: what it reaches first fills first,
// and after each fill the rest of the path meets the orders, brackets and position as they stand then.
import { clamp } from '#packages/core/math/clamp.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { advanceTrailingStop, firstExitTrigger, type ExitBasis, type ExitGroup } from './orders/ExitGroup.ts'
import { legTo, type Leg } from './orders/pricePath.ts'
import { orderTriggerOn, type StrategyOrder } from './orders/StrategyOrder.ts'
import type { FillMoment, StrategyAccount } from './StrategyAccount.ts'

/** Which of the book's orders and brackets take part. Without a set, all of them. */
interface Participants {
  orders?: ReadonlySet<StrategyOrder>
  groups?: ReadonlySet<ExitGroup>
}

interface Walk extends Participants {
  account: StrategyAccount
  moment: FillMoment
  /** Brackets that have had their turn. One that the market refused would otherwise be reached again without end. */
  tried: Set<ExitGroup>
}

interface FillCandidate {
  /** The price of the path at which it happens. */
  at: number
  apply: () => void
}

/** Walks a bar, or its sub-bars one after the other. */
export function attemptFills(account: StrategyAccount, bar: FillMoment, points: readonly number[]): void {
  const path = { points, index: 0 }
  const walk: Walk = { account, moment: { ...bar, path }, tried: new Set() }
  for (; path.index < points.length; path.index++) walkLeg(walk, legTo(points, path.index))
}

/** Fills those of the participants whose condition the close meets, at the close. */
export function attemptCloseTickFills(account: StrategyAccount, moment: FillMoment, participants: Participants): void {
  const { close } = moment.candle
  const walk: Walk = { account, moment, orders: new Set(), groups: new Set(), ...participants, tried: new Set() }
  walkLeg(walk, { from: close, to: close, isGap: true })
}

function walkLeg(walk: Walk, leg: Leg): void {
  if (!Number.isFinite(leg.to)) return
  for (let next = firstCandidate(walk, leg); next; next = firstCandidate(walk, leg)) {
    leg.from = next.at
    next.apply()
    followPrice(walk, leg.from)
  }
  followPrice(walk, leg.to)
}

/** At equal prices orders go before brackets, and each in the order of its list. */
function firstCandidate(walk: Walk, leg: Leg): FillCandidate | undefined {
  const { account, moment, tried } = walk
  account.noteWork(account.book.pendingOrders.length + account.book.exitGroups.length)
  let first: FillCandidate | undefined
  const isEarlier = (at: number) => !first || Math.abs(at - leg.from) < Math.abs(first.at - leg.from)

  for (const order of account.book.pendingOrders) {
    if (walk.orders && !walk.orders.has(order)) continue
    const at = orderTriggerOn(leg, order, limitVerifyOffset(account))
    if (at !== undefined && isEarlier(at)) first = { at, apply: () => reachOrder(walk, order, leg) }
  }
  for (const group of activeGroups(walk)) {
    const trigger = firstExitTrigger(leg, group, exitBasis(account))
    if (!trigger || !isEarlier(trigger.price) || tried.has(group) || !(account.book.resolveExitQty(group) > 0)) continue
    const apply = () => {
      tried.add(group)
      account.applyExitCandidate(group, trigger, moment)
    }
    first = { at: trigger.price, apply }
  }
  return first
}

/** The path stands at `leg.from`, where the order's stop or limit has been reached. */
function reachOrder({ account, moment, tried }: Walk, order: StrategyOrder, leg: Leg): void {
  const here = leg.from
  const offset = limitVerifyOffset(account)
  const wasWaitingForLimit = order.state === 'active' && order.limitPrice !== undefined
  order.state = 'active'
  // A stop-limit order whose stop has just been reached goes on as a limit order.
  if (orderTriggerOn({ ...leg, to: here }, order, offset) === undefined) return

  // When the price had to trade through the limit, the order still gets only its limit, as far as the bar traded there.
  const getsLimit = wasWaitingForLimit && !leg.isGap && offset > 0
  const price = getsLimit ? clamp(order.limitPrice!, moment.candle.low, moment.candle.high) : here
  account.applyOrderFill(order, price, moment)
  if (!order.isExit) tried.clear()
}

function followPrice(walk: Walk, price: number): void {
  for (const group of activeGroups(walk)) advanceTrailingStop(group, price, exitBasis(walk.account))
}

function activeGroups({ account: { book }, groups }: Walk): ExitGroup[] {
  return book.exitGroups.filter((group) => book.isExitGroupApplicable(group) && (!groups || groups.has(group)))
}

function exitBasis({ ledger, policy }: StrategyAccount): ExitBasis {
  return { avgPrice: ledger.positionAvgPrice, sign: Math.sign(ledger.positionSize), tickSize: policy.tickSize }
}

function limitVerifyOffset({ policy }: StrategyAccount): number {
  return positiveOr(policy.fillLimitsAssumptionTicks, 0) * policy.tickSize
}
