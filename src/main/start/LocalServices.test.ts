/*
 * Runs small HTTP services as real processes and checks how `LocalServices` uses, replaces and
 * reports them. Each start of the working script adds its process number to the file `starts`,
 * which tells both how often it started and which process to signal. The tests kill or silence a
 * process, or rewrite the script, and then poll, as the replacement comes in the background.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { reservePorts } from '#local-services/http/reservePorts.testing.ts'
import { LocalServices } from './LocalServices.ts'

/** Services that answer every address until SIGUSR2, and note each of their starts. */
const SCRIPT = `
  const { createServer } = require('node:http')
  require('node:fs').appendFileSync(__dirname + '/starts', process.pid + ' ')
  const servers = PORTS.map((port) => createServer((_, response) => response.end('{}')).listen(port, '127.0.0.1'))
  process.on('disconnect', () => process.exit())
  process.on('SIGUSR2', () => servers.forEach((server) => server.close(server.closeAllConnections())))`

async function createServices() {
  const folder = mkdtempSync(join(tmpdir(), 'kestrune-services-'))
  const ports = await reservePorts()
  const { pagePort, dataPort } = ports
  const script = join(folder, 'services.cjs')
  writeFileSync(script, SCRIPT.replace('PORTS', JSON.stringify([pagePort, dataPort])))
  const services = new LocalServices({
    operationsOrigin: `http://127.0.0.1:${pagePort}`,
    dataOrigin: `http://127.0.0.1:${dataPort}`,
    script,
    lookIntervalMs: 50,
  })
  // "12 34 " becomes [12, 34]. Before the first start there is no file, and this throws.
  const starts = () => readFileSync(join(folder, 'starts'), 'utf8').trim().split(' ').map(Number)
  // Rejects until both ports answer, which makes it fit for polling.
  const ask = () => Promise.all([pagePort, dataPort].map((port) => fetch(`http://127.0.0.1:${port}`)))
  onTestFinished(async () => {
    await services.stop()
    ports.release()
    rmSync(folder, { recursive: true })
  })
  return { services, script, starts, ask }
}

test('services that run already are used, and own ones take their place as often as they end', async () => {
  const { services, script, starts, ask } = await createServices()
  // This process has no IPC channel, so `disconnect` never reaches it and it lives until it is
  // killed.
  const others = spawn(process.execPath, [script], { stdio: 'inherit' })
  onTestFinished(() => void others.kill())
  await expect.poll(ask).toHaveLength(2)
  await services.start()
  expect(starts()).toEqual([others.pid])

  const working = readFileSync(script, 'utf8')
  // For a while each start fails at once, and leaves no note. The wait below lasts ten times
  // `lookIntervalMs`, and the restored script then shows that the attempts went on.
  writeFileSync(script, 'process.exit(1)')
  others.kill('SIGKILL')
  await new Promise((resolve) => setTimeout(resolve, 500))
  writeFileSync(script, working)
  await expect.poll(() => starts().length).toBe(2)
  process.kill(starts()[1]!, 'SIGKILL')
  await expect.poll(() => starts().length).toBe(3)
})

test.skipIf(process.platform === 'win32')(
  'an own process that answers nobody any more ends before another takes its place',
  async () => {
    const { services, starts } = await createServices()
    await services.start()
    const [silent] = starts()
    // The script handles this signal by closing its servers, so the signal itself doesn't end the
    // process.
    process.kill(silent!, 'SIGUSR2')
    await expect.poll(() => starts().length).toBe(2)
    // Signal 0 only asks whether the process exists, and `ESRCH` says that it doesn't.
    expect(() => process.kill(silent!, 0)).toThrow('ESRCH')
  },
)

// One script ends with an exit code, the other by a signal to itself, and both must count as a
// failed start.
test.each(['process.exit(1)', 'process.kill(process.pid)'])(
  'services that end at once by %s are reported',
  async (end) => {
    const { services, script } = await createServices()
    writeFileSync(script, end)
    await expect(services.start()).rejects.toThrow('did not start')
  },
)
