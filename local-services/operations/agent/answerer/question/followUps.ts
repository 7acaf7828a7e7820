// What a question leaves out because an earlier one has said it: "And yesterday?"
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { dateKeyOfDay, dateOfDay } from '#packages/core/markets/zones/days.ts'
import { plainQuestion } from '#local-services/operations/agent/readTurnRequest.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import { marketOfChart, OWN_DAYS } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import {
  datesInQuestion,
  saysOnlyDays,
  withoutDates,
  withoutTimes,
} from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import {
  boardIn,
  namesOnlyBoard,
  withoutBoards,
} from '#local-services/operations/agent/answerer/question/names/boardsInQuestion.ts'
import { course } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import { quoteTopic } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { overviewTopic } from '#local-services/operations/agent/answerer/market/marketTopics.ts'
import {
  idsNamedIn,
  namesInQuestion,
  saysOnlyNames,
  withMarketOfCodes,
} from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/question/dates/timeframesInQuestion.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { priceIn } from './prices.ts'
import { asksOfRisk } from '#local-services/operations/agent/answerer/instrument/riskFigures.ts'
import { isAboutMarket, topicOf, unknownNamesIn } from '#local-services/operations/agent/answerer/topics.ts'
import { ASKS_IF_HIGH, holdsAny } from './words.ts'

/** "And the volume?", "那茅台呢", "先月は？". */
const GOES_ON =
  /^\s*(?:and|also|what about|how about|what of|compared (?:to|with)|versus|vs)\b|^\s*(?:那么?|那么|还有)\s*[^，。]{1,12}呢?[？?\s]*$|^[^，。]{1,12}呢[？?\s]*$|^[^、。\s]{1,8}(?<!と)は[？?\s]*$|^[^,.]{1,8}[은는](?:요)?[？?\s]*$|^\s*(?:比(?!特|亚)|[跟和与][^，。]{1,12}比)|^\s*(?:では|じゃあ)|^[^、。\s]{1,12}と比べ|^\s*(?:그럼|그러면)|^[^,.]{1,12}(?:랑|와|과) ?비교/i
/** "里面领涨的是谁", "换手率也要大于1%", "only those above …": whatever it asks is about what was told last. */
const AMONG_THEM =
  /^\s*(?:(?:那|这)?(?:里面|其中)|那?[涨跌]得?最[多惨狠猛]的呢|(?:再?加上|[并而]且|只[要看留])|(?:which )?of (?:them|those|these)\b|(?:and |but )?(?:only|just) (?:those|the ones)\b|and (?:also )?with\b|その中|そのうち|그중)|^[^，。]{0,8}(?:也|还)(?:要|得|必须)/i
/** "比昨天多吗", "more than yesterday?": what there is more of was told last. */
const COMPARES_ALONE = new RegExp(
  [
    String.raw`^\s*比[^，。]{1,8}[多少高低大小][吗呢]?\W*$`,
    String.raw`^\W*(?:is (?:it|that) )?(?:more|less|higher|lower|bigger|smaller) than [a-z ]{3,20}\W*$`,
    String.raw`^[^、。]{1,6}よりも?(?:多い|少ない|高い|低い|大きい|小さい)(?:ですか)?\W*$`,
    String.raw`^\S{1,8}보다 (?:많|적|높|낮|크|작)\S{0,4}$`,
  ].join('|'),
  'i',
)
/** "No, I meant last week", "No, 2200", "不对，我问的是昨天". What follows takes the place of what was understood. */
const CORRECTS =
  /^\s*(?:(?:no|nope|sorry)[\s,.!]+)?i (?:meant|mean|was asking about|asked about)\b\s*(?=\S)|^\s*(?:no|nope|sorry)[\s,.!]+(?=\d[\d.,]*k?\W*$)|^\s*(?:(?:不[对是]|错了)[，,。！!\s]+(?:我?(?:问|問|说|指)的是|(?:应该)?是)?|我(?:问|問|说|指)的是)\s*(?=\S)|^\s*(?:いや|いいえ|違います)[、。]\s*(?=\S)|^\s*(?:아니요?|아뇨)[,. ]+(?=\S)/i
/** "How does the chart stand?", after a question about another instrument. "The weekly chart" is only a timeframe. */
const ABOUT_CHART = /\b(?:the|this|my) chart\b|图表|图(?:上|中|里)|这张?图|この(?:チャート|銘柄)|이 (?:차트|종목)/i
/** "And the day before?", "第二天呢": counted from the days that were asked about last. */
const DAY_BEFORE = /\bthe (?:previous day|day before)(?=\W*$)|^\s*[那再]*前一[天日]|^(?:その)?前の日|^그 ?전날/i
const DAY_AFTER =
  /\bthe (?:next day|day after)(?=\W*$)|^\s*[那再]*(?:第二|后一)[天日]|^(?:その)?(?:次の日|翌日)|^그? ?다음 ?날/i
