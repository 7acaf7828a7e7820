/*
 * Exercises the sync and drawing routes through running test services, and sometimes reaches past
 * them into the account's stored documents or events. Each test begins with openAccount, whose
 * push and pull share one token. Revisions link the calls: a push answers with them,
 * docs.revisionOf reads them, and a later write must name the current one as its base to replace a
 * value.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import type { SignedInUser } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_DRAWING_BYTES_OF_ACCOUNT,
  MAX_DRAWING_DOCUMENT_BYTES,
  MAX_SYNCED_VALUE_BYTES,
  WORKSPACE_CHANGED_EVENT,
  type CloudSyncPushResult,
  type CloudSyncSnapshot,
  type DrawingBatchResult,
  type DrawingDocument,
} from '#packages/core/wire/storeSync.ts'

async function openAccount() {
  const services = await startTestServices()
  const { token } = await services.register()
  const push = (stores: object) => services.call<CloudSyncPushResult>(ROUTES.sync, { token, body: { stores } })
  const pull = async (query = '') => (await services.call<CloudSyncSnapshot>(ROUTES.sync + query, { token })).stores
  return { services, token, push, pull }
}

test('each key of a push is judged by itself, and what was taken outlasts a restart', async () => {
  const { services, push, pull } = await openAccount()
  const first = await push({ timeframe: { data: '1h' }, panels: { data: [1] }, smcParams: { data: { a: 1, b: 2 } } })
  const { timeframe, panels, smcParams } = first.serverUpdatedAt
  // Only timeframe names the revision it replaces, so its new value is taken, while panels differs
  // without a base and conflicts. For smcParams neither the key order nor __updatedAt counts, so
  // it keeps its revision. Two quotes put chart-notes 2 bytes over the limit. The computed
  // __proto__ makes an own property, where a plain one would set the prototype and never be sent.
  const second = await push({
    timeframe: { data: '5m', baseServerUpdatedAt: timeframe },
    panels: { data: [2] },
    smcParams: { data: { b: 2, a: 1, __updatedAt: 9 } },
    'chart-notes': { data: 'x'.repeat(MAX_SYNCED_VALUE_BYTES) },
    ['__proto__']: { data: 1 },
  })
  expect(second).toMatchObject({
    updated: ['timeframe', 'smcParams'],
    conflicts: ['panels'],
    errored: ['chart-notes'],
    invalidKeys: ['__proto__'],
    serverUpdatedAt: { panels, smcParams },
  })
  expect(second.serverUpdatedAt['timeframe']).toBeGreaterThan(timeframe!)
  await services.restart()
  expect(await pull('?keys=timeframe,panels,theme-store')).toEqual({
    timeframe: { data: '5m', updatedAt: second.serverUpdatedAt['timeframe'] },
    panels: { data: [1], updatedAt: panels },
  })
  expect(await services.call(ROUTES.sync, await services.register())).toEqual({ stores: {} })
})

test('other devices are told of changed settings and drawings, but not of what a device shows', async () => {
  const { services, token, push } = await openAccount()
  const { id, sessionIdentity } = await services.call<SignedInUser>(ROUTES.me, { token })
  const stores = { currentSymbol: { data: 'AAPL' }, smcParams: { data: { a: 1 } } }
  // The second round has equal content and unchanged revisions, so it publishes nothing. The push
  // of timeframe alone publishes nothing either, because no store is left once the view keys are
  // filtered out.
  for (const _ of [1, 2]) await push(stores)
  await push({ timeframe: { data: '5m' } })
  const body = { drawings: [], baseUpdatedAt: 0 }
  await services.call(`${ROUTES.drawings}/AAPL`, { token, method: 'PUT', body })
  const events = services.operations.events.readAfter(id, 0, 10)
  expect(events.map(({ type, payload }) => ({ type, payload: JSON.parse(payload) as unknown }))).toEqual([
    { type: WORKSPACE_CHANGED_EVENT, payload: { sessionIdentity, stores: ['smcParams'] } },
    { type: WORKSPACE_CHANGED_EVENT, payload: { sessionIdentity, drawings: 'AAPL' } },
  ])
})

test('a value that is too long to be parsed on the spot is judged like any other', async () => {
  const { push } = await openAccount()
  // As JSON, the numbers 0 to 59,999 take 288,890 digits and 59,999 commas, about 349 kB.
  const list = Array.from({ length: 60_000 }, (_, index) => index)
  const { 'chart-notes': revision } = (await push({ 'chart-notes': { data: { list, a: 1 } } })).serverUpdatedAt
  const send = async (data: object) => (await push({ 'chart-notes': { data } })).serverUpdatedAt['chart-notes']
  expect(await send({ a: 1, list, __updatedAt: 9 })).toBe(revision)
  expect(await push({ 'chart-notes': { data: { list } } })).toMatchObject({ conflicts: ['chart-notes'] })
  // The base is the revision of the very first push, so it is accepted only if neither of the two
  // pushes in between has moved it.
  expect(await push({ 'chart-notes': { data: { list }, baseServerUpdatedAt: revision } })).toMatchObject({
    updated: ['chart-notes'],
  })
})

test('a malformed push changes nothing', async () => {
  const { push, pull } = await openAccount()
  // The entry of panels has no data and is refused while the push is still being read. The valid
  // timeframe before it would be stored only in the step after that, so it is not kept either.
  await expect(push({ timeframe: { data: '1h' }, panels: {} })).rejects.toThrow('INVALID_REQUEST')
  expect(await pull()).toEqual({})
})

test('a drawing document is saved against its revision, and a batch only creates', async () => {
  const { services, token } = await openAccount()
  const path = `${ROUTES.drawings}/BTC%2FUSDT`
  const save = (drawings: unknown, baseUpdatedAt?: number) =>
    services.outcome(path, { token, method: 'PUT', body: { drawings, baseUpdatedAt } })
  expect(await services.call(path, { token })).toEqual({ drawings: [], updatedAt: null })
  // Nothing is stored yet, so base 1 is stale and 0 is the right one. The last list is too large
  // by its two brackets and two quotes, 4 bytes.
  expect([
    await save([], 1),
    await save([]),
    await save({}, 0),
    await save(['x'.repeat(MAX_DRAWING_DOCUMENT_BYTES)], 0),
  ]).toEqual(['409 DRAWING_CONFLICT', '400 INVALID_REQUEST', '400 INVALID_REQUEST', '413 PAYLOAD_TOO_LARGE'])
  // Even an empty list creates a document, after which base 0 no longer fits.
  expect([await save([], 0), await save([1], 0)]).toEqual(['ok', '409 DRAWING_CONFLICT'])

  const drawingsMap = { 'BTC/USDT': [1], ['__proto__']: [{ unknown: true }] }
  const batch = await services.call<DrawingBatchResult>(ROUTES.drawings, { token, body: { drawingsMap } })
  expect([Object.keys(batch.updatedAtMap), batch.existingKeys]).toEqual([['__proto__'], ['BTC/USDT']])
  const all = await services.call<{ drawingsMap: object }>(ROUTES.drawings, { token })
  // Comparing entries also checks the order of the keys, and that __proto__ came back as an own
  // property.
  expect(Object.entries(all.drawingsMap)).toEqual(Object.entries({ ...drawingsMap, 'BTC/USDT': [] }))
})

test('a list that became too large when two accounts were joined can become smaller', async () => {
  const { services, token } = await openAccount()
  const docs = services.operations.documentsOf((await services.call<SignedInUser>(ROUTES.me, { token })).id)
  const large = 'x'.repeat(MAX_DRAWING_DOCUMENT_BYTES)
  docs.put('drawings', 'AAPL', [large, 'line'])
  const save = (drawings: unknown[]) => {
    const body = { drawings, baseUpdatedAt: docs.revisionOf('drawings', 'AAPL') }
    return services.outcome(`${ROUTES.drawings}/AAPL`, { token, method: 'PUT', body })
  }
  // The smaller list is still 4 bytes over the limit for one document. It passes because it is
  // shorter than what is stored.
  const outcomes = { larger: await save([large, 'line', 'line']), smaller: await save([large]) }
  expect(outcomes).toEqual({ larger: '413 PAYLOAD_TOO_LARGE', smaller: 'ok' })
})

test('an account with too many drawings can still read, replace and delete them', async () => {
  const { services, token } = await openAccount()
  const docs = services.operations.documentsOf((await services.call<SignedInUser>(ROUTES.me, { token })).id)
  // With their keys, they leave too little room for even the smallest document.
  const large = ['x'.repeat(MAX_DRAWING_DOCUMENT_BYTES - 32)]
  // The JSON of each document is 28 bytes below its limit: 32 characters fewer, plus brackets and
  // quotes.
  const count = MAX_DRAWING_BYTES_OF_ACCOUNT / MAX_DRAWING_DOCUMENT_BYTES
  const save = (key: string, drawings: unknown[]) =>
    services.outcome(`${ROUTES.drawings}/${key}`, {
      token,
      method: 'PUT',
      body: { drawings, baseUpdatedAt: docs.revisionOf('drawings', key) ?? 0 },
    })
  for (let index = 0; index < count; index++) {
    docs.put('drawings', `S${index}`, large)
    // Held up for seconds, the client would go on with a connection that the service has closed as idle.
    await nextTurn()
  }
  const create = (drawingsMap: object) => services.outcome(ROUTES.drawings, { token, body: { drawingsMap } })
  const refusal = '413 PAYLOAD_TOO_LARGE'
  // The order matters, since the properties are evaluated from top to bottom. Both creations must
  // meet the full account, and only emptying S0 makes room for the last save.
  expect({
    more: await save('new', ['line']),
    moreAtOnce: await create({ new: ['line'] }),
    replaced: await save('S0', [large[0]!.slice(1)]),
    deleted: await save('S0', []),
    moreAfterThat: await save('new', ['line']),
  }).toEqual({ more: refusal, moreAtOnce: refusal, replaced: 'ok', deleted: 'ok', moreAfterThat: 'ok' })
  const { drawings } = await services.call<DrawingDocument<string>>(`${ROUTES.drawings}/S1`, { token })
  expect(drawings[0]).toHaveLength(large[0]!.length)
})
