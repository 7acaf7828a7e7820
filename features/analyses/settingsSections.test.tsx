import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { CandleSignal } from '#packages/core/analysis/patterns.ts'
import { DivergencePanelStore } from '#state/analyses/DivergencePanelStore.ts'
import { PatternRecognitionStore } from '#state/analyses/recognitionStores.ts'
import { DivergenceSettingsSection } from './divergence/DivergenceSettingsSection.tsx'
import { PatternSettingsSection } from './patterns/PatternSettingsSection.tsx'

test('a selected candle signal does not stand beside a note that there are no patterns', async () => {
  await speak('en')
  const signal = { id: 'a', pattern: 'hammer', direction: 'bullish', state: 'confirmed', context: 'after_decline' }
  const result = { asOf: 0, structures: [], candles: [signal as CandleSignal] }
  PatternRecognitionStore.setState({ status: 'ready', result, selectedId: 'a' })
  const { container } = await render(<PatternSettingsSection />)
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
  DivergencePanelStore.getState().setChartRuntime('chart-0', [{ ...record, resonance } as DivergenceRecord])
  const { container } = await render(<DivergenceSettingsSection />)
  expect(container.textContent).toContain('MACD · RSIForming · Bullish')
})
