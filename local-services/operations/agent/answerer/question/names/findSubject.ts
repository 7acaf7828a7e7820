// Which instruments a part of a question is about.
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import { INDICES, marketOfChart } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { accountsTopic } from '#local-services/operations/agent/answerer/member/accountsTopic.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { averages, course, levels, volume } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import { namesOnlyBoard } from './boardsInQuestion.ts'
import { chineseSubjectIn } from './chineseSubject.ts'
import { shareTablesTopic } from '#local-services/operations/agent/answerer/instrument/datasetTopics.ts'
import { extremeBarTopic } from '#local-services/operations/agent/answerer/instrument/extremeBarTopic.ts'
import { withIndicatorCodes } from './indicatorNames.ts'
import { hoursTopic } from '#local-services/operations/agent/answerer/instrument/instrumentFacts.ts'
import {
  comparisonTopic,
  indicatorTopic,
  quoteTopic,
} from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import type { MenuQuestion } from '#local-services/operations/agent/answerer/menuQuestions.ts'
import { isMarketIndex, marketIndexIn, marketIndexNamed, marketNamedIn } from './namedMarkets.ts'
import { namesInQuestion, namesLeftIn, partNamesIn, unlistedNamesIn } from './namesInQuestion.ts'
import { newsTopic } from '#local-services/operations/agent/answerer/market/publishedTopics.ts'
import type { QuestionPart } from '#local-services/operations/agent/answerer/question/questionParts.ts'
import { doubtfulNamesIn, nameBesideDays, rareNamesIn } from './rareNames.ts'
import { risingDaysTopic } from '#local-services/operations/agent/answerer/instrument/risingDaysTopic.ts'
import { timeframesTopic } from '#local-services/operations/agent/answerer/analyses/structureTopic.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { isAboutMarket, unknownNamesIn } from '#local-services/operations/agent/answerer/topics.ts'
import { capitalNamesIn } from './unlistedCodes.ts'

/** A longer list of instruments would not read as an answer any more. */
const MAX_INSTRUMENTS = 3
const MAX_COMPARED = 6
/** Looking one up may take a search through the whole catalogue. */
const MAX_NAMES_READ = 12

export interface Subject {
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

interface Ground {
  /** What was spoken of before, which a comparison may leave out. */
  earlierIds: string[]
  menu: MenuQuestion | undefined
  /** An earlier question that has named the instruments. */
  spokenOf: string | undefined
}

export async function findSubject(
  answering: Answering,
  { text, topic }: QuestionPart,
  { earlierIds, menu, spokenOf }: Ground,
): Promise<Subject> {
  const { reading } = answering
  const { catalogue } = reading.markets
  // "Any news about Automobiles?" names no instrument.
  const isOfBoard = topic === newsTopic && namesOnlyBoard(text, marketOfChart(reading), catalogue)
  if (isAboutMarket(topic) || isOfBoard) return { instrumentIds: [], isUnderstood: true }
  const limit = topic && 'answerTogether' in topic ? MAX_COMPARED : MAX_INSTRUMENTS
  // "沪深300股指期货" and "沪深300期货" are the same contract.
  const own = namesInQuestion(text.replaceAll('股指期货', '期货'), catalogue, await topic?.titles?.(reading))
  const { rest, isComparison } = own
  const isUnderstood = rest === ''
  // "指数多少点" and "跑赢指数了吗" mean the one of the chart's market.
  const isOfIndex = own.names.length > 0 && own.names.every(isMarketIndex)
  if (isOfIndex) return { instrumentIds: marketIndexIn(reading, text), isUnderstood }
  const chosen = chosenIds(reading.request, menu)
  if (chosen.length > 0) return { instrumentIds: chosen.slice(0, limit), isUnderstood }
  const isNamed = own.names.length > 0
  const isOfNamedOne = !menu && topic !== undefined && OF_NAMED_ONE.includes(topic)
  const unknown =
    isNamed || menu ? [] : [...unknownNamesIn(rest, text, topic), ...(isOfNamedOne ? nameBesideDays(text) : [])]
  // "When does Hong Kong close?" isn't about the instrument of the question before.
  const isOfMarket = topic === hoursTopic && marketNamedIn(text) !== undefined
  const goesOn = !isNamed && unknown.length === 0 && !isOfMarket && spokenOf !== undefined
  const first = !isNamed && OF_MARKET_FIRST.includes(topic) ? MARKET_FIRST.exec(text) : null
  const names = first
    ? [INDICES[marketNamedIn(first[0]) ?? marketOfChart(reading)]]
    : goesOn
      ? namesSpokenOf(withIndicatorCodes(spokenOf), catalogue)
      : own.names
  // "鸿海广达谁强" names two, which are no third one together.
  const isOther = (text: string) => !own.names.some((name) => text.includes(name))
  const doubtful = isOfNamedOne
    ? [...doubtfulNamesIn(rest, text), ...chineseSubjectIn(text).filter((name) => rest.includes(name))].filter(isOther)
    : []
  // "A or B, which is better?" names both, also when neither is listed.
  const isCompared = topic === comparisonTopic
  const besides = isCompared ? [...partNamesIn(rest, text, catalogue).filter(isOther), ...doubtful] : []
  const left = isNamed
    ? [...unlistedNamesIn(rest, text).filter((name) => !own.names.some((one) => one.includes(name))), ...besides]
    : [...(isCompared ? namesLeftIn(rest) : []), ...unknown]
  // "AAPL和指数比" names one instrument, and "港股跟美股比" the index of each market.
  const named = [...names, ...left].filter((name) => !isMarketIndex(name)).map((name) => marketIndexNamed(name) ?? name)
  const meant = withoutOtherNames([...new Set(named)], catalogue)
  const unclearBefore = answering.clarifications.length
  const found = meant.length > 0 ? await answering.use('find_instruments', { names: meant.slice(0, limit) }) : []
  const foundIds = (found ?? []).map(({ instrumentId }) => instrumentId)
  const isAllClear = answering.clarifications.length === unclearBefore
  // The chart's instrument must not take the place of one that is to be compared.
  const isUnclear = !isAllClear && (foundIds.length === 0 || (isCompared && foundIds.length < 2))
  // "Whose P/E is lower, compared with …" names the other one alone. The topic of comparisons knows that by itself.
  const isAboutOther = isComparison && isAllClear && foundIds.length === 1 && !isCompared
  const instrumentIds = isAboutOther ? [...new Set([...earlierIds, ...foundIds])] : foundIds
  const leftOut = [...meant.slice(limit), ...doubtful.filter((name) => !meant.some((one) => one.includes(name)))]
  return { instrumentIds, isUnderstood, isUnclear, leftOut }
}

/** Another screen has written the question of a menu, and its text need not name what it is about. */
function chosenIds({ presetTarget, mentions = [] }: TurnRequest, menu: MenuQuestion | undefined): string[] {
  if (presetTarget) return [presetTarget.instrumentId]
  if (!menu) return []
  const mentioned = mentions.flatMap(({ kind, id }) => (kind === 'instrument' ? id : []))
  return mentioned.length > 0 || !menu.instrumentId ? mentioned : [menu.instrumentId]
}

function namesSpokenOf(earlier: string, catalogue: Catalogue): readonly string[] {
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
