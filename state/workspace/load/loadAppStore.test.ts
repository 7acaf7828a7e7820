/*
 * Checks how a stored workspace becomes the state of the store, and what a load may write back. A
 * test device holds the storage; openWorkspace opens it and loads it into the shared store, so
 * opening the same device twice amounts to a reload. Values are read from the store through
 * workspace(), and from the device or the persistence manager where the stored form matters.
 * Writes can still be pending after a load, so tests that look at storage flush them first. The
 * cases range from a full round trip to damaged values, failed reads, full storage and windows
 * that may only read.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { packVolumeProfileParams } from '#chart/indicators/catalogue/volumeProfilePacking.ts'
import { DEFAULT_CHANLUN_PARAMS } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import { DOW_THEORY_DEFAULTS } from '#packages/core/analysis/dowTheoryParams.ts'
import { SMC_DEFAULT_PARAMS } from '#packages/core/analysis/smcParams.ts'
import { CHART_SETTINGS_DEFAULTS } from '#packages/core/chart/ChartSettings.ts'
import { DEFAULT_VOLUME_PROFILE_PARAMS } from '#packages/core/indicators/VolumeProfileParams.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { isAllowedKey } from '#packages/core/storage/storeKeys.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { collectWarnings, muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openSymbolFromAddress, setChartOnlySymbol } from '#state/workspace/symbols/openSymbol.ts'
import {
  altered,
  deviceWith,
  listUsStock,
  openWorkspace,
  usStock,
  workspace,
} from '#state/workspace/workspace.testing.ts'
import { loadAppStoreFromPersistence } from './loadAppStore.ts'
import { APP_STORE_PERSISTED_KEYS, type PersistedKey } from './persistedFields.ts'

const persistedFields = () => Object.fromEntries(APP_STORE_PERSISTED_KEYS.map((key) => [key, workspace()[key]]))

/** Names what still has its default, and so would seem to outlast a reload. */
function unchangedFields(defaults: Record<string, unknown>, arranged: Record<string, unknown>): string[] {
  // Goes into filled records, so that one changed setting cannot hide another that kept its
  // default: the result names "chartSettings.scaleType", not just "chartSettings". Empty records
  // have no fields to go into and are compared whole.
  return Object.entries(defaults).flatMap(([field, value]) => {
    if (isPlainRecord(value) && Object.keys(value).length > 0)
      return unchangedFields(value, fieldsOf(arranged[field])).map((inner) => `${field}.${inner}`)
    return isSameStoredValue(value, arranged[field]) ? [field] : []
  })
}

beforeEach(() => {
  muteLog()
  return speak('en')
})

/** These are tested with the watchlist. */
const WATCHLIST_KEYS = ['watchlist', 'watchlistGroups', 'watchlistGroupAssign', 'watchlistAddedAt']
/**
 * arrangeEverything leaves these at their defaults. The order matters, since it is compared with
 * that of APP_STORE_PERSISTED_KEYS.
 */
const KEYS_WITHOUT_CONTROL = ['panels', 'themeTemplates', 'defaultTemplateId', 'dataTimestamps']

/**
 * Gives the persisted fields values other than their defaults, since a field left at its default
 * would pass the reload test even if it were never stored. A new persisted key needs a change
 * here, or the check of unchanged fields fails.
 */
