// The second start of the desktop window, beside the same page in a window of a plain browser.
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { untilOpen } from '#e2e/start/visitor.ts'
import { findDesktopBrowser } from '#src/main/shell/browser/findDesktopBrowser.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { connectToBrowser, DesktopProcess } from './DesktopProcess.ts'

/**
 * The number is odd, so the median is a measured value: the fourth of the 7 in order.
 */
const ROUNDS = 7

// The build blocks until it is done, so it can't slow the starts that are timed.
spawnSync(process.execPath, ['tools/build.js'], { stdio: 'inherit' })
const services = new ServicesProcess()
const { productOrigin, dataOrigin } = await services.start()
const desktop = new DesktopProcess({ OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin })
/**
 * Both the warm-up and the measured rounds use this profile, so the browser's caches last from
 * round to round.
 */
const profile = mkdtempSync(join(tmpdir(), 'kestrune-browser-'))

const desktopMs: number[] = []
const browserMs: number[] = []
// In turns, so that a busy machine slows both alike. The first round installs the app and fills the caches.
for (let round = 0; round <= ROUNDS; round++) {
  // The two starts are awaited one after the other and never compete with each other.
  const pair = [
    await time(
      () => desktop.start(),
      () => desktop.stop(),
    ),
    await timeBrowser(),
  ] as const
  // The loop runs 8 times, from 0 to 7, and leaves out round 0, so 7 pairs remain.
  if (round === 0) continue
  desktopMs.push(pair[0])
  browserMs.push(pair[1])
}
/**
 * Each ratio is taken within its round, so slowness that hits both cancels out: 900 / 800 and 1800
 * / 1600 both give 1.125. The two medians in the name are for reading, and their quotient may
 * differ a little.
 */
const ratio = median(desktopMs.map((ms, round) => ms / browserMs[round]!))
const times = `${Math.round(median(desktopMs))} ms against ${Math.round(median(browserMs))} ms`
reportFigure({ name: `second start until the workspace is drawn (${times})`, value: ratio, goal: 1.25, unit: '×' })

await desktop.close()
await services.close()
rmSync(profile, { recursive: true })

/**
 * The clock stops when the workspace is open, so closing isn't counted. It is still awaited, so
 * that the next start doesn't overlap it.
 */
async function time(start: () => Promise<Page>, stop: () => Promise<unknown>): Promise<number> {
  const startMs = performance.now()
  await untilOpen(await start())
  const ms = performance.now() - startMs
  await stop()
  return ms
}

async function timeBrowser(): Promise<number> {
  // With port 0 the browser picks a free debugging port and writes it into its profile folder,
  // which is all connectToBrowser is given.
  const options = ['--headless=new', '--no-sandbox', '--no-first-run', '--remote-debugging-port=0']
  const address = `--host-resolver-rules=MAP 127.0.0.1:8020 ${new URL(dataOrigin).host}`
  const start = () => {
    const child = spawn(
      findDesktopBrowser(process.env)!,
      [...options, address, `--user-data-dir=${profile}`, `--app=${productOrigin}/`],
      { stdio: 'ignore' },
    )
    stop = async () => {
      child.kill()
      // The profile is free for the next round only when the process has ended.
      await once(child, 'exit')
    }
    return connectToBrowser(profile)
  }
  let stop = () => Promise.resolve()
  // The arrow looks up stop when it is called. By then start has replaced the placeholder; passing
  // stop directly would hand over the one that does nothing, and the browser would go on running.
  return time(start, () => stop())
}
