/*
 * Drives the timeframe menu in a real browser page against the workspace store. Each test starts
 * from a fresh workspace with one stock, then reads the timeframes back from the store.
 */
import { beforeEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { ChartTimeframeSelector } from './ChartTimeframeSelector.tsx'

/**
 * Feeds the stored timeframe back in as a prop, so that a choice or a fallback re-renders the
 * selector as it would in use.
 */
function Selector({ chartId }: { chartId: string }) {
  const timeframe = useAppStore((state) => state.getChartSession(chartId).timeframe)
  return <ChartTimeframeSelector chartId={chartId} currentTimeframe={timeframe} />
}

beforeEach(async () => {
  await openWorkspace()
  await speak('en')
  workspace().setCurrentSymbol({ code: '600519', name: 'Stock', market: 'SH', type: 'stock' })
})

test.each([
  { chartId: 'chart-0', set: ['1y', '1w'] },
  { chartId: 'chart-1', set: ['1d', '1y'] },
])('on $chartId an unavailable timeframe leaves the menu open; another one is set there alone', async (row) => {
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setChartSymbolAt(1, { code: '600000', name: 'Other', market: 'SH', type: 'stock' })
  // The charts start as 1d and 1w, so a change that lands on the wrong chart shows up in the pair.
  workspace().setChartTimeframeOverride(1, '1w')
  const timeframes = () => ['chart-0', 'chart-1'].map((chartId) => workspace().getChartSession(chartId).timeframe)
  const screen = await render(<Selector chartId={row.chartId} />)
  const trigger = screen.getByRole('button', { name: /^Timeframe:/ })
  await trigger.click()
  // Without force the click would wait for the entry to become enabled, which an aria-disabled one
  // never does.
  await screen.getByRole('menuitem', { name: /^12 h/ }).click({ force: true })
  expect(timeframes()).toEqual(['1d', '1w'])

  // The menu is still open, so End moves to its last entry, 1y, and Enter chooses it.
  await userEvent.keyboard('{End}{Enter}')
  expect(timeframes()).toEqual(row.set)
  await expect.element(trigger).toHaveFocus()
})

test('a timeframe that the instrument lacks falls back to daily bars', async () => {
  workspace().setTimeframe('12h')
  await render(<Selector chartId="chart-0" />)
  await expect.poll(() => workspace().timeframe).toBe('1d')
})
