/*
 * Drives the phone's chart through three long journeys in a browser: a custom timeframe with
 * comparison instruments and the quote, the chart laid on its side, and a training question on a
 * narrow screen. The steps of a test build on one another: a sheet, a history entry or an
 * orientation left by one is what the next starts from. What is open is read from the DOM, while
 * series, visible range and size are asked of `hostedChart.controller` inside the page. Most of
 * these readings are polled, because the chart follows the page with a delay.
 */
import { expect, test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { dragFinger } from './gestures.ts'

test('a chart of 90 minutes, two instruments over it, of which one is hidden and one goes, and its quote', async () => {
  const page = await openWorkbench('/', PHONE)
  await pressRow(page, 'timeframe-menu')
  await page.getByPlaceholder('90').fill('90')
  await page.getByLabel('Unit').selectOption({ label: 'h' })
  // The number stays in the field while the unit changes, so the refusal of 90 h and the button
  // "Add 90 min" both come from the one 90 typed above.
  await page.getByText('90 h is not available for this instrument').waitFor()
  await page.getByLabel('Unit').selectOption({ label: 'min' })
  await page.getByRole('button', { name: 'Add 90 min' }).tap()
  await waitForSeries(page, { timeframe: 'custom_90m' })

  await pressRow(page, 'compare')
  await page.getByRole('button', { name: 'Jingzhou Bank' }).tap()
  // The first series has to stand before the second is picked, as `lines` is compared as an
  // ordered list further down.
  await page.waitForFunction(() => hostedChart.controller.hasComparisonSeries())
  await page.getByRole('button', { name: 'Add an instrument' }).tap()
  const picker = page.getByRole('dialog', { name: 'Add an instrument' })
  await picker.getByRole('combobox').fill('00700')
  // An option is tapped once the list is no longer busy. Before that, the first one could still
  // belong to the list shown before the code was typed.
  await picker.locator('[role="listbox"][aria-busy="false"]').getByRole('option').first().tap()
  await picker.waitFor({ state: 'detached' })
  const lines = () =>
    page.evaluate(() =>
      hostedChart.controller.getContext().comparisonSeries.map(({ symbol, hidden }) => `${symbol} ${hidden}`),
    )
  await page.getByRole('button', { name: 'Hide Tinggu Software' }).tap()
  // Hiding keeps the series in the chart's list with its flag set, whereas removing it below takes
  // the entry out.
  await expect.poll(lines).toEqual(['Jingzhou Bank false', 'Tinggu Software true'])
  await page.getByRole('button', { name: 'Remove Jingzhou Bank' }).tap()
  await expect.poll(lines).toEqual(['Tinggu Software true'])
  await page.goBack()
  // The one series left is the hidden one, and the row still counts it: 1 of 4.
  await page.getByRole('menuitem', { name: /^Compare\s*1\/4/ }).waitFor()
  await page.goBack()

  // The last element of the price holds the written change, and only its first character is
  // compared, together with the sign that sets the colour. A text that begins with "+" and a sign
  // of 1 give "+ 1", and a fall that is rounded to zero gives "0 -1". The minus is the typographic
  // one, not a hyphen.
  const [change, sign] = await page
    .locator('.headline-price')
    .evaluate((price) => [price.lastElementChild!.textContent, price.dataset['sign']])
  // A change too small to be written has a colour, but no sign.
  expect(['+ 1', '− -1', '0 1', '0 0', '0 -1']).toContain(`${change?.[0]} ${sign}`)
  await pressRow(page, 'market')
  const view = page.getByRole('dialog', { name: 'Lanchuan Spirits' })
  await view.getByText('Prev close').waitFor()
  await view.getByRole('button', { name: 'Full data' }).tap()
  await view.getByText('Company profile').waitFor()
  await page.goBack()
  // The full data opened inside the same dialog, so a single step back closes all of it and leaves
  // the chart's address as it was.
  await view.waitFor({ state: 'detached' })
  expect(new URL(page.url()).pathname).toBe('/chart')
})

test('an upright phone shows its chart on its side with its sheets, until it is turned itself or another page opens', async () => {
  const page = await openWorkbench('/', PHONE)
  await waitForSeries(page)
  const turned = page.locator('[data-forced-landscape]')
  const more = page.getByRole('button', { name: 'More' })
  // Needs an upright page with no sheet over it, since it begins at the "More" button. It returns
  // once the chart lies on its side, so a gesture may follow at once.
  async function turn(): Promise<void> {
    await more.tap()
    await page.getByRole('menuitem', { name: 'Chart in landscape' }).tap()
    await turned.waitFor()
  }
  await turn()
  const endOf = () => page.evaluate(() => hostedChart.controller.getViewport().getVisibleRange().end)
  const before = await endOf()
  // The finger goes down the page from y 300 to y 600. On a chart that lies on its side this runs
  // along the time axis, so the visible range must end at an earlier bar.
  await dragFinger(page, { x: 200, y: 300 }, { y: 300 })
  await expect.poll(endOf).toBeLessThan(before)
  await page.goBack()
  await turned.waitFor({ state: 'detached' })

  await turn()
  await page.getByRole('button', { name: 'Back to portrait' }).tap()
  await turned.waitFor({ state: 'detached' })
  await turn()
  await page.setViewportSize({ width: 760, height: 360 })
  // The page is now wider than it is high, so the landscape must come from the phone itself and
  // the forced mark must be gone. Turning it upright again may not bring the forced one back,
  // which the next wait checks.
  await page.locator('[data-landscape]:not([data-forced-landscape])').waitFor()
  await page.setViewportSize(PHONE.viewport!)
  await page.locator('.phone-shell:not([data-landscape])').waitFor()

  await pressRow(page, 'chart-type')
  const renko = page.getByRole('menuitemradio', { name: 'Renko' })
  await renko.waitFor()
  await page.setViewportSize({ width: 760, height: 360 })
  // The sheet below has one row less now, and the menu still belongs to its own.
  await page.getByRole('menuitem', { name: 'Chart in landscape' }).waitFor({ state: 'detached' })
  // Counted at once and not waited for: the row below has already gone, so a menu that went with
  // it would be missing here.
  expect(await renko.count()).toBe(1)
  await page.setViewportSize(PHONE.viewport!)
  // One step for the menu and one for the sheet beneath it, because `turn` has to reach the button
  // under both.
  await page.goBack()
  await page.goBack()

  await turn()
  await more.tap()
  // The sheet lies as the chart does.
  await turned.locator('[data-row="alerts"]').tap()
  await turned.waitFor({ state: 'detached' })
  expect(new URL(page.url()).pathname).toBe('/alerts')
})

test('a narrow phone scrolls to the timeframe of a question, and shows it beside the chart when it is turned', async () => {
  const page = await openWorkbench('/', { ...PHONE, viewport: { width: 320, height: 760 } })
  await pressRow(page, 'training')
  await page.locator('.training-setup [type="submit"]').tap()
  const question = page.locator('.training-dock')
  await question.waitFor()
  const timeframe = page.locator('.timeframes__pinned [aria-current="true"]')
  // Compares right edges alone. In a strip that ends at 320, a button that ends at 350 is out of
  // view until the strip has scrolled by 30.
  const isInView = () =>
    timeframe.evaluate(
      (button) => button.getBoundingClientRect().right <= button.parentElement!.getBoundingClientRect().right,
    )
  await expect.poll(isInView).toBe(true)
  await page.setViewportSize({ width: 760, height: 360 })
  const chartSize = () => page.evaluate(() => hostedChart.controller.getViewport().getConfig())
  await expect.poll(async () => (await chartSize()).height).toBeGreaterThan(200)
  // The chart takes its new size some frames after the page has.
  const place = async () => {
    // Taking the chart to begin at the page's left edge, its width is also where it ends, so the
    // difference is the gap between chart and question. With a precision of -1, `closeTo` accepts
    // less than 5 px either way: 4 passes, 6 does not.
    const box = (await question.boundingBox())!
    return { gapPx: box.x - (await chartSize()).width, isWithin: box.y + box.height <= 360 }
  }
  await expect.poll(place).toEqual({ gapPx: expect.closeTo(0, -1), isWithin: true })
})
