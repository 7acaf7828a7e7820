// Whether a question asks for the one day, week or month on which something was greatest.
import type { BarInterval } from '#packages/core/wire/bars.ts'

/**
 * "哪天涨得最多", "最高价是哪天", "涨幅最大的一天", "单日最大跌幅", "which day fell the most", "the day with the highest volume", "its best day",
 * "the biggest one-day drop".
 */
const ASKED = [
  /哪一?(?:天|日|周|个?月)[^，。]*(?:最[多大高低好差强弱猛惨狠]|[涨跌]得)/,
  /最[多大高低好差强弱猛惨狠][^，。]{0,8}?(?:哪一?(?:天|日|周|个?月)|什么时候)/,
  /最[多大高低好差强弱猛惨狠]的?(?:一|那|是哪)一?(?:天|日|周|个月)/,
  /单[日周月]最[大高]|最大单[日周月]/,
  /最[多大高低好差强弱猛惨狠]的(?:月份?|周|交易日)[？?\s]*$/,
  /\b(?:which|what) (?:day|week|month)\b.*\b(?:most|best|worst|highest|lowest|biggest|largest|strongest|weakest)\b/i,
  /\bwhen (?:was|did)\b.*\b(?:highest|lowest|high|low|peak|most)\b/i,
  /\b(?:best|worst|biggest|largest|strongest|weakest|busiest|most active)(?: (?:one|single))?[ -](?:day|week|month)\b/i,
  /\b(?:biggest|largest|worst|best|steepest|sharpest) (?:drop|fall|loss|decline|gain|rise|jump|move)\b/i,
  /\b(?:day|week|month) with the (?:most|highest|lowest|biggest|largest)\b/i,
  /(?:最も|一番)[^、。]*[たい][日周週月](?!足)/,
  /가장 [^,.]*(?:날|(?:주|달)(?![가-힣]{2}))/,
]
const CLAUSE_END = /[，,。；;？?！!]|\band (?:how|what|where)\b/i
const UNITS: [RegExp, BarInterval][] = [
  [/[天日날]|day/i, '1d'],
  [/[周週주]|week/i, '1w'],
  [/[月달]|month/i, '1mo'],
]
interface AskedExtreme {
  /** The words that ask for it. */
  written: string
  /** The part of the question that says what was greatest. */
  clause: string
  interval: BarInterval
}

export function extremeBarIn(question: string): AskedExtreme | undefined {
  for (const clause of question.split(CLAUSE_END)) {
    const written = ASKED.map((words) => words.exec(clause)?.[0]).find(Boolean)
    if (written === undefined) continue
    // "Which day of last month" asks for a day.
    const [first] = UNITS.map(([words, interval]) => ({ at: written.search(words), interval }))
      .filter(({ at }) => at >= 0)
      .toSorted((one, other) => one.at - other.at)
    return { written, clause, interval: first?.interval ?? '1d' }
  }
  return undefined
}
