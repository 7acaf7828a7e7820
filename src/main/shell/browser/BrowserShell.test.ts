/*
 * Drives the shell end to end. Each test gets a shell from `openShell`, runs scripts inside a
 * window's page, and compares what the page sees with what the host's handlers, listeners and
 * events receive. Page and host run in separate processes, so one-way effects are polled, and a
 * wait for an event is set up before the act that causes it. `openService` adds a local HTTP
 * server where a test needs to see the requests themselves.
 */
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Sender } from '#src/main/shell/Shell.ts'
import { happens, openShell } from './openTestShell.testing.ts'

/** Long enough for the host to act meanwhile, also on a busy machine. */
const LEAVING_MS = 500

async function openService(answer: RequestListener): Promise<string> {
  const service = createServer(answer)
  // Port 0 lets the system pick a free port, which is known only once the server listens. So the
  // address is read after this wait.
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void service.close())
  return `http://127.0.0.1:${(service.address() as AddressInfo).port}`
}

test('a page reaches the host through its bridge, and knows what the host has told it', async () => {
  const { shell, openWindow, rendererFolder } = await openShell()
  const heard = vi.fn()
  // JSON would turn `NaN` into null, so this value shows that the bridge carries more than plain
  // JSON can.
  shell.handle('store:get', (from, key) => ({ from, key, missing: NaN }))
  // The page gets a rejection as the value `{ error: 'locked' }`; its call doesn't throw.
  shell.handle('store:keys', () => Promise.reject(new Error('locked')))
  shell.onMessage('tray:setTooltip', heard)
  const window = await openWindow()

  const pageUrl = pathToFileURL(join(rendererFolder, 'index.html')).href
  const from: Sender = { pageId: window.pageId, pageUrl, frameUrl: pageUrl }
  expect(
    await window.evaluate(`(async () => {
      const { from, key, missing } = await desktopBridge.storeGet('theme')
      desktopBridge.setTrayTooltip('hello')
      return {
        from, key, isNaN: Number.isNaN(missing), failed: await desktopBridge.storeKeys(),
        role: desktopBridge.capabilityRole, note: document.querySelector('meta[name=note]').content,
        agent: /KestruneDesktop.1/.test(navigator.userAgent), language: navigator.language,
        left: typeof kestruneSendToShell,
      }
    })()`),
  ).toEqual({
    from,
    key: 'theme',
    isNaN: true,
    failed: { error: 'locked' },
    role: 'main',
    note: 'told',
    agent: true,
    language: 'en-GB',
    left: 'undefined',
  })
  // A message has no reply to wait for, so it may reach the listener after the script's result is
  // back.
  await expect.poll(() => heard.mock.calls).toEqual([[from, 'hello']])

  // A frame's messages and texts without sense are dropped, and an unknown channel fails.
  await window.evaluate(`{
    const frame = document.body.appendChild(document.createElement('iframe'))
    for (const text of ['["message","tray:setTooltip",["forged"]]', '{', 'null']) frame.contentWindow.kestruneSendToShell(text)
  }`)
  expect(await window.evaluate(`desktopBridge.getAppVersion()`)).toEqual({
    error: "No handler registered for 'app:version'",
  })
  // Counted after a full round trip to the host, which gave the forged message time to arrive.
  // Counted right after sending, it could pass too early.
  expect(heard).toHaveBeenCalledOnce()

  await window.evaluate(`void desktopBridge.onMaximizeChange((isMaximized) => { globalThis.heard = isMaximized })`)
  window.send('window:maximizeChange', true)
  await expect.poll(() => window.evaluate('globalThis.heard')).toBe(true)
})

test("calls to the services carry the host's headers, and other documents never load", async () => {
  const seen: (string | undefined)[] = []
  const origin = await openService((request, response) => {
    const { origin } = request.headers
    // A missing `x-origin` would be written as 'undefined', so the 'null' expected below is a
    // header that was really sent, with that text.
    seen.push(`${request.method} ${origin} ${String(request.headers['x-origin'])}`)
    const allowed = { 'Access-Control-Allow-Origin': origin, 'Access-Control-Allow-Headers': 'authorization' }
    response.writeHead(200, allowed).end('answer')
  })
  const { shell, openWindow } = await openShell({ origins: [origin] })
  const links = vi.fn()
  shell.on('open-link', (_window, url) => links(url))
  const window = await openWindow()

  // The `authorization` header makes the browser ask with OPTIONS before it sends the GET, hence
  // two entries in `seen` for one call.
  const call = `fetch('${origin}/x', { headers: { authorization: 'a' } }).then((reply) => reply.text())`
  expect(await window.evaluate(call)).toBe('answer')
  expect(seen).toEqual(['OPTIONS kestrune://desktop null', 'GET kestrune://desktop null'])

  for (const url of [`${origin}/page`, 'https://kestrune.example/', 'mailto:a@b.example', 'file:///etc/hostname']) {
    await window.evaluate(`{ const link = document.createElement('a'); link.href = '${url}'; link.click() }`)
  }
  await window.evaluate(`void open('https://kestrune.example/new')`)
  // The address opened last serves as the mark that the clicks before it have been reported.
  await expect.poll(() => links.mock.calls.flat()).toContain('https://kestrune.example/new')
  expect(links.mock.calls.flat().slice(0, 3)).toEqual([
    `${origin}/page`,
    'https://kestrune.example/',
    'mailto:a@b.example',
  ])
  expect(await window.evaluate('document.title')).toBe('Test')
})

