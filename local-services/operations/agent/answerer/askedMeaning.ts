// "And explain it": what a question is about that leaves its subject to the request before.
import { withIndicatorNames } from './spokenIndicatorNames.ts'
import type { Answering } from './Answering.ts'
import type { Clause } from './requests/clauses.ts'
import { findDrawingType } from './requests/drawingsInRequest.ts'
import { INDICATORS } from './requests/indicatorRequests.ts'
import { indicatorsNamedIn } from './requests/indicatorsInRequest.ts'
import { listedInstrumentsIn } from './requests/instrumentsInRequest.ts'
import { ALL_VERBS, saysOnly } from './requests/verbs.ts'
import { ASKS_MEANING } from './topicWords.ts'
import { holdsAny, withoutWords } from './words.ts'
import { analysesIn, chartTypeIn } from './requests/chartChoicesInRequest.ts'

/** "Add RSI and explain it" asks what the RSI means, and "add BTC to my watchlist, how is it doing" about BTC. */
export function questionsAbout(answering: Answering, text: string, { text: before, guesses }: Clause): string[] {
  const { kind } = guesses[0]!
  const ids = indicatorsNamedIn(withIndicatorNames(before), answering.reading.request.indicators)
  const instrumentIds = ids.length > 0 ? [] : listedInstrumentsIn(answering, before)
  const names = instrumentIds.map((id) => answering.instrument(id)?.displaySymbol).join(', ')
  if (ids.length > 0 && asksOfIndicator(text)) {
    const indicator = withoutWords(before, ...ALL_VERBS).replace(/\bof (?=\d)|[\s.。!！?？]+$/gi, '')
    return [
      text.replace(/\b(?:its|their)\b/i, `${indicator}'s`).replace(/\b(?:it|them)\b|它们?|それ|그거|그것/i, indicator),
    ]
  }
  if (!asksMeaning(text) || (names && WHAT.test(text)))
    return [names && ABOUT_IT.test(text) ? `${names} ${text}` : text]
  if (/\bchart\b/i.test(text)) return ['How is the chart doing?']
  if (ids.length > 0) return ids.map((id) => `What does ${id} mean?`)
  if (kind === 'question') return [text]
  if (kind === 'analysis.show') return [`What does ${analysesIn(before).wanted[0]} say?`]
  const type = kind === 'chart.type' && chartTypeIn(before, { isAsked: true })
  const named = /^(?:settings|panel|chart\.view)$/.test(kind) && withoutWords(before, ...ALL_VERBS)
  // A line at a price is where support or resistance may lie.
  const drawn = kind.startsWith('draw') && (LESSONS[findDrawingType(before) ?? ''] ?? 'support')
  const lesson = (type && (LESSONS[type] ?? type)) || named || drawn || LESSONS[kind.split('.')[0]!]
  return [lesson ? `What does ${lesson} mean?` : `How is ${names || 'the chart'} doing?`]
}
/** By what the help tells of them. */
const LESSONS: Partial<Record<string, string>> = {
  alert: 'a price alert',
  hollow: 'a candle',
  replay: 'a replay',
  trendLine: 'a trend line',
  fibRetracement: 'a Fibonacci retracement',
  rectangle: 'a rectangle',
}
const WHAT = /\bwhat\b|什么|何|뭐/i
const ABOUT_IT = /\bit(?:s|['’]s)?\b|^\W*(?:explain|解释|説明|설명)|它|それ|그거|그것/i

/** "Tell me whether the price is above it", but not "… and how is it doing?", which asks about the instrument. */
export function asksOfIndicator(text: string): boolean {
  return OF_INDICATOR.test(text)
}
const OF_INDICATOR =
  /\b(?:its|their) (?:\w+ )?(?:values?|readings?)\b|\b(?:above|below|over|under|in|near|from|touch\w*|cross\w*) (?:it|them)\b|[在离]它|它们?(?:的(?:数?值|读数)|(?:现在|目前|当前)?是?多少(?!钱))|それ(?:の値|より|の[上下])|그[거것](?:의 값|보다)/i

/** Begins such a question behind a request: "Add OBV and MACD, | explain them". */
export const EXPLAINS =
  /\b(?:just )?(?:explain|describe|tell me (?:what|how)|what)\b|(?:告诉我|说说|讲讲)(?=[它这什怎是])|解释|说明|介绍|它们?(?=是|怎)|(?:(?:それ|これ)(?:ら|ぞれ)?[のがを]?)?(?:説明|解説|意味)|각각|(?<![가이은는을를지] )(?:설명|무슨|뭔지)/gi

export function asksMeaning(text: string): boolean {
  return holdsAny(text, ASKS_MEANING) && saysOnly(text, ASKS_MEANING, INDICATORS)
}
