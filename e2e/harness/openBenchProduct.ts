import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { build } from 'vite'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { findBrowser } from '#tools/browser.js'
import { openBrowserSession, settleIn } from './accounts.ts'
import { buildProbedPage } from './probedProduct.ts'
import { browserArgumentsFor } from './ServicesProcess.ts'

/**
 * The built product and a browser, for a bench. The services run in the bench's own process, so that it can set their
 * clock. The page is built into a folder of its own, which may be built anew. With `probeFile` it holds that probe of
 * this folder.
 */
export async function openBenchProduct({ probeFile }: { probeFile?: string } = {}) {
  const pageFolder = mkdtempSync(join(tmpdir(), 'kestrune-bench-'))
  const services = await TestServices.open({ pageFolder })
  const address = { productOrigin: services.pageOrigin, dataOrigin: services.dataOrigin, outputFile: '' }
  const browser = await chromium.launch({ executablePath: findBrowser(), args: browserArgumentsFor(address) })
  if (probeFile) await buildProbedPage(pageFolder, probeFile)
  else await build({ logLevel: 'error', environments: { client: { build: { outDir: pageFolder } } } })
  return {
    pageFolder,
    services,
    browser,
    origin: services.pageOrigin,
    /** What a new browser context needs to be signed in as a new account, which `fill` furnishes first. */
    async signIn(fill?: (docs: Documents) => void) {
      const account = await settleIn(services, await services.register())
      fill?.(services.operations.documentsOf(account.id))
      const { cookies, localStorage } = await openBrowserSession(account, address)
      return { cookies, origins: [{ origin: address.productOrigin, localStorage }] }
    },
    /** What all pages have used since they opened, with their workers. */
    async rendererCpuSeconds() {
      const { processInfo } = await (await browser.newBrowserCDPSession()).send('SystemInfo.getProcessInfo')
      return processInfo.reduce((sum, { type, cpuTime }) => sum + (type === 'renderer' ? cpuTime : 0), 0)
    },
    async close() {
      await browser.close()
      await services.close()
      rmSync(pageFolder, { recursive: true })
    },
  }
}
