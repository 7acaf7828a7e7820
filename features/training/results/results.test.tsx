/*
 * Checks in a real browser what the result components tell the reader. The first tests build
 * rounds or play a short run through the training core and compare the rendered texts. The later
 * ones answer the drill service's requests with fixed data, render DrillStatusStrip and read its
 * visible lines.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { miscoloredIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import { SUMMARY, TODAY, trainAsAda } from '#features/training-hub/drillAnswers.testing.ts'
import { useDrillHubStore } from '#features/training-hub/useDrillHubStore.ts'
import { summarizeTrainingRounds } from '#packages/core/training/summarizeTrainingRounds.ts'
import { openTestRun, play, type TestBar } from '#packages/core/training/training.testing.ts'
import type { DrillSummary, OfficialToday } from '#packages/core/wire/drillHub.ts'
import type { DrillSessionView } from '#packages/core/wire/drills.ts'
import { DrillStatusStrip } from './DrillStatusStrip.tsx'
import { TrainingSettleCard } from './TrainingSettleCard.tsx'
import { TrainingSessionStats } from './TrainingSessionStats.tsx'
import { TrainingTradeSummary } from './TrainingTradeSummary.tsx'

test('the rounds of a question are summed up with both sides and what was left out', async () => {
  await speak('en')
  // A round is settled and scored unless more says otherwise; more is spread last, so it can
  // override closedTrades, haltReason and scored.
  const round = (side: 'long' | 'short', returnRate: number, realizedR: number, more = {}) => {
    return { side, returnRate, realizedR, closedTrades: 1, haltReason: undefined, scored: true, ...more }
  }
  // Only the first three rounds count. One win in three is 33%, the returns add up to 0.03 and
  // average +1.00%, and 0.5R over three is +0.17R. The win of 0.06 against a mean loss of 0.015
  // gives 4. The sum of R goes from 2 to 0.5, a fall of 1.5R. The other three show up only in the
  // notes, as not filled, abandoned and practice; counting the last would lift the average far up.
  const report = summarizeTrainingRounds([
    round('long', 0.06, 2),
    round('long', -0.02, -1),
    round('short', -0.01, -0.5),
    round('long', 0, 0, { closedTrades: 0 }),
    round('long', 0, 0, { closedTrades: 0, haltReason: 'manual' }),
    round('long', 0.5, 9, { scored: false }),
  ])
  // The figures are not in the page until the button has been clicked.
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
  for (const [figure, hint] of [
    ['Average R', /^The average result/],
    ['Win to loss', /^The average win divided/],
    ['Largest fall', /^How far the sum/],
  ] as const) {
    await userEvent.hover(page.getByText(figure))
    await expect.element(page.getByText(hint)).toBeVisible()
  }
})

test('a trade that is over tells what it brought to itself and to the account', async () => {
  await speak('en')
  // Each bar has one price for all four values, so the fills are certain. Entered at 10 and
  // finished at 11, the trade brings 10%, or 5% of the account at half size. The stop at 9 risks
  // 1, hence +1R. The dip to 9.5 costs 5% of the position and so 2.50% of the account.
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

test('a stop that a locked price has held back names the days on which it was due and filled', async () => {
  await speak('en')
  // The third bar is the locked one: the stop at 9.00 falls due there, on T+2, but can only fill
  // on the next bar at 8.50.
  const bars: TestBar[] = [[10, 10, 10, 10], [10, 10, 10, 10], -9, [8.5, 8.5, 8.5, 8.5]]
  const plan = { side: 'long', entryCents: 1000, stopCents: 900, targetCents: 1100 } as const
  const days = [1, 2, 3].map(() => ({ type: 'advance' }) as const)
  await render(<TrainingSettleCard run={play(openTestRun(bars), { type: 'set_plan', plan }, ...days)} />)
  await expect
    .element(page.getByRole('status'))
    .toHaveTextContent(/due on T\+2 at 9\.00, .* It filled on T\+3 at 8\.50/)
})

/**
 * innerText follows the layout, so separate rows arrive on separate lines; a run of line breaks
 * becomes a single divider.
 */
const linesIn = (part: HTMLElement) => part.innerText.replaceAll(/\n+/g, ' | ')
const noTrade = { ...TODAY.attempts, items: [{ ...TODAY.attempts.items[1]!, trades: 0, equityReturn: null }] }

// Each case overrides only the fields it is about. The told text leaves out the row with the
// running return, which the test appends itself.
test.each<{ day: string; today: Partial<OfficialToday>; summary?: Partial<DrillSummary>; told: string }>([
  {
    day: 'has not begun',
    today: { attempts: { ...TODAY.attempts, used: 0, dayState: 'none', items: [] } },
    told: "Today's Arena is open | Start Arena",
  },
  {
    day: 'is under way',
    today: { attempts: { ...TODAY.attempts, dayState: 'active' } },
    told: "Today's Arena | Go on",
  },
  { day: 'has ended', today: {}, told: "Today's Arena | +2.00%, #4" },
  {
    day: 'has ended without a trade',
    today: { attempts: noTrade, me: { ...TODAY.me, result: { trades: 0, equityReturn: 0 }, rank: null } },
    summary: { day: { ...SUMMARY.day, rank: null, trades: 0, equityReturn: null }, hasProfileName: false },
    told: "Today's Arena | No trade",
  },
])('beside a question of the own choice stands the one of the day, which $day', async ({ today, summary, told }) => {
  // The same day goes into both answers, so that the summary and the official state cannot
  // contradict each other.
  const day = { ...TODAY, ...today }
  await trainAsAda({ 'official/today': day, 'me/summary': { ...SUMMARY, ...summary, today: day } })
  // Without a session id the strip takes the personal layout, and with it the line about the day.
  const question = { sessionId: null, finished: false, questionReturn: -0.031, roundCount: 1 }
  const { container } = await render(<DrillStatusStrip {...question} />)
  // Polled, because the answers arrive after the first render. The expected minus is the
  // typographic sign, not a hyphen.
  await expect.poll(() => linesIn(container)).toBe(`${told} | Return so far−3.10%`)
  expect(miscoloredIn(container)).toEqual([])
})

test("the result of the day's question tells its place, and leads to the board of its day", async () => {
  await trainAsAda()
  // The id must match the sessionId given to the strip, or the edition day would not reach the
  // board request.
  const view = {
    id: 's2',
    editionDay: '2026-03-04',
    questionDays: 10,
    attempt: { no: 2, seq: 2, max: 3, state: 'locked' },
  }
  drillViewStore.setState({ kind: 'official', view: view as DrillSessionView })
  // The two rounds are not mentioned in the expected text, since a known place takes the line that
  // would tell them.
  const { container } = await render(<DrillStatusStrip finished sessionId="s2" questionReturn={0.02} roundCount={2} />)
  await expect
    .poll(() => linesIn(container))
    .toBe(
      'Arena, question 2 | Question ended | +2.00% | #4 today · 2.00% behind #3 | ' +
        'Try again, 1 left | Review | Evaluate | Poster | Leaderboard',
    )
  await page.getByRole('button', { name: 'Leaderboard' }).click()
  // The period key is the edition day of the view, so the board opened is that of the question and
  // not of the present date.
  expect(useDrillHubStore.getState().hubRequest).toEqual({
    tab: 'board',
    period: 'day',
    periodKey: '2026-03-04',
    focusMe: true,
  })
})
