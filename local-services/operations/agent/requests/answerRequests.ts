// What a typed question asks to be done, in place of a language model.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { NEXT_LISTED, placeFor, settingsTabIn } from '#local-services/operations/agent/answerer/doneElsewhere.ts'
import { NO_ORDERS } from '#local-services/operations/agent/answerer/helpTopic.ts'
import { isOrder } from '#local-services/operations/agent/answerer/requests/requestIn.ts'
import { scriptCommandOf } from '#local-services/operations/agent/answerer/scriptCommand.ts'
import { classifyClause, type ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import type { Guess } from '#local-services/operations/agent/classifier/Classifier.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { ABOUT_ALERT, CAN_DRAW, OTHER_SETTINGS, REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, joinList, type Texts } from '#local-services/operations/api/languages.ts'
import { carryOut } from './carryOut.ts'
import { pressedButtonIn } from './pressedButton.ts'
import { contextOf } from './reading/contextOf.ts'
import { readRequest } from './reading/readRequest.ts'
import { segmentsOf } from './reading/segments.ts'
import type { ActionKind, RequestedAction, RequestReading } from './RequestedAction.ts'

/**
 * Above it, a sentence whose words could ask for a change only wants to be told something: "Give me the weekly RSI". Of 32,000
 * questions, the words alone take 118 for requests, and with this limit none. One in 30 requests is answered with figures.
 */
const SURE_TO_ASK = 0.6
/** Below it, a sentence that isn't understood is answered like a question. */
const SURE_TO_WANT = 0.4
const MAX_OFFERS = 3
const QUOTED: Texts = { 'zh-CN': '「{part}」', 'zh-TW': '「{part}」', en: '"{part}"', ja: '「{part}」', ko: "'{part}'" }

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

/** How to say it, for kinds of which there is more to say than that simple words are best. */
const HINTS: Partial<Record<ClauseKind, Refusal>> = {
  'alert.add': (answering) => answering.say(ABOUT_ALERT.canWaitFor),
  'draw.add': (answering) => answering.say(CAN_DRAW),
  settings: (answering) => answering.say(OTHER_SETTINGS, { tab: settingsTabIn(answering) }),
}

/** `answer` tells about what the question asks beside its requests, or in place of them. */
export async function answerRequests(answering: Answering, answer: (question: string) => Promise<void>): Promise<void> {
  const { question } = answering
  const pressed = pressedButtonIn(answering)
  answering.isChosen = pressed !== undefined
  const scriptCommand = answering.isChosen ? undefined : scriptCommandOf(question)
  if (scriptCommand) {
    await scriptCommand(answering)
    return
  }
  const context = contextOf(answering)
  const readings = (pressed?.texts ?? [question]).map((text) => readRequest(text, context))
  const read = readings.find(({ isUnderstood, actions: some }) => isUnderstood && some.length > 0) ?? readings[0]!
  // "And BOLL" is no question where the last answer has added something.
  const isAsked = (part: string) => !pressed?.isRequest && !read.isFollowUp && surelyAsks(answering, part)
  // Only the words of the button itself are the user's.
  const found = pressed?.isRequest ? read.actions.map((action) => ({ ...action, quote: question })) : read.actions
  const actions = found.filter(({ quote }) => !isAsked(quote))
  if (read.isUnderstood && actions.length > 0) {
    await carryOut(answering, { ...read, actions })
    const asked = read.actions.flatMap(({ quote }) => (isAsked(quote) ? quote : []))
    const questions = [...new Set([...read.questions, ...asked])]
    if (questions.length > 0) await answer(questions.join('\n'))
    return
  }
  if (!read.isUnderstood && read.isAsking) return answer(question)
  const { kind, probability } = kindOf(answering, question)
  const otherwise = OTHERWISE[kind]
  const isQuestion = otherwise === 'question' && probability > SURE_TO_ASK
  if (read.hasVerb && actions.length > 0 && !isQuestion) return refuse(answering, { ...read, actions })
  if (isOrder(question) && !isQuestion) return answering.say(NO_ORDERS)
  if (NEXT_LISTED.words.test(question)) return answering.say(NEXT_LISTED.told)
  if (otherwise && otherwise !== 'question' && probability > SURE_TO_WANT) return otherwise(answering)
  if (read.hasVerb && otherwise === undefined && probability > SURE_TO_WANT) return refuse(answering, read)
  await answer(question)
  if (read.isUnderstood) return
  // "Add MACD and tell me how the volume was" may have got the second half alone, and "dark mode pls my eyes" nothing at all.
  const isAnswered = answering.text.includes('[ref-')
  const offers = offersOf(answering, { ...read, actions }).filter(
    (text) => !isAnswered || readRequest(text, context).hasVerb,
  )
  answering.followUps = [...offers, ...answering.followUps].slice(0, MAX_OFFERS)
}

function kindOf({ reading }: Answering, text: string): Guess<ClauseKind> {
  return classifyClause(text, reading.markets.catalogue)[0]!
}

function surelyAsks(answering: Answering, part: string): boolean {
  const { kind, probability } = kindOf(answering, part)
  return kind === 'question' && probability > SURE_TO_ASK
}

/** Nothing has changed. What was understood can be done by a button. */
function refuse(answering: Answering, read: RequestReading): void {
  const { reading } = answering
  const said = (part: string) => plainText(answering.quoteFor(part) ?? part)
  if (!read.isUnderstood && read.isWaiting && read.actions.every(({ kind }) => kind !== 'alert')) {
    return answering.say(REFUSALS.cannotWait, { request: said(answering.question) })
  }
  const words = read.isUnderstood ? [answering.question] : [...new Set(read.unclear)]
  const quoted = words.map((part) => fillText(QUOTED[reading.language], { part: said(part) }))
  answering.say(REFUSALS.notUnderstood, { words: joinList(quoted, reading.language) })
  answering.followUps = offersOf(answering, read)
  if (answering.followUps.length > 0) answering.say(REFUSALS.pressForRest)
  const hint = answering.followUps.length > 0 ? undefined : HINTS[kindOf(answering, answering.question).kind]
  const reason = whyByRules(reading)
  const isSaid = reading.earlierTurns().some(({ answer }) => answer.interpretation.includes(reason))
  if (isSaid && !hint) return
  answering.startParagraph()
  if (hint) hint(answering)
  else answering.say(REFUSALS.plainWords, { reason })
}

/**
 * The user's own words for each part that was understood, as long as they ask for the same when they stand alone. An unknown
 * word beside them may name another instrument or another day, on which only the looks of the page don't turn.
 */
function offersOf(answering: Answering, read: RequestReading): string[] {
  const { question } = answering
  const context = contextOf(answering)
  const unclear = read.isUnderstood ? [] : read.unclear
  const parts = segmentsOf(question, { atVerbs: true }).map(({ text }) => text.trim())
  const told = (some: readonly RequestedAction[]) => JSON.stringify(some.map((action) => ({ ...action, quote: '' })))
  const offers = [...new Set(read.actions.map(({ quote }) => quote))].flatMap((quote) => {
    const actions = read.actions.filter((action) => action.quote === quote)
    const part = parts.find((one) => one.includes(quote)) ?? quote
    const isWhole = !unclear.some((word) => part.includes(word) || word.includes(quote))
    if (!isWhole && !actions.every(({ kind }) => OF_LOOKS.has(kind))) return []
    const text = [isWhole ? part : '', quote].find((one) => told(readRequest(one, context).actions) === told(actions))
    return text && readRequest(text, context).isUnderstood && !surelyAsks(answering, text) ? text : []
  })
  return [...new Set(offers)].slice(0, MAX_OFFERS).map((text) => answering.quoteFor(text) ?? text)
}
const OF_LOOKS = new Set<ActionKind>(['theme', 'priceColors', 'type', 'scale', 'volume', 'display', 'newCharts'])

function sayPlace(kind: Parameters<typeof placeFor>[0]): Refusal {
  return (answering) => answering.say(placeFor(kind, answering.question))
}
