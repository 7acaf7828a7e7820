/*
 * Browser tests for what the chart's overlay says when there are no bars. Each mounts a chart with
 * an empty series, then brings the session into the state under test and reads the page.
 */
import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { loadBars, mountChart, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { marketDataErrorMessage } from '#market-data/facade/MarketDataError.ts'
import { listUsStock, openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'

afterEach(unmountCharts)

test('a chart without bars says so when its instrument is delisted, and offers no reload', async () => {
  await openWorkspace()
  await mountChart([])
  // The symbol changes before the second `loadBars`, which takes the symbol from the session and
  // commits the empty series under it.
  workspace().setCurrentSymbol(usStock('GONE', { instrumentId: listUsStock('GONE', 'inactive') }))
  loadBars([])
  await expect.element(page.getByText('This instrument is no longer traded')).toBeVisible()
  expect(page.getByRole('button', { name: 'Reload' }).query()).toBeNull()
})

test('a guest whose bars need an account is led to the sign-in, not to another try', async () => {
  await openWorkspace()
  await mountChart([])
  // The overlay recognises this case by its text, so the error must come from
  // `marketDataErrorMessage` too.
  chartSnapshotStore.setError('chart-0', marketDataErrorMessage('AUTH_REQUIRED'))
  await page.getByRole('button', { name: 'Sign in' }).click()
  expect({
    isDialogOpen: workspace().accountModalVisible,
    retry: page.getByRole('button', { name: 'Try again' }).query(),
  }).toEqual({ isDialogOpen: true, retry: null })
})
