// What a script reads of another timeframe is what a chart of that timeframe shows, however many bars its own chart has.
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { connectDataService, listedStock, marketBars, within } from '#market-data/dataService.testing.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import { sliceBars, toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import { loadScriptRunOptions } from '#scripts/run/loadScriptRunOptions.ts'
import { quickRunScript } from '#scripts/runtime/ChartBridge.ts'
import { AnsweringWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'

/**
 * Applies to each awaited step, not to a whole test.
 */
const LIMIT_MS = 60_000
/** Late in the day, so that the last 1,000 minutes begin on the same one. It is a Wednesday. */
const NOW = Date.parse('2026-03-18T22:50:30Z')

/**
 * The period as a script writes it, and the interval of the market data that a chart of it shows.
 */
const PERIODS: [string, BarInterval][] = [
  ['240', '4h'],
  ['D', '1d'],
  ['W', '1w'],
  ['M', '1mo'],
]
/** What is requested, and the same on a chart of that timeframe. */
const FIGURES = [
  {
    // An average of this kind depends on all bars before it, so a history that begins too late
    // shows up as a different number.
    request: (symbol: string, period: string) => `request.security(${symbol}, ${period}, ta.ema(close, 20))`,
    onChart: 'ta.ema(close, 20)',
  },
  { request: (symbol: string, period: string) => `request.security(${symbol}, ${period}, open)`, onChart: 'open' },
  {
    // The Heikin Ashi close is the mean of a bar's four prices, so an ordinary chart can work out
    // what to expect.
    request: (symbol: string, period: string) => `request.security(ticker.heikinashi(${symbol}), ${period}, close)`,
    onChart: '(open + high + low + close) / 4',
  },
]

/**
 * The symbol of the chart. The scripts ask for it through `syminfo.tickerid`, and for others by
 * name.
 */
const OWN = 'ETH/USDT'
const OTHER = 'BTC/USDT'
const HONG_KONG = '00700.HK'
const OLD_SHARE = '600519.SH'

beforeEach(() => {
  connectDataService(NOW)
  vi.stubGlobal('Worker', AnsweringWorker)
})

function barsOf(symbol: string, timeframe: BarInterval, count: number): BarColumns {
  return toBarColumns(marketBars(listedStock(symbol), timeframe, count))
}

/**
 * Takes the path of a real run: the options are loaded for the code and its bars, then the script
 * runs with them. Errors and log lines must both be empty, so a series that was left out or cut
 * short fails the test here. Returns the values of each plot in the order of the code.
 */
async function plotsOf(code: string, candles: BarColumns, timeframe: string, isLastBarForming = true, symbol = OWN) {
  const subject = { code, symbol: listedStock(symbol), timeframe, candles, isLastBarForming }
  const { options } = await within(LIMIT_MS, loadScriptRunOptions(subject))
  const { plots, errors, logs } = await within(LIMIT_MS, quickRunScript(code, candles, { engineConfig: options }))
  expect([...errors, ...logs]).toEqual([])
  return plots.map(({ values }) => values)
}

/**
 * Writes 4 periods times 3 figures, so 12 plots, with the figures of one period side by side. The
 * weekly ones, for instance, are plots 6 to 8, and the slice in the test below relies on this.
 */
function requestsOf(symbol: string): string {
  const name = symbol === OWN ? 'syminfo.tickerid' : `"${symbol}"`
  return PERIODS.flatMap(([period]) => FIGURES.map(({ request }) => `plot(${request(name, `"${period}"`)})`)).join('\n')
}

/**
 * Twelve digits leave room for rounding errors, as sums over different numbers of bars can differ
 * in the last places. A missing value becomes NaN, which `toEqual` finds equal to NaN.
 */
const rounded = (values: (number | undefined)[]) => values.map((value) => Number(value?.toPrecision(12)))

describe.each([OWN, OTHER])('%s', (symbol) => {
  // The short charts cover less than one longer bar: 60 bars of 15 minutes are 15 hours, so days,
  // weeks and months have to come from bars that the chart doesn't have.
  test.each<[BarInterval, number]>([
    ['1m', 1000],
    ['1m', 5000],
    ['15m', 60],
    ['15m', 1000],
    ['1h', 30],
    ['1h', 1000],
  ])('from a chart of %s with %i bars', async (timeframe, count) => {
    const chart = barsOf(OWN, timeframe, count)
    const values = await plotsOf(requestsOf(symbol), chart, timeframe)
    const [own, requested] = [listedStock(OWN), listedStock(symbol)]
    // A longer bar is compared on the chart bar that closes together with it. For four hours from
    // 16:00, that is the quarter of an hour from 19:45.
    const closeTimes = chart.time.map((time) => barCloseTime(own, timeframe, time))
    const found: unknown[] = []
    const expected: unknown[] = []
    for (const [at, [period, interval]] of PERIODS.entries()) {
      const longer = barsOf(symbol, interval, 1000)
      // What a chart of the longer timeframe itself shows, from the same figures without any
      // request.
      const wanted = await plotsOf(FIGURES.map(({ onChart }) => `plot(${onChart})`).join('\n'), longer, interval)
      for (const [index, time] of longer.time.entries()) {
        const closeTime = barCloseTime(requested, interval, time)
        const isForming = closeTime > NOW
        // The forming bar of another instrument is not read.
        const bar = isForming ? (symbol === OWN ? chart.length - 1 : -1) : closeTimes.indexOf(closeTime)
        // No chart bar closes at that time, mostly because the longer bar closed before the chart
        // begins.
        if (bar < 0) continue
        const shown = values.slice(at * FIGURES.length, (at + 1) * FIGURES.length)
        found.push({ period, bar, values: rounded(shown.map((series) => series[bar])) })
        expected.push({ period, bar, values: rounded(wanted.map((series) => series[index])) })
      }
    }
    expect(found).toEqual(expected)
  })
})

describe('in a week that begins in one month and ends in the next', () => {
  /** In Hong Kong, an hour has closed in the middle of a bar of 90 minutes. */
  const SECOND = '2026-04-02T03:45:30Z'
  /** Four hours of trading have ended there, in the middle of a bar of one hour. */
  const AFTERNOON = '2026-04-02T06:45:30Z'
  /** New York has closed, and opens again in the new month. */
  const LAST_EVENING = '2026-04-30T21:30:00Z'

  // The week from Monday, 30 March holds two days of March, so the month of April can't be joined
  // from whole weekly bars. The bars of 90 and 45 minutes don't fit evenly into the longer hours
  // either, which would lead to gaps or to times counted twice.
  test.each([
    { symbol: OWN, now: SECOND, timeframe: '1w', periods: { M: '1mo' } },
    { symbol: HONG_KONG, now: SECOND, timeframe: '1w', periods: { M: '1mo' } },
    { symbol: HONG_KONG, now: SECOND, timeframe: 'custom_90m', periods: { 120: '2h', D: '1d', W: '1w', M: '1mo' } },
    { symbol: HONG_KONG, now: SECOND, timeframe: 'custom_45m', periods: { 60: '1h', 120: '2h', D: '1d' } },
    { symbol: HONG_KONG, now: AFTERNOON, timeframe: '1h', periods: { 240: '4h' } },
    { symbol: 'AAPL', now: LAST_EVENING, timeframe: '1w', periods: { M: '1mo' } },
  ] as const)('a chart of $symbol on $timeframe counts each time once, and in its own period', async (row) => {
    const { symbol, timeframe, periods } = row
    // Replaces the time set before each test, so that the newest bars are still forming at the
    // moment of the row.
    vi.setSystemTime(Date.parse(row.now))
    // The chart's bars come through the facade here, as its first page, and not straight from the
    // market of the test.
    const page = await within(LIMIT_MS, fetchCandlesFirstPage(listedStock(symbol), timeframe))
    const names = Object.keys(periods)
    const requests = names.flatMap((period) =>
      ['open', 'close', 'volume'].map((field) => `plot(request.security(syminfo.tickerid, "${period}", ${field}))`),
    )
    const values = await plotsOf(requests.join('\n'), toBarColumns(page.candles), timeframe, true, symbol)
    const shown = values.map((series) => series.at(-1))
    // Each period has three plots in a row, so the second period begins at plot 3.
    const found = names.map((period, at) => ({ period, values: rounded(shown.slice(3 * at, 3 * at + 3)) }))
    expect(found).toEqual(
      Object.entries(periods).map(([period, interval]) => {
        // The newest bar that the market itself has for this period, which is the one still
        // forming.
        const [{ open, close, volume }] = marketBars(listedStock(symbol), interval, 1) as [Candle]
        return { period, values: rounded([open, close, volume]) }
      }),
    )
  })
})

test('a daily chart has the bars of two hours within each day, which are read as hours', async () => {
  const days = barsOf(HONG_KONG, '1d', 30)
  const code = `plot(array.size(request.security_lower_tf(syminfo.tickerid, "120", close)))
plot(request.security(syminfo.tickerid, "120", open))`
  const values = await plotsOf(code, days, '1d', true, HONG_KONG)
  const [from, to] = days.time.slice(-2)
  // The last but one day is complete, while the last is still forming. Its hours are those between
  // the times of the two daily bars, and they are compared with the plots at that day.
  const hours = marketBars(listedStock(HONG_KONG), '2h', 30).filter(({ time }) => time > from! && time < to!)
  expect(values.map((series) => series.at(-2))).toEqual([hours.length, hours.at(-1)!.open])
})

test('cutting off the newest bars changes nothing before the new last one', async () => {
  const chart = barsOf(OWN, '1h', 200)
  const code = `${requestsOf(OWN)}\n${requestsOf(OTHER)}`
  const whole = await plotsOf(code, chart, '1h')
  // The chart's last hour begins at 22:00. With 177 bars, it ends with the hour from 23:00 of the
  // day before, exactly at the close of a day, while the other counts end within one.
  for (const count of [199, 190, 182, 177, 100, 40]) {
    // The last bar that remains has closed, so it isn't passed as forming.
    const cut = await plotsOf(code, sliceBars(chart, 0, count), '1h', false)
    const before = (all: typeof whole) => all.map((values) => [...values.subarray(0, count - 1)])
    expect(before(cut)).toEqual(before(whole))
  }
})

test('a chart that begins before 2012 has all months of its share', async () => {
  const chart = barsOf(OLD_SHARE, '1d', 6000)
  const code = 'plot(request.security(syminfo.tickerid, "M", close))'
  const [months] = await plotsOf(code, chart, '1d', true, OLD_SHARE)
  const years = chart.time.map((time) => new Date(time).getUTCFullYear())
  expect(years[0]).toBeLessThan(2012)
  // On the first bar of 2013, the last closed month lies in 2012. If the months began later, the
  // value would be NaN, which isn't greater than 0.
  expect(months![years.indexOf(2013)]).toBeGreaterThan(0)
})
