/*
 * Turns support ticket operations into HTTP requests under one shared route. The two POSTs go
 * through postOnce, which takes a key, the body and the function that sends it; reading and
 * closing call apiRequest directly.
 */
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { NewTicket, Ticket, TicketPage, TicketStatus } from '#packages/core/wire/support.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import { postOnce } from '#services/http/postOnce.ts'

/**
 * Encoding keeps an id inside one path segment: `a/b` becomes `a%2Fb` instead of adding a level.
 */
const pathOf = (id: string) => `${OPERATIONS_ROUTES.tickets}/${encodeURIComponent(id)}`

export function createTicket(ticket: NewTicket): Promise<Ticket> {
  return postOnce('ticket', { ...ticket, priority: 'normal' }, (body) =>
    apiRequest(OPERATIONS_ROUTES.tickets, { method: 'POST', body }),
  )
}

export function listTickets({
  page,
  limit,
  status,
}: {
  page?: number
  limit: number
  status?: TicketStatus | undefined
}): Promise<TicketPage> {
  // Spreading undefined or 0 adds no entry, so page 0 is left out just like a missing page.
  const query = new URLSearchParams({
    ...(page && { page: String(page) }),
    limit: String(limit),
    ...(status && { status }),
  })
  return apiRequest(`${OPERATIONS_ROUTES.tickets}?${query}`)
}

export function getTicket(id: string): Promise<Ticket> {
  return apiRequest(pathOf(id))
}

export function replyToTicket(id: string, content: string): Promise<Ticket> {
  const path = `${pathOf(id)}/reply`
  // The path doubles as the key, so replies to two tickets have different keys.
  return postOnce(path, { content }, (body) => apiRequest(path, { method: 'POST', body }))
}

export function closeTicket(id: string): Promise<Ticket> {
  return apiRequest(`${pathOf(id)}/close`, { method: 'PUT' })
}
