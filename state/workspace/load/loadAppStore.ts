import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { StorageFullError } from '#state/persistence/adapters/WebStorage.ts'
import { describeNamespace, NamespaceChangedError, type NamespaceContext } from '#state/persistence/namespaces.ts'
import { warnUser } from '#state/persistence/persistenceEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { reloadUserStores } from '#state/persistence/userStores.ts'
import { readWatchlistActiveGroup } from '#state/watchlist/watchlistSlice.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { acceptsWrites, acceptWritesIn, persistAppStoreKey } from '#state/workspace/persistAppStoreKey.ts'
import { isSymbolFromAddress } from '#state/workspace/symbols/openSymbol.ts'
import { APP_STORE_PERSISTED_KEYS, readPersistedFields, TIMEFRAME_WRITE_BACK_KEYS } from './persistedFields.ts'
import type { Snapshot } from './schemaSteps.ts'
import { commitSchemaUpgrade, CURRENT_SCHEMA_VERSION, readSchemaVersion, SCHEMA_VERSION_KEY } from './schemaUpgrade.ts'

const RETIRED_SECRET_KEYS = ['llmApiKey', 'llmBaseUrl', 'llmModel', 'tushareToken']

/** These have no successor. "cloud_api_token" must never join them: deleting it signs a desktop user out. */
const RETIRED_KEYS = [
  ...RETIRED_SECRET_KEYS,
  'stockList',
  'stockListUpdatedAt',
  'dataSource',
  'layouts',
  'template-storage',
  'analysisPanelVisible',
  'workspacePanelAnalysisWidth',
  'workspacePanelAiWidth',
  'strategy-assistant-storage',
  'aiAnalysisCalibration',
  'zoomPercent',
]

/** The desktop host does not know this retired key and would refuse to delete it, so it is read first. */
const COMPARE_SYMBOLS_KEY = 'compareSymbols'

const LOADED_KEYS = [...APP_STORE_PERSISTED_KEYS, SCHEMA_VERSION_KEY, COMPARE_SYMBOLS_KEY]
/** Only the schema upgrade needs these, and they can be large. */
const SCRIPT_KEYS = ['scripts', 'strategyLibrary', 'currentLanguage']

const log = createLogger('AppStore')

let running: { context: NamespaceContext; done: Promise<void> } | undefined

/**
 * Fills the store, and the stores of `userStores.ts`, with the current user's workspace. Calls share one load for each
 * user; only after a failure does a call load again. It rejects with `NamespaceChangedError` when the user changed
 * meanwhile, which is no failure: the next user's load has begun by then. Any other failure has been shown as a toast.
 */
export function loadAppStoreFromPersistence(): Promise<void> {
  const context = persistenceManager.captureNamespaceContext()
  if (running?.context === context) return running.done
  if (acceptsWrites()) return Promise.resolve()
  const done = load(context)
    .catch((error) => {
      if (persistenceManager.isCurrent(context)) useAppStore.setState({ hasStoreLoadFailed: true })
      throw error
    })
    .finally(() => {
      if (running?.done === done) running = undefined
    })
  running = { context, done }
  useAppStore.setState({ isStoreLoaded: false, hasStoreLoadFailed: false, isWatchlistLoaded: false })
  return done
}

async function load(context: NamespaceContext): Promise<void> {
  await persistenceManager.waitForNamespaceMigration(context)
  const [snapshot] = await Promise.all([readCurrentSnapshot(context), reloadUserStores()])
  persistenceManager.assertNamespaceContext(context)

  const patch = readPersistedFields(snapshot, useAppStore.getState())
  acceptWritesIn(context)
  if (readSchemaVersion(snapshot) <= CURRENT_SCHEMA_VERSION) writeBack(snapshot, patch)
  useAppStore.setState({ ...patch, watchlistActiveGroup: readWatchlistActiveGroup(), isStoreLoaded: true })
  useAppStore.getState().reconcileChartSessions()
}

/** A detached chart window takes the values as they are, since the main window owns the storage. */
async function readCurrentSnapshot(context: NamespaceContext): Promise<Snapshot> {
  const options = { context, throwOnError: true }
  const isReadOnly = isDetachedChartWindow()
  if (!isReadOnly) await removeRetiredKeys(context)
  try {
    const { [COMPARE_SYMBOLS_KEY]: compareSymbols, ...stored } = await persistenceManager.loadMany(LOADED_KEYS, options)
    if (isReadOnly) return stored
    if (compareSymbols !== undefined) await persistenceManager.remove(COMPARE_SYMBOLS_KEY, options)
    const isOld = readSchemaVersion(stored) < CURRENT_SCHEMA_VERSION
    return await upgrade(
      isOld ? { ...stored, ...(await persistenceManager.loadMany(SCRIPT_KEYS, options)) } : stored,
      context,
    )
  } catch (error) {
    if (!persistenceManager.isCurrent(context))
      throw new NamespaceChangedError(context, persistenceManager.getNamespace())
    log.error('持久化 schema 迁移未提交，将在下次启动重试', error)
    warnOfFailure('stateUi.persistence.schemaUpgradeFailed', SCHEMA_VERSION_KEY, context)
    throw error
  }
}

async function upgrade(stored: Snapshot, context: NamespaceContext): Promise<Snapshot> {
  const options = { context, throwOnError: true }
  try {
    return await commitSchemaUpgrade(stored, {
      write: (key, value) => persistenceManager.persist(key, value, options),
      remove: (key) => persistenceManager.remove(key, options),
    })
  } catch (error) {
    // A new workspace has nothing to upgrade, so it opens even when there is no room for its version.
    if (error instanceof StorageFullError && Object.keys(stored).length === 0) return stored
    throw error
  }
}

async function removeRetiredKeys(context: NamespaceContext): Promise<void> {
  let failedKey: string | undefined
  const remove = (key: string) =>
    persistenceManager.remove(key, { context, throwOnError: true }).catch((error) => {
      failedKey ??= key
      throw error
    })
  try {
    await Promise.all(RETIRED_KEYS.map(remove))
  } catch (error) {
    persistenceManager.assertNamespaceContext(context)
    log.error(`清理遗留存储键失败，已暂停加载: ${failedKey}`, error)
    warnOfFailure('stateUi.persistence.legacyCleanupFailed', failedKey!, context)
    throw error
  }
  // Early browser versions kept these through the bridge substitute, outside any namespace.
  for (const key of RETIRED_SECRET_KEYS) persistenceManager.storage.entries.remove(`sp:${key}`)
}

/** The load does not wait for these writes. If one fails, the next start accepts the stored value just as this one did. */
function writeBack(snapshot: Snapshot, patch: Partial<AppState>): void {
  for (const key of TIMEFRAME_WRITE_BACK_KEYS) {
    if (key in patch && !isSameStoredValue(snapshot[key], patch[key])) void persistenceManager.persist(key, patch[key])
  }
  const opened = useAppStore.getState().currentSymbol
  const symbol = patch.currentSymbol ?? opened
  if (isSymbolFromAddress(opened) && !isSameStoredValue(symbol, snapshot['currentSymbol']))
    persistAppStoreKey('currentSymbol', symbol)
}

function warnOfFailure(messageKey: string, key: string, { namespace }: NamespaceContext): void {
  warnUser(messageKey, { key, reason: 'failed', details: { namespace: describeNamespace(namespace), stage: 'schema' } })
}
