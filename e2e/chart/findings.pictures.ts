/*
 * Takes pictures of what the pattern, divergence and resonance settings put on the chart, and of a
 * sheet of structures.
 */
import { test } from 'vitest'
import { openShowcase, photograph } from '#e2e/harness/openPage.ts'
import { openChartPage } from './openChartPage.ts'

test('the sheet of all structures', async () => {
  const page = await openShowcase('patterns', { edition: 'global', viewport: { width: 2000, height: 1500 } })
  await page.getByText('spike_bottom').waitFor()
  await photograph(page, 'findings-structures')
})

test.each([
  ['patterns', { patterns: 'on', sample: 'a-share', timeframe: '1d', language: 'en' }],
  ['votes', { divergences: 'on', resonance: 'on', indicators: 'MACD,RSI', theme: 'classic-light' }],
])('what the engines find: %s', async (name, settings) => {
  const { page, canvas, drawn } = await openChartPage(settings, { viewport: { width: 2000, height: 900 } })
  // Until the renderer exists the optional call gives undefined, which is not false, so the wait
  // covers both its creation and its first work.
  await page.waitForFunction('chart.getContext().renderers.marksRenderer?.isIdle() === false')
  await drawn()
  await photograph(canvas, `findings-${name}`)
})