const MONTH_BEFORE = /\bthe month before(?=\W*$)|^\s*[那再]+(?:往)?前一?个月|^(?:その)?前の月|^그 ?전달/i
const MAX_LOOKED_BACK = 5

/** A question with what those before it have said. */
export interface Asked {
  /** What the question asks itself. A topic that goes on finds its details here too, such as which figure was asked for. */
  text: string
  /** Of an earlier question, when this one has none of its own. */
  topic: Topic | undefined
  /** Where days and timeframes stand that the text leaves out. */
  whole: string
  /** The question before this one that has named the instruments. Undefined when this one is about the chart. */
  spokenOf: string | undefined
}

/** Each thing that the question says itself takes the place of the earlier one. */
export function goOn(answering: Answering): Asked {
  const { question, reading } = answering
  const { catalogue } = reading.markets
  const market = marketOfChart(reading)
  const chartId = reading.request.context?.instrumentId
  const turns = reading.earlierTurns().slice(-MAX_LOOKED_BACK)
  // On another chart, whoever names nothing means that chart, also once it shows again what it did before "Open AAPL".
  const endsThere = (turn: Turn) => {
    const isSwitched = turnActions(turn).some(({ symbolSwitch }) => {
      return symbolSwitch && symbolSwitch.chartId === turn.context?.chartId
    })
    return turn.context?.instrumentId !== chartId || isSwitched
  }
  const ofChart = turns.slice(turns.findLastIndex(endsThere) + 1)
  const before = ofChart.reduce<Asked | undefined>((earlier, turn) => {
    const asked = follow(earlierQuestion(answering, turn), earlier)
    // The company may have been named before the oldest of these questions.
    return earlier ? asked : { ...asked, spokenOf: answering.read(reading.spokenOfIn(turn) ?? '') }
  }, undefined)
  return follow(question, before)

  function follow(written: string, before: Asked | undefined): Asked {
    const text = withMarketOfCodes(withDayMeant(withoutCorrection(written), before), reading)
    const goesOn = leavesOut(text) || leavesOut(written)
    const earlier = ABOUT_CHART.test(text) ? [] : [before?.text, before?.spokenOf]
    const spokenOf = earlier.find((one) => one !== undefined && speaksOfOther(one, { goesOn }))
    if (!before || !goesOn) return { text, whole: text, topic: undefined, spokenOf }
    const rest = withoutWhatIsNew(before.whole, text)
    const topic = before.topic ?? topicOf(before.text, catalogue)
    // Of a price, the highs and lows say whether it is high.
    const isOfPrice = (topic === course && !asksOfRisk(before.text)) || topic === quoteTopic
    const isOfFigure = ASKS_IF_HIGH.test(text) && !isOfPrice
    const goesOnAlone = AMONG_THEM.test(text) || COMPARES_ALONE.test(text) || isOfFigure
    const own = goesOnAlone || saysOnlyNames(text, catalogue) ? undefined : topicOf(text, catalogue)
    // "What about the volume?" asks for something else of the same days.
    if (own) return { text, whole: `${text}\n${rest}`, topic: undefined, spokenOf }
    // What was asked before that one would lead to another figure: dividends, then the volume, "and yesterday?"
    // Behind other words, its capital would mark a name.
    const last = withoutWhatIsNew(before.text, text).replace(/^[A-Z](?=[a-z])/, (letter) => letter.toLowerCase())
    return { text: `${text} ${last}`, whole: `${text} ${rest}`, topic, spokenOf }
  }

  function withDayMeant(text: string, before: Asked | undefined): string {
    if (!holdsAny(text, DAY_BEFORE, DAY_AFTER, MONTH_BEFORE)) return text
    const { day: today } = catalogue
    const { from, to } = (before && datesInQuestion(before.whole, today)) ?? { from: today, to: today }
    // A coin trades on Sundays, too.
    const [id] = [before?.text, before?.spokenOf].flatMap((asked) => (asked ? idsNamedIn(asked, catalogue) : []))
    const { schedule } = answering.instrument(id) ?? { schedule: OWN_DAYS }
    return text
      .replace(DAY_BEFORE, dateKeyOfDay(schedule.previousTradingDay(from)))
      .replace(DAY_AFTER, (words) => (to < today ? dateKeyOfDay(schedule.nextTradingDay(to)) : words))
      .replace(MONTH_BEFORE, dateKeyOfDay(from - dateOfDay(from).day).slice(0, 'yyyy-mm'.length))
  }

  /**
   * "How does it compare with SPY?" is still about the one before. After a name that fits none or several, only "And the
   * price?" is still about that, or every later question would be asked back about.
   */
  function speaksOfOther(text: string, { goesOn }: { goesOn: boolean }): boolean {
    const topic = topicOf(text, catalogue)
    const { names: known, rest, isComparison } = namesInQuestion(text, catalogue)
    const names = known.length > 0 ? known : unknownNamesIn(rest, text, topic)
    const isListed = names.some((name) => matchName(catalogue, name).length === 1)
    // "ビットコインはどう？" sounds like "How is the market?", but names an instrument.
    const isOfMarket = isAboutMarket(topic) && !(topic === overviewTopic && isListed)
    if (isOfMarket || namesOnlyBoard(text, market, catalogue)) return false
    const isKnown = goesOn || isListed
    return isKnown && names.length > (isComparison ? 1 : 0)
  }

  function withoutWhatIsNew(before: string, text: string): string {
    const { timeframe, rest } = takeTimeframe(text)
    const earlier = timeframe === undefined ? before : takeTimeframe(before).rest
    const isOfMarket = isAboutMarket(topicOf(before, catalogue)) || namesOnlyBoard(before, market, catalogue)
    const { names, isComparison } = namesInQuestion(before, catalogue)
    // "Compare it with ETH", "And this year?": nothing else says what it is compared with.
    const saysNothingElse = saysOnlyNames(text, catalogue) && namesInQuestion(text, catalogue).names.length === 0
    const unnamed = (isOfMarket || (isComparison && saysNothingElse) ? [] : names).reduce(
      (left, name) => left.replaceAll(name, ' '),
      boardIn(text, market) ? withoutBoards(earlier, market) : earlier,
    )
    return withoutTimes(rest) === rest ? unnamed : withoutTimes(unnamed)
  }
}

