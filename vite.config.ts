import { readFileSync } from 'node:fs'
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
      const entry = Object.values(bundle).find((file) => file.type === 'chunk' && file.isEntry)
      const { code } = await transformWithOxc(readFileSync(source, 'utf8'), 'sw.ts')
      // It runs as a classic script, in which the empty export that marks a module is an error.
      const script = `const KESTRUNE_ENTRY = '/${entry?.fileName}'\n${code.replace('export {};', '')}`
      this.emitFile({ type: 'asset', fileName: 'sw.js', source: script })
    },
  }
}

export default defineConfig({
  plugins: [react(), serviceWorker()],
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
          },
          // All in one folder, so that any of them finds the worker beside itself.
          output: { chunkFileNames: '[name]-[hash].js' },
        },
      },
    },
  },
})
