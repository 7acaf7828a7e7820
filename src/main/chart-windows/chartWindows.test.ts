/*
 * Runs the chart windows of the main process against a test host, without real windows. A test
 * acts as a page by invoking or posting on a channel, emits window and display events itself, and
 * then looks at what each window was sent and where it lies. `openHost` prepares a main window and
 * the handlers. `startAgain` builds a second `ChartWindows` over the same storage, so whatever it
 * finds must have been written by the first. The tests at the end call the payload checks
 * directly, without a host.
 */
import { expect, test, vi } from 'vitest'
import type { ChartWindowView } from '#packages/core/desktop/chartWindows.ts'
import { MAX_WATCHLIST_ENTRIES } from '#packages/core/wire/watchlist.ts'
import { registerChartWindowHandlers } from '#src/main/ipc/chartWindowHandlers.ts'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import type { Bounds } from '#src/main/shell/Shell.ts'
import { ChartWindows } from './ChartWindows.ts'
import { clampChartWindowLimit, sanitizeChartWindowDrawingReport, sanitizeChartWindowView } from './payloads.ts'

/**
 * Holds just the fields that the view check returns for it, so a test can expect it back
 * unchanged.
 */
const GOLD: ChartWindowView = {
  symbol: { code: 'XAU/USD', name: 'Gold Spot', market: 'FX' },
  timeframe: '4h',
  pinned: false,
  watchlistOpen: true,
}
/**
 * One change for one symbol, whatever the number of ids. It has the shape that the report check
 * rebuilds, so a stored report can be compared with it by `toEqual`.
 */
const reportOf = (...ids: string[]) => ({
  userId: 'ann',
  changes: [{ symbol: { code: 'XAU/USD' }, upserts: ids.map((id) => ({ id, type: 'trendLine' })), deletedIds: [] }],
})
/**
 * The work area is 40 px lower than the display. A window of 1280 × 800 centred in it lies at x +
 * 320 and y 120, which is where the positions in the tests below come from.
 */
const displayAt = (x: number) => {
  const bounds = { x, y: 0, width: 1920, height: 1080 }
  return { bounds, workArea: { ...bounds, height: 1040 } }
}

/**
 * The handlers must be registered before the first `pop`, which goes through the channel as the
 * page's call does. `charts` filters anew on each call, so it leaves out windows that have been
 * destroyed since.
 */
async function openHost() {
  const host = openTestHost()
  const { shell, gate, chartWindows } = host
  registerChartWindowHandlers(gate, chartWindows)
  const main = await host.openMainWindow()
  const pop = (view: unknown = GOLD, limit: unknown = 3) => shell.invoke(main, 'chart-window:open', view, limit)
  const charts = () => shell.windows.filter((window) => window !== main && !window.isDestroyed)
  const pending = () => shell.invoke(main, 'chart-window:drawings-pending') as Promise<{ id: string }[]>
  return { ...host, main, pop, charts, pending }
}

/** The next run of the program, with what the last has left in the settings file. */
function startAgain({ shell, storage, gate, mainWindow }: Awaited<ReturnType<typeof openHost>>) {
  // Shell, storage and `mainWindow` are shared with the earlier run, and only the state in memory
  // starts empty. Windows that the test hasn't closed are still in `shell.windows`.
  const next = new ChartWindows({ shell, storage, gate, mainWindow, isDevelopment: false })
  next.recoverLiveDrawingsOnStartup()
  return next
}

