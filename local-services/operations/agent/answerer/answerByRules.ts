import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { watchedInstruments } from '#local-services/operations/agent/tools/member/watchlistSnapshot.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { TURN_PRESETS } from '#packages/core/agent/contract.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { accountsTopic } from '#local-services/operations/agent/answerer/member/accountsTopic.ts'
import { alertsTopic } from '#local-services/operations/agent/answerer/member/alertsTopic.ts'
import type { Answerer, Answering } from './Answering.ts'
import { asksMeaning } from '#local-services/operations/agent/answerer/question/askedMeaning.ts'
import { backtestTopic } from '#local-services/operations/agent/answerer/member/backtestTopic.ts'
import { course } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import {
  checkupTopic,
  checkWatchlist,
  groupsAskedAbout,
} from '#local-services/operations/agent/answerer/member/checkupTopic.ts'
import { correctTopic, topicBesideComparison, topicOfFigures } from './correctTopic.ts'
import { economyTopic, shareTablesTopic } from '#local-services/operations/agent/answerer/instrument/datasetTopics.ts'
import { dateWordsIn } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { findSubject, type Subject } from '#local-services/operations/agent/answerer/question/names/findSubject.ts'
import { asksAmongThem, goOn } from '#local-services/operations/agent/answerer/question/followUps.ts'
import { helpTopic } from '#local-services/operations/agent/answerer/help/helpTopic.ts'
import { withIndicatorCodes } from '#local-services/operations/agent/answerer/question/names/indicatorNames.ts'
import { hoursTopic } from '#local-services/operations/agent/answerer/instrument/instrumentFacts.ts'
import { comparisonTopic, quoteTopic } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import {
  asksAboutOwnStocks,
  NEWS,
  tellOwnListings,
  tellOwnNews,
  TRY,
} from '#local-services/operations/agent/answerer/member/memberTopics.ts'
import { type MenuQuestion, menuQuestionOf } from './menuQuestions.ts'
import {
  limitTopic,
  overviewTopic,
  sectorTopic,
} from '#local-services/operations/agent/answerer/market/marketTopics.ts'
import {
  isOfOtherMarket,
  marketIndexBeside,
  marketIndexIn,
  marketNamedIn,
} from '#local-services/operations/agent/answerer/question/names/namedMarkets.ts'
import {
  idsNamedIn,
  namesInQuestion,
  UNCLEAR,
  withoutTopics,
} from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { notTold } from './notTold.ts'
import { dragonTopic, newsTopic, quoteNews } from '#local-services/operations/agent/answerer/market/publishedTopics.ts'
import { QuestionDetails } from './QuestionDetails.ts'
import {
  asksForStocksAlone,
  partOfEntry,
  partsOf,
  type QuestionPart,
} from '#local-services/operations/agent/answerer/question/questionParts.ts'
import { answerRequests } from '#local-services/operations/agent/requests/answerRequests.ts'
import { screenTopic } from '#local-services/operations/agent/answerer/market/screenTopic.ts'
import { earlierSearch, searchChosen } from '#local-services/operations/agent/answerer/market/searchStocks.ts'
import { analyzeStructure } from '#local-services/operations/agent/answerer/analyses/structureTopic.ts'
import { tellDrawing } from '#local-services/operations/agent/answerer/analyses/tellDrawing.ts'
import { isWholeAnswer, tellEntry } from './tellEntry.ts'
import { tellTraining } from '#local-services/operations/agent/answerer/member/tellTraining.ts'
import type { AboutAll, AboutEach, AboutMarket, Topic } from './Topic.ts'
import { clarityOf, isAboutMarket, isAboutProgram, STRANGE, SURE, TOPICS } from './topics.ts'
import { TOPIC_WORDS } from '#local-services/operations/agent/answerer/question/topicWords.ts'
import { mentionedIn, typedQuestionOf } from '#local-services/operations/agent/answerer/question/typedQuestion.ts'
import { BEYOND_FIGURES, holdsAny, WHY } from '#local-services/operations/agent/answerer/question/words.ts'

/** Of the scene "chart.drawing": how far the price is from the drawing. */
const DISTANCE_INTENT = 'distance'
const MAX_FOLLOW_UPS = AGENT_SCHEMA_LIMITS.Turn.followUps.maxItems
const MAX_OFFERED = 3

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

const NO_MARKET: Texts = {
  'zh-CN': '整个市场的数据，这里只有A股、港股和美股的。',
  'zh-TW': '整個市場的資料，這裡只有A股、港股和美股的。',
  en: 'Market-wide figures are known here for mainland China, Hong Kong and the US only.',
  ja: '市場全体のデータがあるのは、中国本土、香港、米国だけです。',
  ko: '시장 전체의 수치는 중국 본토, 홍콩, 미국만 있습니다.',
}

