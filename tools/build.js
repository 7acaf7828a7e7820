// Builds the page and the local services into dist/, unless nothing has changed since the last build.
import { cpSync, existsSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { listSources } from './sources.js'
import trainClassifiers from './trainClassifiers.js'
import { whenChanged } from './whenChanged.js'

const NOT_IN_THE_PRODUCT = /^(e2e|showcase)\/|\.(test|testing|bench)\.|\.md$/
const ASSETS = 'dist/page/assets'
const LAST_ASSETS = 'dist/last-assets'
/**
 * On Windows, Node 22 ends the whole process without a word when it copies a folder whose path has letters beyond ASCII.
 * With a filter, it copies with other code.
 */
const ALL = () => true

const files = listSources().filter((file) => !NOT_IN_THE_PRODUCT.test(file))
const settings = Object.entries(process.env).filter(([name]) => name === 'KESTRUNE_EDITION' || name.startsWith('VITE_'))
const inputs = [JSON.stringify(settings), ...files.flatMap((file) => [file, readFileSync(file)])]

try {
  const trained = trainClassifiers()
  await whenChanged('dist/.built', inputs, async () => {
    const { createBuilder } = await import('vite')
    await (await createBuilder({ logLevel: 'warn' })).buildApp()
    keepLastAssets()
  })
  await trained
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  process.exit(1)
}

/**
 * A page that is open during a build loads its screens later, by the names that its own build gave them. So the files
 * of the last build stay beside the new ones, until the build after this. Their names hold hashes and cannot clash.
 */
function keepLastAssets() {
  const own = `${LAST_ASSETS}-next`
  rmSync(own, { recursive: true, force: true })
  cpSync(ASSETS, own, { recursive: true, filter: ALL })
  if (existsSync(LAST_ASSETS)) cpSync(LAST_ASSETS, ASSETS, { recursive: true, force: false, filter: ALL })
  rmSync(LAST_ASSETS, { recursive: true, force: true })
  renameSync(own, LAST_ASSETS)
}
