import { useCallback, useEffect, useState, type RefObject } from 'react'
import { useStore } from 'zustand'
import { notify } from '#app/kit/toast/notify.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import type { MountedEditor } from '#scripts/editor/useScriptCodeEditor.ts'
import { exportScript, formatScript, pickScriptFile, startNewScript } from './scriptFiles.ts'
import { ScriptSaver, type SaveOptions, type ScriptSaveResult } from './ScriptSaver.ts'
import { startAutoSave } from './startAutoSave.ts'

interface FileOpsOptions {
  editorRef: RefObject<MountedEditor | null>
  /** The one of the first render is kept. */
  onAfterSaveAs?: () => void
}

export type ScriptFileOps = ReturnType<typeof useScriptFileOps>

/** The studio's file commands. While it is mounted, edits of a saved script are written. */
export function useScriptFileOps({ editorRef, onAfterSaveAs }: FileOpsOptions) {
  const [saver] = useState(() => new ScriptSaver(onAfterSaveAs))
  const { isOpen, name } = useStore(saver.saveAs)
  useEffect(() => releaseAll(startAutoSave(), () => saver.abandon()), [saver])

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
