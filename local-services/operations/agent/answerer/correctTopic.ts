// Where the classifier takes a question for something else than what its words plainly say.
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { INDICES, marketOfChart } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { ACCOUNTS_FIGURES, accountsTopic } from '#local-services/operations/agent/answerer/member/accountsTopic.ts'
import { analysesTopic } from '#local-services/operations/agent/answerer/analyses/analysesTopic.ts'
import { averages, course, levels, volume } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import { backtestTopic } from '#local-services/operations/agent/answerer/member/backtestTopic.ts'
import {
  boardIn,
  comparesBoards,
  namesOnlyBoard,
} from '#local-services/operations/agent/answerer/question/names/boardsInQuestion.ts'
import { checkupTopic } from '#local-services/operations/agent/answerer/member/checkupTopic.ts'
import {
  economyTopic,
  namesTable,
  shareTablesTopic,
} from '#local-services/operations/agent/answerer/instrument/datasetTopics.ts'
import {
  comparesTimes,
  datesInQuestion,
  saysOnlyDays,
  timesIn,
  withoutDates,
} from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { extremeBarTopic } from '#local-services/operations/agent/answerer/instrument/extremeBarTopic.ts'
import { helpTopic, OWN_ON_CHART } from '#local-services/operations/agent/answerer/help/helpTopic.ts'
import {
  hoursTopic,
  ONCE,
  priceLimitTopic,
  profileTopic,
} from '#local-services/operations/agent/answerer/instrument/instrumentFacts.ts'
import { indicatorsIn } from '#local-services/operations/agent/answerer/question/names/indicatorsInQuestion.ts'
import {
  BANDS,
  comparisonTopic,
  indicatorTopic,
  quoteTopic,
} from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import {
  briefTopic,
  limitTopic,
  overviewTopic,
  sectorTopic,
} from '#local-services/operations/agent/answerer/market/marketTopics.ts'
import {
  asksAboutOwnStocks,
  asksHowOwnStocksDo,
  asksWhatWasHeld,
  greetingTopic,
  holdingsTopic,
  meansWatched,
  NEWS,
  reviewTopic,
} from '#local-services/operations/agent/answerer/member/memberTopics.ts'
import { marketNamedIn } from '#local-services/operations/agent/answerer/question/names/namedMarkets.ts'
import {
  asksOnlyAboutUnlisted,
  idsNamedIn,
  namesInQuestion,
  withoutNames,
} from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import {
  PATTERN_NAMES,
  patternsTopic,
  wyckoffTopic,
} from '#local-services/operations/agent/answerer/analyses/patternTopics.ts'
import {
  announcementsTopic,
  chipsTopic,
  dragonTopic,
  newsTopic,
} from '#local-services/operations/agent/answerer/market/publishedTopics.ts'
import type { QuestionPart } from '#local-services/operations/agent/answerer/question/questionParts.ts'
import { rareNamesIn } from '#local-services/operations/agent/answerer/question/names/rareNames.ts'
import { ranksStocks, screenTopic, STOCKS } from '#local-services/operations/agent/answerer/market/screenTopic.ts'
import { toCompanies } from './suits.ts'
import type { Topic } from './Topic.ts'
import { isAboutMarket, type NearTopic, STRANGE, topicOf, TOPICS, topicsNear } from './topics.ts'
import { unlistedCodesIn } from '#local-services/operations/agent/answerer/question/names/unlistedCodes.ts'
import { UNLISTED_INDEX } from '#local-services/operations/agent/answerer/question/names/wellKnownNames.ts'
import { ASKS_TO_KEEP, holdsAny } from '#local-services/operations/agent/answerer/question/words.ts'

/** Of what is left of the probability without that of a comparison. */
const SURE_BESIDE = 0.3

