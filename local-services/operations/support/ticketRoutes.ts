// Support tickets. They are stored like any other document, and nobody reads them.
import { randomUUID } from 'node:crypto'
import { readChoice, readList, readRecord, readText, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { answerOnce } from '#local-services/operations/api/answerOnce.ts'
import { Failure, languageOf } from '#local-services/operations/api/failures.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import { publishNotice } from '#local-services/operations/notices/notices.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { IMAGE_KIND } from '#local-services/operations/uploads/Images.ts'
import type { Fields } from '#packages/core/records/readFields.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  TICKET_CATEGORIES,
  TICKET_CONTACT_LINE_MAX_LENGTH,
  TICKET_CONTENT_MAX_LENGTH,
  TICKET_MAX_ATTACHMENTS,
  TICKET_MAX_PAGE_SIZE,
  TICKET_STATUSES,
  TICKET_SUBJECT_MAX_LENGTH,
  type Ticket,
  type TicketPage,
} from '#packages/core/wire/support.ts'

/** The kind of the documents. */
export const TICKET_KIND = 'ticket'
const DEFAULT_PAGE_SIZE = 20
/**
 * For each user, closed tickets included.
 */
const MAX_TICKETS = 1000
/** Of the user, in one ticket. */
const MAX_REPLIES = 100

/** A damaged document would else keep the whole table from being read. */
const IS_TICKET = `kind = '${TICKET_KIND}' AND NOT gone AND json_valid(body)`
/**
 * SQLite uses an index on an expression only if the query contains the same expression. The index
 * and the queries therefore share these constants, and must change together.
 */
const STATUS = `json_extract(body, '$.status')`
/** With it a page of the list reads its own tickets only, however many there are. */
const INDEX = `CREATE INDEX IF NOT EXISTS ticketsByStatus ON docs (owner, ${STATUS}) WHERE ${IS_TICKET}`
const CREATED_AT = `json_extract(body, '$.createdAt')`
/**
 * A ticket without the mark gives NULL here, which keeps it out of the index and out of the count.
 */
const IS_FROM_AGENT = `${IS_TICKET} AND json_extract(body, '$.isFromAgent')`
const AGENT_INDEX = `CREATE INDEX IF NOT EXISTS ticketsOfAgent ON docs (owner, ${CREATED_AT}) WHERE ${IS_FROM_AGENT}`

const FIRST_REPLY: Texts = {
  'zh-CN': '这张工单只保存在本机，不会有人查看或回复。',
  'zh-TW': '這張工單只儲存在本機，不會有人查看或回覆。',
  en: 'This ticket stays on this machine. Nobody reads or answers it.',
  ja: 'この問い合わせはこの端末にのみ保存され、確認や返信は行われません。',
  ko: '이 문의는 이 기기에만 저장되며 아무도 읽거나 답변하지 않습니다.',
}

/**
 * Keeps the names of the images instead of their addresses, because an address expires. `show`
 * makes fresh ones whenever a ticket is sent.
 */
interface StoredTicket extends Omit<Ticket, 'attachments'> {
  objectKeys: string[]
  /** The agent has written it, and the user has sent it. */
  isFromAgent?: boolean
}

/** The newest first. */
export function newestTickets(docs: Documents, count: number): StoredTicket[] {
  return docs.newest<StoredTicket>(TICKET_KIND, count)
}

/**
 * Closing a ticket keeps its document, so it does not lower this number.
 */
export function countTickets(docs: Documents): number {
  return docs.keys(TICKET_KIND).length
}

export function findTicket(docs: Documents, id: string): StoredTicket | undefined {
  return docs.get<StoredTicket>(TICKET_KIND, id)?.body
}

/** How many tickets the agent has written for a user since then. */
export function countTicketsOfAgent({ database }: Operations, owner: string, sinceMs: number): number {
  // `INDEXED BY` makes the query fail, instead of reading the whole table, if the index cannot
  // serve it. A ticket written exactly at `sinceMs` is not counted.
  const sql = `SELECT count(*) AS count FROM docs INDEXED BY ticketsOfAgent
    WHERE owner = ? AND ${IS_FROM_AGENT} AND ${CREATED_AT} > ?`
  return database.get<{ count: number }>(sql, owner, sinceMs)!.count
}

