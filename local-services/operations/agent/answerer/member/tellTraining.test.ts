/*
 * Checks the English wording that tellTraining gives for a finished question: first a mixed set of
 * trades whose lines are compared in full and in order, then inputs that leave little or nothing
 * to compare. The trades are partial objects, so a case states only the figures that matter to it.
 */
import { expect, test } from 'vitest'
import type { EvaluatedTrade } from '#packages/core/training/TrainingEvaluation.ts'
import { tellTraining } from './tellTraining.ts'

/**
 * The defaults trigger no remark: 2 of 2.5 keeps 80% of the best moment, and there is no stop, no
 * plan and no amended exit.
 */
const trade = (n: number, fields: Partial<EvaluatedTrade>): Partial<EvaluatedTrade> => ({
  n,
  returnPct: 2,
  mfePct: 2.5,
  exit: { price: 10, timeMs: 0, reason: 'manual' },
  ops: [],
  ...fields,
})

const tell = (question: object) => tellTraining({ kind: 'training', question }, 'en')

test('an evaluation compares the trades by their numbers', () => {
  const told = tell({
    unfilledRounds: [5],
    trades: [
      trade(1, { returnPct: 1, accountReturnPct: 0.5, mfePct: 6, ops: [{ kind: 'amend', timeMs: 0 }] }),
      trade(2, { returnPct: 4, accountReturnPct: 4 }),
      trade(4, {
        returnPct: -3,
        accountReturnPct: -3,
        realizedR: -1.5,
        stopPct: 2,
        atrPct: 2.4,
        exit: { price: 9, timeMs: 0, reason: 'stop' },
      }),
    ],
  })
  // Trade 1 kept 1 of 6, so 17%. Trade 4 has a stop of 2 under a range of 2.4, and its −1.5 lies
  // beyond the −1.1 that is let pass.
  expect(told.split('\n')).toEqual([
    '- Trade 2 made the result: +4.00% of the account.',
    '- Trade 4 cost the most: −3.00% of the account.',
    '- Stops nearer than one average true range: trade 4. 1 of them hit.',
    '- Trade 1 was up +6.00% at its best moment and kept 17% of that.',
    '- Trade 4 lost 1.5 times what its plan risked.',
    '- Exits moved after the entry: trade 1.',
    '- Orders that never filled: round 5.',
  ])
})

test.each([
  { name: 'no trade', question: {}, told: /^No trade was made/ },
  { name: 'a trade of nothing', question: { trades: [trade(1, { returnPct: 0, mfePct: 0 })] }, told: /Trade 1/ },
  { name: 'trades in another form', question: { trades: [{ n: 'DROP' }, null] }, told: /^No trade was made/ },
])('$name gets a sentence of its own', ({ question, told }) => {
  expect(tell(question)).toMatch(told)
})
