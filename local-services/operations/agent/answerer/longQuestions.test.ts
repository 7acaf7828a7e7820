import { expect, test } from 'vitest'
import { chartOf, openAgent, question } from '#local-services/operations/agent/agent.testing.ts'
import { DEFAULT_INPUT_LIMITS } from '#packages/core/agent/contract.ts'

/**
 * Of the processor, which other programs may have in between. They take a tenth of it. What grows with the square of the
 * length, or faster, took six seconds and more.
 */
const LONGEST_MS = 3000

test('no question is so long that everybody else has to wait for its answer', async () => {
  const agent = await openAgent()
  const ask = async (start: string, repeated: string) => {
    const text = start + repeated.repeat(DEFAULT_INPUT_LIMITS.maxQuestionChars)
    const context = chartOf(agent.services, '600519.SH', {})
    const before = process.cpuUsage()
    await agent.answer(question({ question: text.slice(0, DEFAULT_INPUT_LIMITS.maxQuestionChars), context }))
    const { user, system } = process.cpuUsage(before)
    return (user + system) / 1000
  }
  // The first answer loads the agent.
  await ask('现在怎么样', ' ')
  const taken = {
    manyJoints: await ask('成交量', '和'),
    manyParts: await ask('', 'a,'),
    manyRequests: await ask('删掉KDJ', '留着RSI，'),
    manyFigures: await ask('选出股票', '市盈率3市净率3换手率3成交额3振幅3量比3,'),
  }
  expect(Object.entries(taken).filter(([, ms]) => ms > LONGEST_MS)).toEqual([])
})
