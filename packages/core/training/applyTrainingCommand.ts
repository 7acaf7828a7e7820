/*
 * Turns a command into the next state of a round, or refuses it by throwing. The run handed in is
 * copied to a draft, `act` picks the handler for the command, and the handler checks the draft
 * before it changes it and records events. Fills by hand take the close of the cursor's bar, while
 * orders that wait are only stored here and are met when `playNextBar` moves on. A command must
 * name the run's current sequence, which rises by one with each command applied, and its receipt
 * lets it be repeated without effect.
 */
import { trainingCommandKey, type DrillCommand } from './DrillCommand.ts'
import { playNextBar, setScaleOrder } from './playNextBar.ts'
import {
  barCentsAt,
  entrySide,
  exitSide,
  isExitLocked,
  isLockedAgainst,
  isQuickRun,
  isSideLocked,
  lastReachableIndex,
} from './position.ts'
import {
  closePosition,
  draftOf,
  eventMessage,
  halt,
  markEquity,
  openPosition,
  record,
  scalePosition,
  settleAtEnd,
  SIZE_TOLERANCE,
  type Fill,
  type RunDraft,
} from './RunDraft.ts'
import { refuse } from './TrainingMessage.ts'
import type { TrainingPlan, TrainingPosition, TrainingRun, WaitingPrice } from './TrainingRun.ts'
import { isBetweenExits, isPrice, isSize, validateTrainingPlan } from './validateTrainingPlan.ts'

/**
 * Picks the member of the command union with the given `type`, so that a handler sees just its own
 * fields.
 */
type Command<Type extends DrillCommand['type']> = Extract<DrillCommand, { type: Type }>

/**
 * Applies one command and returns the next run, or the same one when the command has been applied before. Throws a
 * `TrainingRefusal` for a command that the run does not allow. Page and service play by this function alone.
 */
export function applyTrainingCommand(run: TrainingRun, command: DrillCommand): { run: TrainingRun } {
  // The key stands for the content of the command, so an id sent again with other content can be
  // told from a plain repeat.
  const key = trainingCommandKey(command)
  // This comes before the checks on status and sequence, because a repeated command is out of date
  // by then, and may be the one that finished the run. `hasOwn` keeps an id such as "constructor"
  // from finding an inherited member.
  if (Object.hasOwn(run.receipts, command.id)) {
    return run.receipts[command.id]!.key === key ? { run } : refuse('miscUi.training.err.commandReused')
  }
  if (run.status === 'finished') refuse('miscUi.training.err.finished')
  if (command.expectedSequence !== run.sequence) refuse('miscUi.training.err.outOfDate')

  // The copy shares nested objects such as `position` with `run`. Handlers must replace them, as
  // `amendExit` does, and not write into them, or the earlier run would change too.
  const draft = draftOf(run)
  act(draft, command)
  // A refusal has thrown before this line, so refused commands neither count nor leave a receipt.
  draft.sequence++
  const receipt = { commandId: command.id, key, sequence: draft.sequence }
  draft.receipts = { ...run.receipts, [command.id]: receipt }
  return { run: draft }
}

/**
 * Advances bar by bar until the round ends or `isEnough` holds, as so many "advance" commands would. It leaves no
 * receipts, because thousands of bars would each copy those before them.
 */
export function advanceTrainingRun(run: TrainingRun, isEnough: (run: TrainingRun) => boolean): TrainingRun {
  // At least one step is played, even if `isEnough` already holds, and the run must be active when
  // it is handed in. `isEnough` is given the same draft each time, so it should not keep it.
  const draft = draftOf(run)
  do {
    advance(draft)
    // Counted as a command would be, so that the next real command expects the right sequence.
    draft.sequence++
  } while (draft.status === 'active' && !isEnough(draft))
  return draft
}

/**
 * The advance that reaches the last bar only plays it. The one after that closes what is open at
 * that bar's close and ends the round.
 */
function advance(draft: RunDraft): void {
  if (draft.cursor < lastReachableIndex(draft)) playNextBar(draft)
  else settleAtEnd(draft)
}

function act(draft: RunDraft, command: DrillCommand): void {
  switch (command.type) {
    case 'set_plan':
      return setPlan(draft, validateTrainingPlan(command.plan))
    case 'clear_plan':
      return clearPlan(draft)
    case 'amend_exit':
      return amendExit(draft, command)
    case 'amend_order':
      return amendOrder(draft, command)
    case 'place_scale_order':
      return placeScaleOrder(draft, command)
    case 'cancel_scale_order':
      return cancelScaleOrder(draft, command)
    case 'add':
    case 'reduce':
      return scaleNow(draft, command)
    case 'advance':
      return advance(draft)
    case 'finish':
      return finish(draft, command)
    // The types leave no other command, but one that arrives as data can still carry an unknown
    // `type`.
    default:
      return refuse('miscUi.training.err.unknownCommand')
  }
}

