/*
 * Leads one conversation through several turns, with a scripted model, and checks what the model
 * is sent about earlier turns and which figures of its answers are reported as unread. `ask`
 * carries the conversation's id from turn to turn and confirms chart changes as a page would. The
 * steps build on each other: later ones use the close, the high and the shape's id from earlier
 * ones, and the last comes after a day has passed.
 */
import { expect, test } from 'vitest'
import { CHART_DISPLAY, chartOf, openAgentWithModel, question } from '#local-services/operations/agent/agent.testing.ts'
import type { ScriptedReply } from '#local-services/operations/agent/modelServer.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'

/** One conversation beside a chart of Apple, whose page does at once what it may. */
async function openConversation() {
  const { model, services, agent } = await openAgentWithModel()
  const context = chartOf(services, 'AAPL')
  let conversationId: string | undefined
  const ask = async (text: string, ...script: ScriptedReply[]): Promise<Turn> => {
    model.follow(...script)
    const fields: Partial<TurnRequest> = { question: text, origin: 'typed', context, chartDisplay: CHART_DISPLAY }
    const turn = await agent.answer(question({ ...fields, conversationId }))
    // The first question has no id and opens the conversation; the later ones continue it.
    conversationId = turn.conversationId
    const { id, action, contextHash } = turn
    // What awaits the user's consent gets no receipt, and neither does a turn without an action.
    if (!action || action.requiresConfirmation) return turn
    // Reports each operation as applied under its index, with the ids of the shapes that it drew.
    // Later turns need these ids to name a shape.
    const chartOpResults = action.chartOps!.map((op, index) => {
      const objectIds = 'shapes' in op ? op.shapes.map((shape) => shape.id) : []
      return { index, status: 'applied', objectIds }
    })
    const receipt = { actionId: action.id, contextHash, state: 'applied', key: 'a', objectIds: [], chartOpResults }
    return agent.call<Turn>(`/turns/${id}/actions/receipt`, receipt)
  }
  /** The messages that the model was sent last. */
  const told = () => model.asked.at(-1)!.body.messages
  return { services, agent, ask, told }
}

const lineAt = (price: number): [string, object] => {
  return ['draw_on_chart', { quote: 'Draw', shapes: [{ type: 'horizontalLine', points: [{ price }] }] }]
}

test('a model knows what it has drawn and told before, and what was read then counts for the same day', async () => {
  const { services, agent, ask, told } = await openConversation()
  const read = await ask('How is it?', { calls: [['calculate_summary', {}]] }, { text: 'Fine.' })
  // The first message is kept for comparison with that of the last turn.
  const [rules] = told()
  const close = /\d+\.\d\d/.exec(JSON.stringify(read.researchResults![0]!.facts))![0]
  const first = await ask(
    'Draw a line at 240',
    { calls: [['calculate_summary', {}], lineAt(240)] },
    { text: `It closed at ${close}, and 987.65 is next.` },
  )
  expect(first.answer.unknowns).toEqual(['No data was read for: 987.65'])

  // Nothing is read in this turn. The close counts from before and 240 stood in the user's
  // question, but 987.65 stays unknown although the model has said it already.
  const again = await ask('In simpler words?', { text: `It ended at ${close}, below 240. Then comes 987.65.` })
  expect(again.answer.unknowns).toEqual(['No data was read for: 987.65'])
  const [shapeId] = /ai-[\w-]+/.exec(told().at(-1)!.content) ?? []
  expect(told().at(-1)!.content).toMatch(
    /^\(.* chart_ops, and it was done: .*240.*\)\n\n\(It is .*\)\n\nIn simpler words\?$/,
  )

  // An AI's shape can't be removed with the tool for the member's own drawings; the refusal must
  // say where it belongs.
  await ask('Make it red', { calls: [['edit_member_drawings', { op: 'remove', ids: [shapeId] }]] }, { text: 'No.' })
  expect(told().at(-1)!.content).toContain('belongs to an earlier answer')

  await ask('Erase it', { calls: [['erase_chart_drawings', { quote: 'Erase it', ids: [shapeId] }]] }, {})
  await ask('Thanks', { text: 'Fine.' })
  // The erasing turn ended without text, so its question, the note on what was done and the next
  // question stand in one message.
  expect(told().at(-1)!.content).toMatch(/^Erase it\n\n\(.*"erase".*\)\n\n\(It is .*\)\n\nThanks$/)

  // Takes the second figure with two decimals, leaving out percentages.
  const [, high] = JSON.stringify(read.researchResults![0]!.facts)
    .match(/\d+\.\d\d(?!%)/g)!
    .map(Number)
  await ask('Draw the high', { calls: [['calculate_summary', {}], lineAt(high!), lineAt(876.54)] }, {})
  // Both prices were drawn, but just the high was also read. Drawing a price doesn't make it
  // known.
  const where = await ask('Where is it?', { text: `It is at ${high}, and another one at 876.54.` })
  expect(where.answer.unknowns).toEqual(['No data was read for: 876.54'])

  // No tool is called here, so the claim itself must be reported.
  const claimed = await ask('Alert me at 250', { text: 'I have set an alert at 250.' })
  expect(claimed.answer.unknowns).toEqual(['Nothing was changed for: Alert me at 250'])

  // After a day, the close that passed before counts as unread.
  services.skipTime(DAY_MS)
  await agent.signInAgain()
  const later = await ask('And now?', { text: `It is at ${close}.` })
  expect(later.answer.unknowns).toEqual([`No data was read for: ${close}`])
  // Otherwise a local server would read the tools behind it again.
  expect(told()[0]).toEqual(rules)
})
