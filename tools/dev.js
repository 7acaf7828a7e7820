// The page with instant reload, and the local services, which start anew when one of their files changes.
import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { createServer, createServerModuleRunner } from 'vite'

const DEFAULT_PORTS = { dev: 5173, page: 8030 }
const port = Number(process.env['KESTRUNE_DEV_PORT'] || DEFAULT_PORTS.dev)
const operations = `http://127.0.0.1:${process.env['KESTRUNE_PAGE_PORT'] || DEFAULT_PORTS.page}`

// The showcase has no sign-in. It gets a token for this run from the development server, which no build goes through.
const token = (process.env['KESTRUNE_DEV_TOKEN'] ||= randomUUID())

// The services serve the built page too, and complain when there has never been a build.
mkdirSync('dist/page', { recursive: true })

const vite = await createServer({
  define: { 'import.meta.env.VITE_DEV_TOKEN': JSON.stringify(token) },
  server: { host: '127.0.0.1', port, strictPort: true, proxy: { '/api/': operations } },
})
const { ssr } = vite.environments
const runner = createServerModuleRunner(ssr, { hmr: false })

/** @type {import('#local-services/startServices.ts').RunningServices | undefined} */
let services
let restarts = Promise.resolve()

try {
  await restartServices()
  await vite.listen().catch(() => {
    throw new Error(`Port ${port} is taken. End the program that uses it, or set KESTRUNE_DEV_PORT to another port.`)
  })
} catch (error) {
  report(error)
  process.exit(1)
}
console.log(`Open http://127.0.0.1:${port}, or http://127.0.0.1:${port}/showcase/ for the parts at work`)

vite.watcher.on('change', (file) => {
  if (ssr.moduleGraph.getModulesByFile(file)) restarts = restarts.then(restartServices).catch(report)
})

async function restartServices() {
  await services?.close()
  services = undefined
  runner.clearCache()
  const { startServices } = await runner.import('/local-services/startServices.ts')
  const { readSettings } = await runner.import('/local-services/readSettings.ts')
  services = await startServices(readSettings(process.env))
}

function report(/** @type {unknown} */ error) {
  console.error(error instanceof Error ? error.message : error)
}
