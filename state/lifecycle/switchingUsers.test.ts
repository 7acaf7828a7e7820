/*
 * Checks what a change of user clears, loads, hands over and announces. The tests start the
 * workspace on a `TestDevice` and change the user through `sessionWorkspace`; one also switches
 * through the persistence manager, in the middle of a visit. A switch empties the stores
 * synchronously while the load after it takes time, and several tests look at the state between
 * the two. The stores and the persistence manager are shared by the whole module, so every
 * workspace that is started is also released.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { readStoredJson } from '#state/persistence/storedJson.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { DEFAULT_SYMBOL } from '#state/watchlist/watchlistItems.ts'
import { WATCHLIST_RECOVERY_KEY } from '#state/watchlist/watchlistRecovery.ts'
import { undoAppHistory } from '#state/workspace/appHistory.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { loadAppStoreFromPersistence } from '#state/workspace/load/loadAppStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { sessionWorkspace } from './sessionWorkspace.ts'
import { startWorkspace } from './startWorkspace.ts'

beforeEach(muteLog)

async function startAs(userId: string | null, device = new TestDevice()) {
  // The user is recorded before the tab opens, so that the tab begins in that user's namespace.
  // The release is registered before the load is awaited, so it also runs when the load fails.
  device.recordUser(userId)
  persistenceManager.open(device.openTab())
  onTestFinished(startWorkspace())
  await loadAppStoreFromPersistence()
  return device
}

async function signIn(userId: string): Promise<void> {
  await sessionWorkspace.enterUserNamespace(userId)
  await loadAppStoreFromPersistence()
}

test('at a switch nothing of the last user stays in memory, and nothing is written before the load', async () => {
  const device = await startAs('ann')
  workspace().addIndicator(createIndicatorInstance('MACD'))
  workspace().setDataSourceReady(true)
  useChartPreferencesStore.getState().setKlineAdjust('hfq')
  // Three values of `klineAdjust` tell the stages apart: 'hfq' is ann's, 'qfq' is what the reset
  // leaves, and 'none' is bob's own after the load.
  device.seed('bob', { _schemaVersion: 12, uiZoom: 120, 'settings-storage': { state: { klineAdjust: 'none' } } })

  // Not awaited yet: the switch runs before `signIn` first waits, so the next lines see stores
  // that are reset but not loaded.
  const signedIn = signIn('bob')
  expect(workspace()).toMatchObject({ indicators: [], isStoreLoaded: false, dataSourceReady: true })
  expect(useChartPreferencesStore.getState().klineAdjust).toBe('qfq')
  expect(undoAppHistory()).toBeUndefined()
  // Changes made before the load has ended must lose: the zoom becomes bob's 120 and not 90, and
  // the bars are off again.
  workspace().setUiZoom(90)
  useChartPreferencesStore.getState().setShowPrepostBars(true)
  await signedIn
  expect(workspace().uiZoom).toBe(120)
  expect(useChartPreferencesStore.getState()).toMatchObject({ klineAdjust: 'none', showPrepostBars: false })
})

test('whichever wait the user changes at, nothing of one reaches the other', async () => {
  // A value may lie in the database or in the key-value store, so both are read.
  const textsOf = async (device: TestDevice, user: string) => {
    const keys = ['currentSymbol', 'indicators', 'chartTemplates', 'themeOverrides']
    const values = await Promise.all(keys.map((key) => device.database.get(`${user}:${key}`)))
    return JSON.stringify([values, keys.map((key) => device.textOf(user, key))])
  }
  const template = JSON.stringify({ _type: 'derazur-template', name: 'ANN', indicators: [], chartSettings: {} })

  // Each round switches to bob one database call later than the round before. If an undisturbed
  // visit makes 7 calls, rounds 1 to 7 interrupt it; round 8 counts only 7, so it runs undisturbed
  // and is the last.
  for (let switchAt = 1, hasSwitchedEarly = true; hasSwitchedEarly; switchAt++) {
    const device = new TestDevice('desktop')
    await device.database.set('__local__:themeOverrides', { grid: 'ANONYMOUS' })
    await device.database.set('ann:indicators', [{ type: 'ANN' }])
    await device.database.set('bob:indicators', [{ type: 'BOB' }])
    persistenceManager.open(device.openTab())
    const stop = startWorkspace()
    await loadAppStoreFromPersistence()

    let calls = 0
    device.database.before = () => ++calls === switchAt && persistenceManager.setNamespace('bob')
    const annsVisit = async () => {
      await signIn('ann')
      // If the switch came during the sign-in, the edits below would go into bob's workspace, and
      // the test itself would cause the leak that it looks for.
      if (persistenceManager.getNamespace() !== 'ann') return
      workspace().setCurrentSymbol(usStock('ANN'))
      workspace().importChartTemplate(template)
      await persistenceManager.flushPendingWrites()
    }
    // A visit that is cut short may reject. Only what it leaves behind counts, and that is checked
    // below.
    await annsVisit().catch(() => {})
    hasSwitchedEarly = calls >= switchAt
    device.database.before = () => {}
    await signIn('bob')
    workspace().setCurrentSymbol(usStock('BOB'))
    await persistenceManager.flushPendingWrites()
    stop()

    expect(JSON.stringify(workspace()) + (await textsOf(device, 'bob'))).not.toMatch(/ANN|ANONYMOUS/)
    expect(workspace().indicators).toMatchObject([{ type: 'BOB' }])
    expect(await textsOf(device, 'ann')).not.toContain('BOB')
  }
})

test("the symbol that the page opens for a signed-out visitor does not replace the user's own", async () => {
  await startAs('ann')
  workspace().setCurrentSymbol(usStock('MSFT'))
  await sessionWorkspace.leaveUserNamespace()
  // The clock stands one second ahead, so the visitor's symbol is certainly newer than ann's.
  // Being newer must not let it win over MSFT.
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 1000)
  onTestFinished(() => later.mockRestore())
  await selectChartSymbol(DEFAULT_SYMBOL, { trusted: 'startup' })
  await signIn('ann')
  expect(workspace().currentSymbol?.code).toBe('MSFT')
})

test('a sign-out keeps a snapshot of the watchlist for the user who left, and for nobody else', async () => {
  await startAs('ann')
  const lists = {
    watchlist: [usStock('MSFT')],
    watchlistGroupAssign: { MSFT: ['tech'] },
    watchlistAddedAt: { MSFT: 5 },
  }
  // The sign-out takes a snapshot only of a store that is loaded, which `startAs` has waited for.
  useAppStore.setState(lists)
  await sessionWorkspace.leaveUserNamespace()
  // `readStoredJson` is given no user, so the same key is read first as the visitor and then as
  // ann.
  expect(readStoredJson(WATCHLIST_RECOVERY_KEY)).toBeUndefined()
  await signIn('ann')
  expect(readStoredJson(WATCHLIST_RECOVERY_KEY)).toMatchObject(lists)
})

test('the stores are announced as ready once they have loaded, and only for the user who is still there', async () => {
  await startAs(null)
  const announced: unknown[] = []
  onTestFinished(
    eventBus.on('auth:user-stores-ready', ({ namespace }) => announced.push([namespace, workspace().isStoreLoaded])),
  )
  // Nothing is awaited in this loop, so ann's pipeline starts while she is the current user and
  // finds bob in her place once it goes on. It must then stay silent.
  for (const userId of ['ann', 'bob']) {
    void sessionWorkspace.enterUserNamespace(userId)
    sessionWorkspace.startPostLoginPipeline(userId)
  }
  await expect.poll(() => workspace().isCloudSyncDone).toBe(true)
  expect(announced).toEqual([['bob', true]])
})

test.each([true, false])(
  'a service that has just failed to answer is not waited for again: %s',
  async (isUnreachable) => {
    await startAs(null)
    await sessionWorkspace.enterUserNamespace('ann')
    // The pull never answers, so `isCloudSyncDone` can become true only if nobody waits for it.
    // `isCloudPulled` stays false either way, because giving up is not the same as having read the
    // account.
    const pull = vi.spyOn(cloudSync, 'pullFromCloud').mockReturnValue(new Promise(() => {}))
    vi.useFakeTimers()
    onTestFinished(() => {
      vi.useRealTimers()
      pull.mockRestore()
    })
    sessionWorkspace.startPostLoginPipeline('ann', { isUnreachable })
    await vi.advanceTimersByTimeAsync(1)
    const { isCloudSyncDone, isCloudPulled } = workspace()
    expect({ isCloudSyncDone, isCloudPulled }).toEqual({ isCloudSyncDone: isUnreachable, isCloudPulled: false })
  },
)
