import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { dialogStack } from '#app/kit/dialog/dialogStack.ts'
import { TRAINING_LOBBY_ANCHOR } from '#features/training/trainingScreens.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { requestLobbyExpand } from './lobbyExpand.ts'
import { TrainingLobbyDropdown } from './TrainingLobbyDropdown.tsx'

test.each([
  { dialog: 'a video that opened just before the lobby', order: 0, isTraining: false },
  { dialog: 'a dialog that the lobby has opened', order: Infinity, isTraining: true },
])('beside $dialog, Escape in the lobby leaves the training on: $isTraining', async ({ order, isTraining }) => {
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
