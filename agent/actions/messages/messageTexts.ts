/*
 * Builds the one-line summaries of notification changes and support tickets, with fallbacks when
 * the data is absent.
 */
import { t } from '#app/i18n/i18n.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'

export function notificationSummary({ action }: ActionTurn): string {
  const { op = 'mark_read', count = 0, appliedCount } = action?.notificationChange ?? {}
  // The number really changed, once known, replaces the proposed one, even when it is 0.
  return t(`chartAgent.notificationCard.${op}`, { count: appliedCount ?? count })
}

export function ticketSummary({ action }: ActionTurn): string {
  return t('chartAgent.memberActions.ticket.summary', { subject: action?.supportTicket?.subject ?? '' })
}
