/*
 * Checks the figures behind a backtest report: score, date window, statistics, thinned curves,
 * number formats, trade markers and CSV export. Most runs come from `sampleReport`, which puts a
 * short list of closes through the real script runner and engine, so the expected numbers can be
 * worked out by hand. Many cases share `threeTrades`, whose ten daily bars start on 1 January 2024
 * in Shanghai. Texts are compared in English, so the language is set before each test.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { BacktestConfig } from '#pine/backtest/BacktestConfig.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { buildTradeMarkerEvents, buildTradeMarkerShapes } from '#scripts/backtest/tradeMarkers.ts'
import { buildBacktestWarnings } from './bar/reportFacts.ts'
import { bucketTradeReturns } from './curves/bucketTradeReturns.ts'
import { buildZeroTradeDiagnosis } from './curves/buildZeroTradeDiagnosis.ts'
import { pointsToDraw } from './curves/plot.ts'
import { buildReportCsv, buildTradesCsv } from './export/backtestCsv.ts'
import { formatFigure, formatSignedPercent, reportFormatFor } from './reportFormat.ts'
import { holding, sampleReport } from './sampleReport.testing.ts'
import { scoreBacktest } from './scoreBacktest.ts'
import { computeDirectionTradeStats } from './trades/computeDirectionTradeStats.ts'
import { findViewSlice, sliceBacktestResult } from './window/sliceBacktestResult.ts'

/**
 * The code ends in the currency of its amounts, which the commission line of the export relies on.
 */
const COIN: StockInfo = { code: 'PEP/USDT', name: 'Coin', market: 'FX', type: 'crypto' }

/** Its trades make +20, −30 and +40 before fees. */
const threeTrades = (config?: BacktestConfig) =>
  sampleReport({ closes: [10, 11, 12, 12, 10, 9, 9, 11, 13, 13], orders: holding(10, [0, 2], [3, 5], [6, 8]), config })

// The expected texts and dates below are in English, so they must not depend on a language set
// elsewhere.
beforeEach(() => speak('en'))

// The figures stand in the order total return, drawdown, win rate and profit factor, the first
// three in percent.
test.each([
  { name: 'a middling run', figures: [10, 10, 50, 1.5], score: 45, grade: 'D' },
  { name: 'no loss earns the whole of its part', figures: [80, 0, 100, Infinity], score: 100, grade: 'S' },
  { name: 'the grade follows the rounded score', figures: [80, 0, 58.4, 4], score: 90, grade: 'S' },
  { name: 'no part goes below 0', figures: [-300, 300, 0, 0], score: 0, grade: 'D' },
] as const)('score: $name', ({ figures: [totalReturnPct, maxDrawdownPct, winRate, profitFactor], score, grade }) => {
  // The number of trades is the same in all cases, so only the four figures can move the score.
  const statistics = { totalTrades: 5, totalReturnPct, maxDrawdownPct, winRate, profitFactor }
  expect(scoreBacktest(statistics)).toMatchObject({ score, grade })
})

