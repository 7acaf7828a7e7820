/*
 * These tests drive the tray through a test host, whose fake shell exposes the tray icon and its
 * menu items. Each test opens a host of its own, acts through clicks, locale changes or timers,
 * and reads the result from the icon, the window or the storage. The last test needs no host and
 * looks straight at the pixels of the drawn icon.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createAppDisplayIcon } from './appIcon.ts'
import { openTestHost } from './openTestHost.testing.ts'
import type { MenuItem, WindowState } from './shell/Shell.ts'

// Only the flash test fakes the clock, but the reset runs after each test, so a failed one can't
// leave it faked.
afterEach(() => void vi.useRealTimers())

function openTray() {
  const host = openTestHost()
  host.tray.init()
  const tray = host.shell.tray!
  // Picks the item by its type and its place among the items of that type. The list is read anew
  // at each call, so a menu rebuilt for another language is seen.
  const itemOf = <Type extends MenuItem['type']>(type: Type, index = 0) =>
    tray.items.filter((item): item is Extract<MenuItem, { type: Type }> => item.type === type)[index]!
  return { ...host, icon: tray, itemOf }
}

test('the menu speaks the user’s language, and a tooltip that a page has set stays', () => {
  const { locale, tray, icon, itemOf } = openTray()
  expect(icon.toolTip).toBe('澈屿 — 盯盘中')
  locale.setMainLocale('en')
  expect([icon.toolTip, itemOf('action').label]).toEqual(['Kestrune — watching the market', 'Show main window'])
  tray.setToolTip('3 alerts'.padEnd(300, '.'))
  locale.setMainLocale('ja')
  expect({ toolTipLength: icon.toolTip.length, label: itemOf('action', 1).label }).toEqual({
    toolTipLength: 200,
    label: '終了',
  })
})

test('a click hides the window and brings it back, and the menu quits for good', async () => {
  const { shell, storage, locale, icon, itemOf, openMainWindow } = openTray()
  const window = await openMainWindow()
  icon.emit('click')
  expect(window.state).toBe('hidden')
  icon.emit('click')
  expect({ state: window.state, isFocused: window.isFocused }).toEqual({ state: 'normal', isFocused: true })
  // Puts the window into a state, clicks the first action and returns the state that follows.
  const showFrom = (state: WindowState) => (window.setState(state), itemOf('action').click(), window.state)
  expect((['normal', 'minimized', 'hidden'] as const).map(showFrom)).toEqual(['normal', 'normal', 'normal'])
  itemOf('checkbox').click(false)
  expect(storage.get('closeToTray')).toBe(false)
  locale.setMainLocale('en')
  expect(itemOf('checkbox')).toMatchObject({ label: 'Keep in tray when closed', isChecked: false })
  itemOf('checkbox').click(true)
  itemOf('action', 1).click()
  expect([shell.hasQuit, window.isDestroyed]).toEqual([true, true])
})

test('a flash ends on the icon, and a second one begins anew', () => {
  vi.useFakeTimers()
  const { tray, icon } = openTray()
  const normal = icon.icon
  const shows = vi.spyOn(icon, 'setIcon')
  tray.flash()
  vi.advanceTimersByTime(2100)
  tray.flash()
  // The second flash starts at 2100 ms. It is still on 4900 ms later and over at 5000 ms, so it
  // gets its full length and not the rest of the first.
  vi.advanceTimersByTime(4900)
  expect(icon.icon).not.toBe(normal)
  vi.advanceTimersByTime(100)
  expect(icon.icon).toBe(normal)
  expect([shows.mock.calls.length, vi.getTimerCount()]).toEqual([14, 0])
  tray.flash()
  tray.destroy()
  expect({ timers: vi.getTimerCount(), isDestroyed: icon.isDestroyed }).toEqual({ timers: 0, isDestroyed: true })
})

test('the icon is a rounded square in two sizes', () => {
  const [small, large] = createAppDisplayIcon(16)
  // A pixel takes four bytes, alpha last: (8, 0) is read at 8 * 4 + 3 = 35. The corner must be
  // clear, the middle of the top edge opaque.
  const alphaAt = (x: number, y: number) => small!.pixels[(y * 16 + x) * 4 + 3]
  expect([small!.width, large!.width, alphaAt(0, 0), alphaAt(8, 0), alphaAt(8, 8)]).toEqual([16, 32, 0, 255, 255])
})
