/*
 * Plays rounds on charts of a few hand-written bars and checks which fills they give and how they
 * end. `openTestRun` builds the chart, `play` sends it one command after another, and `story`
 * boils the resulting run down to a line of text that a table row can state. The tables cover
 * entries and exits bar by bar, then waiting orders that share a bar with an exit, then refused
 * plans. Single tests between them check fees, locked prices and repeated commands.
 */
import { describe, expect, test } from 'vitest'
import { applyTrainingCommand } from './applyTrainingCommand.ts'
import { averageEntryCents } from './position.ts'
import { openTestRun, play, type TestBar } from './training.testing.ts'
import type { TrainingPlan, TrainingRun } from './TrainingRun.ts'

/**
 * A bar is open, high, low, close in chart prices, while plans and fills count in hundredths of
 * them: 10 here is 1000 there.
 */
const START: TestBar = [10, 10, 10, 10]
const advance = { type: 'advance' } as const
/**
 * With the close at 1000, this buy at 950 waits for a fall. `short` mirrors it and waits for a
 * rise to 1050.
 */
const long: TrainingPlan = { side: 'long', entryCents: 950, stopCents: 900, targetCents: 1100 }
const short: TrainingPlan = { side: 'short', entryCents: 1050, stopCents: 1100, targetCents: 900 }
/**
 * A market plan must name the exact close of the bar it is made on, so this one fits only while
 * the cursor stands on a bar closing at 10.
 */
const buyNow: TrainingPlan = { side: 'long', entryCents: 1000, stopCents: 0, targetCents: 0, entryMode: 'market' }
/**
 * The 1000 here does not decide the fill, which happens at whatever the next bar opens at, such as
 * 1010.
 */
const nextOpen: TrainingPlan = { ...long, entryCents: 1000, entryMode: 'next_open' }

/** Fills as "bar: side price", then how the round ended. */
function story({ events, haltReason, source }: TrainingRun): string {
  // An exit by stop or target is recorded as "trigger", any other trade as "fill", so both kinds
  // are needed to see the whole round.
  const fills = events
    .filter(({ kind }) => kind === 'fill' || kind === 'trigger')
    .map(({ time, side, priceCents }) => {
      // An event knows only the time of its bar, so the index is looked up in the candles. Bar 0
      // is the one on which the plan is made.
      return `${source.candles.findIndex((bar) => bar.time === time)}: ${side} ${priceCents}`
    })
  // A round that ends without a fill gives its reason alone, such as "void".
  return [...fills, haltReason ?? 'active'].join(', ')
}

describe('one bar after another', () => {
  test.each<{ name: string; plan: TrainingPlan; bars: TestBar[]; story: string }>([
    { name: 'a limit waits', plan: long, bars: [[10, 10.5, 9.6, 10]], story: 'active' },
    { name: 'a limit fills at its price', plan: long, bars: [[10, 10, 9.4, 9.6]], story: '1: buy 950, active' },
    {
      name: 'a limit gapped past fills at the open',
      plan: long,
      bars: [[9.2, 9.6, 9.1, 9.3]],
      story: '1: buy 920, active',
    },
    { name: 'a gap past the stop is void', plan: long, bars: [[8.9, 9.6, 8.8, 9.3]], story: 'void' },
    {
      name: 'a breakout that opens past its target is void',
      plan: { ...long, entryCents: 1050 },
      bars: [[11.2, 12, 11, 11]],
      story: 'void',
    },
    {
      name: 'within the entry bar, the stop counts',
      plan: long,
      bars: [[10, 11.5, 8.9, 10]],
      story: '1: buy 950, 1: sell 900, stop',
    },
    {
      name: 'within the entry bar, the target does not',
      plan: long,
      bars: [[10, 11.5, 9.4, 10]],
      story: '1: buy 950, active',
    },
    {
      name: 'after an entry at the open, it does',
      plan: nextOpen,
      bars: [[10.1, 11.5, 9.4, 10]],
      story: '1: buy 1010, 1: sell 1100, target',
    },
    {
      name: 'both exits in one bar: the stop',
      plan: nextOpen,
      bars: [START, [10, 11.5, 8.5, 10]],
      story: '1: buy 1000, 2: sell 900, stop',
    },
    {
      name: 'unless the bar opens past the target',
      plan: nextOpen,
      bars: [START, [11.2, 11.5, 8.5, 10]],
      story: '1: buy 1000, 2: sell 1120, target',
    },
    {
      name: 'a gap past the stop costs more',
      plan: nextOpen,
      bars: [START, [8, 9.5, 8, 9]],
      story: '1: buy 1000, 2: sell 800, stop',
    },
    {
      name: 'a short leaves by buying',
      plan: short,
      bars: [
        [10, 10.6, 10, 10],
        [10, 10, 8.9, 9],
      ],
      story: '1: sell 1050, 2: buy 900, target',
    },
    {
      name: 'nobody buys while locked up',
      plan: nextOpen,
      bars: [10.5, [10.6, 10.8, 10.2, 10.5]],
      story: '2: buy 1060, active',
    },
    {
      name: 'nobody sells while locked down',
      plan: nextOpen,
      bars: [START, -8.9, -8.5, [8.7, 9.5, 8.6, 9]],
      story: '1: buy 1000, 4: sell 870, stop',
    },
    {
      name: 'an open trade ends with the bars',
      plan: nextOpen,
      bars: [START],
      story: '1: buy 1000, 1: sell 1000, end',
    },
  ])('$name', ({ plan, bars, story: expected }) => {
    // The expected text itself tells which rows are to run out of bars. Such a row gets no spare
    // bar and one more advance, because the advance that reaches the last bar does not yet end the
    // round.
    const isAtEnd = expected.endsWith('end')
    // The last bar only keeps the round from running out of bars.
    const run = openTestRun(isAtEnd ? [START, ...bars] : [START, ...bars, START])
    const steps = bars.map(() => advance)
    let played = play(run, { type: 'set_plan', plan })
    for (const step of isAtEnd ? [...steps, advance] : steps) {
      // A finished round refuses further commands, so a row whose stop is hit early must not be
      // sent its remaining steps.
      if (played.status === 'active') played = play(played, step)
    }
    expect(story(played)).toBe(expected)
  })
})

