/*
 * Checks what the account export contains, what it withholds and how it copes with unreadable
 * data. Each test starts its own services with fresh users and mostly writes straight into the
 * stores, then asks for the export with a user's token and compares the reply. The last test turns
 * to the distributor routes instead.
 */
import { expect, test } from 'vitest'
import { CODE } from '#local-services/operations/community/Community.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { LEGAL_CONSENT_VERSIONS } from '#packages/core/wire/accounts.ts'
import type { PublishedFields } from '#packages/core/wire/community.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

test('an export holds every kind of document, and nothing secret or foreign', async () => {
  const services = await startTestServices()
  const [ann, bob] = [await services.register(), await services.register()]
  const { documentsOf, users } = services.operations
  const channel = { webhookUrl: 'https://hook.example', webhookSecret: 'hush-hush' }
  // The export code names no such kind, so this shows that kinds come from what is stored and not
  // from a fixed list.
  documentsOf(ann.id).put('laterKind', 'plain', { state: { channel } })
  // This body is a string that itself contains JSON, so the secret sits behind escaped quotes,
  // where a walk over object fields would miss it.
  documentsOf(ann.id).put('laterKind', 'asText', JSON.stringify({ channel }))
  // As JSON the zeros take about 120 kB, which tries the removal of secrets on a long document
  // too.
  const long = Array.from({ length: 60_000 }, () => 0)
  documentsOf(ann.id).put('laterKind', 'long', { channel, long })
  documentsOf(bob.id).put('laterKind', 'plain', bob.username)

  const exported = await services.call(ROUTES.dataExport, { token: ann.token, method: 'POST' })
  expect(exported).toMatchObject({
    partial: false,
    profile: { username: ann.username },
    legalConsents: LEGAL_CONSENT_VERSIONS,
    images: [],
    documents: {
      laterKind: [
        { body: { state: { channel: { webhookUrl: channel.webhookUrl } } } },
        { key: 'asText' },
        { body: { channel: { webhookUrl: channel.webhookUrl }, long } },
      ],
    },
  })
  const forbidden = [channel.webhookSecret, users.get(ann.id).passwordHash!, ann.token, ann.refreshToken!, bob.username]
  // toMatchObject ignores surplus properties, so only this search of the whole text proves that
  // nothing leaked. A failure lists the leaked strings.
  expect(forbidden.filter((text) => JSON.stringify(exported).includes(text))).toEqual([])
})

test('an export holds what the account has published, with its code', async () => {
  const services = await startTestServices()
  const [ann, bob] = [await services.register(), await services.register()]
  const { community, skills } = services.operations
  const fields = { title: 'Cross', visibility: 'public', sourceVisible: false } as PublishedFields
  // Each key serves as the id and ends up in the code and the text: "own" gives "plot(own)" and
  // "Ask own" for Ann.
  for (const [id, { id: authorId }] of Object.entries({ own: ann, foreign: bob })) {
    const times = { createdAt: 1, updatedAt: 1 }
    community.put({ id, authorId, fields, kind: 'indicator', status: 'active', version: 1, viewers: [], ...times })
    community.docs.put(CODE, id, `plot(${id})`)
    skills.put({ id, authorId, name: id, summary: '', text: `Ask ${id}`, round: 0, createdAt: 1 })
  }
  // Arrays must match in length, so an entry of Bob's would fail this.
  expect(await services.call(ROUTES.dataExport, { token: ann.token, method: 'POST' })).toMatchObject({
    publishedScripts: [{ id: 'own', fields, code: 'plot(own)' }],
    sharedSkills: [{ text: 'Ask own' }],
  })
})

test('a damaged document makes the export partial, and the rest still arrives', async () => {
  const services = await startTestServices()
  const { token, id } = await services.register()
  const { documentsOf, database } = services.operations
  for (const key of ['damaged', 'sound']) documentsOf(id).put('note', key, key)
  // Written with SQL because put would store valid JSON.
  database.run("UPDATE docs SET body = '{' WHERE key = 'damaged'")
  expect(await services.call(ROUTES.dataExport, { token, method: 'POST' })).toMatchObject({
    partial: true,
    failures: [{ section: 'note' }],
    documents: { note: [{ body: 'sound' }] },
  })
})

test('the payout calls are refused, whatever their body', async () => {
  const services = await startTestServices()
  const { token } = await services.register()
  // The body is broken JSON, so a 403 shows that the refusal doesn't depend on parsing it.
  expect(await services.outcome(`${ROUTES.distributor}/contract/refresh`, { token, body: '{' })).toBe(
    '403 DISTRIBUTOR_DISABLED',
  )
  expect(await services.call(ROUTES.distributor, { token })).toEqual({ status: 'disabled' })
})
