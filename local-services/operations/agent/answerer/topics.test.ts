/*
 * Checks how texts are led to topics, against one catalogue of a fixed day that all tests share.
 * The topics' own examples and a few everyday phrasings must each reach their topic. Held-out
 * examples are judged by their share instead: a tenth of them may stay unclear.
 */
import { expect, test } from 'vitest'
import { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { isHeldOut, readExamples } from '#local-services/operations/agent/classifier/examples.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { accountsTopic } from '#local-services/operations/agent/answerer/member/accountsTopic.ts'
import { averages } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import { helpTopic } from '#local-services/operations/agent/answerer/help/helpTopic.ts'
import { hoursTopic } from '#local-services/operations/agent/answerer/instrument/instrumentFacts.ts'
import { overviewTopic } from '#local-services/operations/agent/answerer/market/marketTopics.ts'
import { holdingsTopic } from '#local-services/operations/agent/answerer/member/memberTopics.ts'
import { screenTopic } from '#local-services/operations/agent/answerer/market/screenTopic.ts'
import { clarityOf, SURE, topicOf, TOPICS, topicsNear } from './topics.ts'

const catalogue = new Catalogue(dayOfDateKey('2026-03-06'))

test('each example of a topic leads to it, in every language', () => {
  // Gathers the texts that miss instead of stopping at the first, so a failure lists them
  // together.
  const astray = TOPICS.flatMap((topic) =>
    Object.values(topic.example).filter((text) => topicOf(text, catalogue) !== topic),
  )
  expect(astray).toEqual([])
})

/** None of these stands among the examples. */
test.each([
  { topic: hoursTopic, asked: ['元旦放假几天', '现在是开盘时间吗'] },
  { topic: overviewTopic, asked: ['两市成交额多少'] },
  { topic: screenTopic, asked: ['换手率最高的', 'cheap bank stocks with low pe'] },
  { topic: accountsTopic, asked: ['净利润比去年同期增长多少'] },
  { topic: averages, asked: ['移動平均線を教えて'] },
  { topic: holdingsTopic, asked: ['仓位重不重', 'Which stocks do I hold?'] },
  { topic: helpTopic, asked: ['量比是啥', '如何导入持仓'] },
])('$asked are understood in everyday words', ({ topic, asked }) => {
  expect(asked.map((text) => topicOf(text, catalogue))).toEqual(asked.map(() => topic))
})

test('of ten questions that nobody has taught it, the agent asks back about one at most', () => {
  // Requests are left out because `topicsNear` drops that kind too, so no topic could match them.
  const unseen = readExamples('topics').filter((example) => isHeldOut(example) && example.kind !== 'change')
  // `clarityOf` divides by what remains without requests: 0.4 out of 0.8 gives 0.5, which is clear
  // enough at 0.44.
  const unclear = unseen.filter(({ text }) => clarityOf(topicsNear(text, catalogue)) < SURE)
  expect(unclear.length / unseen.length).toBeLessThanOrEqual(0.1)
})
