import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { findMiswiredControls } from '#app/kit/form/findMiswiredControls.testing.ts'
import { HostedChartContext, type HostedChart } from '#chart/host/HostedChart.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { unpackVolumeProfileParams } from '#chart/indicators/catalogue/volumeProfilePacking.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import { EMPTY_RESONANCE_SNAPSHOT, type ResonanceSnapshot } from '#packages/core/analysis/resonance.ts'
import type { CandleSignal, PatternStructure } from '#packages/core/analysis/patterns.ts'
import type { WyckoffStructure } from '#packages/core/analysis/wyckoff.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { DivergencePanelStore } from '#state/analyses/DivergencePanelStore.ts'
import { PatternRecognitionStore, WyckoffStructureStore } from '#state/analyses/recognitionStores.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { undoAppHistory, useAppHistoryStore } from '#state/workspace/appHistory.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIndexOf } from '#state/workspace/sessions/ChartSession.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { ChanLunSettingsSection } from './chanlun/ChanLunSettingsSection.tsx'
import { DivergenceSettingsSection } from './divergence/DivergenceSettingsSection.tsx'
import { DowTheorySettingsSection } from './dow/DowTheorySettingsSection.tsx'
import { PatternSettingsSection } from './patterns/PatternSettingsSection.tsx'
import { ResonanceSettingsSection } from './resonance/ResonanceSettingsSection.tsx'
import { SettingsNumberRow } from './sheet/SettingsNumberRow.tsx'
import { SmcSettingsSection } from './smc/SmcSettingsSection.tsx'
import { VolumeProfileSettingsSection } from './volume-profile/VolumeProfileSettingsSection.tsx'
import { WyckoffSettingsSection } from './wyckoff/WyckoffSettingsSection.tsx'

/** What the cards read of the first chart, to write prices and times as its axes do. */
const CHART = {
  priceDecimals: 2,
  currentMarket: 'SH',
  currentSymbolCode: '600519',
  currentTimeframe: '1d',
  viewport: { getMarketTimezone: () => 'Asia/Shanghai' },
}
const MONDAY = Date.parse('2026-03-02T00:00+08:00')

/** Settings lie over the active chart. */
function renderOver(chartId: string, section: ReactNode) {
  const controller = { getViewport: () => ({ getAllCandles: () => ({ time: [] }) }), getContext: () => CHART }
  const chart = { chartId, chartIndex: chartIndexOf(chartId), controller } as unknown as HostedChart
  return render(<HostedChartContext value={chart}>{section}</HostedChartContext>)
}

/** The figures of the cards, by their names. */
function figuresIn(container: Element): Record<string, string> {
  const names = [...container.querySelectorAll('dt')]
  return Object.fromEntries(names.map((name) => [name.textContent, name.nextElementSibling!.textContent]))
}

/** Each indicator of a list stands as a field of its own. */
function flat(settings: object, types: readonly string[]): object {
  return { ...settings, ...Object.fromEntries(types.map((type) => [type, true])) }
}

test.each<{ name: string; Section: () => ReactNode; unfold?: string[]; hasReset?: boolean; read: () => object }>([
  {
    name: 'ChanLun',
    Section: ChanLunSettingsSection,
    unfold: ['Assisted', 'Expert settings'],
    read: () => workspace().chanLunParams,
  },
  {
    name: 'Dow theory',
    Section: DowTheorySettingsSection,
    unfold: ['Expert'],
    read: () => workspace().dowTheoryParams,
  },
  { name: 'smart money', Section: SmcSettingsSection, hasReset: false, read: () => workspace().smcParams },
  { name: 'patterns', Section: PatternSettingsSection, read: () => PatternRecognitionStore.getState().params },
  { name: 'Wyckoff', Section: WyckoffSettingsSection, read: () => WyckoffStructureStore.getState().params },
  {
    name: 'divergences',
    Section: DivergenceSettingsSection,
    read() {
      const { enabledIndicatorTypes, ...config } = DivergencePanelStore.getState().config
      return flat(config, enabledIndicatorTypes)
    },
  },
  {
    name: 'resonance',
    Section: ResonanceSettingsSection,
    read() {
      const { mountedIndicators, ...config } = ResonancePanelStore.getState().config
      return flat(
        config,
        mountedIndicators.flatMap(({ type, enabled }) => (enabled ? type : [])),
      )
    },
  },
  {
    name: 'the volume profile',
    Section: VolumeProfileSettingsSection,
    read: () => unpackVolumeProfileParams(workspace().indicators.find(({ type }) => type === 'VOLUME_PROFILE')!.params),
  },
])('each control of $name changes a setting of its own, and the defaults come back', async (row) => {
  const { Section, unfold = [], hasReset = true, read } = row
  await Promise.all([speak('en'), openWorkspace()])
  workspace().addIndicator(createIndicatorInstance('VOLUME_PROFILE'))
  const defaults = read()
  const { container } = await renderOver('chart-0', <Section />)
  for (const name of unfold) await page.getByText(name, { exact: true }).click()
  expect(await findMiswiredControls(container, read)).toEqual([])

  for (const control of container.querySelectorAll<HTMLElement>('[role="switch"]')) control.click()
  expect(read()).not.toEqual(defaults)
  if (!hasReset) return
  await page.getByRole('button', { name: 'Restore defaults' }).click()
  expect(read()).toEqual(defaults)
})

