import { Failure } from '#local-services/operations/api/failures.ts'
import { openTicket, ticketsOf } from '#local-services/operations/support/ticketRoutes.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import type { ServiceAction } from './ServiceAction.ts'

const MAX_TICKETS_A_DAY = 10

export const supportTicket: ServiceAction = {
  execute({ supportTicket: ticket }, { operations, owner, language }) {
    const docs = operations.documentsOf(owner)
    const sinceMs = operations.now() - DAY_MS
    const recent = ticketsOf(docs).filter(({ isFromAgent, createdAt }) => isFromAgent && createdAt > sinceMs)
    if (recent.length >= MAX_TICKETS_A_DAY) {
      throw new Failure('CHART_AGENT_RATE_LIMITED', { reason: 'ticket_daily_limit' })
    }
    const { subject, content, category, objectKeys } = ticket!
    const attachments = objectKeys.map((objectKey) => ({ objectKey }))
    const fields = { subject, content, category, attachments }
    return { objectIds: [openTicket(operations, { owner, language, fields, isFromAgent: true }).id] }
  },
}
