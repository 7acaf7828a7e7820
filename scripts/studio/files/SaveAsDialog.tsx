/*
 * Asks for the name under which the editor's script is to be saved. The dialog keeps no state of
 * its own: the name comes in as a prop, each keystroke goes back through a callback, and
 * confirming or closing is up to the caller. The script store supplies just the hint and the kind
 * that are shown beside the field.
 */
import { Save } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useEditorScriptKind } from '#scripts/studio/editorScript.ts'
import { loadedNameOf } from './scriptFiles.ts'
import { MAX_SCRIPT_NAME_LENGTH } from '#scripts/library/SavedScript.ts'

interface SaveAsDialogProps {
  saveAsName: string
  onSaveAsNameChange: (name: string) => void
  onConfirm: () => void
  onClose: () => void
}

/**
 * Enter calls onConfirm even for a blank name, which the Save button refuses, so the handler has
 * to check the name itself, as ScriptSaver.confirmSaveAs does. An Enter that merely completes a
 * composed character, as in Chinese or Japanese input, does not confirm.
 */
export function SaveAsDialog({ saveAsName, onSaveAsNameChange, onConfirm, onClose }: SaveAsDialogProps) {
  const { t } = useI18n()
  const templateName = useScriptStore(loadedNameOf)
  const hasScriptId = useScriptStore((state) => state.currentScriptId !== null)
  const kind = useEditorScriptKind()
  // A loaded template is named first. Without one, a text that has no script id gets the general
  // hint, and a text with an id gets none, as the expression is then false.
  const hint = templateName
    ? t('scriptStudio.saveAs.basedOnTemplate', { name: templateName })
    : !hasScriptId && t('scriptStudio.saveAs.customHint')
  // Shown under the field with the count of characters used, which is taken before trimming, so
  // spaces at the ends count too.
  const kindLabel = t(kind === 'strategy' ? 'scriptStudio.common.strategy' : 'scriptStudio.common.indicator')
  return (
    <TitledDialog open onOpenChange={onClose} size="sm" title={t('scriptStudio.saveAs.title')} description={hint}>
      <DialogBody>
        <Input
          data-autofocus
          fullWidth
          autoComplete="off"
          maxLength={MAX_SCRIPT_NAME_LENGTH}
          label={t('scriptStudio.saveAs.scriptName')}
          placeholder={t('scriptStudio.saveAs.namePlaceholder')}
          hint={`${kindLabel} · ${saveAsName.length}/${MAX_SCRIPT_NAME_LENGTH}`}
          value={saveAsName}
          onChange={(event) => onSaveAsNameChange(event.target.value)}
          onKeyDown={(event) => event.key === 'Enter' && !isComposingKeyEvent(event) && onConfirm()}
        />
      </DialogBody>
      <DialogFooter>
        <Button onClick={onClose}>{t('scriptStudio.common.cancel')}</Button>
        <Button
          variant="primary"
          icon={<Icon icon={Save} size="sm" />}
          disabled={!saveAsName.trim()}
          onClick={onConfirm}
        >
          {t('scriptStudio.codeModal.save')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
