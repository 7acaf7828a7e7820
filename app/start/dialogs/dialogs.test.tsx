/*
 * Drives the exit question and the connection notice in a real browser, through the rendered
 * dialogs and not through their stores. Both tests start from English texts and a signed-in user,
 * with the dialogs already mounted. The first collects the promises of four questions and compares
 * the answers at the end, and the second emits page events and reads the table that results.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { isRealtimeHalted } from '#market-data/live/liveStatus.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { watchConnectionLimit } from './connectionLimit.ts'
import { openExitGuard } from '#features/account/exit/exitGuard.ts'
import { ExitGuardDialog } from '#features/account/exit/ExitGuardDialog.tsx'
import { RootDialogs } from './RootDialogs.tsx'

beforeEach(async () => {
  await speak('en')
  // Without a signed-in user the root would not render the connection dialog, even with a notice
  // stored.
  useAuthStore.setState({ isLoggedIn: true })
  await render(
    <>
      <ExitGuardDialog />
      <RootDialogs />
    </>,
  )
})

test('the exit guard saves on Enter, discards when told to, and cancels on Escape or when it is asked anew', async () => {
  // Nobody answers this question. Asking the next one settles it as canceled, which is the first
  // entry in the expected list.
  const overtaken = openExitGuard('logout')
  const saved = openExitGuard('window-close')
  const closing = page.getByRole('dialog', { name: 'Save before closing?' })
  await expect.element(closing).toHaveTextContent('The window is about to close')
  // The button has the focus a frame after the dialog shows.
  await expect.element(page.getByRole('button', { name: 'Save and continue' })).toHaveFocus()
  // Enter works only because the save button holds the focus, hence the wait above.
  await userEvent.keyboard('{Enter}')
  const escaped = openExitGuard('logout')
  const leaving = page.getByRole('dialog', { name: 'Save before signing out?' })
  await expect.element(leaving).toHaveTextContent('You are about to sign out')
  await userEvent.keyboard('{Escape}')
  const discarded = openExitGuard('reload', ['The script "Trend"', 'Two drawings'])
  const question = page.getByRole('dialog', { name: 'Save before reloading?' })
  await expect.element(question).toHaveTextContent(/about to reload.*The script "Trend"Two drawingsDiscarded/)
  await page.getByRole('button', { name: 'Discard' }).click()
  // The answers come back in the order of asking, whatever the order in which they were given. A
  // question left pending would make this wait until the test times out.
  const choices = await Promise.all([overtaken, saved, escaped, discarded])
  expect(choices).toEqual(['cancel', 'save', 'cancel', 'discard'])
})

test('the connection limit halts the streams and lists the newest notice’s connections, oldest first', async () => {
  // Rendering the dialogs does not subscribe to the event, so the watcher is started here and
  // released when the test ends.
  onTestFinished(watchConnectionLimit())
  // The entries are deliberately out of order and incomplete: one has no time at all, one has a
  // duration of zero, and one has a duration that is not in a readable format.
  const connections = [
    { client: 'web', connectedAtMs: 3000, connectedForMs: 0 },
    { client: 'toaster' },
    { client: 'desktop', clientIp: '10.0.0.1', connectedAtMs: 1000, connectedFor: '1h5m' },
    { client: 'mobile', connectedAtMs: 2000, connectedFor: 'a while' },
  ]
  eventBus.emit('market:connection-limit', { retryAfterMs: 0, detail: 'First' })
  // The second event replaces the first notice, so the dialog is described by this detail and
  // lists these connections.
  eventBus.emit('market:connection-limit', { retryAfterMs: 0, detail: 'Second', payload: { connections } })
  await expect.element(page.getByRole('alertdialog')).toHaveAccessibleDescription('Second')
  const rows = [...document.querySelectorAll('tbody tr')].map((row) =>
    [...row.children].map((cell) => cell.textContent),
  )
  // Sorted by connection time, 1000 comes before 2000 and 3000, and the entry without a time goes
  // last. A duration of 0 shows as "0 s" and not as missing, "1h5m" is spelled out, "a while" is
  // passed through, and an unknown client keeps its raw name.
  expect(rows).toEqual([
    ['Desktop app', '10.0.0.1', '1 h 5 min'],
    ['Phone app', '-', 'a while'],
    ['Browser', '-', '0 s'],
    ['toaster', '-', '-'],
  ])
  expect(isRealtimeHalted()).toBe(true)
})