/** "上个月涨幅前10" and "哪只涨得最多" ask for no single instrument. */
const RANKED =
  /[涨跌]幅(?:榜|(?:排名)?前[\d一二三四五六七八九十])(?!.*(?:日子|交易日|的一?[天日周月]))|哪[只档支家](?:股票?)?[涨跌]得?最|[涨跌]得?最[多狠惨猛]的(?:[几\d一二三五十]+[只支家])?股票?|どの(?:株|銘柄)が(?:一番|いちばん|最も)|(?:一番|いちばん|最も)[上下]がっ\S{1,3}(?:株|銘柄)|(?:어떤|어느) (?:주식|종목)이 (?:가장|제일)|哪[个只种]币|\b[Ww]hich (?:alt)?coins?\b/

/** "2月13日の上昇率を教えて", but not "상승률 상위" */
const ITS_CHANGE =
  /^(?!.*(?:上位|ランキング|順|銘柄|市場|トップ|ベスト|ワースト|\d位|一番|一覧|指数|全体|暗号|賃金|物価|상위|순위|순으로|종목|시장|업종|톱|\d ?[위등]|가장|제일|지수|전체|주식|보유|임금|물가)).*(?:[高安終始]値は|上昇率|下落率|騰落率|상승률|하락률|등락률|수익률|何[％%]|몇 퍼센트)/

const MOVED = /[高低涨跌贵]|便宜/
const VOLUME = /[量额热人换]|成交|交易|活跃|出来高/

/** "What did I sell in February?" */
const OWN_TRADES = /\bwhat (?:did|have) I (?:buy|bought|sell|sold)\b|我.{0,6}[买卖]了(?:什么|啥|哪)/i
const RATINGS = /分析师|评级|\b(?:analysts?|ratings?)\b|アナリスト|애널리스트/i
const CLOSE = /收盘(?!了)|开盘价|\bclos(?:e|ing)\b|\bopening price\b|[終始]値|종가|시가(?!총)/i
const TIME_OF_CLOSE = /几点|什么时候|时间|\b(?:when|times?|hours?)\b|何時|몇 ?시/i

/** "市值排第几" asks for the place of one share. */
const PLACE = /第几(?!天)|\bit(?:s P\/[EB])? rank\b|何位|몇 ?위/i
const OF_MARKET = /大盘|市场|家数|潮|封板|有几次|今天|\b(?:market|count|last \w+day)\b/i
/** Not the longest streak, which is one of the market. */
const LIMIT = /^(?!.*(?:连|連|연속)).*(?:[涨跌]停|\blimit[- ](?:up|down)\b|ストップ[高安]|[상하]한가)/i
/** "金叉了没" */
const CROSS = /[金死]叉|\b(?:golden|death) cross\b/i
/** "创新高了没有" */
const NEW_EXTREME = /创[了出下]?新[高低]|\bnew (?:high|low)s?\b|新[高安]値|신[고저]가/i

/** "Did it fall below 2000 this year?" is told by the high and the low. */
export const REACHED =
  /有没有[^，]*[涨跌突][破到]|[涨跌突][破到]过|[涨跌突]破\s*\d+[了没]|\bdid\b.*\b(?:fall|drop|go|rise|get|trade) (?:below|under|above|over|to) \d|\d\S*を[下上]回った|\d\S* ?(?:밑|아래|위)로 \S*[았었갔]/i

/** Nobody asks about these by a name and days alone. */
const NOT_OF_DAYS = [
  undefined,
  hoursTopic,
  greetingTopic,
  screenTopic,
  comparisonTopic,
  economyTopic,
  reviewTopic,
  backtestTopic,
]

const OF_LISTS: readonly Topic[] = [dragonTopic, newsTopic, announcementsTopic]
/** Asked of one instrument. Lists and news have no ranking to lose. */
const OF_INSTRUMENT = [
  undefined,
  helpTopic,
  ...TOPICS.filter((topic) => !isAboutMarket(topic) && !OF_LISTS.includes(topic)),
]

