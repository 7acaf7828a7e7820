import { INDICES, marketOfChart } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { OWN_MARKET } from '#packages/core/markets/edition.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { TURN_PRESETS } from '#packages/core/agent/contract.ts'
import type { Answerer, Answering } from './Answering.ts'
import { asksMeaning } from './askedMeaning.ts'
import { carryOutRequests, refuseChange } from './requests/carryOutRequests.ts'
import { isNameAlone } from './requests/clauses.ts'
import { ALL_VERBS, hasChartVerb, saysOnly } from './requests/verbs.ts'
import { chineseSubjectIn } from './chineseSubject.ts'
import { comparesTimes, datesInQuestion, dateWordsIn, withoutDates, withoutTimes } from './datesInQuestion.ts'
import { takeTimeframe } from './timeframesInQuestion.ts'
import { asksAmongThem, correctsRequest, goOn, type Asked } from './followUps.ts'
import { ACCOUNTS_FIGURES, accountsTopic } from './accountsTopic.ts'
import { namesTable, shareTablesTopic } from './datasetTopics.ts'
import { watchedInstruments } from '#local-services/operations/agent/tools/member/watchlistSnapshot.ts'
import { figuresNotTold } from './figureWords.ts'
import { extremeBarTopic } from './extremeBarTopic.ts'
import { ASKS_FOR_ORDERS, helpTopic, namesSomething } from './helpTopic.ts'
import { hoursTopic, priceLimitTopic, profileTopic } from './instrumentFacts.ts'
import { changeLast } from './requestGoingOn.ts'
import {
  asksAboutOwnStocks,
  greetingTopic,
  holdingsTopic,
  NEWS,
  scriptsTopic,
  tellOwnListings,
  tellOwnNews,
  trainingTopic,
  TRY,
} from './memberTopics.ts'
import { analysesTopic } from './analysesTopic.ts'
import { patternsTopic, trendLineTopic } from './patternTopics.ts'
import { announcementsTopic, bookTopic, dragonTopic, newsTopic, quoteNews } from './publishedTopics.ts'
import { QuestionDetails, tellLeftOut } from './QuestionDetails.ts'
import { correctSpelling } from './spelling.ts'
import {
  asksOnlyAboutUnlisted,
  namesInQuestion,
  namesLeftIn,
  partNamesIn,
  saysOnlyNames,
  UNCLEAR,
  unlistedNamesIn,
  withoutTopics,
} from './namesInQuestion.ts'
import { checkupTopic, checkWatchlist, groupsAskedAbout } from './checkupTopic.ts'
import { comparesBoards, limitTopic, namesOnlyBoard, overviewTopic, sectorTopic } from './marketTopics.ts'
import {
  isMarketIndex,
  marketIndexBeside,
  marketIndexIn,
  marketIndexNamed,
  marketNamedIn,
  withoutMarketName,
} from './namedMarkets.ts'
import { doubtfulNamesIn, rareNamesIn } from './rareNames.ts'
import { risingDaysTopic } from './risingDaysTopic.ts'
import { ranksStocks, screenTopic, STOCKS } from './screenTopic.ts'
import { toCompanies } from './suits.ts'
import { earlierSearch, isSearch, searchChosen } from './searchStocks.ts'
import { readStockConditions } from './stockConditions.ts'
import { analyzeStructure, timeframesTopic } from './structureTopic.ts'
import { tellDrawing } from './tellDrawing.ts'
import { BANDS, comparisonTopic, indicatorTopic, quoteTopic } from './instrumentTopics.ts'
import { isWholeAnswer, tellEntry } from './tellEntry.ts'
import { mentionedIn, typedQuestionOf } from './typedQuestion.ts'
import { tellTraining } from './tellTraining.ts'
import type { AboutAll, AboutEach, AboutMarket, Topic } from './Topic.ts'
import { alertsTopic } from './alertsTopic.ts'
import { backtestTopic, COSTS, RULES } from './backtestTopic.ts'
import { averages, course, levels, volume } from './barTopics.ts'
import { withIndicatorCodes } from './indicatorNames.ts'
import { indicatorsIn } from './indicatorsInQuestion.ts'
import { menuQuestionOf, type MenuQuestion } from './menuQuestions.ts'
import {
  clarityOf,
  isAboutMarket,
  STRANGE,
  SURE,
  topicOf,
  TOPICS,
  topicsNear,
  unknownNamesIn,
  type NearTopic,
} from './topics.ts'
import { capitalNamesIn, unlistedCodesIn } from './unlistedCodes.ts'
import { UNLISTED_INDEX } from './wellKnownNames.ts'
import { TOPIC_WORDS } from './topicWords.ts'
import { anyWord, BEYOND_FIGURES, holdsAny, WHY, withoutWords } from './words.ts'

/** Of the scene "chart.drawing": how far the price is from the drawing. */
const DISTANCE_INTENT = 'distance'
const MAX_FOLLOW_UPS = AGENT_SCHEMA_LIMITS.Turn.followUps.maxItems
/** A longer list of instruments would not read as an answer any more. */
const MAX_INSTRUMENTS = 3
const MAX_COMPARED = 6
/** Looking one up may take a search through the whole catalogue. */
const MAX_NAMES_READ = 12
/** A saved question has as many steps at most. */
const MAX_PARTS = 12
/** Nobody asks so many things at once, and reading each clause would take seconds. */
const MAX_CLAUSES = 30
const MAX_OFFERED = 3
/** Characters. Nobody gives so many conditions, and reading them would hold up everybody. */
const MAX_CONDITIONS_LENGTH = 1000
/** A question is cut only between clauses that are clear by themselves. */
const SURE_OF_CLAUSE = 0.8
/** Of what is left of the probability without that of a comparison. */
const SURE_BESIDE = 0.3
/** A comma in a number has neither a space after it nor a Chinese character beside it. */
const CLAUSE_END =
  /[;；。！？!?，\n]|[,.](?=\s)|,(?=\p{Script=Han})|(?<=\p{Script=Han}),|(?<=[吗呢啊少钱]) (?=\p{Script=Han})/u

const NO_MODEL: Texts = {
  'zh-CN': '{reason}，所以只能回答图表上的数字。',
  'zh-TW': '{reason}，所以只能回答圖表上的數字。',
  en: '{reason}, so only the figures can be told.',
  ja: '{reason}、チャートの数字だけをお答えします。',
  ko: '{reason} 차트의 수치만 답할 수 있습니다.',
}

const STRANGE_QUESTION: Texts = {
  'zh-CN': '{reason}，这个问题回答不了。可以问图表、个股、大盘，或者你的自选、持仓和预警。',
  'zh-TW': '{reason}，這個問題回答不了。可以問圖表、個股、大盤，或者你的自選、持股和警示。',
  en: "{reason}, so this can't be answered. You can ask about charts, stocks and markets, or about your own lists, holdings and alerts.",
  ja: '{reason}、この質問にはお答えできません。チャート、銘柄、市場、または自分のリスト、保有銘柄、アラートについて質問できます。',
  ko: '{reason} 이 질문에는 답할 수 없습니다. 차트, 종목, 시장이나 내 목록, 보유 종목, 알림에 대해 물어볼 수 있습니다.',
}

