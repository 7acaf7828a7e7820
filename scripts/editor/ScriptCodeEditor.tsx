import { useEffect, useEffectEvent, useRef, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoadingState } from '#app/kit/status/states/LoadingState.tsx'
import type { CodeEditorKit, useScriptCodeEditor } from './useScriptCodeEditor.ts'
import './ScriptCodeEditor.css'

const OPTIONS = {
  fontSize: 13,
  lineHeight: 20,
  minimap: { enabled: false },
  scrollBeyondLastLine: false,
  wordWrap: 'on',
  automaticLayout: true,
  tabSize: 4,
  insertSpaces: true,
  detectIndentation: false,
  renderLineHighlight: 'all',
  folding: true,
  lineNumbers: 'on',
  lineNumbersMinChars: 3,
  glyphMargin: false,
  padding: { top: 10, bottom: 10 },
  scrollbar: { verticalScrollbarSize: 6, horizontalScrollbarSize: 6 },
  // Chinese punctuation in titles and comments is no mistake.
  unicodeHighlight: { ambiguousCharacters: false },
} as const

interface ScriptCodeEditorProps {
  editor: ReturnType<typeof useScriptCodeEditor>
  /** The editor owns its text from then on. */
  initialCode: string
  onChange: (code: string) => void
}

/** The code editor, or why it is not there yet. It fills its parent, and its popups may reach beyond it. */
export function ScriptCodeEditor(props: ScriptCodeEditorProps) {
  const { t } = useI18n()
  const { editorApi, hasLoadFailed, retryLoad } = props.editor
  return (
    <div className="script-code-editor" data-shortcut-scope="editor">
      {editorApi ? (
        <Mounted {...props} kit={editorApi} />
      ) : hasLoadFailed ? (
        <ErrorState message={t('configUi.indicator.editor.loadFailed')} onRetry={retryLoad} />
      ) : (
        <LoadingState text={t('configUi.indicator.editor.loadingEditor')} />
      )}
    </div>
  )
}

function Mounted({ kit, editor, initialCode, onChange }: ScriptCodeEditorProps & { kit: CodeEditorKit }) {
  const { t } = useI18n()
  const holderRef = useRef<HTMLDivElement>(null)
  const report = useEffectEvent(onChange)
  const create = useEffectEvent(() => {
    const content = {
      value: initialCode,
      language: kit.PINE_LANGUAGE_ID,
      ariaLabel: t('configUi.indicator.editor.codeLabel'),
    }
    const created = kit.editor.create(holderRef.current!, { ...OPTIONS, ...content, theme: editor.theme })
    editor.handleEditorMount(created)
    return created
  })

  useEffect(() => {
    const created = create()
    created.onDidChangeModelContent(() => report(created.getValue()))
    return () => created.dispose()
  }, [])

  return <div ref={holderRef} className="script-code-editor__holder" onKeyDownCapture={claimEscapeForHover} />
}

/** The editor claims the Escape that closes its completions, but not the one that closes a hover. */
function claimEscapeForHover(event: KeyboardEvent): void {
  const hovers = [...event.currentTarget.querySelectorAll('.monaco-hover:not(.hidden)')]
  if (event.key === 'Escape' && hovers.some((hover) => hover.checkVisibility({ visibilityProperty: true })))
    event.preventDefault()
}
