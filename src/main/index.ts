// The process of the desktop host. Build and start it with `npm run desktop`.
import './start/loadEnvironment.ts'
import { resolve } from 'node:path'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isDevelopmentMode } from './runMode.ts'
import { BrowserShell } from './shell/browser/BrowserShell.ts'
import { BROWSER_SETTING, findDesktopBrowser } from './shell/browser/findDesktopBrowser.ts'
import { endOnSignals } from './start/endOnSignals.ts'
import { LocalServices, ServicesFailure } from './start/LocalServices.ts'
import { startHost } from './start/startHost.ts'

declare const KESTRUNE_VERSION: string

const { env } = process
const dataFolder = resolve(env['KESTRUNE_DATA_DIR'] || '.data')
const operationsOrigin = `http://127.0.0.1:${env['KESTRUNE_PAGE_PORT'] || 8030}`
const dataOrigin = `http://127.0.0.1:${env['KESTRUNE_DATA_PORT'] || 8020}`

// Services elsewhere are named by both settings, and then none start here.
const areElsewhere = Boolean(env['OPERATIONS_API_URL'])
env['OPERATIONS_API_URL'] ||= operationsOrigin
env['KS_DATA_MARKET_URL'] ||= areElsewhere ? env['OPERATIONS_API_URL'] : dataOrigin

// Whoever closes the terminal takes the log's reader away, which is no reason to end, or even to count as a crash.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

const program = findDesktopBrowser(env)
if (!program) {
  console.error(`The window needs Chromium, Chrome or Edge. Install one, or name its program in ${BROWSER_SETTING}.`)
  process.exit(1)
}

const shell = new BrowserShell({
  program,
  userDataDir: resolve(dataFolder, 'desktop'),
  rendererFolder: resolve('dist/page'),
  linkScriptFile: resolve('dist/bridge/bridge.js'),
  version: KESTRUNE_VERSION,
  packaged: false,
  endProcess: (code) => services.stop().finally(() => process.exit(code)),
})
const services = new LocalServices({
  operationsOrigin,
  dataOrigin,
  script: resolve('dist/node/services.js'),
  endWithParent: resolve('tools/endWithNpm.js'),
})

process.once('exit', () => void services.stop())

endOnSignals(shell)

try {
  await startHost({
    shell,
    isDevelopment: isDevelopmentMode(),
    startServices: async () => (areElsewhere ? undefined : services.start()),
  })
} catch (error) {
  if (!(error instanceof ServicesFailure)) console.error(messageOf(error))
  shell.exit(1)
}
