/*
 * Covers three parts of the phone's surface: measuring the visible area, passing the shell's
 * keyboard on to the styles, and choosing the tab for a path. Measuring works on plain objects,
 * while the keyboard test changes the real root element.
 */
import { expect, test } from 'vitest'
import { installMobileKeyboardOffset } from './installMobileKeyboardOffset.ts'
import { measureMobileViewport } from './measureMobileViewport.ts'
import { mobileTabForPath, normalizeMobileTab } from './mobileTabs.ts'

const UPRIGHT = { width: 390, height: 844, orientation: { type: 'portrait-primary' } }

// With the keyboard, 844 - 544 = 300 exceeds the limit of 80, and 300 - 100 leaves 200 below. The
// pinch's scale of 1.5 discards the visual viewport, so the full 844 counts.
test.each([
  {
    name: 'a keyboard',
    view: { visualViewport: { height: 544, offsetTop: 100, scale: 1 } },
    is: { height: 544, isKeyboardOpen: true, offsetBottom: 200 },
  },
  {
    name: 'a pinch',
    view: { visualViewport: { height: 544, offsetTop: 100, scale: 1.5 } },
    is: { height: 844, isKeyboardOpen: false, offsetTop: 0 },
  },
  { name: 'a keyboard that shrinks the window', view: { innerHeight: 300 }, is: { isLandscape: false } },
  {
    name: 'a phone on its side',
    view: { innerWidth: 844, innerHeight: 390, screen: { width: 390, height: 844 } },
    is: { isLandscape: true },
  },
  {
    name: 'a tablet on its side',
    view: { innerWidth: 1180, screen: { width: 1180, height: 820 } },
    is: { isLandscape: false },
  },
])('the visible area with $name', ({ view, is }) => {
  // A case's own `screen` replaces `UPRIGHT` whole. Both cases on their side thus have no
  // orientation, which is read as landscape, and the size of the screen tells phone from tablet.
  expect(
    measureMobileViewport({ innerWidth: 390, innerHeight: 844, visualViewport: null, screen: UPRIGHT, ...view }),
  ).toMatchObject(is)
})

test('the shell’s keyboard reaches the styles until the listeners are released', async () => {
  const listeners = new Map<string, (event: { keyboardHeight: number }) => void>()
  const release = installMobileKeyboardOffset({
    addListener(name, listener) {
      listeners.set(name, listener)
      return Promise.resolve({ remove: () => listeners.delete(name) })
    },
  })
  const root = document.documentElement
  // The hide event carries a height as well, which must not reach the styles.
  const seen = ['keyboardWillShow', 'keyboardDidHide'].map((name) => {
    listeners.get(name)!({ keyboardHeight: 300 })
    return [root.getAttribute('data-shell-keyboard-open'), root.style.getPropertyValue('--m-keyboard-offset')]
  })
  expect(seen).toEqual([
    ['true', 'calc(300px / var(--ks-ui-zoom, 1))'],
    [null, '0px'],
  ])
  release()
  // The handles arrive through promises, so the listeners need not be gone as soon as `release`
  // returns.
  await expect.poll(() => listeners.size).toBe(0)
})

test.each([
  ['/', 'watchlist'],
  ['/home/groups/1', 'watchlist'],
  ['/indicator/macd', 'chart'],
  ['/education', 'me'],
  ['/login', undefined],
])('the path %s lights the tab %s', (path, lit) => {
  const tab = mobileTabForPath(path)
  // A path without a tab stays undefined and skips the normalizing.
  expect(tab && normalizeMobileTab(tab)).toBe(lit)
})