describe('the window', () => {
  // The slice is first bar, last bar and whether the window is active. Bar 0 opens at midnight in
  // Shanghai, which is 31 December in UTC. Read by UTC dates, 2 to 5 January would be bars 2 to 5
  // instead of 1 to 4. A window that leaves nothing out is not active.
  test.each([
    { name: "dates are the instrument's", start: '2024-01-02', end: '2024-01-05', slice: [1, 4, true] },
    { name: 'dates around the run', start: '2023-01-01', end: '2025-01-01', slice: [0, 9, false] },
    { name: 'no dates', start: '', end: '', slice: [0, 9, false] },
  ])('$name', ({ slice: [start, end, active], ...dates }) => {
    const window = { range: 'custom', startDate: dates.start, endDate: dates.end } as const
    expect(findViewSlice(threeTrades(), window)).toEqual({ start, end, active })
  })

  // The dates lie before the first bar. The slice falls back to all ten bars, and `isEmpty` is
  // what lets the warning be given.
  test('without a bar shows the whole run, and a notice says so', () => {
    const result = threeTrades()
    const slice = findViewSlice(result, { range: 'custom', startDate: '2023-12-01', endDate: '2023-12-03' })
    expect(slice).toEqual({ start: 0, end: 9, active: false, isEmpty: true })
    expect(buildBacktestWarnings(result, slice, t)[0]).toContain('no bars')
  })

  // The dates in the window are not taken as they stand: from 8 January the slice would start at
  // bar 7. The preset is laid back from the replay date, 10 January, which is bar 9, and starts at
  // bar 2.
  test('of a preset ends where the replay stood, as the run’s did', () => {
    const result = threeTrades()
    result.dataMeta.replayDate = '2024-01-10'
    const window = { range: '5d', startDate: '2024-01-08', endDate: '2024-01-13' } as const
    expect(findViewSlice(result, window)).toEqual({ start: 2, end: 9, active: true })
  })

  // The position opened on bar 0 has no exit. Over the whole run the return leaves it out and a
  // warning says so; in an active window that one warning goes and the others stay.
  test('has the profit of a position that stays open, and no warning that it is left out', () => {
    const result = sampleReport({ closes: [10, 11, 12], orders: holding(10, [0]) })
    const whole = buildBacktestWarnings(result, { active: false }, t)
    const leftOut = 'A position of 10 is still open at the end. The return leaves it out.'
    expect(whole).toContain(leftOut)
    expect(buildBacktestWarnings(result, { active: true }, t)).toEqual(whole.filter((warning) => warning !== leftOut))
  })

  // The window runs from bar 2 to bar 7. The first trade opened before it and the third closes
  // after it, so only the second, with −30, is counted.
  test('counts open profit in its return, but only whole trades in its statistics', () => {
    const { metrics, trades, equity, drawdownSeries, monthlyReturns } = sliceBacktestResult(threeTrades(), {
      startIndex: 2,
      endIndex: 7,
    })
    // Seven values for six bars: the first is the equity of bar 1, from which the window's return
    // is measured.
    expect(equity).toEqual([1010, 1020, 1020, 1000, 990, 990, 1010])
    expect(trades.map(({ netPnl }) => netPnl)).toEqual([-30])
    // Equity starts and ends at 1010, so the return is 0 although the one whole trade lost 30. The
    // drawdown is the fall from 1020 to 990.
    expect(metrics).toMatchObject({ totalTrades: 1, totalReturn: 0, annualizedReturn: 0, maxDrawdown: 30 })
    // The series holds drawdowns as negative percentages, while the metric is positive.
    expect(Math.min(...drawdownSeries)).toBeCloseTo(-metrics.maxDrawdownPct)
    expect(monthlyReturns).toMatchObject([{ startEquity: 1010, endEquity: 1010 }])
  })

  // Bars 4 and 5 are measured from the close of bar 3, when equity was 1020. That makes two days
  // up to the 990 of bar 5, hence the exponent of 365.25 / 2.
  test('takes its years from the bar before its first', () => {
    const { metrics } = sliceBacktestResult(threeTrades(), { startIndex: 4, endIndex: 5 })
    expect(metrics.annualizedReturn).toBeCloseTo(((990 / 1020) ** (365.25 / 2) - 1) * 100, 6)
  })
})

test('the statistics of a direction', () => {
  const { trades } = threeTrades()
  // From +20, −30 and +40: the average win and the average loss are both 30, so their ratio is 1.
  // The best trade is 40 of 60 won, or 66.67%. The loss of 30 on an entry worth 120 is 25%, and it
  // is the whole of what was lost.
  expect(computeDirectionTradeStats(trades)).toMatchObject({
    avgPnl: 10,
    avgWinLossRatio: 1,
    maxWin: 40,
    maxWinOfTotalProfit: expect.closeTo(66.67),
    maxLoss: 30,
    maxLossPct: 25,
    maxLossOfTotalLoss: 100,
  })
  // Without trades every figure is 0. The set would show a NaN from a division by the number of
  // trades.
  expect(new Set(Object.values(computeDirectionTradeStats([])))).toEqual(new Set([0]))
})

// One deep point among 10,000 flat ones would be lost by taking points at even steps. The result
// may go slightly over the 100 asked for, since such points are kept as well.
test('a thinned curve keeps its deepest point and both ends', () => {
  const drawdown = Array.from({ length: 10_000 }, (_, index) => (index === 4321 ? -40 : -1))
  const indexes = pointsToDraw(drawdown, 100)
  expect(indexes).toEqual(expect.arrayContaining([0, 4321, 9999]))
  expect(indexes.length).toBeLessThan(105)
})

