import { t } from '#app/i18n/i18n.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { hashScriptText } from '#scripts/library/hashScriptText.ts'
import {
  contentOf,
  isSameScriptCode,
  makeUniqueScriptTitle,
  readSavedScripts,
  type SavedScript,
} from '#scripts/library/SavedScript.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import type { ScriptSlice, ScriptWriteBaseline, ScriptWriteReceipt } from './ScriptState.ts'

export const SCRIPTS_KEY = 'scripts'
const DELETED_IDS_KEY = 'deletedScriptCloudIds'
const LOCK_NAME = 'saved-scripts'

/** What one action did to the list. */
interface Change {
  revision: number
  context: NamespaceContext
  before: readonly SavedScript[]
  after: readonly SavedScript[]
}

const log = createLogger('ScriptStore')

/**
 * The only writer of the saved scripts. A change shows in the store at once. On disk it is applied to the list that is
 * stored at that moment, so it erases nothing that another tab has saved. Writes run one after the other, each for the
 * user who began it, and a change whose write failed is carried by the next one.
 */
export class ScriptListWriter {
  readonly changed = new Listeners<[]>('script change', log)
  private readonly queue = new SerialQueue()
  private unwritten: Change[] = []
  private revision = 0

  constructor(private readonly store: ScriptSlice) {}

  /** `scriptId` names the script whose baseline is kept until the write has landed. */
  write(after: SavedScript[], context: NamespaceContext, scriptId?: string): Promise<ScriptWriteReceipt> {
    const { savedScripts: before, localScriptWriteBaselines } = this.store.get()
    const receipt = { namespace: context.namespace, namespaceGeneration: context.generation }
    const revision = ++this.revision
    this.unwritten.push({ revision, context, before, after })

    const baselines = { ...localScriptWriteBaselines }
    if (scriptId !== undefined) {
      const code = baselines[scriptId] ? baselines[scriptId].code : codeIn(before, scriptId)
      baselines[scriptId] = { code, revision, ...receipt }
    }
    this.store.set({ savedScripts: after, localScriptWriteBaselines: baselines })

    const written = this.inTurn(() => this.writeUpTo(revision, context)).then(() => receipt)
    written.catch((error) => log.warn('Local script save failed:', error))
    return written
  }

  /** Takes in what other tabs have stored. This tab's unwritten changes stay on top. */
  read(context: NamespaceContext): Promise<void> {
    return this.inTurn(async () => {
      const [scripts, deletedIds] = await Promise.all([readList(context), readDeletedIds(context)])
      persistenceManager.assertNamespaceContext(context)
      const deletedCloudScriptIds = [...new Set([...deletedIds, ...this.store.get().deletedCloudScriptIds])]
      this.store.set({ savedScripts: this.withChanges(scripts, context), deletedCloudScriptIds })
    })
  }

  /** Changes the cloud ids that wait for their deletion, on disk again by way of what is stored there. */
  changeDeletedIds(added: readonly string[], done: readonly string[], context: NamespaceContext): Promise<void> {
    const change = (ids: string[]) => [...new Set([...ids.filter((id) => !done.includes(id)), ...added])]
    this.store.set({ deletedCloudScriptIds: change(this.store.get().deletedCloudScriptIds) })
    const written = this.inTurn(async () => {
      const ids = change(await readDeletedIds(context))
      await persistenceManager.persist(DELETED_IDS_KEY, ids, { context, throwOnError: true })
    })
    written.catch((error) => log.warn('Local script deletion marker failed:', error))
    return written
  }

  private async writeUpTo(revision: number, context: NamespaceContext): Promise<void> {
    const scripts = this.withChanges(await readList(context), context, revision)
    await persistenceManager.persist(SCRIPTS_KEY, scripts, { context, throwOnError: true })
    persistenceManager.assertNamespaceContext(context)
    this.unwritten = this.unwritten.filter((change) => change.revision > revision)

    const baselines: Record<string, ScriptWriteBaseline> = {}
    for (const [id, baseline] of Object.entries(this.store.get().localScriptWriteBaselines)) {
      if (baseline.revision > revision) baselines[id] = { ...baseline, code: codeIn(scripts, id) }
    }
    this.store.set({ savedScripts: this.withChanges(scripts, context), localScriptWriteBaselines: baselines })
  }

  private withChanges(stored: SavedScript[], context: NamespaceContext, upToRevision = Infinity): SavedScript[] {
    return this.unwritten
      .filter((change) => change.context === context && change.revision <= upToRevision)
      .reduce(applyChange, stored)
  }

  /** The lock keeps another tab from writing between this one's read and write. */
  private inTurn(work: () => Promise<void>): Promise<void> {
    const locks = typeof document === 'undefined' ? undefined : navigator.locks
    return this.queue.run(() => (locks ? locks.request(LOCK_NAME, work) : work()))
  }
}

function applyChange(stored: SavedScript[], { before, after }: Change): SavedScript[] {
  const earlier = new Map(before.map((script) => [script.id, script]))
  const scripts = new Map(stored.map((script) => [script.id, script]))
  for (const script of after) {
    const old = earlier.get(script.id)
    earlier.delete(script.id)
    if (script === old) continue
    const other = scripts.get(script.id)
    const isNewText = script.code !== old?.code
    if (other && isNewText && ![old?.code, script.code].some((code) => isSameText(code, other.code))) {
      const copy = copyOf(other, [...scripts.values()])
      scripts.set(copy.id, copy)
    }
    if (old && other) scripts.set(script.id, { ...other, ...changedFields(old, script) })
    // A script that another tab has removed comes back only for the sake of new text.
    else if (isNewText) scripts.set(script.id, script)
  }
  for (const removedId of earlier.keys()) scripts.delete(removedId)
  return [...scripts.values()]
}

function isSameText(code: string | undefined, stored: string): boolean {
  return code !== undefined && isSameScriptCode(code, stored)
}

/**
 * Another tab has stored this text, and its news has not arrived here before this tab's own text replaced it. A change is
 * applied again at each read until it is written, so its copy always has the same id.
 */
function copyOf(script: SavedScript, scripts: readonly SavedScript[]): SavedScript {
  const id = `${script.id}_${hashScriptText(script.code)}`
  const others = scripts.filter((other) => other.id !== id)
  const title = makeUniqueScriptTitle(t('scriptingUi.cloud.versionCopy', { title: script.title }), others)
  const { folderId, updatedAt } = script
  return { ...contentOf(script), id, title, folderId, createdAt: updatedAt, updatedAt }
}

function changedFields(old: SavedScript, script: SavedScript): Partial<SavedScript> {
  const names = Object.keys({ ...old, ...script }) as (keyof SavedScript)[]
  return Object.fromEntries(names.filter((name) => old[name] !== script[name]).map((name) => [name, script[name]]))
}

async function readList(context: NamespaceContext): Promise<SavedScript[]> {
  return readSavedScripts(await persistenceManager.load(SCRIPTS_KEY, { context, throwOnError: true }))
}

async function readDeletedIds(context: NamespaceContext): Promise<string[]> {
  const stored = await persistenceManager.load(DELETED_IDS_KEY, { context, throwOnError: true })
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
}

function codeIn(scripts: readonly SavedScript[], id: string): string | null {
  return scripts.find((script) => script.id === id)?.code ?? null
}
