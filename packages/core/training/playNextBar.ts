// What one bar does to the waiting orders. A bar does not tell in which order it reached its prices, so wherever that
// matters, the worse case for the trader counts.
import { barCentsAt, entrySide, exitSide, isLockedAgainst, type BarCents } from './position.ts'
import {
  closePosition,
  eventMessage,
  halt,
  markEquity,
  openPosition,
  record,
  scalePosition,
  type Fill,
  type RunDraft,
} from './RunDraft.ts'
import type { ExitTrigger, ScaleKind, ScaleOrder, TrainingPosition, WaitingPrice } from './TrainingRun.ts'
import { isBetweenExits } from './validateTrainingPlan.ts'

/** Reveals the next bar, and fills what it reaches. */
export function playNextBar(draft: RunDraft): void {
  // Moves on before reading, so the bar is the one just revealed. No bound is checked here: a
  // following bar has to exist.
  draft.cursor++
  const bar = barCentsAt(draft, draft.cursor)
  // An entry filled in this bar doesn't go through playPosition as well; tryEntry looks at the
  // exits for that bar itself.
  if (draft.entryOrder) tryEntry(draft, bar)
  else if (draft.position) playPosition(draft, bar)
  if (draft.status === 'active') markEquity(draft)
}

function tryEntry(draft: RunDraft, bar: BarCents): void {
  const [plan, order] = [draft.plan!, draft.entryOrder!]
  const isNextOpen = order.kind === 'next_open'
  if (!isNextOpen && !isReached(order, bar)) return
  // A price locked against the entry can't be traded. The order is marked isDue, which makes it
  // count as reached in later bars and fill at the open of the first one that isn't locked. The
  // event is recorded only the first time.
  if (isLockedAgainst(bar, entrySide(plan.side))) {
    if (!order.isDue) record(draft, { kind: 'unfilled', message: eventMessage('entryLocked') })
    draft.entryOrder = { ...order, isDue: true }
    return
  }
  const fill: Fill = isNextOpen
    ? { priceCents: bar.open, fillBasis: 'next_open_simulation', message: eventMessage('entryFilled') }
    : fillOf(order, bar, 'entryFilled')
  // A gap can carry the fill past an exit. For a long with stop 900 and target 1100, an open at
  // 880 voids the round instead of opening a position that is already stopped.
  if (!isBetweenExits(plan, fill.priceCents)) return voidRound(draft, fill.priceCents)

  // A fill at the open has the whole bar after it, so both exits may count in that bar.
  const isAtOpen = fill.fillBasis !== 'chart_limit_simulation'
  if (isAtOpen && !isNextOpen && fill.priceCents !== order.priceCents) {
    fill.note = { kind: 'gap_entry', planCents: order.priceCents }
  }
  openPosition(draft, fill)
  // After an entry within the bar, only the stop counts: the target may have been reached before the entry.
  const exit = exitWithin(draft.position!, bar)
  // Say a long waits for 1000 and the bar opens at 1020 with high 1110 and low 990. A target of
  // 1100 is not taken, since the high may have come before the entry, and the position stays open.
  if (exit && (isAtOpen || exit.trigger === 'stop')) leave(draft, exit)
}

function voidRound(draft: RunDraft, priceCents: number): void {
  const { side, stopCents } = draft.plan!
  const isBeyondStop = side === 'long' ? priceCents <= stopCents : priceCents >= stopCents
  const note = { kind: 'void', against: isBeyondStop ? 'stop' : 'target' } as const
  record(draft, { kind: 'unfilled', message: eventMessage('voided'), priceCents, note })
  halt(draft, 'void', eventMessage('voided'))
}

interface Exit extends Fill {
  trigger: ExitTrigger
}

function playPosition(draft: RunDraft, bar: BarCents): void {
  const position = draft.position!
  // An exit due at the open comes before everything else in the bar, so scale orders are then left
  // alone. If the exit is locked, the bar fills neither it nor them.
  const openingExit = exitAtOpen(position, bar)
  const exit = openingExit ?? exitWithin(position, bar)
  if (exit && isLockedAgainst(bar, exitSide(position.side))) return holdBack(draft, exit.trigger, bar)
  if (!openingExit) fillScaleOrders(draft, bar, exit)
  // The position is asked for again because a reduction of the whole may just have ended the
  // trade.
  if (exit && draft.position) leave(draft, exit)
}

function holdBack(draft: RunDraft, trigger: ExitTrigger, bar: BarCents): void {
  const position = draft.position!
  // Further locked bars change nothing, so triggerTime and lock stay those of the bar in which the
  // exit first came due.
  if (position.pendingExit) return
  const lock = bar.lock!
  draft.position = { ...position, pendingExit: { reason: 'locked', trigger, lock, triggerTime: bar.time } }
  record(draft, {
    kind: 'unfilled',
    message: eventMessage('exitLocked'),
    note: { kind: 'limit_pending', trigger, lock },
  })
}

function exitAtOpen(position: TrainingPosition, { open }: BarCents): Exit | null {
  const { side, stopCents, targetCents, pendingExit } = position
  // A held-back exit leaves at this open wherever it stands, even if the price has come back
  // between the exits. Due at 900 with an open of 850, it fills at 850.
  if (pendingExit) {
    const { trigger, lock, triggerTime } = pendingExit
    const note = { kind: 'limit_deferred', trigger, lock, triggerTime, planCents: levelOf(position, trigger) } as const
    return { trigger, priceCents: open, fillBasis: 'gap_open_simulation', message: exitMessage(trigger), note }
  }
  if (!hasExits(position) || isBetweenExits({ side, stopCents, targetCents }, open)) return null
  const trigger = (side === 'long' ? open <= stopCents : open >= stopCents) ? 'stop' : 'target'
  const planCents = levelOf(position, trigger)
  // An open exactly on the level is an ordinary fill at the planned price and gets no gap note.
  if (open === planCents) return exitAtLevel(position, trigger)
  const note = { kind: 'gap_exit', trigger, planCents } as const
  return { trigger, priceCents: open, fillBasis: 'gap_open_simulation', message: exitMessage(trigger), note }
}