// The main window takes the first display, so the chart is centred on the second: 1920 + 320 =
// 2240.
test('a chart opens beside the main window, and comes back where it was', async () => {
  const host = await openHost()
  const { shell, main, pop, charts } = host
  shell.displays = [displayAt(0), displayAt(1920)]
  expect(await pop({ ...GOLD, pinned: true })).toEqual({ ok: true, windowId: 2 })
  const [chart] = charts()
  expect(chart!.options).toMatchObject({
    url: expect.stringMatching(/index\.html\?mode=chart&symbol=XAU%2FUSD&tf=4h$/),
    args: ['--ks-window-role=chart'],
    bounds: { x: 2240, y: 120, width: 1280, height: 800 },
  })
  expect(await shell.invoke(chart!, 'chart-window:init')).toEqual({ ...GOLD, index: 1, limit: 3, watchlist: null })
  // The main window asks on the same channel and gets null, since it is no chart window.
  expect(await shell.invoke(main, 'chart-window:init')).toBeNull()

  chart!.emit('ready')
  const place: Bounds = { x: 2000, y: 10, width: 900, height: 500 }
  chart!.setBounds(place)
  // It ends maximized on purpose: the bounds saved below must still be those set before, not those
  // of the maximized window.
  for (const state of ['maximized', 'normal', 'maximized'] as const) chart!.setState(state)
  expect(chart!.sent).toEqual([true, false, true].map((is) => ({ channel: 'window:maximizeChange', args: [is] })))
  expect(await shell.invoke(chart!, 'chart-window:set-pinned', true)).toBe(true)
  const arranged: ChartWindowView = {
    ...GOLD,
    timeframe: 'custom_2H',
    watchlistOpen: false,
    indicators: [{ type: 'MACD' }],
    showVolume: false,
    scriptIds: ['own'],
  }
  shell.post(chart!, 'chart-window:report-view', arranged)
  // The order of a real quit: the flag first, then the flush that saves the open windows, then
  // their closing. Windows closed by the quit must stay saved.
  host.mainWindow.setAppQuitting(true)
  host.chartWindows.flushChartWindowsForShutdown()
  shell.quit()

  // The next run gets this same `mainWindow` object, so the flag has to be taken back by hand.
  host.mainWindow.setAppQuitting(false)
  await host.openMainWindow()
  const next = startAgain(host)
  expect(await next.restoreChartWindows(3)).toBe(1)
  // Asking twice in one run opens nothing more, so a main window that asks again doesn't double
  // the charts.
  expect(await next.restoreChartWindows(3)).toBe(0)
  const restored = shell.windows.at(-1)!
  restored.emit('ready')
  expect({ bounds: restored.normalBounds, isOnTop: restored.isOnTop, state: restored.state }).toEqual({
    bounds: place,
    isOnTop: true,
    state: 'maximized',
  })
  // The view reported last said `pinned: false`. What was set through `set-pinned` wins over it.
  expect(next.getChartWindowInit(restored.pageId)).toMatchObject({ ...arranged, pinned: true })
})

test('windows that find every display taken lie behind one another, and the fourth is refused', async () => {
  const { pop, charts } = await openHost()
  // The three calls overlap, so each must count the windows of the calls before it. From the
  // centred place at 320, 120 they are shifted by 32, 64 and 96 px.
  await Promise.all([pop(), pop(), pop()])
  expect(charts().map(({ bounds }) => [bounds.x, bounds.y])).toEqual([
    [352, 152],
    [384, 184],
    [416, 216],
  ])
  expect(await pop()).toEqual({ ok: false, reason: 'limit' })
})

test('a chart that goes back into the main window closes its own, and brings that one forward', async () => {
  const { shell, main, pop, charts } = await openHost()
  await pop()
  main.setState('minimized')
  // Docking must also bring the main window back from the minimized state, as focus alone would
  // leave it out of sight.
  await shell.invoke(charts()[0]!, 'chart-window:dock')
  expect({ charts: charts(), state: main.state, isFocused: main.isFocused }).toEqual({
    charts: [],
    state: 'normal',
    isFocused: true,
  })
})

