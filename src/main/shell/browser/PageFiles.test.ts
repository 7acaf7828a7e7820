/*
 * Reads paths from a small page folder on disk and checks which get a file, which get the page and
 * which fail.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { PageFiles } from './PageFiles.ts'

function createFiles() {
  const root = mkdtempSync(join(tmpdir(), 'kestrune-page-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const folder = join(root, 'page')
  mkdirSync(join(folder, 'assets'), { recursive: true })
  writeFileSync(join(folder, 'index.html'), '<!doctype html><head><title>The page</title>')
  writeFileSync(join(folder, 'assets', 'start.js'), 'start()')
  // This lies beside the page folder, not in it, so a path that climbs out would reach it.
  writeFileSync(join(root, 'secret.txt'), 'secret')
  return new PageFiles(folder)
}

// A path without an extension gets the page, while a missing script gets 404. "/%2e%2e/secret.txt"
// decodes to "/../secret.txt", which resolves outside the folder and so also ends at the page.
test.each([
  { path: '/', status: 200, type: 'text/html; charset=utf-8', text: 'The page' },
  { path: '/charts/600519', status: 200, type: 'text/html; charset=utf-8', text: 'The page' },
  { path: '/assets/start.js', status: 200, type: 'text/javascript; charset=utf-8', text: 'start()' },
  { path: '/assets/gone.js', status: 404, type: 'text/plain', text: 'no such file' },
  { path: '/%2e%2e/secret.txt', status: 200, type: 'text/html; charset=utf-8', text: 'The page' },
])('$path', async ({ path, status, type, text }) => {
  const answer = await createFiles().read(path)
  expect({ status: answer.status, type: answer.headers['Content-Type'] }).toEqual({ status, type })
  expect(answer.body.toString()).toContain(text)
})

test('the page carries the policy and what the host tells it', async () => {
  const files = createFiles()
  files.policy = "default-src 'self'"
  files.meta = { note: 'a "b" <c>' }
  // Though it has an extension, the entry file takes the page's route, the only one that inserts
  // the meta elements.
  const { headers, body } = await files.read('/index.html')
  expect(headers['Content-Security-Policy']).toBe("default-src 'self'")
  expect(body.toString()).toContain('<head><meta name="note" content="a &#34;b&#34; &#60;c>">')
})
