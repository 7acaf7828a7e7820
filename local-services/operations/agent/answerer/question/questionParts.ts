// Cuts a question into what it asks one after the other, and finds the topic of each part.
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { OWN_MARKET } from '#packages/core/markets/edition.ts'
import { accountsTopic } from '#local-services/operations/agent/answerer/member/accountsTopic.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { backtestTopic, COSTS, RULES } from '#local-services/operations/agent/answerer/member/backtestTopic.ts'
import { averages, course, levels, volume } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import { economyTopic, shareTablesTopic } from '#local-services/operations/agent/answerer/instrument/datasetTopics.ts'
import { dateWordsIn, withoutDates } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { figuresNotTold } from './figureWords.ts'
import type { Asked } from './followUps.ts'
import { ASKS_FOR_ORDERS, helpTopic, namesSomething } from '#local-services/operations/agent/answerer/help/helpTopic.ts'
import { withIndicatorCodes } from '#local-services/operations/agent/answerer/question/names/indicatorNames.ts'
import { indicatorsIn } from '#local-services/operations/agent/answerer/question/names/indicatorsInQuestion.ts'
import { profileTopic } from '#local-services/operations/agent/answerer/instrument/instrumentFacts.ts'
import { indicatorTopic, quoteTopic } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { greetingTopic } from '#local-services/operations/agent/answerer/member/memberTopics.ts'
import type { MenuQuestion } from '#local-services/operations/agent/answerer/menuQuestions.ts'
import { withoutMarketName } from '#local-services/operations/agent/answerer/question/names/namedMarkets.ts'
import {
  idsNamedIn,
  namesInQuestion,
  saysOnlyNames,
  withoutNames,
  withoutTopics,
} from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import {
  PATTERN_NAMES,
  patternsTopic,
  trendLineTopic,
} from '#local-services/operations/agent/answerer/analyses/patternTopics.ts'
import { bookTopic } from '#local-services/operations/agent/answerer/market/publishedTopics.ts'
import { rareNamesIn } from '#local-services/operations/agent/answerer/question/names/rareNames.ts'
import { isNameAlone, saysOnly, withoutVerbs } from '#local-services/operations/agent/requests/reading/saysOnly.ts'
import { screenTopic, STOCKS } from '#local-services/operations/agent/answerer/market/screenTopic.ts'
import { isSearch } from '#local-services/operations/agent/answerer/market/searchStocks.ts'
import { correctSpelling } from './spelling.ts'
import { readStockConditions } from '#local-services/operations/agent/answerer/market/stockConditions.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/question/dates/timeframesInQuestion.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import {
  clarityOf,
  isAboutProgram,
  type NearTopic,
  STRANGE,
  SURE,
  topicOf,
  topicsNear,
} from '#local-services/operations/agent/answerer/topics.ts'
import { TOPIC_WORDS } from './topicWords.ts'
import { anyWord, holdsAny } from './words.ts'

/** A saved question has as many steps at most. */
const MAX_PARTS = 12
/** Nobody asks so many things at once, and reading each clause would take seconds. */
const MAX_CLAUSES = 30
/** Characters. Nobody gives so many conditions, and reading them would hold up everybody. */
const MAX_CONDITIONS_LENGTH = 1000
/** A question is cut only between clauses that are clear by themselves. */
const SURE_OF_CLAUSE = 0.8
/** A comma in a number has neither a space after it nor a Chinese character beside it. */
const CLAUSE_END =
  /[;；。！？!?，\n]|[,.](?=\s)|,(?=\p{Script=Han})|(?<=\p{Script=Han}),|(?<=[吗呢啊少钱]) (?=\p{Script=Han})/u

/** "and revenue of Hanchen Bank", but not "how is the revenue of Hanchen Bank" */
const LAST_OF_LIST = /^(?!.*\b(?:is|are|was|were|did|does|do|has|have|how|what|when|why|any)\b).*\b(?:of|for) [a-z]/i

