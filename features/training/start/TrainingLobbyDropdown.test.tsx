/*
 * Renders the lobby in a real browser against the shared stores. The first test checks when Escape
 * ends training, the second what the entries say and which hub page they ask for. Both request an
 * expanded lobby before rendering, because the component takes up that request on its first
 * render.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { dialogStack } from '#app/kit/dialog/dialogStack.ts'
import { TRAINING_LOBBY_ANCHOR } from '#features/training/trainingScreens.ts'
import { trainAsAda } from '#features/training-hub/drillAnswers.testing.ts'
import { useDrillHubStore } from '#features/training-hub/useDrillHubStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { requestLobbyExpand } from './lobbyExpand.ts'
import { TrainingLobbyDropdown } from './TrainingLobbyDropdown.tsx'

test.each([
  { dialog: 'a video that opened just before the lobby', order: 0, isTraining: false },
  { dialog: 'a dialog that the lobby has opened', order: Infinity, isTraining: true },
])('beside $dialog, Escape in the lobby leaves the training on: $isTraining', async ({ order, isTraining }) => {
  // Closing compares this order with the lobby's own: 0 lies beneath it and lets training end,
  // Infinity lies above it and keeps training on.
  dialogStack.getState().push('dialog', order)
  useAppStore.getState().setReplayMode(true)
  onTestFinished(() => {
    dialogStack.getState().pop('dialog')
    useAppStore.getState().setReplayMode(false)
  })
  requestLobbyExpand()
  const screen = await render(
    <>
      <button {...{ [TRAINING_LOBBY_ANCHOR]: '' }} />
      <TrainingLobbyDropdown />
    </>,
  )
  await expect.element(screen.getByRole('dialog')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  expect(useAppStore.getState().replayMode).toBe(isTraining)
})

test("the lobby tells of the day's question, and leads to the board and the records", async () => {
  await trainAsAda()
  requestLobbyExpand()
  await render(<TrainingLobbyDropdown />)
  // Each run of line breaks becomes one bar, so an entry reads as a single line. The unfolded
  // first entry shows its contents in place of its hint.
  const entries = () =>
    Array.from(document.querySelectorAll<HTMLElement>('.lobby-entry'), (entry) =>
      entry.innerText.replaceAll(/\n+/g, ' | '),
    )
  const result = '#4 today | Question 2 counts · +2.00% · 20m 00s · Better than 40% · 2.00% behind #3'
  await expect
    .poll(entries)
    .toEqual([
      `Today's Arena | ${result} | Review | Try again, 1 left`,
      'Train on hidden history',
      'Leaderboard | Day, week, month and league',
      'My records | Questions, statistics and honors',
    ])
  for (const [name, request] of [
    [/^Leaderboard/, { tab: 'board', period: 'day' }],
    [/^My records/, { tab: 'mine' }],
  ] as const) {
    // An open hub hides the lobby, so each round closes it again before the next button is looked
    // for.
    await page.getByRole('button', { name }).click()
    expect(useDrillHubStore.getState().hubRequest).toEqual(request)
    useDrillHubStore.setState({ hubOpen: false })
  }
})