const NO_CHART: Texts = {
  'zh-CN': '这个提问没有附带图表。打开一张图表，或者说出标的的代码。',
  'zh-TW': '這個提問沒有附帶圖表。開啟一張圖表，或者說出標的的代碼。',
  en: 'No chart came with this question. Open one, or name an instrument by its symbol.',
  ja: 'この質問にはチャートが添えられていません。チャートを開くか、銘柄コードを入力してください。',
  ko: '이 질문에는 차트가 없습니다. 차트를 열거나 종목 코드를 입력하세요.',
}

/** How the user wants to be told, and not what. The first tour offers such a question to whoever found its answer too technical. */
const PLAINLY =
  /用(?:大?白话|通俗(?:易懂)?的(?:话|语言))|通俗(?:易懂)?[地点]|\bin (?:plain|simple|simpler) (?:words|terms|language|english)\b,?|(?:やさしい|簡単な|わかりやすい)言葉で(?:言うと、?)?|쉬운 말로/i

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
  const groupIds = groupsAskedAbout(answering)
  for (const groupId of groupIds) {
    answering.startParagraph()
    await (NEWS.test(answering.question) ? tellOwnNews : checkWatchlist)(answering, groupId)
  }
  if (groupIds.length === 0) await answerRequests(answering, (question) => answerInWords(answering, question))
  // A question that follows may still be about what was spoken of before a request.
  answering.spokenOf ??= answering.asWritten(goOn(answering).spokenOf ?? '')
}

/** Reading the longest questions takes a tenth of a second in all, which nobody else should have to wait. */
async function letOthersIn({ reading: { turns } }: Answering): Promise<void> {
  if (turns.isOver) await turns.next()
}

