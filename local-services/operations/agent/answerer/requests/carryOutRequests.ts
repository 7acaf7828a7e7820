// What a question asks to be done, in the order in which it asks for it.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import {
  asksMeaning,
  asksOfIndicator,
  EXPLAINS,
  questionsAbout,
} from '#local-services/operations/agent/answerer/askedMeaning.ts'
import { PRICE } from '#local-services/operations/agent/answerer/prices.ts'
import { anyWord, EXCEPTS, holdsAny, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import { classifyClause, type ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import { MAIN_CHART_ID } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import { NO_ORDERS } from '#local-services/operations/agent/answerer/helpTopic.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { takeTimeframe, timeframesIn } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { tellMissingScripts } from '#local-services/operations/agent/answerer/backtestTopic.ts'
import { withMentionedNames, withMentionsAlike } from '#local-services/operations/agent/answerer/typedQuestion.ts'
import { indicatorsIn } from '#local-services/operations/agent/answerer/indicatorsInQuestion.ts'
import { withoutNames } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { lastAnswered, spokenOfBefore } from '#local-services/operations/agent/answerer/followUps.ts'
import { changeLast, detailOfLast, requestGoingOn } from '#local-services/operations/agent/answerer/requestGoingOn.ts'
import { groupNamedIn, groupsBeside } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import { MAX_QUOTE_LENGTH } from '#local-services/operations/agent/tools/actions/chartTools.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { RENAMES } from '#local-services/operations/agent/answerer/newNameIn.ts'
import { asksForVolumeOfDays } from '#local-services/operations/agent/answerer/barTopics.ts'
import { DELETES_SCRIPT, OF_SCRIPT_LIST, placeFor } from '#local-services/operations/agent/answerer/doneElsewhere.ts'
import { isAboutMarket, isAboutProgram, topicOf } from '#local-services/operations/agent/answerer/topics.ts'
import { ALERT, REMINDS } from './alertConditions.ts'
import { addAlert, saysOnlyAlert, saysOnlyEnd, tellsWhereTo } from './alertRequests.ts'
import { chartsInRequest, nameOtherCharts, SHOWN_CHART, THE_OTHERS } from './chartsInRequest.ts'
import {
  certainly,
  clauseOf,
  clausesOf,
  CORRECTS,
  givesReason,
  isNameAlone,
  ONLY_THIS,
  QUESTION_END,
  REASON,
  RETRACTS,
  PLEASE_SHOW,
  type Clause,
} from './clauses.ts'
import { RequestDetails, type ClauseRequest, type RequestHandler } from './ClauseRequest.ts'
import * as display from './displayRequests.ts'
import { addDrawings, changeDrawing, changeDrawings, OF_CLOSES } from './drawingRequests.ts'
import { findDrawingType, takeLabels } from './drawingsInRequest.ts'
import {
  changeToForbid,
  keeping,
  KEEPS,
  kindOfOthers,
  namesSome,
  sortOf,
  sparedBy,
  thingsIn,
  wishIn,
  withoutSpared,
  type Wish,
} from './spared.ts'
import { addIndicators, changeIndicators, CLEARS_CHART, INDICATORS, removeIndicators } from './indicatorRequests.ts'
import { indicatorsNamedIn } from './indicatorsInRequest.ts'
import { withIndicatorCodes } from '#local-services/operations/agent/answerer/indicatorNames.ts'
import { withIndicatorNames } from '#local-services/operations/agent/answerer/spokenIndicatorNames.ts'
import { figuresNotTold, withoutFigures } from '#local-services/operations/agent/answerer/figureWords.ts'
import { LENGTH_OF_TIME, listedInstrumentsIn, namesNothing, namesUnlisted } from './instrumentsInRequest.ts'
import { looksIn, partsByColor, withoutLooks } from './looks.ts'
import { contentsByPlace, fillNewChart, gridFor, setLayout, withoutGrid } from './layoutRequests.ts'
import { withNameSigns } from './nameSigns.ts'
import { ALERTS, manageAlerts, tellsWhichAlert } from './manageAlerts.ts'
import { arrangeWatchlist, unwatch, watch, WATCHLIST } from './memberRequests.ts'
import { offerOf, pressedOfferIn, REQUEST_KINDS, takenAwayBy } from './requestKinds.ts'
import { controlReplay, REPLAY } from './replayRequests.ts'
import { forbids, isOrder, onlyTalks, requestIn, withoutQuotations } from './requestIn.ts'
import { scriptCommandOf } from '#local-services/operations/agent/answerer/scriptCommand.ts'
import { ABOUT_ALERT, DRAWINGS_STAY, NAME_EACH, REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { changeSettings, isOfProgram } from './settingsRequests.ts'
import { undo } from './undoRequests.ts'
import {
  ALL_VERBS,
  BOTH,
  changeAskedBy,
  changesIn,
  hasChartVerb,
  HIDES,
  LIST,
  MARK,
  OTHERS,
  PAUSE,
  REMOVE,
  REST,
  saysOnly,
  SHOWS,
  turnsOff,
  visibilityAskedIn,
} from './verbs.ts'
import { isAnalysisAlone, withoutAnalyses, chartTypeIn } from './chartChoicesInRequest.ts'

/** By the refusals of tools. */
const WHY_NOT: Partial<Record<string, Texts>> = {
  alert_missing: REFUSALS.alertMissing,
  not_in_watchlist: REFUSALS.notWatched,
  no_order_flow: REFUSALS.noOrderFlow,
  view_no_change: REFUSALS.isSoAlready,
  already_in_watchlist: REFUSALS.isSoAlready,
  drawing_already_removed: REFUSALS.isSoAlready,
}

/** A kind without a row is answered in words, like a question. */
const HANDLERS: Partial<Record<ClauseKind, RequestHandler>> = {
  'indicator.add': byTheirNames(addIndicators),
  'indicator.remove': byTheirNames(removeIndicators),
  'indicator.change': byTheirNames(changeIndicators),
  'indicator.hide': byTheirNames(removeIndicators),
  'chart.open': withIndicators(display.openChart),
  'chart.timeframe': withIndicators(display.setTimeframe),
  'chart.type': withIndicators(display.setChartType),
  'chart.view': display.changeView,
  'chart.layout': withIndicators(setLayout),
  'chart.compare': tellPlace('chart.compare'),
  'draw.add': addDrawings,
  'draw.change': changeDrawing,
  'draw.remove': changeDrawings,
  'draw.hide': changeDrawings,
  'analysis.show': display.showAnalysis,
  'alert.add': addAlert,
  'alert.change': manageAlerts,
  'alert.remove': manageAlerts,
  'alert.pause': manageAlerts,
  'watch.add': watch,
  'watch.remove': unwatch,
  'watch.arrange': arrangeWatchlist,
  replay: controlReplay,
  settings: changeSettings,
  panel: display.openPanel,
  review: tellPlace('review'),
  share: tellPlace('share'),
  script: tellPlace('script'),
  backtest: tellPlace('script'),
  undo,
}
function byTheirNames(handler: RequestHandler): RequestHandler {
  return async (answering, request) => {
    // The average over the volume bars is no indicator.
    if (holdsAny(request.text, display.VOLUME_AVERAGE)) return display.changeView(answering, request)
    const text = withIndicatorNames(request.text)
    // "Add MACD and a 60-day average in red" colors the average alone.
    const namedIn = (part: string) => indicatorsNamedIn(part, answering.reading.request.indicators)
    // "Two averages, the 20 in red and the 60 in blue"
    const name = (part: string) =>
      /\d/.test(part) && namedIn(part).length === 0 ? `${namedIn(text)[0]} ${part}` : part
    const byColor = partsByColor(text).map(name)
    const isOfLast = handler === addIndicators && byColor.length < 2 && looksIn(text).length > 0
    const parts = isOfLast && !holdsAny(text, OTHERS) && !BOTH.test(text) ? text.split(LIST) : byColor
    const areNamed = parts.every((part) => namedIn(part).length > 0)
    if (parts.length < 2 || !areNamed) return handler(answering, { ...request, text })
    request.details.takeLook()
    for (const part of parts) {
      const details = new RequestDetails(part, answering)
      await handler(answering, { ...request, text: part, details })
      request.details.leaveOut(details.looksLeft.join(', '))
    }
  }
}

function withIndicators(handler: RequestHandler): RequestHandler {
  return async (answering, request) => {
    const [text = '', ...along] = request.text.split(ALONG)
    // "Show RSI on the weekly chart". An instrument may have the name of an indicator.
    const isAround = along.length === 0 && handler === display.setTimeframe
    const shown = { ...request, text: isAround ? text : along.join(' ') }
    const isAlone = indicatorsNamedIn(shown.text, answering.reading.request.indicators).length === 0
    if (isAlone) {
      // "Open AAPL with a line at 200"
      const isOther = along.length > 0 && handler !== display.setChartType && handler !== setLayout
      if (isOther && !takeTimeframe(shown.text).timeframe) request.details.leaveOut(shown.text)
      const outcome = await handler(answering, request)
      if (outcome === false && holdsAny(request.text, LENGTH_OF_TIME)) return display.changeView(answering, request)
      if (outcome !== false) await display.showNamedDays(answering, request)
      return outcome
    }
    const unclearBefore = answering.clarifications.length
    if ((await handler(answering, { ...request, text })) === false) return false
    // Of an instrument that is listed nowhere there is no chart to put them on.
    if (answering.clarifications.length === unclearBefore) return addIndicators(answering, shown)
  }
}

/**
 * Below it, nothing is changed, and the user is asked. Of the questions that the classifier hasn't learnt, and of what
 * shall not be done, fewer than 2 in 100 change anything.
 */
const SURE = 0.4
/** When a text lacks what its likeliest kind has to name, another kind may still be meant. */
const LIKELY = 0.1
/** Of an indicator, without a word that says so. */
const SURE_TO_REMOVE = 0.6
const MAX_OFFERS = 2
/** Nobody asks for so many things at once, and thousands would hold up everybody. */
const MAX_CLAUSES = 100

const ALL_OF_THEM =
  /^[\s，]*再?(?:[两三四六九][个张幅边])?(?:全?都|全部)|\b(?:both|all|everything)\b|全部|両方|모두|전부|(?:둘|두 ?개) ?다/i
const SENTENCE_END = /[.。!！?？;；\n]\s*$/
const REFERS_BACK = /\b(?:it|them|em|that|those|this)\b|[它这那]|それ|これ|그거|이거|그것/i
/** Something has to happen first. The bounds keep a long text that repeats such words from taking seconds. */
const WAITS =
  /^\W*tomorrow\b|明天再|^\s*내일|(?:如果|要是|一旦|等它?)[^，。]{0,40}\d|\b(?:if|when|once|as soon as|after|until)\b.{0,200}(?:\d|\b(?:above|below|over|under|cross\w*|close[sd]?|opens?|breaks?|falls?|rises?|drops?)\b)|(?:如果|要是|一旦|等|当|[到过破上下])[^，。]{0,40}\d[^，。]{0,40}(?:就|再|(?<!小)[时時]|的话)|(?:突破|跌破|站上|金叉|死叉|收盘)[^，。]{0,40}(?:就|再|之?后)|たら|れば|(?:ない|[たるの])なら|(?:[으하가오르지넘되래])면 (?!돼|됩|되[고니요])/i
/** "Remove the RSI unless it's useful", "没用的话删掉": nobody can judge that for the user. */
const DEPENDS =
  /\bunless\b(?!.*\b(?:already|there|so|shown)\b)|\bif\b[^,]*\b(?:use(?:ful|less)|helps?|matters?|worth|think|good|bad|sense|important|relevant|need it|needed(?!\W*$))\b|除非(?!.*已)|(?:[没有]用|必要|重要|意义|好用|需要)(?:的话|就(?![行好够]))/i
/** "The weekly chart with Bollinger bands", "打开AAPL带上MACD": what follows is to be on that chart. */
const ALONG = /\b(?:with|plus|including)\b|[+＋]|\bw\/|带上?|加上?|并(?:且)?(?:显示|叠加)/i
/** "Switch to 1h, unless it's already there" */
const UNLESS_DONE =
  /^\W*unless\b.*\b(?:already|there|so)\b|^[\s，]*除非.*已经|^[\s，]*(?:已经|如果已经)是.*就(?:算|不用)/i
/** Needs no answer beside a request. */
const THANKS =
  /^\W*(?:(?:ok,? )?(?:(?:it|that|the chart) )?(?:looks?|is) (?:good|fine|great|nice|ok(?:ay)?)|挺好的?|很好|不错|大丈夫(?:です)?|いいですね|좋아요?|괜찮아요?|thanks|thank you|thx|sorry|wait(?: a (?:second|sec|minute|moment))?|hold on|(?:actually,? )?no|actually|not sure|no (?:worries|problem)|hi|hello|hey|good (?:morning|afternoon|evening)|谢谢|抱歉|对不起|不好意思|等等|等一下|没事|没关系|[你您]好|早上好|ありがとう|(?:ちょっと|少し)?待って|すみません|ごめん(?:なさい|ね)?|こんにちは|잠깐만요?|감사합니다|고마워요?|미안(?:해요?|합니다)?|죄송(?:해요|합니다)|안녕하세요)[^\p{L}]*$/iu
const POLITE_BEHIND =
  /(?<=\S)(?:[\s,，、.。!！]*(?:\b(?:(?:many )?(?:thanks|thank you|thx|ty|cheers)(?: (?:a lot|so much|very much|in advance|mate|man|again))?|please|pls|plz)|(?:多?谢谢?|感谢)[你您啦了哈]{0,2}|ありがとう(?:ございま(?:す|した))?|よろしく(?:お願いします)?|감사(?:합니다|해요)|고마워요?))+[\s.。!！~～]*$/iu
/**
 * Goes through the question in its order: what it asks for is carried out, and `answer` tells about all that stands
 * between two requests. Each sees the workspace as the ones before have left it.
 */
export async function carryOutRequests(answering: Answering, answer: (question: string) => Promise<void>) {
  const { question, reading } = answering
  const pressed = pressedOfferIn(answering)
  answering.isChosen = pressed !== undefined
  // The clauses of such a question are the rules of the script.
  const scriptCommand = pressed ? undefined : scriptCommandOf(question)
  if (scriptCommand) return scriptCommand(answering)
  const { catalogue } = reading.markets
  const alone = pressed ? clauseOf(pressed.text, certainly(pressed.kind)) : requestGoingOn(answering)
  if (alone) return carryOut(answering, alone, { before: '', wishes: [], chartsBefore: [] })
  // "AAPL goodwill"
  const isFigure =
    ![hasChartVerb, isOrder].some((asks) => asks(question)) && isNameAlone(withoutFigures(question), catalogue)
  const isName = isFigure || isNameAlone(question, catalogue) || isAnalysisAlone(question)
  // "Monthly please" asks for that chart.
  if (isName && !PLEASE_SHOW.test(question)) return answer(question)
  // "No, I meant the weekly one" is about the question before.
  if (CORRECTS.test(question) && !hasChartVerb(question)) return answer(question)
  const alike = withMentionsAlike(question, reading.request)
  const withNames = (part: string) => withMentionedNames(part, question, reading.request)
  const signed = withNameSigns(isName ? alike : alike.replace(POLITE_BEHIND, ''), reading)
  const cut = await reading.turns.run(clausesOf(signed.text, reading.request, catalogue))
  const surelyAsked = (text: string) => {
    const ofScript = holdsAny(text, REMOVE) ? DELETES_SCRIPT : OF_SCRIPT_LIST
    if (ofScript.test(text) && !groupNamedIn(text, reading)) return certainly('script')
    if (OF_CLOSES.test(text) && changesIn(text).includes('mark')) return certainly('draw.add')
    if (asksToTell(answering, text)) return certainly('question')
    return REMINDS.test(text) || tellsWhereTo(answering, text)
      ? certainly('alert.add')
      : isOfProgram(text, question) && certainly('settings')
  }
  const found = cut.slice(0, MAX_CLAUSES).map((clause): Clause => {
    const text = signed.withNames(clause.text)
    const { labels, rest } = takeLabels(text)
    // A name forbids nothing: "Draw a line at 1900 and call it Don't buy".
    const isNamed = labels.length > 0 && holdsAny(rest, MARK) && requestIn(rest) !== undefined
    const read = { ...clause, text, things: signed.withNames(clause.things), spared: signed.withNames(clause.spared) }
    if (isNamed) return { ...read, guesses: certainly('draw.add'), meant: 'change' }
    // "Create a group called Never sell"
    const isOfName = requestIn(text) === undefined && requestIn(clause.text) !== undefined
    return { ...read, guesses: surelyAsked(clause.text) || clause.guesses, ...(isOfName && { meant: 'change' }) }
  })
  const all = readInTurn(found, answering)
  const possible: Clause[] = []
  for (const clause of all) if (!(await tellMissingScripts(answering, withNames(clause.text)))) possible.push(clause)
  if (possible.length === 0 && answering.text !== '') return undefined
  answering.startParagraph()
  // A group may be called "Don't sell".
  const said = (text: string) => withNameSigns(withoutQuotations(text), reading).text
  const clauses = possible.filter(({ text }) => !isOrder(said(text)))
  if (possible.some(({ text }) => isOrder(said(text).split(OR_ALERT)[0]!))) {
    answering.say(NO_ORDERS)
    if (!clauses.some(({ text }) => /[\p{L}\d]/u.test(text))) return undefined
    answering.startParagraph()
  }
  // "Delete the drawings and all indicators except RSI": an exception holds for all that the question asks for.
  const wishes = clauses.flatMap((clause, index): Wish[] => {
    // "Keep the alerts, just pause them"
    const { text: next = '' } = clauses[index + 1] ?? {}
    if (clause.spared && next && refersBack(next) && !holdsAny(next, OTHERS))
      return [{ text: clause.spared, from: ['remove'] }]
    if (clause.guesses[0]!.kind === 'keep' && clause.spared) return [keeping(clause.spared)]
    // "Make the 20-day average red, the others stay" is about none by its name.
    if (isWish(clause)) return REST.test(clause.text) ? [] : [wishIn(clause.text)]
    return clause.spared ? [keeping(clause.spared, clause.guesses[0]!.kind)] : []
  })
  const questionsIn = (clause: Clause): string[] => {
    const { text } = clause
    const before = clauses.slice(0, clauses.indexOf(clause))
    // "Add OBV, add MACD, explain both"
    const explained = EXPLAINS_ALL.test(text) && asksMeaning(text) ? before.filter(asksForChange) : []
    const about = explained.length > 0 ? explained : [before.at(-1) ?? clause]
    return [...new Set(about.flatMap((one) => questionsAbout(answering, text, one)))]
  }
  if (!clauses.some(asksForChange)) {
    const isNothingAsked = clauses.every((clause) => isWish(clause) && clause.guesses[0]!.kind !== 'question')
    if (isNothingAsked) return answering.say(REFUSALS.nothingAsked)
    // "别切周期，告诉我周线趋势" asks about no name, but "提醒别删，有几个" about the alerts.
    const others = clauses.filter(({ text, guesses }, index) => {
      const isSubject = /^(?:alert|indicator)/.test(sortOf(text, reading.request) ?? '')
      return guesses[0]!.kind !== 'keep' || (isSubject && !asksMeaning(clauses[index + 1]?.text ?? ''))
    })
    // "Explain it" or "What does that mean?", after "add the RSI" or alone
    const last = answering.read(lastAnswered(answering)?.question ?? '')
    const isAboutLast = asksMeaning(question)
      ? last || /\bexplain\b/i.test(question)
      : last && asksOfIndicator(question)
    if (isAboutLast) {
      const before = clauseOf(last, last ? classifyClause(last, catalogue) : certainly('chart.open'))
      return answer(questionsAbout(answering, question, before).join(' '))
    }
    return answer(others.length < clauses.length ? withNames(others.flatMap(questionsIn).join('\n')) : question)
  }
  // "左边BTC右边ETH" beside a single chart needs a second one.
  const isForTwo = clauses.some(({ text }, index) => index > 0 && nameOtherCharts(clauses[index - 1]!.text, text))
  const grid = isForTwo && clauses.every(asksForChange) ? gridFor(clauses, reading.request) : undefined
  if (grid) await answering.use('set_workspace', { quote: clauses[0]!.text.trim(), change: { what: 'grid', grid } })
  let asked: string[] = []
  let isChartUnknown = false
  let isCleared = false
  let chartsBefore: string[] = []
  const tell = async () => {
    const text = asked.filter((part) => ![THANKS, REASON, UNLESS_DONE].some((words) => words.test(part))).join('\n')
    asked = []
    if (text) await answer(withNames(text))
  }
  for (const [index, clause] of clauses.entries()) {
    if (reading.turns.isOver) await reading.turns.next()
    // "Buy 100 AAPL and put it on my watchlist"
    const before = possible[possible.indexOf(clause) - 1]?.text ?? ''
    // "不要日线了，换月线": what is not wanted needs no answer.
    if (isWish(clause)) continue
    const next = clauses[index + 1]
    // "I don't need RSI. Remove it." and "get rid of this clutter, just the candles" ask for one thing.
    const isGone = [clauses[index - 1], next?.isForAll ? next : undefined].some((one) => one?.meant === 'remove')
    const namesNone = refersBack(clause.things || clause.text) && !sortOf(clause.text, reading.request)
    if (isGone && namesNone && /^(?:indicator|draw)\.remove$/.test(clause.guesses[0]!.kind)) continue
    if (next && givesReason(clause.text, next, reading.request, catalogue)) continue
    if (next && tellsWhichAlert(clause.text, next.text)) continue
    // "Set an alert on AAPL, tell me when it drops 5%": the next part says what it waits for.
    const areAlerts = [clause, next].every((one) => one?.guesses[0]!.kind === 'alert.add')
    if (areAlerts && saysOnlyAlert(withoutNames(clause.text, catalogue))) continue
    if ([clauses[index - 1], next].some((one) => one?.guesses[0]!.kind === 'alert.add') && saysOnlyEnd(clause.text)) {
      tellOf(answering, ABOUT_ALERT.lastDay)
      continue
    }
    if (!asksForChange(clause) || (index > 0 && asksMeaning(clause.text))) {
      // "Open Tesla and tell me how it did" asks nothing of the chart when Tesla isn't listed.
      if (isChartUnknown && isOfInstrument(answering, clause.text)) continue
      const questions = questionsIn(clause)
      for (const question of questions) {
        asked.push(question)
        // Each is explained by itself, or the help would tell most about one of them.
        if (questions.length > 1) await tell()
      }
      continue
    }
    // "The averages are in the way. Remove them." tells what is to go, and needs no answer.
    const isReason = !/什么|[?？吗]\s*$/.test(before) && before.search(EXPLAINS) < 0
    if (isReason && refersBack(clause.text)) asked = asked.filter((text) => text !== before)
    await tell()
    const told = answering.text.trimEnd()
    const { kind } = clause.guesses[0]!
    // "Open Tesla, alert me under 200" is about no other chart when Tesla isn't listed.
    const { about, onEachChart } = REQUEST_KINDS[kind] ?? {}
    const isOfOther = about === 'instrument' && (kind === 'chart.open' || !onEachChart || takenAwayBy(kind))
    if (isChartUnknown && about && !isOfOther && listedInstrumentsIn(answering, clause.text).length === 0) {
      tellOf(answering, REFUSALS.whichChart, withNames(clause.text))
      continue
    }
    const [unclearBefore, countBefore] = [answering.clarifications.length, answering.proposals.length]
    if (SENTENCE_END.test(before)) chartsBefore = []
    const isDone = await carryOut(answering, clause, { before, wishes, chartsBefore })
    chartsBefore = [...chartsBefore, ...(chartsInRequest(clause.text, reading.request)?.chartIds ?? [])]
    // "Add Tesla to my watchlist, and alert me below 40"
    if (/^chart|add$/.test(kind)) isChartUnknown = answering.clarifications.length > unclearBefore
    const added = answering.text.slice(told.length).trim()
    // Of "remove everything but the candles", the chart may lack the drawings.
    const isPart = (clause.isForAll || isCleared) && countBefore > 0 && answering.proposals.length === countBefore
    // Several requests may be refused for the same reason.
    if (added && (isPart || told.split('\n\n').includes(added))) answering.write(told, { replaces: true })
    isCleared ||= kind === 'indicator.remove' && holdsAny(clause.things, CLEARS_CHART)
    if (!isDone) asked.push(clause.text)
  }
  await tell()
  const areDrawingsNamed = clauses.some(({ text }) => findDrawingType(text) !== undefined)
  if (isCleared && !areDrawingsNamed && reading.request.userDrawings?.total) tellOf(answering, DRAWINGS_STAY)
  if (cut.length > MAX_CLAUSES) tellOf(answering, REFUSALS.notAll, withNames(signed.withNames(cut[MAX_CLAUSES]!.text)))
  if (answering.text === '' && answering.proposals.length === 0) answering.say(REFUSALS.nothingAsked)
}

/** Whether a question leaves it to the clause before which instrument it is about. */
function isOfInstrument(answering: Answering, text: string): boolean {
  const topic = topicOf(text, answering.reading.markets.catalogue)
  return !isAboutMarket(topic) && !isAboutProgram(topic) && listedInstrumentsIn(answering, text).length === 0
}

/** "Buy BTC at 90k or alert me there": only the alert can be set. */
const OR_ALERT = /\bor (?=(?:alert|notify|ping|tell) me\b)|(?:或者?|要么)(?=.*(?:提醒|通知|叫)我)/i

/** Whether a clause only says what is to stay, or must not be done. */
function isWish({ text, meant, guesses }: Clause): boolean {
  return guesses[0]!.kind === 'keep' || (!meant && forbids(text) && !QUESTION_END.test(text))
}

/**
 * Reads what a clause has from the one before. It may take its place ("Go to monthly, no, weekly"), take it back, or ask for
 * something else to be done to the same things: "I don't want to delete my alerts, just pause them".
 */
function readInTurn(clauses: readonly Clause[], { reading }: Answering): Clause[] {
  return clauses.reduce<Clause[]>((kept, clause) => {
    const last = kept.at(-1)
    if (!last || clause.meant) return [...kept, clause]
    const isAsked = asksForChange(last)
    if (isAsked && (RETRACTS.test(clause.text) || takesBack(clause, last))) return kept.slice(0, -1)
    const text = clause.text.replace(CORRECTS, '').replace(THAT_IS_ALL, ' ')
    const isMilder = (HIDES.test(text) || /^(?:hide|pause)$/.test(changesIn(text).join(' '))) && !holdsAny(text, OTHERS)
    // "Delete my lines, actually just hide them"
    const isLess = isMilder && THAT_IS_ALL.test(clause.text) && refersBack(clause.text) && holdsAny(last.things, REMOVE)
    const isCorrected = isAsked && (CORRECTS.test(clause.text) || isLess)
    // "Keep my lines, just hide them"
    const isKept = !last.meant && (forbids(last.text) || (last.guesses[0]!.kind === 'keep' && isMilder))
    const verbs = [...ALL_VERBS, RegExp(HIDES, 'gi')]
    const namesNone = findDrawingType(text) === undefined && saysOnly(withoutLooks(text), ...verbs, PRICE, LISTED)
    if (!isCorrected && !(isKept && namesNone && !forbids(clause.text))) return [...kept, clause]
    const asksAnew = isKept || hasChartVerb(text) || holdsAny(text, PAUSE)
    // "Don't add AAPL to my watchlist, just open it" is about no list any more.
    const own = withoutWords(thingsIn(last.text).join(' '), WATCHLIST).replace(/[はをも]\s*$/, '')
    const things = asksAnew && namesNone ? `${own} ${text.replaceAll(RegExp(REFERS_BACK, 'gi'), ' ')}` : text
    const sort = HIDES.test(text) ? sortOf(things, reading.request) : undefined
    const read = asksAnew ? classifyClause(things, reading.markets.catalogue) : last.guesses
    const guesses = sort && sort !== 'alert' ? certainly(`${sort}.hide`) : read
    if (isCorrected) return [...kept.slice(0, -1), { ...clauseOf(things, guesses), text }]
    return [...kept, { ...clause, things, guesses, meant: changeAskedBy(guesses[0]!.kind, things) ?? 'change' }]
  }, [])
}

/** "删掉KDJ，等等，先别删" forbids the same change, and names nothing else. */
function takesBack({ text }: Clause, { things, meant, guesses }: Clause): boolean {
  const change = changeToForbid(guesses[0]!.kind, meant ?? changeAskedBy(guesses[0]!.kind, things))
  const namesNone = thingsIn(text).length === 0 && !holdsAny(text, OTHERS)
  return change !== undefined && namesNone && forbids(text) && wishIn(text).from.includes(change)
}
const LISTED = anyWord('列表|清单|一覧|一览|リスト|list|목록')
const THAT_IS_ALL = /^[\s，]*(?:而?是|只是?)|就(?:[好行]|可以)了?|不如|\b(?:actually\W+)?(?:just|only)\b|\bactually\b/i

/** "Explain it" is about the last request alone. */
const EXPLAINS_ALL = /^(?!.*(?:\b(?:it|this|that)\b|[它这](?![们些])|[そこ]れ(?!ら|ぞれ)|그거|그것|이거|이게))/i
/** Whether it is a request, and not a sentence with the same words that only asks, forbids or tells. */
function asksForChange({ text, guesses, meant }: Clause): boolean {
  const { kind } = guesses[0]!
  if (HANDLERS[kind] === undefined || asksForFigure(kind, text)) return false
  if (meant !== undefined) return !onlyTalks(text)
  return !REQUEST_KINDS[kind]?.isAnswered?.test(text) && requestIn(text) !== undefined
}

/** "Show AAPL's dividends", "显示财报": no chart shows these, so they are told. "Show the news" opens its panel. */
function asksToTell(answering: Answering, text: string): boolean {
  const { indicators } = answering.reading.request
  const isOnChart =
    display.viewsIn(text).length > 0 || findDrawingType(text) || indicatorsNamedIn(text, indicators).length > 0
  if (isOnChart || !IS_SHOWN.test(text) || /调整|조정|adjust/i.test(text)) return false
  const isPublished = PUBLISHED.test(text) || (NEWS.test(text) && listedInstrumentsIn(answering, text).length > 0)
  return isPublished || figuresNotTold(text, '').length > 0
}
const IS_SHOWN =
  /^\W*(?:show|display)\b|^[\s，]*(?:显示|看)|(?:見せて|(?<!非)表示(?:して)?|보여 ?줘요?|보여 ?주세요)[\s.。]*$/i
const PUBLISHED = /\b(?:earnings|results|filings?|announcements?)\b|财报|公告|決算|开示|開示|실적|공시/i
const NEWS = /\bnews\b|新闻|ニュース|뉴스/i

/** "Show the RSI on February 13", "MACD of 300750.SZ" and "show me AAPL's MACD" ask for values, and "show the RSI" for its line. */
function asksForFigure(kind: ClauseKind, text: string): boolean {
  if (kind === 'chart.view') return asksForVolumeOfDays(text)
  if (ADDS.test(text)) return false
  const ofInstrument = OF_INSTRUMENT.exec(text)?.slice(1).find(Boolean) ?? ''
  const undated = withoutDates(text)
  // The classifier may take "show MACD for 2026-02-13" for another change, and "show the RSI again today" is one.
  const isShown = kind.startsWith('indicator') && visibilityAskedIn(text) === true
  const isDated = isShown && /\d/.test(text) && !/\d/.test(undated)
  const ofDay = isDated || (kind === 'indicator.add' && undated !== text) ? undated : ''
  return indicatorsIn(ofInstrument || ofDay).length > 0
}
const ADDS = /\b(?:add|open|put|plot|draw|overlay|turn on|chart|with)\b|[加开画叠]|追加|추가|켜|열/i
const OF_INSTRUMENT =
  /^\W*(?:(?:show|tell|give) (?:me )?)?(?:the )?(?:([\w-]+(?: bands?)?) of (?!the\b|this\b|my\b)\S+|(?!it\b|that\b)[\w./]+['’]s ([\w-]+(?: bands?)?))\W*$/i

/** "去掉" and "Remove them" are about what was just named. */
function refersBack(text: string): boolean {
  return REFERS_BACK.test(text) || saysOnly(text, ...ALL_VERBS, RegExp(SHOWS, 'gi'), OTHERS)
}

/** What the question says besides a request. The charts that the sentence has spoken of stand in their order. */
type Around = Pick<ClauseRequest, 'before'> & { chartsBefore: readonly string[]; wishes: readonly Wish[] }

/** Returns false for a text that turns out to need an answer. */
async function carryOut(answering: Answering, clause: Clause, around: Around): Promise<boolean> {
  const withNames = (part: string) => withMentionedNames(part, answering.question, answering.reading.request)
  const { text, spared } = clause
  answering.quote = withNames(text).trim().slice(0, MAX_QUOTE_LENGTH)
  // "Don't remove the averages, only the MACD"
  const isOther = ONLY_THIS.test(text) && forbids(around.before)
  answering.isMeant = clause.meant !== undefined && (isOther || forbids(text))
  answering.startParagraph()
  if (await changeLast(answering, answering.quote)) return true
  const others = kindOfRest(answering, clause, around)
  const guesses = others ? certainly(others) : guessesBesides(answering, clause)
  const [{ kind: likeliest, probability }] = guesses as [Clause['guesses'][number]]
  // "指标太多了" only complains.
  const names = withIndicatorNames(clause.things)
  // What isn't asked for in so many words is no removal.
  const isRemovalSaid = clause.meant !== undefined || turnsOff(names)
  const isComplaint = !isRemovalSaid && holdsAny(names, INDICATORS) && !holdsAny(names, OTHERS, CLEARS_CHART)
  if (probability < SURE || (likeliest === 'indicator.remove' && isComplaint)) return offer(answering, guesses)
  const isAboutChart = REQUEST_KINDS[likeliest]?.about === 'whatIsShown' || likeliest.startsWith('chart')
  if (isAboutChart && !answering.reading.request.context) return tellOf(answering, REFUSALS.noChart)
  // "If it falls below 1900 delete my lines" is no alert.
  const isAlert = likeliest === 'alert.add' && (holdsAny(text, ALERT) || changesIn(text).length === 0)
  if ([WAITS, DEPENDS].some((words) => words.test(text)) && !isAlert) return tellOf(answering, REFUSALS.cannotWait)
  // Whatever a line is called, its name asks for nothing.
  const { labels, rest } = likeliest === 'draw.add' ? takeLabels(clause.things) : { labels: [], rest: clause.things }
  const asked = rest.trim()
  const changeOf = (kind: ClauseKind) => clause.meant ?? changeAskedBy(kind, asked)
  const change = changeToForbid(likeliest, changeOf(likeliest))
  const keptCharts = chartsKept(answering, likeliest, [spared, ...around.wishes.map((wish) => wish.text)])
  // "Keep the volume and hide only the grid"
  const isPossible = change || keptCharts.length > 0 || /^chart\.(?:view|open)|^watch/.test(likeliest)
  if (spared !== '' && !isPossible) return tellOf(answering, REFUSALS.cannotChange)
  // "Add MACD, but leave the left chart"
  const isOfEach = REQUEST_KINDS[likeliest]?.onEachChart || !isAboutChart
  if (keptCharts.length > 0 && !isOfEach && likeliest !== 'chart.layout') return tellOf(answering, REFUSALS.onAllCharts)
  const meant = [
    ...around.wishes.filter(({ from }) => change && from.includes(change)),
    ...(spared === '' ? [] : [keeping(spared)]),
    // "Add EMA 200 and remove the rest": what has just been added is none of it.
    ...(change && REST.test(asked) && sortOf(around.before, answering.reading.request) === 'indicator'
      ? [keeping(around.before)]
      : []),
  ]
  const stays = sparedBy(answering, meant, likeliest)
  // Whatever such a clause wants to keep would go with the rest.
  const isNameless = spared === '' ? [EXCEPTS, KEEPS].some((words) => words.test(asked)) : thingsIn(spared).length === 0
  const isUnclear = stays.isUnclear || (isNameless && !stays.namesAlert)
  // "Remove all averages except the red one"
  const areSome = namesSome(answering, asked, likeliest) && (spared === '' || !holdsAny(asked, OTHERS))
  if (takenAwayBy(likeliest) && (stays.leavesSome || (isUnclear && !areSome))) return tellOf(answering, NAME_EACH)
  const leastFor = (kind: ClauseKind) => (kind === 'indicator.remove' && !isRemovalSaid ? SURE_TO_REMOVE : LIKELY)
  for (const { kind } of guesses.filter((one) => one.probability >= leastFor(one.kind))) {
    const handler = HANDLERS[kind]
    if (!handler) return false
    const { context, layout } = answering.reading.request
    const isLeft = (id = '') => !/^(?:chart|draw)/.test(kind) || !keptCharts.includes(id)
    const named = chartsMeantIn(answering, asked, kind, { ...around, keptCharts })
    // "Switch to weekly, but leave this one": the others are meant.
    const isForOthers = !named && !isLeft(context?.chartId)
    const all = isForOthers ? { chartIds: layout!.panes.map(({ chartId }) => chartId), rest: asked } : named
    const charts = all && { ...all, chartIds: all.chartIds.filter(isLeft) }
    const isOfAny = REQUEST_KINDS[kind]?.about === 'instrument'
    const request = {
      ...around,
      before: around.before.replace(THANKS, '') || (isOfAny && spokenOfBefore(answering)) || '',
      text: withNames(charts?.rest ?? asked),
      change: changeOf(kind),
      isForAll: clause.isForAll ?? others !== undefined,
      spared: stays,
      labels,
      namesChart: charts !== undefined,
    }
    if (charts?.chartIds.length === 0) {
      // "ビットコインの日足に50日線を出して" asks for its chart as well.
      const asksForChart = takeTimeframe(asked).timeframe !== undefined
      if (kind !== 'replay' && (kind !== 'indicator.add' || !asksForChart))
        return tellOf(answering, REFUSALS.whichChart)
      const unclearBefore = answering.clarifications.length
      const opened = kind === 'replay' ? withoutDates(request.text) : request.text
      await handle(answering, display.openChart, { ...request, text: opened, namesChart: false })
      if (answering.clarifications.length > unclearBefore) return true
    }
    if (await handle(answering, handler, request, charts?.chartIds.length ? charts.chartIds : undefined)) return true
  }
  // "Delete @Turtle" when no chart shows it
  const isOfScript = OF_SCRIPT_LIST.test(answering.quote)
  return tellOf(answering, isOfScript ? placeFor('script', answering.quote) : REFUSALS.cannotChange)
}

/** A detail alone is about what the last change has made. */
function guessesBesides(answering: Answering, { text, guesses, meant }: Clause): Clause['guesses'] {
  const ofLast = detailOfLast(answering, text)
  if (ofLast) return certainly(ofLast)
  const [{ kind, probability }] = guesses as [Clause['guesses'][number]]
  // "Delete Drinks", "rename MACD to Signals"
  const isNoThing = RENAMES.test(text) || !sortOf(text, answering.reading.request)
  const named = isNoThing && /^(?:draw|indicator|alert)/.test(kind) && groupNamedIn(text, answering.reading)
  const groups = named ? groupsBeside(named, text, answering.reading) : []
  if (named && (RENAMES.test(text) || namesNothing(groups.at(-1)!.rest, REMOVE))) return certainly('watch.arrange')
  // Whatever the classifier takes it for, "remove" neither adds nor hides one.
  const [, sort, way] = /^(indicator|draw|alert)\.(add|hide|remove|change)$/.exec(kind) ?? []
  const asked = meant ? '' : changesIn(withoutLooks(text)).join()
  const isOther = /^(?:add|remove|hide)$/.test(asked) && way !== 'change' && way !== asked
  if (sort && isOther) return certainly(`${sort}.${asked}` as ClauseKind)
  // "Pause the AAPL one", "pause BTC"
  const isOfNamed = kind === 'replay' && listedInstrumentsIn(answering, text).length > 0 && !REPLAY.test(text)
  if (asked === 'pause' && (isOfNamed || kind === 'chart.open')) return certainly('alert.pause')
  // "Renko of 5 with RSI"
  const [chart = ''] = text.split(ALONG, 1)
  if (kind === 'indicator.add' && chart !== text && chartTypeIn(chart, { isAsked: false }))
    return certainly('chart.type')
  // "移動平均線を2本追加、20日は赤、60日は青"
  if (sort === 'indicator' && /^(?:add|mark|,)+$/.test(asked)) return certainly('indicator.add')
  // "Add BTC to Drinks" compares nothing when that is a group.
  const isOpen = kind === 'chart.compare' || probability < SURE
  const ofList = guesses.find((one) => one.kind.startsWith('watch') && one.probability > LIKELY)
  if (isOpen && ofList && groupNamedIn(text, answering.reading)) return certainly(ofList.kind)
  // "AAPL on the left, BTC on the right", "四个图看比特币：15分钟、1小时、4小时、日线"
  if (/^chart\.(?:open|timeframe)$/.test(kind)) {
    const areMany = withoutGrid(text) !== text && timeframesIn(withoutGrid(text)).length > 1
    if (areMany || contentsByPlace(answering, text).length > 0) return certainly('chart.layout')
  }
  return guesses
}

/** What "delete the rest" or "delete all" is about, when it names nothing of its own. */
function kindOfRest(answering: Answering, clause: Clause, { before, wishes }: Around): ClauseKind | undefined {
  const { things, spared, meant } = clause
  // "Keep the RSI alert, delete the others"
  if (holdsAny(before, ALERTS) && clause.guesses[0]!.kind.startsWith('alert')) return undefined
  // "Hide, not delete, my lines"
  if ((spared === '' && !holdsAny(things, OTHERS)) || REFERS_BACK.test(things)) return undefined
  if ((meant !== 'remove' && !holdsAny(things, REMOVE)) || !saysOnly(things, REMOVE, OTHERS)) return undefined
  const stays = [spared, ...wishes.map((wish) => wish.text)]
  return sortOf(before, answering.reading.request) === 'indicator' ? 'indicator.remove' : kindOfOthers(answering, stays)
}

async function handle(
  answering: Answering,
  handler: RequestHandler,
  asked: Omit<ClauseRequest, 'details'>,
  chartIds: readonly (string | undefined)[] = [undefined],
): Promise<boolean> {
  const { reading, proposals, steps } = answering
  const [textBefore, countBefore, stepsBefore] = [answering.text, proposals.length, steps.length]
  const details = new RequestDetails(asked.text, answering)
  const request = { ...asked, details }
  answering.details = details
  // The others may follow the main chart, and would have changed already.
  const { context, layout } = reading.request
  const isMain = (id = context?.chartId) => id === MAIN_CHART_ID
  const inOrder = [...chartIds.filter((id) => !isMain(id)), ...chartIds.filter(isMain)]
  let outcome: Awaited<ReturnType<RequestHandler>> = undefined
  answering.withoutSpared = (workspace) => withoutSpared(workspace, request.spared)
  for (const chartId of inOrder) {
    answering.turnTo(chartId)
    if (handler !== display.openChart) await fillNewChart(answering, request)
    outcome = await handler(answering, request)
    if (outcome === false) break
  }
  answering.withoutSpared = (workspace) => workspace
  answering.turnTo()
  if (outcome === false) return false
  const named = layout && chartsInRequest(answering.quote, reading.request)
  // "Put the left chart on weekly" and "BTC weekly" are about no other chart.
  const isOfSome = named || request.namesChart || listedInstrumentsIn(answering, request.text).length > 0
  for (const { chartId, interval } of layout && isOfSome ? layout.panes : []) {
    answering.turnTo(chartId)
    if (interval !== '' && reading.request.context!.interval === '') await display.showTimeframe(answering, interval)
  }
  answering.turnTo()
  const isCutShort = steps.slice(stepsBefore).some(({ errorCode = '' }) => errorCode.startsWith('too_many'))
  const done =
    JSON.stringify(proposals.slice(countBefore).map(({ payload }) => payload)) + answering.text.slice(textBefore.length)
  if (proposals.length > countBefore) answering.tellLeftOut(details.leftOutBeside(done))
  if (named?.chartIds.length === 1 && /"kind":"(?:indicator|display|research_tool)/.test(done))
    tellOf(answering, REFUSALS.onAllCharts)
  if (isCutShort && proposals.length > countBefore) return tellOf(answering, REFUSALS.notAll)
  if (answering.text !== textBefore || proposals.length > countBefore) return true
  const { state, errorCode = '' } = steps.at(-1) ?? {}
  // "Remove all but RSI" when the chart has no other, and "delete my lines" when it has none.
  const isIdle = steps.length === stepsBefore || state === 'succeeded'
  // "Only the RSI, hide the others": nothing is left for the second part.
  if (isIdle && countBefore > 0 && (request.isForAll || REST.test(request.text))) return true
  if (isIdle) tellOf(answering, REFUSALS.isSoAlready)
  else if (state === 'rejected') tellOf(answering, WHY_NOT[errorCode] ?? REFUSALS.nothingChanged)
  return true
}

/** The charts that the request names, or those that show the instrument which it names. */
function chartsMeantIn(
  answering: Answering,
  text: string,
  kind: ClauseKind,
  { before, chartsBefore, keptCharts }: Around & { keptCharts: readonly string[] },
): ReturnType<typeof chartsInRequest> {
  const { about, onEachChart } = REQUEST_KINDS[kind] ?? {}
  if (!about) return undefined
  const { request } = answering.reading
  const named = chartsInRequest(text, request)
  const panes = request.layout?.panes ?? []
  const allIds = panes.map(({ chartId }) => chartId)
  // "Add both to my watchlist", "add this and the right one"
  const said = `${answering.reading.earlierTurns().at(-1)?.question ?? ''} ${before}`
  const areNameless = BOTH.test(text) && namesNothing(text.replace(BOTH, ' '), WATCHLIST)
  const areBoth = named ? AND_THIS.test(named.rest) : areNameless && listedInstrumentsIn(answering, said).length === 0
  if (kind === 'watch.add' && panes.length === 2 && areBoth)
    return { chartIds: allIds, rest: (named?.rest ?? text).replace(BOTH, ' ') }
  // "都切到15分钟", also behind a request about one of them
  const isForAll = kind === 'chart.timeframe' && new Set(chartsBefore).size < 2 && ALL_OF_THEM.test(text)
  const areOthers = /^chart\.(?:open|timeframe)$/.test(kind) && THE_OTHERS.test(text)
  if (!named && (isForAll || areOthers) && panes.length > 0) {
    const spokenOf = [...chartsBefore, ...keptCharts]
    const others = spokenOf.length > 0 ? spokenOf : [request.context!.chartId]
    const chartIds = areOthers ? allIds.filter((id) => !others.includes(id)) : allIds
    return { chartIds, rest: text.replace(THE_OTHERS, ' ') }
  }
  // "Close the right chart, the left one to daily": only that one is left.
  const isOnlyOne = named?.chartIds.length === 0 && !request.layout?.panes[1] && nameOtherCharts(before, text)
  if (isOnlyOne) return { ...named, chartIds: [request.context!.chartId] }
  const isOfEach = onEachChart || (kind === 'chart.view' && display.viewsIn(text).length === 0)
  if (named) return isOfEach ? named : { ...named, chartIds: named.chartIds.slice(0, 1) }
  // "Put ETH on the right and go to 15 minutes", "打开右边的图，换成BTC": both are about that chart.
  const goesOn = (onEachChart && (kind !== 'chart.open' || BECOMES.test(text))) || about === 'chart'
  const isOfOther = kind !== 'chart.open' && listedInstrumentsIn(answering, text).length > 0
  if (goesOn && chartsBefore.length > 0 && !isOfOther)
    return { chartIds: text.search(OTHERS) >= 0 ? [...new Set(chartsBefore)] : chartsBefore.slice(-1), rest: text }
  // Of "MACD in gold", the color is no name, nor is 指数 of "指数均线".
  const plain = withIndicatorCodes(withoutAnalyses(withoutLooks(text)))
  const others = about === 'instrument' ? [] : listedInstrumentsIn(answering, plain)
  // "Take the averages off the weekly chart" when none shows weeks.
  const isHidden =
    kind === 'indicator.hide' && indicatorsNamedIn(takeTimeframe(text).rest, request.indicators).length > 0
  const { timeframe = request.context?.interval } = SHOWN_CHART.test(text) || isHidden ? takeTimeframe(text) : {}
  const changesWhatIsThere = about === 'whatIsShown' && (takenAwayBy(kind) || kind.endsWith('.change'))
  const isElsewhere = changesWhatIsThere && timeframe !== request.context?.interval
  if (isElsewhere || (about === 'whatIsShown' && namesUnlisted(answering, plain))) return { chartIds: [], rest: text }
  if (others.every((id) => id === request.context?.instrumentId)) return undefined
  const showing = panes.filter(({ instrumentId }) => others.includes(instrumentId))
  return { chartIds: showing.map(({ chartId }) => chartId), rest: text }
}

/** "…, but leave the left one", "except the right chart". "Keep the lines on the left chart" is about the lines. */
function chartsKept({ reading: { request } }: Answering, kind: ClauseKind, texts: readonly string[]): string[] {
  return texts.flatMap((text) => {
    // "Delete all indicators except the first one"
    if (!kind.startsWith('chart') && /\b(?:first|second|third|last|\d(?:st|nd|rd|th)) one\b/i.test(text)) return []
    const { chartIds = [], rest = '' } = (request.layout && chartsInRequest(text, request)) ?? {}
    const isOfOther =
      sortOf(rest, request) ?? (!/^chart\.(?:open|timeframe)$/.test(kind) && takeTimeframe(rest).timeframe)
    return isOfOther ? [] : chartIds
  })
}

const AND_THIS = /\bthis\b.*\band\b|\band this\b|这[个只张]?.*[和跟]|[和跟]这/i
const BECOMES = /^[\s，]*(?:换成|改成|切到)|^\W*(?:make|change|switch) it\b/i

function offer(answering: Answering, guesses: Clause['guesses']): true {
  const said = asSaid(answering, answering.quote)
  const offers = guesses.flatMap(({ kind }) => offerOf(kind, said, answering.reading.language) ?? [])
  answering.followUps.push(...offers.slice(0, MAX_OFFERS))
  return tellOf(answering, REFUSALS.unsure)
}

export function tellOf(answering: Answering, texts: Texts, request = answering.quote): true {
  answering.startParagraph()
  answering.say(texts, { request: asSaid(answering, request), reason: whyByRules(answering.reading) })
  return true
}

function asSaid({ quoteFor }: Answering, request: string): string {
  return plainText(quoteFor(request.trim()) ?? request)
}

function tellPlace(kind: Parameters<typeof placeFor>[0]): RequestHandler {
  // "Bought 100 AAPL, log it"
  return async (answering, { text, before }) => {
    answering.say(placeFor(kind, kind === 'review' || REFERS_BACK.test(text) ? `${before} ${text}` : text))
  }
}
