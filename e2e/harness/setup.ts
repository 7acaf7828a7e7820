// Runs once for all journeys: the built product on free ports, the showcase in both editions, and one browser.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import type { TestProject } from 'vitest/node'
import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { BROWSER_START_TIMEOUT_MS, findBrowser } from '#tools/browser.js'
import { serveShowcase } from './serveShowcase.ts'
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
  const probedPages = mkdtempSync(join(tmpdir(), 'kestrune-probed-pages-'))
  // A run that is interrupted ends without the teardown below.
  process.once('exit', () => {
    product.abandon()
    rmSync(probedPages, { recursive: true, force: true, maxRetries: 10 })
  })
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
  project.provide('probedPages', probedPages)
  return async () => {
    await Promise.all([browser, product, cn, global].map((running) => running.close()))
    rmSync(probedPages, { recursive: true })
  }
}
