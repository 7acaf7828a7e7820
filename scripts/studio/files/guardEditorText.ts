import type { Release } from '#packages/core/lifetime/Owner.ts'
import { getSavedScriptCode, isCurrentScriptDirty, setScriptUnsavedGuard } from '#scripts/editor/unsavedScriptGuard.ts'
import { isSameScriptCode } from '#scripts/library/SavedScript.ts'
import { draftOf, DRAFT_KEY, getDefaultScriptCode } from '#scripts/library/store/editorSlice.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { editorScriptTitle } from './scriptFiles.ts'
import { savedScriptOf, ScriptSaver } from './ScriptSaver.ts'

const steps = { save: saveEditorText, discard: discardEditorText, outlastsPage: true }

/**
 * Keeps watch over the studio's text for as long as the page lives, since the text outlives the studio's panel. Unsaved
 * text is asked about before it could be lost, and an editor without edits takes in what is stored elsewhere.
 */
export function guardEditorText(): Release {
  const follow = () => {
    takeInStoredText()
    const state = useScriptStore.getState()
    setScriptUnsavedGuard(isCurrentScriptDirty(), { title: editorScriptTitle(state), steps })
  }
  follow()
  return useScriptStore.subscribe(follow)
}

function takeInStoredText(): void {
  const store = useScriptStore.getState()
  const { currentScriptId, currentCode, draftBaseline } = store
  const code = savedScriptOf(currentScriptId)?.code
  if (code === undefined || code === draftBaseline) return
  if (isSameScriptCode(code, currentCode)) store.setDraftBaseline(code)
  else if (draftBaseline !== null && isSameScriptCode(currentCode, draftBaseline))
    store.openInEditor({ code, scriptId: currentScriptId })
}

/** Rejects when the text could not be saved. A new script gets the name that "Save as" proposes. */
async function saveEditorText(): Promise<void> {
  const saver = new ScriptSaver()
  const saving = saver.requestSave()
  saver.confirmSaveAs()
  const { state, message } = await saving
  if (state !== 'saved') throw new Error(message)
}

/** Also on disk, or the text would be back with the next page. */
async function discardEditorText(): Promise<void> {
  const store = useScriptStore.getState()
  const { currentScriptId: scriptId, draftBaseline } = store
  store.openInEditor({ code: getSavedScriptCode(scriptId) ?? draftBaseline ?? getDefaultScriptCode(), scriptId })
  await persistenceManager.persist(DRAFT_KEY, draftOf(useScriptStore.getState()))
}