/** "有多少人", but not "套了多少人" or "有多少人在赚钱" */
const STAFF =
  /^(?!.*(?:[套赚亏盈买卖]|持有|看[好多空涨跌])).*有多少人\W*$|\bhow many people (?:work|are employed)\b|몇 명이 (?:일|근무)/i
const GROWTH = /增长率|成[长長]率|\bgrowth rate\b|성장률/i
const OF_ECONOMY =
  /GDP|[CP]PI|PMI|M2|经济|通胀|物价|[进出]口|全球|[中美英德韩]国|日本|欧[元洲]|経済|景気|物価|輸[出入]|中國|米国|국내총생산|경제|물가|수출|중국|미국|\b(?:econom\w+|inflation|exports?|imports?|global|world|china|us|u\.s\.|america\w*|japan|europe\w*|uk)\b/i
/** "今天的均价", but not "我的均价" */
const AVERAGE_PRICE = /^[\s的の]*(?:均价|平均价格?)(?:是?多少)?[^\p{L}]*$/u

interface Correction {
  /** Undefined stands for a question that may be about several topics. */
  from: readonly (Topic | undefined)[]
  isMeant: (text: string, reading: Reading) => boolean
  to: Topic
}

/** From top to bottom, each of them applied to what those above it have made. */
const CORRECTIONS: readonly Correction[] = [
  // The levels and lines that the service finds are not those that the user has drawn.
  { from: [...TOPICS, undefined], isMeant: (text) => OWN_ON_CHART.test(text), to: helpTopic },
  {
    // "比昨天高了多少" is about the price, unless it names something else.
    from: [volume, undefined],
    isMeant: (text) => comparesTimes(text) && MOVED.test(text) && !VOLUME.test(text),
    to: course,
  },
  { from: [overviewTopic], isMeant: namesInstrument, to: course },
  {
    // These take a name that they don't know for nothing.
    from: [overviewTopic, sectorTopic, limitTopic],
    isMeant: (text, { markets }) => asksOnlyAboutUnlisted(text, markets.catalogue),
    to: course,
  },
  { from: [course, extremeBarTopic, undefined], isMeant: (text) => RANKED.test(text), to: overviewTopic },
  { from: [overviewTopic, undefined], isMeant: asksForItsChange, to: course },
  {
    // "哪家公司利润最高" asks for a list, and not for the figures of the chart's share.
    from: OF_INSTRUMENT,
    isMeant: (text, { markets }) => ranksStocks(text) && namesInQuestion(text, markets.catalogue).names.length === 0,
    to: screenTopic,
  },
  {
    from: [screenTopic, sectorTopic],
    isMeant: (text, reading) => namesTable(text) && PLACE.test(text) && !namesBoard(text, reading),
    to: shareTablesTopic,
  },
  {
    from: [limitTopic, undefined],
    isMeant: (text) => LIMIT.test(text) && ONCE.test(text) && !STOCKS.test(text) && !OF_MARKET.test(text),
    to: priceLimitTopic,
  },
  // "How long is the Spring Festival break?" asks for no spring of a range.
  { from: [wyckoffTopic], isMeant: (text) => timesIn(text).holiday !== undefined, to: hoursTopic },
  // A company publishes 年度报告, and 今日报告 is about the market.
  { from: [briefTopic, undefined], isMeant: (text) => /[年季]度报告/.test(text), to: accountsTopic },
  { from: [undefined], isMeant: (text) => CROSS.test(text), to: indicatorTopic },
  { from: [undefined], isMeant: (text) => NEW_EXTREME.test(text), to: levels },
  { from: [course, accountsTopic, undefined], isMeant: asksWhetherReached, to: levels },
  { from: [course, undefined], isMeant: (text) => PATTERN_NAMES.test(text), to: patternsTopic },
  // "投信買超" asks who buys, and only looks like 超买, which indicators tell.
  { from: [indicatorTopic], isMeant: (text) => /买超|卖超/.test(text), to: shareTablesTopic },
  // "회전율은" is told by a table, and only sounds like the volume.
  { from: [volume], isMeant: (text) => namesTable(text) && !VOLUME.test(text), to: shareTablesTopic },
  { from: [chipsTopic, undefined], isMeant: (text) => STAFF.test(text), to: profileTopic },
  {
    from: [economyTopic, undefined],
    isMeant: (text) => GROWTH.test(text) && !OF_ECONOMY.test(text),
    to: accountsTopic,
  },
  {
    from: [holdingsTopic, indicatorTopic, averages],
    isMeant: (text) => AVERAGE_PRICE.test(withoutDates(text)),
    to: quoteTopic,
  },
  { from: [course], isMeant: (text) => OWN_TRADES.test(text), to: holdingsTopic },
  { from: [...TOPICS, undefined], isMeant: (text) => asksWhatWasHeld(text), to: holdingsTopic },
  // "可以拿着吗" asks for advice, and not who holds the shares.
  {
    from: [holdingsTopic, shareTablesTopic, chipsTopic, undefined],
    isMeant: (text) => holdsAny(text, ASKS_TO_KEEP) && !asksAboutOwnStocks(text),
    to: course,
  },
  // "Tell me where the price is in the Bollinger bands"
  {
    from: [quoteTopic, course, undefined],
    isMeant: (text) => /\bwhere\b.*\bin\b/i.test(text) && indicatorsIn(text).length > 0,
    to: indicatorTopic,
  },
  // "How far is it from the lower band?" asks for no price limit.
  { from: [priceLimitTopic], isMeant: (text) => BANDS.test(text), to: indicatorTopic },
  {
    from: [hoursTopic, helpTopic],
    isMeant: (text, { markets }) => asksForPastClose(text, markets.catalogue.day),
    to: quoteTopic,
  },
  {
    from: [hoursTopic, screenTopic, undefined],
    isMeant: (text) => OPENED_APART.test(text) && !STOCKS.test(text),
    to: course,
  },
  {
    from: NOT_OF_DAYS,
    isMeant: (text, { markets }) => saysOnlyDays(withoutNames(text, markets.catalogue)),
    to: course,
  },
  {
    // These aren't known here, which the answer says of each figure that is asked for beside the price.
    from: [analysesTopic, newsTopic, undefined],
    isMeant: (text) => RATINGS.test(text) && !NEWS.test(text),
    to: quoteTopic,
  },
  {
    // "How was bitcoin in Q3 2025?"
    from: [accountsTopic],
    isMeant: (text, { markets: { catalogue } }) => {
      const ids = idsNamedIn(text, catalogue)
      return ids.length > 0 && !ids.some((id) => toCompanies(catalogue.find(id))) && !ACCOUNTS_FIGURES.test(text)
    },
    to: course,
  },
  {
    // "And bitcoin in comparison?" goes on from how another one did.
    from: [course],
    isMeant: (text, { markets }) => namesInQuestion(text, markets.catalogue).isComparison,
    to: comparisonTopic,
  },
  {
    // "Jingzhou Bank and Tinggu Software" are companies.
    from: [comparisonTopic, course],
    isMeant: (text, reading) =>
      idsNamedIn(text, reading.markets.catalogue).length === 0 &&
      comparesBoards(text, marketOfChart(reading), reading.markets.catalogue),
    to: sectorTopic,
  },
  {
    from: [course, quoteTopic, overviewTopic, undefined],
    isMeant: (text, reading) => namesOnlyBoard(text, marketOfChart(reading), reading.markets.catalogue),
    to: sectorTopic,
  },
  {
    // "What's the news on my watchlist?" asks for no prices.
    from: [checkupTopic, holdingsTopic],
    isMeant: (text) => asksAboutOwnStocks(text) && NEWS.test(text),
    to: newsTopic,
  },
  { from: [checkupTopic], isMeant: asksHowOwnStocksDo, to: holdingsTopic },
  { from: [holdingsTopic], isMeant: meansWatched, to: checkupTopic },
  { from: [checkupTopic], isMeant: (text) => /[龙龍]虎榜|용호방/.test(text), to: dragonTopic },
  // "Which of my stocks rose most today?" is not about all of the market.
  { from: [overviewTopic, screenTopic, limitTopic], isMeant: asksAboutOwnStocks, to: checkupTopic },
]

