/*
 * Takes a window through its life on a real X display: a private Xvfb screen with openbox, and a
 * message bus on which the test plays the tray and the notice server. Most steps ask the shell for
 * something and then poll what the window, the X server or the bus reports, because the effects
 * arrive later. The steps build on one another, and `id` stands for the main window until the
 * browser is killed and the window comes back under another id.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import { NoticeServer, openDesktop, Panel } from '#src/main/shell/system/FakeDesktop.testing.ts'
import { XWindows } from '#src/main/shell/system/XWindows.ts'
import { happens, openShell } from './openTestShell.testing.ts'

/** A display that nobody sees, with a window manager. */
async function openDisplay() {
  // With `-displayfd 1` Xvfb picks a free display and writes its number to stdout once it is
  // ready. The first output is thus both the number and the signal to go on: "7\n" becomes ":7".
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'])
  onTestFinished(() => void server.kill())
  const [number] = (await once(server.stdout, 'data')) as [Buffer]
  const display = `:${number.toString().trim()}`
  const manager = spawn('openbox', ['--startup', 'echo ready'], {
    env: { ...process.env, DISPLAY: display },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  onTestFinished(() => void manager.kill())
  // A window that opens before is on no list yet, and the shell would look for it in vain.
  let said = ''
  manager.stdout.on('data', (text: Buffer) => (said += text.toString()))
  await expect.poll(() => said).toContain('ready')
  return { display, manager }
}

const onLinux = test.runIf(process.platform === 'linux')

onLinux('a window on a real display hides, returns, stays on top, and asks before it closes', async () => {
  const { desktop, address } = await openDesktop()
  const panel = new Panel('org.kde.StatusNotifierWatcher')
  const server = new NoticeServer('org.freedesktop.Notifications')
  // The objects are exported before their names are requested, so whoever finds a name owned also
  // finds something that answers there.
  desktop.connection.export('/StatusNotifierWatcher', panel)
  desktop.connection.export('/org/freedesktop/Notifications', server)
  for (const name of ['org.kde.StatusNotifierWatcher', 'org.freedesktop.Notifications']) {
    await desktop.connection.requestName(name, 0)
  }
  const { display, manager } = await openDisplay()
  // Both variables must be set before `openShell`, which is given neither address as an argument.
  vi.stubEnv('DISPLAY', display)
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address)
  onTestFinished(() => void vi.unstubAllEnvs())

  const { shell, createWindow, openWindow } = await openShell({ headless: false })
  // A busy window manager takes a window in only after its page has loaded.
  manager.kill('SIGSTOP')
  const window = await createWindow()
  const place = { x: 200, y: 100, width: 1150, height: 720 }
  // The window manager is stopped at this moment, so the poll on the bounds further down shows
  // that the place isn't lost.
  window.setBounds(place)
  await happens(window, 'loaded')
  manager.kill('SIGCONT')
  await happens(window, 'ready')
  const system = (await XWindows.connect())!
  onTestFinished(() => system.close())
  // The process id is read afresh at each call, so after the browser is killed this lists the
  // windows of its successor.
  const listed = () => system.listOf(shell.browserProcessId!)
  let [id] = await listed()

  await expect.poll(() => window.bounds).toEqual(place)
  window.setState('hidden')
  await expect.poll(listed).toEqual([])
  window.show()
  // The same id shows that the X window was kept while hidden, not replaced by a new one.
  await expect.poll(listed).toEqual([id])
  await expect.poll(() => window.bounds).toEqual(place)

  window.setState('maximized')
  await expect.poll(() => window.bounds.width).toBe(1600)
  window.setState('hidden')
  await expect.poll(listed).toEqual([])
  window.show()
  await expect.poll(listed).toEqual([id])
  // Until the window manager has enlarged it again, the browser calls it normal.
  await expect
    .poll(() => ({ state: window.state, normalBounds: window.normalBounds }))
    .toEqual({ state: 'maximized', normalBounds: place })

  window.setState('fullscreen')
  // The maximized window is already 1600 wide, so only the full height of the screen tells that it
  // has become fullscreen.
  await expect.poll(() => window.bounds.height).toBe(1000)
  window.setState('minimized')
  const iconic = await system.atom('_NET_WM_STATE_HIDDEN')
  await expect.poll(() => system.read(id!, '_NET_WM_STATE')).toContain(iconic)
  window.focus()
  await expect.poll(() => system.read(id!, '_NET_WM_STATE')).not.toContain(iconic)

  expect(window.setOnTop(true)).toBe(true)
  const above = await system.atom('_NET_WM_STATE_ABOVE')
  await expect.poll(() => system.read(id!, '_NET_WM_STATE')).toContain(above)

  // The main window is on top by now too, so it has to be left out of the search.
  const findPinned = async () => {
    for (const other of await listed()) {
      if (other !== id && (await system.read(other, '_NET_WM_STATE')).includes(above)) return other
    }
    return undefined
  }
  // Three windows open at once, but only the first is pinned. Had the state landed on one of the
  // other two, it would still be found after the first has closed.
  const [pinned, ...others] = await Promise.all([openWindow(), openWindow(), openWindow()])
  pinned!.setOnTop(true)
  await expect.poll(findPinned).toBeDefined()
  pinned!.close()
  await expect.poll(findPinned).toBeUndefined()
  for (const other of others) other.close()
  await expect.poll(listed).toEqual([id])

  // By the measure of `isBoundsVisible` this place can still be gripped: -300 + 1100 / 2 = 250 and
  // 50 + 40 = 90 lie on a screen of 1600 by 1000.
  const overTheEdge = { x: -300, y: 50, width: 1100, height: 700 }
  const hanging = await openWindow(overTheEdge)
  // The browser opens it as large as the last one, and the shell hears of that a moment later.
  const restore = () => {
    hanging.setState('normal')
    return hanging.bounds
  }
  await expect.poll(restore).toEqual(overTheEdge)
  hanging.close()
  await expect.poll(listed).toEqual([id])

  expect(shell.createTray([shell.icon(16)], [])).toBeDefined()
  expect(shell.notify({ title: 'Alert', body: 'Above 10' })).toBe(true)
  await expect.poll(() => [panel.icons.length, server.notices.length]).toEqual([1, 1])

  window.setState('hidden')
  await expect.poll(listed).toEqual([])
  const onTop = await openWindow()
  onTop.setOnTop(true)
  await expect.poll(findPinned).toBeDefined()
  const crashed = shell.browserProcessId!
  process.kill(crashed, 'SIGKILL')
  await happens(window, 'loaded')
  await expect.poll(() => [shell.browserProcessId === crashed, window.state]).toEqual([false, 'hidden'])
  // The one listed window is the pinned one, which is on top again, while the main window has
  // stayed hidden through the restart.
  await expect.poll(async () => [(await listed()).length, (await findPinned()) !== undefined]).toEqual([1, true])
  onTop.close()
  await expect.poll(listed).toEqual([])
  window.show()
  // The id from before the crash went with the old browser. The list was empty a moment ago, so
  // its single entry must be the main window.
  await expect.poll(async () => (await listed()).length).toBe(1)
  ;[id] = await listed()

  await window.evaluate('void (globalThis.unsaved = true)')
  // The wait begins before the request goes out, as the event may come before `ask` has resolved.
  const refused = happens(window, 'close-refused')
  await system.ask(id!, '_NET_CLOSE_WINDOW', [0, 2])
  await refused
  expect(window.isDestroyed).toBe(false)
  await window.evaluate('void (globalThis.unsaved = false)')
  const closed = happens(window, 'closed')
  await system.ask(id!, '_NET_CLOSE_WINDOW', [0, 2])
  await closed
})
