/*
 * Checks how a saved window place is validated, and how the main window saves, restores and hides
 * itself. The table calls normalizeWindowState directly; the later tests each open a host, drive
 * its window and look at the window's state or at what reached storage. Because a close may merely
 * hide the window, the tests that need a real one first set the quitting flag, turn the setting
 * off or take the tray away.
 */
import { expect, test, vi } from 'vitest'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import { normalizeWindowState } from './windowState.ts'

const PLACE = { x: 100, y: 50, width: 1400, height: 900, isMaximized: false }
const DEFAULT_PLACE = { width: 1280, height: 800, isMaximized: false }
const DISPLAYS = [
  { bounds: { x: 0, y: 0, width: 1920, height: 1080 }, workArea: { x: 0, y: 0, width: 1920, height: 1040 } },
]

// A bad position discards the whole place, while a bad size is fitted. x = 1920 is already
// outside, as the right edge 0 + 1920 is exclusive. Width 800 rises to the minimum of 1024, and
// height 5000 falls to 1040, the work area's height rather than the display's 1080.
test.each([
  { saved: PLACE, place: PLACE },
  { saved: null, place: DEFAULT_PLACE },
  { saved: { ...PLACE, x: '100' }, place: DEFAULT_PLACE },
  { saved: { ...PLACE, x: 1920 }, place: DEFAULT_PLACE },
  { saved: { ...PLACE, x: 0, width: 800, height: 5000 }, place: { ...PLACE, x: 0, width: 1024, height: 1040 } },
  { saved: { ...PLACE, isMaximized: 'true' }, place: PLACE },
])('a window saved as $saved opens at $place', ({ saved, place }) => {
  expect(normalizeWindowState(saved, DISPLAYS)).toEqual(place)
})

test('the window comes back where it was, and maximised if it was', async () => {
  const host = openTestHost()
  const first = await host.openMainWindow()
  expect(first.options.args).toContain('--ks-window-role=main')
  first.setBounds(PLACE)
  for (const state of ['maximized', 'normal', 'maximized'] as const) first.setState(state)
  expect(first.sent).toEqual([true, false, true].map((is) => ({ channel: 'window:maximizeChange', args: [is] })))
  // Quitting makes the close real. The close saves at once instead of waiting for the timer, and
  // takes normalBounds because the window is maximised, so PLACE survives.
  host.mainWindow.setAppQuitting(true)
  first.close()
  expect(host.storage.get('windowState')).toEqual({ ...PLACE, isMaximized: true })

  const second = await host.openMainWindow()
  expect({ bounds: second.options.bounds, state: second.state }).toEqual({
    bounds: { x: 100, y: 50, width: 1400, height: 900 },
    state: 'maximized',
  })
})

test('what the browser does to a window before it is ready changes nothing that is saved', async () => {
  const host = openTestHost()
  host.storage.set('windowState', PLACE)
  host.shell.displays = DISPLAYS
  await host.mainWindow.createWindow({ trustedApiBaseUrls: [] })
  const window = host.shell.windows.at(-1)!
  // Until 'ready', isPlaced is false and shownState stays 'normal', which the ready handler then
  // applies.
  window.setState('maximized')
  window.emit('ready')
  expect(window.state).toBe('normal')

  // createWindow resets isPlaced. This window gets no 'ready', so its close skips the save and x =
  // 700 is not stored.
  await host.mainWindow.createWindow({ trustedApiBaseUrls: [] })
  const next = host.shell.windows.at(-1)!
  next.setBounds({ x: 700 })
  host.mainWindow.setAppQuitting(true)
  next.close()
  expect(host.storage.get('windowState')).toEqual(PLACE)
})

test('a closed window hides in the tray, and comes back as it was', async () => {
  const host = openTestHost()
  host.tray.init()
  const window = await host.openMainWindow()
  window.setState('maximized')
  window.close()
  expect({ state: window.state, isDestroyed: window.isDestroyed }).toEqual({
    state: 'hidden',
    isDestroyed: false,
  })
  // Hiding left shownState at 'maximized', since a hidden state does not overwrite it.
  host.mainWindow.bringForward()
  expect({ state: window.state, isFocused: window.isFocused }).toEqual({ state: 'maximized', isFocused: true })

  host.storage.set('closeToTray', false)
  window.close()
  expect(host.mainWindow.getMainWindow()).toBeUndefined()
})

test('without a tray a closed window is gone, since nobody could quit the program', async () => {
  const host = openTestHost()
  host.shell.hasTray = false
  host.tray.init()
  const window = await host.openMainWindow()
  window.close()
  expect(window.isDestroyed).toBe(true)
})

test('after a page has refused a quit, closing hides the window again', async () => {
  const host = openTestHost()
  host.tray.init()
  const window = await host.openMainWindow()
  window.refusesToClose = true
  host.mainWindow.setAppQuitting(true)
  // The close is allowed because of the quitting flag, the page refuses, and the close-refused
  // handler clears the flag; otherwise the next close would not hide.
  window.close()
  expect(host.mainWindow.isAppQuitting()).toBe(false)
  window.close()
  expect(window.state).toBe('hidden')
})

test('a move is saved once it has ended', async () => {
  vi.useFakeTimers()
  const host = openTestHost()
  const write = vi.spyOn(host.storage, 'set')
  const window = await host.openMainWindow()
  for (const x of [1, 2, 3]) window.setBounds({ x })
  // Equals SAVE_DELAY_MS. Each move restarts the wait and the bounds are read at its end, hence
  // one write with x = 3.
  await vi.advanceTimersByTimeAsync(300)
  vi.useRealTimers()
  expect(write.mock.calls).toMatchObject([['windowState', { x: 3 }]])
})
