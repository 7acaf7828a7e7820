// What was opened while the services were away fills as soon as they are back, without a press.
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { chooseFromMenu, openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'

/**
 * Each screen has a page of its own and passes through three phases: prepare while the services
 * run, ask while they are stopped, and waitUntilFilled once they are back.
 */
interface Screen {
  screen: string
  /**
   * Without an account the page is opened as a visitor's.
   */
  account: 'fresh' | undefined
  /** Loads the screen's code, so that only its data will be missing. */
  prepare: (page: Page) => Promise<unknown>
  /** Asks for something that the page has not read yet. */
  ask: (page: Page) => Promise<unknown>
  /**
   * Must only watch: a press here would hide a screen that does not refill by itself.
   */
  waitUntilFilled: (page: Page) => Promise<unknown>
}

const SCREENS: Screen[] = [
  {
    screen: 'the news of a user',
    account: 'fresh',
    prepare: async (page) => {
      await pressRow(page, 'news')
      await page.locator('.news-item').first().waitFor()
    },
    ask: async (page) => {
      await page.locator('.news').getByRole('tab').last().click()
      // Waiting for the error proves that the request failed while the services were away.
      // Otherwise it could be answered after the restart without any retry.
      await page.locator('.news .error-state').waitFor()
    },
    // An instrument may have no news.
    waitUntilFilled: (page) => page.locator('.news :is(.news-item, .ks-empty-state)').first().waitFor(),
  },
  {
    screen: 'the rankings of a user',
    account: 'fresh',
    // The US tab is only waited for, not pressed, so that its rankings are still unread when the
    // services stop.
    prepare: async (page) => {
      await pressRow(page, 'auction')
      await page.getByRole('radio', { name: 'US' }).waitFor()
    },
    ask: async (page) => {
      await page.getByRole('radio', { name: 'US' }).click()
      await page.getByRole('alert').first().waitFor()
    },
    // The head row is left out, as it is no proof of data.
    waitUntilFilled: (page) => page.locator('.market-row:not(.market-row--head)').first().waitFor(),
  },
  {
    screen: 'the patterns of a user',
    account: 'fresh',
    // Showing the patterns once loads their code. They are then removed, and the wait for their
    // absence ensures that an overlay seen later is a new one.
    prepare: async (page) => {
      await chooseFromMenu(page, 'research', 'Patterns')
      await page.waitForFunction(() => hostedChart.controller.getContext().patternOverlay)
      await page.evaluate(() => workspaceState().removeIndicator('PATTERNS'))
      await page.waitForFunction(() => !hostedChart.controller.getContext().patternOverlay)
    },
    ask: async (page) => {
      // The listener is set before the menu is used, or a request that fails at once would be
      // missed.
      const lost = page.waitForEvent('requestfailed', (request) => request.url().includes(DATA_ROUTES.patterns))
      await chooseFromMenu(page, 'research', 'Patterns')
      await lost
    },
    waitUntilFilled: (page) => page.waitForFunction(() => hostedChart.controller.getContext().patternOverlay),
  },
  {
    screen: 'the holdings of a user',
    account: 'fresh',
    prepare: async (page) => {
      await page.getByRole('tab', { name: 'Holdings' }).click()
      await page.getByRole('button', { name: 'Add holding' }).click()
    },
    // The search is first used while the services are away, so its result cannot come from an
    // earlier read.
    ask: async (page) => {
      await page.getByLabel('Search stocks and funds').fill('600519')
      await page.locator('.add-holding__hint', { hasText: 'Failed' }).waitFor()
    },
    waitUntilFilled: (page) => page.locator('.add-holding__row').first().waitFor(),
  },
  {
    screen: 'the review of a user',
    account: 'fresh',
    prepare: async (page) => {
      await pressRow(page, 'review')
      await page.locator('.canvas-card').first().waitFor()
    },
    ask: async (page) => {
      await page.locator('.canvas-card').first().getByRole('button', { name: 'Edit' }).click()
      await page.locator('.ac-app .error-state:visible').waitFor()
    },
    waitUntilFilled: (page) => page.locator('.canvas-editor').waitFor(),
  },
  {
    screen: 'the script gallery of a user',
    account: 'fresh',
    // Opens the community tab only, which leaves the favorites unread for the next phase.
    prepare: async (page) => {
      await chooseFromMenu(page, 'strategy', 'Script gallery')
      await page.getByRole('tab', { name: 'Community' }).click()
      await page.locator('.script-gallery .ks-empty-state').waitFor()
    },
    ask: async (page) => {
      await page.getByRole('tab', { name: 'Favorites' }).click()
      await page.locator('.script-gallery .error-state').waitFor()
    },
    // A new account has no favorites, so the empty state is the filled one here. It has to take
    // the place of the error.
    waitUntilFilled: (page) => page.locator('.script-gallery .ks-empty-state').waitFor(),
  },
  {
    screen: 'the chart of a visitor',
    account: undefined,
    // The chart is on the page from the start, so there is nothing to load ahead.
    prepare: async () => {},
    ask: async (page) => {
      await page.evaluate(() => workspaceState().setTimeframe('1w'))
      // The failure may show as an overlay or as a notice, and either will do.
      await page.locator('.chart-load-overlay [role="alert"], .chart-notice[data-tone="warning"]').first().waitFor()
    },
    waitUntilFilled: (page) => waitForSeries(page, { timeframe: '1w' }),
  },
]

// The services stop only after each page is prepared, and start only after each has shown its
// failure. The pages are matched to SCREENS by index, so both have to keep the same order.
test('what was asked for while the services were away is there when they are back', async () => {
  const stage = await OwnStage.open()
  const pages: Page[] = []
  // One after the other, or a busy machine would let the first reads of all of them run out of time.
  for (const { account, prepare } of SCREENS) {
    // Wrapped in a function so that openProduct is still called on the stage and keeps its "this".
    const open: typeof stage.openProduct = (path, options) => stage.openProduct(path, options)
    // The pattern matches any message that is not empty, since failed requests are part of this
    // test.
    const page = await openWorkbench('/', { account, expectedErrors: /./ }, open)
    await prepare(page)
    pages.push(page)
  }
  await stage.stop()
  await Promise.all(SCREENS.map(({ ask }, index) => ask(pages[index]!)))
  await stage.start()
  // A wait that fails becomes the text "empty" instead of a rejection, so the comparison at the
  // end names each screen that stayed empty, not just the first.
  const filled = await Promise.all(
    SCREENS.map(({ screen, waitUntilFilled }, index) =>
      waitUntilFilled(pages[index]!).then(
        () => `${screen}: filled`,
        () => `${screen}: empty`,
      ),
    ),
  )
  expect(filled).toEqual(SCREENS.map(({ screen }) => `${screen}: filled`))
})
