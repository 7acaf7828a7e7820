import { setTimeout as wait } from 'node:timers/promises'
import { expect } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { AgentClient, question } from '#local-services/operations/agent/agent.testing.ts'
import type { TestClient } from '#local-services/operations/client.testing.ts'
import type { AgentConversation, Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { trial } from './trial.ts'

const QUESTIONS = 300
/** From before a question is stored until after its answer is. */
const MAX_LIFETIME_MS = 60
/** For a service that is just starting again. */
const RETRY_MS = 20

trial('The services are killed while a question is answered', async ({ random, scaled, figures }) => {
  const services = new ServicesProcess()
  const client = operationsClient(await services.start())
  const agent = new AgentClient(client, await client.register())
  const { conversationId } = await agent.answer(question())
  const answered: Turn[] = []
  let returned = 0
  let attempts = 0

  for (let count = 0; count < scaled(QUESTIONS); count++) {
    const asked = question({ conversationId, question: `Question ${count}` })
    const killing = wait(random() * MAX_LIFETIME_MS).then(async () => {
      await services.stop()
      await services.start()
    })
    // A page that has lost its line sends the same request until it knows what became of it.
    let outcome: Turn | 'returned' | undefined
    for (; !outcome; attempts++) {
      outcome = await sendOnce(agent, asked)
      if (!outcome) await wait(RETRY_MS)
    }
    if (outcome === 'returned') returned++
    else answered.push(outcome)
    await killing
  }

  const { turns } = await agent.call<AgentConversation>(`/conversations/${conversationId}`)
  Object.assign(figures, {
    questions: scaled(QUESTIONS),
    answered: answered.length,
    'returned to be asked again': returned,
    attempts,
  })
  await services.close()
  expect(turns.slice(1)).toEqual(answered)
})

/** Undefined while nobody knows what has become of the question. */
async function sendOnce(agent: AgentClient<TestClient>, asked: TurnRequest): Promise<Turn | 'returned' | undefined> {
  try {
    const last = (await agent.ask(asked)).at(-1)
    return last?.type === 'completed' ? last.turn : undefined
  } catch (error) {
    return messageOf(error).includes('CHART_AGENT_RETRY_NEW_KEY') ? 'returned' : undefined
  }
}
