import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs'
import { join } from 'node:path'
import { build, preview } from 'vite'
import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { listSources } from '#tools/sources.js'
import { fingerprintOf } from '#tools/whenChanged.js'
import { buildSettings } from '#vite.config.ts'

const SHOWCASES = 'dist/showcase'
/** Journeys and what they share, but for this folder, which says how to bundle. */
const NOT_IN_THE_SHOWCASE = /^e2e\/(?!harness\/)|\.test\.tsx?$|\.md$/
/** A bundle that no run has begun with for so long is in no one's use. */
const LONGEST_RUN_MS = 3 * 60 * 60_000

/**
 * Bundled, since a journey opens many pages and each would otherwise ask for some hundred modules one by one. The bundle
 * stays for later runs, which mostly begin with the same sources. Runs that begin at once share the first that is done.
 */
export async function serveShowcase(edition: Edition) {
  const files = listSources().filter((file) => !NOT_IN_THE_SHOWCASE.test(file))
  const outDir = join(SHOWCASES, `${edition}-${fingerprintOf(files.flatMap((file) => [file, readFileSync(file)]))}`)
  if (!existsSync(outDir)) {
    mkdirSync(SHOWCASES, { recursive: true })
    for (const old of readdirSync(SHOWCASES).map((name) => join(SHOWCASES, name))) {
      const lastUse = statSync(old, { throwIfNoEntry: false })?.mtimeMs
      if (lastUse && lastUse < Date.now() - LONGEST_RUN_MS) rmSync(old, { recursive: true, force: true })
    }
    const unfinished = mkdtempSync(`${outDir}-`)
    await build({
      logLevel: 'error',
      define: buildSettings(edition),
      // Each page is one of many here, and must not run what another begins with.
      environments: {
        client: {
          build: {
            outDir: unfinished,
            minify: false,
            rolldownOptions: {
              input: files.filter((file) => /^showcase\/.*\.html$/.test(file)),
              output: { codeSplitting: true },
            },
          },
        },
      },
    })
    try {
      renameSync(unfinished, outDir)
    } catch (error) {
      if (!existsSync(outDir)) throw error
      rmSync(unfinished, { recursive: true })
    }
  }
  utimesSync(outDir, new Date(), new Date())
  const server = await preview({ configFile: false, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  return {
    origin: new URL(server.resolvedUrls!.local[0]!).origin,
    close: () => server.close(),
  }
}
