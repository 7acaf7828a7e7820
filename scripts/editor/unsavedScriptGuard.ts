// Whether the script editor holds code that is not saved. A save counts only once the disk has confirmed it.
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { getDefaultScriptCode } from '#scripts/library/store/editorSlice.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'

const UNSAVED_REASON = 'script-editor'

type Code = string | null | undefined

interface EditorContent {
  currentCode: string
  currentScriptId?: string | null
  savedCode?: Code
  draftBaseline?: Code
  defaultTemplateCode?: Code
}

/** What the editor began with when that has no saved version, as a template that was just loaded. */
let draftBaseline: Code = null

onUserNamespaceChange(() => setDraftBaseline(null))
onStartFresh(() => setDraftBaseline(null))

export function setDraftBaseline(code: Code): void {
  draftBaseline = code
}

export function getDraftBaseline(): Code {
  return draftBaseline
}

/** Only the kind of line end is ignored. */
export function isSameScriptCode(a: string, b: string): boolean {
  return a.replace(/\r\n?/g, '\n') === b.replace(/\r\n?/g, '\n')
}

export function isBlankScriptCode(code: string): boolean {
  return code.trim() === ''
}

export function isScriptDirty(content: EditorContent): boolean {
  const { currentCode } = content
  const base = content.currentScriptId
    ? (content.savedCode ?? content.draftBaseline ?? currentCode)
    : (content.draftBaseline ?? content.defaultTemplateCode ?? '')
  return !isSameScriptCode(currentCode, base) && !(isBlankScriptCode(currentCode) && isBlankScriptCode(base))
}

export function getSavedScriptCode(scriptId: string | null | undefined): Code {
  if (!scriptId) return null
  const { localScriptWriteBaselines, savedScripts } = useScriptStore.getState()
  const baseline = localScriptWriteBaselines[scriptId]
  if (baseline) return baseline.code
  return (savedScripts.find(({ id }) => id === scriptId) ?? StrategyCatalog.getByLegacyId(scriptId))?.code
}

export function isCurrentScriptDirty(): boolean {
  const { currentCode, currentScriptId } = useScriptStore.getState()
  const savedCode = getSavedScriptCode(currentScriptId)
  return isScriptDirty({
    currentCode,
    currentScriptId,
    savedCode,
    draftBaseline,
    defaultTemplateCode: getDefaultScriptCode(),
  })
}

/** Resolves to true when the caller may replace the editor's code. */
export async function confirmDiscardScriptChanges(options: { message?: string; confirmText?: string } = {}) {
  return !isCurrentScriptDirty() || askToDiscardChanges(options)
}

export function askToDiscardChanges(options: { message?: string; confirmText?: string }): Promise<boolean> {
  return confirmDialog({
    title: t('scriptStudio.editor.unsavedTitle'),
    message: options.message ?? t('scriptStudio.editor.unsavedDefaultMessage'),
    confirmText: options.confirmText ?? t('scriptStudio.editor.continue'),
    cancelText: t('scriptStudio.editor.continueEditing'),
    variant: 'warning',
    initialFocus: 'cancel',
  })
}

/** While it is active, closing the page and an automatic update ask first. Each editor has a `reason` of its own. */
export function setScriptUnsavedGuard(active: boolean, title?: string, reason = UNSAVED_REASON): void {
  if (!active) return unsavedContentRegistry.unregister(reason)
  const description = t('scriptStudio.editor.draftReason', { title: title || t('scriptStudio.common.unnamed') })
  unsavedContentRegistry.register(reason, description)
}
