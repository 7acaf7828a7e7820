// What a question leaves out because an earlier one has said it: "And yesterday?"
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import type { Answering } from './Answering.ts'
import { withoutDates } from './datesInQuestion.ts'
import { withIndicatorCodes } from './indicatorNames.ts'
import { namesInQuestion, withoutTopics } from './namesInQuestion.ts'
import { takeTimeframe } from './timeframesInQuestion.ts'
import { findTopic } from './topics.ts'

/** "And the volume?", "那茅台呢". */
const GOES_ON =
  /^\s*(?:and|also|what about|how about|what of)\b|^\s*(?:那么?|那麼|还有|還有)\s*[^，。]{1,12}呢?[？?\s]*$|^[^，。]{1,12}呢[？?\s]*$|^\s*(?:では|じゃあ)|^\s*(?:그럼|그러면)/i
/** "No, I meant last week", "No, 2200", "不对，我问的是昨天". What follows takes the place of what was understood. */
const CORRECTS =
  /^\s*(?:(?:no|nope|sorry)[\s,.!]+)?i (?:meant|mean|was asking about|asked about)\b\s*(?=\S)|^\s*(?:no|nope|sorry)[\s,.!]+(?=\d[\d.,]*k?\W*$)|^\s*(?:(?:不[对對是]|错了|錯了)[，,。！!\s]+(?:我?(?:问|問|说|說|指)的是|(?:应该|應該)?是)?|我(?:问|問|说|說|指)的是)\s*(?=\S)|^\s*(?:いや|いいえ|違います)[、。]\s*(?=\S)|^\s*(?:아니요?|아뇨)[,. ]+(?=\S)/i
/** "No, MACD": the indicator alone takes the place of the one before. */
const NO = /^\s*(?:(?:no|nope|sorry)\b|不)[\s,.!，。！]+(?:the )?/i
const MAX_LOOKED_BACK = 5

/**
 * Returns the question with what it takes from those before it: what is asked, of which instrument, and for which days.
 * Each of these that it names itself takes the place of the earlier one.
 */
export function completeQuestion({ question, reading }: Answering): string {
  if (!leavesOut(question)) return question
  const { catalogue } = reading.markets
  const asked = reading.earlierTurns().slice(-MAX_LOOKED_BACK)
  const earlier = asked.reduce<string | undefined>(
    (before, turn) => (before && leavesOut(turn.question) ? joinQuestions(turn.question, before) : turn.question),
    undefined,
  )
  return earlier === undefined ? question : joinQuestions(question, earlier)

  function joinQuestions(written: string, before: string): string {
    const next = withoutCorrection(written)
    const timeframe = takeTimeframe(next)
    const earlier = timeframe.timeframe === undefined ? before : takeTimeframe(before).rest
    // "And the weekly chart?" asks the same of another timeframe.
    const asksAnew = findTopic(timeframe.rest) !== undefined
    const kept = asksAnew ? withoutTopics(earlier) : earlier
    const { names } = namesInQuestion(next, catalogue)
    const others = names.length > 0 ? namesInQuestion(before, catalogue).names : []
    const rest = others.reduce((text, name) => text.replaceAll(name, ' '), kept)
    // On a line of its own, a timeframe alone would ask how the chart stands.
    return `${next}${asksAnew ? '\n' : ' '}${withoutDates(next) === next ? rest : withoutDates(rest)}`
  }
}

/** "No, I meant MACD" after "Add RSI": what is corrected was done, and nothing was told. */
export function correctsRequest({ question, reading }: Answering): boolean {
  if (!CORRECTS.test(question) && !namesOtherIndicator(question)) return false
  const last = reading.earlierTurns().at(-1)
  return last !== undefined && turnActions(last).length > 0 && !last.answer.interpretation.includes('[ref-')
}

function namesOtherIndicator(question: string): boolean {
  const named = withIndicatorCodes(question.replace(NO, '')).replace(/\W+$/, '')
  return NO.test(question) && INDICATOR_META_MAP.has(named.toUpperCase())
}

/** "No, I meant 2200" without what says that it is a correction. */
export function withoutCorrection(question: string): string {
  return question.replace(CORRECTS, '')
}

function leavesOut(question: string): boolean {
  return GOES_ON.test(question) || CORRECTS.test(question) || !/[\p{L}\d]/u.test(withoutDates(question))
}
