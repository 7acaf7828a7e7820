/*
 * Runs Pine scripts over made-up bars, projects each run with the backtest engine, and compares
 * the figures with ones worked out independently. Bars and a script body go through `backtest`,
 * which executes the script, insists that it raised no errors, and hands the run to the engine.
 * The random runs are judged by `plainStatistics`, which derives each figure again from the
 * trades, the equity and the bars. The remaining tests pin single cases with hand-checked numbers:
 * costs, full investment, degenerate runs, month boundaries and trade markers.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { sliceBars, toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { testEngine } from '#pine/samples/runScript.testing.ts'
import type { StrategyRunConfig } from '#pine/strategy/StrategyRunConfig.ts'
import { collectBacktestWarnings } from '#scripts/backtest/collectBacktestWarnings.ts'
import { buildTradeMarkerEvents, buildTradeMarkerShapes } from '#scripts/backtest/tradeMarkers.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { BacktestEngine } from './BacktestEngine.ts'
import type { BacktestResult, BacktestStatistics, BacktestTrade } from './BacktestResult.ts'
import { computeMonthlyReturns } from './equityCurves.ts'

const CAPITAL = 1_000_000
const RISK_FREE_RATE = 0.02

// Warnings are matched by their English text below, so the language is set before each test.
beforeEach(() => speak('en'))

/** Each bar opens at the close before it. */
function barsOf(closes: number[], intervalMs = DAY_MS): BarColumns {
  return toBarColumns(
    closes.map((close, i) => {
      // The first bar has no close before it and opens at its own, so closes of 10 and 20 give
      // opens of 10 and 10. An order filled at the next open therefore gets the close of the bar
      // that signalled it.
      const open = closes[i - 1] ?? close
      const time = Date.UTC(2024, 0, 1) + i * intervalMs
      return { time, open, high: Math.max(open, close), low: Math.min(open, close), close, volume: 1 }
    }),
  )
}

/**
 * The script sees all bars, but trading starts at the bar numbered `warmupCount`, and the engine
 * gets only the bars from there on. Bar indexes in the result thus count from the end of the
 * warm-up, while `bar_index` in the script counts from the very first bar. Pyramiding of 2 lets a
 * second entry add to an open position.
 */
function backtest(body: string, bars: BarColumns, config: StrategyRunConfig = {}, warmupCount = 0): BacktestResult {
  const settings = { initialCapital: CAPITAL, commission: 0, ...config }
  const strategyConfig = { liquidateAtEnd: true, tradeStartTime: bars.time[warmupCount], ...settings }
  const result = testEngine.execute(`strategy("Test", pyramiding = 2)\n${body}`, bars, { strategyConfig })
  expect(result.errors).toEqual([])
  const engine = new BacktestEngine(
    { ...settings, marketSimMode: 'off', riskFreeRate: RISK_FREE_RATE },
    collectBacktestWarnings,
  )
  return engine.run(sliceBars(bars, warmupCount, bars.length), result)
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)
const mean = (values: number[]) => sum(values) / values.length
/**
 * Turns each figure into a matcher that tolerates a difference below 0.00005, because the two ways
 * of calculating round differently.
 */
const closeTo = (figures: object) =>
  Object.fromEntries(Object.entries(figures).map(([name, value]) => [name, expect.closeTo(value, 4)]))
const on = (bar: number, command: string) => `if bar_index == ${bar}\n    strategy.${command}\n`

function plainResult({ entryPrice, exitPrice, qty, direction, fee }: BacktestTrade, pointValue: number) {
  // A short earns when the price falls, hence the sign: short 2 from 10 to 7 with a point value of
  // 30 gives -3 * 2 * 30 * -1 = 180.
  const pnl = (exitPrice - entryPrice) * qty * pointValue * (direction === 'long' ? 1 : -1)
  return { pnl, netPnl: pnl - fee, returnPct: ((pnl - fee) / (entryPrice * qty * pointValue)) * 100 }
}

