// Runs once for all journeys: the built product on free ports, the showcase in both editions, and one browser.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { build, preview, type ProxyOptions } from 'vite'
import type { TestProject } from 'vitest/node'
import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { findBrowser } from '#tools/browser.js'
import { listSources } from '#tools/sources.js'
import { buildSettings } from '#vite.config.ts'
import { browserArgumentsFor, ServicesProcess, type ServicesAddress } from './ServicesProcess.ts'

export interface Stage extends ServicesAddress {
  browserEndpoint: string
  showcaseOrigins: Record<Edition, string>
}

declare module 'vitest' {
  interface ProvidedContext {
    stage: Stage
  }
}

export default async function setup(project: TestProject) {
  const [cn, global] = await Promise.all([serveShowcase('cn'), serveShowcase('global')])
  const product = new ServicesProcess({ KESTRUNE_DEV_PORT: cn.port })
  const address = await product.start()
  for (const showcase of [cn, global]) showcase.passApiTo(address.productOrigin)
  const browser = await chromium.launchServer({ executablePath: findBrowser(), args: browserArgumentsFor(address) })
  project.provide('stage', {
    ...address,
    browserEndpoint: browser.wsEndpoint(),
    showcaseOrigins: { cn: cn.origin, global: global.origin },
  })
  return () => Promise.all([browser, product, cn, global].map((running) => running.close()))
}

/** Bundled, since a journey opens many pages and each would otherwise ask for some hundred modules one by one. */
async function serveShowcase(edition: Edition) {
  const outDir = mkdtempSync(join(tmpdir(), 'kestrune-showcase-'))
  const input = listSources('showcase').filter((file) => file.endsWith('.html'))
  await build({
    logLevel: 'error',
    define: buildSettings(edition),
    environments: { client: { build: { outDir, minify: false, rolldownOptions: { input } } } },
  })
  // The services need this server's port before they start, so the proxy learns its target afterwards.
  let proxyOptions: ProxyOptions = {}
  const proxy: Record<string, ProxyOptions> = { '/api/': { configure: (_, options) => (proxyOptions = options) } }
  const server = await preview({ configFile: false, build: { outDir }, preview: { host: '127.0.0.1', port: 0, proxy } })
  const { origin, port } = new URL(server.resolvedUrls!.local[0]!)
  return {
    origin,
    port,
    passApiTo: (target: string) => (proxyOptions.target = target),
    async close() {
      await server.close()
      rmSync(outDir, { recursive: true })
    },
  }
}
