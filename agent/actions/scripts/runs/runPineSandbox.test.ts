import { expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { connectDataService, listedStock, within } from '#market-data/dataService.testing.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { AnsweringWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import type { ChartBars } from '#scripts/studio/run/studioChart.ts'
import { runPineSandbox } from './runPineSandbox.ts'

const LIMIT_MS = 30_000

const bars = toBarColumns(generateBars({ count: 50, intervalMs: DAY_MS }))
const knowledge = { instrument: '', timeframe: '1d', adjustment: 'none', phase: 'live', time: 0, bars } as const
const chart: ChartBars = { bars, knowledge, isLastBarForming: false }

const run = {
  sourceSha256: 'a'.repeat(64),
  mode: 'run',
  signal: new AbortController().signal,
  chart,
  timeframe: '1d',
} as const

test('an indicator that calls an unknown function says so beside its empty value', async () => {
  await speak('en')
  vi.stubGlobal('Worker', AnsweringWorker)
  const { plots, warnings } = await runPineSandbox({
    ...run,
    code: '//@version=5\nindicator("Mine")\nplot(ta.foo(close), "Foo")',
    symbol: { code: 'AAPL', name: 'Apple', market: 'US', type: 'stock' },
  })
  expect({ plots, warnings }).toEqual({
    plots: [{ name: 'Foo', last: null }],
    warnings: [expect.stringContaining('ta.foo')],
  })
})

test('a backtest has the studio’s dates and settings, and no bar that a replay has still to show', async () => {
  await speak('en')
  connectDataService()
  vi.stubGlobal('Worker', AnsweringWorker)
  const scripts = useScriptStore.getState()
  scripts.setBacktestWindow('custom', { start: '2025-12-01', end: '2025-12-31' })
  onTestFinished(() => scripts.setBacktestSettings({ tradeDirection: 'both' }))
  const code = `strategy("S")
if bar_index % 4 == 0
    strategy.entry("L", strategy.long)
if bar_index % 4 == 2
    strategy.entry("S", strategy.short)`
  const figures = async (shown = chart) => {
    const order = { ...run, code, symbol: listedStock('600519.SH'), chart: shown } as const
    const { barCount, backtest } = await within(LIMIT_MS, runPineSandbox(order))
    return { barCount, trades: backtest?.totalTrades }
  }
  const both = await figures()
  scripts.setBacktestSettings({ tradeDirection: 'long_only' })
  const long = await figures()
  const replayed = await figures({ ...chart, replayedUntil: Date.UTC(2025, 11, 9, 16) })
  expect({ both, long, replayed }).toEqual({
    both: { barCount: 23, trades: 11 },
    long: { barCount: 23, trades: 6 },
    replayed: { barCount: 8, trades: 2 },
  })
})
