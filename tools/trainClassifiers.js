import { mkdirSync, readFileSync } from 'node:fs'
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { listSources } from './sources.js'
import { whenChanged } from './whenChanged.js'

const FOLDER = 'local-services/operations/agent/classifier'
/**
 * One sign stands for all names of the catalogue, so these, and how they are looked up, belong to what is learnt. So does
 * the script of the texts.
 */
const SOURCES = [
  FOLDER,
  'local-services/market/catalogue',
  'local-services/data/catalogue/searchCatalogue.ts',
  'packages/core/instruments',
]
const SETS = ['topics', 'requests']

/**
 * Lets the agent's classifiers learn from their examples, unless these have not changed. Each takes about ten seconds of
 * a core, in a thread of its own.
 */
export default async function trainClassifiers() {
  const files = SOURCES.flatMap((folder) => listSources(folder)).filter((file) => !/\.test\.ts$|\.md$/.test(file))
  mkdirSync('dist/classifier', { recursive: true })
  await whenChanged(
    'dist/classifier/.trained',
    files.flatMap((file) => [file, readFileSync(file)]),
    () => Promise.all(SETS.map(train)),
  )
}

async function train(/** @type {string} */ set) {
  const worker = new Worker(new URL('./sourceWorker.js', import.meta.url), {
    workerData: { entry: `./${FOLDER}/train.thread.ts`, set },
  })
  const [code] = await once(worker, 'exit')
  if (code !== 0) throw new Error(`The classifier of ${set} could not be trained.`)
}