function setPlan(draft: RunDraft, plan: TrainingPlan): void {
  // `startIndex` moves to the bar of the plan, so a plan can be replaced until the next bar is
  // shown. Planned on bar 5, it can be changed on bar 5, but on bar 6 it has to be cleared first.
  const isFixed = draft.plan !== null && draft.cursor > draft.startIndex
  if (draft.position || isFixed) refuse('miscUi.training.err.planFixed')
  requireNextBar(draft)
  const { close } = barCentsAt(draft, draft.cursor)
  if (plan.entryMode === 'market') {
    // At any other price, a trade could be opened at one that has passed.
    if (plan.entryCents !== close) refuse('miscUi.training.err.priceMoved')
    if (isSideLocked(draft, plan.side)) refuse('trainingQuickUi.err.locked')
  }
  // `openPosition` reads side, exits and size from `draft.plan`, so the plan must be in place
  // before the fill below.
  draft.plan = plan
  // The round begins where it is planned, however many bars were watched before.
  draft.startIndex = draft.cursor
  record(draft, { kind: 'plan', message: eventMessage('planned'), plan })
  if (plan.entryMode === 'market') openPosition(draft, fillAtClose(draft, 'entryFilled'))
  else draft.entryOrder = plan.entryMode ? { kind: 'next_open' } : limitOrder(draft, plan)
}

function clearPlan(draft: RunDraft): void {
  if (draft.position) refuse('miscUi.training.err.planFixed')
  if (draft.plan) record(draft, { kind: 'clear', message: null })
  draft.plan = null
  draft.entryOrder = null
}

function amendExit(draft: RunDraft, { stopCents, targetCents }: Command<'amend_exit'>): void {
  const position = requirePosition(draft)
  if (isQuickRun(draft)) refuse('trainingQuickUi.err.noExits')
  if (position.pendingExit) refuse('miscUi.training.err.exitLocked')
  const { side } = position
  // The exits are measured against the latest close, not the entry. A long bought at 1000 can
  // raise its stop to 1020 once the close is 1050.
  const isAllowed = isBetweenExits({ side, stopCents, targetCents }, barCentsAt(draft, draft.cursor).close)
  if (!isPrice(stopCents) || !isPrice(targetCents) || !isAllowed) refuse('miscUi.training.err.exitBeyondPrice')
  draft.position = { ...position, stopCents, targetCents }
  record(draft, { kind: 'amend', message: null, stopCents, targetCents })
}

/**
 * Unlike `setPlan`, this works after bars have passed, and it leaves the start of the round where
 * it was. Only a limit order can be changed.
 */
function amendOrder(draft: RunDraft, command: Command<'amend_order'>): void {
  const { entryCents, stopCents, targetCents } = command
  if (!draft.plan || draft.entryOrder?.kind !== 'limit') refuse('miscUi.training.err.noOrder')
  const plan = validateTrainingPlan({ ...draft.plan, entryCents, stopCents, targetCents })
  draft.plan = plan
  // A fresh order is built, because the side it waits on may change: with the close at 1000,
  // moving the entry from 950 to 1050 turns a wait for a fall into one for a rise.
  draft.entryOrder = limitOrder(draft, plan)
  record(draft, { kind: 'plan', message: eventMessage('planned'), plan })
}

function placeScaleOrder(draft: RunDraft, { scale, priceCents, fraction }: Command<'place_scale_order'>): void {
  const position = requirePosition(draft)
  if (scale !== 'add' && scale !== 'reduce') refuse('miscUi.training.err.unknownCommand')
  if (!isPrice(priceCents)) {
    refuse('miscUi.training.err.pricePositive', { name: { key: 'miscUi.training.name.entry' } })
  }
  // Waiting additions are not reserved. With 0.5 held and 0.5 waiting, 0.25 can still be added by
  // hand, and `scalePosition` then cuts the waiting order to the 0.25 that is left.
  requireFraction(position, scale, fraction)
  const side = scale === 'add' ? entrySide(position.side) : exitSide(position.side)
  setScaleOrder(draft, scale, { ...waitingPrice(draft, priceCents, side), fraction })
  record(draft, { kind: 'order', message: null, scale, priceCents, size: fraction })
}

