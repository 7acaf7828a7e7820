/*
 * Teaches the Monaco editor the language: colours, brackets, indentation, completion, hover and
 * signature help. Registration happens once and hands Monaco providers that read one line of the
 * model. They pass text to the assistance functions and turn the answers into Monaco's shapes.
 * Monaco counts columns from 1 while those functions count offsets from 0, so each provider
 * converts on the way in, and hover also on the way out.
 */
import { languages } from 'monaco-editor/editor'
import { BUILTIN_VARIABLES, completionsAt, hoverAt, signatureHelpAt } from './pineAssistance.ts'

export const PINE_LANGUAGE_ID = 'pine'

/**
 * Coloured as functions only when a bracket follows, so a plain variable called "fill" stays an
 * identifier.
 */
const BARE_FUNCTIONS =
  'indicator strategy plot plotshape plotchar plotarrow plotcandle plotbar bgcolor barcolor fill hline alertcondition nz fixnan'

/**
 * Turns "true false" into \b(?:true|false)\b. The words must be parted by single spaces, because a
 * double one would add an empty alternative. They are not escaped, and `after` replaces the
 * closing word boundary.
 */
const oneOf = (words: string, after = '\\b') => new RegExp(`\\b(?:${words.replaceAll(' ', '|')})${after}`)

/** The first rule that matches wins. */
const TOKENIZER: languages.IMonarchLanguage['tokenizer'] = {
  root: [
    [/\/\/[@]version=\d+/, 'comment.version'],
    [/\/\/.*$/, 'comment'],
    [/#[\da-fA-F]{6,8}\b/, 'constant.color'],
    [/"""/, 'string', '@tripleDouble'],
    [/'''/, 'string', '@tripleSingle'],
    [/"[^"]*"/, 'string'],
    [/'[^']*'/, 'string'],
    [/\d+(?:\.\d+)?/, 'number'],
    [oneOf('if else for to by while switch var varip import export type method not and or'), 'keyword'],
    [oneOf('true false na'), 'constant.language'],
    [oneOf('int float bool string color label line box table series simple const'), 'type'],
    [oneOf('ta math str array matrix chart input strategy request log', '\\.\\w+'), 'support.function'],
    [oneOf(BARE_FUNCTIONS, '(?=\\s*\\()'), 'support.function'],
    [oneOf(BUILTIN_VARIABLES.join(' ')), 'type.identifier'],
    [oneOf('shape location size plot hline', '\\.\\w+'), 'constant'],
    [/[a-zA-Z_]\w*(?=\s*\([^)]*\)\s*=>)/, 'entity.name.function'],
    [/[a-zA-Z_]\w*/, 'identifier'],
    [/:=|[-+*/%]=/, 'operator.assignment'],
    [/==|!=|>=|<=|[<>]/, 'operator.comparison'],
    [/=>/, 'operator.arrow'],
    [/\?/, 'operator.ternary'],
    [/[-+*/%]/, 'operator'],
    [/=/, 'operator.assignment'],
    [/[(),[\].:;]/, 'delimiter'],
  ],
  tripleDouble: [
    [/"""/, 'string', '@pop'],
    [/[^"]+|"/, 'string'],
  ],
  tripleSingle: [
    [/'''/, 'string', '@pop'],
    [/[^']+|'/, 'string'],
  ],
}

/**
 * Each two-character text is split into its opening and closing half, so "[]" gives "[" and "]".
 */
const PAIRS = ['()', '[]', "''", '""'].map((pair) => ({ open: pair[0]!, close: pair[1]! }))

const CONFIGURATION: languages.LanguageConfiguration = {
  comments: { lineComment: '//' },
  brackets: [
    ['(', ')'],
    ['[', ']'],
  ],
  autoClosingPairs: PAIRS,
  surroundingPairs: PAIRS,
  indentationRules: {
    increaseIndentPattern: /^\s*(?:if|else|for|while|switch|type|method|\w+\s*\([^)]*\)\s*=>)\s*$/,
    decreaseIndentPattern: /^\s*else\b/,
  },
}

/**
 * The id has to be registered before the tokenizer and the configuration, which Monaco refuses for
 * an unknown language.
 */
export function registerPineLanguage(): void {
  // Monaco adds up providers, so a second run would show every suggestion twice.
  if (languages.getLanguages().some(({ id }) => id === PINE_LANGUAGE_ID)) return
  languages.register({ id: PINE_LANGUAGE_ID })
  languages.setMonarchTokensProvider(PINE_LANGUAGE_ID, { tokenizer: TOKENIZER })
  languages.setLanguageConfiguration(PINE_LANGUAGE_ID, CONFIGURATION)

  languages.registerCompletionItemProvider(PINE_LANGUAGE_ID, {
    triggerCharacters: ['.'],
    provideCompletionItems(model, position) {
      const { word, startColumn, endColumn } = model.getWordUntilPosition(position)
      // For "x = ta.sm" with the cursor at the end, the word "sm" starts in column 8, so `before`
      // is the first 7 characters, "x = ta.".
      const before = model.getLineContent(position.lineNumber).slice(0, startColumn - 1)
      // The kind must be a key of Monaco's enum, as it is looked up by name. The snippet rule
      // makes the placeholders into tab stops, and the range replaces only the typed word, leaving
      // "ta." in place.
      const suggestions = completionsAt(before, word).map(({ kind, documentation, ...item }) => ({
        ...item,
        kind: languages.CompletionItemKind[kind],
        documentation: documentation && { value: documentation },
        insertTextRules: languages.CompletionItemInsertTextRule.InsertAsSnippet,
        range: rangeOf(position.lineNumber, startColumn, endColumn),
      }))
      return { suggestions }
    },
  })

  languages.registerHoverProvider(PINE_LANGUAGE_ID, {
    provideHover(model, position) {
      const word = model.getWordAtPosition(position)
      const line = model.getLineContent(position.lineNumber)
      // Monaco's word stops at a dot, so the text before it is passed along to recover "ta.sma"
      // from "sma".
      const hover = word && hoverAt(line.slice(0, word.endColumn - 1), line.slice(word.endColumn - 1))
      if (!hover) return undefined
      // A start offset of 4 becomes column 5, so the highlight spans the module and the name.
      return {
        range: rangeOf(position.lineNumber, hover.startOffset + 1, word.endColumn),
        contents: [{ value: hover.text }],
      }
    },
  })

  languages.registerSignatureHelpProvider(PINE_LANGUAGE_ID, {
    signatureHelpTriggerCharacters: ['(', ','],
    signatureHelpRetriggerCharacters: [','],
    provideSignatureHelp(model, { lineNumber, column }) {
      const value = signatureHelpAt(model.getLineContent(lineNumber).slice(0, column - 1))
      // Monaco expects a disposable result. Nothing is held here, so its `dispose` does nothing.
      return value && { value, dispose() {} }
    },
  })
}

function rangeOf(line: number, startColumn: number, endColumn: number) {
  return { startLineNumber: line, endLineNumber: line, startColumn, endColumn }
}
