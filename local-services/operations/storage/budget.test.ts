/*
 * Sends requests to test services to see what an account at its 2 GiB budget may still do.
 * `openAccount` registers a user and returns helpers bound to that user's token. `leaveRoomFor`
 * overwrites the stored sum instead of filling the disk. Later saves and deletions move that sum
 * on, so the steps of the test build on each other and must keep their order.
 */
import { expect, test } from 'vitest'
import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const DAY = `${OPERATIONS_ROUTES.review}/days/2026-03-02`
const HOLDINGS = `${OPERATIONS_ROUTES.review}/holdings`
const REFUSED = '413 STORAGE_LIMIT_REACHED'

let writes = 0

async function openAccount(services: TestServices) {
  const { token, id } = await services.register()
  const send = (method: string, path: string, fields: object = {}) => {
    // `++writes` is evaluated first, so the id, series and time of a request share one number,
    // unless `fields` replaces them.
    const body = { writeId: `w${++writes}`, series: `s${writes}`, ts: writes, ...fields }
    return services.outcome(path, { token, method, body })
  }
  return {
    send,
    saveNote: (key: string, content: string) => send('PUT', `${DAY}/notes/${key}`, { content, madeFrom: '' }),
    saveHolding: (id: string, thesis: string) => {
      const holding = { ...holdingOf([entry('buy 1 @1')], { id }), thesis }
      return send('PUT', `${HOLDINGS}/${id}`, { holding, changed: ['thesis'] })
    },
    read: () => services.call<{ notes: object }>(DAY, { token }),
    /** As if the account had stored so much that this is all that is left of its 2 GiB. */
    leaveRoomFor: (bytes: number) =>
      services.operations.database.run('UPDATE countedBytes SET bytes = ? WHERE owner = ?', 2 ** 31 - bytes, id),
  }
}

test('a full account can read, shrink and delete what it has, and whatever it deletes makes room', async () => {
  const services = await startTestServices()
  const { send, saveNote, saveHolding, read, leaveRoomFor } = await openAccount(services)
  const long = 'x'.repeat(10_000)
  expect([await saveNote('plan', long), await saveHolding('h', long)]).toEqual(['ok', 'ok'])

  // This updates an existing row and creates none, so it has to come after the first saves.
  leaveRoomFor(5000)
  expect([await saveNote('market', long), await saveHolding('new', long)]).toEqual([REFUSED, REFUSED])
  expect((await read()).notes).toEqual({ plan: long })
  expect([await send('DELETE', `${HOLDINGS}/h`), await saveHolding('new', long)]).toEqual(['ok', 'ok'])
  // Doubling the thesis adds 10,000 bytes, more than is left, while a shorter one lowers the sum
  // and passes.
  expect([await saveHolding('new', long + long), await saveHolding('new', 'x')]).toEqual([REFUSED, 'ok'])

  // The sum is now exactly 2 ** 31, where any growth is refused. Emptying the plan frees what the
  // second try at `market` needs.
  leaveRoomFor(0)
  const emptyPlan = () => send('PUT', `${DAY}/notes/plan`, { content: '', madeFrom: long })
  expect([await saveNote('market', long), await emptyPlan(), await saveNote('market', long)]).toEqual([
    REFUSED,
    'ok',
    'ok',
  ])
})