test('the windows that stay open hear of their new places', async () => {
  const { pop, charts } = await openHost()
  for (const _ of [1, 2, 3]) await pop()
  const [first, ...others] = charts()
  first!.close()
  // The second and third windows move up to places 1 and 2. Each has been sent this one message
  // and nothing else.
  expect(others.map(({ sent }) => sent)).toEqual(
    [1, 2].map((index) => [{ channel: 'chart-window:slot', args: [{ index, limit: 3 }] }]),
  )
})

test('a window of a display that is gone returns to the primary one', async () => {
  const { shell, pop, charts } = await openHost()
  shell.displays = [displayAt(0), displayAt(1920)]
  await pop()
  const [chart] = charts()
  chart!.emit('ready')
  chart!.setState('maximized')
  // The event carries no display, so the list has to be changed before it is emitted. The window
  // goes from x 2240 to the centre of the remaining display at 320, and is no longer maximized.
  shell.displays = [displayAt(0)]
  shell.emit('display-removed')
  expect({ x: chart!.bounds.x, state: chart!.state }).toEqual({ x: 320, state: 'normal' })
})

test('a display that goes before the saved windows are back leaves them saved', async () => {
  // Only `setTimeout` is faked, so the promises of the host go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const host = await openHost()
  await host.pop()
  host.chartWindows.flushChartWindowsForShutdown()
  const next = startAgain(host)
  host.shell.emit('display-removed')
  // Gives a delayed write the time to run, had the event started one. At this point the new run
  // has no windows open, and writing that down would erase the saved one.
  vi.advanceTimersByTime(500)
  vi.useRealTimers()
  expect(await next.restoreChartWindows(3)).toBe(1)
})

test('a page that could not be loaded is tried again at the next start', async () => {
  const host = await openHost()
  await host.pop()
  // The failure closes the window but doesn't count as the user closing it, so its saved entry
  // stays.
  host.charts()[0]!.emit('load-failed', 'gone')
  expect(host.charts()).toEqual([])
  expect(await startAgain(host).restoreChartWindows(3)).toBe(1)
})

test('windows belong to the user who opened them, and nobody else sees what they show', async () => {
  const host = await openHost()
  const { shell, main, pop, charts } = host
  // The restore call also tells the host who is signed in, with null for nobody, and answers with
  // the number of windows it opened.
  const signIn = (userId: string | null) => shell.invoke(main, 'chart-window:restore', 3, userId)
  const opened = () => charts().map(({ options }) => new URL(options.url).searchParams.get('symbol'))
  const silver = { ...GOLD, symbol: { code: 'XAG/USD' } }
  await signIn(null)
  await pop()
  await signIn('ann')
  await pop(silver)
  const [gold] = charts()
  // This window was opened while nobody was signed in. Ann may see it, and from then on it is
  // hers: it comes back with her own below, after Bob's turn.
  expect(await shell.invoke(gold!, 'chart-window:init', 'ann')).toMatchObject({ symbol: GOLD.symbol })
  // Its page hears of the change of user before the main window asks for the next one's windows.
  expect(await shell.invoke(gold!, 'chart-window:init', 'bob')).toBeNull()

  expect(await signIn('bob')).toBe(0)
  expect(opened()).toEqual([])
  for (const _ of [1, 2, 3]) await pop({ ...GOLD, symbol: { code: 'EUR/USD' } })
  expect(await signIn('ann')).toBe(2)
  expect(opened()).toEqual(['XAU/USD', 'XAG/USD'])

  const next = startAgain(host)
  // Five windows are saved by now, two of Ann's and three of Bob's. Bob gets all of his because
  // the limit of three is counted for each user, not over the whole list.
  expect(await next.restoreChartWindows(3, 'bob')).toBe(3)
})

test('a window whose page fails while it closes for the next user comes back once', async () => {
  const { shell, main, pop, charts } = await openHost()
  const signIn = (userId: string) => shell.invoke(main, 'chart-window:restore', 3, userId)
  await signIn('ann')
  await pop()
  const [chart] = charts()
  // Keeps the window alive after the change of user, so that the failed load and the real close
  // both reach it later. Each of the three could save it, and the count of 1 shows that it is
  // stored once.
  chart!.refusesToClose = true
  await signIn('bob')
  chart!.emit('load-failed', 'gone')
  chart!.refusesToClose = false
  chart!.close()
  expect(await signIn('ann')).toBe(1)
})

