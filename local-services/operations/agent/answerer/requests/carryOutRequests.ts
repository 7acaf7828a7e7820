// What a question asks to be done, in the order in which it asks for it.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { tellLeftOut } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { anyWord, EXCEPTS, holdsAny, PRICE, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import { classifyClause, type ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import { NO_ORDERS } from '#local-services/operations/agent/answerer/helpTopic.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { findTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { MAX_QUOTE_LENGTH } from '#local-services/operations/agent/tools/actions/chartTools.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { placeFor } from '#local-services/operations/agent/answerer/doneElsewhere.ts'
import { ALERT } from './alertConditions.ts'
import { addAlert } from './alertRequests.ts'
import { isAnalysisAlone, namesAnalysis, withoutAnalyses } from './analysesInRequest.ts'
import { openChart, setTimeframe, showAnalysis } from './chartRequests.ts'
import { chartsInRequest, nameOtherCharts, SHOWN_CHART, namesUpperOrLower } from './chartsInRequest.ts'
import {
  ALL_VERBS,
  changeAskedBy,
  changesIn,
  hasChartVerb,
  HIDES,
  OTHERS,
  REMOVE,
  saysOnly,
  turnsOff,
} from './verbs.ts'
import {
  clauseOf,
  clausesOf,
  CORRECTS,
  givesReason,
  isNameAlone,
  isUnwanted,
  QUESTION_END,
  REASON,
  RETRACTS,
  sortOf,
  toChange,
  WAITS,
  type Clause,
} from './clauses.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { RequestDetails, type ClauseRequest, type RequestHandler } from './ClauseRequest.ts'
import { changeView, openPanel, setChartType, showNamedDays, VOLUME_AVERAGE } from './displayRequests.ts'
import { addDrawings, changeDrawing, changeDrawings } from './drawingRequests.ts'
import { findDrawingType, namesStandingLine } from './drawingsInRequest.ts'
import {
  changeToForbid,
  keeping,
  KEEPS,
  kindOfOthers,
  namesSome,
  sparedBy,
  thingsIn,
  wishIn,
  withoutSpared,
  type Wish,
} from './spared.ts'
import { addIndicators, changeIndicators, hideIndicators, removeIndicators, REST } from './indicatorRequests.ts'
import { indicatorsNamedIn, namesWithPeriods, withIndicatorNames } from './indicatorsInRequest.ts'
import { listedInstrumentsIn, namesUnlisted } from './instrumentsInRequest.ts'
import { correctAlert, detailOfLast, NAME_EACH } from './lastChange.ts'
import { colorIn, withoutLooks } from './looks.ts'
import { ADDS_CHART, fillNewChart, setLayout } from './layoutRequests.ts'
import { withNameSigns } from './nameSigns.ts'
import { manageAlerts } from './manageAlerts.ts'
import { arrangeWatchlist, unwatch, watch, WATCHLIST } from './memberRequests.ts'
import { offerOf, pressedOfferIn, REQUEST_KINDS } from './requestKinds.ts'
import { controlReplay } from './replayRequests.ts'
import { forbids, isOrder, requestIn } from './requestIn.ts'
import { scriptCommandOf } from '#local-services/operations/agent/answerer/scriptCommand.ts'
import { changeSettings } from './settingsRequests.ts'
import { undo } from './undoRequests.ts'

