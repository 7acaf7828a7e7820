/*
 * Works the script editor: its visibility, its text, and the draft that keeps unsaved text. A
 * change of the text or of its baseline goes into the store first, and then a snapshot of the
 * store is handed to a debounced write under `DRAFT_KEY`. The next load of the user's scripts
 * reads that draft back.
 */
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

interface EditorContent {
  code: string
  /** Of a saved script. */
  scriptId?: string | null
  templateName?: string | null
}

export function editorSlice({ get, set, save }: ScriptSlice) {
  // `draftOf(get())` runs at the call, not when the delay is over, so this has to come after
  // `set`. Before it, the draft would hold the previous text.
  const scheduleDraft = () => persistenceManager.persistDebounced(DRAFT_KEY, draftOf(get()), DRAFT_DELAY_MS)

  function setEditorVisible(editorVisible: boolean): void {
    // Opening an editor that is already open ends here, and is not counted as another use.
    if (editorVisible === get().editorVisible) return
    if (editorVisible) countFeatureUse('script_editor')
    set({ editorVisible })
  }

  return {
    setEditorVisible,
    toggleScriptSidebar: (): void => set({ scriptSidebarVisible: !get().scriptSidebarVisible }),
    setCurrentLanguage: (currentLanguage: 'pine'): void => save({ currentLanguage }),
    setSelectedTemplateId: (selectedTemplateId: string | null): void => set({ selectedTemplateId }),

    setCurrentCode(currentCode: string): void {
      set({ currentCode })
      scheduleDraft()
    },

    setDraftBaseline(draftBaseline: string | null): void {
      if (draftBaseline === get().draftBaseline) return
      set({ draftBaseline })
      scheduleDraft()
    },

    /** Replaces the editor's text. In one step, so that no listener sees one script's text under another's id. */
    openInEditor({ code, scriptId = null, templateName = null }: EditorContent): void {
      // The text is its own baseline, so a script counts as unchanged until it is edited.
      const content = { currentCode: code, draftBaseline: code, currentScriptId: scriptId }
      set({ ...content, loadedTemplateName: templateName, parseErrors: [] })
      scheduleDraft()
    },
  }
}

/**
 * `readDraft` reckons the draft's age from this timestamp.
 */
export function draftOf(state: ScriptFields): EditorDraft {
  const { currentCode: code, currentScriptId: scriptId, currentLanguage: language, draftBaseline: baseline } = state
  return { code, scriptId, language, baseline, timestamp: Date.now() }
}
