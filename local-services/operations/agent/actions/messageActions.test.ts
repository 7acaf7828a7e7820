/*
 * Runs support tickets and notification changes through the agent's own routes. A scripted
 * answerer makes one tool call per question, the finished turn then carries an action, and the
 * test drives that action with `execute` and `undo`. Results are read back over the user's ticket
 * and notification routes, so the assertions rest on what was stored and not only on what the turn
 * reports.
 */
import { expect, test } from 'vitest'
import { openAgent, question } from '#local-services/operations/agent/agent.testing.ts'
import type { Answerer, Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { NotificationPage } from '#packages/core/wire/notifications.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { TicketPage } from '#packages/core/wire/support.ts'

/** An agent that does what the test says, and the user's own routes. */
async function openMessages() {
  let propose: (answering: Answering) => Promise<unknown> = async () => {}
  const answerer: Answerer = async (answering) => {
    await propose(answering)
  }
  const agent = await openAgent(answerer)
  const { services, token } = agent
  // The script is set before the question goes out, because the answerer looks up `propose` only
  // when it runs. One agent can therefore serve a different proposal for each question.
  const ask = async (text: string, next: typeof propose) => {
    propose = next
    const { id, action, contextHash } = await agent.answer(question({ question: text, origin: 'typed' }))
    const body = { actionId: action!.id, contextHash }
    const paths = (command: string) => `/turns/${id}/actions/${command}`
    return {
      waits: action!.requiresConfirmation,
      call: (command: string) => agent.call<Turn>(paths(command), body),
      outcome: (command: string) => agent.outcome(paths(command), body),
    }
  }
  const read = <Page>(route: string) => services.call<Page>(route, { token })
  const notices = async () =>
    (await read<NotificationPage>(OPERATIONS_ROUTES.notifications)).items.map(({ title, read: isRead }) => {
      return `${title}${isRead ? ' (read)' : ''}`
    })
  const tickets = async () => (await read<TicketPage>(OPERATIONS_ROUTES.tickets)).total
  return { ask, notices, tickets }
}

const ticket = { quote: 'ticket', subject: 'Grid', content: 'The grid is too bright.\nPlease dim it.' }

test('notices are marked as read at once and back, and are deleted only after a click', async () => {
  const { ask, notices, tickets } = await openMessages()
  const sent = await ask('Send a ticket', (answering) => answering.call('submit_support_ticket', ticket))
  expect({ waits: sent.waits, tickets: await tickets() }).toEqual({ waits: true, tickets: 0 })
  await sent.call('execute')
  // Executing the same action again must leave one ticket, not two.
  await sent.call('execute')
  expect({ tickets: await tickets(), notices: await notices() }).toEqual({ tickets: 1, notices: ['Grid'] })

  const change = (op: 'mark_read' | 'delete_read') =>
    ask('Clean up my notices', (answering) =>
      answering.call('manage_notification', { quote: 'notices', op, all: op === 'mark_read' }),
    )
  const marked = await change('mark_read')
  expect((await marked.call('execute')).action!.notificationChange).toMatchObject({ appliedCount: 1 })
  const deleted = await change('delete_read')
  expect({ waits: [marked.waits, deleted.waits], notices: await notices() }).toEqual({
    waits: [false, true],
    notices: ['Grid (read)'],
  })
  // The undo comes between proposing the deletion and executing it. The notice is unread again by
  // then, so deleting what is read finds nothing and `Grid` stays.
  await marked.call('undo')
  expect(await notices()).toEqual(['Grid'])
  await deleted.call('execute')
  expect(await notices()).toEqual(['Grid'])
})

test('the agent sends ten tickets a day', async () => {
  const { ask, tickets } = await openMessages()
  const send = async () => {
    const asked = await ask('Send a ticket', (answering) => answering.call('submit_support_ticket', ticket))
    return asked.outcome('execute')
  }
  // Ten sends fill the limit. The eleventh is refused, and the ticket total stays at ten.
  for (let count = 0; count < 10; count++) expect(await send()).toBe('ok')
  expect({ outcome: await send(), tickets: await tickets() }).toEqual({
    outcome: '409 CHART_AGENT_RATE_LIMITED',
    tickets: 10,
  })
})
