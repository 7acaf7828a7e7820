// The user's scripts and all that is remembered about them. The store belongs to one user at a time: when the user
// changes it is emptied at once, editor included, and `startScriptLibrary` reads the next one's.
import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { asStringList, isOneOf } from '#packages/core/records/readFields.ts'
import { ScriptCloudSync } from '#scripts/library/sync/ScriptCloudSync.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { changesBetween } from '#state/persistence/recordChanges.ts'
import { SharedList } from '#state/persistence/SharedList.ts'
import { activeScriptsSlice } from './activeScriptsSlice.ts'
import { editorSlice, getDefaultScriptCode } from './editorSlice.ts'
import { librarySlice } from './librarySlice.ts'
import { runSlice } from './runSlice.ts'
import { savedScriptsSlice } from './savedScriptsSlice.ts'
import { ScriptListWriter } from './ScriptListWriter.ts'
import type { ScriptFields, ScriptSlice } from './ScriptState.ts'

const INITIAL_FIELDS: ScriptFields = {
  isLoaded: false,
  savedScripts: [],
  localScriptWriteBaselines: {},
  deletedCloudScriptIds: [],
  cloudSyncStatus: 'idle',
  lastSyncAt: null,
  editorVisible: false,
  scriptSidebarVisible: false,
  currentLanguage: 'pine',
  currentCode: getDefaultScriptCode(),
  currentScriptId: null,
  draftBaseline: null,
  selectedTemplateId: null,
  loadedTemplateName: null,
  parseErrors: [],
  isRunning: false,
  outputLogs: [],
  activeScriptIds: [],
  scriptVisibilityById: {},
  scriptInputOverridesById: {},
  strategyLibrary: [],
  installedScriptIds: [],
  scriptFolders: [],
  favoriteTemplateIds: [],
  backtestConfig: {},
  explicitBacktestConfigFields: [],
  backtestComputeRange: 'all',
  backtestComputeStartDate: '',
  backtestComputeEndDate: '',
  backtestViewRange: 'all',
  backtestViewStartDate: '',
  backtestViewEndDate: '',
  backtestRange: 'all',
  backtestStartDate: '',
  backtestEndDate: '',
  tradeDirection: 'both',
  showScriptSignalShapes: true,
}

/** What this tab shows stays as it is when another one changes these, so it stores only the entries that it changes. */
const STORED_BY_ENTRY = ['scriptVisibilityById', 'scriptInputOverridesById', 'backtestConfig'] as const

const explicitFields = new SharedList('explicitBacktestConfigFields', asStringList)

const log = createLogger('ScriptStore')

const slice: ScriptSlice = {
  get: (): ScriptFields => useScriptStore.getState(),
  set: (patch): void => useScriptStore.setState(patch),
  save(patch): void {
    const state = slice.get()
    const changed = Object.entries(patch).filter(([name, value]) => value !== state[name as keyof ScriptFields])
    if (changed.length === 0) return
    slice.set(patch)
    // Until the user's own values have been read, this would replace them with the defaults and one change.
    if (!state.isLoaded) return
    for (const [name, value] of changed) {
      if (isOneOf(name, STORED_BY_ENTRY))
        void persistenceManager.persistEntries(name, changesBetween(state[name], patch[name]!), { intent: 'user' })
      else if (name === 'explicitBacktestConfigFields') storeExplicitFields(state[name], patch[name]!)
      else void persistenceManager.persist(name, value, { intent: 'user' })
    }
  },
}

/** Another tab may have set other fields of the backtest's settings, and those stay explicit. */
function storeExplicitFields(before: readonly string[], after: readonly string[]): void {
  explicitFields
    .change((stored) => [...new Set([...after, ...stored.filter((name) => !before.includes(name))])])
    .catch((error) => log.warn('The names of the backtest settings could not be stored.', error))
}

export const scriptListWriter = new ScriptListWriter(slice)
export const scriptCloudSync = new ScriptCloudSync(slice, scriptListWriter)

const ACTIONS = {
  ...savedScriptsSlice(slice, scriptListWriter),
  ...editorSlice(slice),
  ...runSlice(slice),
  ...activeScriptsSlice(slice),
  ...librarySlice(slice),
  syncToCloud: (): Promise<void> => scriptCloudSync.syncToCloud(),
}

type ScriptState = ScriptFields & typeof ACTIONS

export const useScriptStore = create<ScriptState>(() => ({ ...INITIAL_FIELDS, ...ACTIONS }))

function reset(): void {
  scriptCloudSync.cancel()
  slice.set(INITIAL_FIELDS)
}

onUserNamespaceChange(reset)
onStartFresh(reset)