/** Changes the part's topic where its words need another one. */
export function correctTopic(part: QuestionPart, reading: Reading): void {
  const { text } = part
  // "AAPL's volume compared with yesterday" compares it with no other instrument.
  if (part.topic === comparisonTopic && comparesTimes(text)) {
    part.topic = topicBesideComparison(text, reading.markets.catalogue)
  }
  // "Its P/E in Q3 2025" only sounds like accounts by the quarter. "How was Q3?" may well ask for them.
  const undated = withoutDates(text)
  if (part.topic === accountsTopic && undated !== text && !ACCOUNTS_FIGURES.test(text)) {
    const meant = topicOf(undated, reading.markets.catalogue)
    if (meant && meant !== course && !saysOnlyDays(withoutNames(text, reading.markets.catalogue))) part.topic = meant
  }
  for (const { from, isMeant, to } of CORRECTIONS) {
    if (from.includes(part.topic) && isMeant(text, reading)) Object.assign(part, { topic: to, nearest: undefined })
  }
}

/** Of one instrument: "米国株の騰落率" and "은행주 상승률" are about many. */
function asksForItsChange(text: string, reading: Reading): boolean {
  return ITS_CHANGE.test(text) && marketNamedIn(text) === undefined && !namesBoard(text, reading)
}

function namesBoard(text: string, reading: Reading): boolean {
  return boardIn(text, marketOfChart(reading)) !== undefined
}

