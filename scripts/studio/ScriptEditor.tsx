/*
 * Lays out the studio panel and joins its parts: the editor's checks, the run, the file operations
 * and the dialogs. Errors and warnings from the checks flow into the code editor, and the
 * compatibility report goes to the banner under the script. The code editor, the run and the file
 * operations are set up here rather than in the modal, so they last while the modal is closed.
 * Saving and running are reachable in two more ways, through refs that the editor calls and
 * through a controller registered for code outside the component.
 */
import { useCallback, useEffect, useRef, useState, type CSSProperties } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { useScriptCodeEditor } from '#scripts/editor/useScriptCodeEditor.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { addEditorScriptToChart } from './bar/addToChart.ts'
import { StudioActionBar } from './bar/StudioActionBar.tsx'
import { Divider } from './Divider.tsx'
import { getScriptRunLabel, useEditorScriptKind } from './editorScript.ts'
import { SaveAsDialog } from './files/SaveAsDialog.tsx'
import { useScriptFileOps } from './files/useScriptFileOps.ts'
import { runEditorScript, stopRun } from './run/studioRun.ts'
import { useScriptExecution } from './run/useScriptExecution.ts'
import { CompatibilityBanner, ScriptStatusBar } from './ScriptFooter.tsx'
import { ScriptPanelBody } from './ScriptPanelBody.tsx'
import { registerScriptEditorController } from './scriptEditorController.ts'
import { RunConfigDialog } from './settings/RunConfigDialog.tsx'
import { setStudioHeight, STUDIO_HEIGHT_LIMITS, useStudioHeight } from './studioHeight.ts'
import { useEditorChecks } from './useEditorChecks.ts'
// The layer that draws a run on the chart. Loaded with the studio, it is there before somebody can start one.
import '#scripts/chart/ChartScripts.tsx'
import './ScriptEditor.css'

/** The studio's share of the height that it has together with the charts. */
const HEIGHT = { initial: 0.5, initialOnPhone: 0.65, ...STUDIO_HEIGHT_LIMITS }
/**
 * Matches at the start of any line, after optional blanks. `  import a/b/1` matches, while `//
 * import a` and `important = 1` do not. Without a `g` flag `test` keeps no position between calls,
 * so the shared expression gives the same answer for the same text.
 */
const IMPORT_LINE = /^[ \t]*import\s/m

/**
 * The modal's code is fetched when it is first rendered, which the `LateBoundary` below covers
 * with a placeholder.
 */
const CodeEditorModal = lazyWithRetry(() => import('./modal/CodeEditorModal.tsx'), 'CodeEditorModal', {
  displayKey: 'scriptStudio.codeModal.titleAria',
})

