/*
 * Works through the touch gestures of the watchlist in one go: pulling refreshes, a swipe to the
 * left offers the groups, a swipe to the right offers the pin, and a tap opens the chart.
 * `dragFinger` touches raw coordinates and doesn't wait for an element, so the list must be at
 * rest and its boxes freshly measured before a drag.
 */
import { expect, test } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'
import { PHONE } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { rowOf } from '#e2e/watchlist/locate.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { dragFinger } from './gestures.ts'

test('the list is pulled down to refresh, a row is swiped into a group, and a tap opens its chart', async () => {
  const page = await openWorkbench('/', PHONE)
  await pressRow(page, 'watchlist')
  const row = rowOf(page, 'AAPL')
  await row.waitFor()

  const list = page.locator('.m-pull')
  const { x, y } = (await list.boundingBox())!
  // Listened for before the drag, as a request sent during it would otherwise be missed.
  const refreshed = page.waitForRequest(/watchlist/)
  await dragFinger(page, { x: x + 100, y: y + 20 }, { y: 240 })
  await refreshed
  await expect.poll(() => list.getAttribute('data-state')).toBe('idle')

  // The list is still sliding back, and the finger would land on another row.
  await row.tap({ trial: true })
  const box = (await row.boundingBox())!
  await dragFinger(page, { x: box.x + 300, y: box.y + 20 }, { x: -200 })
  await page.getByRole('button', { name: 'Group', exact: true }).tap()
  await enterText(page.getByPlaceholder('New group'), 'Long term')
  await page.getByRole('button', { name: 'Long term', pressed: true }).waitFor()
  await page.goBack()
  await page.getByRole('tab', { name: 'Long term' }).tap()
  await expect.poll(() => page.locator('.watchlist-row').count()).toBe(1)

  // Measured anew, because the row now stands in the list of its group and may have moved.
  const { x: left, y: top } = (await row.boundingBox())!
  await dragFinger(page, { x: left + 60, y: top + 20 }, { x: 200 })
  await page.getByRole('button', { name: 'Pin', exact: true }).tap()
  await row.getByLabel('Pinned').waitFor()

  await row.tap()
  await waitForSeries(page, { code: 'AAPL' })
  expect(new URL(page.url()).pathname).toBe('/chart')
})
