/*
 * Starts the real server on a free port and sends it plain HTTP requests. The first table covers
 * who gets an answer and how long it may be cached, the second which bytes of a film come back.
 */
import { get, type IncomingMessage } from 'node:http'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { createFallbackIconBitmap } from '#src/main/appIcon.ts'
import { PageFiles } from './PageFiles.ts'
import { PageServer } from './PageServer.ts'

const FINAL = 'public, max-age=31536000, immutable'

/** Serves a page with one film, and returns what a request for a path gets. */
async function openPageServer() {
  const folder = mkdtempSync(join(tmpdir(), 'kestrune-page-'))
  mkdirSync(join(folder, 'assets'))
  writeFileSync(join(folder, 'index.html'), '<!doctype html><head>')
  writeFileSync(join(folder, 'assets', 'start-1a2b.js'), '')
  // Each digit equals its own offset, so a returned body shows directly which bytes were cut out.
  writeFileSync(join(folder, 'assets', 'film-3c4d.mp4'), '0123456789')
  const server = await PageServer.start(new PageFiles(folder), { name: 'Kestrune', icon: createFallbackIconBitmap })
  onTestFinished(() => {
    server.close()
    rmSync(folder, { recursive: true })
  })
  // The rule ends with the port, the only place where the server reveals it.
  const port = server.resolverRule.match(/\d+$/)![0]
  return (path: string, headers: Record<string, string>) =>
    new Promise<IncomingMessage>((resolve) => get({ host: '127.0.0.1', port, path, headers, agent: false }, resolve))
}

// Only a found file below "/assets/" is cached for good; a 404 there is not, or the browser could
// keep the failure. A foreign host or an unparsable path is turned away before any caching header
// is set.
test.each([
  { path: '/', host: 'kestrune.localhost', status: 200, caching: 'no-cache' },
  { path: '/assets/start-1a2b.js', host: 'kestrune.localhost', status: 200, caching: FINAL },
  { path: '/assets/gone.js', host: 'kestrune.localhost', status: 404, caching: 'no-cache' },
  { path: '/install/manifest.json', host: 'kestrune.localhost', status: 200, caching: 'no-cache' },
  { path: '/', host: 'site.example', status: 403, caching: undefined },
  { path: '//[', host: 'kestrune.localhost', status: 403, caching: undefined },
])('$path for $host: $status, cached as $caching', async ({ path, host, status, caching }) => {
  const request = await openPageServer()
  const reply = await request(path, { Host: host })
  // The body is not looked at here, but it must be drained for the response to finish.
  reply.resume()
  expect({ status: reply.statusCode, caching: reply.headers['cache-control'] }).toEqual({ status, caching })
})

// The last byte in a range is inclusive: "2-4" becomes offsets 2 to 5, end excluded. "-2" counts
// from the end, 10 - 2 = 8. "10-" starts at the length, so nothing is left and the answer is 416.
// Two parts don't match the pattern, so the whole film comes with 200.
test.each([
  { range: 'bytes=2-4', status: 206, body: '234', place: 'bytes 2-4/10' },
  { range: 'bytes=7-', status: 206, body: '789', place: 'bytes 7-9/10' },
  { range: 'bytes=-2', status: 206, body: '89', place: 'bytes 8-9/10' },
  { range: 'bytes=10-', status: 416, body: '', place: 'bytes */10' },
  { range: 'bytes=0-1,4-5', status: 200, body: '0123456789', place: undefined },
])('a film that is asked for "$range" is answered with $status', async ({ range, status, body, place }) => {
  const request = await openPageServer()
  const reply = await request('/assets/film-3c4d.mp4', { Host: 'kestrune.localhost', Range: range })
  expect({ status: reply.statusCode, body: await text(reply), place: reply.headers['content-range'] }).toEqual({
    status,
    body,
    place,
  })
})