const NO_CALENDAR: Texts = {
  'zh-CN': '哪些公司在哪天公布业绩，这里还不知道。说出一家公司，就能看它最近的业绩。',
  'zh-TW': '哪些公司在哪天公布業績，這裡還不知道。說出一家公司，就能看它最近的業績。',
  en: "Which companies report on which day isn't known here. Name one to see its latest results.",
  ja: 'どの会社がいつ決算を発表するかは、ここではわかりません。会社名を挙げると、直近の決算をお伝えします。',
  ko: '어느 회사가 언제 실적을 발표하는지는 여기서 알 수 없습니다. 회사를 말하면 최근 실적을 알려 드립니다.',
}

const NO_CHART: Texts = {
  'zh-CN': '这个提问没有附带图表。打开一张图表，或者说出标的的代码。',
  'zh-TW': '這個提問沒有附帶圖表。開啟一張圖表，或者說出標的的代碼。',
  en: 'No chart came with this question. Open one, or name an instrument by its symbol.',
  ja: 'この質問にはチャートが添えられていません。チャートを開くか、銘柄コードを入力してください。',
  ko: '이 질문에는 차트가 없습니다. 차트를 열거나 종목 코드를 입력하세요.',
}

/** The symbols are of instruments that every catalogue holds. */
const NAMED_EXAMPLE: Texts = {
  'zh-CN': '{symbol} 走势如何？',
  'zh-TW': '{symbol} 走勢如何？',
  en: 'How does {symbol} stand?',
  ja: '{symbol}の推移はどうですか？',
  ko: '{symbol} 흐름은 어때요?',
}
const EXAMPLE_SYMBOLS = ['600519.SH', 'AAPL', 'BTC/USDT']

const sayWhy = (texts: Texts, reading: Reading) => {
  return fillText(texts[reading.language], { reason: whyByRules(reading) })
}

/** Answers without a model and without a network: a question's words lead to a topic, and templates tell its figures. */
export const answerByRules: Answerer = async (answering) => {
  const { request, language } = answering.reading
  const { mode, preset, structure, presetTarget, checkupGroupId } = request
  // Writing a script takes a model.
  if (mode !== 'auto') return answering.write(sayWhy(NO_MODEL, answering.reading))
  if (preset === TURN_PRESETS.checkup) return checkWatchlist(answering, checkupGroupId)
  if (preset === TURN_PRESETS.structure) return analyzeStructure(answering, presetTarget?.instrumentId, structure)
  if (request.screenSpec) return searchChosen(answering, request.screenSpec)
  const { data, intent } = request.entry ?? {}
  if (data?.kind === 'training') return answering.write(tellTraining(data, language))
  if (intent === 'meaning' && data?.kind === 'news' && (await quoteNews(answering, data))) return
  const entry = data && tellEntry(data, language)
  if (entry) answering.write(`${entry}\n\n`)
  if (entry && isWholeAnswer(data)) return answering.write(sayWhy(NO_MODEL, answering.reading))
  if (data && intent === DISTANCE_INTENT && (await tellDrawing(answering, data))) return
  // A question that another screen has written names indicators and drawings, and asks for no change of them.
  if (request.entry && intent !== 'custom') {
    answering.question = answering.read(answering.question)
    const menu = menuQuestionOf(request.entry, answering.question, answering.reading.markets)
    return menu
      ? answerQuestion(answering, { menu })
      : answering.write(sayWhy(entry ? NO_MODEL : STRANGE_QUESTION, answering.reading))
  }
  const typed = typedQuestionOf(request, answering.reading.markets.catalogue)
  answering.question = answering.read(typed.question)
  answering.quoteFor = (quote) => typed.asWritten(answering.asWritten(quote))
  if (entry) return answerQuestion(answering, { isAboutEntry: true })
  await letOthersIn(answering)
  if (asksOneThing(answering)) return answerInWords(answering, answering.question)
  await letOthersIn(answering)
  const groupIds = groupsAskedAbout(answering)
  for (const groupId of groupIds) {
    answering.startParagraph()
    await (NEWS.test(answering.question) ? tellOwnNews : checkWatchlist)(answering, groupId)
  }
  if (groupIds.length > 0) return
  await carryOutRequests(answering, (question) => answerInWords(answering, question))
}

/** Reading the longest questions takes a tenth of a second in all, which nobody else should have to wait. */
async function letOthersIn({ reading: { turns } }: Answering): Promise<void> {
  if (turns.isOver) await turns.next()
}

const ASKS_HOW_MUCH = /[?？]\s*$|多少|いくら|教えて|얼마/

/** Conditions such as "剔除ST" and the rules of a strategy, such as "高于80卖出", ask for no change by themselves. */
function asksOneThing({ question }: Answering): boolean {
  const [days = '', ...asked] = question.split(/[、，,]/)
  return (
    // "2025年、AAPLの上昇率は？" asks about that year, and for no other view of the chart.
    (saysOnlyDays(days) && ASKS_HOW_MUCH.test(asked.join()) && !hasChartVerb(question)) ||
    asksForStocksAlone(question) ||
    (/回测|back-?test|バックテスト|백테스트/i.test(question) && RULES.test(question))
  )
}

/** Answers what is left of the question when it asks for no change. */
async function answerInWords(answering: Answering, question: string): Promise<void> {
  if (correctsRequest(answering)) {
    if (!(await changeLast(answering, question))) refuseChange(answering, question)
    return
  }
  // "Say something about its trend"
  answering.question = question.replace(/^\W*(?:say|tell me) (?:something|more|a bit) about /i, '')
  const earlier = asksAmongThem(question) ? earlierSearch(answering) : undefined
  if (earlier) return searchChosen(answering, earlier)
  await answerQuestion(answering)
}