/** Answers what is left of the question when it asks for no change. */
async function answerInWords(answering: Answering, question: string): Promise<void> {
  answering.isPlain = PLAINLY.test(question)
  // "Say something about its trend"
  answering.question = question.replace(PLAINLY, '').replace(/^\W*(?:say|tell me) (?:something|more|a bit) about /i, '')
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
  answering.spokenOf = asked && answering.asWritten(asked.spokenOf ?? '')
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
    correctTopic(part, reading)
    const isOwn = asksAboutOwnStocks(part.text)
    // "Compare my stocks with the S&P": the chart's instrument isn't what is to be compared.
    if (isOwn && (part.topic === comparisonTopic || part.topic === checkupTopic)) {
      const { names, isComparison } = namesInQuestion(part.text, catalogue)
      if (names.length === 1 && (isComparison || part.topic === comparisonTopic)) {
        part.topic = checkupTopic
        namesLeftOut.push(...names)
      }
    }
    // "Do I need a visa for China?" is about no company.
    if (
      isStrange(part) &&
      !holdsAny(part.text, TOPIC_WORDS) &&
      part.text === part.text.toLowerCase() &&
      idsNamedIn(part.text, catalogue).length === 0
    )
      return tellUnsure(answering, part)
    if (needsOtherMarket(part, reading)) {
      answering.say(NO_MARKET)
      if (parts.length === 1) return
      continue
    }
    const next = await findSubject(answering, part, {
      earlierIds,
      menu,
      spokenOf: isOwn || subject.instrumentIds.length > 0 ? undefined : asked?.spokenOf,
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
    if (!isAboutProgram(part.topic)) details.push(answering.details)
    if (part.topic === accountsTopic && next.instrumentIds.length === 0 && ASKS_WHO_REPORTS.test(part.text)) {
      answering.say(NO_CALENDAR)
      continue
    }
    if (isOwn && next.instrumentIds.length === 0 && (await tellOwnStocks(answering, part.topic))) continue
    if (part.topic === comparisonTopic && next.instrumentIds.length > 0) {
      const ofFigures = topicOfFigures(part.text, next.instrumentIds, catalogue)
      const [id, ...others] = next.instrumentIds as [string, ...string[]]
      if (others.length === 0) {
        next.instrumentIds = ofFigures
          ? [...new Set([...earlierIds, id])]
          : [id, ...marketIndexBeside(id, part.text, reading)]
      }
      part.topic = ofFigures ?? comparisonTopic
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

  answering.question = question
  await letOthersIn(answering)
  const answered = answering.text
  const missing = parts.flatMap((part) => notTold(answering, part))
  const leftOut = [...new Set([...namesLeftOut, ...details.flatMap((one) => one.leftOut), ...missing])]
  // "Credit rating" names "credit", too.
  answering.tellLeftOut(leftOut.filter((part) => !leftOut.some((one) => one !== part && one.includes(part))))
  if (!menu) await goBeyondFigures(answering, parts, subject)
  if (parts.some(({ topic }) => topic === checkupTopic)) tellBeforeTable(answering, answered)
}

/** Below a long table, nobody sees what the answer leaves out. `answered` is the text before that. */
function tellBeforeTable(answering: Answering, answered: string): void {
  const leftOut = answering.text.slice(answered.length).trim()
  const [table] = answering.blocks
  if (!leftOut || !table) return
  answering.write(
    answered.replace(table.slot, () => `${leftOut}\n\n${table.slot}`),
    { replaces: true },
  )
}

/** Reasons, forecasts and advice can't be told by rules, but what was published may tell what moved a price. */
async function goBeyondFigures(answering: Answering, parts: QuestionPart[], subject: Subject): Promise<void> {
  const { question, reading } = answering
  const { context } = reading.request
  const [{ topic }] = parts as [QuestionPart]
  const [instrumentId] = subject.instrumentIds
  if (WHY.test(question) && (!topic || topic === course) && !parts.some((part) => part.topic === newsTopic)) {
    answering.startParagraph()
    await newsTopic.answer(answering, instrumentId ?? context?.instrumentId)
  }
  // "The plan for tomorrow" asks for no forecast, and neither "net buying above 10M" nor a strategy's rules for advice.
  const asksWhenPaid = topic === shareTablesTopic && /\bwhen will\b/i.test(question)
  const isPlain =
    asksWhenPaid || asksForStocksAlone(question) || [helpTopic, hoursTopic, backtestTopic].some((one) => one === topic)
  const isBeyond = !isPlain && holdsAny(withoutTopics(question), BEYOND_FIGURES)
  if ((!topic && !subject.isUnderstood) || isBeyond) answering.write(`\n\n${sayWhy(NO_MODEL, reading)}`)
  // These ask about the chart, so after an answer about something else they would mislead.
  if (answering.followUps.length === 0 && context && instrumentId === undefined) {
    answering.followUps = examplesBeside(topic ?? course, answering)
  }
}

/** Whether a part asks about all of a market that has no such figures here. The edition's own would pass for them. */
function needsOtherMarket({ text, topic }: QuestionPart, reading: Reading): boolean {
  const isComparedWithIndex =
    topic === comparisonTopic &&
    marketIndexIn(reading, text).length > 0 &&
    idsNamedIn(text, reading.markets.catalogue).length === 0
  const isOfForeigners = topic === economyTopic && FOREIGN_INVESTORS.test(text)
  const isOfMarket = [overviewTopic, sectorTopic, limitTopic, screenTopic].some((one) => one === topic)
  return (isOfMarket || isOfForeigners || isComparedWithIndex) && isOfOtherMarket(text, reading)
}

/** On the mainland, these words mean the northbound trades. */
const FOREIGN_INVESTORS = /外[资資]|老外|\bforeign|\boverseas investors\b|海外(?:投資家|勢)|外国人|외국인/i

/** "Who reports earnings tomorrow?" is about no company that is shown. */
const ASKS_WHO_REPORTS =
  /^(?=.*(?:report|announc|publish|releas|公布|发布|披露|出[^口]{0,3}(?:业绩|财报|[年季]报)|発表|발표|공시))(?:^\W*(?:who|(?:which|what) (?:companies|company|stocks?|shares))\b|.*(?:哪些|哪[几]?[家只档个](?:公司|股)?|谁(?=[要会将]?[发公披出])|(?:発表|決算)\S*(?:の[はが]|会社|企業|銘柄)|どの(?:会社|企業|銘柄)|(?:발표|공시)하는 ?(?:회사|기업|종목|곳)|(?:어떤|어느) ?(?:회사|기업|종목)))/i

/** Tells of the user's own stocks where the question means them. Returns false for a topic of the whole market. */
async function tellOwnStocks(answering: Answering, topic: Topic | undefined): Promise<boolean> {
  if (!topic || isAboutMarket(topic)) return false
  if (topic === newsTopic) await tellOwnNews(answering)
  else if (topic === dragonTopic) await tellOwnListings(answering)
  // "When will my stocks pay dividends?" can be told of one at a time, and the chart's need not be one of them.
  else if (topic !== course && topic !== quoteTopic && watchedInstruments(answering.reading).length > 0) {
    answering.say(UNCLEAR)
  } else await checkWatchlist(answering)
  return true
}

const UNSURE: Texts = {
  'zh-CN': '不确定问的是哪一项。是下面这些吗？',
  'zh-TW': '不確定問的是哪一項。是下面這些嗎？',
  en: 'It is not clear what is asked. Is it one of these?',
  ja: '何についての質問かがはっきりしません。次のどれかですか？',
  ko: '무엇을 묻는지 분명하지 않습니다. 다음 중 하나인가요?',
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
  for (const instrumentId of instrumentIds) {
    answering.startParagraph()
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
  const instrument = answering.instrument(namedId)
  const [days] = dateWordsIn(text)
  const offered = nearest.flatMap(({ topic }) => {
    return topic === STRANGE || isAboutProgram(topic) || topic.suits?.(instrument, answering.reading) === false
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
    if (isAboutProgram(topic) || topic.suits?.(instrument, reading) === false) continue
    offered.push(topic.example[reading.language])
  }
  return offered
}
