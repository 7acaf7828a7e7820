/*
 * Drives the handlers as pages would, by invoking and posting on channels of a test shell, and
 * then looks at replies, window states, sent messages and notices. `openHandlers` builds a new
 * host for each test, with one main window and two chart windows, so that tests share no state.
 * Many cases use a chart window beside the main one, since what a page may do depends on its
 * window's role and a change must reach the right window.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { GpuAcceleration } from '#src/main/GpuAcceleration.ts'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import { createOperationsAuth } from '#src/main/operationsAuth.ts'
import { registerGpuHandlers } from './gpuHandlers.ts'
import { registerNotificationHandlers } from './notificationHandlers.ts'
import { registerStoreHandlers } from './storeHandlers.ts'
import { registerWindowControlHandlers } from './windowControlHandlers.ts'
import { registerWindowHandlers } from './windowHandlers.ts'

/**
 * The first commit below sends its access token with blanks around it, so reading back this pair
 * also shows that tokens are trimmed.
 */
const PAIR = { accessToken: 'access-1', refreshToken: 'refresh-1' }

/**
 * Registers the handlers on one host and opens the windows. The window handlers come last because
 * they are given the opened windows, and the platform can be chosen since it decides what the
 * maximize button does.
 */
async function openHandlers({ platform = 'linux' } = {}) {
  const host = openTestHost()
  const { shell, gate, storage, secureStore, mainWindow, tray } = host
  const operationsAuth = createOperationsAuth(() => secureStore)
  registerWindowControlHandlers({ shell, gate, mainWindow, platform })
  registerStoreHandlers({ gate, storage, getSecureStore: () => secureStore, operationsAuth })
  registerNotificationHandlers({ shell, gate, tray, mainWindow })
  registerGpuHandlers(gate, new GpuAcceleration(shell.userDataDir))
  const main = await host.openMainWindow()
  const charts = [await host.openChartWindow(), await host.openChartWindow()] as const
  registerWindowHandlers({ shell, gate, getMainWindow: () => main, getChartWindows: () => charts })
  // Forgets what the main window was sent while everything opened, so a test sees just the
  // messages it causes.
  main.sent.length = 0
  return { ...host, main, charts, operationsAuth }
}

test('only the program’s own pages get an answer, and only on channels of their role', async () => {
  const { shell, main, charts, logged } = await openHandlers()
  // The page id is that of the main window, but the page has gone elsewhere: a known id is not
  // enough.
  const elsewhere = { pageId: main.pageId, pageUrl: 'file:///tmp/evil.html' }
  // The page is the program's own and the frame in it is not. The frame's address is the one that
  // counts.
  const frame = {
    pageId: main.pageId,
    pageUrl: `file://${shell.rendererFolder}/index.html`,
    frameUrl: 'https://x.example/',
  }
  // The address is right, but no role is registered for this id, as after a window was closed.
  const closed = { pageId: 999, pageUrl: `file://${shell.rendererFolder}/index.html` }
  const store = (from: Parameters<typeof shell.invoke>[0]) => shell.invoke(from, 'store:set', 'uiZoom', 120)
  expect(await Promise.all([elsewhere, frame, closed, charts[0], main].map(store))).toEqual([
    { error: 'Untrusted IPC sender' },
    { error: 'Untrusted IPC sender' },
    { error: 'Insufficient IPC capability' },
    { error: 'Insufficient IPC capability' },
    true,
  ])
  // Both lines come from senders that passed the address check, since the role is looked up only
  // after it.
  expect(logged.join('\n')).toContain('[IPC] capability denied: channel=store:set role=chart')
  expect(logged.join('\n')).toContain('[IPC] capability denied: unregistered sender channel=store:set')
})