export interface QuestionPart {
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
export function partOfEntry(question: string, menu: MenuQuestion | undefined, catalogue: Catalogue): QuestionPart {
  if (menu) return { text: question, topic: menu.topic }
  const ask = question.split(/:\s|：/).at(-1)!
  const topic = topicOf(ask, catalogue) ?? topicOf(question, catalogue)
  return { text: question, ask, topic: isAboutProgram(topic) ? undefined : topic }
}

/** "How does … stand, how does it compare with …, and which industries gain?" asks three things. */
export function partsOf(
  { text: question, topic: earlier }: Asked,
  answering: Answering,
): [QuestionPart, ...QuestionPart[]] {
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
  // "The RSI, revenue of Hanchen Bank": what is named at the end of a list belongs to all of it.
  for (const [at, part] of parts.entries()) {
    const next = parts[at + 1]?.text ?? ''
    if (LAST_OF_LIST.test(next) && namesInQuestion(part.text, catalogue).names.length === 0) {
      part.text += ` ${withoutTopics(next)}`
    }
  }
  const [first, ...others] = parts
  // One thing may be asked in many clauses, and then their punctuation belongs to names and numbers.
  if (!first || others.length === 0) {
    const isChosen = request.origin === 'follow_up'
    const whole = wholeQuestion(question, catalogue, { isChosen })
    const valueAsked = whole.topic === helpTopic ? withValueAsked(question, catalogue) : question
    return [valueAsked === question ? whole : wholeQuestion(valueAsked, catalogue, { isChosen })]
  }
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
export function asksForStocksAlone(question: string): boolean {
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
function asksHowFar(question: string, catalogue: Catalogue): boolean {
  const text = withIndicatorCodes(question)
  const indicators = indicatorsIn(text)
  if (indicators.length === 0) return false
  const unnamed = withoutNames(takeTimeframe(text).rest, catalogue).replaceAll(/\d/g, ' ')
  const rest = indicators.reduce((left, { id }) => left.replaceAll(RegExp(id, 'gi'), ' '), unnamed)
  return holdsAny(rest, HOW_FAR) && saysOnly(rest, HOW_FAR, BESIDE_HOW_FAR)
}

/** "最近谁在买", but not "who is buying liquor stocks" */
const WHO_TRADES =
  /^[^\p{L}]*(?:(?:最近|现在|今天|到底|都是?)*谁(?:一直|都)?在(?:买|卖|抢|抛)[入进出]?(?:这只?(?:股票?)?|它)?|who(?:['’]s| is| has| keeps)(?: been)? (?:buying|selling)(?: (?:it|this(?: stock)?))?(?: (?:now|today|lately|recently))?|(?:最近|今)?[、 ]?誰が(?:買|売)って(?:いる|る|います)\S*|(?:요즘|지금|최근)? ?누가 ?(?:사고|팔고) ?있\S*)[^\p{L}]*$/iu

/** With one of these, an indicator's value is asked for, and not its meaning. */
const NOW = /现在|目前|当前|最新|\b(?:now|today|current\w*|latest)\b|今|現在|지금|오늘|현재|\d/i

/** "保证金是多少" and "what is the open interest" want no meaning. */
const ASKS_VALUE =
  /多少|\bhow (?:much|many|high)\b|\bwhat(?:['’]?s| is| are| was) (?:the|its)\b|いくら|は[？?]?\s*$|얼마|[은는][？?]?\s*$/i

/** "它的支撑位是什么" asks for its price, and "支撑位是什么" for the meaning of the word. */
const OF_ITSELF = /(?:它|这[只支个](?:股票?)?)的|この銘柄の|이 종목의/
const ASKED_OF_ONE: readonly [what: RegExp, howMuch: string][] = [
  [/(?<=的(?!作用|意思|含义|用途|原理).+)是(?:什么|啥)(?=[^\p{L}]*$)/u, '是多少'],
  [/(?<=の.+)は何(?=(?:ですか)?[^\p{L}]*$)/u, 'はいくら'],
  [/(?<=의 .+)(?:뭐|뭔가|무엇인가)(?=[야예요]*[^\p{L}]*$)/u, '얼마'],
]

function withValueAsked(question: string, catalogue: Catalogue): string {
  if (!OF_ITSELF.test(question) && idsNamedIn(question, catalogue).length === 0) return question
  return ASKED_OF_ONE.reduce((text, [what, howMuch]) => text.replace(what, howMuch), question)
}

/** Beside what these tell, it makes sense that a figure isn't known. */
const OF_FIGURES: readonly Topic[] = [
  accountsTopic,
  shareTablesTopic,
  economyTopic,
  profileTopic,
  indicatorTopic,
  averages,
  levels,
  volume,
  helpTopic,
]

/** A question that the agent has offered itself is never in doubt. */
function wholeQuestion(question: string, catalogue: Catalogue, { isChosen }: { isChosen: boolean }): QuestionPart {
  if (ASKS_FOR_ORDERS.test(question)) return { text: question, topic: helpTopic }
  if (ASKS_ABOUT_CHART.test(question)) return { text: question, topic: course }
  if (WHO_TRADES.test(question)) return { text: question, topic: bookTopic }
  if (asksHowFar(question, catalogue)) return { text: withIndicatorCodes(question), topic: indicatorTopic }
  const nearest = [question, correctSpelling(question)].map((text) => topicsNear(text, catalogue))
  const [clearest] = nearest.toSorted((one, other) => clarityOf(other) - clarityOf(one)) as [NearTopic[]]
  const asksForFigure = asksForFigureAlone(question, catalogue)
  const asksForValue = asksForFigure && ASKS_VALUE.test(question)
  const isMeant = ({ topic }: NearTopic) => {
    // "What's its turnover rate?" gives no condition to find stocks by.
    if (topic === screenTopic) return STOCKS.test(question) || holdsConditions(question)
    return topic !== helpTopic || !asksForValue
  }
  const [{ topic }] = (asksForFigure ? clearest.filter(isMeant) : clearest) as [NearTopic]
  const isExplained =
    ASKS_MEANING.test(question) &&
    namesSomething(question.replaceAll(OF_CHART, ' ')) &&
    idsNamedIn(question, catalogue).length === 0
  // "Explain what the MACD says now" asks for its value.
  const isLesson =
    asksForFigure ||
    topic === patternsTopic ||
    PATTERN_NAMES.test(question) ||
    (topic === trendLineTopic && !holdsAny(question, OF_CHART)) ||
    (indicatorsIn(question).length > 0 && !NOW.test(question))
  if (isExplained && isLesson) return { text: question, topic: helpTopic }
  const text = withIndicatorCodes(question)
  // "仓单多少" sounds like a question about one's own holdings.
  const isNamed = !asksForValue || (topic === clearest[0]?.topic && holdsAny(question, TOPIC_WORDS))
  const isClear = isChosen || (isNamed && clarityOf(clearest) >= SURE)
  if (isClear && topic !== STRANGE) return { text, topic }
  // "2月13日のMACDを表示して"
  const shown = withoutVerbs(withoutDates(question)).replaceAll('の', ' ')
  const isIndicator = indicatorsIn(shown).length > 0 && isNameAlone(shown, catalogue)
  if (isIndicator) return { text, topic: indicatorTopic }
  // "What are its borrowings?" sounds like nothing that was learnt.
  if (asksForFigure) return { text, topic: OF_FIGURES.find((one) => one === topic) ?? quoteTopic }
  // "2月3日から2月10日まで、AAPLはどうだった？": many words for days hide what is asked of them.
  const undated = saysOnlyNames(question, catalogue) ? undefined : topicOf(withoutDates(question), catalogue)
  return undated && !isAboutProgram(undated) ? { text, topic: undated } : { text, topic: undefined, nearest: clearest }
}

/** "保证金多少": the answer names the figure when it can't tell that, which says more than asking back. */
function asksForFigureAlone(question: string, catalogue: Catalogue): boolean {
  const figures = figuresNotTold(question, '')
  const unasked = figures.reduce((left, figure) => left.replaceAll(figure, ' '), question)
  const { names, rest } = namesInQuestion(unasked, catalogue)
  // What no list has may be named as well: "Rivn's turnover rate".
  const unnamed = [...names, ...rareNamesIn(question)].reduce((left, name) => left.replace(name, ''), rest)
  return figures.length > 0 && unnamed.trim() === ''
}

const AND = /\band\b|以及|还有|[和与及]/gi
/** At each of them the whole clause is read again, which would take seconds for thousands. */
const MAX_JOINTS = 12

/** "Yesterday's volume and price" asks two things of one instrument, and "support and resistance" one. */
function halvesOf(clause: string, catalogue: Catalogue): string[] {
  const isOfInstrument = (topic: Topic | undefined) => {
    return topic !== undefined && topic !== backtestTopic && ('answer' in topic || topic === quoteTopic)
  }
  // "Between February 3 and 10" is one span.
  const [days = ''] = dateWordsIn(clause)
  const startOfDays = clause.indexOf(days)
  const joints = [...clause.matchAll(AND)].filter(({ index }) => {
    return index < startOfDays || index >= startOfDays + days.length
  })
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
