/*
 * Renders the hub and the profile settings in a real browser, with the answers that `trainAsAda`
 * prepares before each test, and checks what a user can read there. The helpers flatten each
 * matching element to one string, so a whole section is compared at once, with its order. Most
 * expectations poll, because the texts arrive after the first render. Checks without polling rely
 * on an earlier wait in the same test, so their order matters.
 */
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { miscoloredIn } from '#agent/answers/blocks/blocks.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { TODAY, trainAsAda } from '#features/training-hub/drillAnswers.testing.ts'
import { DrillProfileSettingsDialog } from '#features/training-hub/profile/DrillProfileSettingsDialog.tsx'
import { useDrillProfileStore } from '#features/training-hub/profile/drillProfileStore.ts'
import type { DrillHubRequest } from '#features/training-hub/useDrillHubStore.ts'
import { TrainingHub } from './TrainingHub.tsx'

beforeEach(() => trainAsAda())

/**
 * The dialog is open from the start, and `request` decides which tab it begins with, as a link
 * from elsewhere would.
 */
const openHub = (request: DrillHubRequest) => render(<TrainingHub open request={request} onClose={() => {}} />)

/**
 * `innerText` gives the text as it is laid out, with line breaks between blocks, unlike
 * `textContent`. A run of breaks becomes one separator, so "Rank", two breaks and "Day" read as
 * "Rank | Day". A change of layout can therefore change these strings too.
 */
const linesOf = (part: Element) => (part as HTMLElement).innerText.replaceAll(/\n+/g, ' | ')
/**
 * One string for each match, in document order. Where nothing matches yet the result is an empty
 * array, which a poll simply tries again.
 */
const linesAt = (selector: string) => Array.from(document.querySelectorAll(selector), linesOf)

test('the user finds the day, their places, their figures and each question as the service has them', async () => {
  await openHub({ tab: 'mine' })
  // The sections that the Arena filter must leave alone are named once and used in both
  // expectations below, so a change in them after the click fails the test.
  const arena =
    "Today's Arena | 8 days in a row | Best 12 | #4 today | " +
    'Question 2 counts · +2.00% · 20m 00s · Better than 40% · 2.00% behind #3 | Review | Try again, 1 left'
  const rank =
    'Rank | Day | #4 | +2.00% | 20m 00s | Week | #9 | −5.00% | 3 days | ' +
    'Month | Not ranked | −40.00% | Drawdown too large'
  const trades = "−0.40% | On a trade's size | +0.3R | Average R | 2.00% | Drawdown | 20 | Trades"
  const following = 'Following | You follow nobody yet | Their results of the day appear here. | Open leaderboard'
  const honors = 'Honors2 | All | Week champion | 7-day streak | 10 questions, 9 of 10'
  const running = 'Running | Question 40 | Go on | Personal · 15 min · Running'
  const official = 'AAPL Qiaomo Software | −2.00% | Arena, question 2 · 2 trades · 1h 00m'
  await expect
    .poll(() => linesAt('.hub-section'))
    .toEqual([
      arena,
      rank,
      `Performance | Personal | Arena | +13.20% | 12 questions · 6 days | +1.10% | Per question | 55% | Win rate | ${trades}`,
      following,
      honors,
      `Questions | All | Arena | Personal | ${running} | Today | AAPL Qiaomo Software | +3.10% | Personal · 2 trades | ` +
        `${official} | Yesterday | AAPL Qiaomo Software | No trade | Arena · Does not count · 0 trades`,
    ])
  expect(miscoloredIn(document)).toEqual([])
  // The dots carry no text, so the flattened strings can't show them. One must be lit for each
  // attempt used.
  expect(document.querySelectorAll('.attempt-dots [data-lit]')).toHaveLength(TODAY.attempts.used)
  // Performance and Questions each have a choice named "Arena", so every match is clicked.
  // Afterwards the figures go from 12 questions to 5, and the running personal question leaves the
  // list.
  for (const radio of page.getByRole('radio', { name: 'Arena' }).all()) await radio.click()
  await expect
    .poll(() => linesAt('.hub-section'))
    .toEqual([
      arena,
      rank,
      `Performance | Personal | Arena | −2.00% | 5 questions · 6 days | −0.40% | Per question | 55% | Win rate | ${trades}`,
      following,
      honors,
      `Questions | All | Arena | Personal | Today | ${official}`,
    ])
})

