/*
 * Compares how long the conversations route takes for a user with 5,000 conversations and for one
 * with 50. Each size gets its own service and user, filled before the comparison and closed after
 * it.
 */
import { TestServices } from '#local-services/services.testing.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { Conversations } from './Conversations.ts'

const [large, small] = [await openHistory(5000), await openHistory(50)]
await compareSpeed({
  name: 'the first page of 5,000 conversations, against 50',
  goal: 1.5,
  subject: large.readPage,
  baseline: small.readPage,
})
await Promise.all([large.close(), small.close()])

async function openHistory(size: number) {
  const services = await TestServices.open()
  const { token, id: userId } = await services.register()
  const conversations = new Conversations(services.operations)
  // One transaction around the whole loop, not one for each of up to 5,000 additions.
  services.operations.database.transaction(() => {
    for (let index = 0; index < size; index++) {
      // A new conversation id each time, so that `size` counts conversations and not the turns of
      // one.
      conversations.addTurn(userId, `conversation-${index}`, `turn-${index}`, { title: `Question ${index}` })
    }
  })
  return {
    readPage: () => services.call(`${CHART_AGENT_ROOT}/conversations`, { token }),
    close: () => services.close(),
  }
}
