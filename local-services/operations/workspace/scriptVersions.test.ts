/*
 * Checks which earlier texts of a script are kept and how one is brought back, once through the
 * routes and otherwise on an in-memory database. The route test saves a script twice and restores
 * the first text from the version list. The others keep texts at chosen minutes and read back,
 * newest first, which are left.
 */
import { expect, onTestFinished, test } from 'vitest'
import { Database } from '#local-services/operations/storage/Database.ts'
import { Documents } from '#local-services/operations/storage/Documents.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { ScriptSyncResponse, ScriptVersion } from '#packages/core/wire/scriptSync.ts'
import { findScriptVersion, keepScriptVersion, listScriptVersions, scriptVersionAt } from './scriptVersions.ts'

test('an earlier text of a script comes back, for its owner alone', async () => {
  const services = await startTestServices()
  const { token } = await services.register()
  let script: object = { localId: 'one' }
  const write = async (code: string) => {
    const scripts = [{ ...script, title: 'Cross', code, kind: 'indicator' }]
    const body = { scripts, deletedCloudIds: [] }
    const [stored] = (await services.call<ScriptSyncResponse>(ROUTES.scriptsSync, { token, body })).pulled
    // The next save has to send the stored stamp, since the sync leaves a script with another
    // stamp unchanged and would keep no version.
    script = { ...script, id: stored!.id, cloudUpdatedAt: Date.parse(stored!.updatedAt) }
    return stored!.id
  }
  await write('first')
  const path = `${ROUTES.scripts}/${await write('second')}/versions`
  const [first] = await services.call<ScriptVersion[]>(path, { token })
  expect(first).toMatchObject({ number: 1, lines: 1 })
  const restore = (as: string) => services.call(`${path}/${first!.id}/restore`, { token: as, body: {} })
  expect(await restore(token)).toEqual({ code: 'first' })
  await expect(restore((await services.register()).token)).rejects.toThrow('NOT_FOUND')
})

function openVersions() {
  const database = new Database(':memory:')
  onTestFinished(() => database.dispose())
  const docs = new Documents(database, 'ann', () => 1)
  const codes = () => listScriptVersions(docs, 'one').map(({ id }) => findScriptVersion(docs, 'one', id))
  const keep = (minute: number, code: string) => keepScriptVersion(docs, 'one', { at: minute * MINUTE_MS, code })
  return { docs, keep, codes }
}

test('while its user types, a text for each five minutes stays, and whatever stood for long', () => {
  const { docs, keep, codes } = openVersions()
  // Minute 6 leaves the text of 5, because 5 - 0 is not below the five minutes. Minute 7 replaces
  // that of 6, because 6 - 5 and 7 - 6 both are.
  for (let minute = 0; minute <= 12; minute++) keep(minute, `typed ${minute}`)
  keep(100, 'after lunch')
  expect(codes()).toEqual(['after lunch', 'typed 12', 'typed 10', 'typed 5', 'typed 0'])
  const textAt = (minute: number) =>
    findScriptVersion(docs, 'one', scriptVersionAt(docs, 'one', minute * MINUTE_MS)!.id)
  // At 99 the text of 12 still stood, and -1 comes before them all, so it gets the oldest.
  expect([99, 11, -1].map(textAt)).toEqual(['typed 12', 'typed 10', 'typed 0'])
})

test('the newest twenty texts stay, as far as they have room', () => {
  const { keep, codes } = openVersions()
  for (let hour = 0; hour < 30; hour++) keep(hour * 60, `${hour}`)
  expect(codes()).toHaveLength(20)
  // Three such texts take 2,100,000 bytes, just over the limit of 2,097,152, so two stay and the
  // older short ones go first.
  for (let hour = 30; hour < 35; hour++) keep(hour * 60, 'x'.repeat(700_000))
  expect(codes()).toHaveLength(2)
})
