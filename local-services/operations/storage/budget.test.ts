import { expect, test } from 'vitest'
import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const DAY = `${OPERATIONS_ROUTES.review}/days/2026-03-02`
const HOLDING = `${OPERATIONS_ROUTES.review}/holdings/h`
const REFUSED = '413 STORAGE_LIMIT_REACHED'

let writes = 0

async function openAccount(services: TestServices) {
  const { token, id } = await services.register()
  const send = (method: string, path: string, fields: object = {}) => {
    const body = { writeId: `w${++writes}`, series: `s${writes}`, ts: writes, ...fields }
    return services.outcome(path, { token, method, body })
  }
  return {
    send,
    saveNote: (key: string, content: string) => send('PUT', `${DAY}/notes/${key}`, { content, madeFrom: '' }),
    saveHolding: (note: string) =>
      send('PUT', HOLDING, {
        holding: { ...holdingOf([entry('buy 1 @1')], { id: 'h' }), thesis: note },
        changed: ['thesis'],
      }),
    read: () => services.call<{ notes: object }>(DAY, { token }),
    /** As if the account had stored so much that this is all that is left of its 2 GiB. */
    leaveRoomFor: (bytes: number) =>
      services.operations.database.run('UPDATE countedBytes SET bytes = ? WHERE owner = ?', 2 ** 31 - bytes, id),
  }
}

test('a full account can read, shrink and delete what it has, and save again once there is room', async () => {
  const services = await startTestServices()
  const { send, saveNote, saveHolding, read, leaveRoomFor } = await openAccount(services)
  const long = 'x'.repeat(10_000)
  expect([await saveNote('plan', long), await saveHolding(long)]).toEqual(['ok', 'ok'])

  leaveRoomFor(5000)
  expect({ note: await saveNote('market', long), holding: await saveHolding(long + long) }).toEqual({
    note: REFUSED,
    holding: REFUSED,
  })
  expect((await read()).notes).toEqual({ plan: long })
  expect({
    smallerHolding: await saveHolding('x'),
    deletion: await send('DELETE', HOLDING),
    emptiedNote: await send('PUT', `${DAY}/notes/plan`, { content: '', madeFrom: long }),
  }).toEqual({ smallerHolding: 'ok', deletion: 'ok', emptiedNote: 'ok' })
  expect(await saveNote('market', long)).toBe('ok')
})