/** Every figure from its definition, as slowly as that is. */
function plainStatistics(result: BacktestResult, bars: BarColumns, pointValue: number): BacktestStatistics {
  const [trades, equity] = [result.trades, [...result.equity]]
  const profits = trades.map((trade) => plainResult(trade, pointValue).netPnl)
  const [wins, losses] = [profits.filter((profit) => profit > 0), profits.filter((profit) => profit < 0)]
  // Pairs each value with the highest one up to and including itself, so callers put the starting
  // value first to make it the first peak.
  const falls = (values: number[]) => values.map((value, i) => ({ value, peak: Math.max(...values.slice(0, i + 1)) }))
  const deepestPct = (values: number[]) =>
    Math.max(...falls(values).map(({ value, peak }) => 100 - (value / peak) * 100))
  // Writes the trades as a string of signs and splits it at the opposite sign: "++-+" split at "-"
  // leaves "++" and "+", so the longest winning run is 2. A profit of exactly 0 would count as a
  // loss here, so the runs must have no flat trades.
  const longestRun = (sign: string) =>
    Math.max(
      ...profits
        .map((profit) => (profit > 0 ? '+' : '-'))
        .join('')
        .split(sign === '+' ? '-' : '+')
        .map((run) => run.length),
    )
  // After the slice, index i of the returns lines up with the equity one bar earlier, which is the
  // base of that return.
  const returns = equity.slice(1).map((value, i) => value / equity[i]! - 1)
  const excess = mean(returns) - RISK_FREE_RATE / 365.25
  const deviation = Math.sqrt(sum(returns.map((value) => (value - mean(returns)) ** 2)) / (returns.length - 1))
  // The bars are one day apart, so a year holds 365.25 of them, and the 380 bars left after a
  // warm-up of 20 make about 1.04 years.
  const years = bars.length / 365.25
  const totalReturnPct = (sum(profits) / CAPITAL) * 100
  const annualizedReturn = ((1 + totalReturnPct / 100) ** (1 / years) - 1) * 100
  const buyHoldReturnPct = (bars.close.at(-1)! / bars.open[0]! - 1) * 100
  const holding = trades.map(({ entryBar, exitBar }) => exitBar - entryBar).sort((a, b) => a - b)
  // Four trades give 1.5, so the second and third are averaged. Five give 2, and the middle one is
  // averaged with itself.
  const middle = (holding.length - 1) / 2
  return {
    totalTrades: trades.length,
    winTrades: wins.length,
    lossTrades: losses.length,
    flatTrades: 0,
    winRate: (wins.length / trades.length) * 100,
    totalReturn: equity.at(-1)! - CAPITAL,
    totalReturnPct,
    annualizedReturn,
    totalFees: sum(trades.map(({ entryPrice, exitPrice, qty }) => (entryPrice + exitPrice) * qty * pointValue * 0.001)),
    grossProfit: sum(wins),
    grossLoss: -sum(losses),
    maxDrawdown: Math.max(...falls([CAPITAL, ...equity]).map(({ value, peak }) => peak - value)),
    maxDrawdownPct: deepestPct([CAPITAL, ...equity]),
    buyHoldReturnPct,
    buyHoldMaxDrawdownPct: deepestPct([bars.open[0]!, ...bars.close]),
    excessReturn: totalReturnPct - buyHoldReturnPct,
    sharpeRatio: (excess / deviation) * Math.sqrt(365.25),
    sortinoRatio: (excess / Math.sqrt(mean(returns.map((value) => Math.min(value, 0) ** 2)))) * Math.sqrt(365.25),
    calmarRatio: annualizedReturn / deepestPct([CAPITAL, ...equity]),
    avgWin: mean(wins),
    avgLoss: -mean(losses),
    profitFactor: sum(wins) / -sum(losses),
    avgHoldingBars: mean(holding),
    maxConsecutiveWins: longestRun('+'),
    maxConsecutiveLosses: longestRun('-'),
    expectancy: mean(profits),
    minHoldingBars: Math.min(...holding),
    maxHoldingBars: Math.max(...holding),
    medianHoldingBars: (holding[Math.floor(middle)]! + holding[Math.ceil(middle)]!) / 2,
    annualTurnover:
      sum(trades.map((trade) => (trade.entryPrice + trade.exitPrice) * trade.qty * pointValue)) / mean(equity) / years,
    tradesPerMonth: trades.length / years / 12,
  }
}

