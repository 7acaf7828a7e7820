// On a built page: the bundler's way of loading files and styles is part of what can fail.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser } from 'playwright'
import { build, preview } from 'vite'
import { beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { PAGE_TIMEOUT_MS } from '#e2e/harness/openPage.ts'
import { BROWSER_START_TIMEOUT_MS, findBrowser } from '#tools/browser.js'
import { button } from './locate.ts'

/**
 * The second entry switches off the feature that keeps failed module loads out of the browser's
 * module map. There, importing the same address again gives the old failure.
 */
const BROWSERS = [
  { kind: 'asks again', args: [] },
  {
    kind: 'remembers failures',
    args: [
      '--disable-features=ModuleMapDoNotCacheFailedFetch',
      '--disable-blink-features=ModuleMapDoNotCacheFailedFetch',
    ],
  },
]

/**
 * Filled in once by the hook below, before any page is opened.
 */
let address: string

beforeAll(async () => {
  const outDir = mkdtempSync(join(tmpdir(), 'kestrune-late-'))
  const options = { outDir, rolldownOptions: { input: 'e2e/kit/late/index.html' } }
  // DEV is set to false, so the code behaves as in production although a test runner builds it.
  await build({
    logLevel: 'error',
    define: { 'import.meta.env.DEV': 'false' },
    environments: { client: { build: options } },
  })
  // Port 0 lets the system pick a free one, so the address has to be read from the running server.
  const server = await preview({ configFile: false, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  address = `${server.resolvedUrls!.local[0]}e2e/kit/late/index.html`
  // Vitest runs a returned function as clean-up. The server is closed before its files are
  // removed.
  return () => server.close().then(() => rmSync(outDir, { recursive: true }))
})

describe.each(BROWSERS)('in a browser that $kind', ({ args }) => {
  const remembers = args.length > 0
  let browser: Browser
  beforeAll(async () => {
    browser = await chromium.launch({ executablePath: findBrowser(), args, timeout: BROWSER_START_TIMEOUT_MS })
    return () => browser.close()
  })

  async function openEmptyPage() {
    const page = await browser.newPage({ locale: 'en' })
    page.setDefaultTimeout(PAGE_TIMEOUT_MS)
    onTestFinished(() => page.close())
    return page
  }

  async function openWithout(files: string) {
    const page = await openEmptyPage()
    // The route has to stand before the page is opened, or the first request would slip through.
    await page.route(files, (route) => route.abort())
    await page.goto(address)
    return page
  }

  // Just one case expects a reload of the whole page: the shared file, in the browser that
  // remembers failures. The others recover in place.
  test.each([
    { lost: 'its file', files: '**/Screen-*.js*', reloads: false },
    { lost: 'its styles', files: '**/Screen-*.css', reloads: false },
    // The build joins small shared modules in files of this name.
    { lost: 'a file that it shares', files: '**/parts-*.js*', reloads: remembers },
  ])('a screen that lost $lost comes back whole, with its state once', async ({ files, reloads }) => {
    const page = await openWithout(files)
    await button(page, 'Reload').first().waitFor()
    await page.unrouteAll()
    await button(page, 'Reload').first().click()
    // Both copies show run 1, so they share one evaluation of the module.
    await expect.poll(() => page.getByRole('heading').allTextContents()).toEqual(['Screen, run 1', 'Screen, run 1'])
    expect(
      await page
        .getByRole('heading')
        .first()
        .evaluate((title) => getComputedStyle(title).opacity),
    ).toBe('0.5')
    // The screen took 1, so this count is 2. A second instance of the counter would give 1, and a
    // screen evaluated twice would give 3.
    expect(await page.evaluate('importAgain()')).toBe(2)
    const navigation = await page.evaluate(() => performance.getEntriesByType('navigation')[0]!.toJSON() as object)
    expect(navigation).toMatchObject({ type: reloads ? 'reload' : 'navigate' })
  })

  test('a screen whose file an update has taken away comes back with the page, which asks about unsaved work', async () => {
    const page = await openEmptyPage()
    let isGone = true
    // isGone is read at each request, so the files can come back without a new route.
    await page.route('**/Screen-*', (route) => (isGone ? route.fulfill({ status: 404 }) : route.continue()))
    await page.goto(address)
    await button(page, 'Reload').first().waitFor()
    await page.evaluate('beginDraft()')
    // Listening starts before the click, so the question cannot be missed. The click itself must
    // not wait, because the page stands still until the question is answered.
    const asked = page.waitForEvent('dialog')
    await button(page, 'Reload').first().click({ noWaitAfter: true })
    const question = await asked
    expect(question.type()).toBe('beforeunload')
    // Set before accepting, since the reload asks for the file right away.
    isGone = false
    await question.accept()
    await page.getByRole('heading').first().waitFor()
  })

  test('a network that comes and goes between two tries leaves one instance of the screen', async () => {
    const page = await openEmptyPage()
    // HEAD requests get through and the loading itself fails. The pattern ends at ".js", so an
    // address with a query is not held up.
    await page.route(/\/Screen-[^?]*\.js$/, (route) =>
      route.request().method() === 'HEAD' ? route.continue() : route.abort(),
    )
    await page.goto(address)
    // Either outcome will do here, the button or the screen. What counts is the number of
    // instances below.
    await button(page, 'Reload').or(page.getByRole('heading')).first().waitFor()
    await page.unrouteAll()
    expect(await page.evaluate('importAgain()')).toBe(2)
  })

  test('a language whose file failed once loads at the next try', async () => {
    const page = await openWithout('**/ja-*.js*')
    // Waiting for the failure makes sure that the route is not lifted before the first try has met
    // it.
    const failed = page.waitForEvent('requestfailed')
    await button(page, 'Japanese').click()
    await failed
    await page.unrouteAll()
    await button(page, 'Japanese').click()
    await page.getByText('閉じる').waitFor()
  })
})
