/*
 * Runs `startServices` for real and talks to both services over HTTP on this machine. One pair of
 * services starts before the tests and is shared by them, so its ports, data folder and lock stay
 * in use throughout. Tests about failed starts rely on that, while tests that need other settings
 * or another folder start services of their own.
 */
import { once } from 'node:events'
import { chmodSync, mkdirSync, mkdtempSync, statSync, writeFileSync } from 'node:fs'
import { get, type IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { readSettings, type Settings } from './readSettings.ts'
import { removeDataFolder, startTestServices } from './services.testing.ts'
import { startServices, type RunningServices } from './startServices.ts'

/**
 * The space and the non-ASCII characters carry into the data and page paths, so the shared
 * services must cope with both.
 */
const folder = mkdtempSync(join(tmpdir(), '工作 区-'))
/**
 * Port 0 lets the system pick free ports, so tests read the real ones from the origins.
 * `pageFolder` must follow the spread to win over the value from `readSettings`.
 */
const settings: Settings = {
  ...readSettings({ KESTRUNE_PAGE_PORT: '0', KESTRUNE_DATA_PORT: '0', KESTRUNE_DATA_DIR: join(folder, 'data') }),
  pageFolder: join(folder, 'page'),
}
let services: RunningServices

beforeAll(async () => {
  mkdirSync(settings.pageFolder)
  writeFileSync(join(settings.pageFolder, 'index.html'), 'the page')
  // Lies beside the page folder, just where `/..%2fsecret.txt` would lead if it were decoded and
  // followed.
  writeFileSync(join(folder, 'secret.txt'), 'the secret')
  services = await startServices(settings)
})
afterAll(async () => {
  // Closing comes first, since it ends the use of the stored data and gives up the folder's lock
  // before the folder goes.
  await services.close()
  removeDataFolder(folder)
})

/** Sends a raw request, because `fetch` does not allow the paths and `Host` headers that an attacker can send. */
async function ask(origin: string, path: string, headers: Record<string, string> = {}) {
  // `once` rejects when the request emits `error`, so a failed connection fails the test instead
  // of hanging it.
  const [response] = (await once(get(origin, { path, headers }), 'response')) as [IncomingMessage]
  return { status: response.statusCode, body: await text(response) }
}

// Unknown screens get the page with 200, but missing assets and API routes get 404. Bodies are
// matched as substrings, so the JSON row gives only its beginning.
test.each([
  { path: '/', status: 200, body: 'the page' },
  { path: '/app/some/screen', status: 200, body: 'the page' },
  { path: '/..%2fsecret.txt', status: 200, body: 'the page' },
  { path: '/assets/gone.js', status: 404, body: 'NOT_FOUND' },
  { path: '/api/v1/nothing', status: 404, body: '{"success":false,"error":{"code":"NOT_FOUND"' },
])('$path answers $status', async ({ path, status, body }) => {
  expect(await ask(services.pageOrigin, path)).toEqual({ status, body: expect.stringContaining(body) })
})

// 404 means that the request passed the checks of its headers and merely found no route; 403 means
// that it was stopped before. A port in `Host` does not matter, but one in `Origin` does: 5173
// passes and 5174 does not.
test.each<[Record<string, string>, number]>([
  [{ Host: 'localhost:1' }, 404],
  [{ Host: 'thief.example' }, 403],
  [{ Host: '127.0.0.1.thief.example' }, 403],
  [{ Origin: 'http://localhost:5173' }, 404],
  [{ Origin: 'http://localhost:5174' }, 403],
  [{ Origin: 'https://thief.example' }, 403],
  [{ Origin: 'null' }, 403],
])('both services answer a request with %j by %i', async (headers, status) => {
  expect((await ask(services.pageOrigin, '/api/none', headers)).status).toBe(status)
  expect((await ask(services.dataOrigin, '/none', headers)).status).toBe(status)
})

// These requests carry no `Origin` unless the row adds one. The captcha then depends on
// `Sec-Fetch-Site`, while uploaded files and the page stay open to other sites: 404 only says that
// `gone.png` does not exist.
test.each<[string, Record<string, string>, number]>([
  [ROUTES.captcha, { 'Sec-Fetch-Site': 'cross-site' }, 403],
  [ROUTES.captcha, { 'Sec-Fetch-Site': 'same-origin' }, 200],
  // An allowed origin has a header of its own, and the desktop's pages are of another site.
  [ROUTES.captcha, { 'Sec-Fetch-Site': 'cross-site', Origin: 'http://localhost:5173' }, 200],
  [`${ROUTES.uploadedFiles}/gone.png`, { 'Sec-Fetch-Site': 'cross-site' }, 404],
  ['/', { 'Sec-Fetch-Site': 'cross-site' }, 200],
])('an image or a link to %s with %j gets %i', async (path, headers, status) => {
  expect((await ask(services.pageOrigin, path, headers)).status).toBe(status)
})

// The page's port is known only once its service listens, so `isPagePort` must look it up at each
// call.
test('the page may call the data service', async () => {
  expect((await ask(services.dataOrigin, '/none', { Origin: services.pageOrigin })).status).toBe(404)
})

test.each([
  ['pagePort', 'KESTRUNE_PAGE_PORT'],
  ['dataPort', 'KESTRUNE_DATA_PORT'],
])('a taken %s names its setting', async (setting, name) => {
  // The shared page service holds this port. For `dataPort`, the new page service is already
  // listening when the second port fails, so this row also goes through the cleanup in
  // `startServices`.
  const port = Number(new URL(services.pageOrigin).port)
  await expect(startServices({ ...settings, [setting]: port })).rejects.toThrow(
    new RegExp(`Port ${port} is taken\\..* ${name}`),
  )
})

test('the data service accepts the tokens of live sessions only, and faults only when the settings say so', async () => {
  const { hasFaultRoute } = readSettings({ KESTRUNE_DATA_FAULTS: '1' })
  const opened = await startTestServices({ hasFaultRoute })
  const { token } = await opened.register()
  const post = async ({ dataOrigin }: { dataOrigin: string }, path: string, bearer: string) => {
    const headers = { Authorization: `Bearer ${bearer}` }
    return (await fetch(dataOrigin + path, { method: 'POST', headers, body: '{"instrumentIds":[]}' })).status
  }
  // The last token is live, but in `opened`, and `services` has to refuse it like the malformed
  // ones.
  for (const bearer of ['', 'undefined', token]) expect(await post(services, '/v5/k/quotes', bearer)).toBe(401)
  expect(await post(services, '/faults', token)).toBe(404)
  expect(await post(opened, '/faults', token)).toBe(200)
  await opened.call(ROUTES.logout, { method: 'POST', token })
  // The same token passed two lines above; logging out at the operations service ends its use at
  // the data service too.
  expect(await post(opened, '/v5/k/quotes', token)).toBe(401)
})

// `parseInt` would read 80 from `80a`, so the whole text has to be checked.
test('a port that is no port names its setting', () => {
  expect(() => readSettings({ KESTRUNE_PAGE_PORT: '80a' })).toThrow('KESTRUNE_PAGE_PORT')
})

// On Linux, not even root can create a folder in `/sys`, so the test holds for any user.
test.skipIf(process.platform !== 'linux')('a data folder that nobody may write says what to do', async () => {
  const started = startServices({ ...settings, dataFolder: '/sys/kestrune' })
  await expect(started).rejects.toThrow(/^\/sys\/kestrune can't be written\. .* KESTRUNE_DATA_DIR/)
})

// Both ports are 0 and cause no clash, so the start gets as far as the lock and fails there.
test('services leave a folder alone that others run on', async () => {
  await expect(startServices(settings)).rejects.toThrow(`Other services are running on ${settings.dataFolder}.`)
})

test.skipIf(process.platform === 'win32')('services leave a shared folder its mode, and keep their files', async () => {
  const shared = join(folder, 'shared')
  mkdirSync(shared)
  // The mode that `mkdirSync` gives depends on the umask, so it is set explicitly.
  chmodSync(shared, 0o755)
  const others = await startServices({ ...settings, dataFolder: shared })
  await others.close()
  // The mask drops the file type bits: 0o100600 becomes 0o600.
  const modeOf = (path: string) => statSync(path).mode & 0o777
  expect([modeOf(shared), modeOf(join(shared, 'operations.db')), modeOf(join(shared, 'signing.key'))]).toEqual([
    0o755, 0o600, 0o600,
  ])
  // As a copy may be restored.
  chmodSync(join(shared, 'operations.db'), 0o644)
  // A later start has to narrow the mode of an existing database again, from 0o644 to 0o600.
  await (await startServices({ ...settings, dataFolder: shared })).close()
  expect(modeOf(join(shared, 'operations.db'))).toBe(0o600)
})
