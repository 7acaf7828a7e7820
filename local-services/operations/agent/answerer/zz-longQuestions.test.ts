import { requestReading } from '#local-services/operations/agent/requests/requestReading.ts'
requestReading.isNew = true
import { expect, test } from 'vitest'
import { chartOf, openAgent, question } from '#local-services/operations/agent/agent.testing.ts'
import { DEFAULT_INPUT_LIMITS } from '#packages/core/agent/contract.ts'

/**
 * Of the processor, which takes longer for everything on a busy machine. So a long text is compared with a quarter of it.
 * What grows with the square of the length takes sixteen times as long, and held others up for six seconds and more.
 */
const MOST_GROWTH = 12

test('no question is so long that everybody else has to wait for its answer', async () => {
  const agent = await openAgent()
  const context = chartOf(agent.services, '600519.SH', {})
  const timeFor = async (text: string) => {
    const times: number[] = []
    // Whatever else the process does meanwhile only adds to one of them.
    for (let turn = 0; turn < 2; turn++) {
      const before = process.cpuUsage()
      await agent.answer(question({ question: text, context }))
      const { user, system } = process.cpuUsage(before)
      times.push(user + system)
    }
    return Math.min(...times)
  }
  // The first answer loads the agent.
  await timeFor('现在怎么样')
  const longest = DEFAULT_INPUT_LIMITS.maxQuestionChars
  const growthOf = async (start: string, repeated: string) => {
    const text = start + repeated.repeat(longest)
    return (await timeFor(text.slice(0, longest))) / (await timeFor(text.slice(0, longest / 4)))
  }
  const growth = {
    manyJoints: await growthOf('成交量', '和'),
    manyParts: await growthOf('', 'a,'),
    manyRequests: await growthOf('删掉KDJ', '留着RSI，'),
    manyFigures: await growthOf('选出股票', '市盈率3市净率3换手率3成交额3振幅3量比3,'),
  }
  expect(Object.entries(growth).filter(([, times]) => times > MOST_GROWTH)).toEqual([])
})
