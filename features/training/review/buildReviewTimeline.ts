/*
 * Rebuilds a finished question bar by bar from its stored records. For each round the events are
 * first turned into operations; then the round is replayed over the candles, and at each bar the
 * replay's state is joined with the operations that fell on it. The return of the scored rounds so
 * far is carried from round to round, so records must come in playing order. Bars that no replay
 * touched are filled in at the end.
 */
import { averageEntryCents } from '#packages/core/training/position.ts'
import { replayTrainingRound } from '#packages/core/training/replayTrainingRound.ts'
import type {
  ReviewBarState,
  ReviewExitKind,
  ReviewLevel,
  ReviewOp,
  ReviewRound,
  ReviewTimeline,
} from '#packages/core/training/ReviewTimeline.ts'
import type { RunDraft } from '#packages/core/training/RunDraft.ts'
import { compoundReturns } from '#packages/core/training/summarizeTrainingRounds.ts'
import type { TrainingEvent, TrainingSide, TrainingSource } from '#packages/core/training/TrainingRun.ts'
import type { DrillRecord, DrillReview } from '#packages/core/wire/drills.ts'

type ScaleOrders = NonNullable<NonNullable<RunDraft['position']>['scaleOrders']>
type Exits = Pick<NonNullable<RunDraft['position']>, 'stopCents' | 'targetCents'>

/** How the exits of a round changed, and from which bar on. */
type ExitHistory = (Exits & { index: number })[]

/** What the replay of a round has shown. */
interface ReplayedRound {
  /**
   * Grows only when stop or target differs from the entry before it.
   */
  history: ExitHistory
  entryIndex: number | null
  exitIndex: number | null
  /**
   * The newest mark of the replay, used when the record has no account return of its own.
   */
  lastReturn: number
}

/** Works out what happened at every bar of a finished question. Its states are those that the run had while it was played. */
export function buildReviewTimeline(review: DrillReview): ReviewTimeline {
  const source = sourceOf(review)
  const { priceScale, startIndex } = review
  const times = source.candles.map(({ time }) => time)
  // Events and records know only times, while the timeline counts in bars. This map is the bridge
  // between them.
  const indexByTime = new Map(times.map((time, index) => [time, index]))
  const states: ReviewBarState[] = []
  const rounds: ReviewRound[] = []
  // Return of the question before the current round. It changes only after a round's replay, so
  // that the bars of a round do not count its own result twice.
  let returnBefore = 0
  for (const record of review.records) {
    const ops = opsOf(record, indexByTime, priceScale)
    let nextOp = 0
    const replayed: ReplayedRound = { history: [], entryIndex: null, exitIndex: null, lastReturn: 0 }
    replayTrainingRound(source, review.run.rules.feeRate, record, (run, index) => {
      const firstOp = nextOp
      // The pointer only moves forward, which needs operations in bar order. An operation on a bar
      // that the replay passes over is shown at the next bar it visits.
      while (ops[nextOp] && ops[nextOp]!.barIndex <= index) nextOp++
      const opsOfBar = firstOp === nextOp ? NOTHING_HELD.ops : ops.slice(firstOp, nextOp)
      const shown = stateOf(run, opsOfBar, returnBefore)
      // Two rounds share the bar at which one ends and the next begins.
      const before = states[index]
      // The later round decides the state of the shared bar, but the operations of both stay, the
      // older ones first.
      states[index] = before ? { ...shown, ops: [...before.ops, ...shown.ops] } : shown
      follow(replayed, run, index)
    })
    // Has to follow the replay, which fills in the exits and the last return that the round is
    // built from.
    rounds.push(roundOf(record, ops, replayed, indexByTime, priceScale))
    if (record.scored) returnBefore = compoundReturns([returnBefore, record.accountReturnRate ?? 0])
  }
  return {
    startIndex,
    times,
    priceScale,
    rounds,
    ops: rounds.flatMap(({ ops }) => ops),
    states: fillGaps(states, times.length),
    finalReturn: returnBefore,
  }
}

/**
 * The replay gets the question number as its symbol, so the code is Q3 for question 3, whatever
 * the review's own symbol is.
 */
function sourceOf({ questionNo, market, timeframe, bars, priceScale, adjust }: DrillReview): TrainingSource {
  const symbol = { code: `Q${questionNo}`, name: '', market, type: 'stock' } as const
  return { symbol, timeframe, candles: bars.items, priceScale, dataRevision: '1', adjust }
}

/**
 * Translates one replay state from cents into prices. A pending plan is shown only while the round
 * is active, holds nothing and has not traded yet. Without a position, realizedPnl is 0 even if
 * the round has closed a trade; the result is then in roundPnl.
 */
