/*
 * Checks what a page takes over from elsewhere and what it keeps, with the page's own sync code
 * and a test service. News comes in three ways: a second synced tab on the same account plays the
 * phone, other tabs write to the page's device storage and are heard through storage events, and
 * messages of the service are dispatched as window events. A test makes a change there, triggers a
 * sign-in, a return, a pull or an event, and compares the stores; `until` waits for what arrives
 * with no promise to await.
 */
import { expect, onTestFinished, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { WATCHLIST_CHANGED_EVENT } from '#packages/core/wire/watchlist.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { refusal, until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { OVERFLOW_NEWS_NAME } from '#state/persistence/adapters/WebStorage.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { PersistenceManager, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { LARGE_TEXT, TestDevice } from '#state/persistence/storage.testing.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { SyncedTab } from '#state/sync/tabs.testing.ts'
import { DEFAULT_SYMBOL } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { attachExternalFeed } from '#state/workspace/externalFeeds.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { syncOnVisibility } from './userStoreLifecycle.ts'

const world = useRealService()
const groupNames = () => workspace().watchlistGroups.map(({ name }) => name)

type CloudPage = Awaited<ReturnType<typeof openCloudPage>>

/**
 * The flag has to be set before the event is sent, because the listener in `followPage` reads
 * `document.hidden` to choose between flushing and catching up.
 */
function show(page: CloudPage, isShown: boolean): void {
  page.document.hidden = !isShown
  page.document.dispatchEvent(new Event('visibilitychange'))
}

/**
 * The page is not signed in yet when this returns, so a test decides whether the phone's changes
 * come before or after the sign-in.
 */
async function openBesidePhone() {
  const account = await world.service.register('mobile')
  const page = await openCloudPage(world.service)
  const phone = new SyncedTab(world.service, account)
  // The last settling matters to the callers: the values must have reached the service before the
  // page looks for them.
  const setOnPhone = async (values: Record<string, unknown>) => {
    await phone.settle()
    for (const [key, value] of Object.entries(values)) await phone.set(key, value)
    await phone.settle()
  }
  return { account, page, phone, setOnPhone }
}

test("a sign-in on a new device brings the workspace, and a guest's group joins the account's", async () => {
  const { account, page, phone, setOnPhone } = await openBesidePhone()
  await setOnPhone({
    currentSymbol: usStock('AAPL'),
    chartLayout: { rows: 2, cols: 2 },
    workspaceMode: 'no such mode',
    watchlistGroups: [{ id: 'g', name: 'Phone', color: '' }],
    'settings-storage': { state: { klineAdjust: 'none' }, version: 0 },
  })
  // Made before the sign-in, so it is a guest's group. Together with the phone's it gives the two
  // names awaited below.
  workspace().addWatchlistGroup('Guest')
  await page.signIn(account)
  await until(() => groupNames().length === 2)
  // The phone stored a mode that does not exist. It falls back to 'observe', and the fields beside
  // it still arrive.
  expect(workspace()).toMatchObject({
    currentSymbol: { code: 'AAPL' },
    chartLayout: { rows: 2 },
    workspaceMode: 'observe',
  })
  expect(useChartPreferencesStore.getState().klineAdjust).toBe('none')
  // The joined list must travel back as well, so the phone is asked for both groups after the
  // push.
  await cloudSync.pushToCloud()
  await phone.settle()
  expect(await phone.ids('watchlistGroups')).toHaveLength(2)
})

test('what the page opens while a sign-in waits for a slow service gives way to the instrument of the account', async () => {
  const { account, page, phone, setOnPhone } = await openBesidePhone()
  await setOnPhone({ currentSymbol: usStock('AAPL') })
  const answer = page.holdAnswer('users/sync')
  const signedIn = page.signIn(account)
  // The page counts the sync as done while the answer is still held, which is what lets it go on
  // and open an instrument of its own.
  await until(() => workspace().isCloudSyncDone)
  // The page opens this one itself and marks it as 'startup'. It must neither stand in the way of
  // the account's AAPL nor reach the service as the user's choice, which is why the phone is asked
  // at the end.
  await selectChartSymbol(DEFAULT_SYMBOL, { trusted: 'startup' })
  answer.release()
  await signedIn
  expect(workspace()).toMatchObject({ currentSymbol: { code: 'AAPL' }, currentSymbolTransient: false })
  await cloudSync.pushToCloud()
  await phone.settle()
  expect(await phone.persistence.load('currentSymbol')).toMatchObject({ code: 'AAPL' })
})

test('a return to the tab without news stores nothing, and changes no field that a chart reads', async () => {
  const { account, page } = await openBesidePhone()
  await page.signIn(account)
  workspace().setCurrentSymbol(usStock('AAPL'))
  workspace().setChartLayout({ rows: 1, cols: 2 })
  useChartPreferencesStore.getState().setKlineAdjust('hfq')
  // Gives the edits above a chance to sync before the snapshot, so that the return has no news to
  // deal with.
  await cloudSync.resume()

  // Entries with 'writer' in their name are left out, so a change in them does not count as
  // storing something.
  const withoutLease = () =>
    Object.entries(page.currentDevice().pageStore.contents()).filter(([name]) => !name.includes('writer'))
  const [stored, before, preferences] = [withoutLease(), workspace(), useChartPreferencesStore.getState()]
  await syncOnVisibility()
  expect(withoutLease()).toEqual(stored)
  // Fields are compared by identity. An equal copy would fail too, because it looks like a change
  // to whatever reads the field.
  expect(
    Object.entries(workspace()).filter(([field, value]) => value !== before[field as keyof typeof before]),
  ).toEqual([])
  expect(useChartPreferencesStore.getState()).toBe(preferences)
})

test('a pull undoes neither what the user does meanwhile, nor a drill', async () => {
  const { account, page, setOnPhone } = await openBesidePhone()
  await page.signIn(account)
  await setOnPhone({
    timeframe: '5m',
    currentSymbol: usStock('MSFT'),
    rightPanelCollapsed: !workspace().rightPanelCollapsed,
  })
  // Read while the page still has its own values. The timeframe is expected to stay because of the
  // drill attached next, whereas the flipped panel must arrive and so proves that the pull was
  // taken in.
  const { timeframe, rightPanelCollapsed } = workspace()
  attachExternalFeed('chart-1', usStock('DRILL'))
  const answer = page.holdAnswer('users/sync')
  const synced = syncOnVisibility()
  // From here on the pull is under way, so the choice of AAPL is made between its request and its
  // answer.
  await answer.reached
  workspace().setCurrentSymbol(usStock('AAPL'))
  answer.release()
  await synced
  expect(workspace()).toMatchObject({
    timeframe,
    currentSymbol: { code: 'AAPL' },
    rightPanelCollapsed: !rightPanelCollapsed,
  })
  // Storage is checked too: if MSFT had been written there, the next load would bring it back
  // although the store looked right.
  expect(await persistenceManager.load('currentSymbol')).toMatchObject({ code: 'AAPL' })
})

test('a return to a tab takes over what another device shows, but not what another tab does', async () => {
  const { account, page, setOnPhone } = await openBesidePhone()
  await page.signIn(account)
  workspace().setCurrentSymbol(usStock('AAPL'))
  page.currentDevice().recordUser(account.id)
  // A second manager on the same device plays the other tab. Its MSFT and '5m' end up in storage
  // that this page shares, yet must not show here.
  const otherTab = new PersistenceManager(page.currentDevice().openTab())
  await otherTab.persist('currentSymbol', usStock('MSFT'))
  await otherTab.persist('timeframe', '5m')
  // An open picker belongs to this page alone, so the phone's 'watchlist' mode must not change
  // what it was opened for.
  workspace().openStockPicker('chart-override', 2)
  await setOnPhone({ chartLayout: { rows: 1, cols: 2 }, stockPickerMode: 'watchlist' })
  // The user's last change was long ago.
  persistenceManager.resetAllLocalModificationTracking()
  // Of the changes made elsewhere, the phone's grid of two columns is the one expected to show.
  await syncOnVisibility()
  expect(workspace()).toMatchObject({
    currentSymbol: { code: 'AAPL' },
    timeframe: '1d',
    chartLayout: { cols: 2 },
    stockPickerMode: 'chart-override',
  })
})

test('a pull leaves the instrument and the grid of a replay alone', async () => {
  const { account, page, setOnPhone } = await openBesidePhone()
  await page.signIn(account)
  const { currentSymbol, chartLayout, rightPanelCollapsed } = workspace()
  await setOnPhone({
    currentSymbol: usStock('MSFT'),
    chartLayout: { rows: 2, cols: 2 },
    rightPanelCollapsed: !rightPanelCollapsed,
  })
  // Replay starts after the phone's changes and before the pull, so the pull meets it running. The
  // panel, which is no part of a replay, must still follow the phone.
  workspace().setReplayMode(true)
  await syncOnVisibility()
  expect(workspace()).toMatchObject({ currentSymbol, chartLayout, rightPanelCollapsed: !rightPanelCollapsed })
})

test("lists that a push's conflict has joined, or another tab has changed, reach the store at once", async () => {
  const { account, page, setOnPhone } = await openBesidePhone()
  await page.signIn(account)
  await setOnPhone({ watchlistGroups: [{ id: 'g', name: 'Phone', color: '' }] })
  workspace().addWatchlistGroup('Here')
  // The page has not seen the phone's group, so its push meets a list at the service that it
  // doesn't know. The two are joined, with the page's own group first.
  await cloudSync.pushToCloud()
  await until(() => groupNames().join() === 'Here,Phone')

  // This time nothing is joined: the list that the other tab has stored takes the place of the one
  // shown, once the event below tells the page to read it again.
  page.currentDevice().seed(account.id, { watchlistGroups: [{ id: 't', name: 'Tab', color: '' }] })
  page.hearFromOtherTab(`kestrune_${account.id}:watchlistGroups`, '')
  await until(() => groupNames().join() === 'Tab')
})

test('a list that is too large for the key-value store reaches the other tabs too', async () => {
  const page = await openCloudPage(world.service)
  // The large text makes the list outgrow the key-value store, so other tabs learn of a write
  // through the entry named by `OVERFLOW_NEWS_NAME`.
  const group = (name: string) => ({ id: name, name, color: LARGE_TEXT })
  const write = (...names: string[]) =>
    new PersistenceManager(page.currentDevice().openTab()).persist('watchlistGroups', names.map(group))
  // With two writes, 'A,B' can only come from the second: a page that read a leftover of the first
  // would show 'A'.
  await write('A')
  await write('A', 'B')
  const news = page.currentDevice().pageStore.getItem(OVERFLOW_NEWS_NAME)
  page.hearFromOtherTab(OVERFLOW_NEWS_NAME, news!)
  await until(() => groupNames().join() === 'A,B')
})

test('what another device changes in the watchlist shows here, and nobody is told of an outage meanwhile', async () => {
  const { account, page } = await openBesidePhone()
  await page.signIn(account)
  const addOnPhone = async (code: string) => {
    const body = { symbol: code, stockName: code, stockMarket: 'US', stockType: 'stock' }
    await world.service.call(OPERATIONS_ROUTES.watchlist, { token: account.token, method: 'POST', body })
    // The identity must differ from the page's own, because `followOtherDevice` ignores news of
    // changes that its own session has made.
    const detail = { type: WATCHLIST_CHANGED_EVENT, payload: { sessionIdentity: 'the phone' } }
    page.window.dispatchEvent(new CustomEvent('ws:app-message', { detail }))
  }
  let isAway = true
  for (const route of ['users/sync', 'users/watchlist'])
    page.answer(route, (_request, pass) => (isAway ? refusal(404, 'AWAY') : pass()))
  await addOnPhone('MSFT')
  // The failure has to be seen before the service returns. Until its timer has run, a second
  // message joins the first one's load, and then the outage would never be met.
  await until(() => page.logged.flat().join().includes('Pull of watchlistGroups failed'))
  isAway = false
  await addOnPhone('NVDA')
  await until(() => workspace().watchlist.some(({ code }) => code === 'NVDA'))
  expect(page.toasts).toEqual([])
})

test('what another device changes in settings and drawings shows here, and its instrument does not', async () => {
  const { account, page, setOnPhone } = await openBesidePhone()
  await page.signIn(account)
  const { currentSymbol } = workspace()
  await setOnPhone({
    indicators: [createIndicatorInstance('KDJ')],
    currentSymbol: usStock('MSFT'),
    'settings-storage': { state: { klineAdjust: 'hfq' }, version: 0 },
  })
  const body = { drawings: [{ id: 'line', type: 'trendLine', points: [] }], baseUpdatedAt: 0 }
  await world.service.call(`${OPERATIONS_ROUTES.drawings}/AAPL`, { token: account.token, method: 'PUT', body })
  // The events that the service has recorded are replayed by hand in place of a live connection.
  // Their payload is kept as text, so it is parsed before it is sent on.
  for (const { type, payload } of world.service.operations.events.readAfter(account.id, 0, 10))
    page.window.dispatchEvent(new CustomEvent('ws:app-message', { detail: { type, payload: JSON.parse(payload) } }))
  await until(() => useDrawingsStore.getState().drawingsMap['AAPL']?.length === 1)
  await until(() => useChartPreferencesStore.getState().klineAdjust === 'hfq')
  expect(workspace().indicators.map(({ type }) => type)).toEqual(['KDJ'])
  // The same object must still be in place: the phone's MSFT is how that device is arranged, not a
  // setting to follow.
  expect(workspace().currentSymbol).toBe(currentSymbol)
})

test.each([
  { place: 'tab', leave: (page: CloudPage) => show(page, false), comeBack: (page: CloudPage) => show(page, true) },
  // Both windows are visible all the time.
  {
    place: 'window beside it',
    // This page is never hidden, so nothing is flushed, and the focus event alone has to bring in
    // what was missed.
    leave() {},
    comeBack: (page: CloudPage) => page.window.dispatchEvent(new Event('focus')),
  },
])('an indicator that was added in another $place is there when the user comes back', async ({ leave, comeBack }) => {
  const { account, page } = await openBesidePhone()
  await page.signIn(account)
  leave(page)
  page
    .currentDevice()
    .seed(account.id, { indicators: [createIndicatorInstance('KDJ')], currentSymbol: usStock('MSFT') })
  // Neither key is followed at once in a main window: `followPage` notes them, and takes in the
  // indicators, but not the instrument, when the user comes back.
  for (const key of ['indicators', 'currentSymbol']) page.hearFromOtherTab(`kestrune_${account.id}:${key}`, '')
  const { currentSymbol } = workspace()
  comeBack(page)
  await until(() => workspace().indicators.length > 0)
  // The list is written whole, so adding MACD to an outdated one would delete KDJ. Both must be
  // there, in this order.
  workspace().addIndicator(createIndicatorInstance('MACD'))
  expect(workspace().indicators.map(({ type }) => type)).toEqual(['KDJ', 'MACD'])
  expect(workspace().currentSymbol).toBe(currentSymbol)
})

test('when the service hangs, the page opens on its own data, and is told so once', async () => {
  const { account, page, setOnPhone } = await openBesidePhone()
  await page.signIn(account)
  await setOnPhone({ timeframe: '5m' })
  const answer = page.holdAnswer('users/sync')
  let announcements = 0
  // `on` returns the function that unsubscribes, and handing it to `onTestFinished` keeps the
  // counter from outliving the test.
  onTestFinished(eventBus.on('auth:user-stores-ready', () => announcements++))
  const reloaded = page.reload(new TestDevice())
  // The stores must be announced as ready while the answer is still held; waiting for `reloaded`
  // first would hide a page that hangs along with the service.
  await until(() => announcements > 0)
  answer.release()
  await reloaded
  await until(() => useAppStore.getState().timeframe === '5m')
  // Counted only after the late '5m' has arrived, since that is when a second announcement could
  // come.
  expect(announcements).toBe(1)
})
