import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { classifyQuestion } from '#local-services/operations/agent/classifier/classify.ts'
import { accountsTopic } from '#local-services/operations/agent/answerer/member/accountsTopic.ts'
import { alertsTopic } from '#local-services/operations/agent/answerer/member/alertsTopic.ts'
import { analysesTopic } from '#local-services/operations/agent/answerer/analyses/analysesTopic.ts'
import { backtestTopic } from '#local-services/operations/agent/answerer/member/backtestTopic.ts'
import { averages, course, levels, volume } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import { checkupTopic } from '#local-services/operations/agent/answerer/member/checkupTopic.ts'
import { economyTopic, shareTablesTopic } from '#local-services/operations/agent/answerer/instrument/datasetTopics.ts'
import { extremeBarTopic } from '#local-services/operations/agent/answerer/instrument/extremeBarTopic.ts'
import { helpTopic } from '#local-services/operations/agent/answerer/help/helpTopic.ts'
import {
  hoursTopic,
  priceLimitTopic,
  profileTopic,
} from '#local-services/operations/agent/answerer/instrument/instrumentFacts.ts'
import {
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
  greetingTopic,
  holdingsTopic,
  reviewTopic,
  scriptsTopic,
  trainingTopic,
} from '#local-services/operations/agent/answerer/member/memberTopics.ts'
import {
  patternsTopic,
  trendLineTopic,
  wyckoffTopic,
} from '#local-services/operations/agent/answerer/analyses/patternTopics.ts'
import {
  announcementsTopic,
  bookTopic,
  chipsTopic,
  dragonTopic,
  newsTopic,
} from '#local-services/operations/agent/answerer/market/publishedTopics.ts'
import { rareNamesIn } from '#local-services/operations/agent/answerer/question/names/rareNames.ts'
import { risingDaysTopic } from '#local-services/operations/agent/answerer/instrument/risingDaysTopic.ts'
import { screenTopic } from '#local-services/operations/agent/answerer/market/screenTopic.ts'
import { structureTopic, timeframesTopic } from '#local-services/operations/agent/answerer/analyses/structureTopic.ts'
import type { AboutMarket, Topic } from './Topic.ts'
import { capitalNamesIn } from '#local-services/operations/agent/answerer/question/names/unlistedCodes.ts'

/** By their names in `../classifier/examples/topics/`, from which the classifier learns what a question is about. */
const BY_NAME = {
  trainingTopic,
  helpTopic,
  backtestTopic,
  scriptsTopic,
  checkupTopic,
  holdingsTopic,
  briefTopic,
  extremeBarTopic,
  risingDaysTopic,
  comparisonTopic,
  announcementsTopic,
  newsTopic,
  dragonTopic,
  chipsTopic,
  accountsTopic,
  bookTopic,
  screenTopic,
  priceLimitTopic,
  limitTopic,
  profileTopic,
  sectorTopic,
  hoursTopic,
  overviewTopic,
  economyTopic,
  shareTablesTopic,
  reviewTopic,
  alertsTopic,
  analysesTopic,
  patternsTopic,
  trendLineTopic,
  wyckoffTopic,
  structureTopic,
  indicatorTopic,
  volume,
  averages,
  levels,
  timeframesTopic,
  quoteTopic,
  course,
  greetingTopic,
} satisfies Record<string, Topic>

export const TOPICS: readonly Topic[] = Object.values(BY_NAME)

/** Stands for whatever nothing here can tell. */
export const STRANGE = 'strange'
/** A request that no command understood. What it is about is still worth telling. */
const CHANGE = 'change'

export interface NearTopic {
  topic: Topic | typeof STRANGE
  /** Of all topics and requests together, 1. */
  probability: number
}

/** All topics, the likeliest first. */
export function topicsNear(question: string, catalogue: Catalogue): NearTopic[] {
  const guesses = classifyQuestion(question, catalogue).filter(({ kind }) => kind !== CHANGE)
  return guesses.map(({ kind, probability }) => ({
    topic: kind === STRANGE ? STRANGE : BY_NAME[kind as keyof typeof BY_NAME],
    probability,
  }))
}

/** How likely the first topic is, once it is known that the text is no request. */
export function clarityOf(nearest: readonly NearTopic[]): number {
  return nearest[0]!.probability / nearest.reduce((sum, { probability }) => sum + probability, 0)
}

/** Of ten questions, at most one is less clear (`topics.test.ts`). */
export const SURE = 0.44

/** Undefined when the text may be about several topics. */
export function topicOf(text: string, catalogue: Catalogue, least = SURE): Topic | undefined {
  const [first] = topicsNear(text, catalogue)
  return first!.probability >= least && first!.topic !== STRANGE ? first!.topic : undefined
}

/** Of no instrument, whichever the question names. */
export function isAboutMarket(topic: Topic | undefined): topic is Extract<Topic, AboutMarket> {
  return topic !== undefined && !('answer' in topic || 'answerTogether' in topic)
}

/** About the program itself: nobody goes on from an answer to these, and a date in a question means nothing to them. */
export function isAboutProgram(topic: Topic | undefined): boolean {
  return topic !== undefined && ABOUT_PROGRAM.includes(topic)
}
const ABOUT_PROGRAM: readonly Topic[] = [greetingTopic, helpTopic, trainingTopic, scriptsTopic]

/**
 * The names of which nothing else knows anything. What most topics tell can only be asked of an instrument, so there any name
 * is meant as that of one.
 */
export function unknownNamesIn(rest: string, question: string, topic: Topic | undefined): string[] {
  if (!topic || isAboutMarket(topic) || topic === backtestTopic) return []
  return [...capitalNamesIn(rest, question), ...(OF_MANY_WORDS.includes(topic) ? [] : rareNamesIn(question))]
}

/** Questions about these have words of their own, which are no names for all that they are rare. */
const OF_MANY_WORDS: readonly Topic[] = [
  newsTopic,
  announcementsTopic,
  patternsTopic,
  wyckoffTopic,
  hoursTopic,
  bookTopic,
  helpTopic,
]