test.each([
  { name: 'a stock', price: 50, qty: 2000, config: { tickSize: 0.01 } },
  { name: 'a future', price: 4000, qty: 1, config: { tickSize: 0.2, pointValue: 30, processOrdersOnClose: true } },
  { name: 'a coin', price: 60_000, qty: 0.37, config: { tickSize: 0.01, qtyStep: 0.001 } },
])('every figure of random runs on $name follows from the trades', ({ price, qty, config }) => {
  // Each crossing enters against the open position and so reverses it, which yields a chain of
  // alternating long and short trades. The slow average needs 8 bars, well within the warm-up.
  const body = `fast = ta.sma(close, 3)\nslow = ta.sma(close, 8)
if ta.crossover(fast, slow)\n    strategy.entry("L", strategy.long, ${qty})
if ta.crossunder(fast, slow)\n    strategy.entry("S", strategy.short, ${qty})`
  for (const seed of [1, 2, 3, 4, 5]) {
    const random = seededRandom(seed)
    let close = price
    // The closure carries the price from one bar to the next, and each step moves it by at most 2%
    // for a draw between 0 and 1.
    const bars = barsOf(Array.from({ length: 400 }, () => (close *= 1 + (random() - 0.5) * 0.04)))
    // The commission is a fraction despite its type's name: 0.001 is 0.1% of each side, the same
    // factor that `plainStatistics` uses for the fees.
    const result = backtest(body, bars, { ...config, commission: 0.001, commissionType: 'percent' }, 20)
    const { metrics, monthlyReturns, yearlyReturns, drawdownSeries } = result

    const { pointValue = 1 } = config
    for (const trade of result.trades) expect(trade).toMatchObject(closeTo(plainResult(trade, pointValue)))
    // `toEqual` compares the whole object, so a statistic added to the engine needs its definition
    // in `plainStatistics` too.
    expect(metrics).toEqual(closeTo(plainStatistics(result, sliceBars(bars, 20, 400), pointValue)))
    for (const periods of [monthlyReturns, yearlyReturns]) {
      // Returns compound, so they are multiplied: 10% up and then 10% down leaves 0.99, not 1. The
      // product matches the total only if each period starts from the equity at which the last one
      // ended.
      const growth = periods.reduce((product, { returnPct }) => product * (1 + returnPct / 100), 1)
      expect((growth - 1) * 100).toBeCloseTo(metrics.totalReturnPct, 6)
    }
    expect(-Math.min(...drawdownSeries)).toBe(metrics.maxDrawdownPct)
    const marked = buildTradeMarkerEvents(result.signals, result.trades)
    expect(
      marked.filter(({ role, barIndex, time }) => role === 'unmatched' || bars.time[barIndex + 20] !== time),
    ).toEqual([])
  }
})

