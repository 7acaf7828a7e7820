// Runs once for all journeys: the built product on free ports, the showcase in both editions, and one browser.
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { build, preview } from 'vite'
import type { TestProject } from 'vitest/node'
import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { findBrowser } from '#tools/browser.js'
import { listSources } from '#tools/sources.js'
import { buildSettings } from '#vite.config.ts'

export interface Stage {
  browserEndpoint: string
  productOrigin: string
  showcaseOrigins: Record<Edition, string>
}

declare module 'vitest' {
  interface ProvidedContext {
    stage: Stage
  }
}

const TOKEN = randomUUID()

export default async function setup(project: TestProject) {
  const [cn, global] = await Promise.all([serveShowcase('cn'), serveShowcase('global')])
  const product = await startProduct(cn.port)
  const browser = await chromium.launchServer({
    executablePath: findBrowser(),
    // The page knows the data service at port 8020 only, where a running `npm start` must not be disturbed.
    args: [`--host-resolver-rules=MAP 127.0.0.1:8020 ${new URL(product.dataOrigin).host}`],
  })
  project.provide('stage', {
    browserEndpoint: browser.wsEndpoint(),
    productOrigin: product.pageOrigin,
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
    define: { ...buildSettings(edition), 'import.meta.env.VITE_DEV_TOKEN': JSON.stringify(TOKEN) },
    environments: { client: { build: { outDir, minify: false, rolldownOptions: { input } } } },
  })
  const server = await preview({ configFile: false, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  const { origin, port } = new URL(server.resolvedUrls!.local[0]!)
  return {
    origin,
    port,
    async close() {
      await server.close()
      rmSync(outDir, { recursive: true })
    },
  }
}

async function startProduct(devPort: string) {
  const dataFolder = mkdtempSync(join(tmpdir(), 'kestrune-'))
  const settings = {
    KESTRUNE_PAGE_PORT: '0',
    KESTRUNE_DATA_PORT: '0',
    KESTRUNE_DEV_PORT: devPort,
    KESTRUNE_DATA_DIR: dataFolder,
    KESTRUNE_DEV_TOKEN: TOKEN,
  }
  const services = spawn(process.execPath, ['dist/node/services.js'], {
    env: { ...process.env, ...settings },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const ended = once(services, 'exit')
  const [greeting] = await Promise.race([once(services.stdout, 'data'), ended])
  const [pageOrigin, dataOrigin] = String(greeting).match(/http:\/\/[\d.:]+/g) ?? []
  if (!pageOrigin || !dataOrigin) throw new Error('The built services did not start. `npm test` builds them first.')
  return {
    pageOrigin,
    dataOrigin,
    async close() {
      services.kill()
      await ended
      rmSync(dataFolder, { recursive: true })
    },
  }
}
