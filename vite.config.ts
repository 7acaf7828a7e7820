import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig, transformWithOxc, type Plugin, type Rolldown } from 'vite'
import manifest from './package.json' with { type: 'json' }
import { parseEdition, type Edition } from './packages/core/markets/parseEdition.ts'

const PINE_SOURCE_HASH = hashSources(new URL('./pine/', import.meta.url))

/** The constants that a build writes into the code, for pages, workers and Node processes alike. */
export function buildSettings(edition: Edition = parseEdition(process.env['KESTRUNE_EDITION'])) {
  return {
    KESTRUNE_EDITION: JSON.stringify(edition),
    KESTRUNE_VERSION: JSON.stringify(manifest.version),
    __PINE_ENGINE_SOURCE_SHA256__: JSON.stringify(PINE_SOURCE_HASH),
  }
}

/** Of a folder's product code, the same on every machine. */
function hashSources(folder: URL): string {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.(?:test|testing|bench))\.ts$/.test(file))
    .map((file) => file.replaceAll('\\', '/'))
    .toSorted()
  const hash = createHash('sha256')
  for (const file of files) hash.update(`${file}\n`).update(readFileSync(new URL(file, folder)))
  return hash.digest('hex')
}

/** Writes the service worker beside the page. It names the page's first script, so its text changes with each build. */
function serviceWorker(): Plugin {
  const source = new URL('./services/updates/serviceWorker.worker.ts', import.meta.url)
  return {
    name: 'service-worker',
    applyToEnvironment: ({ name }) => name === 'client',
    async generateBundle(_, bundle) {
      const entry = Object.values(bundle).find(
        (file) => file.type === 'chunk' && file.facadeModuleId?.endsWith('index.html'),
      )
      const { code } = await transformWithOxc(readFileSync(source, 'utf8'), 'sw.ts')
      // It runs as a classic script, in which the empty export that marks a module is an error.
      const script = `const KESTRUNE_ENTRY = '/${entry?.fileName}'\n${code.replace('export {};', '')}`
      this.emitFile({ type: 'asset', fileName: 'sw.js', source: script })
    },
  }
}

const CHART_WORKER = fileURLToPath(new URL('./chart/worker/chart.worker.ts', import.meta.url))
const CHART_WORKER_ADDRESS = "new URL('./chart.worker.ts', import.meta.url)"

/**
 * Page and render worker run the same chart engine, and the first bars need both. Vite bundles a worker by itself, with
 * its own copy of everything. As an entry of the page's build, this worker shares the page's files instead, so that the
 * browser loads the engine once.
 */
function sharedChartWorker(): Plugin {
  return {
    name: 'shared-chart-worker',
    apply: 'build',
    enforce: 'pre',
    applyToEnvironment: ({ name }) => name === 'client',
    transform(code, id) {
      if (id === '\0vite/preload-helper.js') return withoutDocument(code)
      if (!code.includes(CHART_WORKER_ADDRESS)) return undefined
      const file = this.emitFile({ type: 'chunk', id: CHART_WORKER, name: 'chart.worker' })
      return code.replace(CHART_WORKER_ADDRESS, `import.meta.ROLLUP_FILE_URL_${file}`)
    },
  }
}

/** Vite's helper preloads what a late file imports, through the document. A worker has none, and goes without. */
function withoutDocument(helper: string): string {
  const code = helper
    .replace('deps && deps.length > 0', "deps && deps.length > 0 && typeof document !== 'undefined'")
    .replace('window.dispatchEvent', 'globalThis.dispatchEvent')
  if (!/typeof document[^]+globalThis\.dispatchEvent/.test(code)) throw new Error('Vite has another preload helper.')
  return code
}

/** With the query that `chart.worker.ts` puts on its texts. */
const WORKER_TEXT = /([\w-]+)\.ts\?chart$/
/** Larger modules keep files of their own, or a screen would load much that it doesn't need. */
const MAX_JOINED_BYTES = 3000

/**
 * Left to itself, the bundler writes a file for each icon, hook and text that several late screens share, and a phone on
 * a weak line waits for every one of a hundred. These groups join them. Each takes along what its modules import.
 *
 * The chart's worker has no document, so nothing that it loads, now or later, may lie in a file with the page's code.
 */
