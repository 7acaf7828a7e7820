/*
 * Takes the workbench through journeys of a user: settings that outlast a reload, addresses and
 * history, signing out, a stopped data service, zoom, resizing and the keyboard. The tests act
 * through the screen and then read the outcome from the address, from the store in the page or
 * from the chart itself. Those values often settle a little later than the click, which is why
 * many checks poll. The test that stops the data service runs a stage of its own, so that no other
 * test loses its server.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { noteLoadedFiles } from '#e2e/phone/untilKept.ts'
import type { ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import { chooseFromMenu, openWorkbench, pickInstrument } from './openWorkbench.ts'

const queryOf = (page: Page) => Object.fromEntries(new URL(page.url()).searchParams)
const symbolOf = (page: Page) => page.evaluate(() => workspaceState().currentSymbol)
const settingsOf = (page: Page) => page.evaluate(() => workspaceState().chartSettings)

/** What each item of the display menu changes. */
const DISPLAY: Record<string, Partial<ChartSettings>> = {
  'Percent scale': { scaleType: 'percent' },
  'Log scale': { scaleType: 'log' },
  'Invert scale': { invertScale: true },
  'Grid lines': { showGrid: false },
  'High and low': { showHighLowMarks: false },
  'Dragon-Tiger marks': { showDragonMarks: false },
  'Double-click hides indicators': { dblClickTogglesIndicators: true },
}

test('a timeframe of three hours, its pin, chart type, display and theme are as they were after a reload', async () => {
  const page = await openWorkbench()
  const timeframeMenu = page.locator('[data-row="timeframe-menu"]')
  await timeframeMenu.click()
  // Zero is tried first, to see it refused with a message and the form still usable. The 3 below
  // then goes into the same open menu.
  await page.getByRole('textbox', { name: 'Number' }).fill('0')
  await page.keyboard.press('Enter')
  await page.getByRole('alert').getByText('Enter a whole number').waitFor()
  await page.getByLabel('Unit').selectOption({ label: 'h' })
  await page.getByRole('textbox', { name: 'Number' }).fill('3')
  await page.keyboard.press('Enter')
  await waitForSeries(page, { timeframe: 'custom_3H' })

  await timeframeMenu.click()
  await page.getByRole('menuitemcheckbox', { name: 'Unpin' }).first().click()
  // Pins the last timeframe in the menu. With the first one unpinned above, this leads to the row
  // of buttons expected after the reload.
  await page.getByRole('menuitemcheckbox').last().click()
  await page.keyboard.press('Escape')
  await chooseFromMenu(page, 'chart-type', 'Hollow candles')
  for (const [item, change] of Object.entries(DISPLAY)) {
    const before = await settingsOf(page)
    await chooseFromMenu(page, 'display', item)
    // Compares all settings, so an item that also changed something else would fail. The changes
    // add up over the loop, and Log scale takes the place of Percent scale because both set
    // `scaleType`.
    expect(await settingsOf(page), item).toEqual({ ...before, ...change })
  }
  const chosen = await settingsOf(page)
  expect(chosen.chartType).toBe('hollow')
  await chooseFromMenu(page, 'theme', 'Warm light')
  await page.getByRole('button', { name: '1D', exact: true }).click()

  await page.reload()
  await waitForSeries(page, { timeframe: '1d' })
  // The buttons stand in order of length, not of pinning: 3h was added last and yet comes second.
  await expect.poll(() => page.locator('.timeframes__button').allTextContents()).toEqual(['1h', '3h', '1D', '1W'])
  expect(await settingsOf(page)).toEqual(chosen)
  expect(await page.getAttribute('html', 'data-theme-id')).toBe('eye-light')
})