// A key may carry a prefix, as `ann:uiZoom` does, but a reserved name is refused behind one too.
// Refusals arrive as a normal reply with an `error`, not as a failed request.
test.each([
  { key: 'ann:uiZoom', reply: true },
  { key: 'closeToTray', reply: { error: '未授权的存储键: closeToTray' } },
  { key: 'ann:store', reply: { error: '禁止写入保留存储键 store' } },
  { key: 7, reply: { error: '存储键类型无效（应为 string）' } },
  { key: 'operations_access_token', reply: { error: 'Auth credentials must be committed as one session' } },
])('a page that writes "$key" gets $reply', async ({ key, reply }) => {
  const { shell, main } = await openHandlers()
  expect(await shell.invoke(main, 'store:set', key, 120)).toEqual(reply)
})

// `uiZoom` is there for comparison: the chart window can read the store, and yet the account is
// missing from its keys and reads as `undefined`, as if it had never been written.
test('a chart window sees no credentials', async () => {
  const { shell, main, charts } = await openHandlers()
  await shell.invoke(main, 'store:set', 'remembered_account_v1', { name: 'ann' })
  await shell.invoke(main, 'store:set', 'uiZoom', 120)
  const look = async (window: typeof main) => ({
    keys: await shell.invoke(window, 'store:keys'),
    account: await shell.invoke(window, 'store:get', 'remembered_account_v1'),
  })
  expect(await look(main)).toEqual({ keys: ['remembered_account_v1', 'uiZoom'], account: { name: 'ann' } })
  expect(await look(charts[0])).toEqual({ keys: ['uiZoom'], account: undefined })
})

// The steps build on each other. A refused commit must leave the earlier pair in place, a newer
// access token hides the session's own until it is cleared, and deleting one view ends the whole
// session.
test('the session is written whole, read through its views, and removed by any of them', async () => {
  const { shell, main, operationsAuth } = await openHandlers()
  const commit = (session: unknown) => shell.invoke(main, 'auth-session:commit', session)
  const view = (key: string) => shell.invoke(main, 'store:get', key)
  expect(await commit({ accessToken: ' access-1 ', refreshToken: 'refresh-1' })).toBe(true)
  const tooLong = { ...PAIR, accessToken: 'x'.repeat(32_769) }
  expect(await commit(tooLong)).toEqual({ error: 'Invalid auth session credentials' })
  expect(await shell.invoke(main, 'auth-session:get')).toEqual(PAIR)
  // Two store keys show parts of the same session, so `access-1` and `refresh-1` are read here
  // without having been written under these names.
  expect([await view('cloud_api_token'), await view('operations_refresh_token')]).toEqual(['access-1', 'refresh-1'])

  // A blank token is an error, while `null` further down is the way to clear it.
  expect(await shell.invoke(main, 'auth-access-token:set', ' ')).toEqual({ error: 'Invalid access token' })
  await shell.invoke(main, 'auth-access-token:set', 'newer')
  // A token handed to `resolveOperationsAuthToken` goes before the stored one and is trimmed, so `
  // mine ` gives `mine` although `newer` is set.
  expect([operationsAuth.getOperationsAuthToken(), operationsAuth.resolveOperationsAuthToken(' mine ')]).toEqual([
    'newer',
    'mine',
  ])
  // With the newer token cleared, the session's `access-1` shows again, which proves that setting
  // the other did not overwrite it.
  await shell.invoke(main, 'auth-access-token:set', null)
  expect(operationsAuth.getOperationsAuthToken()).toBe('access-1')

  await shell.invoke(main, 'store:delete', 'operations_refresh_token')
  expect(await shell.invoke(main, 'auth-session:get')).toBeNull()
})

