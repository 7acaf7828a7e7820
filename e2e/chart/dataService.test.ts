/*
 * Runs the chart against its data service: live updates, loading of history, access when signed
 * out, and the caches that step in when requests fail. The tests act through the page's controls,
 * then poll its status readouts and the bars in the viewport, because answers arrive at no fixed
 * time. The last test depends on its order: memory can be tried only before the reload, the
 * database only after it.
 */
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChartPage, type ChartPage } from './openChartPage.ts'

const DATA_SERVICE = '**/v5/**'

/**
 * The match is exact because a plain name would also match longer labels that contain it.
 */
const readout = ({ page }: Pick<ChartPage, 'page'>, label: string) =>
  page.getByRole('status', { name: label, exact: true }).textContent()

const barsOf = ({ chart }: ChartPage) =>
  chart.evaluate((chart) => {
    const { length, time, last } = chart.getViewport().getAllCandles()
    // Collects the distinct distances between neighbours; `i` counts from the second bar, so
    // `time[i]` is the one before `start`. Times 0, 60000 and 120000 give one step, while a
    // missing bar would add a second, larger one.
    const steps = new Set(Array.from(time.subarray(1, length), (start, i) => start - time[i]!))
    return {
      length,
      steps: [...steps],
      last: `${last?.time} ${last?.close} ${last?.volume}`,
      isWhole: chart.hasNoMoreHistory(),
    }
  })

async function expectLastBarToMove(opened: ChartPage): Promise<void> {
  // The full load has to be in first, or its arrival would pass for a movement of the last bar.
  await expect.poll(() => readout(opened, 'Read')).toContain('1000 bars')
  const { last } = await barsOf(opened)
  await expect.poll(async () => (await barsOf(opened)).last).not.toBe(last)
}

async function enter({ page }: ChartPage, text: string): Promise<void> {
  await page.getByLabel('Instrument').fill(text)
  await page.keyboard.press('Enter')
}

test('a market moves by the stream, and dragging back loads its history without a hole', async () => {
  const opened = await openChartPage({ source: 'service', live: 'on' }, { account: 'fresh' })
  const { page, canvas, press } = opened
  await expectLastBarToMove(opened)
  await expect.poll(() => readout(opened, 'Quote')).toMatch(/^[\d,]+\.\d\d · .+%$/)
  await photograph(page, 'chart/service-live')

  await press('First bar')
  const box = (await canvas.boundingBox())!
  await page.mouse.move(box.x + 200, box.y + 200)
  await page.mouse.down()
  // Dragging to the right brings earlier bars into view; the steps give the chart moves in between
  // rather than one jump.
  await page.mouse.move(box.x + 400, box.y + 200, { steps: 5 })
  await page.mouse.up()
  await expect.poll(async () => (await barsOf(opened)).length).toBeGreaterThanOrEqual(1500)
  // A single step of one minute shows that the loaded history joins the older bars without a gap
  // or a repeat.
  expect((await barsOf(opened)).steps).toEqual([60_000])
})

test('signed out there are days, kept alive by polling, back to the first', async () => {
  const opened = await openChartPage({ source: 'service', live: 'on' }, { language: 'en' })
  const { page, choose, press } = opened
  await expectLastBarToMove(opened)
  // Each poll presses the button once more and then reads the bars, until no earlier history is
  // left.
  await expect
    .poll(async () => (await press('Load history'), barsOf(opened)))
    .toMatchObject({ isWhole: true, steps: [86_400_000] })

  await enter(opened, 'sse.600519')
  await expect.poll(() => readout(opened, 'Identifier')).toBe('cn.stock.sse.600519')
  // The new instrument starts again from 1000 bars, although the one before had been loaded to its
  // beginning.
  await expect.poll(() => barsOf(opened)).toMatchObject({ length: 1000, isWhole: false })
  await photograph(page, 'chart/service-daily')
  await choose('Timeframe', '5m')
  await expect.poll(() => readout(opened, 'Service')).toBe('Sign in to see this data')
  await enter(opened, 'nonsense')
  await expect.poll(() => readout(opened, 'Service')).toBe('This instrument was not found. Check the code.')
})

test('with the data service gone, bars come from memory, and after a reload from the database', async () => {
  const opened = await openChartPage({ source: 'service', symbol: 'btcusdt', timeframe: '1D' }, { language: 'en' })
  const { page, press } = opened
  const expectFrom = async (source: string) => {
    await expect.poll(() => readout(opened, 'Read')).toContain(`1000 bars · ${source}`)
  }
  await expectFrom('network')
  // The route belongs to the page and outlasts a reload, so the service stays unreachable for the
  // rest of the test.
  await page.route(DATA_SERVICE, (route) => route.abort())
  await press('Read again')
  await expectFrom('memory')
  await expect.poll(() => readout(opened, 'Service')).toContain('could not be loaded')

  // The reload must wait until the series is stored, since it wipes the memory and leaves the
  // database as the source.
  await expect.poll(() => page.evaluate(countStoredSeries)).toBe(1)
  await page.reload()
  await expectFrom('indexeddb')
  expect(await readout(opened, 'Quality')).toMatch(/cache|fallback/)
  await photograph(page, 'chart/service-failing')
})

/**
 * Runs inside the page, so it can use nothing from this module's scope.
 */
function countStoredSeries(): Promise<number> {
  return new Promise((resolve) => {
    const opening = indexedDB.open('KestruneDB')
    opening.addEventListener('success', () => {
      const counting = opening.result.transaction('klines').objectStore('klines').count()
      counting.addEventListener('success', () => resolve(counting.result))
      // Closing lets the running count finish first, and keeps repeated polls from piling up open
      // connections.
      opening.result.close()
    })
  })
}