/** `isAboutEntry` tells that what another screen has sent along is told already. */
async function answerQuestion(
  answering: Answering,
  { isAboutEntry = false, menu }: { isAboutEntry?: boolean; menu?: MenuQuestion } = {},
): Promise<void> {
  const { reading } = answering
  const { request, language } = reading
  const { catalogue } = reading.markets
  const asked = request.entry ? undefined : goOn(answering)
  await letOthersIn(answering)
  const parts = asked ? partsOf(asked, answering) : [partOfEntry(answering.question, menu, catalogue)]
  if (asked) answering.question = withIndicatorCodes(asked.text)
  const { question } = answering
  const spokenOfIds = asked?.spokenOf ? idsNamedIn(asked.spokenOf, catalogue) : []
  let subject: Subject = { instrumentIds: [], isUnderstood: false }
  const details: QuestionDetails[] = []
  const namesLeftOut: string[] = []
  for (const [index, part] of parts.entries()) {
    await letOthersIn(answering)
    answering.startParagraph()
    const typed = asked ? (part.typed ?? asked.text) : ''
    // "What is @Coin high?" asks about that alert, whatever its name says.
    if (mentionedIn(typed, request, 'alert').length > 0) Object.assign(part, { topic: alertsTopic, nearest: undefined })
    // Telling what a script does takes a model.
    const scripts = mentionedIn(typed, request, 'script')
    const nameless = scripts.reduce((rest, { name }) => rest.replace(`@${name}`, ' '), typed)
    if (scripts.length > 0 && asksMeaning(nameless)) {
      part.topic = helpTopic
      answering.write(sayWhy(STRANGE_QUESTION, reading))
      continue
    }
    // The help tells of indicators by their names, and not by the codes that stand for them here.
    answering.question = asked && part.topic === helpTopic ? (part.typed ?? asked.text) : question
    answering.details = new QuestionDetails(part.ask ?? part.text, reading.markets, {
      question: part.ask ?? (asked ? withIndicatorCodes(asked.whole) : question),
      menu,
    })
    const { context } = request
    const chartIds = context ? [context.instrumentId] : []
    const earlierIds = [subject.instrumentIds, spokenOfIds, chartIds].find((ids) => ids.length > 0) ?? []
    // "AAPL's volume compared with yesterday" compares it with no other instrument.
    if (part.topic === comparisonTopic && comparesTimes(part.text)) {
      part.topic = topicBesideComparison(part.text, catalogue)
    }
    // "比昨天高了多少" is about the price, unless it names something else.
    if (
      (part.topic === volume || !part.topic) &&
      comparesTimes(part.text) &&
      MOVED.test(part.text) &&
      !VOLUME.test(part.text)
    ) {
      part.topic = course
      part.nearest = undefined
    }
    if (part.topic === overviewTopic && namesInstrument(answering, part.text)) part.topic = course
    if (part.topic && OF_MANY_STOCKS.includes(part.topic) && asksOnlyAboutUnlisted(part.text, catalogue))
      part.topic = course
    if ([course, extremeBarTopic, undefined].includes(part.topic) && RANKED.test(part.text)) part.topic = overviewTopic
    if (
      isAskedOfInstrument(part.topic) &&
      ranksStocks(part.text) &&
      namesInQuestion(part.text, catalogue).names.length === 0
    ) {
      part.topic = screenTopic
      part.nearest = undefined
    }
    if (part.topic === course && OWN_TRADES.test(part.text)) part.topic = holdingsTopic
    // "How far is it from the lower band?" asks for no price limit.
    if (part.topic === priceLimitTopic && BANDS.test(part.text)) part.topic = indicatorTopic
    if (part.topic === hoursTopic && asksForPastClose(part.text, catalogue.day)) part.topic = quoteTopic
    if (
      [hoursTopic, greetingTopic, undefined].includes(part.topic) &&
      saysOnlyDays(withoutNames(part.text, catalogue))
    ) {
      part.topic = course
      part.nearest = undefined
    }
    // These aren't known here, which the answer says of each figure that is asked for beside the price.
    if (
      [analysesTopic, newsTopic, undefined].includes(part.topic) &&
      RATINGS.test(part.text) &&
      !NEWS.test(part.text)
    ) {
      part.topic = quoteTopic
      part.nearest = undefined
    }
    // "And bitcoin in comparison?" goes on from how another one did.
    if (part.topic === course && namesInQuestion(part.text, catalogue).isComparison) part.topic = comparisonTopic
    // "Jingzhou Bank and Tinggu Software" are companies.
    if (
      part.topic === comparisonTopic &&
      idsNamedIn(part.text, catalogue).length === 0 &&
      comparesBoards(part.text, marketOfChart(reading), catalogue)
    )
      part.topic = sectorTopic
    if (
      [course, quoteTopic, overviewTopic, undefined].includes(part.topic) &&
      namesOnlyBoard(part.text, marketOfChart(reading), catalogue)
    )
      part.topic = sectorTopic
    // "What's the news on my watchlist?" asks for no prices.
    const isOwn = asksAboutOwnStocks(part.text)
    if (isOwn && NEWS.test(part.text) && (part.topic === checkupTopic || part.topic === holdingsTopic)) {
      part.topic = newsTopic
    }
    // "Which of my stocks rose most today?" is not about all of the market.
    if (isOwn && part.topic && OF_ALL_STOCKS.includes(part.topic)) part.topic = checkupTopic
    // "Compare my stocks with the S&P": the chart's instrument isn't what is to be compared.
    if (isOwn && (part.topic === comparisonTopic || part.topic === checkupTopic)) {
      const { names, isComparison } = namesInQuestion(part.text, catalogue)
      if (names.length === 1 && (isComparison || part.topic === comparisonTopic)) {
        part.topic = checkupTopic
        namesLeftOut.push(...names)
      }
    }
    // "Do I need a visa for China?" is about no company.
    if (isStrange(part) && !holdsAny(part.text, TOPIC_WORDS) && part.text === part.text.toLowerCase())
      return tellUnsure(answering, part)
    const next = await findSubject(answering, part, {
      earlierIds,
      menu,
      spokenOf: subject.instrumentIds.length > 0 ? undefined : asked?.spokenOf,
    })
    namesLeftOut.push(...(next.leftOut ?? []))
    if (part.topic === comparisonTopic && next.instrumentIds.length === 0 && !next.isUnclear) {
      next.instrumentIds = marketIndexIn(reading, part.text)
      if (next.instrumentIds.length === 0) part.topic = topicBesideComparison(part.text, catalogue)
    }
    // "And how does it …" goes on about what was named before.
    if (next.instrumentIds.length > 0 || index === 0) subject = next
    if (next.isUnclear) {
      // Figures of the chart would look like an answer about the one that was meant.
      answering.say(UNCLEAR)
      if (parts.length === 1) return
      continue
    }
    if (!part.topic || !ABOUT_PROGRAM.includes(part.topic)) details.push(answering.details)
    if (part.topic === newsTopic && next.instrumentIds.length === 0 && isOwn) {
      await tellOwnNews(answering)
      continue
    }
    if (isOwn && next.instrumentIds.length === 0 && part.topic === dragonTopic) {
      await tellOwnListings(answering)
      continue
    }
    if (part.topic === accountsTopic && next.instrumentIds.length === 0 && ASKS_WHO_REPORTS.test(part.text)) {
      answering.say(NO_CALENDAR)
      continue
    }
    // "When will my stocks pay dividends?" can be told of one at a time, and the chart's need not be one of them.
    if (isOwn && next.instrumentIds.length === 0 && part.topic && !isAboutMarket(part.topic)) {
      const asksForPrices = part.topic === course || part.topic === quoteTopic
      const asksBack = !asksForPrices && watchedInstruments(reading).length > 0
      await (asksBack ? answering.say(UNCLEAR) : checkWatchlist(answering))
      continue
    }
    // "AAPL和NILQ的市盈率对比" asks for a figure of both, and not for their prices.
    if (part.topic === comparisonTopic && next.instrumentIds.length > 0) {
      const areCompanies = next.instrumentIds.every((id) => toCompanies(catalogue.find(id)))
      const topic =
        areCompanies && namesTable(part.text) ? shareTablesTopic : topicBesideComparison(part.text, catalogue)
      if (OF_ONE_COMPANY.includes(topic) && namesFigureOf(topic, part.text)) {
        part.topic = topic
        const isAboutOther = next.instrumentIds.length === 1 && earlierIds.length > 0
        if (isAboutOther) subject.instrumentIds = [...new Set([...earlierIds, ...next.instrumentIds])]
      } else if (next.instrumentIds.length === 1) {
        next.instrumentIds.push(...marketIndexBeside(next.instrumentIds[0]!, part.text, reading))
      }
    }
    // "Is the US market open on Thanksgiving?" needs no chart.
    const isOfMarket = part.topic === hoursTopic && marketNamedIn(part.text) !== undefined
    const hasSubject = subject.instrumentIds.length > 0 || request.context !== null || isOfMarket
    if (
      menu?.isAboutMarket ||
      isAboutMarket(part.topic) ||
      (part.topic && 'answerMarket' in part.topic && !hasSubject)
    ) {
      await (part.topic as Partial<AboutMarket>).answerMarket!(answering)
      continue
    }
    if (isAboutEntry && !part.topic && subject.instrumentIds.length === 0)
      return answering.write(sayWhy(NO_MODEL, answering.reading))
    // Figures of the chart would be no answer to "Tell me a joke".
    if (part.nearest && !next.isUnderstood) return tellUnsure(answering, part)
    if (!hasSubject) {
      answering.say(NO_CHART)
      answering.followUps = EXAMPLE_SYMBOLS.map((symbol) => fillText(NAMED_EXAMPLE[language], { symbol }))
      return
    }
    await answerAbout(answering, part.topic ?? course, subject.instrumentIds, earlierIds)
  }

  await letOthersIn(answering)
  const missing = parts.flatMap(({ topic, text }) => {
    if (topic && OF_ANY_WORDS.includes(topic)) return []
    return [
      ...figuresMissing(answering, text, topic),
      ...(OF_PRICES.includes(topic ?? course) ? amountsMissing(answering, text) : []),
      ...(topic === quoteTopic ? currenciesMissing(answering, text) : []),
    ]
  })
  const leftOut = new Set([...namesLeftOut, ...details.flatMap((one) => one.leftOut), ...missing])
  if (leftOut.size > 0) {
    answering.startParagraph()
    answering.write(
      tellLeftOut(
        [...leftOut].map((part) => answering.asWritten(part)),
        language,
      ),
    )
  }

  if (menu) return
  const [{ topic }] = parts as [QuestionPart]
  // What moved a price can't be told by rules, but what was published may tell it.
  if (WHY.test(question) && (!topic || topic === course) && !parts.some((part) => part.topic === newsTopic)) {
    answering.startParagraph()
    const [instrumentId] = subject.instrumentIds
    await newsTopic.answer(answering, instrumentId ?? request.context?.instrumentId)
  }
  // "The plan for tomorrow" asks for no forecast, and neither "net buying above 10M" nor a strategy's rules for advice.
  const asksWhenPaid = topic === shareTablesTopic && /\bwhen will\b/i.test(question)
  const isPlain =
    asksWhenPaid || asksForStocksAlone(question) || [helpTopic, hoursTopic, backtestTopic].some((one) => one === topic)
  const isBeyond = !isPlain && holdsAny(withoutTopics(question), BEYOND_FIGURES)
  if ((!topic && !subject.isUnderstood) || isBeyond) {
    answering.write(`\n\n${sayWhy(NO_MODEL, reading)}`)
  }
  // These ask about the chart, so after an answer about something else they would mislead.
  if (answering.followUps.length === 0 && request.context && subject.instrumentIds.length === 0) {
    answering.followUps = examplesBeside(topic ?? course, answering)
  }
}

