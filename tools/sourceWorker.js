// Runs a worker thread's entry from the sources, where there is no build: under `npm run dev` and in tests.
import { createRequire } from 'node:module'
import { compileFunction } from 'node:vm'
import { workerData } from 'node:worker_threads'
import { build, runnerImport } from 'vite'

/** @type {{ entry: string }} */
const { entry } = workerData
/** @type {typeof import('../vite.config.ts')} */
const { buildSettings } = (await runnerImport('./vite.config.ts')).module
// A bundle is ready in a quarter of the time that Vite takes to load the entry's hundreds of modules one by one.
const bundle = await build({
  configFile: false,
  logLevel: 'error',
  define: buildSettings(),
  build: {
    ssr: entry,
    write: false,
    minify: false,
    rolldownOptions: { output: { format: 'cjs', codeSplitting: false } },
  },
})
const [{ code }] = /** @type {import('vite').Rolldown.RolldownOutput} */ (bundle).output
compileFunction(code, ['require', 'exports'], { filename: entry })(createRequire(import.meta.url), {})