test('a board tells what it knows of each player, and shows the chosen one beside it', async () => {
  await openHub({ tab: 'board', period: 'day' })
  // Reads the spoken description of each player, the first three included. The visible rows below
  // begin with the fourth place.
  const told = () =>
    Array.from(document.querySelectorAll('[data-board-item]'), (player) => player.getAttribute('aria-description'))
  await expect
    .poll(told)
    .toEqual([
      '#1 Bob, +8.00%. 5m 07s · Question 1',
      '#2 Cleo, +6.00%. 10m 07s · Question 1 · Up 1 since the period before',
      '#3 Dan, +4.00%. 15m 07s · Question 1',
      '#4 Ada (you), +2.00%. 20m 07s · Question 2 · Another attempt is running, so this can still change · ' +
        '4 trades · +1.20% a trade · 3.40% drawdown · Up 3 since the period before · 2 reward days',
      '#5 Eve, 0.00%. 25m 07s · Question 1 · Down 2 since the period before',
      '#6 Finn, −2.00%. 30m 07s · Question 1 · Steady',
    ])
  // A row is there before its texts are.
  await expect
    .poll(() => linesAt('.board-row'))
    .toEqual([
      'Rank | Player | Return | Change | Trades | Time',
      '4 | A | Ada | You | Still playing | +2.00% | 3 | 4 | 20m 07s',
      '5 | E | Eve | 0.00% | 2 | -- | 25m 07s',
      '6 | F | Finn | −2.00% | -- | -- | 30m 07s',
    ])
  // A row shows the change as a bare number, 3 for Ada and 2 for Eve, so its direction has to be
  // checked through the arrows.
  expect(document.querySelectorAll('.rank-change .lucide-arrow-up')).toHaveLength(1)
  expect(document.querySelector('.rank-change .lucide-arrow-down')!.parentElement).toHaveTextContent('2')
  await expect
    .poll(() => linesAt('.board-me'))
    .toEqual(['#4 for now · 2.00% behind #3 · 2.01% behind the podium | Review | Try again, 1 left'])

  // Choosing a player fills the panel beside the board. Its performance is shorter than on the
  // full profile: it has no line for the average by trade size and none for the average R.
  await page.getByRole('button', { name: 'Eve' }).click()
  const performance = '−2.00% | 5 questions | −0.40% | Per question | 55% | Win rate | 2.00% | Drawdown | 20 | Trades'
  await expect
    .poll(() => linesAt('.hub-side'))
    .toEqual([
      'Shown beside the board: Eve | E | Eve | Following | 1 follower · 2 reward days | Quick | ' +
        'Rank | Day | #4 | +2.00% | 20m 00s | Week | #9 | −5.00% | 3 days | Month | Not ranked | −40.00% | 9 days | ' +
        `Performance | Personal | Arena | ${performance} | Recent questions | Today's questions appear after the day`,
    ])

  // The full profile opens as a layer over the board, with the longer list of figures and the
  // questions.
  await page.getByRole('button', { name: 'Open profile' }).click()
  await expect
    .poll(() => linesAt('.hub-profile'))
    .toEqual([
      'E | Eve | Following | 1 follower · 2 reward days | Quick | Slow and steady | ' +
        'Rank | Day | #4 | +2.00% | 20m 00s | Week | #9 | −5.00% | 3 days | Month | Not ranked | −40.00% | 9 days | ' +
        "Performance | Personal | Arena | −2.00% | 5 questions · 6 days | −0.40% | Per question | 55% | Win rate | −0.40% | On a trade's size | " +
        '+0.3R | Average R | 2.00% | Drawdown | 20 | Trades | Written by the player. Not advice. | ' +
        'Questions | All | Arena | Personal | No finished questions yet',
    ])
  // The board under the profile is inert until this layer is gone, so the period can't be switched
  // before it.
  await page.getByRole('button', { name: 'Back' }).click()

  await page.getByRole('radio', { name: 'Week' }).click()
  // This wait makes the next line possible, which reads the descriptions once, without polling. "2
  // days" stands for Bob's week and is not in the day's board.
  await expect.element(page.getByText('2 days')).toBeVisible()
  expect(told().slice(0, 2)).toEqual([
    '#1 Bob, +8.00%. 2 days',
    '#2 Cleo, +6.00%. 3 days · Up 1 since the period before',
  ])
  // A week counts days where the day's board had a time, so the last column has another heading
  // and Ada's row ends in 5.
  await expect
    .poll(() => linesAt('.board-row'))
    .toEqual(['Rank | Player | Return | Change | Trades | Days', '4 | A | Ada | You | +2.00% | -- | -- | 5'])
  expect(linesAt('.board-bar')).toEqual([
    'Day | Week | Month | League | All | Following | Mar 2 – Mar 8 | 4 players · Closes in 12 h',
  ])
  // The league comes from an answer of its own and has groups for moving up, staying and moving
  // down in place of a podium and rows.
  await page.getByRole('radio', { name: 'League' }).click()
  await expect
    .poll(() => linesAt('.hub-board__main'))
    .toEqual([
      "Silver league | 2026 Q1, week 9 of 13 · Closes in 4 d 12 h · Season's best Gold | Rank | Player | Points | Days | " +
        'Moving up: 1 | 1 | B | Bob | 40 | 5 | Staying: 2 | 2 | A | Ada | You | 31 | 4 | 3 | C | Cleo | 22 | 3 | ' +
        'Moving down: 1 | 4 | D | Dan | 13 | 2 | Moved down to Silver Feb 23 – Mar 1, 19 of 20',
    ])
  expect(miscoloredIn(document)).toEqual([])
})

test('each switch of the profile changes what it says', async () => {
  await render(<DrillProfileSettingsDialog open onClose={() => {}} />)
  // Reads the three switches from the store rather than from the page, so the test proves that a
  // click reaches the profile. The profile has to be loaded by then.
  const shown = () => {
    const { joinBoard, showTrades, showSymbols } = useDrillProfileStore.getState().profile!
    return { joinBoard, showTrades, showSymbols }
  }
  // The starting point: each of the three is on. Every pass of the loop returns to it, so the
  // passes don't depend on each other.
  const all = { joinBoard: true, showTrades: true, showSymbols: true }
  for (const [name, field] of [
    ['Take part in the boards', 'joinBoard'],
    ['Show my trades and statistics', 'showTrades'],
    ['Show the instruments I traded', 'showSymbols'],
  ] as const) {
    const toggle = page.getByRole('switch', { name })
    await toggle.click()
    // The whole object is compared, so a switch that also changed one of the other two would fail
    // here.
    await expect.poll(shown).toEqual({ ...all, [field]: false })
    await toggle.click()
    await expect.poll(shown).toEqual(all)
  }
})