/** These are about the program itself, so that nobody goes on from an answer to them, and a date in a question means nothing. */
const ABOUT_PROGRAM: readonly Topic[] = [greetingTopic, helpTopic, trainingTopic, scriptsTopic]

/** These tell of words themselves, or have said already what they can't tell. */
const OF_ANY_WORDS: readonly Topic[] = [...ABOUT_PROGRAM, newsTopic, announcementsTopic, screenTopic, backtestTopic]

/** The figures that a part of the question asks for, and that the answer doesn't tell. */
function figuresMissing(answering: Answering, text: string, topic: Topic | undefined): string[] {
  const { blocks, evidence, text: told, reading } = answering
  const [id] = idsNamedIn(text, reading.markets.catalogue)
  const instrument = answering.instrument(id)
  // Any other answer without a source has said why.
  const needsNone = topic === hoursTopic || (topic === profileTopic && instrument?.industry !== undefined)
  if (!needsNone && !Object.values(evidence).some((list) => list.length > 0)) return []
  // The price of a currency is its exchange rate.
  const rate = instrument?.type === 'forex' ? ['exchange rate'] : []
  // "The last trading day of January" asks for no expiry.
  const unnamed = withoutNames(text, reading.markets.catalogue)
  return figuresNotTold(withoutDates(unnamed), [told, ...textsIn(blocks), ...rate].join('\n'))
}

function withoutNames(text: string, catalogue: Catalogue): string {
  return namesInQuestion(text, catalogue).names.reduce((rest, name) => rest.replaceAll(name, ' '), text)
}

/** Their answers may say nothing of a price or a year in the question: "When did it last hit 2200?", "AAPL 2023 vs 2024". */
const OF_PRICES: readonly Topic[] = [quoteTopic, course, comparisonTopic, extremeBarTopic, levels, trendLineTopic]

/** "0.35 btc", "100股": beside a price, numbers that are no date and no name. */
const AMOUNT =
  /(?<![\w.:/])\d+(?:[.,]\d+)*(?![\w.:/]*[.:/]\w)(?: ?(?:[万만]?(?:股|手|美元|元|块|点|株|円|주|원|달러)|(?:shares?|bucks|dollars|euros?|points?|btc|eth|usd|eur)\b))?/giu

function amountsMissing({ evidence, reading, text: told }: Answering, text: string): string[] {
  // Without a source, the answer has said already what it lacks.
  if (!Object.values(evidence).some((list) => list.length > 0)) return []
  const { names } = namesInQuestion(text, reading.markets.catalogue)
  const { rest } = takeTimeframe(withoutTimes(text))
  const amounts = rest.match(AMOUNT) ?? []
  const valueOf = (written: string) => parseFloat(written.replaceAll(',', ''))
  const toldValues = new Set(told.match(/\d+(?:[.,]\d+)*/g)?.map(valueOf))
  return amounts.filter((amount) => {
    const value = valueOf(amount)
    return !names.some((name) => name.startsWith(String(value)) || name.includes(amount)) && !toldValues.has(value)
  })
}

const RATINGS = /分析师|评级|\b(?:analysts?|ratings?)\b|アナリスト|애널리스트/i

/** What people call the currencies of prices. */
const CURRENCIES: Record<string, RegExp> = {
  USD: /美元|美金|\b(?:us )?dollars?\b|\busd\b|(?<!香港)ドル|달러/i,
  CNY: /人民币|\b(?:yuan|rmb|cny)\b|人民元|위안/i,
  HKD: /港[币元]|\bhkd\b|香港ドル/i,
  EUR: /欧元|\b(?:euros?|eur)\b|ユーロ|유로/i,
  GBP: /英镑|\bgbp\b|英ポンド/i,
  JPY: /日[元币圆]|\b(?:yen|jpy)\b|何円|円で|엔화/i,
  KRW: /韩元|\b(?:won|krw)\b|ウォン|원화/i,
  TWD: /台币|\btwd\b|台湾ドル/i,
}

/** "btc多少人民币": a price is told in the instrument's own currency alone. */
function currenciesMissing(answering: Answering, text: string): string[] {
  const { catalogue } = answering.reading.markets
  const instrument = answering.instrument(idsNamedIn(text, catalogue)[0])
  if (!instrument || instrument.type === 'forex') return []
  const unnamed = withoutNames(text, catalogue)
  const own = instrument.currency.replace('USDT', 'USD')
  return Object.entries(CURRENCIES).flatMap(([code, words]) => (code === own ? [] : (words.exec(unnamed)?.[0] ?? [])))
}