// Half the account buys at 1000 and a quarter at 1200. That is 0.0005 + 0.000208 units for a size
// of 0.75, and 0.75 divided by their sum is 1058.82, not the 1066.67 that weighting the prices by
// size would give.
test('the average entry price is that of the shares bought, and only what is closed pays the fee', () => {
  const run = openTestRun([START, [12, 12, 12, 12], START], { rules: { feeRate: 0.01 } })
  const bought = play(run, { type: 'set_plan', plan: { ...buyNow, size: 0.5 } }, advance, {
    type: 'add',
    fraction: 0.25,
  })
  expect(averageEntryCents(bought.position!)).toBeCloseTo(1058.82, 2)
  const reduced = play(bought, { type: 'reduce', fraction: 0.5 })
  // `baseSize` keeps the largest size held, so it stays at 0.75 when half of the position is sold.
  expect(reduced.position).toMatchObject({ size: 0.375, baseSize: 0.75 })
  // The last event is the "finish" of the round. The fill that closed the trade, which carries the
  // return, comes just before it.
  const closed = play(reduced, { type: 'finish' })
  // 0.5 gained 20 %, the rest nothing; both halves paid 1 % of their size.
  expect(closed.events.at(-2)!.accountReturnRate).toBeCloseTo(0.1 - 0.0075, 10)
})

// A bar tells how far the price went, not in which order. These rows fix what a waiting order may
// claim when the same bar also reaches an exit. With the stop at 960 and a reduction at 1050, a
// bar from 950 to 1150 touches both, and only the stop counts.
test.each<{
  name: string
  scale: 'add' | 'reduce'
  priceCents: number
  stopCents?: number
  bar: TestBar
  story: string
}>([
  {
    name: 'on the way to the target, it fills',
    scale: 'reduce',
    priceCents: 1050,
    bar: [10, 11.5, 9.5, 10],
    story: '2: sell 1050, 2: sell 1100, target',
  },
  {
    name: 'a reduction that a stop leaves in doubt does not',
    scale: 'reduce',
    priceCents: 1050,
    stopCents: 960,
    bar: [10, 11.5, 9.5, 10],
    story: '2: sell 960, stop',
  },
  {
    name: 'beyond the stop, nothing is bought any more',
    scale: 'add',
    priceCents: 850,
    bar: [10, 10.5, 8.4, 8.5],
    story: '2: sell 900, stop',
  },
  {
    name: 'beyond the target, nothing is sold any more',
    scale: 'reduce',
    priceCents: 1150,
    bar: [10, 11.8, 9.5, 11],
    story: '2: sell 1100, target',
  },
  {
    name: 'passed by the open, it fills there before the stop',
    scale: 'reduce',
    priceCents: 980,
    bar: [9.6, 10, 8.8, 9],
    story: '2: sell 960, 2: sell 900, stop',
  },
])('a waiting order in the bar of the exit: $name', ({ scale, priceCents, stopCents = 900, bar, story: expected }) => {
  // The entry fills at the open of bar 1, `bar` is bar 2, and the last START keeps the round from
  // running out.
  const run = openTestRun([START, START, bar, START])
  const held = play(run, { type: 'set_plan', plan: { ...nextOpen, size: 0.5 } }, advance)
  // The exits are set once the position is open, so that a row can bring its own stop without
  // changing the entry.
  const exits = { type: 'amend_exit', stopCents, targetCents: 1100 } as const
  const played = play(held, exits, { type: 'place_scale_order', scale, priceCents, fraction: 0.5 }, advance)
  expect(story(played)).toBe(`1: buy 1000, ${expected}`)
})

