/*
 * Checks that findings reach the chart's context and are replaced as live bars change.
 */
import { expect, test } from 'vitest'
import { openChartPage } from './openChartPage.ts'

test('the engines’ findings show on the test page, and follow the living bars', async () => {
  const { page, chart } = await openChartPage({ patterns: 'on', divergences: 'on', resonance: 'on', live: 'on' })
  await page.waitForFunction('chart.getContext().divergenceRecords.length > 0')
  // A handle keeps the reference inside the page. A copy brought out and back would differ from
  // any array, and the identity check would pass at once.
  const before = await chart.evaluateHandle((chart) => chart.getContext().divergenceRecords)
  await expect
    .poll(() => chart.evaluate((chart, old) => chart.getContext().divergenceRecords !== old, before))
    .toBe(true)

  const ids = await chart.evaluate((chart) => chart.getContext().patternOverlay!.structures.map(({ id }) => id))
  expect(ids).toContainEqual(expect.stringMatching(/^\w+:(small|medium|large):\d+/))
})
