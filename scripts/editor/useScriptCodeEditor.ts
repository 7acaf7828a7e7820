import type { editor } from 'monaco-editor/editor'
import { useCallback, useEffect, useRef, useState } from 'react'
import { themeModeOf } from '#app/kit/theme/themeIds.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { shortcutFromKeyEvent } from '#state/shortcuts/bindings.ts'
import { matchesShortcutAction } from '#packages/core/shortcuts/customShortcuts.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** How many columns a marker underlines. */
const MARKER_WIDTHS = { script: 20, compat: 30 }

export type CodeEditorKit = typeof import('./codeEditorKit.ts')
export type MountedEditor = editor.IStandaloneCodeEditor

/** A fault to underline in the code. One without a line is left out. */
interface EditorMark {
  line?: number
  column?: number
  message: string
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Both ask the open script editor to act. */
    'script:save': undefined
    'script:run': undefined
  }
}

const log = createLogger('ScriptEditor')

const START = { line: 1, col: 1 }

let preparation: Promise<CodeEditorKit | undefined> | undefined

/** Loads the editor once for the page. After a failure it resolves to undefined, and the next call tries again. */
export function ensureCodeEditorReady(): Promise<CodeEditorKit | undefined> {
  return (preparation ??= importWithRecovery(() => import('./codeEditorKit.ts')).catch((error: unknown) => {
    log.error('The code editor could not be loaded.', error)
    return (preparation = undefined)
  }))
}

/**
 * Drives one code editor: its loading, theme, markers, cursor and shortcuts. Pass the result to `ScriptCodeEditor`, and
 * put the handlers for saving and running into their refs.
 */
export function useScriptCodeEditor(errors: readonly EditorMark[], enabled = false, warnings?: readonly EditorMark[]) {
  const [kit, setKit] = useState<CodeEditorKit | 'failed'>()
  const [mounted, setMounted] = useState<MountedEditor | null>(null)
  const [cursorPos, setCursorPos] = useState(START)
  const editorRef = useRef<MountedEditor>(null)
  const handleSaveRef = useRef(() => {})
  const handleRunRef = useRef(() => {})
  const isLight = useThemeStore(({ currentTheme }) => themeModeOf(currentTheme).includes('light'))
  const editorApi = kit === 'failed' ? undefined : kit
  const theme = isLight ? 'ks-light' : 'ks-dark'

  useEffect(() => {
    if (enabled && !kit) void ensureCodeEditorReady().then((loaded) => setKit(loaded ?? 'failed'))
  }, [enabled, kit])
  useEffect(() => editorApi?.editor.setTheme(theme), [editorApi, theme])
  useEffect(() => setMarkers(editorApi, mounted, 'script', errors), [editorApi, mounted, errors])
  useEffect(() => setMarkers(editorApi, mounted, 'compat', warnings), [editorApi, mounted, warnings])
  useEffect(
    () =>
      releaseAll(
        eventBus.on('script:save', () => handleSaveRef.current()),
        eventBus.on('script:run', () => handleRunRef.current()),
      ),
    [],
  )

  /** The listeners end with the editor. */
  const handleEditorMount = useCallback((created: MountedEditor) => {
    editorRef.current = created
    setMounted(created)
    created.onDidChangeCursorPosition(({ position }) =>
      setCursorPos({ line: position.lineNumber, col: position.column }),
    )
    // The next one begins at the start, perhaps with a shorter script.
    created.onDidDispose(() => setCursorPos(START))
    created.onKeyDown((event) => {
      const binding = shortcutFromKeyEvent(event.browserEvent)
      const { customShortcuts } = useAppStore.getState()
      const isSave = matchesShortcutAction('SAVE_SCRIPT', binding, customShortcuts)
      if (!isSave && !matchesShortcutAction('RUN_SCRIPT', binding, customShortcuts)) return
      event.preventDefault()
      event.stopPropagation()
      const handlerRef = isSave ? handleSaveRef : handleRunRef
      handlerRef.current()
    })
  }, [])

  return {
    editorRef,
    editorApi,
    editorReady: !!editorApi,
    hasLoadFailed: kit === 'failed',
    retryLoad: () => setKit(undefined),
    theme,
    handleEditorMount,
    cursorPos,
    handleRunRef,
    handleSaveRef,
  }
}

function setMarkers(
  kit: CodeEditorKit | undefined,
  mounted: MountedEditor | null,
  owner: keyof typeof MARKER_WIDTHS,
  marks: readonly EditorMark[] = [],
): void {
  const model = mounted?.getModel()
  if (!kit || !model) return
  const severity = owner === 'script' ? kit.MarkerSeverity.Error : kit.MarkerSeverity.Warning
  const markers = marks.flatMap(({ line, column = 1, message }) => {
    if (line === undefined) return []
    const columns = { startColumn: column, endColumn: column + MARKER_WIDTHS[owner] }
    return [{ severity, message, startLineNumber: line, endLineNumber: line, ...columns }]
  })
  kit.editor.setModelMarkers(model, owner, markers)
}
