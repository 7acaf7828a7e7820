// One list of every script that the user can see: templates, installed scripts and their own. It is derived from the
// script store and the interface language, and follows both by itself. Its actions take catalogue ids.
import { create } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { localeStore, t } from '#app/i18n/i18n.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isSameScriptCode, newScriptId, type SavedScript } from '#scripts/library/SavedScript.ts'
import type { InstalledScriptData, ScriptWriteOptions, ScriptWriteReceipt } from '#scripts/library/store/ScriptState.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { localizedBuiltinTemplates } from '#scripts/templates/localizeScriptTemplate.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import {
  activationIdFromCatalogId,
  catalogIdFromLegacyId,
  installKeyFromCatalogId,
  makeCatalogId,
  parseCatalogId,
} from './catalogIds.ts'
import {
  buildStrategyCatalogItems,
  CATALOG_VERSION,
  matchesCatalogFilter,
  sortCatalogItems,
  type CatalogFilter,
  type CatalogSort,
  type StrategyCatalogItem,
} from './catalogItems.ts'

/**
 * Once something is stored under this key, `migrateOnce` does nothing more in that namespace.
 */
const MIGRATION_KEY = '_catalog_migrated'
const BACKUP_KEY = '_catalog_backup'
/**
 * The parts of the script store whose change rebuilds the catalogue. They are compared by
 * identity, so a value altered in place would go unnoticed. A further field that the items come to
 * depend on must be added here.
 */
const SOURCE_FIELDS = [
  'savedScripts',
  'strategyLibrary',
  'installedScriptIds',
  'activeScriptIds',
  'favoriteTemplateIds',
] as const

type ScriptPatch = Partial<
  Pick<SavedScript, 'title' | 'code' | 'description' | 'tags' | 'language' | 'kind' | 'folderId'>
>
/**
 * `callerSource` isn't part of the script: `addScript` hands it to the store separately, as the
 * write's source.
 */
type NewScript = ScriptPatch & Pick<SavedScript, 'title' | 'code' | 'kind'> & { callerSource?: string }
type PersistedScript = ScriptWriteReceipt & { id: string }

const log = createLogger('StrategyCatalog')

/**
 * `initialized` tells whether `initialize` has run, not whether there are items: those are built
 * as soon as the module loads.
 */
export const useStrategyCatalog = create(() => ({
  items: [] as StrategyCatalogItem[],
  initialized: false,
  lastRefreshAt: 0,
}))

export const StrategyCatalog = {
  initialize,
  refresh,
  install,
  uninstall,
  activate,
  deactivate: (id: string): void => scripts().deactivateScript(activationIdFromCatalogId(id)),
  toggleFavorite,
  addScript,
  addScriptAndPersist,
  updateScript,
  updateScriptAndPersist,
  keepOtherVersion,
  removeScript,
  forkBuiltin,
  getById,
  getByLegacyId: (storeId: string) => getById(catalogIdFromLegacyId(storeId)),
  query,
  // An id that the catalogue doesn't know counts as available, and so as not installed.
  isInstalled: (id: string): boolean => (getById(id)?.lifecycle ?? 'available') !== 'available',
  isActive: (id: string): boolean => getById(id)?.lifecycle === 'active',
}

/**
 * The filter makes a new array each time. `useShallow` gives back the former one while it holds
 * the same items, which spares the component a render when something else in the store changes.
 */
export function useActiveStrategyCatalogItems(): StrategyCatalogItem[] {
  return useStrategyCatalog(useShallow(({ items }) => items.filter((item) => item.lifecycle === 'active')))
}

// Builds the first list right away, since the subscriptions below report later changes only.
refresh()
useScriptStore.subscribe((state, before) => SOURCE_FIELDS.some((field) => state[field] !== before[field]) && refresh())
// Template texts are localized, so another language needs new items.
localeStore.subscribe(refresh)
// Lets `initialize` run again after a fresh start. The items are left alone, as they follow the
// script store.
onStartFresh(() => useStrategyCatalog.setState({ initialized: false }))

function scripts() {
  return useScriptStore.getState()
}

function refresh(): void {
  const items = buildStrategyCatalogItems({ ...scripts(), builtinTemplates: localizedBuiltinTemplates })
  useStrategyCatalog.setState({ items, lastRefreshAt: Date.now() })
}

/**
 * May be called repeatedly. The flag is set without waiting for the migration, so a second call
 * can't start another one, and a failed migration is logged without holding up the caller.
 */
