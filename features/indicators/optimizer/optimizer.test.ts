/*
 * Tests the parameter search from the formulas up to the notice that the user reads. Most cases
 * use one random walk, and several rebuild a score outside the search, from the chart's formulas
 * and `scoreSignalSharpe`, to compare it with what the search returned. Others run
 * `optimizeIndicator` with spies on the notices and on `liveApply`, which shows what reaches the
 * chart and the user. The last ones cover the risk profiles, mainly at the borders between tiers.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { sliceBars } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { optimizationSummary, optimizeIndicator } from './IndicatorParamOptimizer.ts'
import {
  calcAtr,
  calcBollinger,
  calcBollingerValues,
  calcKdj,
  calcRsi,
  computeMacd,
  computeMacdLine,
} from '#chart/indicators/engine/indicatorFormulas.ts'
import { applyRiskProfile, detectRiskProfile } from './riskProfiles.ts'
import { runIndicatorOptimization, scalePeriodGroup } from './runIndicatorOptimization.ts'
import { scoreSignalSharpe } from './scoreSignalSharpe.ts'

const BARS = randomWalk(700)

// The expected notices below are English texts.
beforeEach(() => speak('en'))

// Pins the first finite value of each series. MACD's slow average needs 26 closes, so it begins at
// bar 25, and its signal needs nine of those values, so it begins at 25 + 8 = 33.
test.each([
  { name: 'RSI', series: calcRsi(BARS), first: 14 },
  { name: 'ATR', series: calcAtr(BARS), first: 13 },
  { name: 'Bollinger', series: calcBollingerValues(BARS.close).upper, first: 19 },
  { name: 'KDJ', series: calcKdj(BARS).j, first: 8 },
  { name: 'MACD', series: computeMacd(BARS).macd, first: 25 },
  { name: 'its signal', series: computeMacdLine(BARS.close).signal, first: 33 },
])('$name begins at bar $first', ({ series, first }) => {
  expect(series.findIndex(Number.isFinite)).toBe(first)
})

test('a position earns the next bar, so knowing the last move is worth nothing and knowing the next is', () => {
  // Before the first bar and after the last there is no close, so the sign is NaN, which `|| 0`
  // turns into no position.
  const moveAt = (i: number) => Math.sign(BARS.close[i]! - BARS.close[i - 1]!) || 0
  expect(Math.abs(scoreSignalSharpe(BARS, moveAt))).toBeLessThan(2)
  expect(scoreSignalSharpe(BARS, (i) => moveAt(i + 1))).toBeGreaterThan(20)
  // Without a position there is nothing to score, and 29 bars are too few. Both give minus
  // infinity, which loses to any finite score.
  expect(scoreSignalSharpe(BARS, () => 0)).toBe(-Infinity)
  expect(scoreSignalSharpe(sliceBars(BARS, 0, 29), () => 1)).toBe(-Infinity)
})

test.each(['MA', 'EMA', 'SMA', 'WMA', 'RSI', 'MACD', 'BOLL'])(
  '%s is judged on the last 500 bars, and its best stays',
  async (type) => {
    const { optimizedParams } = await runIndicatorOptimization(type, BARS, {})
    // Starts from the best of the first search, on just the last 500 bars. Had the 200 older bars
    // counted, another candidate could win here and the improvement would not be 0.
    const again = await runIndicatorOptimization(type, sliceBars(BARS, 200, 700), optimizedParams)
    expect(again).toEqual({ optimizedParams, improvementPct: 0 })
  },
)

test('no Bollinger candidate beats the one that was found', async () => {
  const bars = sliceBars(BARS, 200, 700)
  const scoreOf = (period: number, width: number) => {
    const { upper, lower } = calcBollinger(bars, period, width)
    // Long below the lower band, short above the upper one, flat between. Comparisons with NaN are
    // false, so the bars before the bands begin are flat too.
    return scoreSignalSharpe(bars, (i) => Number(bars.close[i]! < lower[i]!) - Number(bars.close[i]! > upper[i]!))
  }
  // Covers 21 periods from 10 to 50 at 7 widths from 1.5 to 3. For example, k = 50 gives period 10
  // + 2 × 8 = 26 and width 1.5 + 0.25 × 2 = 2.
  const scores = Array.from({ length: 147 }, (_, k) => scoreOf(10 + 2 * (k % 21), 1.5 + 0.25 * Math.floor(k / 21)))
  const { period, stdDev } = (await runIndicatorOptimization('BOLL', bars, {})).optimizedParams
  expect(scoreOf(Number(period), Number(stdDev))).toBe(Math.max(...scores))
})

test("the MACD search scores the chart's own lines", async () => {
  const bars = sliceBars(BARS, 200, 700)
  const scoreOf = (...periods: unknown[]) => {
    const { histogram } = computeMacd(bars, ...(periods as [number, number, number]))
    return scoreSignalSharpe(bars, (i) => Math.sign(histogram[i]!) || 0)
  }
  const { optimizedParams, improvementPct } = await runIndicatorOptimization('MACD', bars, {})
  // Spreading the values relies on `optimizedParams` listing fast, slow and signal in this order.
  // The baseline is MACD's default 12, 26, 9, as the search got no parameters.
  const [baseline, best] = [scoreOf(12, 26, 9), scoreOf(...Object.values(optimizedParams))]
  // Divides by the absolute baseline, so that a gain over a negative score stays positive: from
  // -0.5 to 1 is +300, not -300.
  expect(improvementPct).toBeCloseTo((100 * (best - baseline)) / Math.abs(baseline))
})

test('a group of periods keeps its proportions, and stays distinct', () => {
  // The first period goes from 5 to 8, so all grow by 1.6. In the second group 20 and 21 shrink to
  // 5 and 5.25, which would both round to 5, so the later one moves up to 6.
  expect(scalePeriodGroup([5, 10, 20, 60], 8)).toEqual([8, 16, 32, 96])
  expect(scalePeriodGroup([20, 21], 5)).toEqual([5, 6])
})

test('the notice names the width that is applied, not the one that was searched', async () => {
  const success = vi.spyOn(notify, 'success').mockReturnValue('')
  let seed = 0
  let searched: number
  // Tries seeds until the search picks 1.75, a width that changes when it is finished for the
  // chart. The same seed then rebuilds the same bars below.
  do searched = Number((await runIndicatorOptimization('BOLL', randomWalk(200, ++seed), {})).optimizedParams['stdDev'])
  while (searched !== 1.75)
  const liveApply = vi.fn<(params: IndicatorParams) => void>()
  await optimizeIndicator({
    type: 'BOLL',
    candles: randomWalk(200, seed),
    params: { period: 20, stdDev: 2 },
    liveApply,
  })
  // The searched 1.75 reaches the chart as 1.8, and the notice must say the same.
  expect(liveApply.mock.calls[0]![0]['stdDev']).toBe(1.8)
  expect(success.mock.calls[0]![0]).toMatch(/deviations 2 → 1\.8\..*past bars/)
  success.mockRestore()
})

// Values missing from the old record are named by their defaults, such as 12, 26, 9 for MACD and a
// width of 2 for BOLL.
test.each<[string, IndicatorParams, IndicatorParams, string]>([
  ['MA', { periods: [5, 10] }, { periods: [8, 16] }, 'periods 5, 10 → 8, 16'],
  ['MACD', {}, { fast: 8, slow: 22, signal: 5 }, 'fast 12 → 8, slow 26 → 22, signal 9 → 5'],
  ['BOLL', { period: 20 }, { period: 30, stdDev: 3 }, 'period 20 → 30, deviations 2 → 3'],
  ['RSI', { period: 9 }, { period: 21 }, 'period 9 → 21'],
])('the notice for %s names the old values first', (type, before, applied, summary) => {
  expect(optimizationSummary(type, before, applied)).toBe(summary)
})

// 119 bars is one short of the minimum. A stale result is dropped without any of the watched
// notices, hence its empty list.
test.each([
  {
    name: 'too few bars',
    type: 'RSI',
    candles: randomWalk(119),
    notices: ['At least 120 bars are needed. Scroll back to load more.'],
  },
  {
    name: 'a type without a search',
    type: 'KDJ',
    candles: BARS,
    notices: ['This indicator cannot be optimized'],
  },
  { name: 'a stale result', type: 'RSI', candles: BARS, stillCurrent: () => false, notices: [] },
])('$name applies nothing', async ({ notices, ...request }) => {
  const spies = [vi.spyOn(notify, 'info'), vi.spyOn(notify, 'warning'), vi.spyOn(notify, 'success')]
  onTestFinished(() => spies.forEach((spy) => spy.mockRestore()))
  const liveApply = vi.fn<() => void>()
  await optimizeIndicator({ ...request, params: {}, liveApply })
  expect(liveApply).not.toHaveBeenCalled()
  // Compares only the texts, gathered from all three spies, so an unexpected notice of another
  // kind fails too.
  expect(spies.flatMap((spy) => spy.mock.calls.map(([text]) => text))).toEqual(notices)
})

// MACD goes by distance: 10 and 22 lie 6 from balanced and 7 from aggressive. 16 and 32 lie 10
// from both conservative and balanced, and the tie goes to conservative. The single periods sit
// right at the limits.
test.each<[string, IndicatorParams, string]>([
  ['MACD', { fast: 10, slow: 22 }, 'balanced'],
  ['MACD', { fast: 10, slow: 20 }, 'aggressive'],
  ['MACD', { fast: 16, slow: 32 }, 'conservative'],
  ['SMA', { period: 12 }, 'aggressive'],
  ['SMA', { period: 13 }, 'balanced'],
  ['RSI', { period: 19 }, 'conservative'],
])('%s %o is %s', (type, params, tier) => {
  expect(detectRiskProfile(type, params).riskTier).toBe(tier)
})

// A stray `period` is removed from a MACD record, while `signal` and `stdDev` stay as the user set
// them.
test('a profile sets only the main periods', () => {
  expect(applyRiskProfile('MACD', 'aggressive', { period: 3, signal: 7 })).toEqual({ fast: 8, slow: 17, signal: 7 })
  expect(applyRiskProfile('BOLL', 'conservative', { stdDev: 3 })).toEqual({ period: 40, stdDev: 3 })
})
