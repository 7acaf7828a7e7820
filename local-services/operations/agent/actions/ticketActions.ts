/*
 * Opens the support ticket of a proposed action and returns its id, unless the agent has reached
 * its limit for this owner. The limit covers a window that slides with the services' clock, not a
 * calendar day.
 */
import { Failure } from '#local-services/operations/api/failures.ts'
import { countTicketsOfAgent, openTicket } from '#local-services/operations/support/ticketRoutes.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import type { ServiceAction } from './ServiceAction.ts'

const MAX_TICKETS_A_DAY = 10

export const supportTicket: ServiceAction = {
  execute({ supportTicket: ticket }, { operations, owner, language }) {
    // Checked before opening: nine earlier tickets let a tenth through, ten refuse the next.
    if (countTicketsOfAgent(operations, owner, operations.now() - DAY_MS) >= MAX_TICKETS_A_DAY) {
      throw new Failure('CHART_AGENT_RATE_LIMITED', { reason: 'ticket_daily_limit' })
    }
    const { subject, content, category, objectKeys } = ticket!
    const attachments = objectKeys.map((objectKey) => ({ objectKey }))
    const fields = { subject, content, category, attachments }
    return { objectIds: [openTicket(operations, { owner, language, fields, isFromAgent: true }).id] }
  },
}
