// "And explain it", behind a request.
import { saysOnly } from '#local-services/operations/agent/requests/reading/saysOnly.ts'
import { ASKS_MEANING } from './topicWords.ts'
import { anyWord, holdsAny } from './words.ts'

/** "Tell me whether the price is above it", but not "… and how is it doing?", which asks about the instrument. */
export function asksOfIndicator(text: string): boolean {
  return OF_INDICATOR.test(text)
}
const OF_INDICATOR =
  /\b(?:its|their) (?:\w+ )?(?:values?|readings?)\b|\b(?:above|below|over|under|in|near|from|touch\w*|cross\w*) (?:it|them)\b|[在离]它|它们?(?:的(?:数?值|读数)|(?:现在|目前|当前)?是?多少(?!钱))|それ(?:の値|より|の[上下])|그[거것](?:의 값|보다)/i

const INDICATORS = anyWord('指标|indicators|インジケーター|指標|지표|인디케이터')

const EXPLAINS =
  /\b(?:explain|describe|tell me|what|they|each|both)\b|告诉我|说说|讲讲|解释|说明|介绍|(?:それ|これ)(?:ら|ぞれ)?|説明|解説|각각|설명/gi

export function asksMeaning(text: string): boolean {
  return holdsAny(text, ASKS_MEANING) && saysOnly(text, ASKS_MEANING, EXPLAINS, INDICATORS)
}
