// Words that were typed wrongly. Only a question that says little else is corrected.
import { readingOf } from '#local-services/operations/agent/tools/findInstruments.ts'

/** Long enough that no other word is one slip away from them. */
const LATIN = [
  'volume',
  'support',
  'resistance',
  'average',
  'earnings',
  'revenue',
  'dividend',
  'industry',
  'industries',
  'indicator',
  'pattern',
  'patterns',
  'compare',
  'watchlist',
  'backtest',
  'valuation',
  'summary',
  'trendline',
  'trend',
  'stand',
  'price',
]
/** What requests say in all their kinds. A wrong one would leave the request without its verb. */
const OF_REQUESTS = new Set(
  'open|hide|show|close|clear|remove|delete|cancel|pause|resume|switch|start|chart|alert|alerts|notify|daily|weekly|monthly|indicator|indicators|bollinger|average|averages|drawing|drawings|watchlist|group|logarithmic'.split(
    '|',
  ),
)
/** These are words themselves. */
const OTHER_WORDS = /^(?:alter|alters|weakly|clean|remote)$/
const SMALL_WORD = /(?<![\w.@-])[a-z]{4,}(?![\w@-])/g
/** A capital letter within a sentence begins a name. */
const LATIN_WORD = /(?<=^\s*)[A-Z][a-z]{4,}|\b[a-z]{5,}/g
/** Words that nothing else sounds like. Most wrong characters sound like the right ones. */
const CHINESE =
  '成交量|成交额|换手率|市盈率|市净率|支撑位|阻力位|压力位|关键位|趋势线|龙虎榜|自选股|净利润|布林带|收盘价|涨跌幅|均线|走势|涨停|跌停|财报|持仓'.split(
    '|',
  )
const HAN_RUN = /\p{Script=Han}{2,}/gu
/** Characters. A longer question says enough besides, and sounding out all of its words would hold up everybody. */
const MAX_LENGTH = 200
const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u

let byReading: Map<string, string> | undefined

/** Puts a known word in the place of one that sounds like it, or that differs from it by one slip. */
export function correctSpelling(question: string): string {
  if (question.length > MAX_LENGTH) return question
  const corrected = question.replaceAll(LATIN_WORD, (word) => {
    return LATIN.find((right) => isOneSlip(word.toLowerCase(), right)) ?? word
  })
  return KANA.test(corrected) ? corrected : corrected.replaceAll(HAN_RUN, correctRun)
}

/** "don`t" and "don´t", whose accent has become a space and a mark. What must not be done depends on it. */
const ACCENT_IN_NOT = /(?<=\b[a-z]+n)(?:`| \u0301)(?=t\b)/gi

/**
 * Corrects the words of a request, such as "hdie" and "opne". `note` is told of each. Only slips that make no other word count:
 * two letters that have changed places, one typed twice, and in longer words one that is missing or a wrong vowel.
 */
export function correctRequest(question: string, note: (right: string, written: string) => void): string {
  return question.replaceAll(ACCENT_IN_NOT, "'").replaceAll(SMALL_WORD, (word) => {
    if (OF_REQUESTS.has(word) || OTHER_WORDS.test(word)) return word
    const right = [...OF_REQUESTS].find((known) => word[0] === known[0] && isSlipOfRequest(word, known))
    if (right) note(right, word)
    return right ?? word
  })
}

function isSlipOfRequest(word: string, right: string): boolean {
  if (!isOneSlip(word, right)) return false
  if (word.length > right.length)
    return /(.)\1/.test(word) && word.replace(/(.)\1/, '$1') === right.replace(/(.)\1/, '$1')
  const isMoved = lettersOf(word) === lettersOf(right)
  if (isMoved || right.length < 5) return isMoved
  return word.length < right.length
    ? right.length > 5
    : word.replaceAll(/[aeiouy]/g, '') === right.replaceAll(/[aeiouy]/g, '')
}

function lettersOf(word: string): string {
  return word.split('').toSorted().join('')
}

function correctRun(run: string): string {
  byReading ??= new Map(CHINESE.map((word) => [readingOf(word), word]))
  for (const [reading, right] of byReading) {
    for (let start = 0; start + right.length <= run.length; start++) {
      const part = run.slice(start, start + right.length)
      if (part !== right && readingOf(part) === reading) return run.replace(part, right)
    }
  }
  return run
}

/** One letter is missing, doubled or wrong, or two have changed places. */
function isOneSlip(word: string, right: string): boolean {
  if (word === right || Math.abs(word.length - right.length) > 1) return false
  let start = 0
  while (start < word.length && word[start] === right[start]) start++
  const [one, other] = [word.slice(start), right.slice(start)]
  return (
    one.slice(1) === other.slice(1) ||
    one.slice(1) === other ||
    one === other.slice(1) ||
    (one[0] === other[1] && one[1] === other[0] && one.slice(2) === other.slice(2))
  )
}
