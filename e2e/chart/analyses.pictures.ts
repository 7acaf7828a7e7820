/*
 * Photographs the chart page with ChanLun alone, with all four analyses, and with the others
 * without ChanLun.
 */
import { test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChartPage } from './openChartPage.ts'

test.each<{ name: string; settings: Record<string, string> }>([
  { name: 'chanlun', settings: { chanLun: 'on' } },
  {
    name: 'all',
    settings: { chanLun: 'on', chanLunPoints: 'assisted', dow: 'on', smc: 'on', mainForce: 'on', thread: 'worker' },
  },
  { name: 'others', settings: { dow: 'on', smc: 'on', mainForce: 'on' } },
])('$name on daily bars', async ({ name, settings }) => {
  const { page, chart, canvas, drawn } = await openChartPage({ sample: 'a-share', timeframe: '1d', ...settings })
  // Either result will do, since the last case has no ChanLun and the first no Dow theory.
  await page.waitForFunction((chart) => chart.getChanLunResult() ?? chart.getDowTheoryResult(), chart)
  // The wheel acts where the pointer is, so it has to be over the canvas first. Moving it away
  // afterwards keeps its traces out of the picture.
  await canvas.hover()
  for (let step = 0; step < 12; step++) await page.mouse.wheel(0, 200)
  await page.mouse.move(0, 0)
  await drawn()
  await photograph(canvas, `analyses-${name}`)
})
