import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import manifest from './package.json' with { type: 'json' }
import { parseEdition, type Edition } from './packages/core/markets/parseEdition.ts'

/** The constants that a build writes into the code, for pages, workers and Node processes alike. */
export function buildSettings(edition: Edition = parseEdition(process.env['KESTRUNE_EDITION'])) {
  return { KESTRUNE_EDITION: JSON.stringify(edition), KESTRUNE_VERSION: JSON.stringify(manifest.version) }
}

export default defineConfig({
  plugins: [react()],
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
    client: { build: { outDir: 'dist/page' } },
    ssr: {
      build: {
        outDir: 'dist/node',
        rolldownOptions: {
          input: {
            services: 'local-services/main.ts',
            'fills.thread': 'local-services/operations/alerts/evaluation/fills.thread.ts',
          },
          // All in one folder, so that any of them finds the worker beside itself.
          output: { chunkFileNames: '[name]-[hash].js' },
        },
      },
    },
  },
})
