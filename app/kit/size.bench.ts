/*
 * Measures the compressed script size of the kit by bundling its modules in memory and gzipping
 * the resulting code. The file list becomes the source of a virtual entry, which Vite builds
 * without writing to disk.
 */
import { readdirSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import { build } from 'vite'
import { reportFigure } from '#tools/testing/compareSpeed.ts'

const NOT_IN_THE_FIRST_LOAD = /business-chart|\.(test|testing|bench)\./
/** The page loads these modules with or without the kit, so they do not count towards its size. */
const THERE_ANYWAY = [/^react(-dom)?(\/|$)/, /^#app\/i18n\//]

const files = readdirSync('app/kit', { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.tsx?$/.test(file) && !NOT_IN_THE_FIRST_LOAD.test(file))
  .map((file) => `#app/kit/${file.replaceAll('\\', '/')}`)
/**
 * No such file is needed: the plugin below answers for this id with `source`.
 */
const entry = `${process.cwd()}/whole-kit.js`
/**
 * Exporting each module under its own number avoids name clashes, and with strict entry signatures
 * keeps the exports in the bundle.
 */
const source = files.map((file, index) => `export * as module${index} from '${file}'`).join('\n')

const built = await build({
  logLevel: 'error',
  plugins: [
    { name: 'whole-kit', resolveId: (id) => (id === entry ? id : null), load: (id) => (id === entry ? source : null) },
  ],
  build: { write: false, rolldownOptions: { input: entry, external: THERE_ANYWAY, preserveEntrySignatures: 'strict' } },
})
/**
 * A build gives one result or an array of them, so both are flattened alike.
 */
const chunks = [built].flat().flatMap((result) => ('output' in result ? result.output : []))
const script = chunks.map((chunk) => (chunk.type === 'chunk' ? chunk.code : '')).join('')

reportFigure({
  name: 'the whole kit without BaseChart, compressed',
  value: gzipSync(script).length / 1000,
  goal: 40,
  unit: 'kB',
})
