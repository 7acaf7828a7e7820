/*
 * Brings the current user's stored scripts, settings and editor draft into the store. A load reads
 * everything under one namespace context, checks each value's shape, and sets only the fields for
 * which storage has something newer than the store. Then it stores a library that became shorter
 * through cleaning, and starts a cloud sync. Loads run one after the other, and a failed one is
 * repeated after a delay. Single library lists can also be read again by themselves.
 */
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { fieldsOf, isJsonObject, listOf, type Fields } from '#packages/core/records/readFields.ts'
import { readBacktestRange } from '#pine/backtest/BacktestConfig.ts'
import { BACKTEST_SETTING_KEYS, readBacktestSettings } from '#pine/backtest/storedBacktestSettings.ts'
import { CHART_CONTENT_KEYS } from '#packages/core/storage/storeKeys.ts'
import { isNewer, isSameScriptCode, keepOneOfEach } from '#scripts/library/SavedScript.ts'
import type { SCRIPT_LIBRARY_KEYS } from '#packages/core/storage/madeLists.ts'
import { NamespaceChangedError, type NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { DRAFT_KEY, getDefaultScriptCode } from './editorSlice.ts'
import { libraryIdentityOf } from './librarySlice.ts'
import type { InputOverrideValue, ScriptFields, ScriptFolder, StrategyLibraryEntry } from './ScriptState.ts'
import { scriptCloudSync, scriptListWriter, useScriptStore } from './ScriptStore.ts'

const MAX_DRAFT_AGE_MINUTES = 1440
const LOAD_RETRY_MS = 5000

type LibraryList = (typeof SCRIPT_LIBRARY_KEYS)[number]
type FieldReaders = { [Name in keyof ScriptFields]?: (stored: unknown) => ScriptFields[Name] | undefined }

/** The fields that are stored under their own names. A reader returns undefined for a value of the wrong shape. */
const READERS: FieldReaders = {
  strategyLibrary: readLibrary,
  installedScriptIds: readTexts,
  favoriteTemplateIds: readTexts,
  activeScriptIds: readTexts,
  scriptFolders: (stored) => (Array.isArray(stored) ? stored.filter(isFolder) : undefined),
  // One bad value costs only its own entry, not the whole record.
  scriptVisibilityById: (stored) => pickValues(stored, (value) => typeof value === 'boolean'),
  scriptInputOverridesById: readOverrides,
  showScriptSignalShapes: (stored) => (typeof stored === 'boolean' ? stored : undefined),
}

/**
 * The three view names are added because `readBacktestFields` looks them up itself.
 */
const BACKTEST_KEYS = [...BACKTEST_SETTING_KEYS, 'backtestViewRange', 'backtestViewStartDate', 'backtestViewEndDate']

const log = createLogger('ScriptStore')

/** A load tells the user's changes from what an earlier load has read, so that one must have ended. */
const loads = new SerialQueue()
const loadRetry = new Timer()

/**
 * Reads the current user's scripts, and again whenever the cloud may have changed them. It never rejects: after a failure
 * it tries again by itself.
 */
export function loadPersistedScripts(): Promise<void> {
  return loads.run(load)
}

async function load(): Promise<void> {
  // This load takes the place of a retry that is still waiting.
  loadRetry.clear()
  const context = persistenceManager.captureNamespaceContext()
  // Compared with the state after the reads, this shows which fields changed in the meantime.
  const before = useScriptStore.getState()
  try {
    const keys = [...Object.keys(READERS), ...BACKTEST_KEYS, DRAFT_KEY]
    const [stored] = await Promise.all([
      persistenceManager.loadMany(keys, { context, throwOnError: true }),
      scriptListWriter.read(context),
    ])
    // If the user has changed during the reads, this throws before the fields are set below, so
    // that one user's values do not end up in another's store.
    persistenceManager.assertNamespaceContext(context)
    scriptCloudSync.removeDuplicates('on load', context)

    // Taken only now, so that it holds the saved scripts just read, among which `readDraft` looks
    // for the draft's script.
    const state = useScriptStore.getState()
    const isOutdated = ([name, value]: [string, unknown]) => {
      const held = state[name as keyof ScriptFields]
      // A field that changed while storage was read is newer than what was read. Before the first load no change has been
      // stored, and there the next one would replace all that was read.
      const isStoredChange = before.isLoaded && held !== before[name as keyof ScriptFields]
      if (value === undefined || isStoredChange || isSameJson(held, value)) return false
      // A chart content field with local modifications keeps the value that the store holds.
      return !(CHART_CONTENT_KEYS.has(name) && persistenceManager.isLocallyModified(name))
    }
    const read = Object.entries(READERS).map(([name, reader]): [string, unknown] => [name, reader(stored[name])])
    const fields = Object.fromEntries([...read, ...Object.entries(readBacktestFields(stored))].filter(isOutdated))
    // Only a first load may bring the draft back, and only while the editor still shows the
    // default text. Anything typed before that stays.
    const isEditorUntouched = !state.isLoaded && state.currentCode === getDefaultScriptCode()
    // `isLoaded` is set together with the values, because from then on `save` writes changes to
    // storage.
    useScriptStore.setState({
      ...fields,
      ...(isEditorUntouched && readDraft(stored[DRAFT_KEY], state)),
      isLoaded: true,
    })
    storePrunedLibrary(listOf(stored['strategyLibrary']).length, fields, context)
    // Not awaited, so a slow sync does not hold up the next load in the queue.
    void scriptCloudSync.syncToCloud()
  } catch (error) {
    // The user whose scripts these were is no longer current, so a retry would be of no use.
    if (error instanceof NamespaceChangedError) return
    log.warn('Failed to load persisted data:', error)
    // The retry goes through the queue again, so it cannot overlap with another load.
    loadRetry.start(LOAD_RETRY_MS, () => void loadPersistedScripts())
  }
}

/** Takes in one list of the library that another tab has stored, or a conflict has joined. */
export async function reloadLibraryList(name: LibraryList): Promise<void> {
  const before = useScriptStore.getState()
  const value = READERS[name]!(await persistenceManager.load(name))
  const state = useScriptStore.getState()
  // A list that changed while storage was read is newer than what was read.
  if (!state.isLoaded || !value || state[name] !== before[name] || isSameJson(state[name], value)) return
  // Set directly and not through `save`, which would write back what has just been read. An empty
  // list is taken in too, since only undefined counts as unreadable.
  useScriptStore.setState({ [name]: value })
}

export function isInputOverrideValue(value: unknown): value is InputOverrideValue {
  return typeof value === 'string' || typeof value === 'boolean' || isFiniteNumber(value)
}

/**
 * The draft of a script that has been removed since comes back as unsaved text of no script. After a day the editor opens
 * empty, unless the draft holds text that is stored nowhere else.
 */
function readDraft(stored: unknown, { savedScripts }: ScriptFields): Partial<ScriptFields> | undefined {
  const { code, scriptId, baseline, timestamp } = fieldsOf(stored)
  // An empty text or a missing time makes the draft void, and the editor stays as it is.
  if (typeof code !== 'string' || !code || !isFiniteNumber(timestamp)) return undefined
  const ageMinutes = Math.floor((Date.now() - timestamp) / 60_000)
  const script = savedScripts.find(({ id }) => id === scriptId)
  // Unchanged means the same as the baseline or as the script's stored code. A draft of 1500
  // minutes that equals either is dropped, and one that differs from both comes back.
  const isUnchanged = [baseline, script?.code].some((text) => typeof text === 'string' && isSameScriptCode(text, code))
  if (ageMinutes >= MAX_DRAFT_AGE_MINUTES && isUnchanged) return undefined
  log.info('已恢复编辑器草稿', { ageMinutes })
  const currentScriptId = script?.id ?? null
  const isOfRemovedScript = typeof scriptId === 'string' && currentScriptId === null
  // Without a baseline, the text is not taken for an unedited copy of a script that is gone.
  const draftBaseline = typeof baseline === 'string' && !isOfRemovedScript ? baseline : null
  return { currentCode: code, currentScriptId, draftBaseline }
}

function readLibrary(stored: unknown): StrategyLibraryEntry[] | undefined {
  if (!Array.isArray(stored)) return undefined
  const defaults = { title: '', description: '', code: '', kind: 'strategy', language: 'pine', tags: [] }
  const entries = stored
    .filter((entry) => typeof fieldsOf(entry)['id'] === 'string')
    .map((entry): StrategyLibraryEntry => ({ ...defaults, ...entry }))
  // Entries are first made distinct by id and then by identity, so two ids with the same title,
  // language, kind and code also become one. `isNewer` is what decides between them.
  const distinct = keepOneOfEach(entries, ({ id }) => id, isNewer)
  return keepOneOfEach(distinct, libraryIdentityOf, isNewer)
}

function storePrunedLibrary(
  storedCount: number,
  { strategyLibrary }: Partial<ScriptFields>,
  context: NamespaceContext,
) {
  // The count is of the raw stored list, entries without an id included. With 12 stored and 10
  // left, the 10 are written back. If the load did not take the list over, nothing is written.
  if (!strategyLibrary || strategyLibrary.length >= storedCount) return
  log.warn(`Pruned strategyLibrary on load: ${storedCount} → ${strategyLibrary.length}`)
  void persistenceManager.persist('strategyLibrary', strategyLibrary, { context })
}

/**
 * The compute range is the source for the older names: `backtestRange` and its dates copy it,
 * while the view fields keep their own stored values and fall back to it when they have none.
 */
function readBacktestFields(stored: Fields): Partial<ScriptFields> {
  const { backtestConfig, explicitFields, tradeDirection, range, startDate, endDate } = readBacktestSettings(stored)
  const text = (key: string) => (typeof stored[key] === 'string' ? stored[key] : undefined)
  return {
    backtestConfig,
    explicitBacktestConfigFields: explicitFields,
    tradeDirection,
    backtestComputeRange: range,
    backtestComputeStartDate: startDate,
    backtestComputeEndDate: endDate,
    backtestViewRange: readBacktestRange(text('backtestViewRange')) ?? range,
    backtestViewStartDate: text('backtestViewStartDate') ?? startDate,
    backtestViewEndDate: text('backtestViewEndDate') ?? endDate,
    backtestRange: range,
    backtestStartDate: startDate,
    backtestEndDate: endDate,
  }
}

function readOverrides(stored: unknown): ScriptFields['scriptInputOverridesById'] | undefined {
  if (!isJsonObject(stored)) return undefined
  const scripts = Object.entries(stored).map(
    ([id, values]) => [id, pickValues(values, isInputOverrideValue) ?? {}] as const,
  )
  // A script without a valid override gets no entry: `{ a: { Length: 20, Source: null }, b: {} }`
  // becomes `{ a: { Length: 20 } }`.
  return Object.fromEntries(scripts.filter(([, values]) => Object.keys(values).length > 0))
}

function pickValues<Value>(stored: unknown, isValid: (value: unknown) => value is Value) {
  if (!isJsonObject(stored)) return undefined
  return Object.fromEntries(Object.entries(stored).filter(([, value]) => isValid(value))) as Record<string, Value>
}

function readTexts(stored: unknown): string[] | undefined {
  return Array.isArray(stored) ? stored.filter((value) => typeof value === 'string') : undefined
}

function isFolder(value: unknown): value is ScriptFolder {
  const { id, name } = fieldsOf(value)
  return typeof id === 'string' && typeof name === 'string'
}