test.each([
  { platform: 'linux', states: ['maximized', 'normal'] },
  { platform: 'darwin', states: ['fullscreen', 'normal'] },
])('on $platform the middle button leads to $states, each in its own window', async ({ platform, states }) => {
  const { shell, main, charts } = await openHandlers({ platform })
  const before = main.state
  const [chart] = charts
  // The comma expression waits for the reply and then reads the state, so `press` gives the state
  // after the click.
  const press = async () => (await shell.invoke(chart, 'window:maximize'), chart.state)
  const isEnlarged = () => Promise.all([chart, main].map((window) => shell.invoke(window, 'window:isMaximized')))
  // The array's parts are awaited from left to right: enlarge, ask both windows, then restore. In
  // `[true, false]` the chart window is enlarged and the main one is not.
  expect([await press(), await isEnlarged(), await press()]).toEqual([states[0], [true, false], states[1]])
  shell.post(chart, 'window:minimize')
  // The main window is compared with its state from the start, so none of the chart window's
  // buttons may have touched it.
  expect([chart.state, main.state]).toEqual(['minimized', before])
  shell.post(chart, 'window:close')
  expect([chart.isDestroyed, main.isDestroyed]).toEqual([true, false])
})

// The main window hides when closed as long as `closeToTray` is not switched off. A chart window
// is really closed either way.
test('a page knows whether it goes on once its window is closed', async () => {
  const { shell, main, charts, tray, storage } = await openHandlers()
  tray.init()
  const ask = () => Promise.all([main, charts[0]].map((window) => shell.invoke(window, 'window:close-hides')))
  expect(await ask()).toEqual([true, false])
  storage.set('closeToTray', false)
  expect(await ask()).toEqual([false, false])
})

// The main window and a chart window each announce the same thing once. The second chart window,
// which only listens, must therefore hear it twice, and each announcer once, from the other.
test('theme, range and crosshair of a window reach all others, and its drawings none', async () => {
  const { shell, main, charts } = await openHandlers()
  const announce = (channel: string, payload?: unknown) => {
    for (const window of [charts[0], main]) shell.post(window, channel, payload)
    // `splice(0)` empties each list while reading it, so the next announcement starts from
    // nothing. The order of the results is main, first chart, second chart.
    return [main, ...charts].map((window) => window.sent.splice(0).map(({ args }) => args[0]))
  }
  const range = { startTime: 1, endTime: 2, candleWidth: 4 }
  const [theme, time] = [{ theme: 'eye-dark' }, { time: 5 }]
  expect({
    theme: announce('window:sync-theme', theme),
    range: announce('window:sync-viewport', range),
    crosshair: announce('window:sync-crosshair', time),
    end: announce('window:sync-crosshair-clear'),
    drawings: announce('window:sync-drawing-snapshot', { symbolKey: 'AAPL', sourceChartIndex: 0, drawings: [] }),
    unknownTheme: announce('window:sync-theme', { theme: 'dark' }),
    noWidth: announce('window:sync-viewport', { ...range, candleWidth: 0 }),
    more: announce('window:sync-crosshair', { ...time, price: 1 }),
  }).toEqual({
    theme: [[theme], [theme], [theme, theme]],
    range: [[range], [range], [range, range]],
    crosshair: [[time], [time], [time, time]],
    end: [[null], [null], [null, null]],
    drawings: [[], [], []],
    unknownTheme: [[], [], []],
    noWidth: [[], [], []],
    more: [[], [], []],
  })
})

// The second chart window moved the crosshair last, so it owns the one on show. Closing the first
// window sends nothing, and closing the second clears it. The windows must close in this order for
// the case to mean anything.
test('a window that closes takes its crosshair off the others', async () => {
  const { shell, main, charts } = await openHandlers()
  shell.post(charts[0], 'window:sync-crosshair', { time: 5 })
  shell.post(charts[1], 'window:sync-crosshair', { time: 6 })
  const closeAndListen = (window: (typeof charts)[0]) => {
    main.sent.length = 0
    window.close()
    return main.sent.map(({ channel }) => channel)
  }
  expect(charts.map(closeAndListen)).toEqual([[], ['window:sync-crosshair-clear']])
})

// In the first row the tab is removed and the blank after it stays. A title of 121 characters is
// refused, not cut, and one with nothing left after cleaning keeps the old title.
test.each([
  { title: '600519\t 茅台 ', shown: '600519 茅台' },
  { title: 'x'.repeat(121), shown: 'before' },
  { title: '\u0007 ', shown: 'before' },
])('the title $title shows as $shown', async ({ title, shown }) => {
  const { shell, main, charts } = await openHandlers()
  // Both windows start with the same title, so a change that reached the wrong one would show.
  for (const window of [main, charts[0]]) window.title = 'before'
  shell.post(charts[0], 'window:update-title', title)
  expect([charts[0].title, main.title]).toEqual([shown, 'before'])
})

