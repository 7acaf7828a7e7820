import { accountsTopic } from './accountsTopic.ts'
import { alertsTopic } from './alertsTopic.ts'
import { analysesTopic } from './analysesTopic.ts'
import { backtestTopic } from './backtestTopic.ts'
import { averages, course, levels, volume } from './barTopics.ts'
import { checkupTopic } from './checkupTopic.ts'
import { economyTopic, shareTablesTopic } from './datasetTopics.ts'
import { extremeBarTopic } from './extremeBarTopic.ts'
import { helpTopic } from './helpTopic.ts'
import { hoursTopic, priceLimitTopic, profileTopic } from './instrumentFacts.ts'
import { comparisonTopic, indicatorTopic, quoteTopic } from './instrumentTopics.ts'
import { briefTopic, limitTopic, overviewTopic, sectorTopic } from './marketTopics.ts'
import { greetingTopic, holdingsTopic, reviewTopic, scriptsTopic, trainingTopic } from './memberTopics.ts'
import { patternsTopic, trendLineTopic, wyckoffTopic } from './patternTopics.ts'
import { announcementsTopic, bookTopic, chipsTopic, dragonTopic, newsTopic } from './publishedTopics.ts'
import { risingDaysTopic } from './risingDaysTopic.ts'
import { screenTopic } from './screenTopic.ts'
import { structureTopic, timeframesTopic } from './structureTopic.ts'
import type { Topic } from './Topic.ts'
import { anyWordOf, holdsAny } from './words.ts'

/** From special words to general ones. */
export const TOPICS: readonly Topic[] = [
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
]

const patterns = new Map(TOPICS.map((topic) => [topic, anyWordOf(topic.words)]))

/** The first that the question is about. With `after`, the rows up to that topic don't count. */
export function findTopic(question: string, { after }: { after?: Topic } = {}): Topic | undefined {
  const rows = after ? TOPICS.slice(TOPICS.indexOf(after) + 1) : TOPICS
  return rows.find((topic) => holdsAny(question, patterns.get(topic)!) || topic.isAsked?.(question))
}
