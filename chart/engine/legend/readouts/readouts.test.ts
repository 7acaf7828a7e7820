/*
 * Checks what the legend reads for a single bar, for a run of bars and for a price change. The
 * indicator cases go through `readoutsOf`, which turns plain numbers into series of one bar; the
 * others call `summarizeBarRange` and `barChange` directly. English is set up first, because
 * expected texts such as `Hist` come from the catalogue.
 */
import { beforeAll, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import { CLASSIC_LIGHT_THEME as theme } from '#packages/core/theme/themes.ts'
import { barChange, summarizeBarRange } from './barReadouts.ts'
import { indicatorReadoutItems } from './indicatorReadoutItems.ts'

beforeAll(() => speak('en'))

interface Case {
  type: string
  series: Record<string, number>
  mode?: number
  lineVisibility?: boolean[]
  reads: string
}

/**
 * Each series holds one value, read at index 0. The style stays undefined unless a case sets
 * `lineVisibility`.
 */
function readoutsOf({ type, series, mode = 0, lineVisibility }: Omit<Case, 'reads'>, colors?: string[]) {
  const style = lineVisibility && { colors: [], lineWidth: 1, lineVisibility }
  const values = Object.fromEntries(Object.entries(series).map(([key, value]) => [key, Float64Array.of(value)]))
  return indicatorReadoutItems(values, 0, colors, { type, params: { mode }, style }, { theme, priceDecimals: 3 })
}

// `NaN` drops a value while 0 is still read, and helper series such as `direction` and `volType`
// get no readout. In mode 2 `MKTBREADTH` reads only `trin`, and nothing when that series is
// absent.
test.each<Case>([
  {
    type: 'MA',
    series: { ma5: 1, ma10: 2, ma20: NaN, ma60: 4, ma120: 5 },
    reads: 'MA5 1.000, MA10 2.000, MA60 4.000, MA120 5.000',
  },
  { type: 'BOLL', series: { middle: 2, upper: 3, lower: 1 }, reads: 'M 2.000, U 3.000, L 1.000' },
  { type: 'MACD', series: { dif: 1.5, dea: 0.25, histogram: -2 }, reads: 'DIF 1.50, DEA 0.2500, Hist −2.00' },
  { type: 'SUPERTREND', series: { supertrend: 9, direction: -1 }, reads: 'ST 9.000' },
  { type: 'SQUEEZE', series: { momentum: 2, sqzOn: 1, sqzOff: 0 }, reads: 'MOM 2.00' },
  { type: 'POCKETVOL', series: { volume: 1_250_000, volType: 4, volSma: 3 }, reads: 'VOL 1.25M' },
  { type: 'PSY', series: { psy: 50 }, reads: 'PSY 50.00' },
  { type: 'PSY', series: { psy: 0 }, reads: 'PSY 0.00' },
  { type: 'PSY', series: { psy: 50 }, lineVisibility: [false], reads: '' },
  { type: 'MKTBREADTH', series: { adLine: 1, mcClellan: 2, trin: 3 }, mode: 2, reads: 'TRIN 3.00' },
  { type: 'MKTBREADTH', series: { adLine: 1 }, mode: 2, reads: '' },
])('$type reads "$reads"', ({ reads, ...instance }) => {
  expect(
    readoutsOf(instance)
      .map(({ label, displayValue }) => `${label} ${displayValue}`)
      .join(', '),
  ).toBe(reads)
})

// The sign decides some colours: a histogram of −1 takes the bearish colour and a ROC of 1 the
// bullish one.
test.each<Omit<Case, 'reads'> & { colors: string[] }>([
  { type: 'MACD', series: { dif: 1, dea: 1, histogram: -1 }, colors: ['#ffffff', '#222', theme.colors.bearish] },
  { type: 'SUPERTREND', series: { supertrend: 9, direction: -1 }, colors: ['#222'] },
  { type: 'VEGAS', series: { ema12: 1, ema144: 1 }, colors: ['#1f2937', '#222'] },
  { type: 'ROC', series: { roc: 1 }, colors: [theme.colors.bullish] },
])('the values of $type have the colours that they are drawn in', ({ colors, ...instance }) => {
  expect(readoutsOf(instance, ['#ffffff', '#222', '#333']).map(({ color }) => color)).toEqual(colors)
})

test('a run of bars is summed up from the prices that it has', () => {
  const only = (close: number) => ({ open: NaN, high: NaN, low: NaN, close })
  // The first bar is skipped, the second opens the run at its close of 3, the full bar widens it
  // to 9 and 1, and the last finite close is 5.
  expect(summarizeBarRange([only(NaN), only(3), { open: 3, high: 9, low: 1, close: 4 }, only(5), only(NaN)])).toEqual({
    open: 3,
    high: 9,
    low: 1,
    close: 5,
  })
  expect(summarizeBarRange([only(NaN)])).toBeUndefined()
})

// A fall to 4999.99 is −0.0002%, which must read as zero without a minus sign. At 4999.999 the
// amount rounds to zero as well, yet `isUp` stays false.
test.each([
  { close: 4950, amount: '−50.00', percent: '−1.00%' },
  { close: 4999.99, amount: '−0.01', percent: '0.00%' },
  { close: 4999.999, amount: '0.00', percent: '0.00%' },
])('a fall from 5000 to $close reads $amount ($percent)', ({ close, ...texts }) => {
  const chart = { priceDecimals: 2, currentMarket: 'US', currentSymbolCode: 'AAPL' } as ChartState
  const bar = { time: 0, open: 5000, high: 5000, low: close, close, volume: 1 }
  expect(barChange(chart, bar, undefined)).toEqual({ isUp: false, ...texts })
})
