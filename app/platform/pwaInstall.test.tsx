/*
 * Sends the browser's install event by hand and rewrites the address, to follow the offer and the
 * wish to install through the shared store.
 */
import { expect, onTestFinished, test } from 'vitest'
import { clearPwaInstallIntent, hasPwaInstallIntent, promptPwaInstall, watchInstallPrompt } from './pwaInstall.ts'

test('the browser’s offer is held back, and can be shown once', async () => {
  onTestFinished(watchInstallPrompt())
  const offer = Object.assign(new Event('beforeinstallprompt', { cancelable: true }), {
    async prompt() {},
    userChoice: Promise.resolve({ outcome: 'accepted' }),
  })
  window.dispatchEvent(offer)
  expect(offer.defaultPrevented).toBe(true)
  // The first call empties the store before it shows the offer, so the second finds none.
  expect([await promptPwaInstall(), await promptPwaInstall()]).toEqual(['accepted', 'unavailable'])
})

test('the wish to install leaves the address, and lasts through a reload until it is cleared', () => {
  const { href } = location
  onTestFinished(() => history.replaceState(null, '', href))
  // Watching again stands in for a reload: it reads the address and the tab's storage anew.
  // Releasing at once leaves the store as set.
  const load = () => (watchInstallPrompt()(), hasPwaInstallIntent())
  history.replaceState(null, '', '?a=1&install=1#b')
  expect({ first: load(), address: location.search + location.hash, again: load() }).toEqual({
    first: true,
    address: '?a=1#b',
    again: true,
  })
  clearPwaInstallIntent()
  expect(load()).toBe(false)
})
