/*
 * Follows a page through a sign-in that happens in another tab of the same browser, and then
 * through that tab's changes to every synced field. `first` is the other tab and shares the page's
 * device, while `phone` uses the same account without sharing it and shows what the account holds.
 * At the sign-in the page keeps the guest's view but must leave the account's values alone; later
 * it must take over changes without storing them again. `marked` collects the keys that the page
 * marks as changed, and has to stay empty throughout.
 */
import { expect, onTestFinished, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { DEFAULT_CHANLUN_PARAMS } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import { DOW_THEORY_DEFAULTS } from '#packages/core/analysis/dowTheoryParams.ts'
import { SMC_DEFAULT_PARAMS } from '#packages/core/analysis/smcParams.ts'
import { CHART_SETTINGS_DEFAULTS } from '#packages/core/chart/ChartSettings.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { signInInOtherTab, useRealService } from '#services/auth/session.testing.ts'
import { until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { SyncedTab } from '#state/sync/tabs.testing.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { APP_STORE_CLOUD_MERGE_KEYS, type PersistedKey } from '#state/workspace/load/persistedFields.ts'
import { updateChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { usStock, workspace } from '#state/workspace/workspace.testing.ts'

const world = useRealService()

/** An indicator that is hidden on one timeframe shows on each that is made. */
const hiddenOnWeekly = {
  ...createIndicatorInstance('KDJ'),
  visibleTimeframes: BUILTIN_TIMEFRAME_IDS.filter((id) => id !== '1w'),
}

/** For each synced field of the workspace, what a tab stores after another one has followed it into the account. */
const CHANGES: { [Key in PersistedKey]?: AppState[Key] } = {
  indicators: [hiddenOnWeekly, createIndicatorInstance('MACD')],
  customTimeframes: [{ id: '90m', label: '90m', minutes: 90 }],
  watchlistGroups: [{ id: 'g', name: 'New', color: '' }],
  currentSymbol: usStock('NVDA'),
  timeframe: '1h',
  chartLayout: { rows: 2, cols: 3 },
  activeChartIndex: 1,
  chartSyncEnabled: true,
  chartOverrides: { 1: usStock('TSLA') },
  chartBorrowedSymbols: { 2: usStock('META') },
  chartTimeframeOverrides: { 1: '90m' },
  favoriteIndicators: ['builtinIndicator:MACD'],
  chartSettings: { ...CHART_SETTINGS_DEFAULTS, showGrid: !CHART_SETTINGS_DEFAULTS.showGrid },
  pinnedTimeframes: ['90m'],
  panels: [{ id: 'main' }, { id: 'sub' }],
  subPanelHeightRatios: { MACD: 0.3 },
  chanLunParams: { ...DEFAULT_CHANLUN_PARAMS, enabled: true },
  smcParams: { ...SMC_DEFAULT_PARAMS },
  dowTheoryParams: { ...DOW_THEORY_DEFAULTS },
  volumeProfileParams: { rows: 30 },
  chartTemplates: [],
  defaultTemplateId: 'none',
  themeOverrides: { accent: 'red' },
  rightPanelActiveTab: 'alerts',
  rightPanelCollapsed: true,
  workspaceMode: 'decide',
  customShortcuts: {},
  stockPickerMode: 'watchlist',
  stockPickerChartIndex: 1,
}

test.each([
  { name: 'the tab that signs in', isPulledHere: false },
  { name: 'this tab', isPulledHere: true },
])(
  'a tab that follows another one stores nothing itself, also when $name reads the account',
  async ({ isPulledHere }) => {
    const account = await world.service.register('mobile')
    const phone = new SyncedTab(world.service, account)
    // Each value differs from what the guest sets below, such as '1w' against '5m' and AAPL
    // against MSFT, so a guest's value that reaches the account is noticed.
    const ofAccount = {
      timeframe: '1w',
      chartLayout: { rows: 2, cols: 2 },
      currentSymbol: usStock('AAPL'),
      chartOverrides: { 1: usStock('TSLA') },
    }
    for (const [key, value] of Object.entries(ofAccount)) await phone.set(key, value)
    await phone.settle()

    const page = await openCloudPage(world.service)
    workspace().setTimeframe('5m')
    workspace().setChartLayout({ rows: 1, cols: 2 })
    workspace().setCurrentSymbol(usStock('MSFT'))
    workspace().setChartOverride(1, usStock('KO'))
    workspace().addIndicator(hiddenOnWeekly)
    await persistenceManager.flushPendingWrites()

    const marked: string[] = []
    const first = new SyncedTab(world.service, account, page.currentDevice())
    // In the first case the other tab has finished with the account before the page hears of the
    // sign-in. In the second it has not, which leaves the reading to the page.
    if (!isPulledHere) await first.settle()
    // The listener comes after the guest's edits have been flushed, so the list cannot hold any of
    // them.
    onTestFinished(persistenceManager.onKeyDirty(({ key }) => marked.push(key)))
    // The catalogue answers only users, so what it knows of the guest's instrument comes now, before the account's or after.
    const learn = (details: Partial<StockInfo>) => updateChartSymbol(0, canonicalSymbolKey(usStock('MSFT')), details)
    // Catches the first moment at which the account's workspace is loaded but the cloud has not
    // been read. The subscription ends before `learn` is called, because `learn` changes the store
    // and would call this listener again.
    const release = useAppStore.subscribe(({ isStoreLoaded, isCloudPulled }) => {
      if (currentUserId() !== account.id || !isStoreLoaded) return
      release()
      expect({ isCloudPulled, isNew: learn({ lotSize: 1 }) }).toEqual({ isCloudPulled: false, isNew: true })
    })
    signInInOtherTab(page, await world.service.signIn(account, 'web'))
    await until(() => currentUserId() === account.id && workspace().isCloudPulled && workspace().isCloudSyncDone)
    // The same kind of detail arrives once more after the pull, now for the main chart and for the
    // override on chart 1. Neither may count as a change by the user.
    learn({ tickSize: 0.01 })
    updateChartSymbol(1, canonicalSymbolKey(usStock('KO')), { tickSize: 0.01 })
    await phone.settle()
    // The phone still reads its own four values, so nothing of the guest's view has gone into the
    // account.
    expect({ marked, ...(await phone.persistence.loadMany(Object.keys(ofAccount))) }).toEqual({
      marked: [],
      ...ofAccount,
    })
    // The page itself goes on showing the guest's view, with the lot size learned before the pull
    // and the tick size learned after it.
    expect(workspace()).toMatchObject({
      timeframe: '5m',
      chartLayout: { cols: 2 },
      currentSymbol: { code: 'MSFT', lotSize: 1, tickSize: 0.01 },
      chartOverrides: { 1: { code: 'KO', tickSize: 0.01 } },
    })

    const { entries } = persistenceManager.storage
    // Changes that another tab makes in the shared store are passed on to the page by hand here.
    onTestFinished(entries.onChangeElsewhere((key, text) => page.hearFromOtherTab(key, text ?? '')))
    for (const key of APP_STORE_CLOUD_MERGE_KEYS) await first.set(key, CHANGES[key])
    // The page had no custom timeframe and one indicator, so more than none and more than one mean
    // that the other tab's values have arrived. The indicators are awaited only after the window
    // has received focus.
    await until(() => workspace().customTimeframes.length > 0)
    page.window.dispatchEvent(new Event('focus'))
    await until(() => workspace().indicators.length > 1)
    await first.settle()
    await phone.settle()
    // The phone is asked for exactly the merge keys, so an entry in `CHANGES` under any other key
    // would fail this comparison.
    expect({ marked, stored: await phone.persistence.loadMany(APP_STORE_CLOUD_MERGE_KEYS) }).toEqual({
      marked: [],
      stored: CHANGES,
    })
  },
)