function arrangeEverything(): void {
  const actions = workspace()
  actions.setCurrentSymbol(usStock('MSFT'))
  actions.setTimeframe('1h')
  actions.setChartLayout({ rows: 2, cols: 2 })
  actions.setChartOverride(1, usStock('NVDA'))
  actions.setChartTimeframeOverride(2, '5m')
  // The 2 by 2 grid set above has slots 0 to 3, so this is its last chart.
  actions.setActiveChartIndex(3)
  actions.setChartSyncEnabled(true)
  actions.addIndicator(createIndicatorInstance('MACD'))
  actions.toggleFavoriteIndicator('builtinIndicator:MACD')
  actions.updateChartSettings(
    altered(CHART_SETTINGS_DEFAULTS, {
      chartType: 'renko',
      scaleType: 'log',
      gridIntervalMode: 'fixed',
      drawingDefaultTimeframeScope: 'current',
      renkoBrickSizeMode: 'fixed',
      kagiReversalMode: 'absolute',
      baselinePriceMode: 'custom',
      rangeBarSizeMode: 'fixed',
    }),
  )
  actions.addCustomTimeframe({ id: 'custom_90m', label: '90m' })
  // This pin is there by default, so the toggle removes it.
  actions.togglePinnedTimeframe('15m')
  actions.setSubPanelHeightRatios({ MACD: 0.3 })
  actions.updateChanLunParams(
    altered(DEFAULT_CHANLUN_PARAMS, {
      learningMode: 'L2',
      colorPalette: 'classic',
      signalScope: 'bi',
      biProfile: 'custom',
      segmentAlgorithm: 'simple_overlap',
      zsProfile: 'custom',
      zsAnchor: 'segment',
      zsFirstBiDirection: 'reverse',
      zsExtensionConfirm: 'double',
      zsCoreEvolution: 'shrinking',
      signalMode: 'assisted',
      signalProfile: 'aggressive',
    }),
  )
  actions.updateSMCParams(altered(SMC_DEFAULT_PARAMS, { orderBlockMitigationMode: 'wick', fvgMitigationMode: 'fill' }))
  actions.updateDowTheoryParams(altered(DOW_THEORY_DEFAULTS))
  const profile = altered(DEFAULT_VOLUME_PROFILE_PARAMS, {
    valueAreaLineColor: '#123456',
    valueAreaLineStyle: 'dashed',
  })
  actions.addIndicator(createIndicatorInstance('VOLUME_PROFILE'))
  // An update reaches only instances that are on the chart, so the profile has to be added first.
  actions.updateIndicator('VOLUME_PROFILE', { params: packVolumeProfileParams(profile) })
  actions.saveChartTemplate('Mine')
  actions.setThemeOverrides({ bullish: '#ff0000' })
  actions.setUiZoom(200)
  actions.toggleSidebar()
  actions.setRightPanelActiveTab('ai')
  actions.setRightPanelCollapsed(true)
  actions.setWatchlistPanelSide('left')
  actions.setWorkspaceMode('decide')
  actions.setExtendedPinnedTimeframesEnabled(true)
  actions.setCustomShortcut('UNDO', 'Alt+Z')
  // An open picker belongs to the session and must be closed after the reload.
  actions.openStockPicker('chart-override', 2, 'us')
  actions.setReplaySpeed(4)
  actions.setWatchlistActiveGroup('grp-1')
}

test.each(['browser', 'desktop'] as const)(
  '%s: what was arranged is there after a reload, which writes nothing',
  async (kind) => {
    const device = await openWorkspace(new TestDevice(kind))
    const defaults = persistedFields()
    arrangeEverything()
    const arranged = persistedFields()
    // Guards the test itself: without it, a field that was never changed would seem to survive the
    // reload.
    expect(unchangedFields(defaults, arranged)).toEqual([...WATCHLIST_KEYS, ...KEYS_WITHOUT_CONTROL])
    await openWorkspace(device)
    // Lets any write that the load started finish, so that it would show in the checks below.
    await persistenceManager.flushPendingWrites()

    expect(persistedFields()).toEqual(arranged)
    // The zoom was set to 200 and the tab to "ai"; the store already held 150 and "agent" before
    // the reload, as the comparison above requires. The active group is read separately from the
    // persisted fields.
    expect(workspace()).toMatchObject({
      uiZoom: 150,
      rightPanelActiveTab: 'agent',
      watchlistActiveGroup: 'grp-1',
      stockPickerOpen: false,
    })
    expect(APP_STORE_PERSISTED_KEYS.filter((key) => persistenceManager.isLocallyModified(key))).toEqual([])
  },
)

test('the desktop host accepts every key that a load reads, writes or deletes', async () => {
  const device = new TestDevice('desktop')
  const refused = new Set<string>()
  // Refused keys are collected rather than thrown, so the load runs to its end and a failure lists
  // all of them with their operation.
  device.database.before = (operation, key) => isAllowedKey(key) || refused.add(`${operation} ${key}`)
  await openWorkspace(device)
  expect([...refused]).toEqual([])
})

// Each row gives the key, the stored value and the value expected in both store and storage. For
// the pins, "60m" and "1h" merge, the blank and the number are dropped, and "tick" becomes "1m".
// For the overrides, slot 0 and "x" are no sub-charts, so only slot 1 remains.
test.each<[PersistedKey, unknown, unknown]>([
  ['timeframe', 'call_auction', 'intraday'],
  ['timeframe', '5s', '1m'],
  ['pinnedTimeframes', ['60m', '1h', ' ', 7, 'tick'], ['1h', '1m']],
  ['chartTimeframeOverrides', { 0: '1h', 1: '1D', x: '5m' }, { 1: '1d' }],
  [
    'favoriteIndicators',
    ['MACD', 'MACD', '', 'builtin:a', 'installed_community_b'],
    ['builtinIndicator:MACD', 'catalog:builtin:a', 'catalog:community:b'],
  ],
])('%s %j is loaded and stored again as %j', async (key, stored, loaded) => {
  await openWorkspace(deviceWith({ [key]: stored }))
  await persistenceManager.flushPendingWrites()
  expect({ store: workspace()[key], storage: await persistenceManager.load(key) }).toEqual({
    store: loaded,
    storage: loaded,
  })
})

