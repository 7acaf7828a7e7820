// What a typed question asks to be done, in place of a language model.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { asksMeaning, asksOfIndicator } from '#local-services/operations/agent/answerer/question/askedMeaning.ts'
import { tellMissingScripts } from '#local-services/operations/agent/answerer/member/backtestTopic.ts'
import { toldFigures } from '#local-services/operations/agent/answerer/question/followUps.ts'
import { isOrder } from '#local-services/operations/agent/answerer/question/isOrder.ts'
import { scriptCommandOf } from '#local-services/operations/agent/answerer/member/scriptCommand.ts'
import { REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { questionsAbout } from './questionsAbout.ts'
import { actionsBefore } from './actionsBefore.ts'
import { carryOut } from './carryOut/carryOut.ts'
import { pressedButtonIn, type PressedButton } from './pressedButton.ts'
import { contextOf } from './reading/contextOf.ts'
import { LONGEST_REQUEST, readRequest } from './reading/readRequest.ts'
import { takesAway } from './reading/kept.ts'
import { isTakingBackAlone, spares } from './reading/saysOnly.ts'
import { segmentsOf } from './reading/segments.ts'
import type { RequestedAction, RequestReading } from './RequestedAction.ts'
import { SURE_TO_ASK, SURE_AGAINST_WORDS, surelyAsks } from './partKind.ts'
import { answerOtherwise, surelyWants } from './answerOtherwise.ts'

const SENTENCE_END = /^\s*[.。!！]/

/** `answer` tells about what the question asks beside its requests, or in place of them. */
export async function answerRequests(answering: Answering, answer: (question: string) => Promise<void>): Promise<void> {
  const { question } = answering
  if (await tellMissingScripts(answering, question)) return
  const pressed = pressedButtonIn(answering)
  answering.isChosen = pressed !== undefined
  const scriptCommand = answering.isChosen ? undefined : scriptCommandOf(question)
  if (scriptCommand) {
    await scriptCommand(answering)
    return
  }
  const { read, questions, isAskedFirst } = pressed ? readButton(answering, pressed) : readBesideQuestions(answering)
  const before = answering.reading.earlierTurns().at(-1)
  // "Never mind" behind a question leaves what an earlier answer has changed.
  const hasChanged = before !== undefined && turnActions(before).length > 0
  if (!hasChanged && isTakingBackAlone(question)) return answering.say(REFUSALS.nothingAsked)
  // "What's the RSI?" and then "weekly" still wants to be told.
  const isToldMore = !pressed && !read.hasVerb && before !== undefined && toldFigures(before)
  if (isToldMore && turnActions(before).length === 0) return answer(question)
  // "Weekly, what's the trend?" asks for nothing else.
  if (!read.hasVerb && questions.length > 0 && !isOrder(question)) return answer(question)
  if (!read.isUnderstood || read.actions.length === 0) {
    // "Add MACD" and then "what does that mean?"
    const isAboutLast = read.actions.length === 0 && (asksMeaning(question) || asksOfIndicator(question))
    const [owned = question] = isAboutLast ? questionsAbout(answering, question, actionsBefore(answering)) : []
    return owned === question ? answerOtherwise(answering, read, answer) : answer(owned)
  }
  const asked = questions.flatMap((text) => questionsAbout(answering, text, isAskedFirst ? [] : read.actions))
  if (isAskedFirst) await answer(asked.join('\n'))
  answering.startParagraph()
  await carryOut(answering, read)
  if (!isAskedFirst && asked.length > 0) await answer(asked.join('\n'))
}

interface ReadQuestion {
  read: RequestReading
  /** What it asks to be told beside its requests. */
  questions: readonly string[]
  isAskedFirst: boolean
}

function readButton(answering: Answering, { texts, isRequest }: PressedButton): ReadQuestion {
  const context = contextOf(answering)
  const readings = texts.map((text) => readRequest(text, context))
  const read = readings.find(({ isUnderstood, actions }) => isUnderstood && actions.length > 0) ?? readings[0]!
  // Only the words of the button itself are the user's.
  const actions = read.actions.map((action) => ({ ...action, quote: isRequest ? answering.question : action.quote }))
  return { read: { ...read, actions }, questions: read.questions, isAskedFirst: false }
}

/** Of "How does it stand? Mark the levels", the vocabulary of requests knows the second half alone, and the classifier both. */
function readBesideQuestions(answering: Answering): ReadQuestion {
  const { question } = answering
  const context = contextOf(answering)
  const whole = withoutAsked(answering, readRequest(question, context))
  if (whole.read.isUnderstood || question.length > LONGEST_REQUEST) return { ...whole, isAskedFirst: false }
  const parts = segmentsOf(question).map(({ text }) => text)
  // "…, except the foobar ones" isn't asked, and nothing may be done without it.
  const canAsk = (part: string) => !spares(part) && !namesUnknown(readRequest(part, context))
  const asking = parts.filter((part) => surelyAsks(answering, part) && canAsk(part))
  const read = readRequest(
    asking.reduce((rest, part) => rest.replace(part, ' '), question),
    context,
  )
  const isSure = parts.every((part) => asking.includes(part) || surelyWants(answering, part))
  // 图上只剩K线了，怎么回事 ("only candles are left, why?") wants nothing to go. "Hide the RSI. How is MACD?" does.
  const isNamed = (action: RequestedAction) => {
    const rest = question.slice(question.indexOf(action.quote) + action.quote.length)
    return 'indicatorId' in action && SENTENCE_END.test(rest)
  }
  const isSafe = read.actions.every((action) => !takesAway(action) || isNamed(action))
  // Of "it is too slow, delete it", the first part tells what.
  const isWhole = read.isUnderstood && !read.isFollowUp && isSafe
  if (asking.length === 0 || read.actions.length === 0 || !isSure || !isWhole) return { ...whole, isAskedFirst: false }
  return { read, questions: [...asking, ...read.questions], isAskedFirst: parts[0] === asking[0] }
}

/** "And Gree, put it on my watchlist": a name that isn't known asks nothing. */
function namesUnknown(read: RequestReading): boolean {
  return !read.isUnderstood && !read.isAsking && read.unclear.length > 0
}

/** "Give me the weekly RSI" has the words of a request, and wants to be told a figure. */
function withoutAsked(answering: Answering, read: RequestReading): Pick<ReadQuestion, 'read' | 'questions'> {
  // "And BOLL" is no question where the last answer has added something.
  const { question } = answering
  const parts = segmentsOf(question).map(({ text }) => text)
  const isAsked = ({ quote }: RequestedAction) => {
    const limit = read.mayAsk.includes(quote) ? SURE_TO_ASK : SURE_AGAINST_WORDS
    // Half of a clause can't be a question: "Open the volume profile on 4h".
    const clause = parts.find((part) => part.includes(quote))
    // "BTC weekly with a 50 day MA"
    const isOfChart = read.actions.some((other) => clause?.includes(other.quote) && describesChart(read, other.quote))
    if (isOfChart || describesChart(read, quote)) return false
    const isShared = read.actions.some((other) => other.quote !== quote && clause?.includes(other.quote))
    // "Alert me at 2200, no, 2300"
    const isBare = read.hasVerb && !segmentsOf(quote).some(({ words }) => words.some(({ role }) => role === 'verb'))
    const judged = isBare ? question : isShared && clause ? clause : quote
    return !read.isFollowUp && surelyAsks(answering, judged, limit)
  }
  const asked = [...new Set(read.actions.filter(isAsked).map(({ quote }) => quote))]
  const actions = read.actions.filter(({ quote }) => !asked.includes(quote))
  return { read: { ...read, actions }, questions: [...new Set([...read.questions, ...asked])] }
}

/** Of 34,000 questions, none has the words that ask for one of these alone. */
const NEVER_ASKED = new Set<RequestedAction['kind']>(['theme', 'type', 'scale', 'grid', 'priceColors', 'moveAlert'])

/** "BTC 4h" and "both 1h" tell what a chart is to show. */
function describesChart({ actions }: RequestReading, quote: string): boolean {
  const own = actions.filter((action) => action.quote === quote)
  if (own.every(({ kind }) => NEVER_ASKED.has(kind))) return true
  const kinds = own.map(({ kind }) => kind)
  if (own.some(({ kind, charts }) => kind === 'timeframe' && charts)) return true
  return kinds.includes('show') && (kinds.includes('timeframe') || kinds.includes('grid'))
}
