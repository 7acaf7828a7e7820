/*
 * Closes a window over fake DevTools sessions, where the page's session rejects `Page.close`, so
 * no real browser is needed.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { eventually } from '#tools/testing/eventually.ts'
import { BrowserWindow, type WindowHost } from './BrowserWindow.ts'
import type { DevToolsSession } from './DevTools.ts'

test('a page that is changing its document, and so refuses to close, is closed by the browser', async () => {
  const window = new BrowserWindow(1, 1, { url: 'file:///index.html', args: [], minSize: { width: 1, height: 1 } })
  // The other commands must resolve, because `attach` awaits them together and one rejection would
  // end the test early.
  const send = (method: string) =>
    method === 'Page.close' ? Promise.reject(new Error('Inspected target navigated or closed')) : Promise.resolve({})
  const browser = { send: vi.fn(async () => ({})) }
  const page = Object.assign(new EventEmitter(), { send }) as unknown as DevToolsSession
  // Without `systemWindows` in the host, the search for the system's window ends at once and
  // leaves no polling behind.
  await window.attach({ browser } as unknown as WindowHost, page, 'chart')
  window.close()
  await eventually(() => expect(browser.send).toHaveBeenCalledWith('Target.closeTarget', { targetId: 'chart' }))
  // The browser tells when the window is gone.
  expect(window.isDestroyed).toBe(false)
})