function initialize(): void {
  if (useStrategyCatalog.getState().initialized) return
  migrateOnce(persistenceManager.captureNamespaceContext()).catch((error) => log.warn('迁移检查失败:', error))
  useStrategyCatalog.setState({ initialized: true })
  log.info(`The catalogue holds ${useStrategyCatalog.getState().items.length} scripts.`)
}

/**
 * The namespace can change during each await. The context is therefore captured before the first
 * one and checked again before each step that writes, so that one workspace's migration doesn't
 * write into the next.
 */
async function migrateOnce(context: NamespaceContext): Promise<void> {
  if (await persistenceManager.load(MIGRATION_KEY, { context })) return
  if (!persistenceManager.isCurrent(context)) return
  await backupCatalogBeforeMigration()
  if (!persistenceManager.isCurrent(context)) return
  await persistenceManager.persist(MIGRATION_KEY, { version: CATALOG_VERSION, migratedAt: Date.now() })
}

export async function backupCatalogBeforeMigration(): Promise<void> {
  const { savedScripts, strategyLibrary, installedScriptIds, activeScriptIds } = scripts()
  const backup = { savedScripts, strategyLibrary, installedScriptIds, activeScriptIds, timestamp: Date.now() }
  try {
    // `throwOnError` brings a failed write to the catch below; otherwise success would be logged
    // for it.
    await persistenceManager.persist(BACKUP_KEY, backup, { throwOnError: true })
    log.info('迁移备份已创建')
  } catch (error) {
    log.warn('创建迁移备份失败:', error)
  }
}

/**
 * Looks in the items of the latest refresh. Store subscribers run synchronously, so a change to
 * the script store is already reflected when the call that made it returns.
 */
function getById(id: string): StrategyCatalogItem | undefined {
  return useStrategyCatalog.getState().items.find((item) => item.id === id)
}

/**
 * Without `sort` the matches keep the catalogue's order. The result is a new array either way.
 */
function query(filter: CatalogFilter = {}, sort?: CatalogSort): StrategyCatalogItem[] {
  const items = useStrategyCatalog.getState().items.filter((item) => matchesCatalogFilter(item, filter))
  return sort ? sortCatalogItems(items, sort) : items
}

/**
 * A template brings its own data from the catalogue, and `scriptData` is ignored for it. Any other
 * script needs `scriptData`. When the data or the install key is missing, nothing is installed and
 * a warning is logged.
 */
function install(id: string, scriptData?: InstalledScriptData): void {
  const installKey = installKeyFromCatalogId(id)
  const isBuiltin = parseCatalogId(id).source === 'builtin'
  const data = isBuiltin ? getById(id) : scriptData
  if (installKey && data) scripts().installScript(installKey, data)
  else log.warn(isBuiltin ? '未找到内置模板:' : '安装非内置脚本需要提供 scriptData', id)
}

function uninstall(id: string): void {
  const installKey = installKeyFromCatalogId(id)
  if (installKey) scripts().uninstallScript(installKey)
}

function activate(id: string): void {
  const item = getById(id)
  if (!item) return log.warn('激活失败，未找到项:', id)
  // An available script has to be installed before it is activated. The item itself serves as the
  // data, which a script that isn't a template couldn't be installed without.
  if (item.lifecycle === 'available') install(id, item)
  scripts().activateScript(activationIdFromCatalogId(id))
}

/**
 * The mark is kept in one of three places: the list of favourite templates, the saved script's
 * `favorited`, or the library entry's `favorite`. The first is toggled by the store, the other two
 * are set to the opposite of what the catalogue shows.
 */
function toggleFavorite(id: string): void {
  const item = getById(id)
  if (!item) return
  const { key } = parseCatalogId(id)
  if (item.source === 'builtin') scripts().toggleFavoriteTemplate(key)
  else if (isSavedScript(id)) scripts().updateScript(key, { favorited: !item.favorite })
  else scripts().updateInLibrary(activationIdFromCatalogId(id), { favorite: !item.favorite })
}

function addScript({ callerSource, language = 'pine', ...input }: NewScript, write?: ScriptWriteOptions): string {
  const { title, code, kind, description, tags, folderId } = input
  const id = newScriptId()
  // Read once, so that a new script has equal creation and update times.
  const now = Date.now()
  const script = { id, title, code, kind, language, description, tags, folderId, createdAt: now, updatedAt: now }
  scripts().addScript(script, { write, source: callerSource })
  // The store knows the script by its bare id, while callers get the catalogue id made from it.
  return makeCatalogId('custom', id)
}

