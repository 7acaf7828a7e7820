/*
 * Shows the name of the script in the editor, with its kind and a mark for unsaved changes
 * beneath. Name and mark are derived from the script store by selectors, so they follow edits and
 * saves without any state here.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { isCurrentScriptDirty } from '#scripts/editor/unsavedScriptGuard.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useEditorScriptKind } from '#scripts/studio/editorScript.ts'
import { shownScriptName } from '#scripts/studio/files/scriptFiles.ts'

export function EditorScriptName() {
  const { t } = useI18n()
  const title = useScriptStore(shownScriptName)
  const isDirty = useScriptStore(isCurrentScriptDirty)
  const kind = useEditorScriptKind()
  return (
    <div className="studio-script-name">
      <strong>{title}</strong>
      <span>
        {t(kind === 'strategy' ? 'scriptStudio.common.strategy' : 'scriptStudio.common.indicator')}
        {isDirty && ` · ${t('scriptStudio.actionBar.unsaved')}`}
      </span>
    </div>
  )
}