export function addTicketRoutes(api: Api, operations: Operations): void {
  const { images, now, database } = operations
  // The indexes must exist before the first query, since those that name one with `INDEXED BY`
  // fail without it.
  for (const index of [INDEX, AGENT_INDEX]) database.define(index)
  // Turns a stored ticket into the one that the client sees. The mark of the agent is taken out,
  // and an image that the user no longer has is left out, so a ticket stays readable after its
  // image is erased.
  const show = (docs: Documents, { objectKeys, isFromAgent: _origin, ...ticket }: StoredTicket): Ticket => ({
    ...ticket,
    attachments: objectKeys.flatMap((objectKey) => {
      const url = images.addressOf(docs, objectKey)
      return url ? { objectKey, url } : []
    }),
  })
  const save = (docs: Documents, ticket: StoredTicket) => show(docs, docs.put(TICKET_KIND, ticket.id, ticket).body)
  const one = `${ROUTES.tickets}/:id`

  // Reads the ticket again by its id, so the answer has its present state and fresh image
  // addresses.
  const showAgain = (docs: Documents) => (id: string) => show(docs, requireTicket(docs, id))
  api.signedIn('POST', ROUTES.tickets, (call) => {
    const { docs, session, context, body } = call
    const order = { owner: session.userId, language: languageOf(context), fields: body }
    return answerOnce(call, () => show(docs, openTicket(operations, order)), showAgain(docs))
  })
  api.signedIn('GET', ROUTES.tickets, (call) => listTickets(database, call))
  api.signedIn('GET', one, (call) => show(call.docs, ticketOf(call)))
  // Closing a closed ticket writes the same status again and succeeds.
  api.signedIn('PUT', `${one}/close`, (call) => save(call.docs, { ...ticketOf(call), status: 'closed' }))
  api.signedIn('POST', `${one}/reply`, (call) => answerOnce(call, () => reply(call), showAgain(call.docs)))

  // The checks run in a fixed order: the ticket must exist, then the content must be valid, and
  // only then do the status and the limit count. An empty reply to a closed ticket is thus
  // reported as wrong input.
  function reply(call: SignedInCall): Ticket {
    const ticket = ticketOf(call)
    const content = readFilledText('content', call.body['content'], TICKET_CONTENT_MAX_LENGTH)
    if (ticket.status === 'closed') throw new Failure('TICKET_CLOSED')
    // The automatic first reply is not counted, so a full ticket holds 101 replies.
    if (ticket.replies.filter(({ author }) => author === 'user').length >= MAX_REPLIES) {
      throw new Failure('TICKET_REPLY_LIMIT_REACHED', { details: { limit: MAX_REPLIES } })
    }
    ticket.replies.push({ author: 'user', content, createdAt: now() })
    return save(call.docs, ticket)
  }
}

interface TicketOrder {
  owner: string
  /** Of the first reply. */
  language: Language
  /** Those of a `NewTicket`, still unchecked. */
  fields: Fields
  isFromAgent?: boolean
}

/**
 * Opens a ticket for the route above or for another caller, which may set `isFromAgent`. The
 * result still has the stored form, and must pass through `show` before it goes to a client.
 */
export function openTicket(operations: Operations, order: TicketOrder): StoredTicket {
  const { owner, language, fields, isFromAgent } = order
  const docs = operations.documentsOf(owner)
  if (countTickets(docs) >= MAX_TICKETS) throw new Failure('TICKET_LIMIT_REACHED', { details: { limit: MAX_TICKETS } })
  const createdAt = operations.now()
  const firstReply = FIRST_REPLY[language]
  // The fields are checked while this object is built, so wrong input throws before a notice or a
  // ticket is stored. The content may be longer than that of a reply by the length of a contact
  // line. The first reply gets the same time as the ticket.
  const ticket: StoredTicket = {
    id: randomUUID(),
    subject: readFilledText('subject', fields['subject'], TICKET_SUBJECT_MAX_LENGTH),
    content: readFilledText('content', fields['content'], TICKET_CONTENT_MAX_LENGTH + TICKET_CONTACT_LINE_MAX_LENGTH),
    category: readChoice('category', fields['category'], TICKET_CATEGORIES),
    objectKeys: readList('attachments', fields['attachments'] ?? [], TICKET_MAX_ATTACHMENTS).map((item) =>
      readOwnImage(docs, item),
    ),
    status: 'open',
    createdAt,
    replies: [{ author: 'automatic', content: firstReply, createdAt }],
    ...(isFromAgent && { isFromAgent }),
  }
  // The notice repeats the automatic reply and points to the ticket by its id.
  publishNotice(operations, owner, {
    type: 'system',
    title: ticket.subject,
    content: firstReply,
    relatedType: 'ticket',
    relatedId: ticket.id,
  })
  return docs.put(TICKET_KIND, ticket.id, ticket).body
}

