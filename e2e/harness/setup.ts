// Runs once for all journeys: the built product on free ports, the showcase in both editions, and one browser.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { build, preview } from 'vite'
import type { TestProject } from 'vitest/node'
import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { BROWSER_START_TIMEOUT_MS, findBrowser } from '#tools/browser.js'
import { listSources } from '#tools/sources.js'
import { whenChanged } from '#tools/whenChanged.js'
import { buildSettings } from '#vite.config.ts'
import { browserArgumentsFor, ServicesProcess, type ServicesAddress } from './ServicesProcess.ts'

export interface Stage extends ServicesAddress {
  browserEndpoint: string
  showcaseOrigins: Record<Edition, string>
}

declare module 'vitest' {
  interface ProvidedContext {
    stage: Stage
    /** The folder in which the test files share what `probedProduct.ts` builds. Runs without a stage have none. */
    probedPages?: string
  }
}

export default async function setup(project: TestProject) {
  const product = new ServicesProcess()
  const [address, cn, global] = await Promise.all([product.start(), serveShowcase('cn'), serveShowcase('global')])
  const browser = await chromium.launchServer({
    executablePath: findBrowser(),
    args: browserArgumentsFor(address),
    timeout: BROWSER_START_TIMEOUT_MS,
  })
  project.provide('stage', {
    ...address,
    browserEndpoint: browser.wsEndpoint(),
    showcaseOrigins: { cn: cn.origin, global: global.origin },
  })
  const probedPages = mkdtempSync(join(tmpdir(), 'kestrune-probed-pages-'))
  project.provide('probedPages', probedPages)
  return async () => {
    await Promise.all([browser, product, cn, global].map((running) => running.close()))
    rmSync(probedPages, { recursive: true })
  }
}

/**
 * Bundled, since a journey opens many pages and each would otherwise ask for some hundred modules one by one. The bundle
 * stays for later runs, which mostly begin with the same sources.
 */
async function serveShowcase(edition: Edition) {
  const outDir = `dist/showcase/${edition}`
  const files = listSources().filter((file) => !/\.test\.tsx?$|\.md$/.test(file))
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  const inputs = [JSON.stringify(settings), ...files.flatMap((file) => [file, readFileSync(file)])]
  await whenChanged(`${outDir}/.built`, inputs, () =>
    build({
      logLevel: 'error',
      define: buildSettings(edition),
      // Each page is one of many here, and must not run what another begins with.
      environments: {
        client: {
          build: {
            outDir,
            minify: false,
            rolldownOptions: {
              input: files.filter((file) => /^showcase\/.*\.html$/.test(file)),
              output: { codeSplitting: true },
            },
          },
        },
      },
    }),
  )
  const server = await preview({ configFile: false, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  return {
    origin: new URL(server.resolvedUrls!.local[0]!).origin,
    close: () => server.close(),
  }
}
