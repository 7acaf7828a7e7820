/*
 * These tests check support tickets, the profile survey and the notices that tickets cause. Each
 * test starts its own services and registers fresh accounts, then mostly goes through the HTTP
 * routes as a client would. `call` gives the answer's body, while `outcome` gives a short text
 * such as `ok` or `409 TICKET_CLOSED`. Where a route would be too slow or shows too little, a test
 * reads or writes the documents of the account directly through `services.operations`.
 */
import { expect, test } from 'vitest'
import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import {
  OPERATIONS_ROUTES as ROUTES,
  type OperationsFailure,
  type UploadedImage,
} from '#packages/core/wire/operationsRoutes.ts'
import type { Ticket, TicketPage } from '#packages/core/wire/support.ts'

/**
 * A valid order from which the tests change one field at a time. The markup in the content must
 * come back exactly as it was sent.
 */
const TICKET = { subject: 'Ruler', content: 'It <b>slips</b>.', category: 'bug', attachments: [] }

async function uploadImage(services: TestServices, token: string): Promise<{ objectKey: string }> {
  const body = new FormData()
  // These six bytes are enough for a GIF, since only the beginning of a file decides its format.
  body.set('file', new Blob(['GIF89a']))
  return { objectKey: (await services.call<UploadedImage>(ROUTES.uploadImage, { token, body })).objectKey }
}

test('a ticket is opened, answered and closed by its owner alone', async () => {
  const services = await startTestServices()
  const [{ token }, stranger] = [await services.register(), await services.register()]
  const attachments = [await uploadImage(services, token)]
  const { id } = await services.call<Ticket>(ROUTES.tickets, { token, body: { ...TICKET, attachments } })
  const path = `${ROUTES.tickets}/${id}`
  const reply = (token: string) => services.outcome(`${path}/reply`, { token, body: { content: 'Again' } })
  const close = (token: string) => services.outcome(`${path}/close`, { token, method: 'PUT' })

  // A ticket is looked up among the caller's own documents, so somebody else's ticket gives the
  // same answer as one that does not exist.
  expect([
    await services.outcome(path, { token: stranger.token }),
    await reply(stranger.token),
    await close(stranger.token),
  ]).toEqual(Array(3).fill('404 NOT_FOUND'))
  // The image belongs to the first user, so it is not found among the stranger's documents and the
  // order is refused.
  expect(await services.outcome(ROUTES.tickets, { token: stranger.token, body: { ...TICKET, attachments } })).toBe(
    '400 INVALID_REQUEST',
  )
  // The awaits run from left to right, and the order matters: closing twice is harmless, but a
  // reply after the close is a conflict.
  expect([await reply(token), await close(token), await close(token), await reply(token)]).toEqual([
    'ok',
    'ok',
    'ok',
    '409 TICKET_CLOSED',
  ])

  const ticket = await services.call<Ticket>(path, { token })
  expect(ticket).toMatchObject({
    status: 'closed',
    content: TICKET.content,
    replies: [{ author: 'automatic' }, { author: 'user', content: 'Again' }],
  })
  // The address is signed, so it is fetched without a token.
  expect((await services.ask(ticket.attachments[0]!.url)).status).toBe(200)
})

test('the list is newest first, in pages, and filtered by status', async () => {
  const services = await startTestServices()
  const { token } = await services.register()
  // The tickets are opened one after another, which makes `c` the newest. Only `b` is closed.
  for (const subject of ['a', 'b', 'c']) {
    const { id } = await services.call<Ticket>(ROUTES.tickets, { token, body: { ...TICKET, subject } })
    if (subject === 'b') await services.call(`${ROUTES.tickets}/${id}/close`, { token, method: 'PUT' })
  }
  const list = async (query: string) => {
    const { items, total } = await services.call<TicketPage>(`${ROUTES.tickets}?${query}`, { token })
    return `${items.map(({ subject }) => subject).join('')} of ${total}`
  }
  // With three tickets and a limit of 2, page 2 starts at offset 2 and holds only `a`. Two tickets
  // are open, so their last page is ceil(2 / 2) = 1, and a wish for page 2 gives page 1 again.
  const queries = ['limit=2', 'limit=2&page=2', 'status=open', 'status=open&limit=2&page=2']
  // The last page of those that are open was emptied when a ticket was closed.
  expect(await Promise.all(queries.map(list))).toEqual(['cb of 3', 'a of 3', 'ca of 2', 'ca of 2'])
})