test('the watchlist is the main window’s, which carries out what chart windows ask for', async () => {
  const { shell, main, pop, charts } = await openHost()
  await pop()
  const [chart] = charts()
  // One more than `MAX_WATCHLIST_ENTRIES`. The snapshot must still pass, since its own limit is
  // five times as high.
  const codes = Array.from({ length: MAX_WATCHLIST_ENTRIES + 1 }, (_, index) => ({ code: String(600_000 + index) }))
  const snapshot = { watchlist: codes, groups: [], assign: {} }
  // A chart window may not replace the watchlist: only the main window's snapshot below arrives.
  shell.post(chart!, 'chart-window:watchlist-snapshot', { ...snapshot, watchlist: [] })
  shell.post(main, 'chart-window:watchlist-snapshot', snapshot)
  expect(chart!.sent).toEqual([{ channel: 'chart-window:watchlist-snapshot', args: [snapshot] }])
  await pop()
  // A window opened after the snapshot gets it with its first answer, as it has missed the
  // message.
  expect(await shell.invoke(charts()[1]!, 'chart-window:init')).toMatchObject({ index: 2, watchlist: snapshot })

  main.sent.length = 0
  const edit = { action: 'removeFromWatchlist', args: ['600519'] }
  // `setState` is not among the permitted watchlist actions, so only the first edit is passed on.
  for (const message of [edit, { ...edit, action: 'setState' }]) {
    shell.post(chart!, 'chart-window:watchlist-edit', message)
  }
  expect(main.sent).toEqual([{ channel: 'chart-window:watchlist-edit', args: [edit] }])
})

test.each([
  { end: 'closed', finish: 'close' },
  { end: 'loaded anew', finish: 'new-document' },
  { end: 'lost', finish: 'page-gone' },
] as const)('drawings of a window that is $end wait until they are merged', async ({ finish }) => {
  const host = await openHost()
  const { shell, main, pop, charts, pending } = host
  await pop()
  const [chart] = charts()
  shell.post(chart!, 'chart-window:drawings-report', reportOf('first'))
  // A report holds all changes so far and replaces the one before, so a single batch with both
  // drawings is expected.
  shell.post(chart!, 'chart-window:drawings-report', reportOf('first', 'second'))
  main.sent.length = 0
  if (finish === 'close') chart!.close()
  else if (finish === 'page-gone') chart!.emit(finish, { reason: 'crashed', exitCode: 1 })
  else chart!.emit(finish)

  const [batch] = await pending()
  expect(batch).toEqual({ id: expect.any(String), report: reportOf('first', 'second') })
  expect(main.sent).toEqual([{ channel: 'chart-window:drawings-merge', args: [batch] }])
  // No timer has to run here: the end of a document writes the batch at once, before the main
  // window is told of it.
  expect(startAgain(host).getPendingDrawingBatches()).toEqual([batch])
  shell.post(main, 'chart-window:drawings-ack', batch!.id)
  expect(startAgain(host).getPendingDrawingBatches()).toEqual([])
})

test('drawings outlive the program’s sudden end', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const host = await openHost()
  await host.pop()
  host.shell.post(host.charts()[0]!, 'chart-window:drawings-report', reportOf('line'))
  // As long as `LIVE_WRITE_DELAY_MS`, so the live report is written though its window never
  // closes.
  vi.advanceTimersByTime(500)
  vi.useRealTimers()
  const next = startAgain(host)
  expect(next.getPendingDrawingBatches()).toEqual([{ id: expect.stringMatching(/^live-/), report: reportOf('line') }])
  // The first recovery moved the report from the live list to the batches in one write. A further
  // start therefore finds the same batch, and not a second copy.
  expect(startAgain(host).getPendingDrawingBatches()).toEqual(next.getPendingDrawingBatches())
})

