import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { loadBars, mountChart, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { listUsStock, openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'

afterEach(unmountCharts)

test('a chart without bars says so when its instrument is delisted, and offers no reload', async () => {
  await openWorkspace()
  await mountChart([])
  workspace().setCurrentSymbol(usStock('GONE', { instrumentId: listUsStock('GONE', 'inactive') }))
  loadBars([])
  await expect.element(page.getByText('This instrument is no longer traded')).toBeVisible()
  expect(page.getByRole('button', { name: 'Reload' }).query()).toBeNull()
})
