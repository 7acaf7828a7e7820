/*
 * Keeps each user's notices as documents and serves them through signed-in routes: paging,
 * counting, marking as read and deleting. A new notice is stored first and then, if the preference
 * allows, published to the event log, from which open streams pick it up. The stored document
 * alone carries the read state.
 */
import { randomUUID } from 'node:crypto'
import { readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { Fields } from '#packages/core/records/readFields.ts'
import type { NotificationPreference } from '#packages/core/wire/accounts.ts'
import { toPushedNotification, type AppNotification, type NotificationPage } from '#packages/core/wire/notifications.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const NOTICE = 'notice'
const PREFERENCE = ['account', 'notificationPreference'] as const
const KEPT_NOTICES = 1000
const DEFAULT_PAGE_SIZE = 20
const MAX_PAGE_SIZE = 100

/**
 * Stores a notice and pushes it to the user's open pages. While the user has switched pushing off, only alerts are pushed.
 * Call it inside the transaction of what it reports.
 */
export function publishNotice({ documentsOf, events, now }: Operations, owner: string, fields: Fields): void {
  // `fields` may bring its own `createdAt`, but never its own id, because the order of the spread
  // decides. The stored notice and the pushed event share this id.
  const payload = { createdAt: new Date(now()).toISOString(), ...fields, id: randomUUID() }
  const docs = documentsOf(owner)
  const notice: AppNotification = { ...toPushedNotification(payload), read: false, readAt: null }
  docs.put(NOTICE, payload.id, notice)
  docs.keepNewest(NOTICE, KEPT_NOTICES)
  // With pushing off, the notice is still stored and shows up in the list and the unread count.
  if (notice.type === 'alert' || readPreference(docs).pushEnabled) events.publish(owner, 'notification', payload)
}

/** A call about a notice that is gone succeeds, so that it can be repeated. */
export function addNoticeRoutes(api: Api, operations: Operations): void {
  const root = OPERATIONS_ROUTES.notifications

  api.signedIn('GET', OPERATIONS_ROUTES.notificationPreference, ({ docs }) => readPreference(docs))
  api.signedIn('PUT', OPERATIONS_ROUTES.notificationPreference, ({ docs, body: { pushEnabled } }) => {
    if (typeof pushEnabled !== 'boolean') throw new InvalidField('pushEnabled', 'must be true or false')
    return docs.put(...PREFERENCE, { pushEnabled }).body
  })

  api.signedIn('GET', root, readPage)
  api.signedIn('GET', `${root}/unread-count`, ({ docs }) => ({
    count: noticesOf(docs).filter(({ read }) => !read).length,
  }))
  api.signedIn('POST', `${root}/read-all`, ({ docs }) => {
    for (const notice of noticesOf(docs)) markNotice(operations, docs, notice, true)
  })
  // An alert's notice can be named by its hit, too, since a page may know only that.
  api.signedIn('POST', `${root}/:id/read`, ({ docs, params: { id } }) => {
    // The notice's own id is tried first; the search through all notices runs only when that finds
    // nothing.
    const notice =
      docs.get<AppNotification>(NOTICE, id!)?.body ??
      noticesOf(docs).find(({ metadata }) => metadata?.['triggerEventId'] === id)
    if (notice) markNotice(operations, docs, notice, true)
  })
  api.signedIn('DELETE', `${root}/read`, ({ docs }) => ({ count: removeReadNotices(docs) }))
  api.signedIn('DELETE', `${root}/:id`, ({ docs, params }) => void docs.remove(NOTICE, params['id']!))
}

function readPage({ docs, query }: SignedInCall): NotificationPage {
  const size = readWhole('pageSize', query['pageSize'], 1, MAX_PAGE_SIZE) ?? DEFAULT_PAGE_SIZE
  // The sort is stable, so reversing first puts the later of two notices with the same time on
  // top.
  const notices = noticesOf(docs)
    .reverse()
    .sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))
  const totalPages = Math.max(1, Math.ceil(notices.length / size))
  // A page past the end gives the last one: 45 notices at 20 a page make 3 pages, so page 9
  // becomes 3 and holds the last 5. An empty list still has page 1.
  const page = Math.min(readWhole('page', query['page'], 1) ?? 1, totalPages)
  return {
    items: notices.slice((page - 1) * size, page * size),
    pagination: { total: notices.length, page, totalPages },
  }
}

function readPreference(docs: Documents): NotificationPreference {
  // Pushing is on until the user has stored a choice.
  return docs.get<NotificationPreference>(...PREFERENCE)?.body ?? { pushEnabled: true }
}

export function markNotice({ now }: Operations, docs: Documents, notice: AppNotification, read: boolean): void {
  // Marking a read notice again keeps its first `readAt`, and "read all" writes only the unread
  // ones.
  if (notice.read === read) return
  docs.put(NOTICE, notice.id, { ...notice, read, readAt: read ? new Date(now()).toISOString() : null })
}

/** Returns how many there were. */
export function removeReadNotices(docs: Documents): number {
  const read = noticesOf(docs).filter((notice) => notice.read)
  for (const { id } of read) docs.remove(NOTICE, id)
  return read.length
}

/** In the order in which they came. */
export function noticesOf(docs: Documents): AppNotification[] {
  return docs.list<AppNotification>(NOTICE).map(({ body }) => body)
}
