// The words of a text that say something, with what stands between them.
import { withNames } from './namesInText.ts'
import { SILENT, withGoals, withSmallWords } from './smallWords.ts'
import { isThing, type Role, type Word } from '#local-services/operations/agent/requests/reading/words/Word.ts'

export const GAPS = { none: 0, blank: 1, and: 2, comma: 3, link: 4, end: 5 } as const
export type Gap = (typeof GAPS)[keyof typeof GAPS]

export interface Said extends Word {
  /** What stands between the word and the one before it. */
  gap: Gap
  /** Behind "no, sorry" or 不对. */
  isCorrection?: boolean
}

const GAP_OF: Partial<Record<Role, Gap>> = { and: GAPS.and, stop: GAPS.comma, link: GAPS.link }
/** They need no blanks, so that one may stand between two requests. */
const EASTERN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u

export function saidIn(words: readonly Word[], text: string): Said[] {
  const blank = EASTERN.test(text) ? GAPS.blank : GAPS.none
  const said: Said[] = []
  let [gap, isCorrection, isTakenBack]: [Gap, boolean, boolean] = [GAPS.none, false, false]
  for (const word of withGoals(withNames(withSmallWords(words)))) {
    const next = gapOf(word, said.at(-1), blank)
    const isFirst = said.length === 0 || gap >= GAPS.comma
    if (next !== undefined) {
      gap = Math.max(gap, next) as Gap
      const denied = next >= GAPS.comma ? deniedAtEnd(said) : 0
      if (denied > 0) {
        said.length -= denied
        ;[gap, isCorrection] = [GAPS.link, true]
      }
    }
    // 最后切到周线 ends a list of requests.
    else if (isFirst && word.others?.some(({ role }) => role === 'link')) gap = GAPS.link
    // "Or above 2200" goes on with the last answer.
    else if (word.role === 'or' && said.length === 0) gap = GAPS.and
    else if (word.role === 'oops') [gap, isCorrection, isTakenBack] = [GAPS.link, true, word.value === '.']
    else if (word.others || !SILENT.has(word.role)) {
      said.push({ ...word, gap, isCorrection })
      ;[gap, isCorrection] = [GAPS.none, false]
    }
  }
  // "Add the RSI, never mind", but not "delete it, the line I mean"
  if (isCorrection && isTakenBack)
    said.push({ role: 'oops', value: '', start: text.length, end: text.length, gap, isCorrection })
  return said
}

function gapOf({ role, value }: Word, before: Said | undefined, blank: Gap): Gap | undefined {
  // A blank behind a verb may end a request in Korean, and does in Japanese: 나누고 왼쪽은, 線を引いて RSIを消して
  if (role === 'space' && before?.side === 'behind') return blank === GAPS.none ? GAPS.blank : GAPS.comma
  if (role === 'space') return blank
  return role === 'stop' && value === 'end' ? GAPS.end : GAP_OF[role]
}

/** How many words before a pause only deny: "no, 50" and "not the MACD, the RSI" begin with a correction. */
function deniedAtEnd(said: readonly Said[]): number {
  const [not, last] = said.slice(-2)
  const isFirst = (word: Said) => word === said[0] || word.gap >= GAPS.comma
  if (not && last && not.value === 'is' && isFirst(not) && isThing(last)) return 2
  const only = said.at(-1)
  return only?.role === 'not' && isFirst(only) ? 1 : 0
}
