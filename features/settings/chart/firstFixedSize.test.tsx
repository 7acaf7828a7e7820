/*
 * Runs four chart types in a browser and checks the size that appears when a fixed one is first
 * chosen, then that a typed size survives a switch to the automatic mode and back. Each run mounts
 * a chart of uniform bars, sets the chart type in the workspace, and works the rendered settings
 * as a user would.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { mountChart, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import type { ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { ChartTypeSettings } from './ChartTypeSettings.tsx'

beforeEach(() => openWorkspace())
afterEach(unmountCharts)

/** A currency whose bars each cover 0.01. */
const BARS = generateBars({ count: 300 }).map((bar) => ({ ...bar, open: 1.1, high: 1.105, low: 1.095, close: 1.1 }))

test.each<{ chartType: ChartSettings['chartType']; field: string; size: string }>([
  { chartType: 'renko', field: 'Brick size', size: '0.01' },
  { chartType: 'range', field: 'Range', size: '0.01' },
  { chartType: 'kagi', field: 'Reversal amount', size: '0.011' },
  { chartType: 'point_figure', field: 'Box size', size: '0.01' },
])('on a $chartType chart a fixed size begins with the automatic one', async ({ chartType, field, size }) => {
  // The chart must be mounted before the choice, because `firstFixedSize` reads the bars of the
  // active one and offers nothing without it.
  await mountChart(BARS)
  workspace().updateChartSettings({ chartType })
  await render(
    <div style={{ position: 'relative', zIndex: 1 }}>
      <ChartTypeSettings />
    </div>,
  )
  // The switch only toggles and ignores `isFixed`, so the calls have to alternate, beginning with
  // true.
  const choose = async (isFixed: boolean) => {
    if (chartType === 'point_figure') await page.getByRole('switch', { name: 'Automatic box size' }).click()
    else await page.getByRole('combobox').selectOptions(isFixed ? 'Fixed' : chartType === 'kagi' ? 'Percent' : 'ATR')
  }
  await choose(true)
  const input = page.getByRole('textbox', { name: field })
  await expect.element(input).toHaveValue(size)
  // What somebody has set comes back.
  await input.fill('0.5')
  await userEvent.keyboard('{Enter}')
  await choose(false)
  await choose(true)
  await expect.element(input).toHaveValue('0.5')
})