// Skipped on Windows because the case needs a symbolic link to `/etc/hostname` and expects forward
// slashes in the path.
test.skipIf(process.platform === 'win32')(
  'a notification brings the window back, and shows the program’s own pictures only',
  async () => {
    const { shell, main } = await openHandlers()
    mkdirSync(shell.rendererFolder)
    writeFileSync(join(shell.rendererFolder, 'bell.png'), '')
    // The link lies inside the folder but leads out of it. Its notice must still appear, just
    // without a picture.
    symlinkSync('/etc/hostname', join(shell.rendererFolder, 'link.png'))
    const show = (more: object) =>
      shell.invoke(main, 'alert:show-notification', { title: '茅台', body: '1700', persistent: true, ...more })
    // Awaited one after another, so the notices keep this order. The third has a body that is no
    // text, gets `false` and leaves no notice.
    expect([await show({ icon: 'bell.png' }), await show({ icon: 'link.png' }), await show({ body: 1 })]).toEqual([
      true,
      true,
      false,
    ])
    await shell.invoke(main, 'notify:show', { title: 'Saved', body: 'The picture is in your folder.' })
    // Serves as the whole second notice, where the absence of `iconPath` shows that the link was
    // turned down.
    const told = { title: '茅台', body: '1700', isPersistent: true, onClick: expect.any(Function) }
    expect(shell.notices).toEqual([
      { ...told, iconPath: expect.stringMatching(/renderer\/bell\.png$/) },
      told,
      { title: 'Saved', body: 'The picture is in your folder.', onClick: expect.any(Function) },
    ])
    // Clicking the notice must show a hidden window again and also give it the focus.
    main.setState('hidden')
    shell.notices[0]!.onClick!()
    expect({ state: main.state, isFocused: main.isFocused }).toEqual({ state: 'normal', isFocused: true })
  },
)

test('an alert flashes the icon in the tray, and a window in front does not ask for attention', async () => {
  // Fake timers are in place before the handlers and the tray exist, so that the flashing can be
  // moved on by hand.
  vi.useFakeTimers()
  const { shell, main, tray } = await openHandlers()
  tray.init()
  // Kept from before the flash, since the test knows the flashing by an icon that differs from
  // this one.
  const { icon } = shell.tray!
  shell.post(main, 'tray:setTooltip', '2 alerts')
  expect(shell.tray!.toolTip).toBe('2 alerts')
  main.isFocused = true
  shell.post(main, 'tray:flash')
  vi.advanceTimersByTime(500)
  expect({ isIconFlashing: shell.tray!.icon !== icon, isFlashing: main.isFlashing }).toEqual({
    isIconFlashing: true,
    isFlashing: false,
  })
  // The same message is sent again to a window without focus, which now does ask for attention,
  // and stops after the 3000 ms that the handler's timer runs.
  main.isFocused = false
  shell.post(main, 'tray:flash')
  expect(main.isFlashing).toBe(true)
  vi.advanceTimersByTime(3000)
  vi.useRealTimers()
  expect(main.isFlashing).toBe(false)
})

// The text `'true'` counts as switching off, and the state names the user as the cause. The chart
// window gets the `null` meant for refused senders, as its role may not use the channel.
test('only true switches acceleration on', async () => {
  const { shell, main, charts } = await openHandlers()
  const set = (enabled: unknown) => shell.invoke(main, 'gpu-acceleration:set', { enabled })
  expect([await set('true'), await set(true)]).toMatchObject([
    { disabled: true, disabledBy: 'user' },
    { disabled: false },
  ])
  expect(await shell.invoke(charts[0], 'gpu-acceleration:get')).toBeNull()
})
