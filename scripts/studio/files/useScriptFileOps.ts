import { useCallback, useEffect, useState, type RefObject } from 'react'
import { useStore } from 'zustand'
import { notify } from '#app/kit/toast/notify.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import {
  getDraftBaseline,
  isCurrentScriptDirty,
  setDraftBaseline,
  setScriptUnsavedGuard,
} from '#scripts/editor/unsavedScriptGuard.ts'
import type { MountedEditor } from '#scripts/editor/useScriptCodeEditor.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { editorScriptTitle, exportScript, formatScript, pickScriptFile, startNewScript } from './scriptFiles.ts'
import { ScriptSaver, type SaveOptions, type ScriptSaveResult } from './ScriptSaver.ts'
import { startAutoSave } from './startAutoSave.ts'

interface FileOpsOptions {
  editorRef: RefObject<MountedEditor | null>
  /** The one of the first render is kept. */
  onAfterSaveAs?: () => void
}

export type ScriptFileOps = ReturnType<typeof useScriptFileOps>

/** The studio's file commands. While it is mounted, edits of a saved script are written and unsaved text is guarded. */
export function useScriptFileOps({ editorRef, onAfterSaveAs }: FileOpsOptions) {
  const [saver] = useState(() => new ScriptSaver(onAfterSaveAs))
  const { isOpen, name } = useStore(saver.saveAs)
  useEffect(() => releaseAll(startAutoSave(), guardUnsavedText(), () => saver.abandon()), [saver])

  const requestSave = useCallback((options?: SaveOptions) => saver.requestSave(options), [saver])

  /** As an edit, so that it can be undone. */
  function handleFormat(): void {
    const editor = editorRef.current
    const model = editor?.getModel()
    if (!editor || !model) return
    editor.pushUndoStop()
    editor.executeEdits('format', [{ range: model.getFullModelRange(), text: formatScript(model.getValue()) }])
    editor.pushUndoStop()
  }

  return {
    requestSave,
    handleSave: () => void saver.requestSave().then(warnOfMissingStorage),
    showSaveAs: isOpen,
    saveAsName: name,
    setSaveAsName: (typed: string) => saver.saveAs.setState({ name: typed }),
    handleSaveAsConfirm: () => saver.confirmSaveAs(),
    handleCancelSaveAs: () => saver.cancel(),
    handleNew: () => void startNewScript(),
    handleFormat,
    handleExportScript: exportScript,
    handleImportScript: pickScriptFile,
  }
}

/** The saver tells of a write that fails. Without this, a save that cannot even begin would pass for done. */
function warnOfMissingStorage({ errorCode, message }: ScriptSaveResult): void {
  if (errorCode === 'local_save_unavailable' && message) notify.error(message)
}

function guardUnsavedText(): Release {
  StrategyCatalog.initialize()
  // A draft that came back after a reload stays unsaved text, unless it is a script of the catalogue word for word.
  const { currentCode } = useScriptStore.getState()
  if (getDraftBaseline() === null && StrategyCatalog.query().some(({ code }) => code === currentCode))
    setDraftBaseline(currentCode)

  const follow = () => setScriptUnsavedGuard(isCurrentScriptDirty(), editorScriptTitle(useScriptStore.getState()))
  follow()
  return releaseAll(useScriptStore.subscribe(follow), () => setScriptUnsavedGuard(false))
}
