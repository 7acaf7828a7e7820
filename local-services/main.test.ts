/*
 * Builds the services once, then runs the built program as a child process for each test, with its
 * own ports and its own data folder. The test holds the other end of an IPC channel. Cutting that
 * channel is how a starter lets go, and the child must then exit by itself with code 0.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { reservePorts } from './http/reservePorts.testing.ts'
import { removeDataFolder } from './services.testing.ts'

/** In a process of its own, because a build changes the environment. The packages must be found from the folder. */
const built = mkdtempSync(join('dist', 'services-'))
const BUILD = `
  import { build } from 'vite'
  const ssr = { build: { outDir: ${JSON.stringify(built)}, rolldownOptions: { input: { services: 'local-services/main.ts' } } } }
  await build({ logLevel: 'error', build: { ssr: true, copyPublicDir: false }, environments: { ssr } })`
execFileSync(process.execPath, ['--input-type=module', '--eval', BUILD])
afterAll(() => rmSync(built, { recursive: true }))

async function spawnServices() {
  const folder = mkdtempSync(join(tmpdir(), 'kestrune-'))
  const ports = await reservePorts()
  const env = {
    ...process.env,
    KESTRUNE_PAGE_PORT: String(ports.pagePort),
    KESTRUNE_DATA_PORT: String(ports.dataPort),
    KESTRUNE_DATA_DIR: folder,
  }
  const services = spawn(process.execPath, [join(built, 'services.js')], {
    env,
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  // The process goes first, because it may hold the ports and write to the folder until it has
  // exited. When `kill` reaches no process, no exit is awaited.
  onTestFinished(async () => {
    if (services.exitCode === null && services.kill('SIGKILL')) await once(services, 'exit')
    ports.release()
    removeDataFolder(folder)
  })
  return { services, ports, folder }
}

test('the services go on when nobody reads their log any more, and close in order when their starter lets go', async () => {
  const { services, ports, folder } = await spawnServices()
  await once(services.stdout!, 'readable')
  services.stdout!.destroy()
  services.stderr!.destroy()

  // Each code is printed.
  const sendCode = async (target: string) => {
    const body = JSON.stringify({ target, purpose: 'register' })
    const headers = { 'Content-Type': 'application/json' }
    const address = `http://127.0.0.1:${ports.pagePort}${OPERATIONS_ROUTES.sendCode}`
    return (await fetch(address, { method: 'POST', headers, body })).status
  }
  expect([await sendCode('ada@example.com'), await sendCode('bob@example.com')]).toEqual([200, 200])

  services.disconnect()
  // The pair is exit code and signal. A process ended by a signal would give null as its code.
  expect(await once(services, 'exit')).toEqual([0, null])
  // A missing write-ahead log counts as 0, like an empty one. Any bytes left in it would mean that
  // the database was not closed in order.
  expect(statSync(join(folder, 'operations.db-wal'), { throwIfNoEntry: false })?.size ?? 0).toBe(0)
})

test('the services also end when their starter lets go before they have started', async () => {
  const { services } = await spawnServices()
  // This comes right after the spawn, so the channel can be gone before the child listens for
  // `disconnect`.
  services.disconnect()
  expect(await once(services, 'exit')).toEqual([0, null])
})