function exitWithin(position: TrainingPosition, { high, low }: BarCents): Exit | null {
  if (!hasExits(position)) return null
  const { side, stopCents, targetCents } = position
  const isStopped = side === 'long' ? low <= stopCents : high >= stopCents
  const isOnTarget = side === 'long' ? high >= targetCents : low <= targetCents
  // The stop wins when both levels are touched: a long with 900 and 1100 in a bar from 890 to 1110
  // leaves at 900, with a note that both were hit.
  if (!isStopped) return isOnTarget ? exitAtLevel(position, 'target') : null
  const exit = exitAtLevel(position, 'stop')
  return isOnTarget ? { ...exit, note: { kind: 'both_hit', stopCents, targetCents } } : exit
}

function exitAtLevel(position: TrainingPosition, trigger: ExitTrigger): Exit {
  const priceCents = levelOf(position, trigger)
  return { trigger, priceCents, fillBasis: 'chart_limit_simulation', message: exitMessage(trigger) }
}

function leave(draft: RunDraft, { trigger, ...fill }: Exit): void {
  closePosition(draft, fill, trigger)
  halt(draft, trigger, exitMessage(trigger))
}

function fillScaleOrders(draft: RunDraft, bar: BarCents, exit: Exit | null): void {
  for (const scale of ['add', 'reduce'] as const) {
    // Read anew in each turn, since handling the addition replaces the position object.
    const { scaleOrders, side } = draft.position!
    const order = scaleOrders?.[scale]
    if (!order || !isReached(order, bar)) continue
    const fill = fillOf(order, bar, `${scale}Filled`)
    if (exit && !isFilledBefore(exit, scale, fill, bar)) continue
    const isLocked = isLockedAgainst(bar, scale === 'add' ? entrySide(side) : exitSide(side))
    // A filled order is removed before the position is scaled, so it can't fill twice. A locked
    // one stays and is marked as due.
    setScaleOrder(draft, scale, isLocked ? { ...order, isDue: true } : undefined)
    if (isLocked) continue
    // A reduction by a fraction of 1 or more closes the whole position and ends the round as a
    // manual close.
    if (scale === 'add' || order.fraction < 1) scalePosition(draft, scale, order.fraction, fill)
    else {
      closePosition(draft, { ...fill, message: eventMessage('closedByHand') })
      halt(draft, 'manual', eventMessage('finished'))
    }
  }
}

/**
 * Whether an order counts in the bar that ends the trade. On the exit's side of the open, the price passes the nearer of
 * the two first. On the other side nobody knows, so an order counts there if it makes the result worse: an addition
 * before a stop, a reduction before a target.
 */
function isFilledBefore(exit: Exit, scale: ScaleKind, { priceCents, fillBasis }: Fill, { open }: BarCents): boolean {
  // The open comes before any exit within the bar, and exits at the open never get here.
  if (fillBasis === 'gap_open_simulation') return true
  const [toOrder, toExit] = [priceCents - open, exit.priceCents - open]
  // With an open of 1000, a reduction at 1050 fills before a target at 1100, as 50 is less than
  // 100. A tie counts as filled.
  if (toOrder > 0 === toExit > 0) return Math.abs(toOrder) <= Math.abs(toExit)
  return exit.trigger === (scale === 'add' ? 'stop' : 'target')
}

export function setScaleOrder(draft: RunDraft, scale: ScaleKind, order: ScaleOrder | undefined): void {
  // Builds a new object without the old order instead of changing the existing one. Passing
  // undefined therefore deletes the order and keeps the other scale's.
  const { [scale]: _replaced, ...others } = draft.position!.scaleOrders ?? {}
  draft.position = { ...draft.position!, scaleOrders: order ? { ...others, [scale]: order } : others }
}

function isReached({ priceCents, waitsFor, isDue }: WaitingPrice, { high, low }: BarCents): boolean {
  return isDue === true || (waitsFor === 'rise' ? high >= priceCents : low <= priceCents)
}

/** At the order's price, or at the open when the bar opens beyond it. */
function fillOf({ priceCents, waitsFor, isDue }: WaitingPrice, { open }: BarCents, message: string): Fill {
  // An order waiting for a fall to 1000 fills at 980 when the bar opens there. One that is already
  // due takes the open whatever it is.
  const isBeyond = isDue || (waitsFor === 'rise' ? open >= priceCents : open <= priceCents)
  return isBeyond
    ? { priceCents: open, fillBasis: 'gap_open_simulation', message: eventMessage(message) }
    : { priceCents, fillBasis: 'chart_limit_simulation', message: eventMessage(message) }
}

function hasExits({ stopCents }: TrainingPosition): boolean {
  // A stop of 0 stands for a position without exits. Without this test, a short would be stopped
  // in every bar, since any high is above 0.
  return stopCents > 0
}

function levelOf({ stopCents, targetCents }: TrainingPosition, trigger: ExitTrigger): number {
  return trigger === 'stop' ? stopCents : targetCents
}

function exitMessage(trigger: ExitTrigger) {
  return eventMessage(trigger === 'stop' ? 'stopFilled' : 'targetFilled')
}
