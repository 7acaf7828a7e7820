/*
 * Restarts the services on data folders in various states and checks what they make of them. Each
 * test stops the running services, changes or replaces files while nothing holds them open, and
 * starts again on the same folder. A stored older folder must open with its content, a database
 * file must do without the files beside it, and a spoiled one must end the start with a helpful
 * error.
 */
import { copyFileSync, cpSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import type { SessionTokens } from '#packages/core/wire/accounts.ts'
import { COMMUNITY_ROOT, type CommunityScript } from '#packages/core/wire/community.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { hashAsProduct } from '#tools/testing/quickPasswords.ts'
import expected from './firstVersion/export.json' with { type: 'json' }

/** Written by the services before their files bore a version, with one account that has something of every kind. */
const FIRST_VERSION = {
  folder: fileURLToPath(new URL('firstVersion', import.meta.url)),
  writtenMs: Date.parse('2026-12-27T07:55:09Z'),
  marketMs: Date.parse('2026-03-02T11:20:00+08:00'),
  username: 'ada',
  password: 'first-1815',
  refreshToken: '51114ae8-7b2b-4c67-832a-c99c608a9bd2.0QwoD7MZ_IwvDJNysizIRzFZCVGGBmZrjI6GDX6vOvI',
  webhookSecret: 'hush-hush',
}

test('the data folder of the first version opens with everything in it', async () => {
  hashAsProduct()
  const { folder, writtenMs, marketMs, username, password, refreshToken, webhookSecret } = FIRST_VERSION
  const services = await startTestServices()
  await services.stop()
  // The copy overwrites files of the same name from the first start, so the services must be down
  // by now.
  cpSync(folder, services.settings.dataFolder, { recursive: true, filter: () => true })
  services.clock.set({ startMs: marketMs, speed: 0 })
  // Both times are set before the restart, so that stored expiry times are not judged by today's
  // date.
  services.surroundings.now = () => writtenMs
  await services.restart()

  const { token } = await services.call<SessionTokens>(ROUTES.refresh, { body: { refreshToken } })
  // `toMatchObject` lets the export hold additional fields, but a missing or changed one fails.
  expect(await services.call(ROUTES.dataExport, { token, method: 'POST' })).toMatchObject(expected)
  // This also checks the stored password hash, and gives the id with which the sealed secret is
  // opened below.
  const { id } = await services.signIn({ username, password })
  const { alerts, database, documentsOf, images } = services.operations
  const { handle } = database.get<{ handle: string }>('SELECT handle FROM sealedSecrets')!
  expect(alerts.secrets.open(id, handle)).toBe(webhookSecret)
  for (const { key } of expected.images) {
    expect((await services.ask(images.addressOf(documentsOf(id), key)!)).status).toBe(200)
  }
  const [script] = await services.call<CommunityScript[]>(`${COMMUNITY_ROOT}/my/scripts`, { token })
  expect(await services.call(`${COMMUNITY_ROOT}/scripts/${script!.id}`, { token })).toMatchObject({
    title: 'Cross',
    comments: [{ content: 'Works well' }],
  })
})

test.skipIf(process.platform === 'win32')(
  'after an orderly stop, the database file alone holds everything',
  async () => {
    const services = await startTestServices()
    const account = await services.register()
    const file = join(services.settings.dataFolder, 'operations.db')
    await services.stop()
    // The checkpoint in `dispose` truncates the log, and closing may remove it, so a missing file
    // counts as 0 bytes.
    expect(statSync(`${file}-wal`, { throwIfNoEntry: false })?.size ?? 0).toBe(0)
    copyFileSync(file, `${file}.copy`)
    // Only the copy is put back. An account that was still in the log would be lost here, and the
    // sign-in below would fail.
    for (const ending of ['', '-wal', '-shm']) rmSync(file + ending, { force: true })
    copyFileSync(`${file}.copy`, file)
    await services.restart()
    await services.signIn(account)
  },
)

// The first case overwrites the SQLite header, which `Database` reports as damage, with the advice
// to restore a copy. The second leaves a readable file whose `user_version` is 99, above the
// `TABLES_VERSION` of 1, so `prepareTables` throws.
test.each([
  { name: 'damaged', spoil: (file: Buffer) => file.fill('x', 0, 5000), error: /operations\.db is damaged\. .*copy/ },
  {
    name: 'written by a newer version',
    // The version stands at byte 60 of an SQLite file.
    spoil: (file: Buffer) => file.writeUInt32BE(99, 60),
    error: /operations\.db was written by a newer version/,
  },
])('a database that is $name ends the start with what can be done', async ({ spoil, error }) => {
  const services = await startTestServices()
  const file = join(services.settings.dataFolder, 'operations.db')
  // The stop also moves the log into the file. Otherwise SQLite could take the first page from the
  // log and miss the bytes spoiled here.
  await services.stop()
  const content = readFileSync(file)
  spoil(content)
  writeFileSync(file, content)
  await expect(services.restart()).rejects.toThrow(error)
})
