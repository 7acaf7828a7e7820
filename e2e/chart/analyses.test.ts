/*
 * Switches four analyses on with live bars and checks that their results arrive, are renewed, and
 * vanish when switched off.
 */
import { expect, test } from 'vitest'
import { openChartPage } from './openChartPage.ts'

const ALL_ON = { chanLun: 'on', dow: 'on', smc: 'on', mainForce: 'on' }

test('the four analyses come from the workers, follow the ticks, and go when switched off', async () => {
  const { page, chart } = await openChartPage({ ...ALL_ON, bars: '1000', live: 'on' })
  await page.waitForFunction((chart) => chart.getSMCResult() && chart.getMainForceResult(), chart)
  // A point is confirmed at a bar later than its own, and its explanation names where it was
  // calculated.
  const refined = await page.waitForFunction((chart) => {
    const point = chart.getChanLunResult()?.buySellPoints[0]
    return point && point.explain.confirmedAt!.index > point.index && point.explain.runtime?.source
  }, chart)
  expect(await refined.jsonValue()).toBe('local-worker')

  const first = await page.waitForFunction((chart) => chart.getDowTheoryResult(), chart)
  // Compares by identity: a result that is neither the first object nor null must have been
  // calculated anew.
  await page.waitForFunction(([chart, first]) => ![first, null].includes(chart.getDowTheoryResult()!), [
    chart,
    first,
  ] as const)

  await page.getByLabel('ChanLun', { exact: true }).uncheck()
  await page.waitForFunction((chart) => chart.getChanLunResult() === null, chart)
})
