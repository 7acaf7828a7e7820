/*
 * Covers indicators from the click that adds one to the address that restores it, and their
 * behaviour while bars change. Computing is asynchronous, so pictures go through a helper that
 * waits for the results and then for the drawing. Comparisons between separate pages need the same
 * bars in each, which the still chart provides.
 */
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChartPage, type ChartPage } from './openChartPage.ts'

async function computedPicture({ page, canvas, drawn }: ChartPage) {
  // Waiting for attachment is enough, as the element need not be visible. Without this wait the
  // picture could show the indicator before its new values are in.
  await page.locator('.indicator-instances[aria-busy=false]').waitFor({ state: 'attached' })
  await drawn()
  return canvas.getByRole('img').evaluate((main: HTMLCanvasElement) => main.toDataURL())
}

/** The generated bars end at the present minute, which must not pass between two pictures. */
async function openStillChart(settings: Record<string, string>) {
  return openChartPage(
    { bars: '1000', ...settings },
    { prepare: (page) => page.clock.setFixedTime('2026-06-15T02:00:30Z') },
  )
}

test('a click puts an indicator on the chart, its controls change it, and the address brings it back', async () => {
  const opened = await openStillChart({})
  const { page, press } = opened
  const controls = page.getByRole('group', { name: 'BOLL', exact: true })
  // Kept as functions so that each change is made, computed and photographed before the next
  // begins.
  const steps = [
    () => press('BOLL'),
    () => controls.getByLabel('period').fill('40'),
    () => controls.getByLabel('Colour 2').fill('#00ffff'),
    () => controls.getByLabel('Width 1').fill('3'),
    () => controls.getByLabel('Line 3').uncheck(),
  ]
  const pictures = [await computedPicture(opened)]
  for (const step of steps) {
    await step()
    pictures.push(await computedPicture(opened))
  }
  // Six distinct pictures: the bare chart and one after each of the five changes.
  expect(new Set(pictures).size).toBe(steps.length + 1)

  // The address now holds the changed settings. Two new pages are opened from it, differing only
  // in where they compute, and both must match the last picture.
  const query = Object.fromEntries(new URL(page.url()).searchParams)
  const inPool = await computedPicture(await openStillChart(query))
  const onPage = await computedPicture(await openStillChart({ ...query, compute: 'page' }))
  expect(onPage === inPool, 'the page computes the same picture as the pool').toBe(true)
  expect(inPool === pictures.at(-1), 'the address gives the same picture').toBe(true)

  await controls.getByLabel('Visible').uncheck()
  await computedPicture(opened)
  expect(await opened.chart.evaluate((chart) => chart.getContext().overlayIndicators[0]?.config?.visible)).toBe(false)
})

test('indicators follow the living bar, and one that is removed while the pool computes it stays away', async () => {
  // A period of 2 makes the average react strongly to the living bar: closes of 10 and 12 give 11,
  // and a rise of the last to 14 gives 12.
  const opened = await openChartPage({ live: 'on', indicators: 'SMA', 'SMA.period': '2' })
  const { page, chart, press } = opened
  const shown = () =>
    chart.evaluate((chart) =>
      chart.getContext().overlayIndicators.map(({ result }) => [result.type, result.values.sma?.at(-1)]),
    )
  await computedPicture(opened)
  const atFirst = await shown()
  await expect.poll(shown).not.toEqual(atFirst)

  // Two quick clicks add the indicator and take it away again, probably before its result is back.
  await page.getByRole('button', { name: 'VPVR', exact: true }).dblclick()
  await press('Append a bar')
  await computedPicture(opened)
  // The whole list is compared, so a late result that brought the removed indicator back would add
  // a row and fail.
  expect(await shown()).toEqual([['SMA', expect.any(Number)]])
})

test('twelve indicators on one chart', async () => {
  const indicators = 'MA,BOLL,VWAP,SAR,SUPERTREND,ICHIMOKU,KELTNER,NINE_TURN,MACD,RSI,KDJ,OBV'
  const opened = await openChartPage(
    { bars: '1000', indicators },
    { viewport: { width: 1440, height: 1000 }, deviceScaleFactor: 2 },
  )
  await computedPicture(opened)
  // The legend is text in the page, so the canvas picture above does not show that it is filled
  // in.
  await opened.page.getByRole('status', { name: 'Legend' }).getByText('MA60').waitFor()
  await photograph(opened.page, 'chart/indicators-twelve')
})
