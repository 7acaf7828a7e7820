import { cpSync, existsSync, mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build, type Plugin } from 'vite'
import { beforeAll, inject, vi } from 'vitest'
import type { Edition } from '#packages/core/markets/parseEdition.ts'

const BUILD_POLL_MS = 100

const addProbe = (file: string): Plugin => ({
  name: 'probe',
  transformIndexHtml: {
    order: 'pre',
    handler: () => [{ tag: 'script', attrs: { type: 'module', src: `/e2e/harness/${file}` }, injectTo: 'body' }],
  },
})

/**
 * Makes the product with a probe of this folder in its page, for the tests of the calling file. Returns the working
 * folder to hand to `OwnStage.open`, which is the file's own to change. The product that users get has no probe.
 */
export function buildProbedProduct(probeFile = 'probe.ts', edition?: Edition): string {
  const workingFolder = mkdtempSync(join(tmpdir(), 'kestrune-probed-'))
  beforeAll(async () => {
    const pageFolder = join(workingFolder, 'dist/page')
    const build = async (outDir: string) => {
      // A build in a test would otherwise take the libraries' larger and slower code for developers.
      vi.stubEnv('NODE_ENV', 'production')
      await buildProbedPage(outDir, probeFile, edition)
      vi.unstubAllEnvs()
    }
    const runFolder = inject('probedPages')
    if (runFolder) {
      const shared = await buildOnce(join(runFolder, `${edition ?? 'default'}-${probeFile}`), build)
      cpSync(shared, pageFolder, { recursive: true, filter: () => true })
    } else await build(pageFolder)
    // The desktop program looks for the first beside the page, and the agent for the second.
    for (const folder of ['dist/bridge', 'dist/classifier']) symlinkSync(resolve(folder), join(workingFolder, folder))
    return () => rmSync(workingFolder, { recursive: true })
  })
  return workingFolder
}

/**
 * Several test files ask for the same page, and each build keeps the cores busy for half a minute. The first test process
 * that makes the folder builds the page in it, and the others wait. A rename tells them, so that none sees half a page.
 */
async function buildOnce(folder: string, build: (outDir: string) => Promise<void>): Promise<string> {
  const [built, failed] = [join(folder, 'page'), join(folder, 'failed')]
  try {
    mkdirSync(folder)
  } catch (error) {
    if (!existsSync(folder)) throw error
    while (!existsSync(built) && !existsSync(failed)) await wait(BUILD_POLL_MS)
    if (existsSync(failed)) throw new Error('Another test file has failed to build the same page.')
    return built
  }
  try {
    await build(join(folder, 'unfinished'))
    renameSync(join(folder, 'unfinished'), built)
  } catch (error) {
    mkdirSync(failed)
    throw error
  }
  return built
}

export async function buildProbedPage(outDir: string, probeFile = 'probe.ts', edition?: Edition): Promise<void> {
  await build({
    logLevel: 'error',
    define: edition && { KESTRUNE_EDITION: JSON.stringify(edition) },
    plugins: [addProbe(probeFile)],
    environments: { client: { build: { outDir } } },
  })
}
