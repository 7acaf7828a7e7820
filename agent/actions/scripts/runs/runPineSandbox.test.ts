/*
 * Runs whole scripts through the sandbox with a fake worker, on fifty generated daily bars. One
 * test covers an indicator's plots and warnings, the other a backtest's independence from the
 * settings kept in the script store.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { AnsweringWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { runPineSandbox } from './runPineSandbox.ts'

const run = {
  sourceSha256: 'a'.repeat(64),
  mode: 'run',
  signal: new AbortController().signal,
  candles: generateBars({ count: 50, intervalMs: DAY_MS }),
  interval: '1d',
  adjustment: 'none',
  symbol: { code: 'AAPL', name: 'Apple', market: 'US', type: 'stock' },
} as const

test('an indicator that calls an unknown function says so beside its empty value', async () => {
  await speak('en')
  vi.stubGlobal('Worker', AnsweringWorker)
  const source = '//@version=5\nindicator("Mine")\nplot(ta.foo(close), "Foo")'
  const { plots, warnings } = await runPineSandbox({ ...run, source })
  // The unknown function doesn't fail the run: the line is still listed, with null for its value,
  // and the warning names the cause.
  expect({ plots, warnings }).toEqual({
    plots: [{ name: 'Foo', last: null }],
    warnings: [expect.stringContaining('ta.foo')],
  })
})

test('a backtest names the bars of the chart, and has all of them and both directions, whatever the studio is set to', async () => {
  await speak('en')
  vi.stubGlobal('Worker', AnsweringWorker)
  const scripts = useScriptStore.getState()
  // This window ends before the first bar, so a run that followed it would have none of the fifty.
  scripts.setBacktestWindow('custom', { start: '2025-12-01', end: '2025-12-31' })
  scripts.setBacktestSettings({ tradeDirection: 'long_only' })
  // The store is shared between tests, so the direction is put back.
  onTestFinished(() => scripts.setBacktestSettings({ tradeDirection: 'both' }))
  // Over bar_index 0 to 49, the long entry fires 13 times (0 to 48) and the short one 12 times (2
  // to 46), which makes the 25 trades expected below.
  const source = `strategy("S")
if bar_index % 4 == 0
    strategy.entry("L", strategy.long)
if bar_index % 4 == 2
    strategy.entry("S", strategy.short)`
  const { barCount, backtest, warnings } = await runPineSandbox({ ...run, source })
  expect({ barCount, trades: backtest?.totalTrades, scope: warnings[0] }).toEqual({
    barCount: 50,
    trades: 25,
    scope: "The chart's bars: 2026-04-24 to 2026-06-12, bars: 50",
  })
})
