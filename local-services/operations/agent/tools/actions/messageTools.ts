// What an answer can do to the user's notifications and support tickets. The service carries it out.
import { z } from 'zod'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import { noticesOf } from '#local-services/operations/notices/notices.ts'
import {
  TICKET_CATEGORIES,
  TICKET_CONTENT_MAX_LENGTH,
  TICKET_MAX_ATTACHMENTS,
  TICKET_SUBJECT_MAX_LENGTH,
} from '#packages/core/wire/support.ts'
import { quoteArg } from './chartTools.ts'

/**
 * "ids" and "all" exclude each other for "mark_read", which the tool checks itself. For
 * "delete_read" both are ignored.
 */
const noticeArgs = z.object({
  quote: quoteArg,
  op: z.enum(['mark_read', 'delete_read']).describe('"delete_read" removes all that have been read, for good.'),
  ids: z.array(z.string().max(64)).max(100).optional().describe('For "mark_read": which ones.'),
  all: z.boolean().default(false).describe('For "mark_read": all unread ones.'),
})

export const manageNotification = defineTool({
  purpose: "Marks the user's notifications as read, or deletes the read ones after a click.",
  args: noticeArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, op, ids, all }: z.output<typeof noticeArgs>, { docs }) {
    const deletes = op === 'delete_read'
    // The two sides are equal when both are given or neither is, so this lets through exactly one
    // of them. An empty "ids" passes here, matches nothing and is refused further down.
    if (!deletes && all === (ids !== undefined)) {
      throw new ToolRefusal('invalid_arguments', 'Give either "ids" or "all": true.')
    }
    // Marking looks for unread notices and deleting for read ones, which one comparison covers.
    // Ids that are unknown or already read simply drop out: of three ids with one read before, two
    // are left.
    const meant = noticesOf(docs).filter(({ id, read }) => read === deletes && (deletes || !ids || ids.includes(id)))
    if (meant.length === 0) throw new ToolRefusal('view_no_change', 'There is none.')
    // Single notices are listed when they were picked by id. For all unread ones, or a deletion,
    // the count has to do.
    const items = ids && !deletes ? meant.map(({ id, title, createdAt }) => ({ id, title, createdAt })) : []
    const notificationChange = { op, items, count: meant.length }
    return {
      data: { proposed: { op, count: meant.length } },
      proposal: { type: 'notification_change', payload: { notificationChange }, quote },
    }
  },
})

const ticketArgs = z.object({
  quote: quoteArg,
  subject: z.string().trim().min(1).max(TICKET_SUBJECT_MAX_LENGTH),
  content: z.string().trim().min(1).max(TICKET_CONTENT_MAX_LENGTH),
  category: z.enum(TICKET_CATEGORIES).default('general'),
  withPictures: z.boolean().default(false).describe('Adds the pictures of the question.'),
})

/**
 * Nothing is sent from here. The ticket goes into a proposal with the texts already trimmed and
 * held to their limits by the schema.
 */
export const submitSupportTicket = defineTool({
  purpose: 'Writes a support ticket for the user, who reads it and sends it with a click.',
  args: ticketArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, withPictures, ...ticket }: z.output<typeof ticketArgs>, { request }) {
    // Pictures beyond the limit are left off without a refusal.
    const pictures = withPictures ? (request.attachments ?? []).slice(0, TICKET_MAX_ATTACHMENTS) : []
    const objectKeys = pictures.map(({ objectKey }) => objectKey)
    const supportTicket = { ...ticket, objectKeys }
    // The answer gets back the ticket without the object keys, which are in the proposal alone.
    return { data: { proposed: ticket }, proposal: { type: 'support_ticket', payload: { supportTicket }, quote } }
  },
})
