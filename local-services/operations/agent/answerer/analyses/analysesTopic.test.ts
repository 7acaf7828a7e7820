/*
 * Puts questions to the agent through opened test services and checks the written answers and
 * their sources. The analyses come from a random walk of 500 candles and are sent along with each
 * question, as a page would do. Services, agent and chart are shared by all tests, and the
 * services are closed after the last one.
 */
import { afterAll, expect, test } from 'vitest'
import { collectClientResearch } from '#agent/research/collectClientResearch.ts'
import { openResearchChart } from '#agent/research/researchChart.testing.ts'
import { walkCandles } from '#chart/indicators/engine/randomWalk.testing.ts'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { checkKeyLevelSources } from '#packages/core/agent/checkKeyLevelSources.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { TOPICS } from '#local-services/operations/agent/answerer/topics.ts'

const services = await TestServices.open()
const agent = new AgentClient(services, await services.register())
afterAll(() => services.close())

const context = chartOf(services, '600519.SH')
const { instrumentId, interval } = context
const chart = openResearchChart(walkCandles(500))
/**
 * Instrument and interval come last in the spread, so they replace those of the random walk and
 * the results belong to the chart in `context`.
 */
const clientResearch = { ...collectClientResearch(0, chart.context, chart.sources)!, instrumentId, interval }

/**
 * `fields` is spread last: a test can replace any default, or remove the analyses by passing
 * `undefined`.
 */
const ask = (asked: string, fields: Partial<TurnRequest> = {}) =>
  agent.answer(question({ question: asked, context, clientResearch, ...fields }))

test('the answer tells trend, score and levels, and what the open analyses show, each with its source', async () => {
  const turn = await ask('What does the chart say?')
  const { interpretation } = turn.answer
  expect(interpretation).toMatch(/trend: \w+, with a technical score of \d+ out of 100/)
  expect(interpretation).toContain('as the page has computed them')
  // Braces would be left over from a placeholder that nobody filled.
  expect(interpretation).not.toMatch(/No language model|[{}]|undefined|NaN/)
  const kinds = turn.clientResearch!.map(({ kind }) => kind)
  // The order counts here, too, not just the kinds.
  expect(kinds).toEqual(['chanlun', 'smc', 'resonance', 'divergence', 'dow_theory', 'volume_profile', 'main_force'])
  for (const { id } of turn.clientResearch!) expect(interpretation).toContain(`[${id}]`)
  expect(checkKeyLevelSources(turn)).toBe('match')
})

test('a question about one analysis gets that one, and a plain word when it is not on the chart', async () => {
  const { answer } = await ask('缠论怎么看', { responseLanguage: 'zh-CN' })
  // The introduction and the line of the one analysis.
  expect(answer.interpretation.split('\n')).toHaveLength(2)
  const closed = await ask('What does ChanLun show?', { clientResearch: undefined })
  expect(closed.answer.interpretation).toMatch(/^This analysis is not on the chart/)
})

test('the key levels of every kind of answer are about the instrument of the question', async () => {
  const judged = new Map<string, string>()
  for (const { example } of TOPICS) {
    const turn = await ask(example.en)
    // Topics whose answer has no key levels are left out.
    if (turn.answerSections?.keyLevels.length) judged.set(example.en, checkKeyLevelSources(turn))
  }
  // A single judged answer would satisfy the next check, so at least two are demanded.
  expect(judged.size).toBeGreaterThan(1)
  expect(new Set(judged.values())).toEqual(new Set(['match']))
})
