import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, type Plugin } from 'vite'
import { beforeAll } from 'vitest'

const BUILD_TIMEOUT_MS = 120_000

const ADD_PROBE: Plugin = {
  name: 'probe',
  transformIndexHtml: {
    order: 'pre',
    handler: () => [{ tag: 'script', attrs: { type: 'module', src: '/e2e/harness/probe.ts' }, injectTo: 'body' }],
  },
}

/**
 * Builds the product with `probe.ts` in its page, for the tests of the calling file. Returns the working folder to hand
 * to `OwnStage.open`. The product that users get has no probe.
 */
export function buildProbedProduct(): string {
  const workingFolder = mkdtempSync(join(tmpdir(), 'kestrune-probed-'))
  beforeAll(async () => {
    await buildProbedPage(join(workingFolder, 'dist/page'))
    return () => rmSync(workingFolder, { recursive: true })
  }, BUILD_TIMEOUT_MS)
  return workingFolder
}

export async function buildProbedPage(outDir: string): Promise<void> {
  await build({ logLevel: 'error', plugins: [ADD_PROBE], environments: { client: { build: { outDir } } } })
}