// Being out of bounds does not always mean the nearest bound: a stored zoom of 160 falls back to
// the default 100, although setUiZoom(200) gives 150. A bad entry costs only itself, so the null
// in a list goes and its neighbour stays, completed with the fields it lacked.
test.each<[PersistedKey, unknown, unknown]>([
  ['uiZoom', 160, 100],
  ['chartLayout', { rows: 10_000, cols: 10_000 }, { rows: 3, cols: 3 }],
  ['activeChartIndex', 4, 0],
  [
    'chartSettings',
    { verticalScale: 5, chartType: 'footprint', lineBreakCount: 250, renkoAtrMultiplier: 0.05, volumeMaPeriod: 1 },
    expect.objectContaining({
      verticalScale: 2,
      chartType: 'candle',
      lineBreakCount: 100,
      renkoAtrMultiplier: 1,
      volumeMaPeriod: 20,
    }),
  ],
  ['indicators', [null, { type: 'MA', style: 3 }], [{ type: 'MA', params: {}, style: { colors: [], lineWidth: 1 } }]],
  ['watchlist', [null, { symbol: 'AAPL', market: 'NASDAQ' }], [usStock('AAPL')]],
  ['smcParams', { swingLength: -3, showFVG: 'no' }, expect.objectContaining({ swingLength: 1, showFVG: true })],
  [
    'dowTheoryParams',
    { minorMinBars: 'x', showMinor: true },
    expect.objectContaining({ minorMinBars: 2, showMinor: true }),
  ],
])('a stored %s is brought into bounds', async (key, stored, loaded) => {
  await openWorkspace(deviceWith({ [key]: stored }))
  expect(workspace()[key]).toEqual(loaded)
})

// JSON.parse makes "__proto__" an ordinary own key, but copying it by plain assignment would
// change a prototype instead. That is what the last expectation looks for, on a fresh object that
// could only inherit the property.
test.each([
  ['broken JSON', '{'],
  ['null', 'null'],
  ['a list', '[null, [], 7]'],
  ['a prototype', '{"__proto__": {"polluted": true}, "1": {"__proto__": null}}'],
  ['a megabyte of text', JSON.stringify('x'.repeat(1_000_000))],
])('%s under any key leaves the other keys intact', async (_, text) => {
  const sound = await openWorkspace()
  arrangeEverything()
  // The loop copies the page store, so the arranged values have to be there first.
  await persistenceManager.flushPendingWrites()
  const arranged = persistedFields()

  for (const key of APP_STORE_PERSISTED_KEYS) {
    // Each key gets its own copy of the intact workspace, so damage from one round cannot carry
    // over into the next. The broken text is set after the copying, which would otherwise
    // overwrite it.
    const device = new TestDevice()
    for (const [name, stored] of Object.entries(sound.pageStore.contents())) device.pageStore.setItem(name, stored)
    device.pageStore.setItem(`kestrune___web__:${key}`, text)
    await openWorkspace(device)
    // The active chart has to be one of the grid.
    const affected = { [key]: null, ...(key === 'chartLayout' && { activeChartIndex: null }) }
    // The damaged key is set to null on both sides, which leaves just the other keys to compare.
    expect({ ...persistedFields(), ...affected }).toEqual({ ...arranged, ...affected })
  }
  expect({}).not.toHaveProperty('polluted')
})

test('retired keys are deleted, even without a database, but those with a successor stay', async () => {
  const device = deviceWith({ llmApiKey: 'secret', compareSymbols: [], cloud_api_token: 'token', drawingsMap: {} })
  device.database.takeAway()
  await openWorkspace(device)
  // Stored names have the form "namespace:key", so the second part is the key.
  expect(Object.keys(device.pageStore.contents()).map((name) => name.split(':')[1])).toEqual([
    '_schemaVersion',
    'cloud_api_token',
    'drawingsMap',
  ])
})

