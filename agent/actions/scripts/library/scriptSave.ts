// The agent saves a script that it has written to the user's scripts.
import { createJournaledActionKit, type KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import { loadDraft } from '#agent/actions/scripts/drafts/loadDraft.ts'
import {
  findSavedScript,
  hasUnsavedText,
  persisted,
  savedScriptById,
  storeAsVersion,
  writeScriptText,
} from '#agent/actions/scripts/savedScripts.ts'
import { t } from '#app/i18n/i18n.ts'
import type { ScriptSave } from '#packages/core/agent/actions/scriptActions.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'

/** By this device's id. */
interface Saved {
  scriptId: string
}

/**
 * Derived from the kit's own signature, so the functions in SAVES receive exactly what the kit
 * hands to run.
 */
type Run = Parameters<Parameters<typeof createJournaledActionKit<ScriptSave, Saved, Saved>>[0]['run']>[0]
type Save = (run: Run, code: string) => Promise<KitOutcome<Saved>>

const store = useScriptStore.getState

export const scriptSaveKit = createJournaledActionKit<ScriptSave, Saved, Saved>({
  prefix: 'script-save',
  type: 'script_save',
  payload: ({ scriptSave }) => scriptSave,
  // A create has no target. Another mode must name both the script and the hash of its text, since
  // overwrite compares the two before it writes.
  complete: ({ mode, targetScriptId, targetSourceSha256 }) =>
    mode === 'create' || (targetScriptId !== undefined && targetSourceSha256 !== undefined),
  confirms: ({ mode }) => mode !== 'create',
  // What a text has replaced can be brought back as a version.
  undoable: ({ mode }) => mode === 'create',

  async run(run) {
    const { payload, loadedTurn, signal, assertIdentity } = run
    const draft = await loadDraft(payload, { loadedTurn, ...(signal && { signal }) })
    // Loading the draft takes time, so the identity is asserted once more before a save starts.
    assertIdentity()
    return 'errorCode' in draft ? draft : SAVES[payload.mode](run, draft.source)
  },

  async undo({ local: { scriptId }, payload: { sourceSha256 }, assertIdentity }) {
    const script = savedScriptById(scriptId)
    if (!script) throw new Error(t('chartAgent.memberActions.script.undoMissing'))
    // Undo removes the whole script, so it refuses once the script is published, its code no
    // longer hashes to the text that was saved, or the editor holds unsaved text for it.
    if (script.publishedId || sha256Hex(script.code) !== sourceSha256 || hasUnsavedText(script)) {
      throw new Error(t('chartAgent.memberActions.script.undoChanged'))
    }
    assertIdentity()
    await persisted((write) => store().removeScript(scriptId, write))
    return { objectIds: [scriptId] }
  },

  async judge({ payload: { mode, sourceSha256 }, intent }) {
    // The intent is what begin was given before the write. If that script now has the hash of the
    // payload, the write had gone through and the action counts as saved; otherwise it was
    // interrupted.
    const script = intent && savedScriptById(intent.scriptId)
    if (!script || sha256Hex(script.code) !== sourceSha256) return { errorCode: 'run_interrupted' }
    return saved(script.id, mode)
  },
})

const SAVES: Record<ScriptSave['mode'], Save> = {
  async create({ payload: { title, kind }, begin }, code) {
    const id = `agent-${crypto.randomUUID()}`
    // The id is made and passed to begin before the store is touched, so judge can find the script
    // by it after an interruption.
    await begin({ scriptId: id }, { scriptId: id })
    const now = Date.now()
    const script = { id, title, kind, language: 'pine' as const, code, createdAt: now, updatedAt: now }
    await persisted((write) => store().addScript(script, { write, source: 'agent' }))
    return saved(id, 'create')
  },

  async overwrite({ payload: { targetScriptId, targetSourceSha256 }, assertIdentity, begin }, code) {
    const script = findSavedScript(targetScriptId)
    if (!script) return { errorCode: 'script_not_on_device' }
    // Looks the script up anew on each call, because its code can change during the waits between
    // the two checks.
    const isAsSeen = () => {
      const current = savedScriptById(script.id)
      return current !== undefined && sha256Hex(current.code) === targetSourceSha256 && !hasUnsavedText(current)
    }
    if (!isAsSeen()) return { errorCode: 'script_changed' }
    // The old text has to be kept as a version before it is replaced. If that fails, the save ends
    // with the script's text untouched.
    if (!(await storeAsVersion(script.id))) return { errorCode: 'sync_failed' }
    assertIdentity()
    await begin({ scriptId: script.id })
    // The user may have gone on typing meanwhile.
    if (!isAsSeen()) return { errorCode: 'script_changed' }
    await writeScriptText(script.id, code)
    return saved(script.id, 'overwrite')
  },
}

function saved(scriptId: string, mode: ScriptSave['mode']): KitOutcome<Saved> {
  // Undo reads scriptId from local, which is why a create carries it and an overwrite, which can't
  // be undone here, does not.
  return { objectIds: [scriptId], ...(mode === 'create' && { local: { scriptId } }) }
}
