import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import type { EditorDraft, ScriptFields, ScriptSlice } from './ScriptState.ts'

export const DRAFT_KEY = 'editorDraft'
const DRAFT_DELAY_MS = 3000

/** The same in every language, since the unsaved guard compares the editor's text with it. */
export function getDefaultScriptCode(): string {
  return `//@version=5
indicator("My script", overlay=true)

length = input.int(20, "Length", minval=1)
plot(ta.sma(close, length), "SMA", color=color.blue)
`
}

export function editorSlice({ get, set, save }: ScriptSlice) {
  const scheduleDraft = () => persistenceManager.persistDebounced(DRAFT_KEY, draftOf(get()), DRAFT_DELAY_MS)

  function setEditorVisible(editorVisible: boolean): void {
    if (editorVisible === get().editorVisible) return
    if (editorVisible) countFeatureUse('script_editor')
    set({ editorVisible })
  }

  return {
    setEditorVisible,
    toggleEditor: (): void => setEditorVisible(!get().editorVisible),
    toggleScriptSidebar: (): void => set({ scriptSidebarVisible: !get().scriptSidebarVisible }),
    setCurrentLanguage: (currentLanguage: 'pine'): void => save({ currentLanguage }),
    setLoadedTemplateName: (loadedTemplateName: string | null): void => set({ loadedTemplateName }),
    setSelectedTemplateId: (selectedTemplateId: string | null): void => set({ selectedTemplateId }),

    setCurrentCode(currentCode: string): void {
      set({ currentCode })
      scheduleDraft()
    },

    /** The draft follows, or after a reload one script's text would be saved over another's. */
    setCurrentScriptId(currentScriptId: string | null): void {
      if (currentScriptId === get().currentScriptId) return
      set({ currentScriptId })
      scheduleDraft()
    },
  }
}

export function draftOf({ currentCode, currentScriptId, currentLanguage }: ScriptFields): EditorDraft {
  return { code: currentCode, scriptId: currentScriptId, language: currentLanguage, timestamp: Date.now() }
}
