/*
 * Shows the large editor as a dialog: tools on top, then the optional sidebar, the code editor and
 * the log, with a status bar below. The text travels in a circle. Typing goes from the editor to
 * the store, while a script loaded elsewhere goes from the store into the editor's model. Both
 * directions first compare the two texts and stop when they are the same, which keeps the circle
 * from running on.
 */
import { Download, FilePlus, PanelLeft, Save, Upload, WandSparkles } from 'lucide-react'
import { useEffect, useState, type CSSProperties } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { takesTypedText } from '#app/kit/interaction/keyEvents.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { ScriptCodeEditor } from '#scripts/editor/ScriptCodeEditor.tsx'
import { isSameScriptCode } from '#scripts/library/SavedScript.ts'
import type { useScriptCodeEditor } from '#scripts/editor/useScriptCodeEditor.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { EditorScriptName } from '#scripts/studio/bar/EditorScriptName.tsx'
import { RunButtonGroup, type RunControls } from '#scripts/studio/bar/RunButtonGroup.tsx'
import { Divider } from '#scripts/studio/Divider.tsx'
import type { ScriptFileOps } from '#scripts/studio/files/useScriptFileOps.ts'
import { ScriptOutputPanel } from '#scripts/studio/log/ScriptLog.tsx'
import { ScriptStatusBar } from '#scripts/studio/ScriptFooter.tsx'
import { setStudioCode } from '#scripts/studio/studioCommands.ts'
import { ScriptSidebar } from './ScriptSidebar.tsx'
import './CodeEditorModal.css'

/** The editor's share of the body's width. */
const SPLIT = { initial: 0.68, min: 0.38, max: 0.72 }

type CodeEditor = ReturnType<typeof useScriptCodeEditor>

/**
 * Whatever is not named here belongs to `RunControls` and is passed on whole to the run buttons.
 */
interface CodeEditorModalProps extends RunControls {
  editor: CodeEditor
  files: ScriptFileOps
  onClose: () => void
}

/** The large editor, between the user's scripts and the log. Closing it loses nothing: the text is the store's. */
export function CodeEditorModal({ editor, files, onClose, ...runControls }: CodeEditorModalProps) {
  const { t } = useI18n()
  // Kept only while the dialog is mounted, so each opening starts again at 0.68.
  const [ratio, setRatio] = useState(SPLIT.initial)
  const showsSidebar = useScriptStore((state) => state.scriptSidebarVisible)
  // Open for as long as it is mounted. `onClose` must make the parent take it away, since nothing
  // in here changes `open`.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogPortal>
        <DialogContent size="xl" fillsNarrowWindow className="se-code-modal">
          <DialogTitle className="se-code-modal__title">{t('scriptStudio.codeModal.titleAria')}</DialogTitle>
          <div className="se-code-modal__header" data-shortcut-scope="editor">
            <Tool
              icon={PanelLeft}
              label={t('scriptStudio.sidebar.title')}
              isOn={showsSidebar}
              onClick={useScriptStore.getState().toggleScriptSidebar}
            />
            <EditorScriptName />
            <div className="se-code-modal__tools">
              <Tool icon={FilePlus} label={t('scriptStudio.fileOps.new')} onClick={files.handleNew} />
              <Tool icon={Upload} label={t('scriptStudio.fileOps.import')} onClick={files.handleImportScript} />
              <Tool icon={Download} label={t('scriptStudio.codeModal.export')} onClick={files.handleExportScript} />
              <Tool icon={WandSparkles} label={t('scriptStudio.codeModal.format')} onClick={files.handleFormat} />
              <Button size="sm" icon={<Icon icon={Save} size="sm" />} onClick={files.handleSave}>
                {t('scriptStudio.codeModal.save')}
              </Button>
              <RunButtonGroup {...runControls} />
            </div>
            <DialogCloseButton />
          </div>
          <div
            className="se-code-modal__body"
            data-shortcut-scope="editor"
            style={{ '--split': ratio } as CSSProperties}
          >
            <div className="se-code-modal__source">
              {showsSidebar && <ScriptSidebar />}
              <StoreEditor editor={editor} />
            </div>
            <Divider
              orientation="vertical"
              label={t('scriptStudio.codeModal.divider')}
              whole=".se-code-modal__body"
              ratio={ratio}
              limits={SPLIT}
              onChange={setRatio}
            />
            <ScriptOutputPanel onAsked={onClose} />
          </div>
          <ScriptStatusBar cursorPos={editor.cursorPos} />
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

/** The code editor, showing whatever text the store holds. */
function StoreEditor({ editor }: { editor: CodeEditor }) {
  const { editorRef, editorReady } = editor
  // Read during the first render, before this component's effect can move the focus. The element
  // that had the focus before may itself take text, and must not be mistaken for a name being
  // typed in the dialog.
  const [opener] = useState(() => document.activeElement)
  useEffect(() => {
    // Setting the text also empties the undo stack, which must not bring one script's text back under another's name.
    const follow = ({ currentCode }: { currentCode: string }) => {
      // Looked up at each change, since there is no model until the editor has loaded.
      const model = editorRef.current?.getModel()
      // After typing, the store already holds the model's text, so nothing is set. Setting it
      // regardless would cost the undo stack at each keystroke.
      if (model && !isSameScriptCode(model.getValue(), currentCode)) model.setValue(currentCode)
    }
    // The editor may load for a while. Whoever types a script's name meanwhile would lose the field, and half the name.
    const { activeElement } = document
    // Runs on mount and again when `editorReady` changes. The first run may find no editor yet;
    // the later one then gives it the focus, unless a text field other than `opener` has it by
    // now.
    if (activeElement === opener || !takesTypedText(activeElement)) editorRef.current?.focus()
    // Returns the unsubscribe function as the effect's cleanup, so a rerun never leaves two
    // followers. Comparing with `before` skips the store's other changes, such as new log entries.
    return useScriptStore.subscribe((state, before) => state.currentCode !== before.currentCode && follow(state))
  }, [editorRef, editorReady, opener])
  const code = useScriptStore((state) => state.currentCode)
  return <ScriptCodeEditor editor={editor} initialCode={code} onChange={takeEditedText} />
}

/** The editor also reports a text that was set into it, in its own kind of line ends. */
function takeEditedText(text: string): void {
  // Without the comparison, merely loading a script could write the editor's line ends back to the
  // store as if the user had edited it. The store is read at the time of the call, so the
  // comparison is with its latest text.
  if (!isSameScriptCode(text, useScriptStore.getState().currentCode)) setStudioCode(text)
}

/**
 * Without `isOn` the button carries no `aria-pressed`, so only a real toggle such as the sidebar's
 * is announced as one. The click event is not handed on: `onClick` is called without arguments.
 */
function Tool({ icon, label, isOn, onClick }: { icon: Glyph; label: string; isOn?: boolean; onClick: () => void }) {
  return (
    <Tooltip content={label}>
      <IconButton icon={<Icon icon={icon} />} aria-label={label} aria-pressed={isOn} onClick={() => onClick()} />
    </Tooltip>
  )
}
