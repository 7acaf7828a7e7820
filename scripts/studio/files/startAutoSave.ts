import { t } from '#app/i18n/i18n.ts'
import { useConfirmStore } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { useExitGuardStore } from '#features/account/exit/exitGuard.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isSameScriptCode } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { captureEditor, isStillInEditor, type EditorSnapshot } from '#scripts/studio/EditorSnapshot.ts'
import { savedScriptOf, writeOpenScript } from './ScriptSaver.ts'

const AUTO_SAVE_DELAY_MS = 5000

/** Writes the edits of a saved script once the typing has paused. The release writes what is still waiting. */
export function startAutoSave(): Release {
  const timer = new Timer()
  let pending: EditorSnapshot | undefined

  function flush(): void {
    timer.clear()
    if (pending) void write(pending)
    pending = undefined
  }

  function flushOnceAnswered(): void {
    if (isQuestionOpen()) timer.start(AUTO_SAVE_DELAY_MS, flushOnceAnswered)
    else flush()
  }

  const unsubscribe = useScriptStore.subscribe(({ currentCode, currentScriptId }, before) => {
    if (!currentScriptId || currentCode === before.currentCode) return
    pending = captureEditor()
    timer.start(AUTO_SAVE_DELAY_MS, flushOnceAnswered)
  })
  return () => {
    unsubscribe()
    flush()
  }
}

/** It may ask whether these very edits shall be given up. */
function isQuestionOpen(): boolean {
  return useConfirmStore.getState().questions.length > 0 || useExitGuardStore.getState().isOpen
}

async function write(edit: EditorSnapshot): Promise<void> {
  const { code } = edit
  const saved = savedScriptOf(edit.scriptId)
  // The code is the same after a save by hand, and after a sync has brought it.
  if (!saved || isSameScriptCode(saved.code, code) || !isStillInEditor(edit)) return
  try {
    await writeOpenScript(edit)
  } catch (error) {
    const message = (error instanceof Error && error.message) || t('scriptingMeta.script.save.autoFailed')
    if (isStillInEditor(edit))
      useScriptStore.getState().addOutputLog({ level: 'error', message, category: 'lifecycle' })
  }
}
