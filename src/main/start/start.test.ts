/*
 * Runs the whole host against a fake shell, which records windows, menus, links and exit codes
 * instead of showing anything. Each test builds a host with `createHost`, adjusts the fake, calls
 * `start`, and then plays the part of the page or the system by invoking channels and emitting
 * events. A second host on the same shell stands for the next start of the program, which finds
 * what the first has stored. The last tests need no host: they check the service addresses and the
 * menu bar directly.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createDesktopBridge } from '#bridge/createDesktopBridge.ts'
import { DESKTOP_EDITION } from '#packages/core/desktop/desktopEdition.ts'
import { FakeShell } from '#src/main/shell/FakeShell.testing.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { buildApplicationMenuTemplate } from './applicationMenu.ts'
import { resolveDataMarketUrl, resolveOperationsBaseUrl } from './serviceOrigins.ts'
import { startHost } from './startHost.ts'

/**
 * The two slashes at the end are there on purpose: the origins expected below have none.
 */
const SERVICES = { OPERATIONS_API_URL: 'http://127.0.0.1:9030//', KS_DATA_MARKET_URL: 'http://127.0.0.1:9020' }

/**
 * Options that a test passes replace the defaults, as they are spread last. The shell comes back
 * typed as the fake, so that tests can reach its records.
 */
function createHost({ shell = new FakeShell(), ...options }: Partial<Parameters<typeof startHost>[0]> = {}) {
  const fake = shell as FakeShell
  // The host listens to failures of the whole process, which is the tests' own here.
  const spy = vi.spyOn(process, 'on').mockReturnThis()
  onTestFinished(() => spy.mockRestore())
  // Starting is left to the test, which can change the shell before the host reads it.
  const start = () =>
    startHost({
      shell,
      isDevelopment: false,
      startServices: () => Promise.resolve(),
      environment: SERVICES,
      argv: [],
      ...options,
    })
  return { shell: fake, start }
}

test('the window opens with what its page needs, and a second start brings it forward', async () => {
  // The link comes in as a program argument, before there is a window to take it.
  const link = `${DESKTOP_EDITION.deepLinkScheme}://wechat-login?token=a-new-token`
  const { shell, start } = createHost({ argv: [link] })
  await start()
  const [window] = shell.windows
  expect(shell.started).toMatchObject({
    gpu: true,
    lang: 'zh-CN',
    userAgentSuffix: 'KestruneDesktop/1.2.3',
    pageMeta: { 'kestrune-service-origins': 'http://127.0.0.1:9030 http://127.0.0.1:9020' },
  })
  expect([...shell.hooks!.origins]).toEqual(['http://127.0.0.1:9030', 'http://127.0.0.1:9020'])
  expect(await shell.invoke(window!, 'app:version')).toBe('1.2.3')
  // Both calls resolve, but only the web address gets through to the shell. The file address is
  // dropped without an error.
  await shell.invoke(window!, 'app:openExternal', 'https://kestrune.example/')
  await shell.invoke(window!, 'app:openExternal', 'file:///etc/passwd')
  expect(shell.openedLinks).toEqual(['https://kestrune.example/'])

  // The token has waited for the page to load. Comparing the whole list also shows that it is sent
  // just once.
  window!.emit('loaded')
  expect(window!.sent).toEqual([{ channel: 'wechat:desktop-handoff', args: ['a-new-token'] }])

  window!.setState('minimized')
  shell.emit('second-instance', [])
  expect({ state: window!.state, isFocused: window!.isFocused }).toEqual({ state: 'normal', isFocused: true })
})

test.each([
  { followSystem: false, lang: 'en-US' },
  { followSystem: true, lang: undefined },
])('a choice in the page holds for the menu bar at once, and for the next start: $lang', async (choice) => {
  // The second host below uses this same shell, and with it the same stored settings.
  const { shell, start } = createHost()
  await start()
  const [window] = shell.windows
  const menuNames = () => shell.menus.map(({ label }) => label)
  expect(menuNames()).toEqual(['文件', '编辑', '显示', '窗口'])
  // Stands in for the page's stored choice, which the host reads as JSON text once the page has
  // loaded.
  window!.evaluate = async () => JSON.stringify({ locale: 'en', ...choice })
  window!.emit('loaded')
  await expect.poll(menuNames).toEqual(['File', 'Edit', 'View', 'Window'])
  await shell.invoke(window!, 'gpu-acceleration:set', { enabled: false })
  // The graphics setting and the language have to be known before the shell starts, so this shows
  // that both were stored by the first host.
  await createHost({ shell }).start()
  expect(shell.started).toMatchObject({ gpu: false, lang: choice.lang })
})

