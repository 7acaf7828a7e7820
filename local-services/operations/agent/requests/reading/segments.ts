// For whoever needs to know what a text forbids, and not all that it asks for.
import { LruMap } from '#packages/core/records/LruMap.ts'
import { cutIntoWords, readableText } from './words/cutIntoWords.ts'
import { isThing, type Word } from './words/Word.ts'

/** A part of a text up to the next pause, or to a word such as "but". */
export interface Segment {
  text: string
  /** Its first character in the text. */
  start: number
  words: readonly Word[]
}

const ASIAN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/** One answer asks some ten times for the words of the same few texts. They depend on nothing else. */
const wordsKnown = new LruMap<string, readonly Word[]>(100)

function wordsOf(text: string): readonly Word[] {
  const words = wordsKnown.get(text) ?? cutIntoWords({ ...readableText(text), names: [], known: new Map() })
  wordsKnown.set(text, words)
  return words
}

/** With `atVerbs`, "hide the RSI and move the legend" has two. */
export function segmentsOf(text: string, { atVerbs = false } = {}): Segment[] {
  const words = wordsOf(text)
  const parts: Word[][] = [[]]
  for (const [at, word] of words.entries()) {
    const isEnd =
      word.role === 'stop' || word.role === 'link' || (atVerbs && word.role === 'and' && isVerbAt(words, at + 1))
    if (isEnd) parts.push([])
    if (word.role !== 'stop') parts.at(-1)!.push(word)
    if (word.role === 'ask' && word.value === '?') parts.push([])
  }
  return parts.flatMap((own) => {
    const [first, last] = [own[0], own.at(-1)]
    return first && last ? { text: text.slice(first.start, last.end), start: first.start, words: own } : []
  })
}

function isVerbAt(words: readonly Word[], at: number): boolean {
  let next = at
  while (words[next]?.role === 'space' || words[next]?.role === 'drop') next++
  return words[next]?.role === 'verb'
}

/** "Don't touch my chart" keeps it as it is. */
const isForbidding = ({ role, value }: Word) =>
  role === 'forbid' || role === 'not' || (role === 'verb' && value === 'keep')
const isVerb = ({ role }: Word) => role === 'verb' || role === 'forbid'

/** Whether something shall not be done: "Don't delete my lines". */
export function forbids(text: string): boolean {
  return segmentsOf(text).some(({ words }) => words.some(isForbidding))
}

/**
 * Whether the words around a quote forbid what it asks for, as in "Please don't add MACD, just tell me what it says". A
 * language model that took only "add MACD" from it may have got it wrong.
 */
export function isForbiddenIn(text: string, quote: string): boolean {
  const from = text.indexOf(quote)
  const segments = segmentsOf(text)
  const at = segments.findLastIndex(({ start }) => start <= from)
  const own = segments[at]
  if (from < 0 || !own) return false
  const to = from + quote.length
  // Only Asian languages deny a verb behind it.
  const isNear = ({ start }: Word) => start < to || ASIAN.test(own.text)
  if (own.words.some((word) => isForbidding(word) && isNear(word))) return true
  // "Don't add RSI, MACD" is a list, and "do not, under any circumstances, delete it" one sentence.
  const hasVerb = own.words.some(isVerb)
  const goesOn = ({ words }: Segment) => (hasVerb ? !words.some(isThing) && !words.some(isVerb) : !words.some(isVerb))
  const before = segments.slice(0, at).toReversed()
  const end = before.findIndex((segment) => !goesOn(segment))
  const joined = hasVerb ? before.slice(0, end < 0 ? undefined : end) : before.slice(0, end < 0 ? undefined : end + 1)
  return joined.some(({ words }) => words.some(isForbidding))
}
