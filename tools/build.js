// Builds the page and the local services into dist/, unless nothing has changed since the last build.
import { readFileSync } from 'node:fs'
import { listSources } from './sources.js'
import { whenChanged } from './whenChanged.js'

const NOT_IN_THE_PRODUCT = /^(e2e|showcase)\/|\.(test|testing|bench)\.|\.md$/

const files = listSources().filter((file) => !NOT_IN_THE_PRODUCT.test(file))
const settings = Object.entries(process.env).filter(([name]) => name === 'KESTRUNE_EDITION' || name.startsWith('VITE_'))
const inputs = [JSON.stringify(settings), ...files.flatMap((file) => [file, readFileSync(file)])]

try {
  await whenChanged('dist/.built', inputs, async () => {
    const { createBuilder } = await import('vite')
    await (await createBuilder({ logLevel: 'warn' })).buildApp()
  })
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  process.exit(1)
}
