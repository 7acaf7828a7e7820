/*
 * Checks how a loaded workspace gets its first instrument, its timeframes and its indicators. Each
 * scenario puts values on a simulated device, starts the upkeep with an address query, then moves
 * the auth or app store until the upkeep counts the workspace as ready. The outcome is read from
 * the shared stores once isDone turns true, so that flag must be false before the upkeep starts.
 * The catalogue cases call findSymbol directly, against a data service that answers late.
 */
import { expect, onTestFinished, test } from 'vitest'
import { readChartOnlyQuery } from '#app/platform/chartOnlyQuery.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { connectDataService, within } from '#market-data/dataService.testing.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { until } from '#services/page.testing.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { DEFAULT_SYMBOL } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { deviceWith, openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { findSymbol, startWorkspaceUpkeep, useFirstSymbolStore } from './workspaceUpkeep.ts'

async function start(stored: Record<string, unknown>, search = '') {
  await openWorkspace(deviceWith(stored))
  // The flag lives in a module-wide store. A true left by an earlier test would end untilShown
  // before this workspace is prepared.
  useFirstSymbolStore.setState({ isDone: false })
  // The release drops the store subscriptions and aborts a pending opening, so that this upkeep
  // cannot react to the next test's state.
  onTestFinished(startWorkspaceUpkeep(readChartOnlyQuery(search)))
}

async function untilShown(): Promise<string> {
  await until(() => useFirstSymbolStore.getState().isDone)
  const { currentSymbol, timeframe } = workspace()
  return `${currentSymbol?.code} ${currentSymbol?.market} ${timeframe}`
}

const OWN = { currentSymbol: usStock('OWN'), timeframe: '1h', watchlist: [usStock('ZZZ')] }

// Without mode=chart the address has no say, so OWN wins over ZZZ. The malformed 5-m falls back to
// the default of 1d, not to the stored 1h.
test.each([
  { name: 'the stored instrument', stored: OWN, search: '?symbol=ZZZ', shown: 'OWN US 1h' },
  { name: 'the first watched one', stored: { watchlist: [usStock('TOP')], timeframe: '1h' }, shown: 'TOP US 1h' },
  { name: 'the default for an empty watchlist', stored: { watchlist: [] }, shown: '600519 SH 1d' },
  { name: 'what a chart tab names', stored: OWN, search: '?mode=chart&symbol=ZZZ&tf=5m', shown: 'ZZZ US 5m' },
  { name: 'days for a malformed timeframe', stored: OWN, search: '?mode=chart&symbol=ZZZ&tf=5-m', shown: 'ZZZ US 1d' },
])('the page opens $name', async ({ stored, search, shown }) => {
  await start(stored, search)
  useAuthStore.setState({ isHydrated: true })
  expect(await untilShown()).toBe(shown)
})

// A bare aapl gets 10 seconds, so an answer after 8 is still in time, while one after 60 is given
// up and the ticker spelling yields AAPL in the US. 000001.SZ shows its market and waits only 3
// seconds, which is why it must finish within 4.
test.each([
  { text: 'aapl', answerMs: 8000, limitMs: 10_000, found: { code: 'AAPL', market: 'US' } },
  { text: 'aapl', answerMs: 60_000, limitMs: 25_000, found: { code: 'AAPL', market: 'US' } },
  { text: '000001.SZ', answerMs: 8000, limitMs: 4000, found: { code: '000001', market: 'SZ' } },
])('$text waits for a catalogue that answers after $answerMs ms only as far as it needs it', async (row) => {
  const { text, answerMs, limitMs, found } = row
  const service = connectDataService()
  await openWorkspace()
  service.intercept(async (_request, serve) => {
    await new Promise((resolve) => setTimeout(resolve, answerMs))
    return serve()
  })
  expect(await within(limitMs, findSymbol(text))).toMatchObject(found)
})

test('a chart tab has one chart of its own, whatever the workbench shows', async () => {
  const layout = { chartLayout: { rows: 2, cols: 2 }, activeChartIndex: 1 }
  await start({ ...OWN, ...layout }, '?mode=chart&symbol=ZZZ')
  useAuthStore.setState({ isHydrated: true })
  await untilShown()
  expect(workspace()).toMatchObject({ chartLayout: { rows: 1, cols: 1 }, activeChartIndex: 0 })
  // The single chart belongs to this tab alone. If it were written to storage, the workbench would
  // lose its 2 by 2 layout.
  expect(await persistenceManager.loadMany(Object.keys(layout))).toEqual(layout)
})

test('a chart window of a user who has signed out no longer opens what its address names', async () => {
  globalThis.desktopBridge = { capabilityRole: 'chart', chartWindowInit: async () => null }
  // The bridge is a global. Left in place, it would make later tests run as a detached chart
  // window.
  onTestFinished(() => (globalThis.desktopBridge = undefined))
  await start({ watchlist: [usStock('TOP')] }, '?mode=chart&symbol=ZZZ')
  useAuthStore.setState({ isHydrated: true })
  expect(await untilShown()).toBe('TOP US 1d')
})

test('an embedded chart does not wait for the session, and ignores the timeframe', async () => {
  await start({ ...OWN, watchlist: [DEFAULT_SYMBOL] }, '?mode=embed&tf=5m')
  // No auth state is set here. The watchlist holds the embedded instrument, so findSymbol returns
  // it without asking the catalogue.
  expect(await untilShown()).toBe('600519 SH 1d')
})

test('a signed-in user’s workspace is left alone until their sync is done', async () => {
  await start({})
  useAuthStore.setState({ isHydrated: true, isLoggedIn: true })
  // Lets promise work that is already queued run first, so that the null below shows a workspace
  // left alone and not one that is merely late.
  await new Promise(setImmediate)
  expect(workspace().currentSymbol).toBeNull()
  // The synced instrument must be there before the flag: the upkeep starts on the flag and would
  // otherwise choose a default.
  workspace().setCurrentSymbol(usStock('SYNCED'))
  workspace().setCloudSyncDone(true)
  expect(await untilShown()).toBe('SYNCED US 1d')
})

test.each([
  { stored: ['MA', 'VOL'], kept: ['VOL'] },
  { stored: ['MA', 'VOL', 'RSI'], kept: ['MA', 'VOL', 'RSI'] },
])('only the untouched indicators of an early version lose their average: $stored', async ({ stored, kept }) => {
  await start(OWN)
  // Must precede hydration, because the old set is looked for only once, while the workspace is
  // prepared.
  useAppStore.setState({ indicators: stored.map((type) => createIndicatorInstance(type)) })
  useAuthStore.setState({ isHydrated: true })
  await untilShown()
  expect(workspace().indicators.map(({ type }) => type)).toEqual(kept)
})

test('after a change of instrument, each chart that lacks its timeframe shows daily bars', async () => {
  const bitcoin = { code: 'BTC/USDT', name: '', market: 'CRYPTO', type: 'crypto' } as const
  await start({ currentSymbol: bitcoin, timeframe: '12h', watchlist: [DEFAULT_SYMBOL] })
  useAuthStore.setState({ isHydrated: true })
  await untilShown()
  const timeframes = () => Object.values(workspace().chartSessions).map(({ timeframe }) => timeframe)
  workspace().setChartLayout({ rows: 1, cols: 2 })
  // Nothing is awaited between the change and this check: the upkeep's subscription corrects the
  // sessions within the store update itself.
  expect(timeframes()).toEqual(['12h', '1d'])
  workspace().setCurrentSymbol(DEFAULT_SYMBOL)
  expect(timeframes()).toEqual(['1d', '1d'])
})