test('the back button tells the index 000001 from the stock, however fast it is pressed', async () => {
  const page = await openWorkbench('/?symbol=000001&market=SZ&type=stock')
  await expect.poll(() => symbolOf(page)).toMatchObject({ code: '000001', market: 'SZ' })
  // Leads from the stock to the index of the same code, so the market and type alone tell the two
  // entries apart.
  await page.keyboard.press('F3')
  await expect
    .poll(() => queryOf(page))
    .toMatchObject({ symbol: '000001', market: 'SH', type: 'index', tab: 'watchlist' })

  await page.goBack()
  await expect.poll(() => symbolOf(page)).toMatchObject({ market: 'SZ', type: 'stock' })
  const entryCount = await page.evaluate(() => history.length)
  // `page.goBack` would already return when the page completes its address, and the next step could undo this one.
  await page.evaluate(async () => {
    // Even steps go forward and odd ones back. From the stock, eleven forward and ten back end one
    // entry ahead, on the index.
    for (let step = 0; step < 21; step++) {
      // Listens before it moves, or a quick `popstate` could pass unheard and the loop would hang.
      const arrived = new Promise((resolve) => addEventListener('popstate', resolve, { once: true }))
      history.go(step % 2 === 0 ? 1 : -1)
      await arrived
    }
  })
  await expect.poll(() => symbolOf(page)).toMatchObject({ market: 'SH', type: 'index' })
  // Moving through the history must not add entries, since a new one would cut off those ahead.
  expect(await page.evaluate(() => history.length)).toBe(entryCount)
})

test('a bare US code in the address is asked of the catalogue', async () => {
  const page = await openWorkbench('/?symbol=AAPL')
  await expect.poll(() => queryOf(page)).toMatchObject({ symbol: 'AAPL', market: 'US' })
})

test.each([
  { name: 'an unknown symbol', query: 'symbol=NOSUCH&market=US' },
  { name: 'an endless symbol', query: `symbol=${'9'.repeat(10_000)}` },
  { name: 'a tab named __proto__', query: 'tab=__proto__' },
])('an address with $name falls back to what is shown', async ({ query }) => {
  const page = await openWorkbench('/?symbol=000001&market=SZ&type=stock')
  // Waits until the first instrument is really shown, since that is what the bad address is to
  // fall back to.
  await waitForSeries(page, { code: '000001' })
  await page.goto(new URL(`/?${query}`, page.url()).href)
  await expect.poll(() => queryOf(page)).toMatchObject({ symbol: '000001', tab: 'watchlist' })
})

test('the instrument of a user who signs out is not left to the guest', async () => {
  const page = await openWorkbench()
  await pickInstrument(page.locator('.instrument-button'), '00700')
  await expect.poll(() => queryOf(page)['symbol']).toBe('00700')
  await chooseFromMenu(page, 'account', 'Sign out')
  await page.getByRole('dialog').getByRole('button', { name: 'Sign out' }).click()
  await page.getByRole('button', { name: 'Sign in for simulated prices' }).waitFor()
  // Exact equality: the symbol must leave the address altogether, so that a reload does not bring
  // it back.
  await expect.poll(() => queryOf(page)).toEqual({ tab: 'watchlist' })
  expect((await symbolOf(page))?.code).not.toBe('00700')
})

test('the status bar says that the data service has stopped, and that it is back', async () => {
  const stage = await OwnStage.open()
  // The stop also ends the server of the page's files, while some screens may still be loading theirs.
  const prepare = async (opened: Page) => {
    await noteLoadedFiles(opened)
    // Serves the page's files from the build on disk, which goes on working while the stage is
    // stopped.
    await opened.route('**/assets/*', (route) =>
      route.fulfill({ path: `dist/page${new URL(route.request().url()).pathname}` }),
    )
  }
  const page = await openWorkbench('/', { prepare, expectedErrors: /fetch|network/i }, (path, options) =>
    stage.openProduct(path, options),
  )
  const healthy = page.getByRole('img', { name: 'Market data: Connected' })
  await healthy.waitFor()
  // The dialog's code must come before the stop, since a user's page gets no files after it.
  await page.waitForFunction(() => [...loadedFiles!].some((path) => path.includes('/DegradeSummaryDialog-')))
  await stage.stop()
  // Matched by its beginning, because the rest of the name changes with the state of the
  // connection.
  await page.getByRole('button', { name: /^Market data: / }).click()
  const dialog = page.getByRole('dialog', { name: 'Market data status' })
  await dialog.getByRole('button', { name: 'Check again' }).click()
  await dialog.getByText('The data service').waitFor()
  await photograph(page, 'workbench/data-source')
  await stage.start()
  await healthy.waitFor()
  // Nobody closes the dialog here. It has to go by itself once the service is back.
  await dialog.waitFor({ state: 'detached' })
})

