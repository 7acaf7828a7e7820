// What questions want to know of their words: whether they say anything beside those that are known already.
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { withoutNames } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { withoutWords } from '#local-services/operations/agent/answerer/question/words.ts'
import { segmentsOf } from './segments.ts'
import type { Role, Word } from './words/Word.ts'

const BETWEEN: readonly Role[] = ['space', 'stop', 'and', 'link', 'drop', 'ending', 'object', 'to']
const AROUND = new Set<Role>([...BETWEEN, 'also', 'all', 'both', 'it', 'chart', 'just', 'can', 'ask', 'some'])
const NAMING = new Set<Role>([
  ...BETWEEN,
  'instrument',
  'indicator',
  'indicators',
  'timeframe',
  'number',
  'length',
  'period',
])
const OF_ANALYSES = new Set<Role>([...BETWEEN, 'analysis', 'analysisPart', 'word'])

const wordsOf = (text: string): Word[] => segmentsOf(text).flatMap(({ words }) => words)

/** Whatever else a text says may narrow what it asks, or name something else. */
export function saysOnly(text: string, ...known: readonly RegExp[]): boolean {
  return wordsOf(withoutWords(text, ...known)).every(({ role }) => AROUND.has(role))
}

export function withoutVerbs(text: string): string {
  const verbs = wordsOf(text).filter(({ role }) => role === 'verb')
  return verbs.reduce((rest, { start, end }) => rest.slice(0, start) + ' '.repeat(end - start) + rest.slice(end), text)
}

/** Whether a text is nothing but the name of an instrument, an indicator or a timeframe, with or without numbers. */
export function isNameAlone(text: string, catalogue: Catalogue): boolean {
  return wordsOf(withoutNames(text, catalogue)).every(({ role }) => NAMING.has(role))
}

export function isAnalysisAlone(text: string): boolean {
  const words = wordsOf(text)
  return words.some(({ role }) => role.startsWith('analysis')) && words.every(({ role }) => OF_ANALYSES.has(role))
}

/** "Never mind", when there is nothing to take back. */
export function isTakingBackAlone(text: string): boolean {
  const words = wordsOf(text)
  return (
    words.some(({ role }) => role === 'oops') && words.every(({ role }) => role === 'oops' || BETWEEN.includes(role))
  )
}

/** Whether a text forbids a change or only asks about it. */
export function wantsNothing(text: string): boolean {
  return wordsOf(text).some(({ role }) => role === 'ask' || role === 'not' || role === 'forbid')
}

/** "…, except the 20" */
export function spares(text: string): boolean {
  return wordsOf(text).some(({ role }) => role === 'except')
}
