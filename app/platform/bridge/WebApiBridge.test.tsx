import { afterEach, expect, test, vi } from 'vitest'
import { getDesktopBridge, isDetachedChartWindow } from './desktopBridge.ts'
import { injectWebApiBridge, WebApiBridge } from './WebApiBridge.ts'

// Storage is not cleared here, so a test that reads an entry has to write or delete it first.
afterEach(() => {
  globalThis.desktopBridge = undefined
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('the substitute is installed only where the host has given no bridge', () => {
  injectWebApiBridge()
  expect(getDesktopBridge()).toBe(WebApiBridge)
  // Any bridge object counts as the host's, even one with a single member, so the second call
  // leaves it in place.
  globalThis.desktopBridge = { capabilityRole: 'chart' }
  injectWebApiBridge()
  expect(isDetachedChartWindow()).toBe(true)
})

test.each([
  { value: '42', read: '42' },
  { value: { zoom: 120 }, read: { zoom: 120 } },
  { value: undefined, read: null },
])('$value is read back as $read', async ({ value, read }) => {
  // The text '42' is stored with its JSON quotes and so does not come back as a number.
  // `undefined` is stored as `null`.
  await WebApiBridge.storeSet('key', value)
  expect(await WebApiBridge.storeGet('key')).toEqual(read)
})

test('plain text of other code is returned as it is, until it is deleted', async () => {
  // Writes past `storeSet`, so the prefix is spelled out and the text is no JSON.
  localStorage.setItem('sp:key', 'not json')
  expect(await WebApiBridge.storeGet('key')).toBe('not json')
  await WebApiBridge.storeDelete('key')
  expect(await WebApiBridge.storeGet('key')).toBeNull()
})

test('a write that does not fit reports false', async () => {
  // Twelve million characters exceed the browser's quota, so `setItem` throws and `storeSet` turns
  // that into false.
  expect(await WebApiBridge.storeSet('key', 'x'.repeat(12_000_000))).toBe(false)
})

test.each([
  { symbol: 'BTC/USDT', query: '?mode=chart&symbol=BTC%2FUSDT' },
  { symbol: undefined, query: '?mode=chart' },
])('a chart tab for $symbol keeps nothing of the query', async ({ symbol, query }) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  await WebApiBridge.windowNew(symbol)
  expect(open).toHaveBeenCalledWith(location.origin + location.pathname + query, '_blank', 'noopener,noreferrer')
})

test.each(['granted', 'denied'])('an alert asks for permission, which is %s', async (answer) => {
  const Notification = Object.assign(vi.fn(), { permission: 'default', requestPermission: async () => answer })
  vi.stubGlobal('Notification', Notification)
  const shown = await WebApiBridge.showAlertNotification({ title: 'AAPL', body: '200', persistent: true })
  // `toEqual` ignores keys that are undefined, so the `icon` that was not given need not be
  // listed.
  expect({ shown, calls: Notification.mock.calls }).toEqual(
    answer === 'granted'
      ? { shown: true, calls: [['AAPL', { body: '200', requireInteraction: true }]] }
      : { shown: false, calls: [] },
  )
})

test.each([{ hasWorker: true }, { hasWorker: false }])(
  'where a page may show no notification itself, its service worker does: $hasWorker',
  async ({ hasWorker }) => {
    // An ordinary function, because `new` cannot construct an arrow function. Its error is caught
    // and leads on to the service worker.
    const refuse = vi.fn(function Notification() {
      throw new TypeError('Illegal constructor')
    })
    vi.stubGlobal('Notification', Object.assign(refuse, { permission: 'granted' }))
    const showNotification = vi.fn()
    const registration = { showNotification } as Partial<ServiceWorkerRegistration> as ServiceWorkerRegistration
    vi.spyOn(navigator.serviceWorker, 'getRegistration').mockResolvedValue(hasWorker ? registration : undefined)
    const shown = await WebApiBridge.showNotification({ title: 'AAPL', body: '200' })
    expect({ shown, calls: showNotification.mock.calls }).toEqual({
      shown: hasWorker,
      calls: hasWorker ? [['AAPL', { body: '200' }]] : [],
    })
  },
)
