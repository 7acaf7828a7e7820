// Whether the script editor holds code that is not saved. A save counts only once the disk has confirmed it.
import { t } from '#app/i18n/i18n.ts'
import { askToDiscardChanges } from '#app/kit/dialog/confirm/askToDiscardChanges.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { isSameScriptCode } from '#scripts/library/SavedScript.ts'
import { getDefaultScriptCode } from '#scripts/library/store/editorSlice.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { unsavedContentRegistry, type UnsavedContentSteps } from '#services/updates/unsavedContentRegistry.ts'

/**
 * The key under which the guard is registered when an editor names none of its own.
 */
const UNSAVED_REASON = 'script-editor'

type Code = string | null | undefined

interface EditorContent {
  currentCode: string
  currentScriptId?: string | null
  savedCode?: Code
  draftBaseline?: Code
  defaultTemplateCode?: Code
}

export function isBlankScriptCode(code: string): boolean {
  return code.trim() === ''
}

/**
 * Compares the code with the best base at hand. A script with an id prefers its saved code, then
 * the draft's baseline. With neither, it is compared with itself and counts as unchanged. Code
 * without an id is measured against the draft's baseline, then the template, then nothing.
 */
export function isScriptDirty(content: EditorContent): boolean {
  const { currentCode } = content
  const base = content.currentScriptId
    ? (content.savedCode ?? content.draftBaseline ?? currentCode)
    : (content.draftBaseline ?? content.defaultTemplateCode ?? '')
  // Two blank texts are equal even if their whitespace differs, so a few empty lines in an empty
  // script do not raise a question.
  return !isSameScriptCode(currentCode, base) && !(isBlankScriptCode(currentCode) && isBlankScriptCode(base))
}

/**
 * Gives null without an id and undefined for an unknown script. `isScriptDirty` treats both as no
 * saved code and goes on to the next base.
 */
export function getSavedScriptCode(scriptId: string | null | undefined): Code {
  if (!scriptId) return null
  const { localScriptWriteBaselines, savedScripts } = useScriptStore.getState()
  const baseline = localScriptWriteBaselines[scriptId]
  // A write baseline outranks the list of saved scripts, even when its code is missing.
  if (baseline) return baseline.code
  return (savedScripts.find(({ id }) => id === scriptId) ?? StrategyCatalog.getByLegacyId(scriptId))?.code
}

export function isCurrentScriptDirty(): boolean {
  const { currentCode, currentScriptId, draftBaseline } = useScriptStore.getState()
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
  // The dialog opens only for changed code. Otherwise this resolves to true at once.
  return !isCurrentScriptDirty() || askToDiscardScript(options)
}

export function askToDiscardScript({
  message,
  confirmText,
}: {
  message?: string
  confirmText?: string
}): Promise<boolean> {
  // Only a missing text gets the default; an empty one is passed on as it is.
  return askToDiscardChanges({
    title: t('scriptStudio.editor.unsavedTitle'),
    message: message ?? t('scriptStudio.editor.unsavedDefaultMessage'),
    confirmText: confirmText ?? t('scriptStudio.editor.continue'),
  })
}

interface UnsavedScript {
  title: string | undefined
  steps: UnsavedContentSteps
  /** Each editor has one of its own. */
  reason?: string
}

/** While it is active, signing out, closing the window and an automatic update ask first. */
export function setScriptUnsavedGuard(active: boolean, { title, steps, reason = UNSAVED_REASON }: UnsavedScript): void {
  // The reason is the key for both directions, so an editor must switch its guard off with the one
  // it used to switch it on.
  if (!active) return unsavedContentRegistry.unregister(reason)
  // An empty title also falls back to the unnamed label.
  const description = t('scriptStudio.editor.draftReason', { title: title || t('scriptStudio.common.unnamed') })
  unsavedContentRegistry.register(reason, description, steps)
}
