// What completion, hover and signature help say at a place in a line. Offsets count characters from the line's start.
import { getLocale, t } from '#app/i18n/i18n.ts'
import {
  findPineFunction,
  FUNCTIONS_BY_MODULE,
  shortNameOf,
  type DocText,
  type PineFunctionDoc,
} from '#pine/reference/functionTable.ts'

/**
 * None of these words needs a module name, so completion offers them only where no namespace
 * stands before the dot.
 */
const KEYWORDS = 'if else for to by while switch var varip true false na and or not import export type method'.split(
  ' ',
)
const TYPE_KEYWORDS = 'int float bool string color label line linefill box table series simple input const'.split(' ')
/**
 * The tokenizer colours these same names, so a name added here is both offered and highlighted.
 */
export const BUILTIN_VARIABLES =
  'open high low close volume time hl2 hlc3 ohlc4 bar_index last_bar_index timenow'.split(' ')

/**
 * The keys are whole namespaces and the members are bare names. "syminfo" with "ticker" is offered
 * as "ticker", and its detail reads "syminfo.ticker".
 */
const NAMESPACE_VARIABLES = new Map([
  ['syminfo', ['ticker', 'tickerid']],
  ['timeframe', ['period', 'multiplier']],
  ['barstate', ['islast', 'isconfirmed', 'isnew']],
])
/**
 * The set merges a namespace that both tables know, and the filter drops the empty key, under
 * which the function table keeps the functions without a module.
 */
const NAMESPACES = [...new Set([...FUNCTIONS_BY_MODULE.keys(), ...NAMESPACE_VARIABLES.keys()])].filter(Boolean)

/** A line may be very long, and no name is. */
const MAX_NAME_LENGTH = 200
/**
 * Takes the dotted name that ends the text: "plot(ta.sma" gives "ta.sma". A trailing dot or
 * bracket gives no match, so callers cut it off first.
 */
const NAME_AT_END = /[A-Za-z_]\w*(?:\.\w+)*$/

interface PineCompletion {
  label: string
  kind: 'Keyword' | 'TypeParameter' | 'Variable' | 'Module' | 'Function'
  /** A snippet. */
  insertText: string
  detail?: string
  /**
   * Markdown, as the completion provider wraps it for the editor.
   */
  documentation?: string
}

/** `before` is the line up to the word that is being typed. */
export function completionsAt(before: string, word: string): PineCompletion[] {
  // For "x = ta." the dot is cut off and "ta" remains. After something that is no name, as in
  // "1.", there is no namespace and the general list below is used.
  const namespace = before.endsWith('.') ? nameAtEnd(before.slice(0, -1)) : undefined
  if (namespace) {
    // The table is read by the first part of the name, and the prefix filter then narrows to the
    // full namespace. An unknown namespace yields an empty list, not the keywords. The typed word
    // plays no part in this branch.
    const docs = FUNCTIONS_BY_MODULE.get(namespace.split('.')[0]!) ?? []
    const members = NAMESPACE_VARIABLES.get(namespace) ?? []
    return [
      ...docs
        .filter(({ name }) => name.startsWith(`${namespace}.`))
        .map((doc) => offer(doc, doc.name.slice(namespace.length + 1))),
      ...plain('Variable', members).map((item) => ({ ...item, detail: `${namespace}.${item.label}` })),
    ]
  }
  // An empty word keeps every item, since each label starts with it. The table must have an entry
  // under the empty key, or this throws.
  return [
    ...plain('Keyword', KEYWORDS),
    ...plain('TypeParameter', TYPE_KEYWORDS),
    ...plain('Variable', BUILTIN_VARIABLES),
    ...plain('Module', NAMESPACES),
    ...FUNCTIONS_BY_MODULE.get('')!.map((doc) => offer(doc, shortNameOf(doc))),
  ].filter(({ label }) => label.toLowerCase().startsWith(word.toLowerCase()))
}

/** `after` is the rest of the line, from the end of the word under the pointer. */
export function hoverAt(upToWordEnd: string, after = ''): { startOffset: number; text: string } | undefined {
  const name = nameAtEnd(upToWordEnd) ?? ''
  const doc = findPineFunction(name)
  // "sma(" means "ta.sma", but the price "close" is not "strategy.close", nor a script's own "length" "str.length".
  if (doc?.name !== name && !after.trimStart().startsWith('(')) return undefined
  // The offset covers the module too: for "x = ta.sma" the text has 10 characters and the name 6,
  // so the hover starts at 4.
  return doc && { startOffset: upToWordEnd.length - name.length, text: hoverTextOf(doc) }
}