describe('a projection', () => {
  test('counts the costs of a fill on the first bar as a drawdown', () => {
    const config = { processOrdersOnClose: true, commission: 500, commissionType: 'cash_per_order' } as const
    // The entry fills at the first close, leaving equity at 999,500 and so a drawdown of 500. The
    // rise from 10 to 20 earns 10,000, less two orders at 500 each.
    const { metrics, warnings } = backtest(on(0, 'entry("L", strategy.long, 1000)'), barsOf([10, 20]), config)
    expect(metrics).toMatchObject({ maxDrawdown: 500, totalReturn: 9000, totalFees: 1000 })
    expect(warnings[0]).toMatch(/^Orders fill at the close/)
    expect(warnings.join()).not.toMatch(/\p{Script=Han}/u)
  })

  test('of all capital held from the first bar earns what buying and holding does', () => {
    // The order of bar 0 fills at the open of bar 1, which is 10, the same price at which buying
    // and holding starts. Both end at 15, and with no losing trade the profit factor is infinite.
    const { metrics, trades } = backtest(on(0, 'entry("L", strategy.long)'), barsOf([10, 9, 12, 15]), {
      positionSizePct: 1,
    })
    expect(metrics).toMatchObject({ totalReturnPct: 50, buyHoldReturnPct: 50, profitFactor: Infinity })
    expect(trades).toMatchObject([{ entryBar: 1, exitBar: 3, returnPct: 50, exitReason: 'close_all' }])
  })

  test.each([
    { name: 'no trade', body: '', bars: barsOf([10, 11]), warning: 'no entry signal' },
    { name: 'one bar', body: on(0, 'entry("L", strategy.long)'), bars: barsOf([10]), warning: 'no trade came of them' },
    {
      name: 'ruin',
      body: on(0, 'entry("S", strategy.short, 90000)'),
      bars: barsOf([10, 10, 50, 90]),
      warning: '',
    },
    {
      name: 'a doubling in a minute',
      body: on(0, 'entry("L", strategy.long, 100000)'),
      bars: barsOf([10, 10, 20], 1000),
      warning: '',
    },
  ])('of $name holds no NaN', ({ body, bars, warning }) => {
    const result = backtest(body, bars, { commission: 0 })
    // The replacer serves as a walk through each nested value. The check has to happen inside it,
    // since JSON writes NaN as null, and it must return the value for the walk to go deeper.
    JSON.stringify(result, (name, value: unknown) => (expect(value, name).not.toBeNaN(), value))
    expect(result.warnings.join()).toContain(warning)
  })

  test('refuses bars that are not those of the run', () => {
    const result = testEngine.execute('strategy("Test")', barsOf([1, 2, 3]))
    expect(() => new BacktestEngine().run(barsOf([1, 2]), result)).toThrow(
      'barSnapshots.length (3) !== candles.length (2);',
    )
  })

  test('has the months of UTC+8', () => {
    // At UTC+8 these are 23:30 on 31 January and 00:30 on 1 February, though both are 31 January
    // in UTC. Equity goes from 100 to 150 and then to 75.
    const time = Float64Array.of(Date.UTC(2024, 0, 31, 15, 30), Date.UTC(2024, 0, 31, 16, 30))
    expect(computeMonthlyReturns([150, 75], { time }, 100)).toMatchObject([
      { month: 0, returnPct: 50 },
      { month: 1, returnPct: -50 },
    ])
  })
})

test('markers number the trades of one bar, start at the real fill, and name an addition', () => {
  const body =
    on(2, 'entry("A", strategy.long, 1)') +
    on(3, 'entry("B", strategy.long, 1)') +
    on(4, 'order("Half", strategy.short, 1)')
  // A fills at 10 on bar 3 and B at 20 on bar 4. One unit is sold at 18 on bar 5, and the other is
  // closed at the last close, 11.
  const result = backtest(body, barsOf([9, 9, 10, 20, 18, 12, 11]), {}, 2)
  const { shapes, labels, lines } = buildTradeMarkerShapes(result, 2)
  // The second trade is marked at 15, the mean of the two fills. Passing 2 to the builder shifts
  // the indexes back to those of the full bars.
  expect(shapes.map(({ text, barIndex, price }) => `${text} ${barIndex} ${price}`)).toEqual([
    'B 3 10',
    'B2 3 15',
    'S 5 18',
    'S 6 11',
  ])
  expect(labels).toMatchObject([{ text: 'B+', barIndex: 4, price: 20 }])
  expect(lines).toMatchObject([
    { x1: 3, x2: 5, themeColorRole: 'bullish' },
    { x1: 3, x2: 6, themeColorRole: 'bearish' },
  ])
})
