// What a typed question asks to be done, in place of a language model.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { asksMeaning, asksOfIndicator } from '#local-services/operations/agent/answerer/askedMeaning.ts'
import { tellMissingScripts } from '#local-services/operations/agent/answerer/backtestTopic.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { NEXT_LISTED, placeFor, settingsTabIn } from '#local-services/operations/agent/answerer/doneElsewhere.ts'
import { toldFigures } from '#local-services/operations/agent/answerer/followUps.ts'
import { NO_ORDERS } from '#local-services/operations/agent/answerer/helpTopic.ts'
import { isOrder } from '#local-services/operations/agent/answerer/isOrder.ts'
import { UNCLEAR } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { namesExchange, unlistedCodesIn } from '#local-services/operations/agent/answerer/unlistedCodes.ts'
import { WELL_KNOWN } from '#local-services/operations/agent/answerer/wellKnownNames.ts'
import { scriptCommandOf } from '#local-services/operations/agent/answerer/scriptCommand.ts'
import { classifyClause, type ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import type { Guess } from '#local-services/operations/agent/classifier/Classifier.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { ABOUT_ALERT, CAN_DRAW, OTHER_SETTINGS, REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, joinList, type Texts } from '#local-services/operations/api/languages.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { questionsAbout } from './questionsAbout.ts'
import { actionsBefore } from './actionsBefore.ts'
import { carryOut } from './carryOut/carryOut.ts'
import { pressedButtonIn, type PressedButton } from './pressedButton.ts'
import { contextOf } from './reading/contextOf.ts'
import { readRequest } from './reading/readRequest.ts'
import { takesAway } from './reading/kept.ts'
import { isTakingBackAlone } from './reading/saysOnly.ts'
import { segmentsOf } from './reading/segments.ts'
import type { ActionKind, RequestedAction, RequestReading } from './RequestedAction.ts'

/**
 * Above it, a part only wants to be told something, though its words could also ask for a change: "Give me the weekly RSI".
 * Where they can't, the classifier has to be surer still. Of 32,000 questions that it has learnt, two lead to a change.
 */
const SURE_TO_ASK = 0.6
const SURE_AGAINST_WORDS = 0.95
/** Below it, a sentence that isn't understood is answered like a question. */
const SURE_TO_WANT = 0.4
/** Beside a question, which may be what all of it is about. */
const SURE_TO_CHANGE = 0.9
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
  // "What's the RSI?" and then "weekly" still wants to be told.
  const before = answering.reading.earlierTurns().at(-1)
  const isToldMore = !pressed && !read.hasVerb && before !== undefined && toldFigures(before)
  if (isToldMore && turnActions(before).length === 0) return answer(question)
  // "Weekly, what's the trend?" asks for nothing else.
  if (!read.hasVerb && questions.length > 0) return answer(question)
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
  if (whole.read.isUnderstood) return { ...whole, isAskedFirst: false }
  const parts = segmentsOf(question).map(({ text }) => text)
  const asking = parts.filter((part) => surelyAsks(answering, part) && !namesUnknown(readRequest(part, context)))
  const read = readRequest(
    asking.reduce((rest, part) => rest.replace(part, ' '), question),
    context,
  )
  // "图上只剩K线了，怎么回事" wants nothing to go, and of "it is too slow, delete it" the first part tells what.
  const isSure = parts.every((part) => asking.includes(part) || surelyWants(answering, part))
  const isWhole = read.isUnderstood && !read.isFollowUp && !read.actions.some(takesAway)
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
    if (describesChart(read, quote)) return false
    const limit = read.mayAsk.includes(quote) ? SURE_TO_ASK : SURE_AGAINST_WORDS
    // Half of a clause can't be a question: "Open the volume profile on 4h".
    const clause = parts.find((part) => part.includes(quote))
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

/** "BTC 4h" tells what a chart is to show. */
function describesChart({ actions }: RequestReading, quote: string): boolean {
  const kinds = actions.flatMap((action) => (action.quote === quote ? action.kind : []))
  return kinds.includes('show') && (kinds.includes('timeframe') || kinds.includes('grid'))
}

/** For what can't be carried out as it was said: most of it is a question. */
async function answerOtherwise(
  answering: Answering,
  read: RequestReading,
  answer: (question: string) => Promise<void>,
): Promise<void> {
  const { question } = answering
  if (isTakingBackAlone(question)) return answering.say(REFUSALS.nothingAsked)
  // "Switch to weekly, then buy 100 shares" can do the first half.
  const isHalfOrder =
    read.actions.length > 0 && segmentsOf(question, { atVerbs: true }).some(({ text }) => isOrder(text))
  if (isHalfOrder || isOrder(question)) {
    answering.followUps = offersOf(answering, read)
    return answering.say(NO_ORDERS)
  }
  if (!read.isUnderstood && (read.isAsking || showsOneDay(question))) return answer(question)
  const { kind, probability } = kindOf(answering, question)
  const otherwise = OTHERWISE[kind]
  // Nobody asks about "dark mode pls my eyes".
  const isOfLooks = read.actions.some((action) => action.kind === 'theme' || action.kind === 'priceColors')
  const wantsChange = !read.isUnderstood && (isOfLooks || saysToChange(question))
  const limit = isOfLooks ? 1 : wantsChange && kind === 'question' ? SURE_AGAINST_WORDS : SURE_TO_ASK
  const isQuestion = otherwise === 'question' && probability > limit
  if (!isQuestion) {
    if (NEXT_LISTED.words.test(question)) return answering.say(NEXT_LISTED.told)
    const isSure = probability > SURE_TO_WANT
    if (otherwise && otherwise !== 'question' && isSure) return otherwise(answering)
    const isKnown = read.actions.length > 0 || (otherwise === undefined && isSure)
    if (wantsChange || (read.hasVerb && isKnown)) return refuse(answering, read)
  }
  await answer(question)
  if (read.isUnderstood) return
  // "Dark mode pls my eyes" sounds like a question, and may have got no answer.
  const isAnswered = answering.text.includes('[ref-')
  const context = contextOf(answering)
  const offers = offersOf(answering, read).filter((text) => !isAnswered || readRequest(text, context).hasVerb)
  answering.followUps = [...offers, ...answering.followUps].slice(0, MAX_OFFERS)
}

/** Whoever shades, moves or mutes something wants no figures, even if the words around that aren't known. */
function saysToChange(text: string): boolean {
  return segmentsOf(text).some(({ words }) => words.some(({ role, value }) => role === 'verb' && !TELLING.has(value)))
}
const TELLING = new Set(['show', 'see', 'want', 'open', 'none', 'alert'])

/** "Show the volume on February 13": a chart has all days, so that this asks for the figure. */
function showsOneDay(text: string): boolean {
  const verbs = segmentsOf(text).flatMap(({ words }) => words.filter(({ role }) => role === 'verb'))
  return withoutDates(text) !== text && verbs.every(({ value }) => value === 'show' || value === 'see')
}

function kindOf({ reading }: Answering, text: string): Guess<ClauseKind> {
  return classifyClause(text, reading.markets.catalogue)[0]!
}

function surelyAsks(answering: Answering, part: string, limit = SURE_TO_ASK): boolean {
  const { kind, probability } = kindOf(answering, part)
  return kind === 'question' && probability > limit
}

function surelyWants(answering: Answering, part: string): boolean {
  const { kind, probability } = kindOf(answering, part)
  return OTHERWISE[kind] === undefined && probability > SURE_TO_CHANGE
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
    // "Find Foobar, and show the hourly chart" wants that of Foobar.
    const isOfUnknown = unclear.some((word) => question.indexOf(word) < question.indexOf(quote))
    const isOfAll = actions.every(({ kind }) => OF_ALL.has(kind) || (isWhole && OF_ALL_ONCE_WHOLE.has(kind)))
    if ((!isWhole || isOfUnknown) && !isOfAll) return []
    const asksAlike = (one: string) => {
      const alone = readRequest(one, context)
      return alone.isUnderstood && told(alone.actions) === told(actions)
    }
    // A quote may go on into the next part: "hide the grid, it's" of "hide the grid, it's so noisy".
    const found = [...parts, quote].find(asksAlike)
    const text = found && [withoutJoint(found), found].find(asksAlike)
    return text && !surelyAsks(answering, text) ? text : []
  })
  return [...new Set(offers)].slice(0, MAX_OFFERS).map((text) => answering.quoteFor(text) ?? text)
}
const OF_ALL = new Set<ActionKind>([
  'theme',
  'priceColors',
  'type',
  'scale',
  'volume',
  'display',
  'newCharts',
  'addIndicator',
  'removeIndicator',
  'hideIndicator',
])
/** All charts share their indicators, but "a Foobar RSI" is another one. */
const OF_ALL_ONCE_WHOLE = new Set<ActionKind>(['addIndicator', 'setIndicator'])

/** "and delete the RSI" has lost what it was joined to. */
function withoutJoint(text: string): string {
  const [first] = segmentsOf(text)
  const begins = first?.words.find(({ role }) => !JOINTS.has(role))
  return begins ? text.slice(begins.start) : text
}
const JOINTS = new Set<string>(['and', 'link', 'object', 'space'])

function sayPlace(kind: Parameters<typeof placeFor>[0]): Refusal {
  return (answering) => answering.say(placeFor(kind, answering.question))
}
