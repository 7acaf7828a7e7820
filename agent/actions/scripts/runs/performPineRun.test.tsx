/*
 * Checks a run from both ends: which bars reach the script during a replay, and how a finished
 * backtest reads on its card. The first test mounts a real chart and sets the app store, with a
 * fake worker in place of the script engine's own. The second renders a fixed result and compares
 * the visible rows.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { COIN, mountChart } from '#chart/host/mountChart.testing.tsx'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { AnsweringWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { performPineRun } from './performPineRun.ts'
import { RunFigures } from './RunFigures.tsx'

const RUN = { sourceSha256: 'a'.repeat(64), target: 'sandbox', mode: 'run' } as const

test('in a replay, a script runs on the bars that have closed there', async () => {
  vi.stubGlobal('Worker', AnsweringWorker)
  await mountChart(generateBars({ count: 100, intervalMs: DAY_MS }), { useWorker: false })
  useAppStore.getState().setCurrentSymbol({ ...COIN, instrumentId: 'coin' })
  useAppStore.getState().setReplayMode(true)
  const barCount = async (phase: number) => {
    useAppStore.getState().setReplayIndex(50, phase)
    const series = chartSeriesOf(useAppStore.getState(), 0)!
    // The chart must still show the series named here, or performPineRun answers with
    // chart_unavailable.
    const context = { ...series, chartId: 'chart-0', visibleFromMs: 0, visibleToMs: 1, replayCutoffMs: 1 }
    const outcome = await performPineRun({
      turn: { context } as ActionTurn,
      script: { code: 'indicator("Mine")\nplot(close)' },
      run: RUN,
      objectId: 'draft',
      signal: new AbortController().signal,
    })
    // An outcome without a run is returned whole, so a failing assertion shows its error code.
    return 'pineRun' in outcome ? outcome.pineRun?.barCount : outcome
  }
  // Index 50 is the 51st bar. In phase 1 it has not closed and the 50 bars before it count; in
  // phase 3 it counts too, which makes 51.
  await expect.poll(() => barCount(1)).toBe(50)
  await expect.poll(() => barCount(3)).toBe(51)
})

test('the card of a run has the figures of its backtest, each under its name', async () => {
  await speak('en')
  const backtest = {
    totalTrades: 11,
    winRate: 45.5,
    totalReturnPct: 14.2,
    annualizedReturn: 6.9,
    maxDrawdownPct: 9.3,
    sharpeRatio: 0.8,
    profitFactor: null,
    buyHoldReturnPct: -20.1,
    avgHoldingBars: 7,
  }
  const nothing = { errors: [], warnings: [], plots: [] }
  await render(<RunFigures result={{ ...RUN, ...nothing, status: 'ok', interval: '1d', barCount: 500, backtest }} />)
  // Rows follow the order of METRICS, not that of the object above. The annualized return has no
  // row, and the null profit factor reads "--".
  expect(figuresIn(document)).toEqual([
    'Trades 11',
    'Return +14.20%',
    'Buy and hold −20.10%',
    'Max drawdown 9.3%',
    'Win rate 45.5%',
    'Profit factor --',
    'Sharpe 0.8',
    'Bars held 7',
  ])
})