/** "Did profit fall below 10 billion?" is about no price. */
function asksWhetherReached(text: string): boolean {
  return REACHED.test(text) && !ACCOUNTS_FIGURES.test(text) && !/我的|\bmy\b/i.test(text)
}

/** "昨天高开了吗", but not "高开低走的股票" */
const OPENED_APART =
  /[高低]开|跳空|\bgap(?:ped)? (?:up|down)\b|\bopen(?:ed)? (?:higher|lower|above|below)\b|ギャップ[アダ]|[高安]く(?:始ま|寄)|갭 ?(?:상승|하락)|[높낮]게 (?:시작|출발)/i

/** "上周五美股收盘" asks for a price, and "几点收盘" for a time. */
function asksForPastClose(text: string, today: Day): boolean {
  const days = datesInQuestion(text, today)
  return days !== undefined && days.to < today && CLOSE.test(text) && !TIME_OF_CLOSE.test(text)
}

/** "How did the Nasdaq do today?" and "岚川酒业(600519) 怎么样" ask for no figures of the chart's market. */
function namesInstrument(text: string, reading: Reading): boolean {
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

/** "Compare the industries" and "volume compared with yesterday" name no other instrument, and need none. */
export function topicBesideComparison(text: string, catalogue: Catalogue): Topic {
  const [first, ...others] = topicsNear(text, catalogue).filter(({ topic }) => topic !== comparisonTopic) as [NearTopic]
  const rest = others.reduce((sum, { probability }) => sum + probability, first.probability)
  if (first.topic !== STRANGE && first.probability >= SURE_BESIDE * rest) return first.topic
  return withoutDates(text) === text ? comparisonTopic : course
}

/** "AAPL和NILQ的市盈率对比" asks for a figure of both, and not for their prices. */
export function topicOfFigures(text: string, instrumentIds: string[], catalogue: Catalogue): Topic | undefined {
  const areCompanies = instrumentIds.every((id) => toCompanies(catalogue.find(id)))
  if (areCompanies && namesTable(text)) return shareTablesTopic
  const topic = topicBesideComparison(text, catalogue)
  const isNamed = topic === accountsTopic ? ACCOUNTS_FIGURES.test(text) : topic === shareTablesTopic && namesTable(text)
  return isNamed ? topic : undefined
}