const FILE_GROUPS: Rolldown.CodeSplittingGroup[] = [
  {
    debugName: 'engine',
    name: (id, context) => (usesOfWorker(context).atStart.has(id) ? 'engine' : null),
    priority: 3,
  },
  {
    debugName: 'painters',
    name: (id, context) => (isOfWorker(id, context) && !WORKER_TEXT.test(id) ? 'painters' : null),
    minShareCount: 2,
    maxModuleSize: MAX_JOINED_BYTES,
    priority: 2,
  },
  {
    debugName: 'texts',
    name: (id) => WORKER_TEXT.exec(id)?.[1]?.replace(/^/, 'texts-') ?? null,
    priority: 2,
  },
  { debugName: 'start', name: pageGroup('start', /(?:)/), tags: ['$initial'], priority: 1 },
  { debugName: 'icons', name: pageGroup('icons', /lucide-react/) },
  ...Object.entries({ kit: /\/app\/(?:kit|i18n|platform)\//, core: /\/packages\/core\// }).map(([name, test]) => ({
    debugName: name,
    name: pageGroup(name, test),
    minShareCount: 2,
    maxModuleSize: MAX_JOINED_BYTES,
  })),
]

const workerUses = new WeakMap<Rolldown.ChunkingContext, Record<'atStart' | 'ever', ReadonlySet<string>>>()

function pageGroup(name: string, test: RegExp): Rolldown.CodeSplittingNameFunction {
  return (id, context) => (test.test(id) && !isOfWorker(id, context) ? name : null)
}

function isOfWorker(id: string, context: Rolldown.ChunkingContext): boolean {
  return id === CHART_WORKER || usesOfWorker(context).ever.has(id)
}

/** The worker's own module is in neither set: in the page it would take the page's messages and texts for the worker's. */
function usesOfWorker(context: Rolldown.ChunkingContext) {
  let uses = workerUses.get(context)
  if (!uses) {
    const collect = (withLate: boolean) => {
      const found = new Set([CHART_WORKER])
      for (const id of found) {
        const { importedIds = [], dynamicallyImportedIds = [] } = context.getModuleInfo(id) ?? {}
        for (const used of [...importedIds, ...(withLate ? dynamicallyImportedIds : [])]) found.add(used)
      }
      found.delete(CHART_WORKER)
      return found
    }
    workerUses.set(context, (uses = { atStart: collect(false), ever: collect(true) }))
  }
  return uses
}

/** Of two files that import each other, one runs before what it needs, and a class may then extend nothing. */
function refuseCircularFiles(): Plugin {
  return {
    name: 'refuse-circular-files',
    applyToEnvironment: ({ name }) => name === 'client',
    generateBundle(_, bundle) {
      const waiting = new Map(
        Object.values(bundle).flatMap((file) =>
          file.type === 'chunk' ? [[file.fileName, file.imports] as const] : [],
        ),
      )
      for (let count = 0; count !== waiting.size;) {
        count = waiting.size
        for (const [name, imports] of waiting) if (!imports.some((other) => waiting.has(other))) waiting.delete(name)
      }
      if (waiting.size > 0) this.error(`These files import each other: ${[...waiting.keys()].join(', ')}`)
    },
  }
}

export default defineConfig({
  plugins: [react(), serviceWorker(), sharedChartWorker(), refuseCircularFiles()],
  define: buildSettings(),
  worker: { format: 'es' },
  // Named ahead, because a package found later makes the development server reload the page, also under a test.
  optimizeDeps: {
    noDiscovery: true,
    include: [
      '@floating-ui/react-dom',
      'echarts/charts',
      'echarts/components',
      'echarts/core',
      'echarts/renderers',
      'lucide-react',
      'pinyin-pro',
      'react',
      'react-dom',
      'react-dom/client',
      'zustand',
      'zustand/middleware',
      'zustand/vanilla',
    ],
  },
  builder: {}, // builds both environments
  environments: {
    // The code editor is one file of 4 MB, which loads only when it is opened. The benches watch the first scripts.
    client: {
      build: {
        outDir: 'dist/page',
        chunkSizeWarningLimit: 4500,
        rolldownOptions: { output: { codeSplitting: { groups: FILE_GROUPS } } },
      },
    },
    ssr: {
      build: {
        outDir: 'dist/node',
        rolldownOptions: {
          input: {
            services: 'local-services/main.ts',
            'fills.thread': 'local-services/operations/alerts/evaluation/fills.thread.ts',
            'scriptKind.thread': 'local-services/operations/community/scriptKind.thread.ts',
            'jsonTexts.thread': 'local-services/operations/workspace/jsonTexts.thread.ts',
          },
          // All in one folder, so that any of them finds the worker beside itself.
          output: { chunkFileNames: '[name]-[hash].js' },
        },
      },
    },
  },
})