/** The script studio: the panel under the charts in which one script is edited, run and judged. */
export function ScriptEditor() {
  const { t } = useI18n()
  const kind = useEditorScriptKind()
  const isPhone = usePhoneLayout()
  // A height that the user has set wins. Until then the panel takes 0.65 of the shared height on a
  // phone and 0.5 elsewhere.
  const heightRatio = useStudioHeight() ?? (isPhone ? HEIGHT.initialOnPhone : HEIGHT.initial)
  const [isCodeModalOpen, setCodeModalOpen] = useState(false)
  // Keeps one identity across renders. A new function each time would defeat the memo of
  // `ScriptPanelBody` and register the controller again after every render.
  const openCodeModal = useCallback(() => setCodeModalOpen(true), [])
  const [isEditingSettings, setEditingSettings] = useState(false)
  // A ref and not state, because the callback after a save must see the value of that moment, and
  // no render depends on it.
  const isAddingToChart = useRef(false)

  const { errors, warnings, compatibility } = useEditorChecks()
  const editor = useScriptCodeEditor(errors, isCodeModalOpen, warnings)
  const execution = useScriptExecution()
  // A save under a new name normally leads to the user's own scripts in the gallery. While a
  // script is being added to the chart that step is left out, as the gallery would open in the
  // middle of it.
  const files = useScriptFileOps({
    editorRef: editor.editorRef,
    onAfterSaveAs: () => !isAddingToChart.current && eventBus.emit('open-script-gallery', { initialTab: 'myCustom' }),
  })

  function handleRunClick(): void {
    countFeatureUse('script_run')
    execution.handleRunClick()
    recordFirstRunAction('run-template')
  }

  async function addToChart(): Promise<void> {
    isAddingToChart.current = true
    // The flag is lowered in `finally`, so a failed or abandoned save does not suppress the
    // gallery for later saves.
    await addEditorScriptToChart(files.requestSave).finally(() => (isAddingToChart.current = false))
  }

  const { handleRunRef, handleSaveRef } = editor
  // Has no dependency list on purpose: it runs after every render, so the refs hold the handlers
  // of the latest one. With an empty list they would keep the first render's closures.
  useEffect(() => {
    handleRunRef.current = handleRunClick
    handleSaveRef.current = files.handleSave
  })

  const { requestSave } = files
  useEffect(() => {
    // The returned function is the effect's cleanup, so the controller is withdrawn on unmount and
    // before a new `requestSave` is registered. A run from here goes straight to
    // `runEditorScript`, without the usage count that `handleRunClick` adds.
    return registerScriptEditorController({
      run: runEditorScript,
      stop: stopRun,
      edit: openCodeModal,
      save: requestSave,
    })
  }, [openCodeModal, requestSave])

  // Shared by the action bar and the code modal, so both start and stop a run the same way.
  const runControls = {
    onRunClick: handleRunClick,
    onStop: execution.handleStop,
    // Opens the same dialog that may precede a run, but under another label, and confirming it
    // starts nothing.
    onOpenCapitalSettings: () => setEditingSettings(true),
  }
  return (
    <div className="script-studio" data-shortcut-scope="editor" style={{ '--height': heightRatio } as CSSProperties}>
      <Divider
        orientation="horizontal"
        label={t('scriptStudio.editor.resize')}
        whole=".workbench__center"
        ratio={heightRatio}
        limits={HEIGHT}
        onChange={setStudioHeight}
      />
      <StudioActionBar {...runControls} onOpenCodeModal={openCodeModal} onAddToChart={() => void addToChart()} />
      <ImportWarning />
      <div className="script-studio__body">
        <ScriptPanelBody onOpenCodeModal={openCodeModal} />
      </div>
      <CompatibilityBanner report={compatibility} />
      <ScriptStatusBar cursorPos={editor.cursorPos} />

      {isCodeModalOpen && (
        <LateBoundary
          screen={CodeEditorModal}
          fallback={<LoadingFallback variant="modal" label={t('scriptStudio.codeModal.titleAria')} />}
          onEscape={() => setCodeModalOpen(false)}
        >
          <CodeEditorModal {...runControls} editor={editor} files={files} onClose={() => setCodeModalOpen(false)} />
        </LateBoundary>
      )}
      {files.showSaveAs && (
        <SaveAsDialog
          saveAsName={files.saveAsName}
          onSaveAsNameChange={files.setSaveAsName}
          onConfirm={files.handleSaveAsConfirm}
          onClose={files.handleCancelSaveAs}
        />
      )}
      {execution.showRunConfig && (
        <RunConfigDialog
          confirmText={getScriptRunLabel(kind, t)}
          onConfirm={execution.handleRunConfirm}
          onClose={() => execution.setShowRunConfig(false)}
        />
      )}
      {isEditingSettings && (
        <RunConfigDialog
          confirmText={t('scriptStudio.editor.saveSettings')}
          onConfirm={() => setEditingSettings(false)}
          onClose={() => setEditingSettings(false)}
        />
      )}
    </div>
  )
}

/**
 * The dismissal is local state: it holds while the studio stays mounted, also for other scripts
 * opened meanwhile, and is forgotten afterwards.
 */
function ImportWarning() {
  const { t } = useI18n()
  const [isDismissed, setDismissed] = useState(false)
  // The selector gives a boolean, so typing renders this again only when the answer flips.
  const hasImport = useScriptStore(({ currentCode }) => IMPORT_LINE.test(currentCode))
  if (isDismissed || !hasImport) return null
  return (
    <div className="script-studio__notice">
      <InlineNotice tone="neutral">{t('scriptStudio.editor.importWarning')}</InlineNotice>
      <Button variant="ghost" size="sm" onClick={() => setDismissed(true)}>
        {t('scriptStudio.editor.dismiss')}
      </Button>
    </div>
  )
}
