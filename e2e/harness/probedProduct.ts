import { mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { build, type Plugin } from 'vite'
import { beforeAll, vi } from 'vitest'
import type { Edition } from '#packages/core/markets/parseEdition.ts'

const addProbe = (file: string): Plugin => ({
  name: 'probe',
  transformIndexHtml: {
    order: 'pre',
    handler: () => [{ tag: 'script', attrs: { type: 'module', src: `/e2e/harness/${file}` }, injectTo: 'body' }],
  },
})

/**
 * Builds the product with a probe of this folder in its page, for the tests of the calling file. Returns the working folder to hand
 * to `OwnStage.open`. The product that users get has no probe.
 */
export function buildProbedProduct(probeFile?: string, edition?: Edition): string {
  const workingFolder = mkdtempSync(join(tmpdir(), 'kestrune-probed-'))
  beforeAll(async () => {
    // A build in a test would otherwise take the libraries' larger and slower code for developers.
    vi.stubEnv('NODE_ENV', 'production')
    await buildProbedPage(join(workingFolder, 'dist/page'), probeFile, edition)
    vi.unstubAllEnvs()
    // The desktop program looks for the first beside the page, and the agent for the second.
    for (const folder of ['dist/bridge', 'dist/classifier']) symlinkSync(resolve(folder), join(workingFolder, folder))
    return () => rmSync(workingFolder, { recursive: true })
  })
  return workingFolder
}

export async function buildProbedPage(outDir: string, probeFile = 'probe.ts', edition?: Edition): Promise<void> {
  await build({
    logLevel: 'error',
    define: edition && { KESTRUNE_EDITION: JSON.stringify(edition) },
    plugins: [addProbe(probeFile)],
    environments: { client: { build: { outDir } } },
  })
}
