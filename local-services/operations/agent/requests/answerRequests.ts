// What a typed question asks to be done, in place of a language model.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { placeFor } from '#local-services/operations/agent/answerer/doneElsewhere.ts'
import { NO_ORDERS } from '#local-services/operations/agent/answerer/helpTopic.ts'
import { isOrder } from '#local-services/operations/agent/answerer/requests/requestIn.ts'
import { scriptCommandOf } from '#local-services/operations/agent/answerer/scriptCommand.ts'
import { classifyClause, type ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, joinList, type Texts } from '#local-services/operations/api/languages.ts'
import { carryOut } from './carryOut.ts'
import { contextOf } from './reading/contextOf.ts'
import { readRequest } from './reading/readRequest.ts'
import type { RequestedAction, RequestReading } from './RequestedAction.ts'

/** Above it, a sentence whose words could ask for a change only wants to be told something: "Give me the weekly RSI". */
const SURE_TO_ASK = 0.8
/** Below it, a sentence that isn't understood is answered like a question. */
const SURE_TO_WANT = 0.4
const MAX_OFFERS = 3
const QUOTED: Texts = { 'zh-CN': '「{part}」', 'zh-TW': '「{part}」', en: '"{part}"', ja: '「{part}」', ko: "'{part}'" }

const TOLD_ELSEWHERE = { 'chart.compare': 'chart.compare', review: 'review', share: 'share', script: 'script' } as const
const NO_CHANGES = new Set<ClauseKind>(['question', 'keep', 'other', 'training', 'backtest'])

/** `answer` tells about what the question asks beside its requests, or in place of them. */
export async function answerRequests(answering: Answering, answer: (question: string) => Promise<void>): Promise<void> {
  const { question, reading } = answering
  answering.isChosen = isOffered(answering)
  const scriptCommand = answering.isChosen ? undefined : scriptCommandOf(question)
  if (scriptCommand) {
    await scriptCommand(answering)
    return
  }
  const read = readRequest(question, contextOf(answering))
  const [{ kind, probability }] = classifyClause(question, reading.markets.catalogue) as [
    { kind: ClauseKind; probability: number },
  ]
  const { actions, questions } = read
  const onlyAsks = !answering.isChosen && kind === 'question' && probability > SURE_TO_ASK
  if (read.isUnderstood && actions.length > 0 && !onlyAsks) {
    await carryOut(answering, read)
    if (questions.length > 0) await answer(questions.join('\n'))
    return
  }
  if (isOrder(question)) return answering.say(NO_ORDERS)
  if (kind in TOLD_ELSEWHERE && probability > SURE_TO_WANT)
    return answering.say(placeFor(TOLD_ELSEWHERE[kind as keyof typeof TOLD_ELSEWHERE], question))
  if (NO_CHANGES.has(kind) || probability < SURE_TO_WANT) return answer(question)
  refuse(answering, read)
}

/** A button of an earlier answer says what is done, and needs no second click. */
function isOffered({ reading }: Answering): boolean {
  const { origin, question } = reading.request
  return origin === 'follow_up' && reading.earlierTurns().some(({ followUps }) => followUps?.includes(question))
}

/** Nothing has changed. What was understood can be done by a button. */
function refuse(answering: Answering, read: RequestReading): void {
  const { reading } = answering
  const words = read.isUnderstood ? [answering.question] : read.unclear
  const quoted = words.map((part) => {
    return fillText(QUOTED[reading.language], { part: plainText(answering.quoteFor(part) ?? part) })
  })
  answering.say(REFUSALS.notUnderstood, { words: joinList(quoted, reading.language) })
  const offers = offersOf(answering, read.actions)
  if (offers.length > 0) answering.say(REFUSALS.pressForRest)
  answering.followUps = offers
  const reason = whyByRules(reading)
  const isSaid = reading.earlierTurns().some(({ answer }) => answer.interpretation.includes(reason))
  if (isSaid) return
  answering.startParagraph()
  answering.say(REFUSALS.plainWords, { reason })
}

/** The user's own words for each part that was understood, as long as they say the same when they stand alone. */
function offersOf(answering: Answering, actions: readonly RequestedAction[]): string[] {
  const context = contextOf(answering)
  const quotes = new Set(actions.map(({ quote }) => quote))
  return [...quotes].filter((quote) => readRequest(quote, context).isUnderstood).slice(0, MAX_OFFERS)
}
