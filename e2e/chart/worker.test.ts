import { expect, test } from 'vitest'
import { countDifferences } from '#e2e/harness/countDifferences.ts'
import { openChartPage, type ChartPage } from './openChartPage.ts'

const SETTINGS = { bars: '1000', indicators: 'BOLL,MACD', compute: 'page', language: 'ja' }

/** What the screen shows with the crosshair on the chart. */
async function look({ page, canvas, drawn }: ChartPage): Promise<Buffer> {
  await page.mouse.move(400, 200)
  await drawn()
  return canvas.screenshot()
}

test.each([1, 1.5, 2])(
  'the picture stays when a worker takes over, and when it fails, at pixel ratio %d',
  async (ratio) => {
    const opened = await openChartPage(SETTINGS, {
      deviceScaleFactor: ratio,
      expectedErrors: /ChartWorker error/,
      // Each new chart makes its bars up to the present minute, so a minute that passed would shift the picture.
      prepare: (page) => page.clock.setFixedTime('2026-06-15T02:00:30Z'),
    })
    const workerMode = () => opened.page.evaluate('window.chart.getRenderDiagnostics().workerMode')
    await expect.poll(() => opened.page.evaluate('window.chart.getContext().subIndicators.length')).toBe(1)
    // Texts, fonts and some painters arrive after the first frame, and the picture to compare with must have them all.
    await opened.page.waitForLoadState('networkidle')
    await opened.page.evaluate('document.fonts.ready.then(() => undefined)')
    let onPage = await look(opened)
    const changes = async () => {
      const before = onPage
      onPage = await look(opened)
      return countDifferences(opened.page, before, onPage)
    }
    await expect.poll(changes).toBe(0)
    const differences = async () => countDifferences(opened.page, onPage, await look(opened))

    await opened.choose('Drawn by', 'worker')
    expect(await workerMode()).toBe(true)
    await expect.poll(differences).toBe(0)

    await opened.press('Make the worker fail')
    await expect.poll(workerMode).toBe(false)
    await expect.poll(differences).toBe(0)
    await expect.poll(() => opened.page.workers().length).toBe(0)
  },
)
