// The page's client and the real service, with nothing faked between them but the line.
import { expect, onTestFinished, test } from 'vitest'
import { chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import { isAgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { chartAgentApi } from './chartAgentApi.ts'

/**
 * Path of the streamed reply, which the second test intercepts to cut it short.
 */
const STREAM = 'chart-agent/turns/stream'

const world = useRealService()

test('a question goes through client and service, and its answer can be read again', async () => {
  const page = await world.openPage('browser', world.ada)
  expect(isAgentCapabilities(await chartAgentApi.capability())).toBe(true)
  const events: AgentStreamEvent[] = []
  const asked = question({ context: chartOf(world.service, 'BTC/USDT') })
  const turn = await chartAgentApi.createTurn(asked, undefined, (event) => events.push(event))
  // How many tools an answer uses is its topic's affair.
  const types = events.map(({ type }) => type)
  // A Set keeps the order of first appearance, so this checks the order of the phases and ignores
  // repeats: two tool calls still give one tool_started and one tool_finished.
  expect([...new Set(types)]).toEqual([
    'accepted',
    'tool_started',
    'tool_finished',
    'answer_delta',
    'answer_ready',
    'completed',
  ])
  expect(await chartAgentApi.getTurn(turn.id)).toEqual(turn)
  expect((await chartAgentApi.conversation(turn.conversationId)).turns).toEqual([turn])
  expect(page.logged).toEqual([])
})

test('a line that is cut after each of its frames still brings the same answer, once', async () => {
  // A market that goes on gives another price with the next answer.
  const { clock } = world.service
  // Registered before the clock is stopped, so a failed assertion cannot leave the shared world
  // standing still for the next test.
  onTestFinished(() => clock.set({ speed: 1 }))
  clock.set({ speed: 0 })
  const page = await world.openPage('browser', world.ada)
  const asked = question({ context: chartOf(world.service, 'BTC/USDT') })
  let frameCount = 0
  // The uncut run sets the measure: its number of events is what every cut run must deliver.
  await chartAgentApi.createTurn(asked, undefined, () => frameCount++)
  // With five frames the cuts fall after 1, 2, 3 and 4; after the fifth nothing would be missing.
  for (let cut = 1; cut < frameCount; cut++) {
    // A new key makes each round a question of its own instead of a repeat of the first.
    const again = { ...asked, idempotencyKey: question().idempotencyKey }
    const events: AgentStreamEvent[] = []
    page.answerOnce(STREAM, async (_, pass) => firstFrames(await pass(), cut))
    const turn = await chartAgentApi.createTurn(again, undefined, (event) => events.push(event))
    // No gap and no repeat across the break: cut after 2 of 5, the page must still see 1, 2, 3, 4,
    // 5.
    expect(events.map(({ sequence }) => sequence)).toEqual(Array.from({ length: frameCount }, (_, i) => i + 1))
    // The market lives, so the answers before may have told of another price.
    expect(turn).toEqual(await chartAgentApi.getTurn(turn.id))
    expect((await chartAgentApi.conversation(turn.conversationId)).turns).toHaveLength(1)
  }
})

test('each refusal reaches the page with its code', async () => {
  await world.openPage('browser', world.ada)
  // A call that succeeds gives 'none', which matches no expected code and so fails the comparison.
  const codeOf = (promise: Promise<unknown>) =>
    promise.then(
      () => 'none',
      ({ code }: { code: string }) => code,
    )
  const ask = (fields: object) => codeOf(chartAgentApi.createTurn({ ...question(), ...fields }, undefined, () => {}))
  const { idempotencyKey } = question()
  // The stop must come before the question with the same key, which is then refused below.
  expect(await chartAgentApi.stopTurnByKey(idempotencyKey)).toEqual({ started: false })
  expect({
    stopped: await ask({ idempotencyKey }),
    wrong: await ask({ mode: 'pine_strategy' }),
    lost: await ask({ conversationId: 'none' }),
    unknown: await codeOf(chartAgentApi.getTurn('none')),
  }).toEqual({
    stopped: 'CHART_AGENT_TURN_STOPPED',
    wrong: 'CHART_AGENT_INVALID_REQUEST',
    lost: 'CHART_AGENT_CONVERSATION_NOT_FOUND',
    unknown: 'CHART_AGENT_TURN_NOT_FOUND',
  })
})

/** The reply of a line that breaks after some of its frames. */
async function firstFrames(response: Response, count: number): Promise<Response> {
  // Reading the text waits for the whole reply, so the service has finished streaming before the
  // client gets its first frame.
  const blocks = (await response.text()).split('\n\n')
  // The blank line at the end closes the last frame kept, so the break falls between frames and
  // not inside one.
  return new Response(`${blocks.slice(0, count).join('\n\n')}\n\n`, { headers: response.headers })
}