/** All that a block shows stands in the values of its record. */
function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value]
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : []
}

/** "上个月涨幅前10" and "哪只涨得最多" ask for no single instrument. */
const RANKED =
  /[涨跌]幅(?:榜|(?:排名)?前[\d一二三四五六七八九十])(?!.*(?:日子|交易日|的一?[天日周月]))|哪[只档支家](?:股票?)?[涨跌]得?最|[涨跌]得?最[多狠惨猛]的(?:[几\d一二三五十]+[只支家])?股票?|どの(?:株|銘柄)が(?:一番|いちばん|最も)|(?:一番|いちばん|最も)[上下]がっ\S{1,3}(?:株|銘柄)|(?:어떤|어느) (?:주식|종목)이 (?:가장|제일)/

const MOVED = /[高低涨跌贵]|便宜/
const VOLUME = /[量额热人换]|成交|交易|活跃|出来高/

/** "Who reports earnings tomorrow?" is about no company that is shown. */
const ASKS_WHO_REPORTS =
  /^(?=.*(?:report|announc|publish|releas|公布|发布|披露|出[^口]{0,3}(?:业绩|财报|[年季]报)|発表|발표|공시))(?:^\W*(?:who|(?:which|what) (?:companies|company|stocks?|shares))\b|.*(?:哪些|哪[几]?[家只档个](?:公司|股)?|谁(?=[要会将]?[发公披出])|(?:発表|決算)\S*(?:の[はが]|会社|企業|銘柄)|どの(?:会社|企業|銘柄)|(?:발표|공시)하는 ?(?:회사|기업|종목|곳)|(?:어떤|어느) ?(?:회사|기업|종목)))/i

/** "What did I sell in February?" */
const OWN_TRADES = /\bwhat (?:did|have) I (?:buy|bought|sell|sold)\b|我.{0,6}[买卖]了(?:什么|啥|哪)/i

/** "上周五美股收盘" asks for a price, and "几点收盘" for a time. */
function asksForPastClose(text: string, today: Day): boolean {
  const days = datesInQuestion(text, today)
  return days !== undefined && days.to < today && CLOSE.test(text) && !TIME_OF_CLOSE.test(text)
}
/** "上个交易日", "春节以来", "until February 10" */
function saysOnlyDays(text: string): boolean {
  const rest = withoutDates(text)
  return rest !== text && !/[\p{L}\d]/u.test(rest.replaceAll(DATE_JOINTS, ''))
}
const DATE_JOINTS = /\b(?:from|since|before|until|till|up to|in|on|for|during|over)\b|から|まで|부터|까지|[从自到]/gi
const CLOSE = /收盘(?!了)|开盘价|\bclos(?:e|ing)\b|\bopening price\b|[終始]値|종가|시가(?!총)/i
const TIME_OF_CLOSE = /几点|什么时候|时间|\b(?:when|times?|hours?)\b|何時|몇 ?시/i

/** These go through all stocks of a market. */
const OF_ALL_STOCKS: readonly Topic[] = [overviewTopic, screenTopic, limitTopic]

/** These take a name that they don't know for nothing. */
const OF_MANY_STOCKS: readonly Topic[] = [overviewTopic, sectorTopic, limitTopic]

/** What companies publish, which is told of one after the other. */
const OF_ONE_COMPANY: readonly Topic[] = [shareTablesTopic, accountsTopic]

function namesFigureOf(topic: Topic, text: string): boolean {
  return topic === accountsTopic ? ACCOUNTS_FIGURES.test(text) : namesTable(text)
}

const UNSURE: Texts = {
  'zh-CN': '不确定问的是哪一项。是下面这些吗？',
  'zh-TW': '不確定問的是哪一項。是下面這些嗎？',
  en: 'It is not clear what is asked. Is it one of these?',
  ja: '何についての質問かがはっきりしません。次のどれかですか？',
  ko: '무엇을 묻는지 분명하지 않습니다. 다음 중 하나인가요?',
}

/** "Compare the industries" and "volume compared with yesterday" name no other instrument, and need none. */
function topicBesideComparison(text: string, catalogue: Catalogue): Topic {
  const [first, ...others] = topicsNear(text, catalogue).filter(({ topic }) => topic !== comparisonTopic) as [NearTopic]
  const rest = others.reduce((sum, { probability }) => sum + probability, first.probability)
  if (first.topic !== STRANGE && first.probability >= SURE_BESIDE * rest) return first.topic
  return withoutDates(text) === text ? comparisonTopic : course
}

/** "How did the Nasdaq do today?" and "岚川酒业(600519) 怎么样" ask for no figures of the chart's market. */
function namesInstrument({ reading }: Answering, text: string): boolean {
  const { catalogue } = reading.markets
  const { names } = namesInQuestion(text, catalogue)
  if (names.some((name) => UNLISTED_INDEX.test(name)) || namesWithoutListing(text).length > 0) return true
  const [id, ...others] = new Set(idsNamedIn(text, catalogue))
  const told = catalogue.findBySymbol(INDICES[marketNamedIn(text) ?? marketOfChart(reading)])
  return id !== undefined && others.length === 0 && id !== told?.instrumentId
}

function namesWithoutListing(question: string): string[] {
  return [...new Set([...rareNamesIn(question), ...unlistedCodesIn(question, question)])]
}

interface QuestionPart {
  text: string
  /** One of several, with the names that codes have replaced in its text. */
  typed?: string
  /** What is asked, when the text describes an object as well. */
  ask?: string
  topic: Topic | undefined
  /** What it may be about, when that isn't clear. */
  nearest?: NearTopic[]
}

/** Such a question names its object first: "The news of 14:10: What does it say?" What is asked stands at the end. */
function partOfEntry(question: string, menu: MenuQuestion | undefined, catalogue: Catalogue): QuestionPart {
  if (menu) return { text: question, topic: menu.topic }
  const ask = question.split(/:\s|：/).at(-1)!
  const topic = topicOf(ask, catalogue) ?? topicOf(question, catalogue)
  return { text: question, ask, topic: topic && ABOUT_PROGRAM.includes(topic) ? undefined : topic }
}

/** "How does … stand, how does it compare with …, and which industries gain?" asks three things. */
function partsOf({ text: question, topic: earlier }: Asked, answering: Answering): [QuestionPart, ...QuestionPart[]] {
  const { request, markets } = answering.reading
  const { catalogue } = markets
  if (earlier) return [{ text: withIndicatorCodes(question), topic: earlier }]
  // "市盈率低于20，股息率高于3%的股票" asks one thing, though each clause could be a question about the chart's share.
  if (asksForStocksAlone(question)) return [{ text: withIndicatorCodes(question), topic: screenTopic }]
  const parts: QuestionPart[] = []
  const clauses = question.split(CLAUSE_END).filter((clause) => clause.trim())
  for (const text of clauses.length > MAX_CLAUSES ? [question] : clauses.flatMap((one) => halvesOf(one, catalogue))) {
    const topic = topicOfClause(text, catalogue)
    const last = parts.at(-1)
    // A clause that asks nothing by itself belongs to its neighbour, as in a list of names.
    const isRule = last?.topic === backtestTopic && (RULES.test(text) || text.search(COSTS) >= 0)
    if (last && (!topic || !last.topic || topic === last.topic || isRule)) {
      last.text += ` ${text}`
      last.topic ??= topic
    } else parts.push({ text, topic })
  }
  const [first, ...others] = parts
  // One thing may be asked in many clauses, and then their punctuation belongs to names and numbers.
  if (!first || others.length === 0)
    return [wholeQuestion(question, catalogue, { isChosen: request.origin === 'follow_up' })]
  for (const part of parts) {
    part.typed = part.text
    part.text = withIndicatorCodes(part.text)
  }
  return [first, ...others.slice(0, MAX_PARTS - 1)]
}

