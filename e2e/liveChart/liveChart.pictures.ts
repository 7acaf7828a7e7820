// The chart in every theme, in two languages and at three widths, and in the states that it rarely shows.
import type { Page, Route } from 'playwright'
import { test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { openProduct, PHONE, photograph } from '#e2e/harness/openPage.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { exposeChart, photographChart, waitForSeries } from './openChart.ts'

const SCREENS = {
  laptop: { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 2 },
  wide: { viewport: { width: 2560, height: 1440 } },
  phone: PHONE,
}
const ONE_CHART = '/?mode=chart&symbol=600519.SH&tf=1d'

test.each([
  { theme: 'classic-dark', language: 'en', screen: 'laptop' },
  { theme: 'eye-light', language: 'zh-CN', screen: 'laptop' },
  { theme: 'classic-light', language: 'en', screen: 'wide' },
  { theme: 'eye-dark', language: 'zh-CN', screen: 'wide' },
  { theme: 'classic-light', language: 'zh-CN', screen: 'phone' },
  { theme: 'eye-dark', language: 'en', screen: 'phone' },
] as const)('$theme, $language, $screen', async ({ theme, language, screen }) => {
  const choice = JSON.stringify({ state: { currentTheme: theme }, version: 0 })
  // The init script runs before the page's own code, so the stored theme is already there when the
  // product first reads it.
  const chooseTheme = (page: Page) =>
    page.addInitScript((text) => localStorage.setItem('kestrune___web__:theme-store', text), choice)
  const page = await openProduct(ONE_CHART, {
    ...SCREENS[screen],
    language,
    // Both scripts have to be registered before the page loads: one for the chart that the test
    // reaches into, the other for the theme.
    prepare: (opened) => opened.addInitScript(exposeChart).then(() => chooseTheme(opened)),
  })
  await waitForSeries(page)
  const indicators = [
    createIndicatorInstance('EMA', { params: { periods: [20, 60] } }),
    createIndicatorInstance('MACD'),
  ]
  await page.evaluate((added) => {
    workspaceState().updateChartSettings({ showVolume: true })
    added.forEach(workspaceState().addIndicator)
  }, indicators)
  // The MACD panel exists before its result does. Its first bar time shows that there is something
  // to draw.
  await page.waitForFunction(() => hostedChart.controller.getContext().subIndicators[0]?.firstBarTime)
  await photographChart(page, `${screen}-${theme}-${language}`)

  // Goes offline only after the first picture, which would otherwise show the notice as well.
  await page.context().setOffline(true)
  await page.locator('.chart-notice').waitFor()
  await page.locator('[aria-haspopup=menu]').click()
  await photographChart(page, `${screen}-${theme}-${language}-offline-menu`)
})

test('waiting and failed', async () => {
  // A held route is neither answered nor refused, which keeps the page waiting for as long as the
  // picture needs.
  const held: Route[] = []
  // Covers the bars and the static files, so neither the data nor the code loaded from there can
  // arrive.
  const barsRoute = new RegExp(`${DATA_ROUTES.bars}|/static/`)
  const page = await openProduct(ONE_CHART, {
    language: 'en',
    prepare: (opened) => opened.route(barsRoute, (route) => held.push(route)),
  })
  await page.getByText('Loading the chart…').waitFor()
  // The text can be found while the skeleton is still transparent, so the picture waits until it
  // is fully visible.
  await page.waitForFunction(() => getComputedStyle(document.querySelector('.chart-skeleton')!).opacity === '1')
  await photograph(page, 'live-chart/waiting')

  // The route registered last is asked first, so new requests now fail at once. This comes before
  // the held ones are refused, because a repeated request would otherwise be held again and the
  // failure might never show.
  await page.route(barsRoute, (route) => route.abort())
  for (const route of held) await route.abort()
  await page.getByText('Failed to load the chart').waitFor()
  await photograph(page, 'live-chart/failed')
})
