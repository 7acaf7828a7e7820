import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChartPage, type ChartPage } from './openChartPage.ts'

const statusOf = ({ page }: ChartPage) => page.getByLabel('Service', { exact: true }).textContent()

const barsOf = ({ chart }: ChartPage) =>
  chart.evaluate((chart) => {
    const { length, time, last } = chart.getViewport().getAllCandles()
    const steps = new Set(Array.from(time.subarray(1, length), (start, i) => start - time[i]!))
    return {
      length,
      steps: [...steps],
      last: `${last?.time} ${last?.close} ${last?.volume}`,
      isWhole: chart.hasNoMoreHistory(),
    }
  })

async function expectLastBarToMove(opened: ChartPage): Promise<void> {
  const { last } = await barsOf(opened)
  await expect.poll(async () => (await barsOf(opened)).last, { timeout: 30_000 }).not.toBe(last)
}

test('a market moves by the stream, and dragging back loads its history without a hole', async () => {
  const opened = await openChartPage({ source: 'service', live: 'on' }, { account: 'fresh' })
  const { page, canvas, press } = opened
  await expect.poll(() => statusOf(opened)).toBe('Streaming')
  await expectLastBarToMove(opened)
  await photograph(page, 'chart/service-live')

  await press('First bar')
  const box = (await canvas.boundingBox())!
  await page.mouse.move(box.x + 200, box.y + 200)
  await page.mouse.down()
  await page.mouse.move(box.x + 400, box.y + 200, { steps: 5 })
  await page.mouse.up()
  await expect.poll(async () => (await barsOf(opened)).length).toBeGreaterThanOrEqual(2000)
  expect((await barsOf(opened)).steps).toEqual([60_000])
})

test('without a token there are days and weeks, kept alive by polling, back to the first', async () => {
  const opened = await openChartPage({ source: 'service', live: 'on' })
  const { page, choose, press } = opened
  await expect.poll(() => statusOf(opened)).toBe('Polling')
  expect(await page.getByLabel('Timeframe').locator('option').allTextContents()).toEqual(['1d', '1w'])
  await expectLastBarToMove(opened)

  await expect
    .poll(async () => (await press('Load history'), barsOf(opened)))
    .toMatchObject({ isWhole: true, steps: [86_400_000] })
  await choose('Instrument', '600519.SH')
  await expect.poll(async () => (await barsOf(opened)).isWhole).toBe(false)
  await opened.drawn()
  await photograph(page, 'chart/service-daily')
})