const TEXTS = {
  /** `{reason}` is why no language model answers. */
  cannotChange: {
    'zh-CN': '{reason}，这项改动做不了：「{request}」。',
    'zh-TW': '{reason}，這項變更做不了：「{request}」。',
    en: '{reason}, so this change can\'t be made: "{request}".',
    ja: '{reason}、この変更はできません：「{request}」。',
    ko: "{reason} 이 변경은 할 수 없습니다: '{request}'.",
  },
  nothingChanged: {
    'zh-CN': '没有改动，因为这里做不到：「{request}」。',
    'zh-TW': '沒有變更，因為這裡做不到：「{request}」。',
    en: 'Nothing has changed, since this isn\'t possible here: "{request}".',
    ja: '変更はありません。ここではできない操作です：「{request}」。',
    ko: "변경 사항이 없습니다. 여기서는 할 수 없는 작업입니다: '{request}'.",
  },
  noChart: {
    'zh-CN': '没有改动，因为这个提问没有附带图表：「{request}」。',
    'zh-TW': '沒有變更，因為這個提問沒有附帶圖表：「{request}」。',
    en: 'Nothing has changed, since no chart came with this request: "{request}".',
    ja: '変更はありません。この依頼にはチャートが添えられていません：「{request}」。',
    ko: "변경 사항이 없습니다. 이 요청에는 차트가 없습니다: '{request}'.",
  },
  /** One answer holds only so many changes. */
  notAll: {
    'zh-CN': '一次回答放不下全部改动，还没有做完：「{request}」。确认后请再说一遍。',
    'zh-TW': '一次回答放不下全部變更，還沒有做完：「{request}」。確認後請再說一次。',
    en: 'Not all of these changes fit into one answer, so some are still to be made: "{request}". Ask again once these are done.',
    ja: '一度の回答に収まらない変更があり、まだ残っています：「{request}」。これらが終わったら、もう一度頼んでください。',
    ko: "한 번의 답변에 모두 담을 수 없어 아직 남은 변경이 있습니다: '{request}'. 적용한 뒤 다시 요청하세요.",
  },
  nothingAsked: {
    'zh-CN': '没有改动。',
    'zh-TW': '沒有變更。',
    en: 'Nothing has changed.',
    ja: '変更はありません。',
    ko: '변경 사항이 없습니다.',
  },
  /** "Switch to the daily chart" when the chart shows days. */
  isSoAlready: {
    'zh-CN': '没有改动，因为现在已经是这样：「{request}」。',
    'zh-TW': '沒有變更，因為現在已經是這樣：「{request}」。',
    en: 'Nothing has changed, since it is so already: "{request}".',
    ja: '変更はありません。すでにその状態です：「{request}」。',
    ko: "변경 사항이 없습니다. 이미 그렇게 되어 있습니다: '{request}'.",
  },
  /** "Pin BTC" when it isn't there. */
  notWatched: {
    'zh-CN': '自选股里没有它，所以没有改动：「{request}」。',
    'zh-TW': '自選股裡沒有它，所以沒有變更：「{request}」。',
    en: 'Nothing has changed, since it isn\'t in your watchlist: "{request}".',
    ja: 'ウォッチリストにないため、変更はありません：「{request}」。',
    ko: "관심종목에 없어 변경하지 않았습니다: '{request}'.",
  },
  cannotWait: {
    'zh-CN': '只有预警可以等条件，所以没有做：「{request}」。',
    'zh-TW': '只有警示可以等條件，所以沒有做：「{request}」。',
    en: 'Only alerts can wait for something, so this has not been done: "{request}".',
    ja: '条件を待てるのはアラートだけなので、実行していません：「{request}」。',
    ko: "조건을 기다릴 수 있는 것은 알림뿐이라 실행하지 않았습니다: '{request}'.",
  },
  whichChart: {
    'zh-CN': '还不清楚指的是哪张图：「{request}」。',
    'zh-TW': '還不清楚指的是哪張圖：「{request}」。',
    en: 'It is not clear which chart is meant: "{request}".',
    ja: 'どのチャートのことかがわかりません：「{request}」。',
    ko: "어느 차트인지 분명하지 않습니다: '{request}'.",
  },
  unsure: {
    'zh-CN': '还不确定要改什么，所以没有动：「{request}」。是下面的意思，就点一下。',
    'zh-TW': '還不確定要改什麼，所以沒有動：「{request}」。是下面的意思，就點一下。',
    en: 'It is not clear what is to change, so nothing has: "{request}". If it is what the button below says, press it.',
    ja: '何を変更するのかがはっきりしないため、何も変えていません：「{request}」。下のボタンのとおりなら、押してください。',
    ko: "무엇을 바꿀지 분명하지 않아 그대로 두었습니다: '{request}'. 아래 버튼의 뜻이 맞으면 누르세요.",
  },
  /** One that was chosen behind "@", and deleted since. */
  alertMissing: {
    'zh-CN': '这个预警已经不在了：「{request}」。',
    'zh-TW': '這個警示已經不在了：「{request}」。',
    en: 'That alert no longer exists: "{request}".',
    ja: 'そのアラートはもうありません：「{request}」。',
    ko: "그 알림은 더 이상 없습니다: '{request}'.",
  },
} satisfies Record<string, Texts>

/** By the refusals of tools. */
const WHY_NOT: Partial<Record<string, Texts>> = {
  alert_missing: TEXTS.alertMissing,
  not_in_watchlist: TEXTS.notWatched,
  view_no_change: TEXTS.isSoAlready,
  already_in_watchlist: TEXTS.isSoAlready,
  drawing_already_removed: TEXTS.isSoAlready,
}

