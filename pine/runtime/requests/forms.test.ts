// What a request works out is what the same script shows on bars of the requested timeframe. Otherwise the log names its
// line.
import { expect, test } from 'vitest'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { barsOf, SAMPLE_CHARTS } from '#pine/samples/sampleCharts.testing.ts'
import { resampleCandles, withCloseTimes } from './barTimes.ts'
import { REQUEST_INDICATORS } from './requestIndicators.ts'

const WEEKS = 40
const { options } = SAMPLE_CHARTS.days

/** The weekdays of whole weeks, with rises and falls of several lengths. */
const times = Array.from({ length: 7 * WEEKS }, (_, day) => Date.parse('2024-01-01T00:00+08:00') + day * DAY_MS).filter(
  (_, day) => day % 7 < 5,
)
const days = barsOf(
  times.map((_, day) => 100 + Math.round(20 * Math.sin(day / 9) + 8 * Math.sin(day / 2.3) + (day % 7))),
  times,
)
const instrument = { symbol: '600519', market: 'SH', type: 'stock' }
/**
 * The direct runs use these bars: 200 days become 40 weeks. Close times have to be there first,
 * because joining takes the latest of each week.
 */
const weeks = resampleCandles(
  withCloseTimes({ bars: days, timeframe: '1d', instrument }),
  parsePineTimeframe('W')!,
).bars

/** Where not "close, 5". */
const ARGUMENTS = new Map(
  Object.entries({
    'ta.atr': '5',
    'ta.vwap': 'close',
    'ta.crossover': 'close, open',
    'ta.crossunder': 'close, open',
    'ta.macd': 'close, 3, 6, 4',
    'ta.bb': 'close, 5, 2',
  }),
)
/** The chart knows no such function. */
const ONLY_IN_REQUESTS = 'ta.bbands'
/**
 * These calls return three values, which must be unpacked before plotting. The search is not tied
 * to the start, so it also finds a call wrapped in request.security.
 */
const TUPLE = /\bta\.(?:macd|bb)\(/

function plotsOf(definitions: string, value: string, { bars, timeframe }: PineBarSeries) {
  const shown = TUPLE.test(value) ? `[p, q, r] = ${value}\nplot(p)\nplot(q)\nplot(r)` : `plot(${value})`
  const { plots, logs, errors } = runScript(definitions + shown, { timeframe }, { bars, options })
  return { values: plots.map((plot) => [...plot.values]), lines: logs.map(({ line }) => line), errors }
}

/**
 * Runs a form twice, as a weekly request on the daily chart and directly on the weekly bars. The
 * log lines and errors returned are those of the request alone.
 */
function compare(form: string) {
  // In a form of one line lastIndexOf gives -1, so the slice starts at 0 and the definitions stay
  // empty. Otherwise the definitions keep their last newline, and what plotsOf appends starts on
  // its own line.
  const expression = form.slice(form.lastIndexOf('\n') + 1)
  const definitions = form.slice(0, -expression.length)
  const request = `request.security("", "W", ${expression}, barmerge.gaps_on)`
  const { values, ...requested } = plotsOf(definitions, request, { bars: days, timeframe: '1d' })
  // Day indexes 4, 9, 14 and so on are the Fridays, on which a week closes. That leaves 40 values
  // to set beside the 40 weekly ones.
  const atEndOfWeek = values.map((series) => series.filter((_, day) => day % 5 === 4))
  return {
    ...requested,
    atEndOfWeek,
    wanted: plotsOf(definitions, expression, { bars: weeks, timeframe: '1w' }).values,
  }
}

// Indicators come from the map itself, so one added there is tested here too, with "close, 5"
// unless ARGUMENTS lists it.
test.each([
  ...[...REQUEST_INDICATORS.keys()]
    .filter((name) => name !== ONLY_IN_REQUESTS)
    .map((name) => `${name}(${ARGUMENTS.get(name) ?? 'close, 5'})`),
  'ta.vwap',
  'ta.highest(5)',
  'ta.lowest(length = 5)',
  '(close - open)[1]',
  'close[bar_index > 9 ? 2 : 1]',
  'close[na]',
  '-close % 7 + close / (close - open)',
  'volume > 200 and close',
  'close > open or high',
  'not (close > open)',
  'close > na or close != na ? 1 : 2',
  'math.round(close / 3, 2) + math.round(-2.5)',
  'math.max(close, open, 118)',
  'math.pow(close, 0.5) + math.abs(close - open) + math.floor(close / 7) + math.ceil(close / 7)',
  'nz(close[3], -1)',
  'close == open ? na : input.int(3, "Three") + bar_index + time',
  'x = "a"\nx == "a" ? close : open',
  'enum Side\n    up\n    down\nx = Side.up\nx == Side.up ? close : open',
  'x = ta.ema(close, 4)\nx - x[1]',
  'var x = close\nx',
  'f(a) => a * 2 + a[1]\nf(close)',
  'f(a) =>\n    s = a\n    s := s + 1\n    s[1]\nf(close)',
  'f(a) =>\n    if a > open\n        high\n    else\n        low\nf(close)',
])('%s', (form) => {
  const { atEndOfWeek, wanted, lines, errors } = compare(form)
  expect({ atEndOfWeek, lines, errors }).toEqual({ atEndOfWeek: wanted, lines: [], errors: [] })
})

// The number is the line of the request, which is the last line of the form, not that of the
// definition behind it: the loop form has six lines, hence 6.
test.each([
  ['fixnan(close)', 1],
  ['ta.kama(close)', 1],
  ['ta.obv', 1],
  ['ta.sma(close, bar_index > 9 ? 5 : 3)', 1],
  ['math.sum(close, 3)', 1],
  ['syminfo.mintick', 1],
  ['x = 0.0\nx := nz(x[1]) + close\nx', 3],
  ['var x = 0.0\nx := close > open ? close : x\nx', 3],
  ['type T\n    float a\nt = T.new(close)\nt.a', 4],
  ['f(a) =>\n    s = nz(s[1]) + a\n    s\nf(close)', 4],
  ['f(a) =>\n    var s = 0.0\n    s += a\n    s\nf(close)', 5],
  ['f(a) =>\n    s = 0.0\n    for i = 0 to 2\n        s += a[i]\n    s\nf(close)', 6],
  ['method twice(float a) => a * 2\nclose.twice()', 2],
])('%s is na, and told', (form, line) => {
  const { atEndOfWeek, lines, errors } = compare(form)
  // A Set counts all NaN as one, so a set of just NaN proves that no week had a value.
  expect({ values: new Set(atEndOfWeek.flat()), lines, errors }).toEqual({
    values: new Set([NaN]),
    lines: [line],
    errors: [],
  })
})

// The told line is again that of the request, though the variable is set above it.
test.each([
  ['x = close\nx += 1\nx', 3],
  ['x = 0\nif close > open\n    x := 1\nx', 4],
  ['x = switch\n    close > open => 1\n    => 2\nx', 4],
  ['[x, y] = ta.supertrend(3, 10)\ny', 2],
])('%s has the value of the chart’s own bar, which is told', (form, line) => {
  expect(compare(form)).toMatchObject({ lines: [line], errors: [] })
})
