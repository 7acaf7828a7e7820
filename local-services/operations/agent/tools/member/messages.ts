/*
 * Reads a member's notifications and support tickets. Notifications are filtered, sorted and cut
 * here, while tickets come from the ticket store, as a list or one by its id. In both, `count` can
 * be greater than the number of entries returned, because it is taken without the limit.
 */
import { z } from 'zod'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import { noticesOf } from '#local-services/operations/notices/notices.ts'
import { countTickets, findTicket, newestTickets } from '#local-services/operations/support/ticketRoutes.ts'
import { isoOrNull, knownUntilMs } from './memberData.ts'

const MAX_TICKETS = 50

const noticeArgs = z.object({
  unreadOnly: z.boolean().default(false),
  limit: z.int().min(1).max(100).default(20),
})

/** Notices name scripts, comments and whoever wrote them. */
export const readNotifications = defineTool({
  purpose: "The user's notifications, the newest first.",
  args: noticeArgs,
  gives: undefined,
  hasOthersWords: true,
  run({ unreadOnly, limit }: z.output<typeof noticeArgs>, reading) {
    const untilMs = knownUntilMs(reading)
    // A date that can't be parsed gives NaN, and the comparison then fails, so such a notice is
    // left out even outside a replay.
    const notices = noticesOf(reading.docs)
      .filter(({ read, createdAt }) => !(unreadOnly && read) && Date.parse(createdAt) <= untilMs)
      .toSorted((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))
    return {
      data: {
        count: notices.length,
        notifications: notices.slice(0, limit).map(({ id, type, title, content, createdAt, read, metadata }) => {
          return { id, type, title, content, createdAt, isRead: read, facts: metadata }
        }),
      },
    }
  },
})

const ticketArgs = z.object({
  ticketId: z.string().max(64).optional().describe('Returns this ticket with its text and replies.'),
})

export const readTickets = defineTool({
  purpose: "The user's own support tickets, the newest first; with an id, one of them with its replies.",
  args: ticketArgs,
  gives: undefined,
  hasOthersWords: true,
  run({ ticketId }: z.output<typeof ticketArgs>, { docs }) {
    // One ticket is treated as a list of one, so both cases share the code below. If none was
    // found, its entry is refused there.
    const found = ticketId === undefined ? newestTickets(docs, MAX_TICKETS) : [findTicket(docs, ticketId)]
    const tickets = found.map((stored) => {
      if (!stored) throw new ToolRefusal('ticket_not_found', 'The user has no such ticket.')
      // Text and replies are taken out here and put back only when an id was given, which keeps
      // the list short. Of the pictures, only the number is told and not the keys.
      const { content, replies, objectKeys, createdAt, ...ticket } = stored
      return {
        ...ticket,
        createdAt: isoOrNull(createdAt),
        pictures: objectKeys.length,
        ...(ticketId !== undefined && {
          content,
          replies: replies.map((reply) => ({ ...reply, createdAt: isoOrNull(reply.createdAt) })),
        }),
      }
    })
    return { data: { count: ticketId === undefined ? countTickets(docs) : 1, tickets } }
  },
})