test.each([
  { name: 'a second start', isFirstInstance: false, argv: [] },
  { name: 'a smoke test', isFirstInstance: true, argv: ['--kestrune-packaged-smoke-test'] },
])('$name ends without a window', async ({ isFirstInstance, argv }) => {
  const { shell, start } = createHost({ argv })
  // Has to be set before `start`, which asks for the lock before it opens anything.
  shell.isFirstInstance = isFirstInstance
  await start()
  expect({ exitCode: shell.exitCode, windows: shell.windows }).toEqual({ exitCode: 0, windows: [] })
})

test('the host answers all that the pages can ask of it', async () => {
  const { shell, start } = createHost()
  // Only an installed program looks for updates.
  shell.packaged = true
  // The spies go in before the start, because the handlers are registered during it.
  const [replies, listeners] = [vi.spyOn(shell, 'handle'), vi.spyOn(shell, 'onMessage')]
  await start()
  onTestFinished(() => shell.quit())
  // The bridge talks to these mocks and not to the host, as only the names of the channels matter
  // here.
  const [invoke, send] = [vi.fn(async (_channel: string) => {}), vi.fn((_channel: string) => {})]
  // The bridge is built for both roles, so that members which only one kind of window has are
  // covered too.
  for (const role of ['main', 'chart']) {
    const bridge = createDesktopBridge({ args: [`--ks-window-role=${role}`], invoke, send, on: () => () => {} })
    // Members are called without arguments and their results are ignored: it is enough that each
    // one names its channel.
    for (const member of Object.values(bridge)) if (typeof member === 'function') void (member as () => unknown)()
  }
  const unanswered = [
    { asked: invoke, known: replies },
    { asked: send, known: listeners },
  ].flatMap(({ asked, known }) => {
    // Requests are compared with `handle` and messages with `onMessage`, so a channel registered
    // in the wrong way counts as unanswered. What is left over is the channel's name, which the
    // failing test then shows.
    const channels = new Set<string>(known.mock.calls.map(([channel]) => channel))
    return asked.mock.calls.flatMap(([channel]) => (channels.has(channel) ? [] : channel))
  })
  expect(unanswered).toEqual([])
})

test('what a quit has stopped starts again when the page wants to stay', async () => {
  const { shell, start } = createHost()
  await start()
  const [window] = shell.windows
  // Kept aside, because the tray that comes back is a new object in `shell.tray`.
  const firstTray = shell.tray!
  // The quit first stops everything, then meets this window's refusal, and everything is started
  // again.
  window!.refusesToClose = true
  shell.quit()
  expect({ wasRemoved: firstTray.isDestroyed, isBack: !shell.tray!.isDestroyed }).toEqual({
    wasRemoved: true,
    isBack: true,
  })
  window!.refusesToClose = false
  shell.quit()
  expect({ hasQuit: shell.hasQuit, hasTray: !shell.tray!.isDestroyed }).toEqual({ hasQuit: true, hasTray: false })
})

test('without a tray, the program ends with its window, on a Mac too', async () => {
  // The host reads the platform when the last window closes, so the getter has to stay replaced
  // for the whole test.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  onTestFinished(() => void vi.restoreAllMocks())
  const { shell, start } = createHost()
  // On a Mac the program would go on without windows, but with no icon there would be no menu left
  // to quit it from.
  shell.hasTray = false
  await start()
  shell.windows[0]!.close()
  shell.emit('window-all-closed')
  expect(shell.hasQuit).toBe(true)
})

test('on a Mac the program goes on without a window, and a click on its icon opens one', async () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  onTestFinished(() => void vi.restoreAllMocks())
  const { shell, start } = createHost()
  await start()
  for (const item of shell.tray!.items) if (item.type === 'checkbox') item.click(false)
  // This second window shows below that chart windows close together with the main one.
  await shell.invoke(shell.windows[0]!, 'chart-window:open', { symbol: null }, 3)
  shell.windows[0]!.close()
  expect(shell.windows.filter(({ isDestroyed }) => !isDestroyed)).toEqual([])
  shell.emit('window-all-closed')
  expect(shell.hasQuit).toBe(false)
  shell.emit('activate')
  // The fake keeps closed windows in its list: the first main window, the chart window and the new
  // main window make three. Polling is needed because the host opens the window without anyone
  // waiting for it.
  await expect.poll(() => shell.windows.length).toBe(3)
  const window = shell.windows[2]!
  // The chart window was closed along with the main window, not by the user, so its state was kept
  // and one window comes back.
  expect(await shell.invoke(window, 'chart-window:restore', 3)).toBe(1)
  window.emit('loaded')
  shell.emit('open-url', `${shell.schemes[0]}://wechat-login?token=a-new-token`)
  expect(window.sent).toContainEqual({ channel: 'wechat:desktop-handoff', args: ['a-new-token'] })
})

