import { t } from '#app/i18n/i18n.ts'
import { confirmDialog, type ConfirmDialogOptions } from './confirmDialog.ts'

/** Asks before an editor with changes closes. Resolves to true if its user gives them up. */
export function askToDiscardChanges(
  options: Partial<Pick<ConfirmDialogOptions, 'title' | 'message' | 'confirmText'>>,
): Promise<boolean> {
  return confirmDialog({
    message: t('scriptStudio.editor.unsavedDefaultMessage'),
    cancelText: t('scriptStudio.editor.continueEditing'),
    variant: 'warning',
    initialFocus: 'cancel',
    ...options,
  })
}
