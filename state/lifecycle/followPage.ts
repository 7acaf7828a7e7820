// What the workspace does when its page is hidden or shown, the service returns, or another tab or device changes
// something.
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { fromStoredForm, updateTimeOf } from '#packages/core/storage/storedForm.ts'
import { L2_USER_TOOLS, ownerOf, VIEW_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { WORKSPACE_CHANGED_EVENT } from '#packages/core/wire/storeSync.ts'
import { WATCHLIST_CHANGED_EVENT } from '#packages/core/wire/watchlist.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { KEY_PREFIX } from '#state/persistence/adapters/PageEntries.ts'
import { changedEntryOf } from '#state/persistence/adapters/WebStorage.ts'
import { joinStoredValues, MADE_LIST_KEYS } from '#packages/core/storage/madeLists.ts'
import { NamespaceChangedError } from '#state/persistence/namespaces.ts'
import { announceCloudWrite } from '#state/persistence/persistenceEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { refreshUserStores } from '#state/persistence/userStores.ts'
import { KEYS_OF_CHART_WINDOW } from '#state/persistence/WindowChanges.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { REVIEW_STORAGE_KEY } from '#state/review/storage/reviewKeys.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { reloadAppStoreKeys } from '#state/workspace/load/mergeAppStoreFromCloud.ts'
import { APP_STORE_PERSISTED_KEYS } from '#state/workspace/load/persistedFields.ts'
import { syncOnVisibility } from './userStoreLifecycle.ts'

/**
 * A tab writes these lists whole. If it did not follow every change made elsewhere at once, its next edit would delete
 * the entries that it has not seen.
 */
const FOLLOWED_KEYS: ReadonlySet<string> = new Set([
  ...MADE_LIST_KEYS,
  ...L2_USER_TOOLS,
  'watchlist',
  'watchlistGroupAssign',
  'watchlistAddedAt',
  'watchlistPinnedSymbols',
  'watchlistMarketSectionOrder',
  'drawing-storage',
  'onboarding-storage',
  'alert-storage',
  'chart-agent-notes',
  'agent-action-journal',
  'agent-settled-actions',
  REVIEW_STORAGE_KEY,
])

/**
 * Settings are written whole too, and a change of them shows on the charts. So that none jumps under the user's eyes, a
 * tab takes them in when the user comes back to it. How another tab is arranged waits for the next pull.
 */
const SETTINGS_KEYS = APP_STORE_PERSISTED_KEYS.filter(
  (key) => key === 'uiZoom' || (ownerOf(key) === 'account' && !FOLLOWED_KEYS.has(key) && !VIEW_STORE_KEYS.has(key)),
)

/**
 * An instrument may come with a group that the other device has just made. It sends the group's name two seconds later.
 * One load also serves all changes of that time.
 */
const OTHER_DEVICE_DELAY_MS = 3000

const log = createLogger('Workspace')

const watchlistTimer = new Timer()
const workspaceTimer = new Timer()

/** What other devices have changed and this page has not read yet: synced keys, and the keys of drawing documents. */
const changedElsewhere = { stores: new Set<string>(), drawings: new Set<string>() }

/** The other keys that other tabs have stored since the user last came to this one. */
const missedKeys = new Set<string>()

export function followPage(): Release {
  cloudSync.registerOnVisibleSync(syncOnVisibility)
  const releases = [
    eventBus.on('persistence:cloud-written', ({ key }) => reloadKey(key)),
    eventBus.on('operations:connected', followService),
  ]
  if (typeof document === 'undefined') return releaseAll(...releases)
  return releaseAll(
    ...releases,
    // A phone may end a hidden page without any further event, so hiding counts as leaving.
    listen(document, 'visibilitychange', () => (document.hidden ? flush() : catchUp())),
    // Of two windows side by side, both are visible all the time.
    listen(window, 'focus', takeInMissedKeys),
    listen(window, 'pagehide', () => flush({ isLeaving: true })),
    listen(window, 'online', () => void cloudSync.resume()),
    listen(window, 'storage', followOtherTab),
    isDetachedChartWindow() ? () => {} : persistenceManager.receiveWindowChanges(followChartWindow),
    listen(window, 'ws:app-message', followOtherDevice),
    () => watchlistTimer.clear(),
    () => workspaceTimer.clear(),
  )
}

/** Of what happened between the page's first load, or the end of the last stream, and this moment, no event will tell. */
function followService({ isFirst }: { isFirst: boolean }): void {
  void cloudSync.resume()
  if (isFirst) syncWatchlistSoon()
}

function flush(options?: { isLeaving: boolean }): void {
  flushPendingNoteEdits()
  persistenceManager.flushPendingWritesSync()
  cloudSync.flushSync(options)
}

function catchUp(): void {
  takeInMissedKeys()
  void cloudSync.pullIfStale()
}

function takeInMissedKeys(): void {
  takeIn([...missedKeys])
  missedKeys.clear()
}

function takeIn(keys: readonly string[]): void {
  const isOwn = (key: string) => KEYS_OF_CHART_WINDOW.has(key) && isDetachedChartWindow()
  const fields = SETTINGS_KEYS.filter((key) => keys.includes(key) && !isOwn(key))
  if (fields.length > 0) reload(fields.join(), reloadAppStoreKeys(fields))
  if (keys.length > fields.length) reload(keys.join(), refreshUserStores(keys))
}

function followOtherTab(event: StorageEvent): void {
  const prefix = KEY_PREFIX + persistenceManager.getNamespacedKey('')
  const entryName = changedEntryOf(event)
  if (typeof entryName !== 'string' || !entryName.startsWith(prefix)) return
  const key = entryName.slice(prefix.length)
  if (MADE_LIST_KEYS.has(key)) joinCrossedWrite(key, parseJson(event.newValue ?? ''))
  followKey(key)
}

function followKey(key: string): void {
  if (isFollowed(key)) return announceCloudWrite(key)
  const isNew = !missedKeys.has(key)
  missedKeys.add(key)
  // While a change of this chart window is on its way, others may be made in the main one.
  if (isNew && isDetachedChartWindow() && persistenceManager.hasUnstoredChange(key)) {
    const followAgain = () => missedKeys.delete(key) && followKey(key)
    void persistenceManager.flushPendingWrites().then(followAgain)
  }
}

/** The user has made the change beside this window, and may close the chart window without ever coming back to this one. */
function followChartWindow(key: string): void {
  if (isFollowed(key)) announceCloudWrite(key)
  else takeIn([key])
}

/**
 * A chart window lies beside the main one, whose settings it shows at once. What is its own stays, and so does what its
 * user has chosen since. The main window alone has the switch that links the charts of all windows.
 */
function isFollowed(key: string): boolean {
  if (FOLLOWED_KEYS.has(key)) return true
  if (!isDetachedChartWindow() || persistenceManager.hasUnstoredChange(key)) return false
  return key === 'chartSyncEnabled' || !KEYS_OF_CHART_WINDOW.has(key)
}

/**
 * Tabs learn of each other's writes a moment late. When this tab's own list is the stored one as it hears of another's,
 * it has written over that one unseen, and takes in the entries that it lacks.
 */
function joinCrossedWrite(key: string, theirs: unknown): void {
  const stored = persistenceManager.loadShadow(key)
  if (updateTimeOf(stored) !== persistenceManager.getLocalModifiedAt(key)) return
  const joined = joinStoredValues(key, stored, theirs)
  if (joined !== stored) void persistenceManager.persist(key, fromStoredForm(joined), { intent: 'user' })
}

/** The two devices may lie side by side, so the page doesn't wait until its user comes back to it. */
function followOtherDevice({ detail }: CustomEvent<unknown>): void {
  const { type, payload } = fieldsOf(detail)
  const own = cloudSync.captureIdentityContext()
  const { sessionIdentity, stores, drawings } = fieldsOf(payload)
  // Before the first pull there is no identity, and that pull brings everything anyway.
  if (!own || sessionIdentity === own.sessionIdentity) return
  if (type === WATCHLIST_CHANGED_EVENT) syncWatchlistSoon()
  if (type !== WORKSPACE_CHANGED_EVENT) return
  for (const key of asStringList(stores)) changedElsewhere.stores.add(key)
  if (typeof drawings === 'string') changedElsewhere.drawings.add(drawings)
  if (!workspaceTimer.isPending) workspaceTimer.start(OTHER_DEVICE_DELAY_MS, takeInOtherDevices)
}

function takeInOtherDevices(): void {
  const [stores, drawings] = [[...changedElsewhere.stores], [...changedElsewhere.drawings]]
  changedElsewhere.stores.clear()
  changedElsewhere.drawings.clear()
  if (stores.length > 0) reload(stores.join(), pullStores(stores))
  if (drawings.length > 0) reload(drawings.join(), pullDrawings(drawings))
}

/** The pull announces each key that it stores, and `reloadKey` brings in the followed ones. */
async function pullStores(keys: readonly string[]): Promise<void> {
  if (!(await cloudSync.pullKeys(keys))) return
  takeIn(keys.filter((key) => !FOLLOWED_KEYS.has(key)))
}

/** The drawings' code is no part of the page's first script. */
async function pullDrawings(keys: readonly string[]): Promise<void> {
  const { fetchChangedDrawings } = await import('#state/drawings/accountSteps.ts')
  await fetchChangedDrawings(keys)
}

function syncWatchlistSoon(): void {
  if (!watchlistTimer.isPending) watchlistTimer.start(OTHER_DEVICE_DELAY_MS, () => reload('watchlist', syncWatchlist()))
}

/** Nobody has asked for it, so an outage stays unmentioned. The list is read again when the service returns. */
async function syncWatchlist(): Promise<void> {
  if (!(await cloudSync.pullKeys(['watchlistGroups']))) return
  await reloadAppStoreKeys(['watchlistGroups'])
  await useAppStore.getState().loadWatchlistFromCloud()
}

function reloadKey(key: string): void {
  if (!isFollowed(key)) return
  const field = APP_STORE_PERSISTED_KEYS.find((candidate) => candidate === key)
  reload(key, field ? reloadAppStoreKeys([field]) : refreshUserStores([key]))
}

function reload(name: string, reloaded: Promise<void>): void {
  reloaded.catch((error) => {
    if (!(error instanceof NamespaceChangedError)) log.warn(`"${name}" could not be read again.`, error)
  })
}
