/*
 * Holds the review timeline against the runs it is built from. Random games are played command by
 * command while the state at each bar is noted, and the timeline made from their records has to
 * show the same states. Two fixed games then check the order, sizes and captions of single
 * operations. The helpers at the end wrap a finished run as a review and push a run forward by one
 * command.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { applyTrainingCommand } from '#packages/core/training/applyTrainingCommand.ts'
import { continueTrainingRun } from '#packages/core/training/createTrainingRun.ts'
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import { averageEntryCents, lastReachableIndex } from '#packages/core/training/position.ts'
import { compoundReturns } from '#packages/core/training/summarizeTrainingRounds.ts'
import { openTestRun, play, type TestBar } from '#packages/core/training/training.testing.ts'
import { TrainingRefusal } from '#packages/core/training/TrainingMessage.ts'
import { summarizeTrainingRound } from '#packages/core/training/trainingRunMetrics.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import type { DrillRecord, DrillReview } from '#packages/core/wire/drills.ts'
import { buildReviewTimeline } from './buildReviewTimeline.ts'
import { buildReviewTradeMarks, formatReviewOpCaption } from './reviewModel.ts'

/** A small generator with a seed, so that a failure can be repeated. */
function randomOf(seed: number) {
  let state = seed
  return () => {
    // The product can pass the range of exact integers and be rounded, but the rounding is the
    // same each time, so a seed still repeats its sequence.
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return state / 2 ** 31
  }
}

/**
 * Each price builds on the one before it, so the bars form a walk that starts at 10.
 */
function randomBars(random: () => number): TestBar[] {
  let price = 10
  return Array.from({ length: 60 }, () => {
    // About 6% of the bars are a bare number, the current price with either sign, and leave the
    // price as it was.
    if (random() < 0.06) return (random() < 0.5 ? 1 : -1) * price
    const open = price * (1 + (random() - 0.5) * 0.04)
    const close = open * (1 + (random() - 0.5) * 0.06)
    price = Number(close.toFixed(2))
    // High and low lie 1% outside the body: an open of 10 and a close of 10.2 give 10.302 and 9.9.
    return [open, Math.max(open, close) * 1.01, Math.min(open, close) * 0.99, price]
  })
}

/**
 * Proposes a command without asking whether the run allows it; the caller deals with refusals. All
 * candidates are built before one is chosen, so adding or moving a call of random changes the game
 * that each seed plays.
 */
function randomAction(run: TrainingRun, random: () => number): Partial<DrillCommand> {
  const close = Math.round(run.source.candles[run.cursor]!.close * 100)
  // The share is the full width of the band: near(0.04) at a close of 1000 gives 980 to 1020.
  const near = (share: number) => Math.round(close * (1 + share * (random() - 0.5)))
  // These suit a long, with the stop below and the target above. The short plan swaps them.
  const exits = { stopCents: Math.round(close * 0.95), targetCents: Math.round(close * 1.07) }
  const plans = [
    { side: 'long', entryCents: close, stopCents: 0, targetCents: 0, entryMode: 'market', size: 0.5 },
    { side: 'long', entryCents: near(0.04), ...exits, size: 0.4 },
    {
      side: 'short',
      entryCents: close,
      stopCents: exits.targetCents,
      targetCents: exits.stopCents,
      entryMode: 'next_open',
    },
  ] as const
  const fraction = random() < 0.2 ? 1 : 0.25
  const actions: Partial<DrillCommand>[] = [
    { type: 'set_plan', plan: plans[Math.floor(random() * plans.length)]! },
    { type: 'clear_plan' },
    { type: 'amend_exit', ...exits },
    { type: 'amend_order', entryCents: near(0.02), ...exits },
    { type: 'add', fraction: 0.2 },
    { type: 'reduce', fraction: 0.3 },
    { type: 'place_scale_order', scale: random() < 0.5 ? 'add' : 'reduce', priceCents: near(0.05), fraction },
    { type: 'cancel_scale_order', scale: 'add' },
    { type: 'finish' },
  ]
  // Advancing is favoured so that games get through their bars instead of piling commands on one
  // of them.
  return random() < 0.6 ? { type: 'advance' } : actions[Math.floor(random() * actions.length)]!
}

