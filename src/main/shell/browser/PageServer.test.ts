import { get, type IncomingMessage } from 'node:http'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createFallbackIconBitmap } from '#src/main/appIcon.ts'
import { PageFiles } from './PageFiles.ts'
import { PageServer } from './PageServer.ts'

const FINAL = 'public, max-age=31536000, immutable'

test.each([
  { path: '/', host: 'kestrune.localhost', status: 200, caching: 'no-cache' },
  { path: '/assets/start-1a2b.js', host: 'kestrune.localhost', status: 200, caching: FINAL },
  { path: '/assets/gone.js', host: 'kestrune.localhost', status: 404, caching: 'no-cache' },
  { path: '/install/manifest.json', host: 'kestrune.localhost', status: 200, caching: 'no-cache' },
  { path: '/', host: 'site.example', status: 403, caching: undefined },
])('$path for $host: $status, cached as $caching', async ({ path, host, status, caching }) => {
  const folder = mkdtempSync(join(tmpdir(), 'kestrune-page-'))
  mkdirSync(join(folder, 'assets'))
  writeFileSync(join(folder, 'index.html'), '<!doctype html><head>')
  writeFileSync(join(folder, 'assets', 'start-1a2b.js'), '')
  const server = await PageServer.start(new PageFiles(folder), { name: 'Kestrune', icon: createFallbackIconBitmap })
  onTestFinished(() => {
    server.close()
    rmSync(folder, { recursive: true })
  })
  const port = server.resolverRule.match(/\d+$/)![0]
  const reply = await new Promise<IncomingMessage>((resolve) =>
    get({ host: '127.0.0.1', port, path, headers: { Host: host }, agent: false }, resolve),
  )
  reply.resume()
  expect({ status: reply.statusCode, caching: reply.headers['cache-control'] }).toEqual({ status, caching })
})
