// The service's three answers come from blobs, so both sides pay for a real fetch, but not for the service.
import { SYNCABLE_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { sessionWorkspace } from '#state/lifecycle/sessionWorkspace.ts'
import { startWorkspace } from '#state/lifecycle/startWorkspace.ts'
import { syncOnVisibility } from '#state/lifecycle/userStoreLifecycle.ts'
import { PersistenceManager, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { loadAppStoreFromPersistence } from '#state/workspace/load/loadAppStore.ts'
import { compareSpeed, reportFigure } from '#tools/testing/compareSpeed.ts'

const listOf = <Item,>(length: number, make: (index: number) => Item) =>
  Array.from({ length }, (_, index) => make(index))
/**
 * As JSON each note takes about 100 bytes, 80 of them text, so the hundred make up the 10 kB of
 * the second comparison.
 */
const notes = listOf(100, (id) => ({ id, text: 'n'.repeat(80) }))
/**
 * Both sides of that comparison draw from this one counter, so no two saves carry an equal value.
 */
let revision = 0
const saveNotes = () => persistenceManager.persist('chart-notes', { notes, revision: revision++ })

startWorkspace()
await sessionWorkspace.enterUserNamespace('ada')
await loadAppStoreFromPersistence()

/**
 * Read after the load, so that the answers for these keys start from what the store then holds.
 */
const defaults: Record<string, unknown> = {
  ...useAppStore.getState(),
  currentSymbol: useAppStore.getState().watchlist[0],
}
/**
 * A syncable key without a value in the store still needs an answer, and gets ten of the notes in
 * a wrapper.
 */
const valueOf = (key: string) => defaults[key] ?? { state: { notes: notes.slice(0, 10) }, version: 0 }
const symbols = listOf(500, (index) => `${600_000 + index}.SH`)
const line = (id: number) => ({ id: `d${id}`, type: 'trendLine', points: listOf(2, (time) => ({ time, price: 10.5 })) })
/**
 * Keyed by route path. There are 500 watchlist entries, and five lines for each of the first 200
 * symbols, which makes 1,000 drawings.
 */
const answers = {
  [OPERATIONS_ROUTES.sync]: {
    stores: Object.fromEntries(SYNCABLE_STORE_KEYS.map((key) => [key, { data: valueOf(key), updatedAt: 1 }])),
  },
  [OPERATIONS_ROUTES.watchlist]: symbols.map((symbol, order) => ({
    symbol,
    order,
    stockName: `股票${order}`,
    stockMarket: 'SH',
    stockType: 'stock',
    instrumentId: `cn.stock.sse.${symbol.slice(0, 6)}`,
    groupIds: [],
    createdAt: '2026-01-05T01:30:00.000Z',
  })),
  [OPERATIONS_ROUTES.drawings]: {
    drawingsMap: Object.fromEntries(symbols.slice(0, 200).map((symbol) => [symbol, listOf(5, line)])),
    updatedAtMap: Object.fromEntries(symbols.slice(0, 200).map((symbol) => [symbol, 1])),
  },
}
const addresses = new Map(
  Object.entries(answers).map(([path, data]) => [
    path,
    URL.createObjectURL(new Blob([JSON.stringify({ success: true, data })])),
  ]),
)
/**
 * Kept before the global is replaced, because the replacement calls it and the baseline uses it
 * directly.
 */
const realFetch = fetch
globalThis.fetch = (url) => realFetch(addresses.get(new URL(url as string, location.href).pathname)!)

adoptCredentials('ada', 'token')
sessionWorkspace.bindCloudSync('ada', { userId: 'ada', sessionIdentity: 'session' })
await syncOnVisibility()
await syncOnVisibility()
// Without the 500 entries in the store, the returns measured below would not be returns with
// nothing changed.
if (useAppStore.getState().watchlist.length !== symbols.length) throw new Error('The first sync has failed.')

/**
 * Counting starts only here, since the syncs above may write what they bring.
 */
let writes = 0
const release = persistenceManager.onKeyDirty(() => writes++)
await compareSpeed({
  name: 'a return to the tab with nothing changed, against fetching and parsing its three answers',
  goal: 3,
  subject: syncOnVisibility,
  async baseline() {
    const read = async (path: string) => (await realFetch(addresses.get(path)!)).json()
    await read(OPERATIONS_ROUTES.sync)
    await Promise.all([read(OPERATIONS_ROUTES.watchlist), read(OPERATIONS_ROUTES.drawings)])
  },
})
release()
reportFigure({ name: 'keys written by those returns', value: writes, goal: 0, unit: '' })

/**
 * A second manager on the same storage, so the two sides differ in the manager and what listens to
 * it, not in where they write.
 */
const withoutSync = new PersistenceManager(persistenceManager.storage)
await compareSpeed({
  name: 'saving a 10 kB key with the sync running, against the same without it',
  goal: 2,
  subject: saveNotes,
  baseline: () => withoutSync.persist('chart-notes', { notes, revision: revision++ }),
})
// The sync has to run until here, because the second comparison measures saves beside it.
sessionWorkspace.stopCloudSync()