/** What a review has to show of a bar. */
function shownOf({ position, marks }: TrainingRun, earlier: readonly number[]) {
  // Takes the newest mark, so the run must have at least one.
  const roundPnl = marks.at(-1)!.returnRate
  // Computed figures are wrapped in closeTo because the replay may add them up in another order;
  // stop and target are plain divisions and must match exactly.
  return {
    position: position && {
      side: position.side,
      size: expect.closeTo(position.size, 9),
      avgCost: expect.closeTo(averageEntryCents(position) / 100, 9),
      stop: position.stopCents / 100,
      target: position.targetCents / 100,
    },
    orders: Object.entries(position?.scaleOrders ?? {}).flatMap(([scale, order]) => (order ? scale : [])),
    questionReturn: expect.closeTo(compoundReturns([...earlier, roundPnl]), 9),
  }
}

test('at every bar, a review shows what the run was while it was played', () => {
  for (let seed = 1; seed <= 60; seed++) {
    const random = randomOf(seed)
    // Keyed by bar, so a later command on the same bar overwrites the earlier state. What is
    // compared is therefore the last state of a bar, across rounds too.
    const lived = new Map<number, ReturnType<typeof shownOf>>()
    const records: DrillRecord[] = []
    let run: TrainingRun | null = openTestRun(randomBars(random), { mode: 'random', rules: { feeRate: 0.001 } })
    let last = run
    while (run) {
      // Returns of the rounds already finished, on which the return of the question builds. A
      // round without a trade counts as 0.
      const earlier = records.map(({ accountReturnRate }) => accountReturnRate ?? 0)
      while (run.status === 'active') {
        const previous: TrainingRun = run
        const { sequence } = previous
        // The command names the sequence of the run it was made for, and its id follows from that.
        const command = { ...randomAction(previous, random), id: `c${sequence}`, expectedSequence: sequence }
        try {
          run = applyTrainingCommand(run, command as DrillCommand).run
        } catch (refusal) {
          // A refusal is an expected answer to a random command and leaves the run as it was. Any
          // other error is a real failure.
          if (!(refusal instanceof TrainingRefusal)) throw refusal
          // On the last reachable bar a refused command would leave the game standing still, so an
          // advance is applied in its place.
          if (run.cursor >= lastReachableIndex(run)) run = advanceTo(run)
        }
        // A refused command leaves the same object in place, so comparing references is enough to
        // see whether anything happened.
        if (run !== previous) lived.set(run.cursor, shownOf(run, earlier))
      }
      records.push({
        ...summarizeTrainingRound(run, []),
        roundNo: records.length + 1,
        plan: run.plan,
        events: run.events,
      })
      last = run
      // The next round starts from the finished run. A null means that there is none, which ends
      // the game.
      run = continueTrainingRun(run, run.source)
    }
    // A review carries the candles apart from the run, so the source is split off.
    const { source, ...state } = last
    const { states, finalReturn } = buildReviewTimeline(reviewOf(records, state, source.candles))
    // Only bars that were noted during play are compared; the timeline has states for the others
    // as well.
    const shown = [...lived.keys()].map((index) => {
      const { position, scaleOrders, questionReturn } = states[index]!
      return { seed, index, position, orders: Object.keys(scaleOrders), questionReturn }
    })
    // Seed and index stand on both sides so that a mismatch names the game and the bar.
    expect(shown).toEqual([...lived].map(([index, facts]) => ({ seed, index, ...facts })))
    expect(finalReturn).toBeCloseTo(compoundReturns(records.map((record) => record.accountReturnRate ?? 0)), 9)
  }
})

