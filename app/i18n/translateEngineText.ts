// The script engine writes most of its messages in simplified Chinese. The Chinese catalogue of `scriptingUi.phrases`
// holds those phrases exactly as the engine writes them, with placeholders where it puts in a name or a number. Its
// parser names the tokens that it missed and met in English, for which the phrases under `syntax…` stand in.
import chinesePhrases from '#locales/scriptingUi/phrases/zh-CN.ts'
import type { Locale } from './locale.ts'

type Phrase = keyof typeof chinesePhrases

/** Returns a phrase in the wanted language, with the values in the places of its placeholders. */
type WritePhrase = (name: Phrase, values: Record<string, string>) => string

const IDEOGRAPH = /[\u3400-\u9fff]/
const PLACEHOLDER = /\{(\w+)\}/g

/** Longest first, because a short phrase may be part of a longer one. */
const PHRASES = Object.entries(chinesePhrases)
  .filter(([name]) => !name.startsWith('syntax'))
  .toSorted(([, a], [, b]) => b.length - a.length)
  .map(([name, phrase]) => ({
    name: name as Phrase,
    pattern: new RegExp(phrase.replace(/[.*+?^$()|[\]\\]/g, '\\$&').replace(PLACEHOLDER, '(?<$1>.{1,300}?)'), 'g'),
  }))

/** "Expected RParen at line 2, column 7, got Newline" */
const WRONG_TOKEN = /Expected (?<expected>.{1,60}?) at line (?<line>\d+), column (?<column>\d+), got (?<found>\w+)/
/** What a script writes into its log may begin with the same word, and stays as it is. */
const VALUE_KINDS = [
  '(?:switch |iterable |start |end |step |argument )?expression',
  'condition',
  'case value',
  'argument',
  'array element',
  'enum member value',
  String.raw`default value for (?:param|field) \S+`,
].join('|')
/** "Expected expression after 'or' at 1:10" and "Expected case value" */
const MISSING_VALUE = new RegExp(
  `Expected (?:${VALUE_KINDS})` +
    String.raw`(?: after '?(?<operator>[^\s']+)'?| after member assignment| in \S+| for named arg)?` +
    String.raw`(?: at (?<line>\d+):(?<column>\d+))?$`,
)
/** These words name no operator. */
const KINDS_OF_OPERATORS = ['assignment', 'comparison']

const TOKEN_PHRASES: Partial<Record<string, Phrase>> = {
  Identifier: 'syntaxName',
  Number: 'syntaxNumber',
  String: 'syntaxText',
  Color: 'syntaxColor',
  Newline: 'syntaxLineEnd',
  Indent: 'syntaxIndentedLine',
  Dedent: 'syntaxBlockEnd',
  EOF: 'syntaxScriptEnd',
  'field declaration (<type> <name>)': 'syntaxField',
}

/** A token that is neither here nor above is a keyword, and written as its name in small letters. */
const SIGNS: Partial<Record<string, string>> = {
  Arrow: '=>',
  Reassign: ':=',
  Eq: '==',
  Neq: '!=',
  Gte: '>=',
  Lte: '<=',
  PlusAssign: '+=',
  MinusAssign: '-=',
  StarAssign: '*=',
  SlashAssign: '/=',
  PercentAssign: '%=',
  Plus: '+',
  Minus: '-',
  Star: '*',
  Slash: '/',
  Percent: '%',
  Assign: '=',
  Gt: '>',
  Lt: '<',
  Question: '?',
  Colon: ':',
  LParen: '(',
  RParen: ')',
  LBracket: '[',
  RBracket: ']',
  Comma: ',',
  Dot: '.',
}

export function translateEngineText(text: string, locale: Locale, write: WritePhrase): string {
  const translated = locale === 'zh-CN' || !IDEOGRAPH.test(text) ? text : translateChinese(text, locale, write)
  return translated.includes('Expected ') ? translateParserText(translated, write) : translated
}

function translateChinese(text: string, locale: Locale, write: WritePhrase): string {
  let translated = text
  for (const { name, pattern } of PHRASES) {
    translated = translated.replace(pattern, (...match) => {
      const groups = match.at(-1)
      return write(name, typeof groups === 'object' ? groups : {})
    })
  }
  if (locale === 'en' || locale === 'ko') translated = translated.replaceAll('）', ')')
  return translated.replace(/\s{2,}/g, ' ').trim()
}

function translateParserText(text: string, write: WritePhrase): string {
  const wrong = WRONG_TOKEN.exec(text)
  const found = wrong ?? MISSING_VALUE.exec(text)
  if (!found) return text
  const { expected, found: met, operator, line, column } = found.groups!
  let message = write('syntaxMissing', {})
  if (wrong) message = write('syntaxExpected', { expected: nameToken(expected!, write), found: nameToken(met!, write) })
  else if (operator && !KINDS_OF_OPERATORS.includes(operator)) message = write('syntaxMissingAfter', { operator })
  return text.replace(found[0], () => (line && column ? write('syntaxPlace', { message, line, column }) : message))
}

function nameToken(type: string, write: WritePhrase): string {
  const phrase = TOKEN_PHRASES[type]
  return phrase ? write(phrase, {}) : `\`${SIGNS[type] ?? type.toLowerCase()}\``
}
