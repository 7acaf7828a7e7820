// The page with instant reload, and the local services, which start anew when one of their files changes.
import { mkdirSync } from 'node:fs'
import { createServer, createServerModuleRunner, normalizePath, runnerImport } from 'vite'
import { DEFAULT_PORTS } from './ports.js'
import trainClassifiers from './trainClassifiers.js'

const port = Number(process.env['KESTRUNE_DEV_PORT'] || DEFAULT_PORTS.dev)
const origin = `http://127.0.0.1:${port}`
const operations = `http://127.0.0.1:${process.env['KESTRUNE_PAGE_PORT'] || DEFAULT_PORTS.page}`

// The services serve the built page too, and complain when there has never been a build.
mkdirSync('dist/page', { recursive: true })

/** @type {typeof import('#local-services/operations/pages/sitePages.ts')} */
const { sitePages } = (await runnerImport('./local-services/operations/pages/sitePages.ts')).module
const servedByOperations = ['/api/', ...Object.keys(sitePages(undefined))]

const vite = await createServer({
  plugins: [{ name: 'one-host-name', configureServer: ({ middlewares }) => void middlewares.use(redirectLocalhost) }],
  server: {
    host: '127.0.0.1',
    port,
    strictPort: true,
    proxy: Object.fromEntries(servedByOperations.map((path) => [path, operations])),
  },
})
const { ssr } = vite.environments
const runner = createServerModuleRunner(ssr, { hmr: false })

/** @type {import('#local-services/startServices.ts').RunningServices | undefined} */
let services
let restarts = Promise.resolve()

try {
  await trainClassifiers()
  await restartServices()
  await vite.listen().catch(() => {
    throw new Error(`Port ${port} is taken. End the program that uses it, or set KESTRUNE_DEV_PORT to another port.`)
  })
} catch (error) {
  report(error)
  process.exit(1)
}
const signInLines = (await services?.offerFirstAccount(origin)) ?? []
console.log([`Open ${origin}, or ${origin}/showcase/ for the parts at work`, ...signInLines].join('\n'))

vite.watcher.on('change', (path) => {
  const file = normalizePath(path)
  // The agent's examples are no modules.
  const isExample = /\/classifier\/.*\.tsv$/.test(file)
  if (!isExample && !ssr.moduleGraph.getModulesByFile(file)) return
  // Vite itself forgets the old code only later, and the services would start with it.
  ssr.moduleGraph.onFileChange(file)
  const prepare = isExample ? trainClassifiers : () => {}
  restarts = restarts.then(prepare).then(restartServices).catch(report)
})

async function restartServices() {
  await services?.close()
  services = undefined
  runner.clearCache()
  const { startServices } = await runner.import('/local-services/startServices.ts')
  const { readSettings } = await runner.import('/local-services/readSettings.ts')
  services = await startServices(readSettings(process.env))
}

/**
 * "localhost" has cookies and storage of its own, and would look like an empty workspace.
 * @type {import('vite').Connect.NextHandleFunction}
 */
function redirectLocalhost({ headers, url }, response, next) {
  if (headers.host?.startsWith('localhost:')) response.writeHead(302, { Location: origin + url }).end()
  else next()
}

function report(/** @type {unknown} */ error) {
  console.error(error instanceof Error ? error.message : error)
}
