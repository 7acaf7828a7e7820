// What was opened while the services were away fills as soon as they are back, without a press.
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'

interface Screen {
  screen: string
  account: 'fresh' | undefined
  /** Loads the screen's code, so that only its data will be missing. */
  prepare: (page: Page) => Promise<unknown>
  /** Asks for something that the page has not read yet. */
  ask: (page: Page) => Promise<unknown>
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
      await page.locator('.news .error-state').waitFor()
    },
    // An instrument may have no news.
    waitUntilFilled: (page) => page.locator('.news :is(.news-item, .ks-empty-state)').first().waitFor(),
  },
  {
    screen: 'the rankings of a user',
    account: 'fresh',
    prepare: async (page) => {
      await pressRow(page, 'auction')
      await page.getByRole('radio', { name: 'US' }).waitFor()
    },
    ask: async (page) => {
      await page.getByRole('radio', { name: 'US' }).click()
      await page.getByRole('alert').first().waitFor()
    },
    waitUntilFilled: (page) => page.locator('.market-row:not(.market-row--head)').first().waitFor(),
  },
  {
    screen: 'the chart of a visitor',
    account: undefined,
    prepare: async () => {},
    ask: async (page) => {
      await page.evaluate(() => workspaceState().setTimeframe('1w'))
      await page.locator('.chart-load-overlay [role="alert"], .chart-notice[data-tone="warning"]').first().waitFor()
    },
    waitUntilFilled: (page) => waitForSeries(page, { timeframe: '1w' }),
  },
]

test('what was asked for while the services were away is there when they are back', async () => {
  const stage = await OwnStage.open()
  const open = ({ account }: Screen) =>
    openWorkbench('/', { account, expectedErrors: /./ }, (path, options) => stage.openProduct(path, options))
  const pages = await Promise.all(SCREENS.map(open))
  await Promise.all(SCREENS.map(({ prepare }, index) => prepare(pages[index]!)))
  await stage.stop()
  await Promise.all(SCREENS.map(({ ask }, index) => ask(pages[index]!)))
  await stage.start()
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