test('wrong input names its field and stores nothing', async () => {
  const services = await startTestServices()
  const { token, id } = await services.register()
  const image = await uploadImage(services, token)
  // The field is the one that the error must name. Cases without a body ask for the list, and the
  // others try to store something.
  const cases: [field: string, path: string, body?: object][] = [
    ['subject', ROUTES.tickets, { ...TICKET, subject: ' ' }],
    ['subject', ROUTES.tickets, { ...TICKET, subject: 'x'.repeat(101) }],
    ['content', ROUTES.tickets, { ...TICKET, content: 'x'.repeat(2201) }],
    ['category', ROUTES.tickets, { ...TICKET, category: 'billing' }],
    ['attachments', ROUTES.tickets, { ...TICKET, attachments: [image, image, image, image] }],
    ['limit', `${ROUTES.tickets}?limit=-1`],
    ['limit', `${ROUTES.tickets}?limit=51`],
    ['page', `${ROUTES.tickets}?page=1e99`],
    ['market', ROUTES.profileSurvey, { experience: 'veteran', market: 'tulips' }],
  ]
  for (const [field, path, body] of cases) {
    const { error } = (await (await services.ask(path, { token, body })).json()) as OperationsFailure
    expect(error).toMatchObject({ code: 'INVALID_REQUEST', details: { field } })
  }
  // The kinds show that neither a ticket nor a notice was left behind. A survey would be stored
  // under `account`, which is there anyway, so the next line asks for it separately.
  expect([...services.operations.documentsOf(id).keysByKind().keys()]).toEqual(['account', 'image'])
  expect(await services.call(ROUTES.profileSurvey, { token })).toEqual({ completed: false })
})

test('the first reply is stored as a notice, and sent only while notifications are on', async () => {
  const services = await startTestServices()
  const { token, id } = await services.register()
  await services.call(ROUTES.tickets, { token, body: TICKET })
  // The first ticket is opened before this switch and the second after it, so two notices are
  // stored but only one event is sent.
  await services.call(ROUTES.notificationPreference, { token, method: 'PUT', body: { pushEnabled: false } })
  await services.call(ROUTES.tickets, { token, body: TICKET })
  const { documentsOf, events } = services.operations
  expect({ stored: documentsOf(id).list('notice').length, sent: events.readAfter(id, 0, 10).length }).toEqual({
    stored: 2,
    sent: 1,
  })
})

test('a skip after the answers erases none of them', async () => {
  const services = await startTestServices()
  const { token, id } = await services.register()
  // The unknown field is dropped without an error, because only the known questions are read.
  await services.call(ROUTES.profileSurvey, { token, body: { market: 'crypto', unknown: 'x' } })
  await services.call(ROUTES.profileSurvey, { token, body: { skipped: true } })
  expect(await services.call(ROUTES.profileSurvey, { token })).toEqual({ completed: true })
  expect(services.operations.documentsOf(id).get('account', 'profileSurvey')?.body).toEqual({ market: 'crypto' })
})

test('an account has 1,000 tickets at most, and each takes 100 replies', async () => {
  const services = await startTestServices()
  const { token, id: userId } = await services.register()
  const { id } = await services.call<Ticket>(ROUTES.tickets, { token, body: TICKET })
  const docs = services.operations.documentsOf(userId)
  const { body: stored } = docs.get<Ticket>('ticket', id)!
  // With these 99 the user has one reply left. The automatic reply is in the list, too, but does
  // not count.
  const replies = Array(99).fill({ author: 'user', content: 'x', createdAt: 1 })
  docs.put('ticket', id, { ...stored, replies: [...stored.replies, ...replies] })
  // The keys 1 to 998 and the ticket opened above make 999, which leaves room for exactly one
  // more. Only the number of keys counts, so all of them may share one body.
  for (let count = 1; count < 999; count++) docs.put('ticket', `${count}`, stored)

  const reply = () => services.outcome(`${ROUTES.tickets}/${id}/reply`, { token, body: { content: 'x' } })
  const open = () => services.outcome(ROUTES.tickets, { token, body: TICKET })
  expect([await reply(), await reply()]).toEqual(['ok', '413 TICKET_REPLY_LIMIT_REACHED'])
  expect([await open(), await open()]).toEqual(['ok', '413 TICKET_LIMIT_REACHED'])
})
