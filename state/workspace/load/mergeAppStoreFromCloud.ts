import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { contentSnapshot } from '#packages/core/storage/storedForm.ts'
import { ownerOf } from '#packages/core/storage/storeKeys.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { withOwnFields } from '#state/persistence/WindowChanges.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { externalFeedRegistry } from '#state/workspace/externalFeeds.ts'
import { acceptsWrites, isExcludedFromPersistence, persistAppStoreKey } from '#state/workspace/persistAppStoreKey.ts'
import { followTimeframes } from '#state/workspace/charts/indicatorLists.ts'
import { chartCountOf } from '#state/workspace/symbols/chartSlots.ts'
import { isSymbolFromAddress } from '#state/workspace/symbols/openSymbol.ts'
import {
  APP_STORE_CLOUD_MERGE_KEYS,
  readPersistedFields,
  TIMEFRAME_WRITE_BACK_KEYS,
  type PersistedKey,
} from './persistedFields.ts'
import type { Snapshot } from './schemaSteps.ts'

/** A change this close to a pull counts as made during it. */
const LOCAL_WINDOW_MARGIN_MS = 5000

/** What the user is arranging at the moment of a pull stays as they have it, and so does what the tab shows. */
const SKIPPED_WHEN_LOCAL: readonly PersistedKey[] = [
  ...APP_STORE_CLOUD_MERGE_KEYS.filter((key) => ownerOf(key) === 'tab'),
  'watchlistGroups',
  'chanLunParams',
  'dowTheoryParams',
  'smcParams',
  'volumeProfileParams',
  'subPanelHeightRatios',
]

const PICKER_KEYS: readonly PersistedKey[] = ['stockPickerMode', 'stockPickerChartIndex']

const log = createLogger('AppStore')

/** Brings what a pull has stored into the running store, without undoing what the user did while it ran. */
export async function mergeAppStoreFromCloud(startedAt?: number, mergedAt = startedAt, isCurrent = () => true) {
  const state = useAppStore.getState()
  // Another view would pull a chart away from the drill that feeds it, or end a replay.
  const isViewFixed = state.replayMode || Object.keys(externalFeedRegistry.getState().charts).length > 0
  // What the page has opened by itself, while the service was slow, gives way.
  const isSymbolFixed = state.currentSymbolTransient === true || isSymbolFromAddress(state.currentSymbol)
  const isWithheld = (key: PersistedKey) =>
    isExcludedFromPersistence(key) ||
    (isViewFixed && ownerOf(key) === 'tab') ||
    (isSymbolFixed && key === 'currentSymbol') ||
    // The next pick would go elsewhere than the user has asked.
    (state.stockPickerOpen && PICKER_KEYS.includes(key))
  // News of what the tab shows counts as seen once it is read, so what is withheld isn't.
  const keys = APP_STORE_CLOUD_MERGE_KEYS.filter((key) => !isWithheld(key))
  const stored = await readKeys(keys)
  if (!stored || !isCurrent()) return

  const isLocal = (key: PersistedKey) => {
    if (persistenceManager.isLocallyModified(key)) return true
    const modifiedAt = persistenceManager.getLocalModifiedAt(key)
    if (startedAt === undefined || mergedAt === undefined || !modifiedAt) return false
    return modifiedAt >= startedAt - LOCAL_WINDOW_MARGIN_MS && modifiedAt <= mergedAt + LOCAL_WINDOW_MARGIN_MS
  }
  const localKeys = keys.filter((key) => SKIPPED_WHEN_LOCAL.includes(key) && isLocal(key))
  const isTaken = (key: PersistedKey) => !localKeys.includes(key)

  const count = applyStoredFields(Object.fromEntries(keys.filter(isTaken).map((key) => [key, stored[key]])))
  if (count > 0) log.info(`Cloud sync refreshed ${count} main store keys`)

  for (const key of localKeys) if (!isSameContent(stored[key], state[key])) persistAppStoreKey(key, state[key])
  if (localKeys.length > 0)
    log.info(`Cloud sync skipped ${localKeys.length} locally modified keys: ${localKeys.join(', ')}`)
}

/** Reloads keys that another tab or the sync has just stored. */
export async function reloadAppStoreKeys(keys: readonly PersistedKey[]): Promise<void> {
  const stored = await readKeys(keys)
  if (stored) applyStoredFields(stored)
}

/**
 * Leaves out a key that the user changed during the read, or that this page keeps to itself. Resolves to nothing unless the
 * store holds this user's.
 */
async function readKeys(keys: readonly PersistedKey[]): Promise<Snapshot | undefined> {
  const before = useAppStore.getState()
  const stored = await persistenceManager.loadMany(keys)
  if (!before.isStoreLoaded || !acceptsWrites()) return undefined
  const now = useAppStore.getState()
  const isTaken = (key: PersistedKey) => now[key] === before[key] && !isExcludedFromPersistence(key)
  return Object.fromEntries(keys.map((key) => [key, isTaken(key) ? stored[key] : undefined]))
}

/** A field whose content is the same keeps its object, so that no chart renders for it. Returns how many changed. */
function applyStoredFields(stored: Snapshot): number {
  const state = useAppStore.getState()
  const differing = Object.entries(stored).filter(
    ([key, value]) => !isSameStoredValue(value, state[key as PersistedKey]),
  )
  const accepted = readPersistedFields(Object.fromEntries(differing), { ...state, currentSymbol: null })
  for (const key of TIMEFRAME_WRITE_BACK_KEYS) {
    if (key in accepted && !isSameContent(accepted[key], stored[key]))
      void persistenceManager.persist(key, accepted[key])
  }

  // Whoever makes or deletes a timeframe changes and stores the indicators of their own page. This one may still show older
  // ones, or those of a chart window, so it changes them for itself alone.
  if (accepted.customTimeframes && !accepted.indicators)
    accepted.indicators = followTimeframes(state.indicators, state.customTimeframes, accepted.customTimeframes)
  if (accepted.chartSettings && isDetachedChartWindow())
    accepted.chartSettings = withOwnFields('chartSettings', accepted.chartSettings, state.chartSettings)
  if (isSameInstrument(accepted.currentSymbol, state.currentSymbol)) delete accepted.currentSymbol
  const { chartLayout, activeChartIndex } = { ...state, ...accepted }
  if (activeChartIndex >= chartCountOf(chartLayout)) accepted.activeChartIndex = 0
  const changes = Object.entries(accepted).filter(([key, value]) => !isSameContent(value, state[key as keyof AppState]))
  if (changes.length === 0) return 0
  useAppStore.setState({
    ...Object.fromEntries(changes),
    ...(accepted.currentSymbol && { currentSymbolTransient: false }),
  })
  state.reconcileChartSessions()
  return changes.length
}

function isSameContent(a: unknown, b: unknown): boolean {
  return contentSnapshot(a) === contentSnapshot(b)
}