/**
 * Lists one user's tickets, and returns the page that was really read, which may be lower than the
 * one asked for.
 */
function listTickets(database: Database, { session, query }: SignedInCall): TicketPage {
  const wantedPage = readWhole('page', query['page'], 1) ?? 1
  const limit = readWhole('limit', query['limit'], 1, TICKET_MAX_PAGE_SIZE) ?? DEFAULT_PAGE_SIZE
  const wanted = query['status'] === undefined ? undefined : readChoice('status', query['status'], TICKET_STATUSES)
  // The status goes in as a parameter, never as text of the query. The values must keep the order
  // of the question marks: owner, status if there is one, limit, offset.
  const matching = `FROM docs INDEXED BY ticketsByStatus
    WHERE owner = ? AND ${IS_TICKET} ${wanted ? `AND ${STATUS} = ?` : ''}`
  const values = wanted ? [session.userId, wanted] : [session.userId]
  const { total } = database.get<{ total: number }>(`SELECT count(*) AS total ${matching}`, ...values)!
  // A page past the end, as after its last ticket was closed, gives the last one.
  const page = Math.min(wantedPage, Math.max(1, Math.ceil(total / limit)))
  // The inner query decides which rows make the page, and the outer one fetches their bodies. It
  // sorts again because `IN` promises no order. With 45 tickets and a limit of 20, page 9 becomes
  // page 3, which skips 40 rows and returns 5. Without tickets, page 1 is read at offset 0 and is
  // empty.
  const rows = database.all<{ body: string }>(
    `SELECT body FROM docs WHERE rowid IN (SELECT rowid ${matching} ORDER BY rowid DESC LIMIT ? OFFSET ?)
      ORDER BY rowid DESC`,
    ...values,
    limit,
    (page - 1) * limit,
  )
  const items = rows.map(({ body }) => {
    // The list leaves out the content, the replies and the attachments, which only the route of a
    // single ticket returns.
    const { id, subject, category, status, createdAt } = JSON.parse(body) as StoredTicket
    return { id, subject, category, status, createdAt }
  })
  return { items, total, page }
}

function ticketOf({ docs, params }: SignedInCall): StoredTicket {
  return requireTicket(docs, params['id']!)
}

/**
 * The documents are those of one user, so a foreign id ends in the same failure as an unknown one.
 */
function requireTicket(docs: Documents, id: string): StoredTicket {
  const ticket = findTicket(docs, id)
  if (!ticket) throw new Failure('NOT_FOUND')
  return ticket
}

function readFilledText(name: string, value: unknown, maxLength: number): string {
  // The length is checked before this `trim`, so spaces at the ends count towards the limit. A
  // text of spaces alone becomes empty and is refused.
  const text = readText(name, value, maxLength).trim()
  if (!text) throw new InvalidField(name, 'must not be empty')
  return text
}

/**
 * An attachment is a record with an `objectKey`. It is accepted only if that names an image among
 * the user's own documents, so nobody can attach the image of another user by its name.
 */
function readOwnImage(docs: Documents, attachment: unknown): string {
  const objectKey = readText('attachments', readRecord('attachments', attachment)['objectKey'])
  if (!docs.touch(IMAGE_KIND, objectKey))
    throw new InvalidField('attachments', 'must name images that the user has uploaded')
  return objectKey
}
