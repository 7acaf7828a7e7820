// Opens the built product as a signed-in user with an empty cache, beside the plainest page of the same server.
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import { chromium, type Page } from 'playwright'
import { browserArgumentsFor, ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { LEGAL_PATHS } from '#packages/core/wire/operationsRoutes.ts'
import { findBrowser } from '#tools/browser.js'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'

const ROUNDS = 9
/**
 * Matches text chunks such as /assets/en- or /assets/first-texts-ja-, whose size depends on the
 * language.
 */
const TEXTS = /\/assets\/(?:first-texts-)?(zh-CN|zh-TW|en|ja|ko)-/

// The build must be complete before the services start, and the sizes below are read from its
// output.
execFileSync(process.execPath, ['tools/build.js'])
const services = new ServicesProcess()
const address = await services.start()
const browser = await chromium.launch({ executablePath: findBrowser(), args: browserArgumentsFor(address) })

try {
  const storageState = await signIn(await browser.newPage())
  // Each page gets a browser context of its own: the stored state keeps it signed in, but nothing
  // is cached from earlier rounds.
  const inFreshTab = async <Result>(measure: (page: Page) => Promise<Result>) => {
    const page = await browser.newPage({ storageState })
    return measure(page).finally(() => page.close())
  }
  const rounds = []
  for (let round = 0; round < ROUNDS; round++) {
    // Both pages are timed in the same round, so that a slow spell of the machine weighs on both
    // sides of the ratio.
    rounds.push({ plainMs: await inFreshTab(timePlainPage), ...(await inFreshTab(timeStart)) })
  }
  const bytes = rounds[0]!.scripts.map((path) => gzipSync(readFileSync(`dist/page${path}`)).length)
  const name = 'until the root asks for its surface'
  reportFigure({ name, value: median(rounds.map(({ askedMs }) => askedMs)), goal: 800, unit: 'ms' })
  // The ratio is taken within each round before the median: 600 ms beside 40 ms counts as 15.
  const ratio = median(rounds.map(({ askedMs, plainMs }) => askedMs / plainMs))
  reportFigure({ name: `${name}, against a page without script`, value: ratio, goal: 18, unit: '×' })
  const size = bytes.reduce((sum, length) => sum + length) / 1000
  reportFigure({ name: 'compressed script until then, without texts', value: size, goal: 250, unit: 'kB' })
  const hangingMs = await inFreshTab(timeStartWithoutAnswers)
  reportFigure({ name: 'until the workbench shows while both services hang', value: hangingMs, goal: 5000, unit: 'ms' })
} finally {
  await browser.close()
  await services.close()
}

async function signIn(page: Page) {
  await page.goto(/http\S+#handoff=\S+/.exec(readFileSync(address.outputFile, 'utf8'))![0])
  await page.locator('.ks-dialog__confirm-submit').click()
  // The storage state is read only after the shell shows, when the sign-in has gone through.
  await page.locator('.app-shell-frame').waitFor()
  return page.context().storageState()
}

async function timePlainPage(page: Page): Promise<number> {
  await page.goto(address.productOrigin + LEGAL_PATHS.terms)
  return page.evaluate(() => (performance.getEntriesByType('navigation')[0] as PerformanceNavigationTiming).domComplete)
}

async function timeStartWithoutAnswers(page: Page): Promise<number> {
  // A handler that neither answers nor continues leaves the request pending, which imitates a
  // service that hangs.
  await page.route(/\/(api|v\d)\//, () => {})
  await page.goto(address.productOrigin)
  // Zero is falsy, so the wait goes on until the workbench exists. The time then counts from the
  // start of the navigation.
  const shownAt = await page.waitForFunction(() => (document.querySelector('.workbench') ? performance.now() : 0))
  return shownAt.jsonValue()
}

/** The surface is the first script that the page asks for once its workspace has loaded. */
async function timeStart(page: Page) {
  await page.goto(address.productOrigin)
  await page.locator('.app-shell-frame').waitFor()
  const { readyMs, resources } = await page.evaluate(() => ({
    readyMs: performance.getEntriesByName('kestrune:startup:app-ready')[0]!.startTime,
    resources: performance.getEntriesByType('resource').map(({ name, startTime }) => ({ name, startTime })),
  }))
  const scripts = resources.filter(({ name }) => /\/assets\/.+\.js$/.test(name) && !TEXTS.test(name))
  // Entries come in order of their start. With scripts at 100, 300 and 620 ms and the mark at 600,
  // the index is 2: 620 is reported and the first two are weighed. Without a match the index is
  // -1, and reading the start time below throws.
  const surfaceAt = scripts.findIndex(({ name, startTime }) => startTime >= readyMs && !name.includes('.worker'))
  return {
    askedMs: scripts[surfaceAt]!.startTime,
    scripts: scripts.slice(0, surfaceAt).map(({ name }) => new URL(name).pathname),
  }
}
