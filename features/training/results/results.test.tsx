import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { summarizeTrainingRounds } from '#packages/core/training/summarizeTrainingRounds.ts'
import { openTestRun, play, type TestBar } from '#packages/core/training/training.testing.ts'
import { TrainingSessionStats } from './TrainingSessionStats.tsx'
import { TrainingTradeSummary } from './TrainingTradeSummary.tsx'

test('the rounds of a question are summed up with both sides and what was left out', async () => {
  await speak('en')
  const round = (side: 'long' | 'short', returnRate: number, realizedR: number, more = {}) => {
    return { side, returnRate, realizedR, closedTrades: 1, haltReason: undefined, scored: true, ...more }
  }
  const report = summarizeTrainingRounds([
    round('long', 0.06, 2),
    round('long', -0.02, -1),
    round('short', -0.01, -0.5),
    round('long', 0, 0, { closedTrades: 0 }),
    round('long', 0, 0, { closedTrades: 0, haltReason: 'manual' }),
    round('long', 0.5, 9, { scored: false }),
  ])
  await render(<TrainingSessionStats report={report} />)
  await page.getByRole('button').click()
  const section = document.querySelector('.training-stats')!
  expect(Array.from(section.querySelectorAll('dl > div, p, button'), ({ textContent }) => textContent)).toEqual([
    'Win rate33%',
    'Average+1.00%',
    'Average R+0.17R',
    'Win to loss4',
    'Losses in a row2',
    'Largest fall1.5R',
    'Long2 · 50%',
    'Short1 · 0%',
    'Not filled 1 · Abandoned 1 · Practice 1',
    '3 roundsWin rate 33% · +0.17R',
  ])
})

test('a trade that is over tells what it brought to itself and to the account', async () => {
  await speak('en')
  const bars: TestBar[] = [10, 10, 9.5, 11].map((price) => [price, price, price, price])
  const plan = { side: 'long', entryCents: 1000, stopCents: 900, targetCents: 1200, entryMode: 'next_open' } as const
  const held = [1, 2, 3].map(() => ({ type: 'advance' }) as const)
  const run = play(openTestRun(bars), { type: 'set_plan', plan: { ...plan, size: 0.5 } }, ...held, { type: 'finish' })
  await render(<TrainingTradeSummary run={run} />)
  const section = document.querySelector('.training-trade')!
  expect(Array.from(section.querySelectorAll('strong, strong + *, p'), ({ textContent }) => textContent)).toEqual([
    '+10.00% · +1R',
    'Account +5.00%',
    'Long · Reward to risk 1:2 · Held 3 days · Drawdown 2.50%',
  ])
})
