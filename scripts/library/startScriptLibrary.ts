/*
 * Starts the script library for the page and wires it to what can change it from outside: a change
 * of user, cloud pulls and writes, a returning network and other tabs. Incoming news leads to a
 * read into the store, and local changes to the saved scripts lead to a delayed cloud sync. The
 * listeners are gathered into one release, which also cancels a pending sync. A separate promise
 * tells when scripts are first put to use.
 */
import { provideTemplateSources } from '#features/indicators/templates/templateSources.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { allowScriptShareLanding } from '#scripts/gallery/scriptShareLanding.ts'
import { guardEditorText } from '#scripts/studio/files/guardEditorText.ts'
import { showStudioDock } from '#scripts/studio/studioDock.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onNetworkBack } from '#services/live/pageSignals.ts'
import { KEY_PREFIX } from '#state/persistence/adapters/PageEntries.ts'
import { changedEntryOf } from '#state/persistence/adapters/WebStorage.ts'
import { SCRIPT_LIBRARY_KEYS } from '#packages/core/storage/madeLists.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { StrategyCatalog, useStrategyCatalog } from './catalog/StrategyCatalog.ts'
import { loadPersistedScripts, reloadLibraryList } from './store/loadPersistedScripts.ts'
import { SCRIPTS_KEY } from './store/ScriptListWriter.ts'
import { scriptCloudSync, scriptListWriter, useScriptStore } from './store/ScriptStore.ts'

const SYNC_AFTER_CHANGE_MS = 2000

const log = createLogger('ScriptLibrary')

/** Reads the current user's scripts, and from then on follows the user, the cloud and the other tabs. */
export function startScriptLibrary(): Release {
  const load = () => void loadPersistedScripts()
  const followEditor = () => showStudioDock(useScriptStore.getState().editorVisible)
  // Called once by hand, as the subscription below reports only later changes.
  followEditor()
  const releases = [
    useScriptStore.subscribe(followEditor),
    guardEditorText(),
    onUserNamespaceChange(load),
    eventBus.on('workspace:cloud-pulled', load),
    eventBus.on('persistence:cloud-written', ({ key }) => {
      // Writes of other entries are announced on the same event; a key outside the library's lists
      // is ignored.
      const list = SCRIPT_LIBRARY_KEYS.find((name) => name === key)
      if (list) void reloadLibraryList(list)
    }),
    // The session may be confirmed only after the first load, and the pull that follows it may fail.
    eventBus.on('auth:user-stores-ready', () => void scriptCloudSync.syncToCloud()),
    scriptListWriter.changed.add(() => scriptCloudSync.syncAfter(SYNC_AFTER_CHANGE_MS)),
    useStrategyCatalog.subscribe(joinIndicatorTemplates),
    () => scriptCloudSync.cancel(),
  ]
  // The network and storage signals need a window, so elsewhere only the listeners above are set
  // up.
  if (typeof window !== 'undefined') {
    releases.push(
      onNetworkBack(() => void scriptCloudSync.syncToCloud()),
      listen(window, 'storage', followOtherTab),
    )
  }
  // The catalogue is initialized after the first load, so that it starts from the stored lists and
  // not from an empty store.
  void loadPersistedScripts().then(StrategyCatalog.initialize)
  allowScriptShareLanding()
  return releaseAll(...releases)
}

/** Resolves once a script is switched on, or the studio has been opened. */
export function whenScriptsAreUsed(): Promise<void> {
  return new Promise((resolve) => {
    // As a subscriber it is handed the new state; called without an argument it reads the current
    // one.
    const check = ({ activeScriptIds, editorVisible } = useScriptStore.getState()) => {
      if (activeScriptIds.length === 0 && !editorVisible) return
      release()
      resolve()
    }
    // Must stand before the call below: if the condition already holds, `check` uses `release` at
    // once, and a `const` cannot be read before its declaration has run.
    const release = useScriptStore.subscribe(check)
    check()
  })
}

/** An indicator template also holds the scripts that are on the chart. */
function joinIndicatorTemplates(): void {
  const { activate, deactivate, refresh, getById, query } = StrategyCatalog
  const activeIds = () => query({ lifecycle: 'active' }).map(({ id }) => id)
  // The ids are handed over as a function, so a template asks for the active scripts at the moment
  // it needs them.
  provideTemplateSources({ scripts: { activeIds, has: (id) => !!getById(id), activate, deactivate, refresh } })
}

/**
 * The browser sends a storage event only to the other tabs, so this tab's own writes do not come
 * back here. The key includes the user's namespace, so a change to another user's scripts is
 * passed over. A failed read is logged and leaves the store as it was.
 */
function followOtherTab(event: StorageEvent): void {
  if (changedEntryOf(event) !== KEY_PREFIX + persistenceManager.getNamespacedKey(SCRIPTS_KEY)) return
  scriptListWriter
    .read(persistenceManager.captureNamespaceContext())
    .catch((error) => log.warn("Another tab's scripts could not be read.", error))
}
