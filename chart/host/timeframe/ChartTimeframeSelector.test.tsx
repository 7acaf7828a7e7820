import { beforeEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { ChartTimeframeSelector } from './ChartTimeframeSelector.tsx'

function Selector({ chartId }: { chartId: string }) {
  const timeframe = useAppStore((state) => state.getChartSession(chartId).timeframe)
  return <ChartTimeframeSelector chartId={chartId} currentTimeframe={timeframe} />
}

beforeEach(async () => {
  await openWorkspace()
  await speak('en')
  workspace().setCurrentSymbol({ code: '600519', name: 'Stock', market: 'SH', type: 'stock' })
})

test('an unavailable timeframe leaves the menu open; another one is set, and the focus comes back', async () => {
  const screen = await render(<Selector chartId="chart-0" />)
  const trigger = screen.getByRole('button', { name: /^Timeframe:/ })
  await trigger.click()
  await screen.getByRole('menuitem', { name: /^12 h/ }).click({ force: true })
  expect(workspace().timeframe).toBe('1d')

  await userEvent.keyboard('{End}{Enter}')
  expect(workspace().timeframe).toBe('1y')
  await expect.element(trigger).toHaveFocus()
})

test('a timeframe that the instrument lacks falls back to daily bars', async () => {
  workspace().setTimeframe('12h')
  await render(<Selector chartId="chart-0" />)
  await expect.poll(() => workspace().timeframe).toBe('1d')
})
