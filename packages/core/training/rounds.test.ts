/*
 * Plays short rounds on hand-made bars and checks the figures drawn from them. Runs come from
 * openTestRun, and play moves them on command by command; the results then go to the summaries, to
 * the next round or to rebasing on another timeframe. Bars are given in prices but plans in cents,
 * so 10 meets 1000.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { continueTrainingRun } from './createTrainingRun.ts'
import { rebaseTrainingRun } from './rebaseTrainingRun.ts'
import { summarizeTrainingRounds } from './summarizeTrainingRounds.ts'
import { openTestRun, play, type TestBar } from './training.testing.ts'
import { summarizeTrainingRound } from './trainingRunMetrics.ts'
import type { TrainingRun } from './TrainingRun.ts'

/**
 * Flat but not locked: only a bar given as a single number carries a limit flag.
 */
const START: TestBar = [10, 10, 10, 10]
const advance = { type: 'advance' } as const
/**
 * The stop risks 5% of the entry and the target gains 10%, so reaching the target makes 2 R.
 */
const plan = { side: 'long', entryCents: 1000, stopCents: 950, targetCents: 1100, entryMode: 'next_open' } as const

test('a round tells what it gained, risked and offered', () => {
  const run = play(
    openTestRun([START, [10, 10.4, 9.8, 10.2], [10.2, 11.2, 9.9, 11], START]),
    { type: 'set_plan', plan: { ...plan, size: 0.5 } },
    advance,
    advance,
  )
  // Entry at the open of 10, exit at 11: half the account gains 0.05 against 0.025 at risk, hence
  // 2 R. The exit bar's high of 11.2 is left out, or the best excursion would be 0.12.
  expect(summarizeTrainingRound(run)).toMatchObject({
    returnRate: expect.closeTo(0.1, 10),
    accountReturnRate: expect.closeTo(0.05, 10),
    realizedR: expect.closeTo(2, 10),
    maxFavorableExcursion: expect.closeTo(0.1, 10),
    maxAdverseExcursion: expect.closeTo(-0.02, 10),
    holdingBars: 2,
    closedTrades: 1,
    haltReason: 'target',
    scored: true,
  })
})

test('the next round begins where the last one ended, and is practice once its bars have been seen', () => {
  const run = play(openTestRun([START, START, START]), advance, { type: 'finish' })
  const rounds = [summarizeTrainingRound(run)]
  expect(rounds[0]!.accountReturnRate).toBeNull()
  expect(continueTrainingRun(run, run.source, { rounds })).toMatchObject({ id: 'run', cursor: 1, mode: 'manual' })
  // The next round starts on the second bar, at 2 * DAY_MS, which lies before this limit.
  expect(continueTrainingRun(run, run.source, { seenUntil: 3 * DAY_MS })).toMatchObject({ mode: 'practice' })
  const ended = play(openTestRun([START, START]), advance, { type: 'finish' })
  expect(continueTrainingRun(ended, ended.source)).toBeNull()
})

test('statistics of rounds: practice counts apart, and a total loss leaves them defined', () => {
  const won = summarizeTrainingRound(
    play(openTestRun([START, START, [10, 11, 10, 11], START]), { type: 'set_plan', plan }, advance, advance),
  )
  const lost = { ...won, returnRate: -1, accountReturnRate: -1, realizedR: -1 }
  const idle = { ...won, closedTrades: 0, haltReason: 'manual' as const }
  // The settled results 2, -1 and -1 bring the running sum from its peak of 2 down to 0. Growth
  // has a small floor, so the total losses compound to nearly -1.
  expect(summarizeTrainingRounds([won, lost, lost, idle, { ...won, scored: false }])).toMatchObject({
    roundCount: 4,
    practiceCount: 1,
    abandonedCount: 1,
    settledCount: 3,
    winRate: 1 / 3,
    compoundedReturnRate: expect.closeTo(-1, 5),
    maxDrawdownR: 2,
    maxConsecutiveLosses: 2,
    payoffRatio: expect.closeTo(0.1, 10),
    lowSample: true,
  })
  expect(summarizeTrainingRounds([])).toMatchObject({
    roundCount: 0,
    winRate: null,
    maxDrawdown: null,
    lowSample: true,
  })
})

test('on finer bars, a fill moves to the bar that reached its price', () => {
  const daily = withEnds(openTestRun([START, [10, 10.5, 9.4, 10], START]), DAY_MS)
  const limit = { side: 'long', entryCents: 950, stopCents: 900, targetCents: 1100 } as const
  const run = play(daily, { type: 'set_plan', plan: limit }, advance)
  const quarters = openTestRun([START, START, START, START, START, [10, 10.2, 9.8, 9.8], [9.8, 9.8, 9.4, 9.5], START])
  const finer = withEnds(quarters, 6 * HOUR_MS)
  const rebased = rebaseTrainingRun(run, { ...finer, cursor: 7 })!
  // The daily fill at 9.5 falls within quarters 4 to 7, and 6 is the first whose range, 9.4 to
  // 9.8, holds that price.
  expect({ cursor: rebased.cursor, entryIndex: rebased.position?.entryIndex }).toEqual({ cursor: 7, entryIndex: 6 })
  const adjusted = { ...finer, source: { ...finer.source, adjust: 'forward' } }
  expect(rebaseTrainingRun(run, adjusted)).toBeNull()
})

test('an exit that had to wait tells on the new bars too when it came due', () => {
  const daily = withEnds(openTestRun([START, START, -8.9, [8.7, 9, 8.6, 9], START]), DAY_MS)
  const run = play(daily, { type: 'set_plan', plan }, advance, advance, advance)
  const halves = withEnds(openTestRun(Array.from({ length: 10 }, () => START)), DAY_MS / 2)
  const rebased = rebaseTrainingRun(run, { ...halves, cursor: 7 })!
  // The stop came due on the locked daily bar that begins at 3 * DAY_MS. Its time is moved without
  // a price, so the later of the two halves is taken.
  expect(rebased.events.find(({ kind }) => kind === 'trigger')?.note).toMatchObject({ triggerTime: 3.5 * DAY_MS })
})

/** Gives a run's bars the length and the even times of a market that never closes, from the first day on. */
function withEnds(run: TrainingRun, lengthMs: number): TrainingRun {
  const candles = run.source.candles.map((bar, index) => {
    const time = DAY_MS + index * lengthMs
    return { ...bar, time, endTime: time + lengthMs }
  })
  return { ...run, source: { ...run.source, candles } }
}