// A bucket includes its lower bound: −18 falls in the one labelled −18%, and −19 and −70 share the
// open one below it. A return of 0 counts with the wins, and buckets without trades are not
// listed.
test('returns fall into buckets that their labels describe', () => {
  const trades = [20, -19, 19.9, -0.5, 0, -18, -70].map((returnPct) => ({ returnPct, netPnl: returnPct }))
  const buckets = bucketTradeReturns(trades).map(({ label, wins, losses }) => `${label} ${wins}:${losses}`)
  expect(buckets).toEqual(['<−18% 0:2', '−18% 0:1', '−2% 0:1', '+0% 1:0', '+18% 1:0', '≥+20% 1:0'])
})

// A percentage stops at its limit even when infinite, and then has no plus sign before the `>`. A
// plain figure shows infinity as a sign and has a much higher limit.
test('no figure is written as NaN, Infinity or an exponent', () => {
  const figures = [NaN, Infinity, 1e40, -1234.5]
  expect(figures.map((figure) => formatSignedPercent(figure))).toEqual(['--', '>999,999%', '>999,999%', '−1,234.50%'])
  expect(figures.map((figure) => formatFigure(figure, 1))).toEqual(['--', '∞', '>999,999,999,999,999', '−1,234.5'])
})

test.each([
  ['SH', '¥'],
  ['US', '$'],
  ['HK', 'HK$'],
  ['TW', 'NT$'],
  ['JP', 'JP¥'],
  ['KR', '₩'],
  ['IN', '₹'],
] as const)('amounts of the market %s begin with %s', (market, prefix) => {
  // The sign comes before the currency, as in +HK$5.
  const format = reportFormatFor({ code: 'X', name: '', market, type: 'stock' }, '1d')
  expect(format.signedMoney(5)).toBe(`+${prefix}5`)
})

// Midnight UTC on 15 March is still the evening of the 14th in New York, yet the daily bar must be
// dated the 15th. The hourly bar that opens at 09:30 is named by its end, 10:30.
test("money and dates are the instrument's", () => {
  const format = reportFormatFor({ code: 'AAPL', name: '', market: 'US', type: 'stock' }, '1d')
  expect(format.money(1234.5)).toBe('$1,235')
  expect(format.time(Date.parse('2024-03-15T00:00Z'))).toBe('2024-03-15')
  expect(reportFormatFor(COIN, '5m').time(Date.parse('2024-03-15T23:55Z'))).toBe('03-15 23:55')
  const share: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock' }
  expect(reportFormatFor(share, '1h').fullTime(Date.parse('2024-03-15T09:30+08:00'))).toBe('2024-03-15 10:30')
})

// Three ways to end without a trade: no order at all, a position that is never closed, and orders
// for 10 where the lot size is 100.
test.each([
  { orders: 'plot(close)', summary: 'The entry conditions were never met' },
  { orders: holding(10, [1]), summary: 'A position was opened' },
  { orders: holding(10, [1, 2]), config: { lotSize: 100 }, summary: 'they were rejected' },
])('a run without trades: $summary', ({ orders, config, summary }) => {
  const result = sampleReport({ closes: [10, 11, 12], orders, config })
  expect(buildZeroTradeDiagnosis(result, 0, false, t)?.summary).toContain(summary)
})

// With a window set, the text points to the trades of the whole run instead of looking for a cause
// in the script.
test('a window between two trades says how many the whole run has', () => {
  expect(buildZeroTradeDiagnosis(threeTrades(), 0, true, t)).toEqual({
    summary: 'No trade both opened and closed within these dates. The whole run has 3.',
    details: [],
  })
})

// The first and third trades enter on bar 1, the second on bar 0, and all three leave on bar 2.
// Events come out in the order of bars, and the first of a kind on a bar has no number.
test('trades that end on one bar are numbered from the second on', () => {
  const trade = { id: 'L', direction: 'long', entryBar: 1, entryPrice: 10, exitBar: 2, exitPrice: 11 } as BacktestTrade
  const events = buildTradeMarkerEvents([], [trade, { ...trade, entryBar: 0 }, trade])
  expect(events.map(({ barIndex, marker }) => `${barIndex} ${marker}`)).toEqual([
    '0 B',
    '1 B',
    '1 B2',
    '2 S',
    '2 S2',
    '2 S3',
  ])
})