/** A kind without a row is answered in words, like a question. */
const HANDLERS: Partial<Record<ClauseKind, RequestHandler>> = {
  'indicator.add': byTheirNames(addIndicators),
  'indicator.remove': byTheirNames(removeIndicators),
  'indicator.change': byTheirNames(changeIndicators),
  'indicator.hide': byTheirNames(hideIndicators),
  'chart.open': withIndicators(openChart),
  'chart.timeframe': withIndicators(setTimeframe),
  'chart.type': withIndicators(setChartType),
  'chart.view': changeView,
  'chart.layout': setLayout,
  'chart.compare': tellPlace('chart.compare'),
  'draw.add': addDrawings,
  'draw.change': changeDrawing,
  'draw.remove': changeDrawings,
  'draw.hide': changeDrawings,
  'analysis.show': showAnalysis,
  'alert.add': addAlert,
  'alert.change': manageAlerts,
  'alert.remove': manageAlerts,
  'alert.pause': manageAlerts,
  'watch.add': watch,
  'watch.remove': unwatch,
  'watch.arrange': arrangeWatchlist,
  replay: controlReplay,
  settings: changeSettings,
  panel: openPanel,
  review: tellPlace('review'),
  share: tellPlace('share'),
  script: tellPlace('script'),
  backtest: tellPlace('script'),
  undo,
}
/** "The weekly chart with Bollinger bands", "打开AAPL带上MACD": what follows is to be on that chart. */
const ALONG = /\b(?:with|plus|including)\b|[+＋]|带上?|加上?|[并並](?:且)?(?:显示|叠加)/i
const OPENS = /^\W*(?:open|load|pull up)\b|^\s*打[开開]|開いて|열어/i

function byTheirNames(handler: RequestHandler): RequestHandler {
  return (answering, request) => {
    // The average over the volume bars is no indicator.
    if (holdsAny(request.text, VOLUME_AVERAGE)) return changeView(answering, request)
    return handler(answering, { ...request, text: withIndicatorNames(request.text) })
  }
}