test('a quit that the main window refuses leaves the chart windows open, and one that is closed then stays away', async () => {
  const host = await openHost()
  const { shell, main, pop, charts, chartWindows } = host
  await pop()
  main.refusesToClose = true
  chartWindows.flushChartWindowsForShutdown()
  shell.quit()
  expect(charts()).toHaveLength(1)
  chartWindows.handleQuitCancelled()
  // The flush has already saved this window. Once the quit is cancelled, closing it is the user's
  // own act again and must remove it from what is saved.
  charts()[0]!.close()
  expect(await startAgain(host).restoreChartWindows(3)).toBe(0)
})

// `kept` lists only the fields that matter to the case, and undefined means that the view is
// refused. An unknown timeframe costs just the timeframe, while a wrong type or an excess, such as
// 65 characters where 64 fit, costs the whole view. An empty indicator list is kept, as it differs
// from an absent one.
test.each([
  { name: 'a pair', view: { ...GOLD, symbol: { code: 'BTC/USDT' } }, kept: { symbol: { code: 'BTC/USDT' } } },
  {
    name: 'a source',
    view: { ...GOLD, symbol: { code: 'okx:BTCUSDT', name: '' } },
    kept: { symbol: { code: 'okx:BTCUSDT' } },
  },
  { name: 'a metal', view: { ...GOLD, symbol: { code: 'AU(T+D)' } }, kept: { symbol: { code: 'AU(T+D)' } } },
  { name: 'a blank', view: { ...GOLD, symbol: { code: '600 519' } }, kept: undefined },
  { name: 'a name too long', view: { ...GOLD, symbol: { code: 'A', name: 'x'.repeat(65) } }, kept: undefined },
  { name: 'the intraday view', view: { ...GOLD, timeframe: 'intraday' }, kept: { timeframe: 'intraday' } },
  { name: 'a timeframe that has no chart', view: { ...GOLD, timeframe: 'tick' }, kept: { timeframe: null } },
  { name: 'a custom timeframe', view: { ...GOLD, timeframe: 'custom_3D' }, kept: { timeframe: 'custom_3D' } },
  { name: 'a pin that is a text', view: { ...GOLD, pinned: 'true' }, kept: undefined },
  { name: 'no switches', view: { symbol: null }, kept: { pinned: false, watchlistOpen: true } },
  { name: 'too many indicators', view: { indicators: Array(101).fill({ type: 'MA' }) }, kept: undefined },
  { name: 'no indicators', view: { indicators: [] }, kept: { indicators: [] } },
])('a view with $name', ({ view, kept }) => {
  const sanitized = sanitizeChartWindowView(view)
  if (kept) expect(sanitized).toMatchObject(kept)
  else expect(sanitized).toBeUndefined()
})

test('one change that is not valid refuses the whole report', () => {
  const report = reportOf('line')
  expect(sanitizeChartWindowDrawingReport(report)).toEqual(report)
  // The second change has an empty code and is dropped, which leaves one of two. That difference
  // in length is what refuses the report.
  const spoilt = { ...report, changes: [...report.changes, { ...report.changes[0]!, symbol: { code: '' } }] }
  expect(sanitizeChartWindowDrawingReport(spoilt)).toBeUndefined()
})

// Fractions are rounded down and the result is held between 0 and 3. A number given as text counts
// as 0, but `Infinity` stands for no limit and gets the maximum.
test.each([
  [7, 3],
  [2.9, 2],
  [-1, 0],
  ['2', 0],
  [Infinity, 3],
])('a limit of %s counts as %i', (limit, counted) => {
  expect(clampChartWindowLimit(limit)).toBe(counted)
})