test('the last words on a bar are about the trade that ended there, with what its order was about', () => {
  const bars = [1, 2, 3].map(() => [10, 10, 10, 10] as TestBar)
  const buy = { side: 'long', entryCents: 1000, stopCents: 0, targetCents: 0, entryMode: 'market', size: 0.5 } as const
  // The price of 12 is out of reach of bars that stay at 10, so this order is still resting when
  // the trade ends.
  const order = { type: 'place_scale_order', scale: 'reduce', priceCents: 1200, fraction: 0.5 } as const
  const steps = [{ type: 'set_plan', plan: buy }, order, { type: 'advance' }, { type: 'finish' }] as const
  const sold = play(openTestRun(bars), ...steps)
  // A second round that is finished at once, without a plan, and must add no operation after the
  // exit.
  const idle = play(continueTrainingRun(sold, sold.source)!, { type: 'finish' })
  const { source, ...state } = idle
  const records = [sold, idle].map((run, index) => {
    return { ...summarizeTrainingRound(run), roundNo: index + 1, plan: run.plan, events: run.events }
  })
  const { ops } = buildReviewTimeline(reviewOf(records, state, source.candles))
  // The order asks for half of a position of 0.5, hence 0.25. Its removal is listed before the
  // exit, which keeps the exit last.
  expect(ops.map(({ kind, size }) => [kind, size])).toEqual([
    ['entry', 0.5],
    ['scale_order_placed', 0.25],
    ['scale_order_dropped', undefined],
    ['exit', 0.5],
  ])
})

test('a short is sold first, and each step of it is told with its own figures', async () => {
  await speak('en')
  const plan = { side: 'short', entryCents: 1000, stopCents: 1100, targetCents: 800, size: 0.5 } as const
  // Flat bars make every fill price plain: 10 on the first two, 9 on the others.
  const bars = [10, 10, 9, 9].map((price): TestBar => [price, price, price, price])
  const step = { type: 'advance' } as const
  const run = play(
    openTestRun(bars),
    { type: 'set_plan', plan: { ...plan, entryMode: 'next_open' } },
    step,
    step,
    { type: 'reduce', fraction: 0.5 },
    { type: 'finish' },
  )
  const { source, ...state } = run
  const record = { ...summarizeTrainingRound(run), roundNo: 1, plan: run.plan, events: run.events }
  const timeline = buildReviewTimeline(reviewOf([record], state, source.candles))
  // The plan gets no mark. The entry of a short is the sale, and both the reduction and the close
  // buy back.
  expect(buildReviewTradeMarks(timeline).map(({ action }) => action)).toEqual(['sell', 'buy', 'buy'])
  // The close reports what the account gained: 10% on the price, from 10 to 9, times the size of
  // 0.5 is 5%. Reducing half of that size reads as 25%.
  expect(timeline.ops.map((op) => formatReviewOpCaption(op, timeline, t))).toEqual([
    'Bar 1: plan short at the next open, stop 11.00, target 8.00',
    'Bar 2: Short 50% at 10.00',
    'Bar 3: reduce 25% at 9.00',
    'Bar 3: closed at 9.00 +5.00%',
  ])
})

function reviewOf(
  records: readonly DrillRecord[],
  run: Omit<TrainingRun, 'source'>,
  items: TrainingRun['source']['candles'],
): DrillReview {
  const facts = { priceScale: 100, startIndex: 0, timeframe: '1d' }
  // The cast lets the review leave out fields such as market and questionNo, on which these tests
  // do not depend.
  return { records, run, bars: { from: 0, items }, ...facts } as unknown as DrillReview
}

function advanceTo(run: TrainingRun): TrainingRun {
  const command = { type: 'advance', id: `end${run.sequence}`, expectedSequence: run.sequence } as const
  return applyTrainingCommand(run, command).run
}