function holdsConditions(question: string): boolean {
  const asked = readStockConditions(question, { market: OWN_MARKET, language: 'en' })
  return asked?.where !== undefined || asked?.universe !== undefined
}

/** Whether nothing is left of the question beside the conditions of a search. */
function asksForStocksAlone(question: string): boolean {
  if (question.length > MAX_CONDITIONS_LENGTH || !STOCKS.test(question)) return false
  const asked = readStockConditions(withoutMarketName(question), { market: OWN_MARKET, language: 'en' })
  return asked?.where !== undefined && isSearch(asked) && asked.unmatched.length === 0
}

/** "Compared with AAPL, …": what is compared comes behind it. */
const COMPARED_FIRST = /^\s*(?:[和跟与同].{1,12}[比较]|compared (?:with|to)\b.*)\s*$/i

/** Undefined for a clause that isn't clear by itself, such as a name in a list. */
function topicOfClause(clause: string, catalogue: Catalogue): Topic | undefined {
  const topic = topicOf(clause, catalogue, SURE_OF_CLAUSE)
  return topic && topic !== greetingTopic && !COMPARED_FIRST.test(clause) && !saysOnlyNames(clause, catalogue)
    ? topic
    : undefined
}

/** "What does this chart show?" and "Can I buy now?" want to know how the chart stands, and no help with charts. */
const ASKS_ABOUT_CHART = new RegExp(
  [
    String.raw`what (?:does|do|is|can|['’]s) (?:this|the|my) (?:chart|graph) (?:really |actually )?(?:show|say|tell|mean|indicat|suggest)\w*(?: me| us| you)?`,
    String.raw`(?:please |can you |could you )?(?:explain|describe|interpret|read|summari[sz]e)(?: me)? (?:this|the|my) (?:chart|graph)(?: to me| for me)?`,
    String.raw`what (?:am i|are we) (?:looking at|seeing)|what(?:['’]s| is) (?:happening|going on)(?: on (?:this|the|my) (?:chart|graph))?|what do (?:you|we|i) see(?: on (?:this|the|my) (?:chart|graph))?`,
    '(?:can|could|should|may) (?:i|we) (?:still )?(?:buy|sell)(?: it| this| more| some)?(?: at this (?:price|level))?',
    '(?:这里|这儿|现在|这个?(?:位置|点位|价位|价格))还?(?:能|可以|可不可以|能不能)(?:买|卖|追)[进入出]?',
    '(?:请|帮我|给我|你)*(?:解释|说明|解读|讲解|分析|描述)(?:一下|下)?(?:这|当前|我的)?[张个幅]?(?:K线)?图表?',
    '(?:这|当前|我的)[张个幅]?(?:K线)?图表?[上里]?(?:到底)?(?:说明|表示|显示|反映|表达|代表|讲|说|告诉我)(?:了|的是)?(?:些)?(?:什么|啥)(?:意思)?|(?:这|当前)[张个幅]?(?:K线)?图表?(?:怎么看|是什么意思|什么意思)',
    '(?:この|今の)?チャート(?:は|が|から|って|で)(?:何|なに)(?:を|が|の)?(?:示し|表し|意味し|言っ|語っ|わか|分か|読み取れ)\\S*|この?チャートを?(?:説明|解説|読み解)\\S*',
    '(?:이|지금) ?차트(?:는|가|에서|로|를)? ?(?:무엇을|뭘|뭐를|무슨 ?\\S*|뭐가)? ?(?:보여|말해|말하|의미|나타내|알 수|설명)\\S*(?: ?있\\S*| ?줘\\S*)?',
  ]
    .map(
      (pattern) =>
        String.raw`^\W*(?:so |ok |hey )?(?:${pattern})(?: here| now| right now| today)?[^\p{L}]*(?:吗|呢|啊|か|の)?[^\p{L}]*$`,
    )
    .join('|'),
  'iu',
)

/** "What is a wedge pattern?" and "explain the cup and handle" don't ask for those of the chart. */
const ASKS_MEANING = RegExp(
  [
    String.raw`^[^\p{L}]*(?:what(?:['’]s| is) an? |(?:please |can you )?(?:explain|describe) |什么是|(?:请|帮我)?(?:解释|讲讲|介绍|说明))`,
    String.raw`(?:是什么|是啥|什么意思|怎么看|とは(?:何(?:ですか)?)?|って何(?:ですか)?|の?意味は?|뭐야|뭔가요|뭐예요|무엇인가요|설명\S*)[^\p{L}]*$|(?:説明|解説)して`,
  ].join('|'),
  'iu',
)

/** "The completed pattern" is one of the chart's, and "a double top" a kind of them. */
const OF_CHART =
  /已经?|(?:图表?上?|最近|最新|当前|现在|目前|完成|形成|确认|成立|有效|失败|看[涨跌])[中了]?|\b(?:(?:complet|finish|confirm|fail)ed|complete|forming|formed|latest|newest|current|recent|bullish|bearish|now|valid)\b|完成した?|形成[中さ]?|確[定認](?:した|済み)?|失敗した?|最新|直近|今|強気|弱気|완성된?|형성 ?(?:중인?|된)|확[정인]된?|실패한?|최[근신]|현재|지금|나온|강세|약세/gi

/** "How far is the nine-count?" */
const HOW_FAR = anyWord(
  '几|第|走到哪一步|到哪一步|到哪里|到哪|多少|完成|走完|什么情况|信号|how far|where|number|step|complete|finished|count|at|now|いくつ|いくら|どこ|何本目|何番目|進んだ|進んで|完成した|몇 번째|몇|어디까지|어디|완성|얼마',
)
const BESIDE_HOW_FAR = anyWord(
  "走|数|到|现在|出|有|没有|没|了|吗|呢|是|根|what|what's|which|along|the|まで|いま|何|왔어|됐어|야|이야|예요|인가요",
)

/** "神奇九转到几了" names an indicator, and asks for nothing but how it stands. */
function asksHowFar(question: string): boolean {
  const text = withIndicatorCodes(question)
  const rest = indicatorsIn(text).reduce((left, { id }) => left.replaceAll(RegExp(id, 'gi'), ' '), text)
  return rest !== text && holdsAny(rest, HOW_FAR) && saysOnly(rest.replaceAll(/\d/g, ' '), HOW_FAR, BESIDE_HOW_FAR)
}