test('the cards give each level, time and rate under its name', async () => {
  await speak('en')
  const pattern = {
    id: 'a',
    pattern: 'double_bottom',
    direction: 'bullish',
    state: 'confirmed',
    levels: { breakout: 12, target: 14, invalidation: 10 },
    detectedAt: MONDAY,
    confirmedAt: MONDAY + DAY_MS,
  }
  const range = {
    id: 'b',
    kind: 'accumulation',
    phase: 'B',
    state: 'forming',
    confidence: 'high',
    range: { startT: MONDAY, endT: 0, support: 20, resistance: 24 },
    events: [],
    levels: { invalidation: 19, measured1: 28, measured2: 0 },
  }
  PatternRecognitionStore.setState({
    result: { asOf: 0, structures: [pattern as unknown as PatternStructure], candles: [] },
    selectedId: 'a',
  })
  WyckoffStructureStore.setState({ result: { asOf: 0, structures: [range as unknown as WyckoffStructure] } })
  const rate = { kind: 'classic', horizonBars: 10 } as const
  DivergencePanelStore.getState().setRuntimeWinRates([
    { ...rate, direction: 'bear', samples: 10, wins: 6, rate: 0.6 },
    { ...rate, direction: 'bull', samples: 3, wins: 1, rate: null },
  ])
  const patterns = await renderOver('chart-0', <PatternSettingsSection />)
  expect(figuresIn(patterns.container)).toEqual({
    Breakout: '12.00',
    Target: '14.00',
    Invalidation: '10.00',
    'Known since': '2026-03-02',
    Confirmed: '2026-03-03',
  })
  const wyckoff = await renderOver('chart-0', <WyckoffSettingsSection />)
  expect(figuresIn(wyckoff.container)).toMatchObject({
    Resistance: '24.00',
    Support: '20.00',
    Range: '2026-03-02 – …',
    Invalidation: '19.00',
    'Measured move 1': '28.00',
    'Measured move 2': '--',
  })
  const divergences = await renderOver('chart-0', <DivergenceSettingsSection />)
  expect(figuresIn(divergences.container)).toEqual({ Bearish: '60% of 10', Bullish: 'Too few cases (3)' })
})

test('each voter shows its own vote, and its pin puts it onto the chart', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const votes: ResonanceSnapshot['votes'] = [
    { type: 'MACD', bias: 'long' },
    { type: 'SAR', bias: 'short' },
  ]
  const store = ResonancePanelStore.getState()
  store.enableAllIndicators()
  store.setChartRuntimeSnapshot('chart-0', { ...EMPTY_RESONANCE_SNAPSHOT, votes })
  const { container } = await renderOver('chart-0', <ResonanceSettingsSection />)
  const rows = [...container.querySelectorAll('.analysis-form__row')].map(({ textContent }) => textContent)
  expect(rows).toEqual(expect.arrayContaining(['MACDLong', 'Parabolic SARShort', 'Bollinger midlineNeutral']))
  await page.getByRole('button', { name: 'Show Parabolic SAR on the chart' }).click()
  expect(workspace().indicators.map(({ type }) => type)).toEqual(['SAR'])
})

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