function withIndicators(handler: RequestHandler): RequestHandler {
  return async (answering, request) => {
    const [before = '', ...along] = request.text.split(ALONG)
    // "Show RSI on the weekly chart". An instrument may have the name of an indicator.
    const isAround = along.length === 0 && handler === setTimeframe
    const text = isAround ? request.text : before
    const shown = { ...request, text: isAround ? request.text : along.join(' ') }
    const isAlone = indicatorsNamedIn(shown.text, answering.reading.request.indicators).length === 0
    const unclearBefore = answering.clarifications.length
    if (isAlone) {
      const outcome = await handler(answering, request)
      const isClear = outcome !== false && answering.clarifications.length === unclearBefore
      if (isClear && handler !== setChartType) await showNamedDays(answering, request)
      return outcome
    }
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
const ALL_OF_THEM = /^[\s，]*(?:全?都|全部)|\b(?:both|all)\b|全部|両方|모두|둘 다/i
/** What is left of a verb in Korean and Japanese. */
const PLEASE = /줘|주세요|해|[은는을를]|ください|くれ|て/g

const PLEASE_SHOW = /\b(?:please|pls|plz)\b|お願い|부탁/i
const SENTENCE_END = /[.。!！?？;；\n]\s*$/
const REFERS_BACK = /\b(?:it|them|that|those|this)\b|[它这那]|それ|これ|그거|이거|그것/i
/** "Switch to 1h, unless it's already there" */
const UNLESS_DONE =
  /^\W*unless\b.*\b(?:already|there|so)\b|^[\s，]*除非.*已经|^[\s，]*(?:已经|如果已经)是.*就(?:算|不用)/i
/** Needs no answer beside a request. */
const THANKS =
  /^\W*(?:thanks|thank you|thx|hi|hello|hey|good (?:morning|afternoon|evening)|谢谢|[你您]好|早上好|ありがとう|すみません|こんにちは|감사합니다|고마워|안녕하세요)[^\p{L}]*$/iu
const POLITE_BEHIND =
  /(?<=\S)(?:[\s,，、.。!！]*(?:\b(?:(?:many )?(?:thanks|thank you|thx|ty|cheers)(?: (?:a lot|so much|very much|in advance|mate|man|again))?|please|pls|plz)|(?:多?谢谢?|感谢)[你您啦了哈]{0,2}|ありがとう(?:ございま(?:す|した))?|よろしく(?:お願いします)?|감사(?:합니다|해요)|고마워요?))+[\s.。!！~～]*$/iu
/**
 * Goes through the question in its order: what it asks for is carried out, and `answer` tells about all that stands
 * between two requests. Each sees the workspace as the ones before have left it.
 */
export async function carryOutRequests(
  answering: Answering,
  answer: (question: string) => Promise<void>,
): Promise<void> {
  const { question, reading } = answering
  const pressed = pressedOfferIn(answering)
  if (pressed) {
    const { kind, text } = pressed
    answering.isChosen = true
    await carryOut(answering, clauseOf(text, [{ kind, probability: 1 }]), { before: '', wishes: [], chartsBefore: [] })
    return
  }
  // The clauses of such a question are the rules of the script.
  const scriptCommand = scriptCommandOf(question)
  if (scriptCommand) {
    await scriptCommand(answering)
    return
  }
  const { catalogue } = reading.markets
  // "Monthly please" asks for that chart.
  const isAskedFor = PLEASE_SHOW.test(question) && !QUESTION_END.test(question)
  const isName =
    isNameAlone(question, catalogue) || (namesAnalysis(question) && isNameAlone(withoutAnalyses(question), catalogue))
  if ((isName || isAnalysisAlone(question)) && !isAskedFor) return answer(question)
  // "No, I meant the weekly one" is about the question before.
  if (CORRECTS.test(question) && !hasChartVerb(question)) return answer(question)
  const signed = withNameSigns(question.replace(POLITE_BEHIND, ''), reading)
  const cut = await reading.turns.run(clausesOf(signed.text, reading.request, catalogue))
  const found = cut.slice(0, MAX_CLAUSES).map((clause) => ({
    ...clause,
    text: signed.withNames(clause.text),
    things: signed.withNames(clause.things),
    spared: signed.withNames(clause.spared),
  }))
  const all = withThingsForbidden(withoutCorrected(found, catalogue), reading.request, catalogue)
  const clauses = all.filter(({ text }) => !isOrder(text))
  if (clauses.length < all.length) {
    answering.say(NO_ORDERS)
    if (!clauses.some(({ text }) => /[\p{L}\d]/u.test(text))) return undefined
    answering.startParagraph()
  }
  // "Delete the drawings and all indicators except RSI": an exception holds for all that the question asks for.
  const wishes = clauses.flatMap((clause): Wish[] => {
    if (isWish(clause)) return [wishIn(clause.text)]
    return clause.spared ? [keeping(clause.spared, clause.guesses[0]!.kind)] : []
  })
  if (!clauses.some(asksForChange)) {
    const isNothingAsked = (clause: Clause) => {
      const { kind } = clause.guesses[0]!
      return (isWish(clause) && (kind === 'keep' || HANDLERS[kind])) || !/[\p{L}\d]/u.test(clause.text)
    }
    if (clauses.every(isNothingAsked)) return answering.say(TEXTS.nothingAsked)
    // "别切周期，告诉我周线趋势" asks about no name, but "提醒别删，有几个" about the alerts.
    const others = clauses.filter(({ text, guesses }) => {
      return guesses[0]!.kind !== 'keep' || /^(?:alert|indicator)/.test(sortOf(text, reading.request) ?? '')
    })
    return answer(others.length < clauses.length ? others.map(({ text }) => text).join('\n') : question)
  }
  // "左边BTC右边ETH" beside a single chart needs a second one.
  const isForTwo = clauses.some(({ text }, index) => index > 0 && nameOtherCharts(clauses[index - 1]!.text, text))
  const hasLayout = clauses.some(({ guesses }) => guesses[0]!.kind === 'chart.layout')
  if (isForTwo && !hasLayout && !reading.request.layout && clauses.every(asksForChange)) {
    const grid = namesUpperOrLower(clauses[0]!.text) ? '2x1' : '1x2'
    await answering.use('set_workspace', { quote: clauses[0]!.text.trim(), change: { what: 'grid', grid } })
  }
  let asked: string[] = []
  let isChartUnknown = false
  let chartsBefore: string[] = []
  const tell = async () => {
    const needsAnswer = (part: string) => {
      return /[\p{L}\d]/u.test(part) && ![THANKS, REASON, UNLESS_DONE].some((words) => words.test(part))
    }
    const text = asked.filter(needsAnswer).join('\n')
    asked = []
    if (text) await answer(text)
  }
  for (const [index, clause] of clauses.entries()) {
    if (reading.turns.isOver) await reading.turns.next()
    const before = clauses[index - 1]?.text ?? ''
    // "不要日线了，换月线": what is not wanted needs no answer.
    if (isWish(clause)) continue
    // "I don't need RSI. Remove it." asks for one thing.
    if (index > 0 && isUnwanted(clauses[index - 1]!) && refersBack(clause.text) && holdsAny(clause.text, REMOVE))
      continue
    const next = clauses[index + 1]
    if (next && givesReason(clause.text, next, reading.request, catalogue)) continue
    if (!asksForChange(clause)) {
      asked.push(aboutBefore(answering, clause.text, before))
      continue
    }
    // "The averages are in the way. Remove them." tells what is to go, and needs no answer.
    if (refersBack(clause.text) && !QUESTION_END.test(before)) asked = asked.filter((text) => text !== before)
    await tell()
    const told = answering.text.trimEnd()
    const { kind } = clause.guesses[0]!
    // "Open Tesla, alert me under 200" is about no other chart when Tesla isn't listed.
    if (isChartUnknown && isAboutOpenedChart(kind) && listedInstrumentsIn(answering, clause.text).length === 0) {
      tellOf(answering, TEXTS.whichChart, clause.text)
      continue
    }
    const unclearBefore = answering.clarifications.length
    if (SENTENCE_END.test(before)) chartsBefore = []
    const isDone = await carryOut(answering, clause, { before, wishes, chartsBefore })
    chartsBefore = [...chartsBefore, ...(chartsInRequest(clause.text, reading.request)?.chartIds ?? [])]
    if (kind.startsWith('chart')) isChartUnknown = answering.clarifications.length > unclearBefore
    const added = answering.text.slice(told.length).trim()
    // Several requests may be refused for the same reason.
    if (added && told.split('\n\n').includes(added)) answering.write(told, { replaces: true })
    if (!isDone) asked.push(clause.text)
  }
  await tell()
  if (cut.length > MAX_CLAUSES) tellOf(answering, TEXTS.notAll, signed.withNames(cut[MAX_CLAUSES]!.text))
  if (answering.text === '' && answering.proposals.length === 0) answering.say(TEXTS.nothingAsked)
}

/** Whether a clause only says what is to stay, or must not be done. */
function isWish({ text, meant, guesses }: Clause): boolean {
  return guesses[0]!.kind === 'keep' || (!meant && forbids(text) && !QUESTION_END.test(text))
}

/** Whether a request goes on about the chart that was asked for just before. */
function isAboutOpenedChart(kind: ClauseKind): boolean {
  const { about, onEachChart, takesAway } = REQUEST_KINDS[kind] ?? {}
  return kind !== 'chart.open' && about !== undefined && (about !== 'instrument' || Boolean(onEachChart && !takesAway))
}

/** Whatever begins with a "no" takes the place of the request before: "Go to monthly, no, weekly". */
function withoutCorrected(clauses: readonly Clause[], catalogue: Catalogue): Clause[] {
  return clauses.reduce<Clause[]>((kept, clause) => {
    const last = kept.at(-1)
    if (last && (RETRACTS.test(clause.text) || takesBack(clause, last)) && asksForChange(last)) return kept.slice(0, -1)
    if (!last || !CORRECTS.test(clause.text) || !asksForChange(last)) return [...kept, clause]
    const text = clause.text.replace(CORRECTS, '')
    const guesses = hasChartVerb(text) ? classifyClause(text, catalogue) : last.guesses
    return [...kept.slice(0, -1), clauseOf(text, guesses)]
  }, [])
}

/** "删掉KDJ，等等，先别删" forbids the same change, and names nothing else. */
function takesBack({ text }: Clause, { things, meant, guesses }: Clause): boolean {
  const change = meant ?? changeAskedBy(guesses[0]!.kind, things)
  const namesNone = thingsIn(text).length === 0 && !holdsAny(text, OTHERS)
  return change !== undefined && namesNone && forbids(text) && wishIn(text).from.includes(change)
}

/** "Add RSI and tell me what it means" asks about the indicator, and "how is it doing" about the chart. */
function aboutBefore({ reading }: Answering, text: string, before: string): string {
  const [id, ...others] = indicatorsNamedIn(withIndicatorNames(before), reading.request.indicators)
  const isAbout = id && others.length === 0 && ASKS_MEANING.test(text)
  return isAbout ? fillText(WHAT_IT_IS[reading.language], { name: id }) : text
}
const ASKS_MEANING =
  /\b(?:what (?:it|they|that)(?: is| are|['’]s)?(?: for| mean\w*| do(?:es)?| says?)?|explain(?: it| them| that)?)\W*$|(?:它|这个?|那个?)?(?:是?干[嘛什]|什么意思|是什么|怎么[看用])[\s\S]{0,4}$|^[\s，]*(?:解释|说明)(?:一下|下)?它?[\s。]*$|(?:意味|説明)[^、。]{0,8}$|(?:뭔지|의미|설명)[^,.]{0,8}$/i
const WHAT_IT_IS: Texts = {
  'zh-CN': '什么是{name}',
  'zh-TW': '什麼是{name}',
  en: 'What does {name} mean?',
  ja: '{name}とは',
  ko: '{name}가 뭐예요?',
}

/** "I don't want to delete my alerts, just pause them" asks for something else to be done to the same things. */
function withThingsForbidden(clauses: readonly Clause[], request: TurnRequest, catalogue: Catalogue): Clause[] {
  return clauses.map((clause, index) => {
    const before = clauses[index - 1]
    const goesOn = before && !before.meant && forbids(before.text) && !clause.meant && !forbids(clause.text)
    const text = clause.text.replace(THAT_IS_ALL, ' ')
    const namesNone = saysOnly(withoutLooks(text), ...ALL_VERBS, WATCHLIST, PRICE, LISTED)
    const isListed = holdsAny(text, LISTED) && !holdsAny(text, WATCHLIST)
    if (!goesOn || (changesIn(clause.text).length === 0 && !isListed) || !namesNone) return clause
    // "Don't add AAPL to my watchlist, just open it" is about no list any more.
    const own = withoutWords(thingsIn(before.text).join(' '), WATCHLIST)
    const things = `${own} ${text.replaceAll(RegExp(REFERS_BACK, 'gi'), ' ')}`
    // "Don't delete my alerts, just show me the list"
    if (isListed) return clauseOf(things, classifyClause(things, catalogue))
    const sort = sortOf(own, request)
    const { from } = wishIn(clause.text)
    // "Off" pauses an alert.
    const change = sort === 'alert' && from.includes('pause') ? 'pause' : from[0]
    if (change && change !== 'change' && sort) return { ...clause, things, meant: change, ...toChange(sort, change) }
    const guesses = classifyClause(things, catalogue)
    return { ...clause, things, guesses, meant: changeAskedBy(guesses[0]!.kind, things) ?? 'change' }
  })
}
const LISTED = anyWord('列表|清单|一覧|一览|リスト|list|목록')
const THAT_IS_ALL = /^[\s，]*而?是|就(?:[好行]|可以)了?|不如|\bjust\b/i

/** Whether it is a request, and not a sentence with the same words that only asks, forbids or tells. */
function asksForChange({ text, guesses, meant }: Clause): boolean {
  const { kind } = guesses[0]!
  if (HANDLERS[kind] === undefined) return false
  return meant !== undefined || (!REQUEST_KINDS[kind]?.isAnswered?.test(text) && requestIn(text) !== undefined)
}

/** "去掉" and "Remove them" are about what was just named. */
function refersBack(text: string): boolean {
  return (
    REFERS_BACK.test(text) ||
    // "画线全删了" names the drawings.
    (findDrawingType(text) === undefined &&
      !/\p{L}/u.test(withoutWords(text, ...ALL_VERBS, OTHERS).replaceAll(PLEASE, ' ')))
  )
}

/** Returns false for a text that turns out to need an answer. */
async function carryOut(
  answering: Answering,
  clause: Clause,
  { wishes, ...around }: Pick<ClauseRequest, 'before' | 'chartsBefore'> & { wishes: readonly Wish[] },
): Promise<boolean> {
  const quote = clause.text.trim().slice(0, MAX_QUOTE_LENGTH)
  answering.isMeant = clause.meant !== undefined && forbids(clause.text)
  answering.startParagraph()
  if (await correctAlert(answering, quote)) return true
  const others = kindOfRest(answering, clause, { before: around.before, wishes })
  const guesses: Clause['guesses'] = others ? [{ kind: others, probability: 1 }] : guessesBesides(answering, clause)
  const [{ kind: likeliest, probability }] = guesses as [Clause['guesses'][number]]
  if (probability < SURE) return offer(answering, quote, guesses)
  const refuse = (why: Texts) => tellOf(answering, why, quote)
  const { about, takesAway } = REQUEST_KINDS[likeliest] ?? {}
  const isAboutChart = about === 'whatIsShown' || likeliest.startsWith('chart')
  if (isAboutChart && !answering.reading.request.context) return refuse(TEXTS.noChart)
  // "If it falls below 1900 delete my lines" is no alert.
  const isAlert = likeliest === 'alert.add' && (holdsAny(quote, ALERT) || changesIn(quote).length === 0)
  if (WAITS.test(quote) && !isAlert) return refuse(TEXTS.cannotWait)
  const { spared } = clause
  const asked = clause.things.trim()
  const isForAll = clause.isForAll ?? (others !== undefined && (spared !== '' || holdsAny(asked, OTHERS)))
  const changeOf = (kind: ClauseKind) => clause.meant ?? changeAskedBy(kind, asked)
  const change = changeToForbid(likeliest, changeOf(likeliest))
  // "Keep the volume and hide only the grid"
  const isOther =
    likeliest === 'chart.view' && !holdsAny(asked, OTHERS) && !chartsInRequest(spared, answering.reading.request)
  if (spared !== '' && !change && !isOther) return refuseChange(answering, quote)
  const { indicators } = answering.reading.request
  const meant = [
    ...wishes.filter(({ from }) => change && from.includes(change)),
    ...(spared === '' ? [] : [keeping(spared)]),
    // "Add EMA 200 and remove the rest": what has just been added is none of it.
    ...(change && (REST.test(asked) || (others && KEEPS.test(around.before)))
      ? namesWithPeriods(around.before, indicators).map((name) => keeping(name))
      : []),
  ]
  const stays = sparedBy(answering, meant, likeliest)
  const isUnclear = stays.isUnclear || (spared === '' && EXCEPTS.test(asked))
  // Whatever such a clause wants to keep would go with the rest.
  const keepsSome = spared === '' && !clause.meant && KEEPS.test(asked)
  if (takesAway && (keepsSome || (isUnclear && !namesSome(answering, asked, likeliest)))) return refuse(NAME_EACH)
  // What isn't asked for in so many words is no removal.
  const mayBe = (kind: ClauseKind) => kind !== 'indicator.remove' || clause.meant || turnsOff(asked)
  const likely = guesses.filter(({ kind, probability: own }) => own >= (mayBe(kind) ? LIKELY : SURE_TO_REMOVE))
  for (const { kind } of likely) {
    const handler = HANDLERS[kind]
    if (!handler) return false
    const charts = chartsMeantIn(answering, asked, kind, around.chartsBefore)
    const request = {
      ...around,
      quote,
      text: charts?.rest ?? asked,
      change: changeOf(kind),
      isForAll,
      spared: stays,
      namesChart: charts !== undefined,
    }
    if (charts?.chartIds.length === 0) {
      // "ビットコインの日足に50日線を出して" asks for its chart as well.
      const asksForChart = findTimeframe(asked) !== undefined || OPENS.test(asked)
      if (kind !== 'indicator.add' || !asksForChart) return refuse(TEXTS.whichChart)
      const unclearBefore = answering.clarifications.length
      await handle(answering, openChart, { ...request, namesChart: false })
      if (answering.clarifications.length > unclearBefore) return true
    }
    if (await handle(answering, handler, request, charts?.chartIds.length ? charts.chartIds : undefined)) return true
  }
  return refuseChange(answering, quote)
}

/** A detail alone is about what the last change has made. */
function guessesBesides(answering: Answering, { text, guesses }: Clause): Clause['guesses'] {
  const kind = detailOfLast(answering, text)
  if (kind) return [{ kind, probability: 1 }]
  if (/^(?:indicator\.add|chart\.compare)$/.test(guesses[0]!.kind) && ADDS_CHART.test(text))
    return [{ kind: 'chart.layout', probability: 1 }]
  // "一万四那条给我标红" draws no second line.
  const isOfLine = guesses[0]!.kind === 'draw.add' && colorIn(text) !== undefined && namesStandingLine(text)
  return isOfLine ? [{ kind: 'draw.change', probability: 1 }] : guesses
}

/** What "delete the rest" or "delete all" is about, when it names nothing of its own. */
function kindOfRest(
  answering: Answering,
  { things, spared, meant }: Clause,
  { before, wishes }: { before: string; wishes: readonly Wish[] },
): ClauseKind | undefined {
  const rest = withoutWords(things, REMOVE, OTHERS).replaceAll(PLEASE, ' ')
  if ((meant !== 'remove' && !holdsAny(things, REMOVE)) || /\p{L}/u.test(rest)) return undefined
  const stays = [spared, ...wishes.map((wish) => wish.text)]
  const kind =
    sortOf(before, answering.reading.request) === 'indicator' ? 'indicator.remove' : kindOfOthers(answering, stays)
  return kind?.startsWith('alert') || !HIDES.test(things) ? kind : (kind?.replace('remove', 'hide') as ClauseKind)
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
  // Charts without a timeframe of their own follow the active one, and would have changed already.
  const ownId = reading.request.context?.chartId
  const isOwn = (chartId: string | undefined) => chartId === ownId
  const inOrder = [...chartIds.filter((id) => !isOwn(id)), ...chartIds.filter(isOwn)]
  let isCutShort = false
  let outcome: Awaited<ReturnType<RequestHandler>> = undefined
  answering.withoutSpared = (workspace) => withoutSpared(workspace, request.spared)
  for (const chartId of inOrder) {
    answering.turnTo(chartId)
    if (handler !== openChart) await fillNewChart(answering, request)
    outcome = await handler(answering, request)
    answering.turnTo()
    if (outcome === false) break
    isCutShort ||= outcome === 'partly'
  }
  answering.withoutSpared = (workspace) => workspace
  answering.turnTo()
  if (outcome === false) return false
  isCutShort ||= steps.slice(stepsBefore).some(({ errorCode = '' }) => errorCode.startsWith('too_many'))
  const done =
    JSON.stringify(proposals.slice(countBefore).map(({ payload }) => payload)) + answering.text.slice(textBefore.length)
  const leftOut = proposals.length > countBefore ? details.leftOutBeside(done) : []
  if (leftOut.length > 0) {
    answering.startParagraph()
    answering.write(
      tellLeftOut(
        leftOut.map((one) => answering.asWritten(one)),
        reading.language,
      ),
    )
  }
  if (isCutShort && proposals.length > countBefore) return tellOf(answering, TEXTS.notAll, request.quote)
  if (answering.text !== textBefore || proposals.length > countBefore) return true
  const { state, errorCode = '' } = steps.at(-1) ?? {}
  // "Remove all but RSI" when the chart has no other, and "delete my lines" when it has none.
  const isIdle = steps.length === stepsBefore || state === 'succeeded'
  if (isIdle) tellOf(answering, TEXTS.isSoAlready, request.quote)
  else if (state === 'rejected') tellOf(answering, WHY_NOT[errorCode] ?? TEXTS.nothingChanged, request.quote)
  return true
}

/** The charts that the request names, or those that show the instrument which it names. */
function chartsMeantIn(
  answering: Answering,
  text: string,
  kind: ClauseKind,
  chartsBefore: readonly string[],
): ReturnType<typeof chartsInRequest> {
  const { about, onEachChart, takesAway } = REQUEST_KINDS[kind] ?? {}
  if (!about) return undefined
  const { request } = answering.reading
  const named = chartsInRequest(text, request)
  // "都切到15分钟"
  const isForAll = kind === 'chart.timeframe' && chartsBefore.length === 0 && ALL_OF_THEM.test(text)
  if (!named && isForAll && request.layout) {
    return { chartIds: request.layout.panes.map(({ chartId }) => chartId), rest: text }
  }
  if (named) return onEachChart ? named : { ...named, chartIds: named.chartIds.slice(0, 1) }
  // "Put ETH on the right and go to 15 minutes": both are about that chart.
  const goesOn = (onEachChart && kind !== 'chart.open') || about === 'chart'
  if (goesOn && chartsBefore.length > 0 && listedInstrumentsIn(answering, text).length === 0) {
    return { chartIds: text.search(OTHERS) >= 0 ? [...new Set(chartsBefore)] : chartsBefore.slice(-1), rest: text }
  }
  // Of "MACD in blue", the color is no name.
  const aboutIndicator = kind.startsWith('indicator')
  const others =
    about === 'instrument'
      ? []
      : listedInstrumentsIn(answering, withoutAnalyses(aboutIndicator ? withoutLooks(text) : text))
  if (about === 'whatIsShown' && namesUnlisted(answering, text)) return { chartIds: [], rest: text }
  // "Take the averages off the weekly chart" when none shows weeks.
  const { timeframe = request.context?.interval } = SHOWN_CHART.test(text) ? (findTimeframe(text) ?? {}) : {}
  const changesWhatIsThere = about === 'whatIsShown' && (takesAway !== undefined || kind.endsWith('.change'))
  if (changesWhatIsThere && timeframe !== request.context?.interval) return { chartIds: [], rest: text }
  if (others.every((id) => id === request.context?.instrumentId)) return undefined
  const panes = request.layout?.panes.filter(({ instrumentId }) => others.includes(instrumentId)) ?? []
  return { chartIds: panes.map(({ chartId }) => chartId), rest: text }
}

function offer(answering: Answering, quote: string, guesses: Clause['guesses']): true {
  const { language } = answering.reading
  const offers = guesses
    .flatMap(({ kind }) => offerOf(kind, asSaid(answering, quote), language) ?? [])
    .slice(0, MAX_OFFERS)
  answering.followUps.push(...offers)
  return tellOf(answering, TEXTS.unsure, quote)
}

function tellOf(answering: Answering, texts: Texts, request: string): true {
  answering.startParagraph()
  answering.say(texts, { request: asSaid(answering, request) })
  return true
}

export function refuseChange(answering: Answering, request: string): true {
  const { reading } = answering
  answering.startParagraph()
  const reason = whyByRules(reading)
  answering.say(TEXTS.cannotChange, { reason, request: asSaid(answering, request) })
  return true
}

function asSaid({ quoteFor }: Answering, request: string): string {
  return plainText(quoteFor(request.trim()) ?? request)
}

function tellPlace(kind: Parameters<typeof placeFor>[0]): RequestHandler {
  // "Bought 100 AAPL, log it"
  return async (answering, { text, before }) => {
    answering.say(placeFor(kind, REFERS_BACK.test(text) ? `${before} ${text}` : text))
  }
}
