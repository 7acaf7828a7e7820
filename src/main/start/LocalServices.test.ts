import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { reservePorts } from '#local-services/http/reservePorts.testing.ts'
import { LocalServices } from './LocalServices.ts'

/** Services that answer every address, and note each of their starts. */
const SCRIPT = `
  const { createServer } = require('node:http')
  require('node:fs').appendFileSync(__dirname + '/starts', process.pid + ' ')
  for (const port of PORTS) createServer((_, response) => response.end('{}')).listen(port, '127.0.0.1')`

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
  })
  const starts = () => readFileSync(join(folder, 'starts'), 'utf8').trim().split(' ').map(Number)
  onTestFinished(() => {
    services.stop()
    ports.release()
    rmSync(folder, { recursive: true })
  })
  return { services, script, starts }
}

test('services that run already are used, and own ones come back when they end', async () => {
  const { services, starts } = await createServices()
  await services.start()
  await services.start()
  const [first] = starts()
  expect(starts()).toEqual([first])

  process.kill(first!, 'SIGKILL')
  await expect.poll(() => starts().length).toBe(2)
})

test.each(['process.exit(1)', 'process.kill(process.pid)'])(
  'services that end at once by %s are reported',
  async (end) => {
    const { services, script } = await createServices()
    writeFileSync(script, end)
    await expect(services.start()).rejects.toThrow('did not start')
  },
)
