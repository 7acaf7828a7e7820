// The editor component with its worker, its themes and the Pine language. It is large: load it through `useScriptCodeEditor`.
import { editor, MarkerSeverity } from 'monaco-editor/editor'
import EditorWorker from 'monaco-editor/editor/editor.worker?worker'
import 'monaco-editor/features/register.all'
import { PINE_LANGUAGE_ID, registerPineLanguage } from './language/pineEditorLanguage.ts'

export { editor, MarkerSeverity, PINE_LANGUAGE_ID }

/** A rule also colours the classes that extend its own with a dot. Each colour reaches 4.5:1 on the current line too. */
const TOKEN_COLORS: [token: string, dark: string, light?: string][] = [
  ['keyword', '6ba3f7', '1565c0'],
  ['support.function', 'e2c97a', '795e26'],
  ['constant.color', 'd4976c', 'a31515'],
  ['number', 'b5d4a8', '08784f'],
  ['string', 'd4976c', 'a31515'],
  ['comment', '74966e', '4a7337'],
  ['type', '3dc9b0', '007373'],
  ['operator', 'c8ccd8'],
]

/** The lines of a script that is only shown, in the editor's colours. */
export function colorPineLines(source: string, isDark: boolean): { text: string; color?: string }[][] {
  const lines = source.split('\n')
  return editor.tokenize(source, PINE_LANGUAGE_ID).map((tokens, index) =>
    tokens.map(({ offset, type }, at) => {
      const text = lines[index]!.slice(offset, tokens[at + 1]?.offset)
      const [, dark, light] = TOKEN_COLORS.find(([name]) => `${type}.`.startsWith(`${name}.`)) ?? []
      const color = isDark ? dark : light
      return { text, ...(color && { color: `#${color}` }) }
    }),
  )
}

self.MonacoEnvironment = { getWorker: () => new EditorWorker() }

editor.defineTheme('ks-dark', {
  base: 'vs-dark',
  inherit: true,
  rules: TOKEN_COLORS.map(([token, foreground]) => ({ token, foreground })),
  colors: {
    'editor.background': '#0f0f0f',
    'editor.foreground': '#dbdbdb',
    'editorLineNumber.foreground': '#808080',
    'editorLineNumber.activeForeground': '#dbdbdb',
    'editorLineNumber.dimmedForeground': '#8c8c8c',
    'editor.selectionBackground': '#2e2e2e',
    'editor.lineHighlightBackground': '#1f1f1f',
    'editorCursor.foreground': '#5b5ef4',
    'editor.inactiveSelectionBackground': '#1f1f1f',
    'editorIndentGuide.background': '#2e2e2e',
    'editorIndentGuide.activeBackground': '#3d3d3d',
  },
})

editor.defineTheme('ks-light', {
  base: 'vs',
  inherit: true,
  rules: TOKEN_COLORS.flatMap(([token, , foreground]) => (foreground ? [{ token, foreground }] : [])),
  colors: {
    'editor.background': '#ffffff',
    'editor.foreground': '#0f0f0f',
    'editorLineNumber.foreground': '#707070',
    'editorLineNumber.activeForeground': '#0f0f0f',
    'editorLineNumber.dimmedForeground': '#686868',
    'editor.selectionBackground': '#e3effd',
    'editor.lineHighlightBackground': '#f2f2f2',
  },
})

registerPineLanguage()