test('a quit ends when the page wants to stay, and a second one closes', async () => {
  const { shell, ended, openWindow } = await openShell()
  const quits = vi.fn()
  shell.on('before-quit', quits)
  const window = await openWindow()
  const closes = vi.fn()
  window.on('close', closes)
  // The reload can take away the document that would answer this script, so a failure here means
  // nothing.
  void window.evaluate('location.reload()').catch(() => {})
  await happens(window, 'loaded')
  expect(closes).not.toHaveBeenCalled()

  // Set only after the reload, since a new document starts without the old one's globals.
  await window.evaluate('void (globalThis.unsaved = true)')
  const refused = happens(window, 'close-refused')
  shell.quit()
  await refused
  expect({ isDestroyed: window.isDestroyed, ended: ended.mock.calls }).toEqual({ isDestroyed: false, ended: [] })

  await window.evaluate('void (globalThis.unsaved = false)')
  // This works only because the refusal made `#stay` reset `#isQuitting`; otherwise `quit` would
  // return at once and `before-quit` would be counted once, not twice.
  shell.quit()
  // When the last window has closed, `#forget` leads to `#quitOn`, which finds none left and calls
  // `exit(0)`.
  await expect.poll(() => ended.mock.calls).toEqual([[0]])
  expect({ quits: quits.mock.calls.length, isDestroyed: window.isDestroyed }).toEqual({ quits: 2, isDestroyed: true })
})

test('a window that is told to close while its page changes the document still closes', async () => {
  const isLeaving = vi.fn()
  const origin = await openService((_request, response) => {
    isLeaving()
    response.end()
  })
  const { openWindow } = await openShell({ origins: [origin] })
  const window = await openWindow()
  // The old document keeps the browser waiting with the new one, as a busy page does.
  await window.evaluate(`addEventListener('pagehide', () => {
    navigator.sendBeacon('${origin}/leaving')
    for (const start = Date.now(); Date.now() < start + ${LEAVING_MS}; );
  })`)
  void window.evaluate(`location.replace('?anew')`).catch(() => {})
  // The beacon tells that `pagehide` has begun. From then on the old page is busy for 500 ms, and
  // the close falls into that time.
  await expect.poll(() => isLeaving.mock.calls.length).toBeGreaterThan(0)
  const closed = happens(window, 'closed')
  window.close()
  await closed
})

test('the windows come back when the browser has crashed', async () => {
  const { shell, openWindow } = await openShell()
  const window = await openWindow()
  await window.evaluate(`localStorage.setItem('kept', 'yes')`)
  const gone = new Promise((resolve) => shell.once('child-gone', resolve))
  // `child-gone` is emitted before the new browser starts, so waiting from there catches the load
  // in the new browser and not an earlier one.
  const loaded = gone.then(() => happens(window, 'loaded'))
  // SIGKILL is not among `CRASH_SIGNALS`, so off Windows this end counts as 'killed' and leaves
  // the graphics setting alone. A second end within 60 seconds of this recovery would make the
  // shell exit with 1.
  process.kill(shell.browserProcessId!, 'SIGKILL')
  await loaded
  expect(await window.evaluate('typeof desktopBridge.storeGet')).toBe('function')
})

test('without a desktop of its own, the host shows notices by the main window’s page', async () => {
  const { shell, openWindow } = await openShell()
  const window = await openWindow()
  await window.evaluate(`void (globalThis.Notification = class extends Notification {
    constructor(title, options) {
      super(title, options)
      globalThis.shown = { title, body: options.body, permission: Notification.permission }
      setTimeout(() => this.onclick())
    }
  })`)
  const onClick = vi.fn()
  // With no desktop connected, `notify` falls back to the first window's page. It returns true
  // before the notice is shown, so the click is polled for. The quotes in the body must survive
  // the way into the page.
  expect(shell.notify({ title: 'Alert', body: '"Gold" above 10', onClick })).toBe(true)
  await expect.poll(() => onClick.mock.calls.length).toBe(1)
  // The shell denies notifications when the browser starts, so 'granted' shows that the permission
  // was set before the page made its notice.
  expect(await window.evaluate('shown')).toEqual({ title: 'Alert', body: '"Gold" above 10', permission: 'granted' })
})
