// Runs a worker thread's entry from the sources, where there is no build: under `npm run dev` and in tests.
import { workerData } from 'node:worker_threads'
import { runnerImport } from 'vite'

/** @type {typeof import('../vite.config.ts')} */
const { buildSettings } = (await runnerImport('./vite.config.ts')).module
await runnerImport(workerData.entry, { define: buildSettings() })
