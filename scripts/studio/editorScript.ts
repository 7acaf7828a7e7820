// What the studio's screens say about the script in the editor. Each hook re-renders only when its answer changes.
import type { Translate } from '#app/i18n/i18n.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { detectScriptKind } from '#pine/reading/declarationTitle.ts'
import { formatShortcutBinding } from '#state/shortcuts/shortcutHelp.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

export function useEditorScriptKind(): ScriptKind {
  return useScriptStore(({ currentCode }) => detectScriptKind(currentCode))
}

export function getScriptRunLabel(kind: ScriptKind, t: Translate): string {
  return t(kind === 'strategy' ? 'scriptStudio.actionBar.runStrategy' : 'scriptStudio.actionBar.runIndicator')
}

export function useRunShortcutText(): string {
  return useAppStore(({ customShortcuts }) => formatShortcutBinding('RUN_SCRIPT', customShortcuts))
}
