import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { HostedChartContext, type HostedChart } from '#chart/host/HostedChart.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { CandleSignal } from '#packages/core/analysis/patterns.ts'
import { DivergencePanelStore } from '#state/analyses/DivergencePanelStore.ts'
import { PatternRecognitionStore } from '#state/analyses/recognitionStores.ts'
import { DivergenceSettingsSection } from './divergence/DivergenceSettingsSection.tsx'
import { undoAppHistory, useAppHistoryStore } from '#state/workspace/appHistory.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIndexOf } from '#state/workspace/sessions/ChartSession.ts'
import { PatternSettingsSection } from './patterns/PatternSettingsSection.tsx'
import { SettingsNumberRow } from './sheet/SettingsNumberRow.tsx'
import { VolumeProfileSettingsSection } from './volume-profile/VolumeProfileSettingsSection.tsx'

/** Settings lie over the active chart. */
function renderOver(chartId: string, section: ReactNode) {
  const controller = { getViewport: () => ({ getAllCandles: () => ({ time: [] }) }) }
  const chart = { chartId, chartIndex: chartIndexOf(chartId), controller } as unknown as HostedChart
  return render(<HostedChartContext value={chart}>{section}</HostedChartContext>)
}

test('a selected candle signal does not stand beside a note that there are no patterns', async () => {
  await speak('en')
  const signal = { id: 'a', pattern: 'hammer', direction: 'bullish', state: 'confirmed', context: 'after_decline' }
  const result = { asOf: 0, structures: [], candles: [signal as CandleSignal] }
  PatternRecognitionStore.setState({ status: 'ready', result, selectedId: 'a' })
  useAppStore.setState({ currentSymbol: { code: 'BTC/USDT', name: 'Coin', market: 'FX', type: 'crypto' } })
  const { container } = await renderOver('chart-1', <PatternSettingsSection />)
  expect(container.textContent).toContain('Results for Bitcoin')
  expect(container.textContent).toContain('Hammer')
  expect(container.textContent).not.toContain('No chart pattern')
})

test('indicators that agree on a divergence which is still forming say so', async () => {
  await speak('en')
  const resonance = { indicators: ['MACD', 'RSI'], anchorIndex: 9 }
  const record = {
    indicator: 'RSI',
    kind: 'classic',
    direction: 'bull',
    confirmation: 'forming',
    endIndex: 9,
    strength: 0.5,
  }
  DivergencePanelStore.getState().setChartRuntime('chart-1', [{ ...record, resonance } as DivergenceRecord])
  const { container } = await renderOver('chart-1', <DivergenceSettingsSection />)
  expect(container.textContent).toContain('MACD · RSIForming · Bullish')
})

test('each drag of a slider of the volume profile is one undo step', async () => {
  await speak('en')
  useAppStore.getState().addIndicator(createIndicatorInstance('VOLUME_PROFILE'))
  const { getByRole } = await render(<VolumeProfileSettingsSection />)
  const rows = getByRole('slider', { name: 'Rows' })
  const stepsBefore = useAppHistoryStore.getState().done.length
  for (const values of [
    ['30', '31', '32'],
    ['50', '51', '52'],
  ]) {
    await rows.click()
    for (const value of values) await rows.fill(value)
  }
  expect(useAppHistoryStore.getState().done.length - stepsBefore).toBe(2)
  undoAppHistory()
  await expect.element(rows).toHaveValue('32')
})

test('a field that is left empty goes back to its default', async () => {
  const onChange = vi.fn()
  const { getByRole } = await render(
    <SettingsNumberRow label="Fast period" value={9} initial={5} min={2} max={120} onChange={onChange} />,
  )
  await getByRole('spinbutton').fill('')
  await userEvent.tab()
  expect(onChange.mock.calls).toEqual([[5]])
})