function stateOf(run: Readonly<RunDraft>, ops: readonly ReviewOp[], returnBefore: number): ReviewBarState {
  const { position, plan, status, marks, source } = run
  const priceOf = (cents: number) => cents / source.priceScale
  const roundPnl = marks.at(-1)!.returnRate
  return {
    ops,
    position: position && {
      side: position.side,
      size: position.size,
      avgCost: priceOf(averageEntryCents(position)),
      stop: priceOf(position.stopCents),
      target: priceOf(position.targetCents),
    },
    pendingPlan:
      plan && !position && status === 'active' && !marksTrade(run)
        ? { entry: plan.entryMode === 'next_open' ? null : priceOf(plan.entryCents) }
        : null,
    scaleOrders: position?.scaleOrders ? pricesOf(position.scaleOrders, priceOf) : NOTHING_HELD.scaleOrders,
    roundPnl,
    realizedPnl: position?.realizedPnl ?? 0,
    questionReturn: compoundReturns([returnBefore, roundPnl]),
  }
}

/**
 * Leaves out the key of an order that is not there, so the keys of the result are exactly the
 * resting orders.
 */
function pricesOf(orders: ScaleOrders, priceOf: (cents: number) => number): ReviewBarState['scaleOrders'] {
  const { add, reduce } = orders
  return {
    ...(add && { add: { price: priceOf(add.priceCents) } }),
    ...(reduce && { reduce: { price: priceOf(reduce.priceCents) } }),
  }
}

/** Whether the round's trade is already over, so that its plan waits for nothing any more. */
function marksTrade({ events }: Readonly<RunDraft>): boolean {
  // Only a fill that closes the trade is expected to carry a return, the same sign by which
  // fillOps tells an exit from other fills.
  return events.some(({ returnRate }) => returnRate !== undefined)
}

/**
 * Called once for each replayed bar, in order. The return is noted with or without a position, the
 * exits only while one is held.
 */
function follow(replayed: ReplayedRound, { position, marks }: Readonly<RunDraft>, index: number): void {
  replayed.lastReturn = marks.at(-1)!.returnRate
  if (!position) return
  const { stopCents, targetCents } = position
  const last = replayed.history.at(-1)
  // Unchanged exits add no entry, so a stop that stands for ten bars stays one step of the history
  // and becomes one line.
  if (last?.stopCents === stopCents && last.targetCents === targetCents) return
  replayed.history.push({ index, stopCents, targetCents })
}

/** Before, between and after the rounds, nothing changes but the bars. */
function fillGaps(states: readonly (ReviewBarState | undefined)[], length: number): ReviewBarState[] {
  const filled: ReviewBarState[] = []
  for (let index = 0; index < length; index++) {
    // A gap keeps the return of the bar before it, so the curve stays level after a round. Before
    // the first round it is 0.
    const questionReturn = filled.at(-1)?.questionReturn ?? 0
    filled.push(states[index] ?? { ...NOTHING_HELD, questionReturn })
  }
  return filled
}

/**
 * Shared by all bars without a position, so nobody may write to it or to the lists inside.
 */
const NOTHING_HELD = {
  ops: [],
  position: null,
  pendingPlan: null,
  scaleOrders: {},
  roundPnl: 0,
  realizedPnl: 0,
} as const

/**
 * Joins three sources: the record for times and results, the operations for entry and exit, the
 * replay for the exits in between. A round without an entry has no holding and no account return,
 * and shows the levels of its last plan instead.
 */
function roundOf(
  record: DrillRecord,
  ops: ReviewOp[],
  { history, lastReturn }: ReplayedRound,
  indexByTime: ReadonlyMap<number, number>,
  priceScale: number,
): ReviewRound {
  const { roundNo, id, side, startTime, endTime, haltReason } = record
  // A time that is not among the bars falls back to the first bar.
  const [startIndex, endIndex] = [indexByTime.get(startTime) ?? 0, indexByTime.get(endTime) ?? 0]
  const entry = ops.find(({ kind }) => kind === 'entry')
  const exit = ops.find(({ kind }) => kind === 'exit')
  // A trade without an exit operation is held up to the end of the round.
  const holding = entry ? { fromIndex: entry.barIndex, toIndex: exit?.barIndex ?? endIndex } : null
  const accountReturnRate = entry ? (record.accountReturnRate ?? lastReturn) : null
  return {
    roundNo,
    recordId: `${id}:${roundNo}`,
    side,
    startIndex,
    endIndex,
    entryIndex: entry?.barIndex ?? null,
    exitIndex: exit?.barIndex ?? null,
    exitKind: exit?.exitKind ?? null,
    exitReason: haltReason,
    entryPrice: entry?.price ?? null,
    exitPrice: exit?.price ?? null,
    returnRate: record.returnRate,
    accountReturnRate,
    holding,
    levels: holding
      ? heldLevels(holding, entry!.price!, history, priceScale)
      : pendingLevels(
          ops.findLast(({ kind }) => kind === 'plan' || kind === 'plan_amended'),
          endIndex,
        ),
    ops,
  }
}