/** What the user has asked in an earlier turn, in the script in which questions are read. */
function earlierQuestion(answering: Answering, { question }: Turn): string {
  return answering.read(plainQuestion(question))
}

/**
 * The instruments that a request is about which names none itself: "How's BTC?", "Alert me at 90k". Undefined when that is
 * the chart's, as after any change of the chart.
 */
export function spokenOfBefore(answering: Answering): string | undefined {
  const last = answering.reading.earlierTurns().at(-1)
  if (!last) return undefined
  // 90,000 is still about bitcoin.
  const isOnChart = turnActions(last).some(changesChart) && !isFarFrom(answering, priceIn(answering.question))
  if (isOnChart) return undefined
  if (last.targetClarifications?.length) return earlierQuestion(answering, last)
  const { spokenOf } = goOn(answering)
  return spokenOf && namesInQuestion(spokenOf, answering.reading.markets.catalogue).names.join('、')
}

/**
 * The last answer that has changed or told something. After one that has only refused or asked back, "it" still means what
 * the answer before was about.
 */
export function lastAnswered({ reading }: Answering): Turn | undefined {
  return reading.earlierTurns().findLast((turn) => turnActions(turn).length > 0 || toldFigures(turn))
}

export function toldFigures({ answer }: Turn): boolean {
  return answer.interpretation.includes('[ref-')
}

function changesChart({ chartOps = [] }: AgentAction): boolean {
  return chartOps.some(({ kind }) => kind !== 'panel')
}

/** No alert waits for a third of a price, or for three times as much. */
const FAR = 3

/** Whether the instrument, which is the chart's without an id, trades nowhere near. */
export function isFarFrom(answering: Answering, price: number | undefined, id?: string): boolean {
  return price !== undefined && distanceTo(answering, price, id) > FAR
}

/** Whether it trades nearer to the price than the chart's instrument. */
export function isNearer(answering: Answering, price: number, id: string): boolean {
  return distanceTo(answering, price, id) < distanceTo(answering, price)
}

/** How many times as much one of them is as the other. */
function distanceTo(answering: Answering, price: number, id?: string): number {
  const instrument = answering.instrument(id)
  if (!instrument) return 1
  const ratio = price / answering.reading.markets.quoteIn(instrument, 'qfq').last
  return Math.max(ratio, 1 / ratio)
}

export function asksAmongThem(question: string): boolean {
  return AMONG_THEM.test(question)
}

/** "No, I meant 2200" without what says that it is a correction. */
function withoutCorrection(question: string): string {
  return question.replace(CORRECTS, '')
}

function leavesOut(question: string): boolean {
  const { rest } = takeTimeframe(withoutDates(question))
  const isPart = [GOES_ON, AMONG_THEM, COMPARES_ALONE, ASKS_IF_HIGH, CORRECTS].some((words) => words.test(question))
  return isPart || saysOnlyDays(question) || !/[\p{L}\d]/u.test(rest)
}
