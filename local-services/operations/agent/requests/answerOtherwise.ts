// What becomes of a text that asks for no change, or whose request isn't understood.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { NEXT_LISTED, placeFor, settingsTabIn } from '#local-services/operations/agent/answerer/help/doneElsewhere.ts'
import { NO_ORDERS } from '#local-services/operations/agent/answerer/help/helpTopic.ts'
import { isOrder } from '#local-services/operations/agent/answerer/question/isOrder.ts'
import { UNCLEAR } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import {
  namesExchange,
  unlistedCodesIn,
} from '#local-services/operations/agent/answerer/question/names/unlistedCodes.ts'
import { WELL_KNOWN } from '#local-services/operations/agent/answerer/question/names/wellKnownNames.ts'
import type { ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { ABOUT_ALERT, CAN_DRAW, OTHER_SETTINGS, REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, joinList, type Texts } from '#local-services/operations/api/languages.ts'
import { contextOf } from './reading/contextOf.ts'
import { readRequest } from './reading/readRequest.ts'
import { segmentsOf } from './reading/segments.ts'
import type { RequestReading } from './RequestedAction.ts'
import { SURE_TO_ASK, SURE_AGAINST_WORDS, kindOf } from './partKind.ts'
import { MAX_OFFERS, offersOf } from './offersOf.ts'

/** Below it, a sentence that isn't understood is answered like a question. */
const SURE_TO_WANT = 0.4

/** Beside a question, which may be what all of it is about. */
const SURE_TO_CHANGE = 0.9

const QUOTED: Texts = { 'zh-CN': '「{part}」', 'zh-TW': '「{part}」', en: '"{part}"', ja: '「{part}」', ko: "'{part}'" }
const TELLING = new Set(['show', 'see', 'want', 'open', 'none', 'alert'])
const COMPARING = new Set(['compare', 'show', 'see', 'want', 'none'])

type Refusal = (answering: Answering) => void

/** Which kinds of sentences are no request for anything here, and what becomes of them. */
const OTHERWISE: Partial<Record<ClauseKind, Refusal | 'question'>> = {
  question: 'question',
  training: 'question',
  backtest: 'question',
  other: 'question',
  keep: (answering) => answering.say(REFUSALS.nothingAsked),
  'chart.compare': sayPlace('chart.compare'),
  review: sayPlace('review'),
  share: sayPlace('share'),
  script: sayPlace('script'),
}

/** "Alert me at 1900 until the end of the month" */
const ENDS = /\b(?:until|till|expir\w*)\b|有效|截止|到期|まで|까지/i

/** How to say it, for kinds of which there is more to say than that simple words are best. */
const HINTS: Partial<Record<ClauseKind, Refusal>> = {
  'alert.add': (answering) => {
    answering.say(ENDS.test(answering.question) ? ABOUT_ALERT.lastDay : ABOUT_ALERT.canWaitFor)
  },
  'draw.add': (answering) => answering.say(CAN_DRAW),
  settings: (answering) => answering.say(OTHER_SETTINGS, { tab: settingsTabIn(answering) }),
}

/** For what can't be carried out as it was said: most of it is a question. */
export async function answerOtherwise(
  answering: Answering,
  read: RequestReading,
  answer: (question: string) => Promise<void>,
): Promise<void> {
  const { question } = answering
  // "Switch to weekly, then buy 100 shares" can do the first half.
  const isHalfOrder =
    read.actions.length > 0 && segmentsOf(question, { atVerbs: true }).some(({ text }) => isOrder(text))
  if (isHalfOrder || isOrder(question)) {
    answering.followUps = offersOf(answering, read)
    return answering.say(NO_ORDERS)
  }
  if (!read.isUnderstood && (read.isAsking || showsOneDay(question))) return answer(question)
  const { kind, probability } = kindOf(answering, question)
  // "Compare AAPL with BTC" wants to know how they compare, and "stop comparing" is done in the toolbar.
  if (kind === 'chart.compare' && verbsIn(question).every((verb) => COMPARING.has(verb))) return answer(question)
  const otherwise = OTHERWISE[kind]
  // Nobody asks about "dark mode pls my eyes".
  const isOfLooks = read.actions.some((action) => action.kind === 'theme' || action.kind === 'priceColors')
  const wantsChange = !read.isUnderstood && (isOfLooks || read.isFollowUp || saysToChange(question))
  const limit = isOfLooks ? 1 : wantsChange && kind === 'question' ? SURE_AGAINST_WORDS : SURE_TO_ASK
  const isQuestion = otherwise === 'question' && probability > limit
  if (!isQuestion) {
    if (NEXT_LISTED.words.test(question)) return answering.say(NEXT_LISTED.told)
    const isSure = probability > SURE_TO_WANT
    // "Don't touch my lines, go weekly"
    const wantsMore =
      kind === 'keep' && segmentsOf(question).some(({ text }) => !OTHERWISE[kindOf(answering, text).kind])
    if (otherwise && otherwise !== 'question' && isSure && !wantsMore) return otherwise(answering)
    const isKnown = read.actions.length > 0 || (otherwise === undefined && isSure)
    if (wantsMore || wantsChange || (read.hasVerb && isKnown)) return refuse(answering, read)
  }
  await answer(question)
  // "I removed the RSI, and now it looks empty" asks for no button.
  if (read.isUnderstood || (isQuestion && !isOfLooks)) return
  // "Dark mode pls my eyes" may have got no answer.
  const isAnswered = answering.text.includes('[ref-')
  const context = contextOf(answering)
  const offers = offersOf(answering, read).filter((text) => !isAnswered || readRequest(text, context).hasVerb)
  answering.followUps = [...offers, ...answering.followUps].slice(0, MAX_OFFERS)
}

/** Whoever shades, moves or mutes something wants no figures, even if the words around that aren't known. */
function saysToChange(text: string): boolean {
  return verbsIn(text).some((verb) => !TELLING.has(verb))
}

function verbsIn(text: string): string[] {
  return segmentsOf(text).flatMap(({ words }) => words.flatMap(({ role, value }) => (role === 'verb' ? value : [])))
}

/** "Show the volume on February 13": a chart has all days, so that this asks for the figure. */
function showsOneDay(text: string): boolean {
  return withoutDates(text) !== text && verbsIn(text).every((verb) => verb === 'show' || verb === 'see')
}

/** Nothing has changed. What was understood can be done by a button. */
async function refuse(answering: Answering, read: RequestReading): Promise<void> {
  const { reading } = answering
  if (await namesUnlisted(answering, read)) return answering.say(UNCLEAR)
  // "Remove @My strategy"
  if (reading.request.mentions?.some((mention) => mention.kind === 'script')) return sayPlace('script')(answering)
  const said = (part: string) => plainText(answering.quoteFor(part) ?? part)
  const { kind } = kindOf(answering, answering.question)
  if (!read.isUnderstood && read.isWaiting && !kind.startsWith('alert')) {
    return answering.say(REFUSALS.cannotWait, { request: said(answering.question) })
  }
  const words = read.isUnderstood ? [answering.question] : [...new Set(read.unclear)]
  const quoted = words.map((part) => fillText(QUOTED[reading.language], { part: said(part) }))
  answering.say(REFUSALS.notUnderstood, { words: joinList(quoted, reading.language) })
  answering.followUps = offersOf(answering, read)
  if (answering.followUps.length > 0) answering.say(REFUSALS.pressForRest)
  const hint = answering.followUps.length > 0 ? undefined : HINTS[kind]
  const reason = whyByRules(reading)
  const isSaid = reading.earlierTurns().some(({ answer }) => answer.interpretation.includes(reason))
  if (isSaid && !hint) return
  answering.startParagraph()
  if (hint) hint(answering)
  else answering.say(REFUSALS.plainWords, { reason })
}

/** "Open Tesla" when it isn't listed: the answer then asks which instrument is meant. */
async function namesUnlisted(answering: Answering, read: RequestReading): Promise<boolean> {
  const { question } = answering
  const unclear = read.isUnderstood ? '' : read.unclear.join(' ')
  const written = question.split(/[\s，。,]+/).filter(namesExchange)
  const names = new Set([...(question.match(WELL_KNOWN) ?? []), ...unlistedCodesIn(unclear, question), ...written])
  const before = answering.clarifications.length
  if (names.size > 0) await answering.use('find_instruments', { names: [...names].slice(0, MAX_OFFERS) })
  return answering.clarifications.length > before
}

function sayPlace(kind: Parameters<typeof placeFor>[0]): Refusal {
  return (answering) => answering.say(placeFor(kind, answering.question))
}

export function surelyWants(answering: Answering, part: string): boolean {
  const { kind, probability } = kindOf(answering, part)
  return OTHERWISE[kind] === undefined && probability > SURE_TO_CHANGE
}
