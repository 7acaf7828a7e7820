// Runs the bench files, one at a time: *.bench.ts in Node, *.bench.tsx in the browser. With folder names, only those.
// Each is bundled first, because a test runner's module loading makes every imported call several times slower.
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { build, preview } from 'vite'
import { findBrowser } from './browser.js'
import { isWithin, listSources, namedPaths, refuse } from './sources.js'
import trainClassifiers from './trainClassifiers.js'

/** An isolated page gets a clock of 5 µs instead of 100 µs. */
const ISOLATION = { 'Cross-Origin-Opener-Policy': 'same-origin', 'Cross-Origin-Embedder-Policy': 'require-corp' }
const PAGE = '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="/style.css"><body>'

const paths = namedPaths()
const benches = listSources().filter((file) => /\.bench\.tsx?$/.test(file) && isWithin(file, paths))
if (benches.length === 0) refuse('There are no benches in the folders named.')
mkdirSync('dist', { recursive: true })
await trainClassifiers()
for (const file of benches) {
  console.log(`\n${file}`)
  const outDir = mkdtempSync('dist/bench-')
  try {
    await (file.endsWith('x') ? runInBrowser(file, outDir) : runInNode(file, outDir))
  } catch (error) {
    console.error(error)
    process.exitCode = 1
  } finally {
    rmSync(outDir, { recursive: true })
  }
}

async function runInNode(/** @type {string} */ file, /** @type {string} */ outDir) {
  await bundle(file, outDir, 'ssr')
  const { status } = spawnSync(process.execPath, ['--expose-gc', join(outDir, 'bench.js')], { stdio: 'inherit' })
  if (status !== 0) process.exitCode = 1
}

async function runInBrowser(/** @type {string} */ file, /** @type {string} */ outDir) {
  await bundle(file, outDir, 'client')
  writeFileSync(join(outDir, 'index.html'), PAGE)
  const server = await preview({
    configFile: false,
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0, headers: ISOLATION },
  })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } })
    page.on('console', (message) => message.type() === 'log' && console.log(message.text()))
    await page.goto(server.resolvedUrls?.local[0] ?? '')
    await page.evaluate('import("/bench.js").then(() => undefined)')
  } finally {
    await browser.close()
    await server.close()
  }
}

function bundle(
  /** @type {string} */ input,
  /** @type {string} */ outDir,
  /** @type {'client' | 'ssr'} */ environment,
) {
  const assetFileNames = (/** @type {{ names: string[] }} */ { names }) =>
    names[0]?.endsWith('.css') ? 'style.css' : 'assets/[name]-[hash][extname]'
  // The bench takes the place of the services. Their threads are built with it, and are found by their names.
  const entryFileNames = (/** @type {{ name: string }} */ { name }) => (name === 'services' ? 'bench.js' : '[name].js')
  // The page's groups of files would put the bench into a file that its own late parts import, and wait for it for ever.
  const output = { entryFileNames, assetFileNames, codeSplitting: true }
  const options = {
    outDir,
    minify: false,
    cssCodeSplit: false,
    rolldownOptions: { input: { services: input }, output },
  }
  return build({
    logLevel: 'error',
    build: { ssr: environment === 'ssr' },
    environments: { [environment]: { build: options } },
  })
}
