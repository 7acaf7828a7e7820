// Requests on the simulated markets, beside the bars that the data service has for the requested timeframe.
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { listedStock, marketBars } from '#market-data/dataService.testing.ts'
import { sliceBars, toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import type { PineBarSeries, PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { isOwnRequestSymbol } from './requestedSymbol.ts'

/** The bars before it cross the Spring Festival and New York's change of the clocks. */
const NOW = Date.parse('2026-03-18T06:10Z')

const SHANGHAI = '600519.SH'
const NEW_YORK = 'AAPL'
const FUTURE = 'RB9999.SHF'
const COIN = 'BTC/USDT'

/**
 * Must be called inside a test, because it puts the clock back when that test finishes. The clock
 * is set before the bars are made, so that all series of a test share the same present.
 */
function seriesOf(symbol: string, timeframe: BarInterval, count: number) {
  vi.setSystemTime(NOW)
  onTestFinished(() => void vi.useRealTimers())
  const stock = listedStock(symbol)
  const { code, market, type, sessionProfile } = stock
  const instrument = { symbol: code, market, type, sessionProfile }
  const bars = toBarColumns(marketBars(stock, timeframe, count))
  const closeTimes = bars.time.map((time) => barCloseTime(instrument, timeframe, time))
  return { bars, timeframe, instrument, closeTimes }
}

function plotsOf(code: string, { bars, timeframe, instrument }: PineBarSeries, options: PineExecuteOptions = {}) {
  const { symbol: ticker, ...identity } = instrument as Record<string, string>
  const { plots, errors, logs } = runScript(code, options, {
    bars,
    options: { timeframe, symbolInfo: { ticker, ...identity } },
  })
  // A warning or an error fails the test here, so that it can't pass for a plain na.
  expect([...errors, ...logs]).toEqual([])
  return plots.map(({ values }) => [...values])
}

describe('a higher timeframe is the one that its own chart shows', () => {
  test.each<[string, BarInterval, BarInterval, string]>([
    [SHANGHAI, '15m', '1h', '60'],
    [SHANGHAI, '1h', '1d', 'D'],
    [SHANGHAI, '1d', '1w', 'W'],
    [NEW_YORK, '1h', '1d', 'D'],
    [NEW_YORK, '1d', '1mo', 'M'],
    [FUTURE, '15m', '1h', '60'],
    [FUTURE, '1h', '1d', 'D'],
    [FUTURE, '1h', '1w', 'W'],
    [COIN, '1h', '4h', '240'],
    [COIN, '1h', '1w', 'W'],
  ])('%s, from %s to %s', (symbol, from, to, period) => {
    const chart = seriesOf(symbol, from, 800)
    const higher = seriesOf(symbol, to, 800)
    const fields = ['time', 'open', 'high', 'low', 'close'] as const
    // With gaps, a value shows on one chart bar for each longer bar, so dropping the NaNs leaves a
    // list that can be compared with the supplied bars.
    const code = fields.map((field) => `plot(request.security("", "${period}", ${field}, barmerge.gaps_on))`).join('\n')
    // The first bar that is shown may lack its beginning.
    const shown = plotsOf(code, chart).map((values) => values.filter((value) => !Number.isNaN(value)).slice(1))
    expect(shown[0]!.length).toBeGreaterThan(3)
    // The two are aligned at their ends, as the chart reaches less far back than the longer
    // series.
    expect(shown).toEqual(fields.map((field) => [...higher.bars[field]].slice(-shown[0]!.length)))

    // The periods must begin on the same bars whether they are joined from the chart alone or come
    // from supplied bars.
    for (const lowerTimeframeCandles of [{}, { [period]: higher }]) {
      const [requested, changed] = plotsOf(
        `bar = request.security("", "${period}", time, barmerge.gaps_on, barmerge.lookahead_on)
plot(na(bar) ? 0 : 1)
plot(timeframe.change("${period}") ? 1 : 0)`,
        chart,
        { lowerTimeframeCandles },
      )
      // With lookahead and gaps, a value shows on the first bar of its period, which is where
      // `timeframe.change` is true.
      expect(changed).toEqual(requested)
    }
  })

  test('with gaps, a bar that had closed before the chart’s first one never shows', () => {
    const chart = seriesOf(COIN, '1h', 20)
    const supplied = seriesOf(COIN, '1d', 10)
    const [own, other] = plotsOf(
      ['', 'OTHER'].map((name) => `plot(request.security("${name}", "D", close, barmerge.gaps_on))`).join('\n'),
      chart,
      { getCrossSymbolCandles: () => supplied, lowerTimeframeCandles: { D: supplied } },
    )
    // The indices of the bars that show a value. Bar 12 runs from 23:00 to midnight and closes the
    // day. Bar 19 is the last, and there the chart's own symbol also shows the day that is still
    // forming.
    const shownOn = (values: number[] = []) => values.flatMap((value, bar) => (Number.isNaN(value) ? [] : bar))
    // It is 06:10, and the 20 hours begin at 11:00 on the day before.
    expect({ own: shownOn(own), other: shownOn(other) }).toEqual({ own: [12, 19], other: [12] })
  })

  test.each<BarInterval>(['1d', '1w', '1q'])('the chart’s own period on %s bars is the chart', (timeframe) => {
    const chart = seriesOf(SHANGHAI, timeframe, 20)
    const [requested, own] = plotsOf(
      'plot(request.security("", timeframe.period, high[1], lookahead = barmerge.lookahead_on))\nplot(high[1])',
      chart,
    )
    // The first bar has no previous high, and `toEqual` takes NaN as equal to NaN.
    expect(requested).toEqual(own)
  })
})

// The script runs once on everything, and then on each shorter chart with later prices of the
// other series falsified. A value that changes has been read from the future.
describe('no bar knows what happened after its close', () => {
  test.each<[string, BarInterval, string, BarInterval, string]>([
    [SHANGHAI, '1h', NEW_YORK, '1d', 'D'],
    [SHANGHAI, '1h', COIN, '1h', '60'],
    [SHANGHAI, '1d', FUTURE, '1h', '60'],
    [NEW_YORK, '1d', COIN, '1d', 'D'],
    [NEW_YORK, '1d', SHANGHAI, '1w', 'M'],
    [FUTURE, '1d', FUTURE, '1h', '60'],
    [COIN, '4h', SHANGHAI, '1h', 'D'],
  ])('%s on %s asks for %s, supplied in %s, on %s', (symbol, timeframe, otherSymbol, otherTimeframe, period) => {
    const chart = seriesOf(symbol, timeframe, 60)
    const other = seriesOf(otherSymbol, otherTimeframe, 600)
    const name = otherSymbol === symbol ? '' : 'OTHER'
    const code = `plot(request.security("${name}", "${period}", close + ta.sma(high, 2)))
plot(array.sum(request.security_lower_tf("${name}", "${period}", close)))`
    const run = (chartBars: BarColumns, otherBars: BarColumns) => {
      const supplied = { ...other, bars: otherBars }
      return plotsOf(
        code,
        { ...chart, bars: chartBars },
        { getCrossSymbolCandles: () => supplied, lowerTimeframeCandles: { 60: supplied } },
      )
    }
    const whole = run(chart.bars, other.bars)
    // Without a number here, the comparisons below could pass on nothing but na.
    expect(whole[0]!.at(-1)).not.toBeNaN()

    for (let count = 30; count < 60; count++) {
      // Doubles the prices of the bars that close after the last chart bar that is kept. One that
      // closes at the same moment is left alone, since it may be known by then.
      const distort = (column: Float64Array) =>
        column.map((price, i) => (other.closeTimes[i]! > chart.closeTimes[count - 1]! ? 2 * price : price))
      const changed = { ...other.bars, high: distort(other.bars.high), close: distort(other.bars.close) }
      // Each shorter run must repeat the beginning of the whole one, so the values of a bar can't
      // depend on how many bars follow.
      expect(run(sliceBars(chart.bars, 0, count), changed)).toEqual(whole.map((values) => values.slice(0, count)))
    }
  })

  test('only a live last bar sees another symbol’s forming bar', () => {
    const chart = seriesOf(SHANGHAI, '1h', 10)
    const coin = seriesOf(COIN, '1d', 10)
    const lastShown = (options: PineExecuteOptions) =>
      plotsOf('plot(request.security("BTC", "D", close))', chart, {
        getCrossSymbolCandles: () => coin,
        ...options,
      })[0]!.at(-1)
    // The coin's day is still open at 06:10 UTC. A finished chart therefore shows the close of the
    // day before, and a live one that of the forming day.
    expect([lastShown({}), lastShown({ realtimeLastBarMode: 'stream_update' })]).toEqual([...coin.bars.close].slice(-2))
  })

  test('a future’s day has the hours of the night before it', () => {
    const chart = seriesOf(FUTURE, '1d', 10)
    const code = 'plot(array.first(request.security_lower_tf("", "60", open)))\nplot(request.security("", "60", close))'
    const shown = plotsOf(code, chart, { lowerTimeframeCandles: { 60: seriesOf(FUTURE, '1h', 200) } })
    // The first hour must open where the day opens, and the last must close where it closes, which
    // fails if the night's hours are counted to another day.
    expect(shown).toEqual([[...chart.bars.open], [...chart.bars.close]])
  })
})

test('a request that is new on every bar stops at the limit', () => {
  const chart = seriesOf(COIN, '1h', 203)
  // The requested expression depends on a counter that grows on every bar, so an earlier answer
  // can't be used again.
  const code = 'var count = 0\nif true\n    count += 1\nplot(request.security("", "120", count))'
  const { plots, logs } = runScript(code, { timeframe: '1h' }, { bars: chart.bars, options: {} })
  // Bar 199 makes the 200th request and still gets its value. The three bars after it are over the
  // limit and get na.
  expect([...plots[0]!.values].slice(199)).toEqual([200, NaN, NaN, NaN])
  expect(logs.at(-1)).toMatchObject({ message: 'request.security 动态请求超过 200 次上限', line: 4 })
})

test.each([
  { chart: '000001.SH', own: '000001 SSE:000001 SH:000001', others: 'SZSE:000001 SZ:000001 000001.SZ' },
  { chart: 'AU9999.SHF', own: 'AU9999 SHFE:AU9999 FUTURES:AU9999.SHF', others: 'SGE:AU9999 AU9999.SGE' },
  { chart: 'BTC/USDT', own: 'BINANCE:BTC/USDT FX:BTC/USDT', others: 'OKX:BTC/USDT OKX:BTCUSDT' },
  { chart: 'AAPL', own: 'NASDAQ:AAPL US:AAPL', others: 'MSFT' },
])("the same code on another exchange is not $chart's own symbol", ({ chart, own, others }) => {
  // The own spellings come first and filtering keeps the order, so the result equals `own` only if
  // each of them is found and none of the others.
  const texts = `${own} ${others}`.split(' ')
  const found = texts.filter((text) => isOwnRequestSymbol(text, { ticker: chart, tickerid: chart }))
  expect(found.join(' ')).toBe(own)
})

test('a report of an evening counts for its daily bar, unless somebody could trade on it before it is out', () => {
  // Of Tuesday, March 17.
  const financialData = { 'EPS:FQ': [{ endDate: '2025-12-31', annDate: '2026-03-17', value: 7 }] }
  // The day of the month of the first bar that knows the figure. Eight hours are added so that the
  // UTC date is the one in Shanghai.
  const knownOn = (timeframe: BarInterval, count: number, declaration = '') => {
    const chart = seriesOf(SHANGHAI, timeframe, count)
    const code = `${declaration}\nplot(request.financial("", "EPS", "FQ"))`
    const [values] = plotsOf(code, chart, { financialData })
    return new Date(chart.bars.time[values!.findIndex((value) => value === 7)]! + 8 * HOUR_MS).getUTCDate()
  }
  // Announced on the 17th, the figure counts for that day's daily bar if orders wait for the next
  // open. Hourly bars and orders at the close get it on the 18th. In `oneAtClose` the immediate
  // exit is never reached, but having it in the script is enough.
  expect({
    daily: knownOn('1d', 5),
    hourly: knownOn('1h', 12),
    ordersAtNextOpen: knownOn('1d', 5, 'strategy("")'),
    ordersAtClose: knownOn('1d', 5, 'strategy("", process_orders_on_close=true)'),
    oneAtClose: knownOn(
      '1d',
      5,
      'strategy("")\nleave() => strategy.close("", immediately=true)\nif false\n    leave()',
    ),
  }).toEqual({ daily: 17, hourly: 18, ordersAtNextOpen: 17, ordersAtClose: 18, oneAtClose: 18 })
})
