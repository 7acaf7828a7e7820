// What the service worker costs a second start, and what the settings cost beside the plainest dialog.
import { execFileSync } from 'node:child_process'
import { chromium, type Page } from 'playwright'
import { openBrowserSession } from '#e2e/harness/accounts.ts'
import { browserArgumentsFor, ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { exposeCharts, NINE_INSTRUMENTS, showGrid } from '#e2e/workbench/grid.ts'
import { findBrowser } from '#tools/browser.js'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'

/**
 * An odd number, so that the median is one of the measured values and not a mean of two.
 */
const ROUNDS = 9

// Comes before the services start. If the build fails, this throws and nothing is measured.
execFileSync(process.execPath, ['tools/build.js'])
const services = new ServicesProcess()
const address = await services.start()
const browser = await chromium.launch({ executablePath: findBrowser(), args: browserArgumentsFor(address) })

try {
  const [served, plain] = [await openSignedIn('allow'), await openSignedIn('block')]
  // A page is not controlled by a worker from its very first load. Without this wait, early rounds
  // could time a start that the worker had no part in.
  await served.waitForFunction(() => navigator.serviceWorker.controller)
  await compare(
    'a second start with the service worker',
    1.1,
    () => timeStart(served),
    () => timeStart(plain),
  )
  await served.close()

  // The last timed start left the page at about:blank, so the product has to be loaded again.
  await plain.goto(address.productOrigin)
  await plain.locator('[data-row="settings"]').waitFor()
  await showGrid(plain, { rows: 3, cols: 3 }, NINE_INSTRUMENTS)
  const openSignOutQuestion = async () => {
    // The menu is opened before the clock starts; only the click on its last item is timed.
    await plain.locator('[data-row="account"]').click()
    return timeDialog(plain, '[role="menuitem"]:last-child')
  }
  await compare(
    'the settings over nine charts, against a bare question',
    3,
    () => timeDialog(plain, '[data-row="settings"]'),
    openSignOutQuestion,
  )
} finally {
  await browser.close()
  await services.close()
}

/**
 * Each page gets a session and a browser context of its own, so the two share neither storage nor
 * a worker.
 */
async function openSignedIn(serviceWorkers: 'allow' | 'block'): Promise<Page> {
  const { cookies, localStorage } = await openBrowserSession('fresh', address)
  const page = await browser.newPage({
    serviceWorkers,
    storageState: { cookies, origins: [{ origin: address.productOrigin, localStorage }] },
  })
  await page.addInitScript(exposeCharts)
  await page.goto(address.productOrigin)
  return page
}

/** The first round only fills the caches. */
async function compare(
  name: string,
  goal: number,
  subject: () => Promise<number>,
  baseline: () => Promise<number>,
): Promise<void> {
  const pairs: [number, number][] = []
  // Runs ten rounds, of which nine count. Both sides are timed in turn, so a slow spell of the
  // machine tends to touch both.
  for (let round = 0; round <= ROUNDS; round++) pairs.push([await subject(), await baseline()])
  pairs.shift()
  const times = [0, 1].map((side) => `${median(pairs.map((pair) => pair[side]!)).toFixed(0)} ms`).join(' against ')
  // The median of the ratios, not the ratio of the medians. For 100/100, 240/200 and 330/300 it is
  // 1.1, where the medians alone would give 1.2.
  reportFigure({ name: `${name} (${times})`, value: median(pairs.map(([a, b]) => a / b)), goal, unit: '×' })
}

async function timeStart(page: Page): Promise<number> {
  await page.goto(address.productOrigin, { waitUntil: 'commit' })
  // The clock of the page starts with its navigation, so its reading is the time taken. As long as
  // there are no candles the value is 0 or undefined and the wait goes on.
  const drawn = await page.waitForFunction(
    () => globalThis.hostedChart?.controller.getViewport().getAllCandles().length && performance.now(),
  )
  const ms = await drawn.jsonValue()
  await page.goto('about:blank')
  return ms
}

/** From the click until the dialog has been laid out. */
async function timeDialog(page: Page, selector: string): Promise<number> {
  // Timed inside the page, so that the way between test and browser is not counted. Reading the
  // height forces the layout, and the timeout lets the page work between two looks.
  const ms = await page.locator(selector).evaluate(async (button: HTMLElement) => {
    const startMs = performance.now()
    button.click()
    while (!document.querySelector<HTMLElement>('[aria-modal="true"]')?.offsetHeight)
      await new Promise((resolve) => setTimeout(resolve))
    return performance.now() - startMs
  })
  await page.locator('[aria-modal="true"]').press('Escape')
  // A dialog still there in the next round would end its timing at once.
  await page.locator('[aria-modal="true"]').waitFor({ state: 'detached' })
  return ms
}
