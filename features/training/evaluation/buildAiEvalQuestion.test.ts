/*
 * Plays short runs on made-up bars and checks the question built from their review. The first test
 * follows a planned trade through its plan, a moved stop and the exit; the second covers a trade
 * without levels and a review without bars.
 */
import { expect, test } from 'vitest'
import { openTestRun, play, type TestBar } from '#packages/core/training/training.testing.ts'
import { reviewOf } from '#features/training/review/review.testing.ts'
import { buildAiEvalQuestion } from './buildAiEvalQuestion.ts'

/**
 * Open, high, low and close.
 */
const FLAT: TestBar = [10, 10.1, 9.9, 10]
const advance = { type: 'advance' } as const

test('a planned trade is told with its plan, its edits and what became of it', () => {
  const plan = { side: 'long', entryCents: 1000, stopCents: 950, targetCents: 1100, entryMode: 'next_open' } as const
  // The fill is at 10 and the stop moves from 9.5 to 9.8, which the fourth bar reaches. That loses
  // 2 percent on half the account, hence -1.
  const run = play(
    openTestRun([FLAT, FLAT, [10, 10.6, 9.9, 10.5], [10.5, 10.6, 9.5, 9.6], FLAT]),
    { type: 'set_plan', plan: { ...plan, size: 0.5 } },
    advance,
    advance,
    { type: 'amend_exit', stopCents: 980, targetCents: 1100 },
    advance,
  )
  const { question } = buildAiEvalQuestion(reviewOf(run))!
  expect(question).toMatchObject({ questionNo: 7, tradeCount: 1, winCount: 0, returnPct: -1, adjustment: 'raw' })
  // `stopPct` and `rr` still come from the plan before the entry, 9.5 and 11 around 10. Moving the
  // stop later counts among `ops`, not as a plan edit.
  expect(question.trades).toEqual([
    expect.objectContaining({
      n: 1,
      entryMode: 'next_open',
      sizePct: 50,
      stopPct: 5,
      targetPct: 10,
      rr: 2,
      planEdits: 0,
      exit: expect.objectContaining({ price: 9.8, reason: 'stop' }),
      accountReturnPct: -1,
      mfePct: 6,
      maePct: -2,
      ops: [expect.objectContaining({ kind: 'amend', stop: 9.8, target: 11 })],
    }),
  ])
})

test('a quick trade has no levels to judge, and a question without bars gives nothing', () => {
  const plan = { side: 'long', entryCents: 1000, stopCents: 0, targetCents: 0, entryMode: 'market' } as const
  const run = play(openTestRun([FLAT, FLAT, FLAT]), { type: 'set_plan', plan }, advance, { type: 'finish' })
  const [trade] = buildAiEvalQuestion(reviewOf(run))!.question.trades
  // Without a plan before the entry, both levels are told as 0 and the percentages are left out
  // altogether.
  expect(trade).toMatchObject({ entryMode: 'market', plan: { stop: 0, target: 0 } })
  expect(Object.keys(trade!)).not.toEqual(expect.arrayContaining(['stopPct']))
  expect(buildAiEvalQuestion(reviewOf(run, { bars: { from: 0, items: [] } }))).toBeNull()
})