// In floating point, 0.35 - 0.34 comes out slightly below 0.01, and the size check has to accept
// it. The waiting reduction with fraction 1 sells everything at 1150, which ends the round as
// "manual".
test('a position grows by a single percent, and an order that leaves nothing of it ends the trade', () => {
  const held = play(openTestRun([START, [10, 12, 10, 11], START]), {
    type: 'set_plan',
    plan: { ...buyNow, size: 0.34 },
  })
  const grown = play(held, { type: 'add', fraction: 0.35 - 0.34 })
  const ordered = play(grown, { type: 'place_scale_order', scale: 'reduce', priceCents: 1150, fraction: 1 }, advance)
  expect(story(ordered)).toBe('0: buy 1000, 0: buy 1000, 1: sell 1150, manual')
})

// Bars 1 and 2 are locked down. An ordinary finish on bar 1 is refused, while a passive one walks
// past bar 2 and sells at the open of bar 3, 750, where the cursor stays.
test('while the price is locked, a trade is not closed by hand; leaving closes it at the first free open', () => {
  const held = play(openTestRun([START, -9, -8.1, [7.5, 8, 7, 8], START]), { type: 'set_plan', plan: buyNow }, advance)
  expect(() => play(held, { type: 'finish' })).toThrow('trainingQuickUi.err.locked')
  const left = play(held, { type: 'finish', passive: true })
  expect({ story: story(left), cursor: left.cursor }).toEqual({ story: '0: buy 1000, 3: sell 750, manual', cursor: 3 })
})

test('a repeated command changes nothing, and its id cannot name another one', () => {
  const plan = { id: 'plan-0', expectedSequence: 0, type: 'set_plan', plan: long } as const
  const { run } = applyTrainingCommand(openTestRun([START, START]), plan)
  // The repeated command still expects sequence 0 although the run is at 1. It gets the very same
  // object back because its receipt is found before the sequence is compared.
  expect(applyTrainingCommand(run, plan).run).toBe(run)
  const other = { ...plan, plan: { ...long, size: 0.5 } }
  expect(() => applyTrainingCommand(run, other)).toThrow('miscUi.training.err.commandReused')
  expect(() => applyTrainingCommand(run, { ...plan, id: 'late' })).toThrow('miscUi.training.err.outOfDate')
})

// Each row spoils a single thing in a plan that would otherwise be accepted. The refusal's key is
// also its error message, so `toThrow` can match it.
test.each<{ refused: string; plan: TrainingPlan }>([
  { refused: 'miscUi.training.err.priceMoved', plan: { ...buyNow, entryCents: 999 } },
  { refused: 'trainingQuickUi.err.noExits', plan: { ...buyNow, stopCents: 900 } },
  { refused: 'miscUi.training.err.longPlanRule', plan: { ...long, stopCents: 950 } },
  { refused: 'miscUi.training.err.badSize', plan: { ...long, size: 1.01 } },
  { refused: 'miscUi.training.err.badSize', plan: { ...long, size: NaN } },
  { refused: 'miscUi.training.err.pricePositive', plan: { ...long, entryCents: 9.5 } },
])('a plan is refused with $refused', ({ refused, plan }) => {
  // The second bar is needed: on the last bar, a market plan is refused for want of a next bar
  // before its price is compared.
  expect(() => play(openTestRun([START, START]), { type: 'set_plan', plan })).toThrow(refused)
})
