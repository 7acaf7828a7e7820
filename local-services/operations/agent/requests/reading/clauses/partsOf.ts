// Tells what is there from what is to be: in "change it from 9 to 14", the 9 is old.
import { GAPS, type Said } from './saidIn.ts'
import { CHANGING } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
import { has, isThing, type Role, type Word } from '#local-services/operations/agent/requests/reading/words/Word.ts'

/** A word of a clause without its verb. */
export type Part = Said & {
  isOld?: boolean
  /** Only the number of the thing is old: the 14 of "from RSI 14 to 9". */
  isNumberOld?: boolean
  /** Joined to the thing before it by a comma or an "and". */
  isJoined?: boolean
}

/** They only hold a clause together. */
const MARKS = new Set<Role>(['to', 'object', 'just', 'hidden'])
const COUNTED = new Set<Role>(['alerts', 'drawing', 'drawings'])

const isWord = ({ role }: Word) => !MARKS.has(role)
const isCount = ({ role }: Word) => role === 'number' || role === 'length'

/** The words without the marks between them. */
export function partsOf(words: readonly Said[], verbAt: number, verb: string | undefined): Part[] {
  const instead = words.findIndex(({ role }) => role === 'instead')
  const border = CHANGING.has(verb) ? borderOf(words, verbAt) : -1
  const behind = words.slice(Math.max(0, border)).filter(isWord)
  // "RSI to 21 and MACD to 5 35 5", 陽線を緑、陰線を赤に: only the last part has something old.
  const part = words
    .slice(0, border + 1)
    .findLastIndex((word) => word.gap >= GAPS.comma || (word.gap === GAPS.and && isThing(word)))
  const isOld = (word: Word, at: number) => {
    if (instead >= 0) return isReplaced(words, at, instead)
    // 20日60日均线 are two averages.
    const isListed =
      word.role === 'length' && words[at + 1]?.role === 'indicator' && words[at + 1]!.number !== undefined
    return at >= part && at < border && !isListed && (isCount(word) || has(behind, word.role))
  }
  let isJoined = false
  return words.flatMap((word, at): Part[] => {
    if (!CHANGING.has(verb) && isBetween(words, at)) return [{ ...word, role: 'between' }]
    isJoined ||= word.gap >= GAPS.and
    const own = { ...word, isOld: isOld(word, at), isJoined, isNumberOld: at < border && behind.some(isCount) }
    if (isThing(word)) isJoined = false
    return isWord(word) && at !== instead ? [own] : []
  })
}

/** What is old stands before it. */
function borderOf(words: readonly Said[], verbAt: number): number {
  // In 12로 바꾸고 파란색으로, the goal stands before its "to".
  const isMark = (word: Said) => !isWord(word) && word.value !== 'behind'
  const marked = words.findLastIndex((word, at) => isMark(word) && words.slice(at).some(isWord))
  if (marked >= 0) return marked
  // 30は50に
  const [one, other, ...more] = words.filter(isWord)
  const areTwo = more.length === 0 && one?.role === 'number' && other?.role === 'number' && other.gap < GAPS.and
  if (areTwo && has(words, 'to', 'behind')) return words.indexOf(other)
  // "Make the 150 alert 145"
  const counted = words.findIndex(({ role }) => COUNTED.has(role))
  return counted > 0 && words.slice(0, counted).some(isCount) ? counted : verbAt
}

/** "MACD instead of the RSI", RSIの代わりにMACD, MACDをRSIの代わりに */
function isReplaced(words: readonly Said[], at: number, instead: number): boolean {
  if (words[instead]!.value !== 'before') return at > instead
  return at < instead && at > words.findLastIndex(({ role }, place) => role === 'object' && place < instead)
}

const ENDS = new Set<Role | undefined>(['number', 'field', 'days'])

/** The "to" of "mark 1880 to 1920" and of "from the January high to the February low" */
function isBetween(words: readonly Said[], at: number): boolean {
  const isRange = words[at]!.role === 'to' || words[at]!.role === 'object'
  return isRange && ENDS.has(words[at - 1]?.role) && ENDS.has(words[at + 1]?.role)
}