/**
 * Draws the entry over the whole holding and each stop and target for as long as it stood. With a
 * holding from bar 3 to 8 and a stop moved from 900 to 950 at bar 6, the lines are 9.00 from 3 to
 * 6 and 9.50 from 6 to 8, so neighbours share a bar.
 */
function heldLevels(
  { fromIndex, toIndex }: { fromIndex: number; toIndex: number },
  entryPrice: number,
  history: ExitHistory,
  priceScale: number,
): ReviewLevel[] {
  const levels: ReviewLevel[] = [{ kind: 'entry', fromIndex, toIndex, price: entryPrice, pending: false }]
  for (const [rank, { index, stopCents, targetCents }] of history.entries()) {
    const span = {
      fromIndex: Math.max(fromIndex, index),
      toIndex: Math.min(toIndex, history[rank + 1]?.index ?? toIndex),
    }
    // Drops exits that were replaced before the holding began or set after it ended.
    if (span.toIndex < span.fromIndex) continue
    // 0 cents stand for no stop, and likewise for no target below.
    if (stopCents > 0) levels.push({ kind: 'stop', ...span, price: stopCents / priceScale, pending: false })
    if (targetCents > 0) levels.push({ kind: 'target', ...span, price: targetCents / priceScale, pending: false })
  }
  return levels
}

function pendingLevels(plan: ReviewOp | undefined, endIndex: number): ReviewLevel[] {
  if (!plan) return []
  // The span is never shorter than the bar of the plan, even if the end of the round comes out
  // before it.
  const span = { fromIndex: plan.barIndex, toIndex: Math.max(plan.barIndex, endIndex), pending: true }
  return (['entry', 'stop', 'target'] as const).flatMap((kind) => {
    const price = plan[kind]
    // An entry at the next open has no price, and an unset stop or target is 0; neither gets a
    // line.
    return price ? [{ kind, ...span, price }] : []
  })
}

function opsOf(record: DrillRecord, indexByTime: ReadonlyMap<number, number>, priceScale: number): ReviewOp[] {
  const ops: ReviewOp[] = []
  // One context lives through the whole round and is changed by each event, so the events must be
  // read in their stored order.
  const context: OpContext = { hasPlan: false, size: 0, orders: new Set(), record, priceScale }
  for (const event of record.events) {
    const barIndex = indexByTime.get(event.time)
    // An event outside the bars is passed over before it reaches the context, so it also leaves
    // the plan, the size and the orders as they were.
    if (barIndex === undefined) continue
    const { roundNo } = record
    for (const op of opsOfEvent(event, context)) {
      const placed = { id: `${roundNo}-${event.sequence}-${op.kind}`, roundNo, barIndex, time: event.time, ...op }
      const last = ops.at(-1)
      // While a plan is being drawn, each of its changes is an event. Only the last one on a bar was meant.
      const isRedrawn =
        last?.barIndex === barIndex && REDRAWN.some((kinds) => kinds.includes(last.kind) && kinds.includes(op.kind))
      // The newer figures replace the older ones, but the first kind stays: a plan that is drawn
      // and changed on one bar is still shown as a plan and not as an amendment.
      if (isRedrawn) ops[ops.length - 1] = { ...placed, kind: last.kind }
      else ops.push({ ...placed, sequence: event.sequence })
    }
  }
  return ops
}

/**
 * Kinds in the same group may replace each other. Amended exits merge only among themselves, never
 * with a plan.
 */
const REDRAWN: readonly ReviewOp['kind'][][] = [['plan', 'plan_amended'], ['exit_amended']]

/**
 * What earlier events of the round have left behind, needed to read the next one. The record and
 * the price scale stay fixed.
 */
interface OpContext {
  hasPlan: boolean
  /** What the position holds of the account. */
  size: number
  /** The resting orders of the position. */
  orders: Set<string>
  record: DrillRecord
  priceScale: number
}

type OpFacts = Omit<ReviewOp, 'id' | 'roundNo' | 'barIndex' | 'time'>

/**
 * Gives the operations of one event, often one, sometimes none or two, and updates the context on
 * the way.
 */