// The long goes from 10 to 9 and loses, the short from 12 to 9 and wins, so the line's colour
// follows the result and not the price. The markers are coloured by side, buy or sell.
test('each trade is a line in the colour of its result, also when it was short', () => {
  const short =
    'if bar_index == 3\n    strategy.entry("S", strategy.short, qty=10)\nif bar_index == 5\n    strategy.close("S")'
  const report = sampleReport({ closes: [10, 11, 9, 12, 10, 9, 9], orders: [holding(10, [0, 2]), short].join('\n') })
  // The 100 is added to the bar numbers, so bar 0 of the run is drawn at 100.
  const { lines, shapes } = buildTradeMarkerShapes(report, 100)
  expect({
    lines: lines.map(({ x1, y1, x2, y2, themeColorRole }) => `${x1} @${y1} to ${x2} @${y2} ${themeColorRole}`),
    shapes: shapes.map(
      ({ barIndex, price, title, themeColorRole }) => `${title} ${barIndex} @${price} ${themeColorRole}`,
    ),
  }).toEqual({
    lines: ['100 @10 to 102 @9 bearish', '103 @12 to 105 @9 bullish'],
    shapes: [
      'Backtest buy 100 @10 bullish',
      'Backtest sell 102 @9 bearish',
      'Backtest sell 103 @12 bearish',
      'Backtest buy 105 @9 bullish',
    ],
  })
})

describe('the export', () => {
  // Step and minimum quantity are both 0.1, so that an order for a tenth of a coin can be filled.
  const coinRun = () =>
    sampleReport({
      closes: [0.0023, 0.0046, 0.0046],
      orders: holding(0.1, [0, 1]),
      symbol: COIN,
      config: { commission: 5, commissionType: 'cash_per_order', qtyStep: 0.1, minQty: 0.1, tickSize: 0.0001 },
    })

  // Four lines are the headings and three trades, with no line break at the end. The second trade
  // pays 1% of 120 and of 90, a fee of 2.10, so it nets −32.10; after the first trade's 17.80 the
  // total is −14.30. The English date contains a comma and is therefore quoted.
  test('lists the trades on their own days, with a running total, and quotes what holds a comma', () => {
    const lines = buildTradesCsv(threeTrades({ commission: 0.01 })).split('\n')
    expect(lines).toHaveLength(4)
    expect(lines[2]).toBe(
      '2,Long,"01/04/2024, 00:00",12.00,"01/06/2024, 00:00",9.00,10,-30.00,2.10,-32.10,-26.75,-14.30,2,signal',
    )
  })

  // With two decimals both prices would read 0.00. The pattern allows further zeros at the end.
  test("keeps a coin's small price and quantity", () => {
    expect(buildTradesCsv(coinRun())).toMatch(/",0\.00230*,".*",0\.00460*,0\.1,/)
  })

  // The filter keeps lines with a value after the comma, so headings and blank lines drop out.
  // `slice(1)` then removes the time of export, which differs on each run.
  test('gives each figure of the report its own name', () => {
    const lines = buildReportCsv(threeTrades({ commission: 0.01 }), 'My script').split('\n')
    expect(lines.filter((line) => /^[^"]*,./.test(line)).slice(1)).toEqual([
      'Script,My script',
      'Instrument,Lanchuan Spirits 600519.SH',
      'Timeframe,Daily',
      'First day,2024-01-01',
      'Last day,2024-01-10',
      'Initial capital,1000',
      'Commission,1.000%',
      'Fill timing,Close of the signal bar',
      'Net profit,23.50',
      'Total return,2.35%',
      'Annualized return,133.59%',
      'Max drawdown,33.00',
      'Max drawdown (%),3.24%',
      'Sharpe ratio,4.041',
      'Sortino ratio,7.045',
      'Profit factor,1.73',
      'Total trades,3',
      'Winning trades,2',
      'Losing trades,1',
      'Flat trades,0',
      'Win rate,66.7%',
      'Average win,27.80',
      'Average loss,32.10',
      'Most wins in a row,1',
      'Most losses in a row,1',
      'Average bars held,2.0',
      'Total fees,6.50',
    ])
  })

  // The amount takes its unit from the coin's own currency. Quotes inside a notice are doubled and
  // the whole text is quoted, and the comma at the end is its empty second cell.
  test('names the commission in its own unit, and what flatters the result', () => {
    const notices = [{ kind: 'lookahead' as const, message: 'Reads "later" bars' }]
    const lines = buildReportCsv({ ...coinRun(), notices }, '').split('\n')
    expect(lines).toContain('Commission,5 USDT per order')
    expect(lines).toContain('"Reads ""later"" bars",')
  })
})