/** "最近谁在买", but not "who is buying liquor stocks" */
const WHO_TRADES =
  /^[^\p{L}]*(?:(?:最近|现在|今天|到底|都是?)*谁(?:一直|都)?在(?:买|卖|抢|抛)[入进出]?(?:这只?(?:股票?)?|它)?|who(?:['’]s| is| has| keeps)(?: been)? (?:buying|selling)(?: (?:it|this(?: stock)?))?(?: (?:now|today|lately|recently))?|(?:最近|今)?[、 ]?誰が(?:買|売)って(?:いる|る|います)\S*|(?:요즘|지금|최근)? ?누가 ?(?:사고|팔고) ?있\S*)[^\p{L}]*$/iu

/** With one of these, an indicator's value is asked for, and not its meaning. */
const NOW = /现在|目前|当前|最新|\b(?:now|today|current\w*|latest)\b|今|現在|지금|오늘|현재|\d/i

/** A question that the agent has offered itself is never in doubt. */
function wholeQuestion(question: string, catalogue: Catalogue, { isChosen }: { isChosen: boolean }): QuestionPart {
  if (ASKS_FOR_ORDERS.test(question)) return { text: question, topic: helpTopic }
  if (ASKS_ABOUT_CHART.test(question)) return { text: question, topic: course }
  if (WHO_TRADES.test(question)) return { text: question, topic: bookTopic }
  if (asksHowFar(question)) return { text: withIndicatorCodes(question), topic: indicatorTopic }
  const nearest = [question, correctSpelling(question)].map((text) => topicsNear(text, catalogue))
  const [clearest] = nearest.toSorted((one, other) => clarityOf(other) - clarityOf(one))
  const asksForFigure = asksForFigureAlone(question, catalogue)
  // "What's its turnover rate?" gives no condition to find stocks by.
  const isSearched = ({ topic }: NearTopic) =>
    topic === screenTopic && !STOCKS.test(question) && !holdsConditions(question)
  const [{ topic }] = (asksForFigure ? clearest!.filter((near) => !isSearched(near)) : clearest) as [NearTopic]
  const isExplained =
    ASKS_MEANING.test(question) &&
    namesSomething(question.replaceAll(OF_CHART, ' ')) &&
    idsNamedIn(question, catalogue).length === 0
  // "Explain what the MACD says now" asks for its value.
  const isLesson =
    topic === patternsTopic || topic === trendLineTopic || (indicatorsIn(question).length > 0 && !NOW.test(question))
  if (isExplained && isLesson) return { text: question, topic: helpTopic }
  const text = withIndicatorCodes(question)
  const isClear = isChosen || clarityOf(clearest!) >= SURE || asksForFigure
  if (isClear && topic !== STRANGE) return { text, topic }
  // "2月13日のMACDを表示して"
  const shown = withoutWords(withoutDates(question), ...ALL_VERBS).replaceAll('の', ' ')
  const isIndicator = indicatorsIn(shown).length > 0 && isNameAlone(shown, catalogue)
  return isIndicator ? { text, topic: indicatorTopic } : { text, topic: undefined, nearest: clearest! }
}

/** "保证金多少": the answer names the figure when it can't tell that, which says more than asking back. */
function asksForFigureAlone(question: string, catalogue: Catalogue): boolean {
  const figures = figuresNotTold(question, '')
  const rest = figures.reduce((left, figure) => left.replaceAll(figure, ' '), question)
  return figures.length > 0 && namesInQuestion(rest, catalogue).rest === ''
}

/** What the chart's instrument is asked about. Lists and news have no ranking to lose. */
function isAskedOfInstrument(topic: Topic | undefined): boolean {
  return (
    topic === helpTopic ||
    !(isAboutMarket(topic) || [dragonTopic, newsTopic, announcementsTopic].some((one) => one === topic))
  )
}

const AND = /\band\b|以及|还有|[和与及]/gi
/** At each of them the whole clause is read again, which would take seconds for thousands. */
const MAX_JOINTS = 12

/** "Yesterday's volume and price" asks two things of one instrument, and "support and resistance" one. */
function halvesOf(clause: string, catalogue: Catalogue): string[] {
  const isOfInstrument = (topic: Topic | undefined) => {
    return topic !== undefined && topic !== backtestTopic && ('answer' in topic || topic === quoteTopic)
  }
  const joints = [...clause.matchAll(AND)]
  if (joints.length === 0 || joints.length > MAX_JOINTS) return [clause]
  const [{ topic: whole }] = topicsNear(clause, catalogue) as [NearTopic]
  for (const { index, 0: joint } of joints) {
    const [left, right] = [clause.slice(0, index), clause.slice(index + joint.length)]
    const [one, other] = [left, right].map((half) => topicOfClause(half, catalogue))
    if (!isOfInstrument(one) || !isOfInstrument(other) || one === other) continue
    // "成交量和昨天比怎么样" asks one thing, which neither half is about.
    if (whole !== one && whole !== other) continue
    // "The price and volume of AAPL": what is named behind belongs to both.
    return [`${left} ${withoutTopics(right)}`, ...halvesOf(right, catalogue)]
  }
  return [clause]
}

/** Those of an earlier question, which has asked back about unclear ones already. */
function idsNamedIn(question: string, catalogue: Catalogue): string[] {
  return namesInQuestion(withIndicatorCodes(question), catalogue).names.flatMap((name) => {
    const matches = matchName(catalogue, name)
    return matches.length === 1 ? matches[0]!.instrumentId : []
  })
}

interface Subject {
  /** What a part of the question names, by its mentions or in its words; nothing when it is about the chart. */
  instrumentIds: string[]
  /** Whether it says nothing more than that. */
  isUnderstood: boolean
  /** It names something, and nobody knows what. */
  isUnclear?: boolean
  /** The names that were too many for one answer. */
  leftOut?: string[]
}

/** "港股今天收盘怎么样" and "大盘多少点" are about that market's index. */
const MARKET_FIRST =
  /^\s*(?:[今昨]天|昨晚)?(?:[港美A]股(?!票)|大盘)|^\W*(?:(?:show|give|tell) me )?the (?:index|market)\b/i
/** Figures of the chart's share would look like those of the market. */
const OF_MARKET_FIRST: readonly (Topic | undefined)[] = [
  course,
  volume,
  averages,
  levels,
  quoteTopic,
  indicatorTopic,
  shareTablesTopic,
  timeframesTopic,
  undefined,
]

async function findSubject(
  answering: Answering,
  { text, topic }: QuestionPart,
  {
    earlierIds,
    menu,
    spokenOf,
  }: { earlierIds: string[]; menu: MenuQuestion | undefined; spokenOf: string | undefined },
): Promise<Subject> {
  const { reading } = answering
  const { request, markets } = reading
  const { presetTarget, mentions = [] } = request
  // "Any news about Automobiles?" names no instrument.
  const isOfBoard = topic === newsTopic && namesOnlyBoard(text, marketOfChart(reading), markets.catalogue)
  if (isAboutMarket(topic) || isOfBoard) return { instrumentIds: [], isUnderstood: true }
  const limit = topic && 'answerTogether' in topic ? MAX_COMPARED : MAX_INSTRUMENTS
  // "沪深300股指期货" and "沪深300期货" are the same contract.
  const own = namesInQuestion(text.replaceAll('股指期货', '期货'), markets.catalogue, await topic?.titles?.(reading))
  // "指数多少点" and "跑赢指数了吗" mean the one of the chart's market.
  const isOfIndex = own.names.length > 0 && own.names.every(isMarketIndex)
  if (isOfIndex) return { instrumentIds: marketIndexIn(reading, text), isUnderstood: own.rest === '' }
  const { rest, isComparison } = own
  const unknown = own.names.length === 0 && !menu ? unknownNamesIn(rest, text, topic) : []
  // "When does Hong Kong close?" isn't about the instrument of the question before.
  const isOfMarket = topic === hoursTopic && marketNamedIn(text) !== undefined
  const goesOn = own.names.length === 0 && unknown.length === 0 && !isOfMarket && spokenOf !== undefined
  const first = own.names.length === 0 && OF_MARKET_FIRST.includes(topic) ? MARKET_FIRST.exec(text) : null
  const names = first
    ? [INDICES[marketNamedIn(first[0]) ?? marketOfChart(reading)]]
    : goesOn
      ? namesSpokenOf(withIndicatorCodes(spokenOf), markets.catalogue)
      : own.names
  const isUnderstood = rest === ''
  // Another screen has written the question of a menu, and its text need not name them.
  const mentioned = menu ? mentions.filter(({ kind }) => kind === 'instrument').map(({ id }) => id) : []
  const ofMenu = menu?.instrumentId ? [menu.instrumentId] : []
  const chosen = presetTarget ? [presetTarget.instrumentId] : mentioned.length > 0 ? mentioned : ofMenu
  if (chosen.length > 0) return { instrumentIds: chosen.slice(0, limit), isUnderstood }
  const unclearBefore = answering.clarifications.length
  // "A or B, which is better?" names both, also when neither is listed.
  const isCompared = topic === comparisonTopic
  // "鸿海广达谁强" names two, which are no third one together.
  const holdsName = (text: string) => own.names.some((name) => text.includes(name))
  const doubtful =
    !menu && topic && OF_NAMED_ONE.includes(topic)
      ? [...doubtfulNamesIn(rest, text), ...chineseSubjectIn(text).filter((name) => rest.includes(name))].filter(
          (name) => !holdsName(name),
        )
      : []
  const parts = isCompared ? partNamesIn(rest, text, markets.catalogue).filter((name) => !holdsName(name)) : []
  const besides = isCompared ? [...parts, ...doubtful] : []
  const left =
    own.names.length > 0 ? [...unlistedNamesIn(rest, text), ...besides] : isCompared ? namesLeftIn(rest) : unknown
  // "AAPL和指数比" names one instrument, and "港股跟美股比" the index of each market.
  const named = [...names, ...left].filter((name) => !isMarketIndex(name)).map((name) => marketIndexNamed(name) ?? name)
  const meant = withoutOtherNames([...new Set(named)], markets.catalogue)
  const found = meant.length > 0 ? await answering.use('find_instruments', { names: meant.slice(0, limit) }) : []
  const foundIds = (found ?? []).map(({ instrumentId }) => instrumentId)
  // The chart's instrument must not take the place of one that is to be compared.
  const isUnclear =
    answering.clarifications.length > unclearBefore && (foundIds.length === 0 || (isCompared && foundIds.length < 2))
  // "Whose P/E is lower, compared with …" names the other one alone. The topic of comparisons knows that by itself.
  const isOtherKnown = answering.clarifications.length === unclearBefore
  const isAboutOther = isComparison && isOtherKnown && foundIds.length === 1 && topic !== comparisonTopic
  const instrumentIds = isAboutOther ? [...new Set([...earlierIds, ...foundIds])] : foundIds
  const leftOut = [...meant.slice(limit), ...doubtful.filter((name) => !meant.some((one) => one.includes(name)))]
  return { instrumentIds, isUnderstood, isUnclear, leftOut }
}

/** Few words are used to ask for these, so a rare one beside them may well be a name. */
const OF_NAMED_ONE: readonly Topic[] = [
  course,
  quoteTopic,
  averages,
  levels,
  indicatorTopic,
  comparisonTopic,
  extremeBarTopic,
  risingDaysTopic,
  shareTablesTopic,
  accountsTopic,
  newsTopic,
]

function namesSpokenOf(earlier: string, catalogue: Catalogue): string[] {
  const { names, rest } = namesInQuestion(earlier, catalogue)
  return names.length > 0 ? names : [...capitalNamesIn(rest, earlier), ...rareNamesIn(earlier)]
}

/** "Lanchuan (600519)" names one instrument twice. */
function withoutOtherNames(names: readonly string[], catalogue: Catalogue): string[] {
  if (names.length < 2) return [...names]
  const named = new Map<string, string>()
  for (const name of names.slice(0, MAX_NAMES_READ)) {
    const [match, ...others] = matchName(catalogue, name)
    const key = match && others.length === 0 ? match.instrumentId : name
    if (!named.has(key)) named.set(key, name)
  }
  return [...named.values()]
}

async function answerAbout(
  answering: Answering,
  topic: Topic & (AboutEach | AboutAll),
  instrumentIds: string[],
  earlierIds: string[],
): Promise<void> {
  if ('answerTogether' in topic) {
    return topic.answerTogether(answering, instrumentIds.length > 0 ? instrumentIds : earlierIds, earlierIds)
  }
  if (instrumentIds.length === 0) return topic.answer(answering, undefined)
  for (const [index, instrumentId] of instrumentIds.entries()) {
    if (index > 0) answering.write('\n\n')
    await topic.answer(answering, instrumentId)
  }
}

function isStrange({ nearest = [] }: Pick<QuestionPart, 'nearest'>): boolean {
  return nearest[0]?.topic === STRANGE && clarityOf(nearest) >= SURE
}

/** Offers the nearest topics, each with the instruments and the days of the question. */
function tellUnsure(answering: Answering, { text, nearest = [] }: QuestionPart): void {
  const { language, markets } = answering.reading
  if (isStrange({ nearest })) {
    answering.write(sayWhy(STRANGE_QUESTION, answering.reading))
    answering.followUps = [...TRY[language]]
    return
  }
  const { catalogue } = markets
  const { names } = namesInQuestion(text, catalogue)
  const [namedId] = idsNamedIn(text, catalogue)
  const named = namedId === undefined ? undefined : catalogue.find(namedId)
  const days = dateWordsIn(text)?.trim()
  const instrument = answering.instrument()
  const offered = nearest.flatMap(({ topic }) => {
    return topic === STRANGE ||
      ABOUT_PROGRAM.includes(topic) ||
      topic.suits?.(named ?? instrument, answering.reading) === false
      ? []
      : topic
  })
  answering.say(UNSURE)
  answering.followUps = offered.slice(0, MAX_OFFERED).map((topic) => {
    const own = [...(isAboutMarket(topic) ? [] : names), days ?? ''].map((part) => answering.asWritten(part))
    return [...own, topic.example[language]].filter(Boolean).join(' · ')
  })
}

/** The topics that follow in the table, so that going on from answer to answer leads through all of them. */
function examplesBeside(answered: Topic, answering: Answering): string[] {
  const { reading } = answering
  const instrument = answering.instrument()
  const next = TOPICS.indexOf(answered) + 1
  const offered: string[] = []
  for (const topic of [...TOPICS.slice(next), ...TOPICS.slice(0, next - 1)]) {
    if (offered.length === MAX_FOLLOW_UPS) break
    // What the account holds is read for those topics alone that are next.
    if (ABOUT_PROGRAM.includes(topic) || topic.suits?.(instrument, reading) === false) continue
    offered.push(topic.example[reading.language])
  }
  return offered
}