function opsOfEvent(event: TrainingEvent, context: OpContext): OpFacts[] {
  const { kind, sequence, plan, scale, message, note, size } = event
  const { priceScale, orders } = context
  // Leaves the price out for 0 or undefined, so that spreading it adds no empty field.
  const price = (cents: number | undefined) => (cents ? { price: cents / priceScale } : {})
  // Missing exits become 0, which later steps read as no level.
  const levels = (exits: Partial<Exits>) => ({
    stop: (exits.stopCents ?? 0) / priceScale,
    target: (exits.targetCents ?? 0) / priceScale,
  })
  switch (kind) {
    case 'plan': {
      const { side, entryCents, entryMode } = plan!
      const isAmended = context.hasPlan
      // Set before the early return below, so a market plan counts as a plan too when the round
      // finishes without a trade.
      context.hasPlan = true
      // A quick trade has no plan that anybody has drawn.
      if (entryMode === 'market') return []
      const entry = entryMode === 'next_open' ? { nextOpen: true as const } : { entry: entryCents / priceScale }
      const facts = {
        sequence,
        side,
        ...entry,
        ...levels(plan!),
        ...(plan!.size !== undefined && { size: plan!.size }),
      }
      return [{ kind: isAmended ? 'plan_amended' : 'plan', ...facts }]
    }
    case 'clear':
      // After this the next plan counts as new and not as amended.
      context.hasPlan = false
      return [{ kind: 'plan_cleared', sequence }]
    case 'amend':
      return [{ kind: 'exit_amended', sequence, ...levels(event) }]
    case 'order': {
      // An order event with a price places the order; one without a price takes it back.
      const isPlaced = event.priceCents !== undefined
      if (isPlaced) orders.add(scale!)
      else orders.delete(scale!)
      // The size of a reduce order is a share of the position, that of an add order a share of the
      // account. With 0.5 held, reducing by 0.5 means 0.25 of the account.
      const share = scale === 'reduce' ? context.size : 1
      const facts = {
        sequence,
        orderKind: scale!,
        ...price(event.priceCents),
        ...(size !== undefined && { size: size * share }),
      }
      return [{ kind: isPlaced ? 'scale_order_placed' : 'scale_order_canceled', ...facts }]
    }
    case 'fill':
    case 'trigger':
      return fillOps(event, context)
    case 'unfilled':
      if (note?.kind === 'limit_pending') return [{ kind: 'exit_pending', sequence }]
      return [{ kind: 'unfilled', sequence, ...(message && { message }) }]
    case 'finish':
      // The end gets words of its own only if a plan was left without a closed trade and the round
      // is not void. Ending it by hand is then an abandon; any other end leaves the plan unfilled.
      return context.record.closedTrades > 0 || context.record.haltReason === 'void' || !context.hasPlan
        ? []
        : [{ kind: context.record.haltReason === 'manual' ? 'abandon' : 'unfilled', sequence }]
    default:
      return []
  }
}

/**
 * Reads one fill as an entry, a scale step or the exit. The default of accountReturnRate uses
 * returnRate, which therefore has to be unpacked before it.
 */
function fillOps(event: TrainingEvent, context: OpContext): OpFacts[] {
  const { record, priceScale, orders } = context
  const {
    sequence,
    scale,
    size = 1,
    priceCents,
    returnRate,
    accountReturnRate = returnRate,
    trigger,
    fillBasis,
  } = event
  const side: TrainingSide = record.side ?? 'long'
  const facts = { sequence, side, size, price: priceCents! / priceScale }
  // Without a return the trade goes on. The size is kept up to date here for later reduce orders:
  // 0.5 less a reduction of 0.25 leaves 0.25.
  if (returnRate === undefined) {
    context.size += scale === 'reduce' ? -size : size
    // A fill simulated at the chart's close does not use up the resting order, which stays in the
    // set.
    if (scale && fillBasis !== 'chart_close_simulation') orders.delete(scale)
    return [{ kind: scale ?? 'entry', ...facts }]
  }
  const exit = {
    kind: 'exit',
    ...facts,
    exitKind: exitKindOf(record, trigger),
    returnRate,
    accountReturnRate: accountReturnRate!,
  } as const
  // Orders that still rest when the trade ends go with it. They are listed first so that the exit
  // has the last word on its bar.
  return orders.size > 0 ? [{ kind: 'scale_order_dropped', sequence }, exit] : [exit]
}

function exitKindOf({ haltReason }: DrillRecord, trigger: TrainingEvent['trigger']): ReviewExitKind {
  // A trigger on the event wins. Without one, the halt reason tells an end forced by the data or
  // the window from a manual close.
  return trigger ?? (haltReason === 'end' || haltReason === 'window' ? 'end' : 'manual')
}
