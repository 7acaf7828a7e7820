import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig, transformWithOxc, type Plugin } from 'vite'
import manifest from './package.json' with { type: 'json' }
import { parseEdition, type Edition } from './packages/core/markets/parseEdition.ts'

/** The constants that a build writes into the code, for pages, workers and Node processes alike. */
export function buildSettings(edition: Edition = parseEdition(process.env['KESTRUNE_EDITION'])) {
  return { KESTRUNE_EDITION: JSON.stringify(edition), KESTRUNE_VERSION: JSON.stringify(manifest.version) }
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

export default defineConfig({
  plugins: [react(), serviceWorker(), sharedChartWorker()],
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
    client: { build: { outDir: 'dist/page', chunkSizeWarningLimit: 4500 } },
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
