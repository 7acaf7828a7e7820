// The workbench loads its frame, its docks and its screens after the first bars. Here they come late, or not at all.
import { expect, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { openProduct, photograph } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { exposeCharts } from './grid.ts'
import { openWorkbench } from './openWorkbench.ts'

test('a menu whose code does not load fails alone, and can be tried again', async () => {
  const page = await openWorkbench('/', { expectedErrors: /ChartTypeMenu|pane "chart-type"/ })
  // Set before the click, because the menu's code is only asked for when the menu opens.
  await page.route('**/assets/ChartTypeMenu-*', (route) => route.abort())
  await page.locator('[data-row="chart-type"]').click()
  const retry = page.locator('.ks-lazy-error button')
  await retry.waitFor()
  await photograph(page, 'workbench/failed-menu')
  // The chart must still have its series while the menu shows its error.
  await waitForSeries(page)
  // With the route still in place, the retry would be aborted like the first request.
  await page.unrouteAll()
  await retry.click()
  await page.getByRole('menuitemradio', { name: 'Renko' }).waitFor()
})

test("one screen's lost stylesheet does not keep another screen from loading", async () => {
  const page = await openWorkbench('/', {
    expectedErrors: /WatchlistPanel/,
    // The watchlist loads along with the page, so the route has to be there before the page opens.
    // Only the stylesheet is aborted; the panel's script still arrives.
    prepare: (opened) => opened.route('**/assets/WatchlistPanel-*.css', (route) => route.abort()),
  })
  await page.locator('.pane .ks-lazy-error').waitFor()
  await page.locator('[data-row="chart-type"]').click()
  await page.getByRole('menuitemradio', { name: 'Renko' }).waitFor()
})

test('a dock and a dialog whose code does not load can be tried again, or left by Escape', async () => {
  const files = /(DrawingToolbar|SettingsModal)-/
  const page = await openWorkbench('/', {
    expectedErrors: /DrawingToolbar|SettingsModal|Drawing/,
    // Both files fail from the start: the dock shows its error by itself, the dialog only once its
    // row is pressed.
    prepare: (opened) => opened.route(files, (route) => route.abort()),
  })
  await page.locator('[data-row="settings"]').click()
  await page.locator('.ks-late-dialog .ks-lazy-error').waitFor()
  await photograph(page, 'workbench/failed-dock')
  await page.keyboard.press('Escape')
  // Waits until the dialog has left the document, since one that was merely hidden would not count
  // as closed.
  await page.locator('.ks-late-dialog').waitFor({ state: 'detached' })

  const retry = page.locator('.dock--left .ks-lazy-error button')
  await retry.waitFor()
  await page.unrouteAll()
  await retry.click()
  await page.locator('.dock--left [data-collapsed]').waitFor()
})

test('a key that is pressed before the frame has loaded waits for it', async () => {
  // The promise runs its callback at once, so `letLoad` is already the real resolver when the test
  // calls it. The empty function only gives the variable a first value.
  let letLoad = () => {}
  const mayLoad = new Promise<void>((resolve) => (letLoad = resolve))
  // `openWorkbench` would wait for the frame's rows, which cannot come while the frame is held
  // back, so the page is opened directly and `exposeCharts` is added here.
  const page = await openProduct('/', {
    language: 'en',
    account: 'fresh',
    prepare: async (opened) => {
      await opened.addInitScript(exposeCharts)
      await opened.route(/\/assets\/frame-[^/]+\.js/, (route) => mayLoad.then(() => route.continue()))
    },
  })
  await waitForSeries(page)
  // The second is the repeat of a key that is held down, which must not change the timeframe again.
  await page.keyboard.down('F8')
  await page.keyboard.down('F8')
  letLoad()
  await waitForSeries(page, { timeframe: '1w' })
})

test('after the first bars, what fills the places around the charts is asked for before what nobody sees', async () => {
  const names: string[] = []
  const page = await openWorkbench('/', {
    prepare: async (opened) => {
      // Keeps the name before an eight-character hash: "first-screens-Ab12Cd34.js" gives
      // "first-screens". Other requests add an empty string, which matches no name below.
      opened.on('request', (request) => names.push(/([\w-]+)-[\w-]{8}\.js$/.exec(request.url())?.[1] ?? ''))
    },
  })
  await page.locator('.dock--left [data-collapsed]').waitFor()
  // Once this name is in the list, its index is a real place to compare the others with.
  await expect.poll(() => names).toContain('startScriptLibrary')
  const placeOf = (name: string) => names.indexOf(name)
  const seen = ['frame', 'DrawingToolbar', 'WatchlistPanel', 'first-screens', 'ChartOverlayTop']
  // A file that was never asked for has index -1 and would pass as early, so it is caught
  // separately.
  expect(seen.filter((name) => placeOf(name) < 0 || placeOf(name) > placeOf('startScriptLibrary'))).toEqual([])
})

test('the first bars leave room for the panels of indicators, whose results come later', async () => {
  const page = await openWorkbench()
  await page.evaluate((macd) => workspaceState().addIndicator(macd), createIndicatorInstance('MACD'))
  // A handler that neither continues nor aborts leaves the request pending, so these two scripts
  // never arrive after the reload.
  await page.route(/\/assets\/(upkeep|frame)-[^/]+\.js/, () => {})
  await page.reload()
  await waitForSeries(page)
  expect(await page.evaluate(() => hostedChart.controller.getContext().subIndicators.map(({ type }) => type))).toEqual([
    'MACD',
  ])
})
