// A chart's window of its own, beside the same chart in a second window of a plain browser.
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { exposeChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openAccountDialog, openTabBeside, untilOpen } from '#e2e/start/visitor.ts'
import { findDesktopBrowser } from '#src/main/shell/browser/findDesktopBrowser.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { connectToBrowser, DesktopProcess } from './DesktopProcess.ts'

/**
 * Counted rounds. The loop runs from 0 to 7, eight times, and leaves out round 0.
 */
const ROUNDS = 7

// The desktop program is started from `dist`, so the build has to be finished before.
spawnSync(process.execPath, ['tools/build.js'], { stdio: 'inherit' })
const services = new ServicesProcess()
const address = await services.start()
const { productOrigin, dataOrigin } = address
const account = await registerAccount(address)

const desktop = new DesktopProcess({ OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin })
const main = await desktop.start()
const profile = mkdtempSync(join(tmpdir(), 'kestrune-browser-'))
const options = ['--headless=new', '--no-sandbox', '--no-first-run', '--remote-debugging-port=0']
/**
 * Sends the plain browser's requests for this fixed address to the port where the data service of
 * this run listens.
 */
const rules = `--host-resolver-rules=MAP 127.0.0.1:8020 ${new URL(dataOrigin).host}`
/**
 * Called before the browser starts and not awaited yet. It first deletes an old port file and then
 * waits for a new one; called later, it could delete the file that the browser has just written.
 */
const plain = connectToBrowser(profile)
const browser = spawn(
  findDesktopBrowser(process.env)!,
  [...options, rules, `--user-data-dir=${profile}`, `--app=${productOrigin}/`],
  { stdio: 'ignore' },
)
const page = await plain
for (const one of [main, page]) await prepare(one)

const desktopMs: number[] = []
const browserMs: number[] = []
// In turns, so that a busy machine slows both alike. The first round fills the caches.
for (let round = 0; round <= ROUNDS; round++) {
  const pair = [await time(main, popOut), await time(page, openTabBeside)] as const
  if (round === 0) continue
  desktopMs.push(pair[0])
  browserMs.push(pair[1])
}
/**
 * The ratio is taken within a round and the median after that, so a slow moment touches both sides
 * of a pair. 520 ms against 400 ms gives 1.3, just the goal. The two times in the name are medians
 * of their own, and their quotient can differ from this value.
 */
const ratio = median(desktopMs.map((ms, round) => ms / browserMs[round]!))
const times = `${Math.round(median(desktopMs))} ms against ${Math.round(median(browserMs))} ms`
reportFigure({
  name: `from the click on pop-out until the bars are there (${times})`,
  value: ratio,
  goal: 1.3,
  unit: '×',
})

browser.kill()
// The browser writes into its profile until it ends, so the folder is removed after the exit.
await once(browser, 'exit')
await desktop.close()
await services.close()
rmSync(profile, { recursive: true, maxRetries: 10 })

/**
 * Brings a window to the same state on both sides: signed in, with its bars loaded. The init
 * script works from the next page load on, hence the first reload. The second comes after the
 * title bar shows the account, so that the window opens signed in.
 */
async function prepare(one: Page): Promise<void> {
  await one.context().addInitScript(exposeChart)
  await one.reload()
  const dialog = await openAccountDialog(one)
  await dialog.locator('[name=account]').fill(account.username)
  await dialog.locator('[name=password]').fill(account.password)
  await one.keyboard.press('Enter')
  await one.locator('.title-bar', { hasText: account.username }).waitFor()
  await one.reload()
  await untilOpen(one)
  await waitForSeries(one)
}

/**
 * The wait for the new page begins before the click, or a fast window would open unnoticed.
 */
async function popOut(from: Page): Promise<Page> {
  const opened = from.context().waitForEvent('page')
  await from.locator('[data-row="pop-out"]').click()
  return opened
}

/**
 * Measures from just before the window is opened until its bars are there. Bringing the old window
 * to the front isn't counted, and neither is closing the new one.
 */
async function time(from: Page, open: (from: Page) => Promise<Page>): Promise<number> {
  await from.bringToFront()
  const startMs = performance.now()
  const window = await open(from)
  await window.bringToFront()
  await waitForSeries(window)
  const ms = performance.now() - startMs
  // Listens before closing, and returns after the window is gone, so that it doesn't burden the
  // next measurement.
  const closed = window.waitForEvent('close')
  await window.close()
  await closed
  return ms
}
