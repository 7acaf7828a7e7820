// The agent renames, deletes and restores the user's scripts.
import { createJournaledActionKit, type KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import {
  findSavedScript,
  hasUnsavedText,
  persisted,
  savedScriptById,
  storeAsVersion,
  writeScriptText,
} from '#agent/actions/scripts/savedScripts.ts'
import { t } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { ScriptManage, ScriptManageItem } from '#packages/core/agent/actions/scriptActions.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { ScriptVersion } from '#packages/core/wire/scriptSync.ts'
import { MAX_SCRIPT_NAME_LENGTH } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { apiRequest } from '#services/http/apiRequest.ts'

/** A new title, with the one before. */
interface Renamed {
  /**
   * The id in the local store, as opposed to the cloud's scriptId in the payload.
   */
  localId: string
  from: string
  to: string
}

interface ManageIntent {
  /** Which of the items were there. */
  present: boolean[]
  /** Of the text that was to be written. */
  sourceSha256?: string
}

/**
 * The argument of the kit's run, taken from createJournaledActionKit itself so that the operations
 * below stay in step with it.
 */
type Run = Parameters<Parameters<typeof createJournaledActionKit<ScriptManage, Renamed, ManageIntent>>[0]['run']>[0]
type Outcome = Promise<KitOutcome<Renamed>>

const store = useScriptStore.getState

export const scriptManageKit = createJournaledActionKit<ScriptManage, Renamed, ManageIntent>({
  prefix: 'script-manage',
  type: 'script_manage',
  payload: ({ scriptManage }) => scriptManage,
  // An empty list is incomplete, and so is a rename without a new title; a rename reads the first
  // item alone.
  complete: ({ op, items }) => items.length > 0 && (op !== 'rename' || items[0]!.newTitle !== undefined),
  // A rename can be undone and so runs without asking; deleting and restoring ask first and have
  // no undo here.
  confirms: ({ op }) => op !== 'rename',
  undoable: ({ op }) => op === 'rename',
  // OPERATIONS is declared further down, which works because it is read only when an action runs.
  run: (run) => OPERATIONS[run.payload.op](run),

  async undo({ local: { localId, from, to }, assertIdentity }) {
    const script = savedScriptById(localId)
    if (!script) throw new Error(t('chartAgent.memberActions.script.undoMissing'))
    // The name that the user has given it since stays.
    if (script.title !== to) throw new Error(t('chartAgent.memberActions.script.undoRenamed'))
    // If A became Trend and another script is now called A, the old name stays with that one.
    if (isTaken(from)) throw new Error(t('chartAgent.memberActions.script.undoNameTaken'))
    assertIdentity()
    await persisted((write) => store().updateScript(localId, { title: from }, write))
    return { objectIds: [localId] }
  },

  // Tells from the library how far an interrupted run got. A rename is done if the script bears
  // the recorded title, a restore if the hash of the saved text is the one that begin noted.
  async judge({ payload: { op, items }, intent, before }) {
    const [first] = items
    const script = findSavedScript(first!.scriptId)
    const isDone =
      op === 'rename'
        ? before !== undefined && script?.title === before.to
        : script !== undefined && sha256Hex(script.code) === intent?.sourceSha256
    if (op !== 'delete') return isDone ? applied(script!.id, before) : { errorCode: 'run_interrupted' }
    const results = items.map(({ scriptId }, index): ActionItemResult => {
      // With present [true, false] and both scripts gone, the first counts as deleted by this run
      // and the second as failed, because it was already refused before the run began.
      const isGone = intent?.present[index] === true && !findSavedScript(scriptId)
      return isGone ? { index, status: 'applied' } : { index, status: 'failed', errorCode: 'run_interrupted' }
    })
    return { results }
  },
})

const OPERATIONS: Record<ScriptManage['op'], (run: Run) => Outcome> = {
  async rename({ payload: { items }, begin }) {
    const [{ scriptId, newTitle = '' }] = items as [ScriptManageItem]
    const script = findSavedScript(scriptId)
    if (!script) return failed('script_not_on_device')
    const title = newTitle.trim()
    // Counted in code points, so an emoji of two UTF-16 units counts as one character.
    if (!title || Array.from(title).length > MAX_SCRIPT_NAME_LENGTH) return failed('script_name_invalid')
    // The script's own title counts as taken too, so renaming A to A is refused as a duplicate.
    if (isTaken(title)) return failed('script_name_duplicate')
    const local = { localId: script.id, from: script.title, to: title }
    await begin({ present: [true] }, local)
    await persisted((write) => store().updateScript(script.id, { title }, write))
    return applied(script.id, local)
  },

  async delete({ payload: { items }, begin, assertIdentity }) {
    // The refusals are worked out before begin to note which items can be deleted, and once more
    // for each item right before its removal, since the awaits in between leave time for a change.
    const present = items.map((item) => refuseDeletion(item) === undefined)
    // If every item is refused, nothing is begun.
    if (present.includes(true)) await begin({ present })
    const results: ActionItemResult[] = []
    const objectIds: string[] = []
    for (const [index, item] of items.entries()) {
      const errorCode = refuseDeletion(item)
      if (errorCode === undefined) {
        const { id } = findSavedScript(item.scriptId)!
        await persisted((write) => store().removeScript(id, write))
        assertIdentity()
        objectIds.push(id)
      }
      results.push(errorCode ? { index, status: 'failed', errorCode } : { index, status: 'applied' })
    }
    return { results, objectIds }
  },

  async restore_version({ payload: { items }, begin, signal }) {
    const item = items[0]!
    const script = findSavedScript(item.scriptId)
    if (!script) return failed('script_not_on_device')
    if (hasUnsavedText(script)) return failed('script_changed')
    const restored = await restoreScriptVersion(item, signal)
    if ('error' in restored) return failed(restored.error)
    // The text that is about to be replaced is kept as a version first; if that fails, the saved
    // script stays as it is.
    if (!(await storeAsVersion(script.id))) return failed('sync_failed')
    await begin({ present: [true], sourceSha256: sha256Hex(restored.code) })
    // Read anew, since script still holds the state from before the requests.
    const current = savedScriptById(script.id)
    // The user may have gone on typing while the service was asked.
    if (current?.code !== script.code || hasUnsavedText(current)) return failed('script_changed')
    await writeScriptText(script.id, restored.code)
    return applied(script.id)
  },
}

export async function restoreScriptVersion(
  { scriptId, versionId = '' }: Pick<ScriptManageItem, 'scriptId' | 'versionId'>,
  signal?: AbortSignal,
): Promise<{ code: string } | { error: string }> {
  const path = [OPERATIONS_ROUTES.scripts, encodeURIComponent(scriptId), 'versions'].join('/')
  try {
    const versions = await apiRequest<ScriptVersion[]>(path, { signal })
    // A version that the service does not list is refused without sending the restore.
    if (!versions.some(({ id }) => id === versionId)) return { error: 'version_missing' }
    const restore = `${path}/${encodeURIComponent(versionId)}/restore`
    const { code } = await apiRequest<{ code: string }>(restore, { method: 'POST', signal })
    return { code }
  } catch (failure) {
    // Aborts are thrown on; a 404 of either request means version_missing, anything else
    // sync_failed.
    if (isAbortError(failure)) throw failure
    const isMissing = failure instanceof HttpError && failure.status === 404
    return { error: isMissing ? 'version_missing' : 'sync_failed' }
  }
}

function isTaken(title: string): boolean {
  return store().savedScripts.some((script) => script.title === title)
}

/**
 * For the operations with a single item, hence index 0.
 */
function applied(id: string, local?: Renamed): KitOutcome<Renamed> {
  return { results: [{ index: 0, status: 'applied' }], objectIds: [id], ...(local && { local }) }
}

function failed(errorCode: string): KitOutcome<Renamed> {
  return { results: [{ index: 0, status: 'failed', errorCode }] }
}

/** What the user has confirmed is the deletion of the script that the card names, with the text that it had then. */
function refuseDeletion({ scriptId, title, sourceSha256 }: ScriptManageItem): string | undefined {
  const script = findSavedScript(scriptId)
  if (!script) return 'script_not_on_device'
  // Answers of earlier versions have no hash.
  const isAsSeen = script.title === title && (!sourceSha256 || sha256Hex(script.code) === sourceSha256)
  // Without a hash the title alone decides whether the script is as seen; unsaved text in the
  // editor leads to a refusal in either case.
  return isAsSeen && !hasUnsavedText(script) ? undefined : 'script_changed'
}