/**
 * Walks back from the cursor to the bracket that is still open, counting the commas on its own
 * level. In "ta.sma(close, ta.ema(x, 2), " the inner call raises the depth to 1, so its comma is
 * skipped and the count is 2.
 */
export function signatureHelpAt(beforeCursor: string) {
  let depth = 0
  let argumentCount = 0
  let offset = beforeCursor.length - 1
  for (; offset >= 0 && !(beforeCursor[offset] === '(' && depth === 0); offset--) {
    const character = beforeCursor[offset]
    if (character === ')') depth++
    else if (character === '(') depth--
    else if (character === ',' && depth === 0) argumentCount++
  }
  // An offset of -1 means that no call is open. Trimming lets "sma (" find its name as well.
  const doc = offset < 0 ? undefined : findPineFunction(nameAtEnd(beforeCursor.slice(0, offset).trimEnd()) ?? '')
  if (!doc) return undefined
  const parameters = doc.params.map(({ name, type, optional, isNameOnly, defaultValue, description }) => ({
    label: name + (isNameOnly ? '=' : optional ? '?' : ''),
    documentation: [
      t('scriptingUi.hover.paramType', { type }),
      defaultValue && t('scriptingUi.hover.paramDefault', { default: defaultValue }),
      description && localized(description),
    ]
      .filter(Boolean)
      .join(' · '),
  }))
  // The count is held within the parameters: three commas in a call with two parameters still mark
  // index 1, and a call with none gives 0 instead of -1.
  return {
    signatures: [{ label: doc.signature, documentation: localized(doc.description), parameters }],
    activeSignature: 0,
    activeParameter: Math.max(0, Math.min(argumentCount, parameters.length - 1)),
  }
}

function nameAtEnd(text: string): string | undefined {
  // Only the tail is searched, which bounds the work of the expression on a long line.
  return NAME_AT_END.exec(text.slice(-MAX_NAME_LENGTH))?.[0]
}

function localized(text: DocText): string {
  return getLocale().startsWith('zh') ? text.zh : text.en
}

function plain(kind: PineCompletion['kind'], labels: readonly string[]): PineCompletion[] {
  // The text is inserted as a snippet too, so a label must not hold a "$" that the snippet syntax
  // would read.
  return labels.map((label) => ({ label, kind, insertText: label }))
}

/**
 * Only required parameters become tab stops: "source" and "length" give "sma(${1:source},
 * ${2:length})". A variable is inserted without brackets.
 */
function offer(doc: PineFunctionDoc, label: string): PineCompletion {
  const required = doc.params.filter(({ optional }) => !optional)
  const placeholders = required.map(({ name }, index) => `\${${index + 1}:${name}}`)
  return {
    label,
    kind: doc.isVariable ? 'Variable' : 'Function',
    insertText: doc.isVariable ? label : `${label}(${placeholders.join(', ')})`,
    detail: doc.signature,
    documentation: hoverTextOf(doc),
  }
}

/** Markdown. */
function hoverTextOf({ signature, description, params, returns }: PineFunctionDoc): string {
  // Keeps a type such as "array<float>" from being read as an HTML tag, and underscores or stars
  // from turning into emphasis.
  const escape = (text: string) => text.replace(/[<*_]/g, '\\$&')
  const rows = params.map(({ name, optional, type, defaultValue = '-', description: meaning }) => {
    const cells = [
      `\`${name}\`${optional ? '?' : ''}`,
      escape(type),
      defaultValue,
      meaning ? escape(localized(meaning)) : '-',
    ]
    return `| ${cells.join(' | ')} |`
  })
  // The empty first row matters: Markdown needs a blank line between the description and the
  // table.
  const table = ['', t('scriptingUi.hover.paramTableHeader'), t('scriptingUi.hover.paramTableDivider'), ...rows]
  return [
    '```pine',
    signature,
    '```',
    '',
    escape(localized(description)),
    ...(rows.length > 0 ? table : []),
    '',
    t('scriptingUi.hover.returns', { returns: escape(returns) }),
  ].join('\n')
}