test('after a failed read the user is told, nothing is written, and the next call loads again', async () => {
  const device = deviceWith({ uiZoom: 120 })
  const warnings = collectWarnings()
  // This marker in place of a value sends the read on to the database, which is taken away next.
  // Without it the load could succeed from the page store alone, as it does in the test above.
  device.pageStore.setItem('kestrune___web__:indicators', '__IDB_OVERFLOW__')
  device.database.takeAway()
  await expect(openWorkspace(device)).rejects.toThrow('gone')
  expect(workspace()).toMatchObject({ isStoreLoaded: false, hasStoreLoadFailed: true })
  expect(warnings).toMatchObject([{ message: expect.stringContaining('still on this device') }])

  // Made after the failed load, this change must not reach storage. The final zoom of 120 shows
  // that the stored value survived and replaced the 90.
  workspace().setUiZoom(90)
  // Replaces the hook that made the database fail, so it answers again.
  device.database.before = () => {}
  await loadAppStoreFromPersistence()
  expect(workspace()).toMatchObject({ isStoreLoaded: true, hasStoreLoadFailed: false, uiZoom: 120 })
})

test('a new workspace opens on storage that is full to the last byte', async () => {
  const device = new TestDevice()
  // Leaves no room even for the schema version. The load tolerates that only because nothing was
  // stored, so there is nothing to upgrade.
  device.pageStore.fill()
  await openWorkspace(device)
  expect(workspace().isStoreLoaded).toBe(true)
})

test('a workspace of a newer version, and any workspace in a chart window, is read but not rewritten', async () => {
  const future = deviceWith({ _schemaVersion: 13, timeframe: '5s' })
  // Opened before the bridge is set, so here only the version number holds back the write.
  await openWorkspace(future)
  // This role marks a detached chart window, which neither upgrades the version 3 workspace nor
  // writes back the normalized timeframe.
  globalThis.desktopBridge = { capabilityRole: 'chart' }
  onTestFinished(() => (globalThis.desktopBridge = undefined))
  const old = await openWorkspace(deviceWith({ _schemaVersion: 3, timeframe: '5s', currentSymbol: usStock('MSFT') }))
  await persistenceManager.flushPendingWrites()
  // Storage keeps the JSON text, hence the inner quotes. In memory the same timeframe has become
  // "1m".
  expect([future, old].map((device) => device.textOf('__web__', 'timeframe'))).toEqual(['"5s"', '"5s"'])
  expect(workspace()).toMatchObject({ timeframe: '1m', currentSymbol: { code: 'MSFT' } })
})

test('a symbol from the address wins over the stored one, and replaces it', async () => {
  const device = deviceWith({ currentSymbol: usStock('MSFT') })
  const instrumentId = listUsStock('NVDA')
  // The device is opened by hand because openWorkspace would also load, and the symbol from the
  // address has to be in the store before the load begins.
  persistenceManager.open(device.openTab())
  await openSymbolFromAddress(usStock('NVDA'), { resolver: async () => instrumentId })
  await loadAppStoreFromPersistence()
  // This second load has only storage to go by, so finding NVDA proves that it replaced MSFT there
  // too.
  await openWorkspace(device)
  expect(workspace().currentSymbol).toEqual(usStock('NVDA', { instrumentId }))
})

test("a chart tab's symbols and timeframe never become the user's own", async () => {
  const device = await openWorkspace(deviceWith({ currentSymbol: usStock('MSFT') }))
  setChartOnlySymbol(usStock('NVDA'))
  // Even a symbol and timeframe picked later in such a tab stay out of storage, so the reload
  // finds MSFT and the default 1d.
  workspace().setCurrentSymbol(usStock('TSLA'))
  workspace().setTimeframe('5m')
  await openWorkspace(device)
  expect(workspace()).toMatchObject({ currentSymbol: { code: 'MSFT' }, timeframe: '1d' })
})

test('subscribers never see a half-loaded workspace', async () => {
  persistenceManager.open(deviceWith({ uiZoom: 120, timeframe: '1h' }).openTab())
  // A set keeps distinct states in the order they first appeared. If the fields arrived in
  // separate updates, a mixture such as "false 120 1d" would be a third entry.
  const seen = new Set<string>()
  onTestFinished(
    useAppStore.subscribe((state) => seen.add(`${state.isStoreLoaded} ${state.uiZoom} ${state.timeframe}`)),
  )
  // The second call joins the load that the first one started.
  await Promise.all([loadAppStoreFromPersistence(), loadAppStoreFromPersistence()])
  expect([...seen]).toEqual(['false 100 1d', 'true 120 1h'])
})
