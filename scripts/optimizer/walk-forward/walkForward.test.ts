/*
 * Checks the walk-forward analysis from the cutting of windows to the verdict, mostly on made-up
 * runs whose profit per bar is known. A fake backtest hands resultOf the candles it is given, and
 * runWalkForward scans the grid with it, so the expected scores can be worked out by hand. The
 * window, grid and score functions are also called directly where a whole analysis would hide
 * their edge cases. The last group covers analyses that reject instead of returning a result.
 */
import { describe, expect, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { computeBacktestStatistics } from '#pine/backtest/backtestStatistics.ts'
import { buildParamGrid, runWalkForward } from './runWalkForward.ts'
import type { BacktestSlice, SliceResult } from './WalkForwardResult.ts'
import { computeDecay, computeParamStability } from './walkForwardScores.ts'
import { buildWalkForwardRecommendations, overfitRiskOf } from './walkForwardVerdict.ts'
import { splitWalkForwardWindows } from './walkForwardWindows.ts'

/**
 * With a starting capital of 1000, equity after n bars is 1000 + n * profitPerBar.
 */
const config = { initialCapital: 1000, riskFreeRate: 0 }
const bars = barsOf(Array.from({ length: 1000 }, (_, index) => 100 + index))
/**
 * Three values make three runs in each window's scan, a count on which the failure and abort tests
 * rely.
 */
const options = { paramRanges: [{ name: 'a', min: 1, max: 3, step: 1 }] }

/** A run with one trade on each bar, all of the same profit. */
function resultOf(
  candles: BarColumns,
  profitPerBar: number,
  figures: Partial<SliceResult['metrics']> = {},
): SliceResult {
  // The cast lets a trade carry only these fields. One object stands for all the trades of a run,
  // so nothing may change it.
  const trade = { netPnl: profitPerBar, fee: 0, holdingBars: 1, entryPrice: 1, exitPrice: 1, qty: 1 } as BacktestTrade
  const trades = Array.from(candles.time, () => trade)
  const equity = trades.map((_, index) => config.initialCapital + (index + 1) * profitPerBar)
  const metrics = computeBacktestStatistics({
    trades,
    equity,
    candles,
    totalBars: equity.length,
    config,
  })
  // The order of the spreads matters: the Sharpe ratio is replaced by the profit per bar, which
  // makes the higher profit win a scan, and a test's own figures come last so that they override
  // both.
  return {
    config,
    trades,
    equity: Float64Array.from(equity),
    metrics: { ...metrics, sharpeRatio: profitPerBar, ...figures },
  }
}

// In the first case the ratio 0.7 gives 0.7 / 0.3 = 2.33 in-sample bars for each unseen one. The
// unseen part is floor(1000 / 7.33) = 136 bars and the in-sample part floor(136 * 2.33) = 317. The
// last window also takes what the rounding left, so it ends at bar 999 with 139 bars.
test.each([
  { bars: 1000, options: {}, parts: '0-316/317-452 136-452/453-588 272-588/589-724 408-724/725-860 544-860/861-999' },
  { bars: 100, options: { inSampleRatio: 0.5, numWindows: 3 }, parts: '0-24/25-49 25-49/50-74 50-74/75-99' },
  {
    bars: 100,
    options: { inSampleRatio: 0.5, numWindows: 3, anchored: true },
    parts: '0-24/25-49 0-49/50-74 0-74/75-99',
  },
])('$bars bars with $options are cut into $parts', ({ bars: count, options: given, parts }) => {
  const windows = splitWalkForwardWindows(count, given)
  const texts = windows.map((w) => `${w.inSampleStart}-${w.inSampleEnd}/${w.outOfSampleStart}-${w.outOfSampleEnd}`)
  expect(texts.join(' ')).toBe(parts)
})

test('a range without a step is not varied, and one too fine or not finite is refused', () => {
  const range = { name: 'a', min: 0.1, max: 0.3, step: 0.1 }
  // The values must equal 0.1, 0.2 and 0.3 exactly, so adding up steps would fail here, as 0.1 +
  // 0.2 gives 0.30000000000000004. The unvaried parameter is absent from the params altogether.
  expect(buildParamGrid([range, { ...range, name: 'b', step: 0 }])).toEqual(
    [0.1, 0.2, 0.3].map((a) => ({ params: { a } })),
  )
  // From 0.1 to 0.3 in steps of 1e-9 would be some 200 million values, far over the limit of 2000.
  expect(() => buildParamGrid([{ ...range, step: 1e-9 }])).toThrow(
    t('sweepUi.backtest.wfCombinationLimit', { max: 2000 }),
  )
  expect(() => buildParamGrid([{ ...range, step: NaN }])).toThrow(
    t('sweepUi.backtest.wfParamFiniteRequired', { name: 'a' }),
  )
})

test('a strategy that does exactly as well on unseen bars has lost nothing, although those are fewer', async () => {
  // The value 3 earns most and wins each window. The unseen parts run from bar 317 to 999, hence
  // the 683 trades below.
  const result = await runWalkForward(async (candles, { a }) => resultOf(candles, a!), bars, options)
  expect(result).toMatchObject({
    efficiencyRatio: expect.closeTo(1),
    consistencyScore: expect.closeTo(100),
    paramStability: 100,
    aggregatedOOSMetrics: { totalTrades: 683, totalReturn: 3 * 683, maxDrawdown: 0 },
  })
  expect(result.aggregatedEquity.at(-1)).toBe(1000 + 3 * 683)
  expect({ risk: overfitRiskOf(result), findings: buildWalkForwardRecommendations(result, t) }).toEqual({
    risk: 'low',
    findings: [t('scriptingUi.wfo.recStable')],
  })
})

test('two losses make no good ratio', async () => {
  const result = await runWalkForward(async (candles) => resultOf(candles, -1), bars, options)
  // With an in-sample Sharpe ratio of -1, computeDecay returns 1 without dividing. That is above
  // HIGH_DECAY, so the risk is high.
  expect(result).toMatchObject({ efficiencyRatio: 0, avgSharpeDecay: 1 })
  expect(overfitRiskOf(result)).toBe('high')
})

test('of equal Sharpe ratios the smaller drawdown wins, then the earlier, and a failed run is passed over', async () => {
  // The value 1 loses by its drawdown of 9, while 2 and 3 tie at 5. The value 4 throws and must
  // not end the scan.
  const backtest: BacktestSlice = async (candles, { a }) => {
    if (a === 4) throw new Error('too long')
    return resultOf(candles, 1, { maxDrawdownPct: a === 1 ? 9 : 5 })
  }
  const { windows } = await runWalkForward(backtest, bars, { paramRanges: [{ name: 'a', min: 1, max: 4, step: 1 }] })
  expect(windows[0]!.bestParams).toEqual({ a: 2 })
})

test('decay is bounded, and stability follows the relative drift of each value', () => {
  // The raw values of the last two are -4999 and 5001, which the bounds cut to -1 and 2.
  expect([computeDecay(2, 1), computeDecay(0.001, 5), computeDecay(0.001, -5)]).toEqual([0.5, -1, 2])
  const chosen = [
    { a: 10, b: 0 },
    { a: 15, b: 0.1 },
    { a: 15, b: 0.1 },
  ]
  // From the first choice to the second, a drifts by 5 / 10 = 0.5 and b by 0.1 / 1 = 0.1, as a
  // former value below 1 is divided by 1. Their mean is 0.3, the next step drifts by 0, and the
  // mean of both steps, 0.15, leaves 85.
  expect(computeParamStability(chosen.map((bestParams) => ({ bestParams })))).toBeCloseTo(85)
})

describe('an analysis ends early', () => {
  test('when every run of a window fails', async () => {
    const lastError = t('sweepUi.backtest.wfLastError', { message: 'broken' })
    await expect(runWalkForward(() => Promise.reject(new Error('broken')), bars, options)).rejects.toThrow(
      t('sweepUi.backtest.wfWindowScanFailed', { index: 1, failed: 3, total: 3, lastError }),
    )
  })

  // Run 2 lies inside the first window's scan of three, run 3 ends it, and run 4 comes after it.
  test.each([2, 3, 4])('when it is stopped during run %i, and no further one starts', async (last) => {
    const controller = new AbortController()
    const backtest = vi.fn<BacktestSlice>(async (candles) => {
      // The mock records a call before it runs the body, so the count includes the current run.
      // That run still returns its result, and the abort has to be noticed afterwards.
      if (backtest.mock.calls.length === last) controller.abort()
      return resultOf(candles, 1)
    })
    await expect(runWalkForward(backtest, bars, { ...options, signal: controller.signal })).rejects.toMatchObject({
      name: 'AbortError',
    })
    expect(backtest).toHaveBeenCalledTimes(last)
  })
})