test('the page of any window that crashes leaves a record, and the graphics process is given up after three', async () => {
  const { shell, start } = createHost()
  await start()
  await shell.invoke(shell.windows[0]!, 'chart-window:open', { symbol: null }, 3)
  // Two windows are open, the main one and a chart, so two records are expected.
  for (const window of shell.windows) window.emit('page-gone', { reason: 'crashed', exitCode: 1 })
  const recordsAre = (records: object[]) =>
    eventually(async () => expect(await shell.invoke(shell.windows[0]!, 'crash-get-recent')).toMatchObject(records))
  await recordsAre(Array(2).fill({ type: 'renderer', reason: 'crashed' }))
  // Running out of memory counts like a crash, which makes three. Together with the two page
  // crashes that gives five records.
  for (const reason of ['crashed', 'oom', 'crashed']) shell.emit('child-gone', { type: 'GPU', reason, exitCode: 1 })
  await recordsAre(Array(5).fill({}))
  shell.quit()
  // The count outlives the program: the next start on the same shell goes without graphics
  // acceleration.
  await createHost({ shell }).start()
  expect(shell.started).toMatchObject({ gpu: false })
  expect(await shell.invoke(shell.windows.at(-1)!, 'chart-window:restore', 3)).toBe(1)
})

test('live events that the service has refused go on with the next token', async () => {
  const { shell, start } = createHost()
  const asked: (string | null)[] = []
  shell.fetch = (...request) => {
    // A `Request` accepts the same arguments as `fetch`, so address and headers can be read
    // however the caller has passed them.
    const { url, headers } = new Request(...request)
    // The stream of prices tries again by itself, and has no answer here.
    if (!url.includes('/events/')) return new Promise(() => {})
    asked.push(headers.get('Authorization'))
    return Promise.resolve(new Response(null, { status: 401 }))
  }
  await start()
  const [window] = shell.windows
  onTestFinished(() => void shell.invoke(window!, 'realtime:disconnect'))
  await shell.invoke(window!, 'auth-access-token:set', 'old')
  const lists = { quoteInstrumentIds: ['a'], barSeries: [], channelInstrumentIds: {}, topics: [] }
  await shell.invoke(window!, 'realtime:poll-update', { accountKey: 'ann', ...lists })
  await expect.poll(() => window!.sent.map(({ channel }) => channel)).toContain('realtime:auth-failure')
  // Just one request: after the refusal, the old token is not tried again.
  expect(asked).toEqual(['Bearer old'])
  // Setting a new token is all it takes for the refused stream to resume; the page does not ask
  // for its events again.
  await shell.invoke(window!, 'auth-access-token:set', 'newer')
  await expect.poll(() => asked).toContain('Bearer newer')
})

test('without services no window opens', async () => {
  const { shell, start } = createHost({ startServices: () => Promise.reject(new Error('The port is taken.')) })
  // The host passes on the services' own error, and gets no further than waiting for them.
  await expect(start()).rejects.toThrow('The port is taken.')
  expect(shell.windows).toEqual([])
})

test.each([
  { name: 'the sources', run: {}, operations: 'http://127.0.0.1:8030', data: 'http://127.0.0.1:8030' },
  {
    name: 'a development run',
    run: { isDevelopment: true },
    operations: 'http://127.0.0.1:8030',
    data: 'http://127.0.0.1:8020',
  },
  {
    name: 'an installed program',
    run: { packaged: true },
    operations: 'https://api.cn.kestrune.example',
    data: 'https://api.cn.kestrune.example',
  },
  {
    name: 'settings, of which blank ones count as missing',
    run: { environment: { OPERATIONS_API_URL: ' http://a.example// ', KS_DATA_MARKET_URL: ' ' } },
    operations: 'http://a.example',
    data: 'http://a.example',
  },
])('services of $name', ({ run, operations, data }) => {
  // The defaults come first, so each case names only what differs. In the last one the blank data
  // address falls back to that of operations, which has lost its spaces and both slashes.
  const whole = { environment: {}, packaged: false, isDevelopment: false, ...run }
  expect({ operations: resolveOperationsBaseUrl(whole), data: resolveDataMarketUrl(whole) }).toEqual({
    operations,
    data,
  })
})

test('the menu bar follows platform, language and edition', () => {
  const menu = buildApplicationMenuTemplate({ platform: 'linux', isDev: false, locale: 'en', edition: 'global' })
  // No locale is given here, so the labels have to follow from the edition.
  const macMenu = buildApplicationMenuTemplate({ platform: 'darwin', isDev: true, edition: 'cn' })
  expect(menu.map(({ label }) => label)).toEqual(['File', 'Edit', 'View', 'Window'])
  expect(menu[0]!.items).toEqual([
    { type: 'standard', action: 'closeWindow', label: 'Close window' },
    { type: 'separator' },
    { type: 'standard', action: 'quit', label: 'Quit Kestrune' },
  ])
  expect(macMenu.map(({ label }) => label)).toEqual(['澈屿', '编辑', '显示', '窗口'])
  // This entry is there only because `isDev` is true.
  expect(macMenu[2]!.items).toContainEqual({ type: 'standard', action: 'devTools', label: '开发者工具' })
})