test('at an interface zoom of 150 % the charts have a pixel for each of the screen, and a divider follows the pointer', async () => {
  const page = await openWorkbench()
  await chooseFromMenu(page, 'layout', '1×2')
  await page.evaluate(() => workspaceState().setUiZoom(150))
  // Screen pixels per canvas pixel. At a zoom of 150 %, a canvas still drawn at its old size would
  // give about 1.5, and the check accepts less than 0.05 away from 1.
  const coarseness = () =>
    page.evaluate(() => {
      const { canvas } = hostedChart.controller.getContext().canvasManager.overlay
      return canvas.getBoundingClientRect().width / canvas.width
    })
  await expect.poll(coarseness).toBeCloseTo(1, 1)

  const divider = page.locator('.chart-grid__divider[aria-orientation="vertical"]')
  const { x, y } = (await divider.boundingBox())!
  // Grabs the divider 3 pixels inside its left edge and lets go 100 pixels further on, so its own
  // edge must move by 100 as well.
  await page.mouse.move(x + 3, y + 100)
  await page.mouse.down()
  await page.mouse.move(x + 103, y + 100)
  await page.mouse.up()
  await expect.poll(async () => (await divider.boundingBox())!.x).toBeCloseTo(x + 100, 0)
  await photograph(page, 'workbench/zoomed')
})

test('a window that is dragged narrow and back, with a menu open, keeps its chart and never scrolls sideways', async () => {
  const page = await openWorkbench()
  // Holds on to the chart object itself. Asking for `hostedChart` again at the end could return a
  // new one and hide that the old one was disposed.
  const chart = await page.evaluateHandle(() => hostedChart)
  await page.locator('[data-row="display"]').click()
  // Crosses the border at 768 twice: 800 has the status bar, 320 the bottom bar, and 1440 the
  // status bar again.
  for (const width of [800, 320, 1440]) {
    await page.setViewportSize({ width, height: 800 })
    await page.locator(width < 768 ? '.bottom-bar' : '.status-bar').waitFor()
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width)
  }
  expect(await chart.evaluate(({ isDisposed }) => isDisposed)).toBe(false)
  await chooseFromMenu(page, 'chart-type', 'Renko')
})

test('the shortcut list opens for a guest, holds only keys that work, and can be searched', async () => {
  const page = await openWorkbench('/', { account: undefined })
  await page.keyboard.press('Control+/')
  const dialog = page.getByRole('dialog', { name: 'Keyboard shortcuts' })
  const rows = dialog.locator('.shortcut-help__row')
  await dialog.getByRole('textbox').fill('ctrl+/')
  // One row is left, and its text runs together without spaces because it is read from several
  // elements.
  expect(await rows.allTextContents()).toEqual(['Shortcut listShift?orCtrl/'])
  // The search text stays in place, so the group and the text must both match, and nothing does.
  await dialog.getByRole('button', { name: 'Chart', exact: true }).click()
  await dialog.getByText('No matching shortcuts').waitFor()
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })

  await page.keyboard.press('F8')
  await waitForSeries(page, { timeframe: '1w' })
})

test('from the address bar, Tab and Enter lead to the chart, and its ring shows', async () => {
  const page = await openWorkbench()
  // The browser's own bars are out of a journey's reach. The focus begins at the page's top, as it does when it leaves them.
  await page.evaluate(() => {
    // Removing a focused element leaves the browser's starting point for Tab where it stood, at
    // the top of the page.
    const top = document.body.insertBefore(document.createElement('input'), document.body.firstChild)
    top.focus()
    top.remove()
  })
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  const chart = page.getByRole('application', { name: /Daily$/ })
  const ringOf = (element: Element) => getComputedStyle(element, '::after').borderStyle
  // Both locators must meet in one element, so the focus has to be on the chart itself and not on
  // something inside it.
  expect(await chart.and(page.locator(':focus')).evaluate(ringOf)).toBe('solid')
})
