/*
 * Checks the window controls in a real browser page against a fake desktop bridge. Each test
 * mounts them beside the exit dialog through openWindow, then clicks or sends a close request and
 * looks at what reached the bridge, the callbacks or the registry of unsaved content. The bridge
 * and that registry outlive a single test, so what a test puts there has to be taken out again.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { ExitGuardDialog } from '#features/account/exit/ExitGuardDialog.tsx'
import { CLOSE_REQUEST_EVENT, type CloseRequest } from '#packages/core/desktop/closeRequest.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { WindowControls } from './WindowControls.tsx'

async function openWindow(isMac: boolean, { hidesOnClose = false } = {}) {
  // The report function does nothing until the mounted controls subscribe and replace it. Tests
  // must therefore call it as host.report after the render and not copy it beforehand.
  const host = { closeWindow: vi.fn(), report: (() => {}) as (isMaximized: boolean) => void }
  const before = globalThis.desktopBridge
  // Set before the render, because the controls ask for the window's state and subscribe as they
  // mount.
  globalThis.desktopBridge = {
    closeWindow: host.closeWindow,
    closeHidesWindow: () => Promise.resolve(hidesOnClose),
    isMaximized: () => Promise.resolve(false),
    // The comma expression keeps the listener and hands back a mock as the function that ends the
    // subscription.
    onMaximizeChange: (listener) => ((host.report = listener), vi.fn()),
  }
  onTestFinished(() => void (globalThis.desktopBridge = before))
  await speak('en')
  await render(
    <>
      <WindowControls isMac={isMac} />
      <ExitGuardDialog />
    </>,
  )
  return host
}

test.each([
  { isMac: true, labels: ['Close window', 'Minimize window', 'Exit full screen'] },
  { isMac: false, labels: ['Minimize window', 'Restore window', 'Close window'] },
])('the controls of a maximized window (Mac: $isMac)', async ({ isMac, labels }) => {
  const host = await openWindow(isMac)
  // The bridge itself answers that the window is not maximized, so this also relies on a reported
  // change outranking the first answer.
  host.report(true)
  await expect
    .poll(() => [...document.querySelectorAll('.window-controls button')].map(({ ariaLabel }) => ariaLabel))
    .toEqual(labels)
})

test('the system’s button asks the same question, once, and hears that the window stays', async () => {
  const host = await openWindow(false)
  unsavedContentRegistry.register('draft', 'A script')
  // An entry left behind would make the next test's window ask about unsaved work too.
  onTestFinished(() => unsavedContentRegistry.unregister('draft'))
  const [show, refuse] = [vi.fn(), vi.fn()]
  const detail: CloseRequest = { show, refuse }
  const ask = () => dispatchEvent(new CustomEvent(CLOSE_REQUEST_EVENT, { cancelable: true, detail }))
  // dispatchEvent returns false once a listener has called preventDefault. Both requests go out in
  // the same turn, so the second arrives before the first is settled.
  expect({ first: ask(), again: ask() }).toEqual({ first: false, again: false })
  await expect.poll(() => show.mock.calls.length).toBe(2)
  // One click answers both requests, since they wait for the same closing promise. Each then gets
  // its own refusal.
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => refuse.mock.calls.length).toBe(2)
  expect(host.closeWindow).not.toHaveBeenCalled()
})

test('a window that closing only hides asks nothing, and keeps the unsaved work', async () => {
  const host = await openWindow(false, { hidesOnClose: true })
  const discard = vi.fn()
  // One mock stands for both saving and discarding, so a count of 0 rules out either.
  unsavedContentRegistry.register('draft', 'A script', { save: discard, discard })
  onTestFinished(() => unsavedContentRegistry.unregister('draft'))
  await page.getByRole('button', { name: 'Close window' }).click()
  await expect.poll(() => host.closeWindow.mock.calls.length).toBe(1)
  expect({ asked: discard.mock.calls.length, isKept: unsavedContentRegistry.hasAny() }).toEqual({
    asked: 0,
    isKept: true,
  })
})

test('closing asks about unsaved work first', async () => {
  const host = await openWindow(false)
  unsavedContentRegistry.register('draft', 'A script')
  await page.getByRole('button', { name: 'Close window' }).click()
  expect(host.closeWindow).not.toHaveBeenCalled()
  // Only after this answer may the bridge be told to close, and then exactly once.
  await page.getByRole('button', { name: 'Discard' }).click()
  await expect.poll(() => host.closeWindow.mock.calls.length).toBe(1)
})