function cancelScaleOrder(draft: RunDraft, { scale }: Command<'cancel_scale_order'>): void {
  if (!requirePosition(draft).scaleOrders?.[scale]) refuse('miscUi.training.err.noOrder')
  setScaleOrder(draft, scale, undefined)
  // Without a price, the event means that the resting order was taken back.
  record(draft, { kind: 'order', message: null, scale })
}

function scaleNow(draft: RunDraft, { type, fraction }: Command<'add' | 'reduce'>): void {
  const position = requirePosition(draft)
  requireFraction(position, type, fraction)
  // Closing the whole position at once is `finish`.
  if (type === 'reduce' && fraction === 1) refuse('miscUi.training.err.badSize')
  // An addition needs a bar still to come, whereas a reduction is allowed on the last one.
  if (type === 'add') requireNextBar(draft)
  if (type === 'add' ? isSideLocked(draft, position.side) : isExitLocked(draft)) refuse('trainingQuickUi.err.locked')
  scalePosition(draft, type, fraction, fillAtClose(draft, `${type}Filled`))
  // The fill is at the close, but a reduction books its fee at once: closing 0.375 of the account
  // at 1 % costs 0.00375. The mark must therefore follow the fill.
  markEquity(draft)
}

function finish(draft: RunDraft, { passive }: Command<'finish'>): void {
  if (draft.position) {
    if (!isExitLocked(draft)) closePosition(draft, fillAtClose(draft, 'closedByHand'))
    else if (passive) closeAfterLock(draft)
    else refuse('trainingQuickUi.err.locked')
  }
  // Also reached without a position, when the round just ends. After a trade, the closing fill is
  // recorded first and "finish" stays the last event.
  halt(draft, 'manual', eventMessage('finished'))
}

/** Whoever leaves while the price is locked still holds the position until somebody trades with them. */
function closeAfterLock(draft: RunDraft): void {
  const side = exitSide(draft.position!.side)
  while (draft.cursor < lastReachableIndex(draft)) {
    // The cursor moves before anything is recorded, because events and marks take their time from
    // its bar. The bar it starts on is known to be locked.
    draft.cursor++
    const bar = barCentsAt(draft, draft.cursor)
    if (!isLockedAgainst(bar, side)) {
      const message = eventMessage('closedAfterLock')
      return closePosition(draft, { priceCents: bar.open, fillBasis: 'gap_open_simulation', message })
    }
    // Each bar that stays locked adds the loss or gain at its close to the equity curve. The bar
    // of the exit gets its mark from `closePosition`.
    markEquity(draft)
  }
  // No bar opened freely, so the position is closed at the last close and the note says that this
  // was forced.
  closePosition(draft, { ...fillAtClose(draft, 'forcedAtEnd'), note: { kind: 'sample_end_forced' } })
}

function fillAtClose(draft: RunDraft, message: string): Fill {
  const priceCents = barCentsAt(draft, draft.cursor).close
  return { priceCents, fillBasis: 'chart_close_simulation', message: eventMessage(message) }
}

function limitOrder(draft: RunDraft, { side, entryCents }: TrainingPlan): TrainingRun['entryOrder'] {
  return { kind: 'limit', ...waitingPrice(draft, entryCents, entrySide(side)) }
}

/** At the market's own price, an order takes that price or a better one. */
function waitingPrice(draft: RunDraft, priceCents: number, side: 'buy' | 'sell'): WaitingPrice {
  const { close } = barCentsAt(draft, draft.cursor)
  // With the close at 1000, an order at 1050 waits for a rise and one at 950 for a fall. At
  // exactly 1000, a sale waits for a rise and a purchase for a fall.
  const isAbove = priceCents > close || (priceCents === close && side === 'sell')
  return { priceCents, waitsFor: isAbove ? 'rise' : 'fall' }
}

function requirePosition({ position }: RunDraft): TrainingPosition {
  return position ?? refuse('miscUi.training.err.noPosition')
}

function requireNextBar(draft: RunDraft): void {
  if (draft.cursor >= lastReachableIndex(draft)) refuse('miscUi.training.outcome.noNextDetail')
}

function requireFraction({ size }: TrainingPosition, scale: 'add' | 'reduce', fraction: number): void {
  // The tolerance forgives rounding in summed sizes: with 0.75 held, 0.25 fits and 0.26 does not.
  // NaN passes this comparison, so `isSize` has to catch it.
  const isTooMuch = scale === 'add' && size + fraction > 1 + SIZE_TOLERANCE
  if (!isSize(fraction) || isTooMuch) refuse('miscUi.training.err.badSize')
}