/** Returns the id of the entry that holds the change. For a template that is a new copy. */
function updateScript(id: string, patch: ScriptPatch, write?: ScriptWriteOptions): string {
  if (parseCatalogId(id).source === 'builtin') {
    // A template is never changed itself: it is copied first and the patch goes to the copy. The
    // copy's id is a custom one, so the call below takes the other branch and the recursion ends
    // there.
    const forkId = forkBuiltin(id)
    const { title, code, description, tags } = patch
    if (forkId) return updateScript(forkId, { title, code, description, tags }, write)
    log.warn('fork 内置模板失败:', id)
    return id
  }
  // A field that is undefined means "leave as it is". The patch { title: 'A', code: undefined }
  // becomes { title: 'A' }, so the stored code isn't overwritten. To clear a text, pass an empty
  // string.
  const defined: ScriptPatch = Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined))
  if (isSavedScript(id)) scripts().updateScript(parseCatalogId(id).key, defined, write)
  else scripts().updateInLibrary(activationIdFromCatalogId(id), defined)
  return id
}

function addScriptAndPersist(input: NewScript, context?: NamespaceContext): Promise<PersistedScript> {
  return whenPersisted((write) => addScript(input, write), context, 'scriptingMeta.script.catalog.notSaved')
}

async function updateScriptAndPersist(id: string, patch: ScriptPatch, context?: NamespaceContext) {
  // Library entries are updated without the write options, so no write would ever be reported for
  // them, and a template would be forked. Both are refused before anything changes.
  if (!isSavedScript(id)) throw new Error(t('scriptingMeta.script.catalog.originalMissing'))
  return whenPersisted(
    (write) => updateScript(id, patch, write),
    context,
    'scriptingMeta.script.catalog.writeNotStarted',
  )
}

/**
 * Keeps a script's stored text as a copy when a sync, another tab or another editor has changed it since the caller took
 * it in as `known`. Whoever replaces a script's text calls this first, so that no text is lost.
 */
function keepOtherVersion(id: string, { known, next }: { known: string | null; next: string }): void {
  // Nothing is copied when the stored text is what the caller knew or what it is about to write.
  // With known A and next C, a stored B is copied, while a stored A or C isn't. A `known` of null
  // means that there is no text to compare with, and no copy is made either.
  const stored = getById(id)
  if (!stored || known === null || [known, next].some((code) => isSameScriptCode(stored.code, code))) return
  // `addScript` picks the fields it needs from the item and gives the copy its own id and times.
  addScript({ ...stored, title: t('scriptingUi.cloud.versionCopy', { title: stored.title }) })
}

/**
 * Runs a change and waits until it is stored. `change` must have the store call `onPersist` before
 * it returns, because `written` is checked straight afterwards. If no write was started, this
 * throws the message of `notStartedKey`; if the write itself rejects, so does this.
 */
async function whenPersisted(
  change: (write: ScriptWriteOptions) => string,
  context: NamespaceContext | undefined,
  notStartedKey: string,
): Promise<PersistedScript> {
  let written: Promise<ScriptWriteReceipt> | undefined
  const id = change({ context, onPersist: (promise) => void (written = promise) })
  if (!written) throw new Error(t(notStartedKey))
  return { id, ...(await written) }
}

/**
 * Templates can't be removed, just uninstalled. The user's own scripts are deleted from the saved
 * ones, and the rest are first uninstalled and then taken out of the library.
 */
function removeScript(id: string): void {
  const { source, key } = parseCatalogId(id)
  if (source === 'builtin') return log.warn('内置模板不可删除，请使用 uninstall 卸载:', id)
  if (isSavedScript(id)) return scripts().removeScript(key)
  // Without its install key the script can be installed again.
  uninstall(id)
  scripts().removeFromLibrary(activationIdFromCatalogId(id))
}

/**
 * Returns the catalogue id of the new copy, or undefined when the id isn't that of a known
 * template. The copy gets its own array of tags, so it shares none with the template.
 */
function forkBuiltin(id: string): string | undefined {
  const template = getById(id)
  if (template?.source !== 'builtin') {
    log.warn('forkBuiltin: 仅支持内置模板:', id)
    return undefined
  }
  const { title, code, kind, tags } = template
  const description = t('scriptingUi.catalog.forkFromBuiltin', { title })
  return addScript({ title: t('scriptingUi.catalog.forkCopy', { title }), code, kind, description, tags: [...tags] })
}

/**
 * Asks the script store instead of reading the id's form: an id that looks custom but has no saved
 * script behind it gives false, and callers then treat it as a library entry.
 */
function isSavedScript(id: string): boolean {
  return scripts().savedScripts.some((script) => makeCatalogId('custom', script.id) === id)
}
