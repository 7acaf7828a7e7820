/*
 * Turns the trades, equity and bars of a finished run into its summary figures.
 * `computeBacktestStatistics` is the way through: trade outcomes give the profit figures, equity
 * gives the period returns and drawdown, and bar times give the number of periods in a year, by
 * which the ratios are annualized. The helpers keep no state, and some are exported for callers
 * that need a single figure. Empty input and zero divisors mostly lead to 0 or another fallback
 * instead of NaN.
 */
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { TRADING_DAYS_PER_YEAR } from '#packages/core/chart/marketConstants.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { BacktestProjectionConfig } from './BacktestConfig.ts'
import type { BacktestStatistics, BacktestTrade } from './BacktestResult.ts'
import { computeMaxDrawdown } from './equityCurves.ts'

export const YEAR_MS = 365.25 * DAY_MS
/**
 * One minute. It keeps divisions by the length of a run finite when the run has hardly any length.
 */
const SHORTEST_BACKTEST_YEARS = 60_000 / YEAR_MS

type Outcome = Pick<BacktestTrade, 'netPnl' | 'fee'>

export interface PeriodTimeSpan {
  firstTime: number
  lastTime: number
  /** The number of bars from the first to the last. */
  count: number
}

interface StatisticsInput {
  trades: readonly BacktestTrade[]
  equity: ArrayLike<number>
  /**
   * Sets the length of the run only if neither `years` nor a usable `periodTimeSpan` does.
   */
  totalBars: number
  /** `riskFreeRate` is a yearly fraction. */
  config: Pick<BacktestProjectionConfig, 'initialCapital' | 'riskFreeRate' | 'pointValue'>
  candles: BarColumns
  /** Yearly figures are worked out over this span, when it is given, in place of that of `candles`. */
  periodTimeSpan?: PeriodTimeSpan
  /** For a caller with its own rule for the length of the run. */
  years?: number
}

/**
 * The total return is the sum of the trades' net profits, not the last equity less the capital, so
 * a position still open adds nothing to it.
 */
export function computeBacktestStatistics(input: StatisticsInput): BacktestStatistics {
  const { trades, equity, totalBars, config, candles, periodTimeSpan } = input
  const summary = summarizeTradeOutcomes(trades)
  const { wins, losses, decisiveTrades, totalReturn, avgWin, avgLoss } = summary
  const grossProfit = netPnlOf(wins)
  const grossLoss = Math.abs(netPnlOf(losses))

  const returns = computePeriodReturns(equity)
  const periodsPerYear = estimatePeriodsPerYear(periodTimeSpan ?? spanOf(candles))
  const years = input.years ?? computeBacktestYears(candles, totalBars, periodsPerYear, periodTimeSpan)
  const gain = totalReturn / (config.initialCapital || 1)
  const totalReturnPct = gain * 100
  // A gain of 0.21 over 2 years is 1.21 ** 0.5 - 1, or 10% a year. Once more than everything is
  // lost the base is negative, and a fractional power of it would be NaN, so the plain total
  // stands in.
  const annualizedReturn = gain > -1 ? ((1 + gain) ** (1 / years) - 1) * 100 : totalReturnPct

  const drawdown = computeMaxDrawdown(equity, config.initialCapital)
  const maxDrawdownPct = drawdown.fraction * 100
  const meanEquity = equity.length > 0 ? meanOf(equity) : config.initialCapital
  const buyAndHold = computeBuyAndHold(candles)
  // A typed array sorts by number, where a plain array would put 10 before 9. The minimum, maximum
  // and median below rely on this order.
  const holding = Float64Array.from(trades.map((trade) => trade.holdingBars)).sort()

  return {
    totalTrades: trades.length,
    winTrades: wins.length,
    lossTrades: losses.length,
    flatTrades: summary.flatTrades,
    winRate: summary.winRate,
    totalReturn,
    totalReturnPct,
    annualizedReturn,
    totalFees: summary.totalFees,
    grossProfit,
    grossLoss,
    maxDrawdown: drawdown.amount,
    maxDrawdownPct,
    ...buyAndHold,
    excessReturn: totalReturnPct - buyAndHold.buyHoldReturnPct,
    sharpeRatio: computeSharpeRatio(returns, config.riskFreeRate, periodsPerYear),
    sortinoRatio: computeSortinoRatio(returns, config.riskFreeRate, periodsPerYear),
    calmarRatio: rewardPerRisk(annualizedReturn, maxDrawdownPct),
    avgWin,
    avgLoss,
    profitFactor: rewardPerRisk(grossProfit, grossLoss),
    avgHoldingBars: meanOf(holding),
    ...computeConsecutiveStreaks(trades),
    expectancy: decisiveTrades > 0 ? (grossProfit - grossLoss) / decisiveTrades : 0,
    minHoldingBars: holding[0] ?? 0,
    maxHoldingBars: holding.at(-1) ?? 0,
    medianHoldingBars: ((holding[(holding.length - 1) >> 1] ?? 0) + (holding[holding.length >> 1] ?? 0)) / 2,
    annualTurnover: meanEquity > 0 ? (tradedValueOf(trades) * (config.pointValue ?? 1)) / meanEquity / years : 0,
    tradesPerMonth: trades.length / (years * 12),
  }
}

/** A trade whose profit or fee is not a number is left out. */
export function summarizeTradeOutcomes<Trade extends Outcome>(trades: readonly Trade[]) {
  // One NaN would spread to each sum, so such trades go before anything is added up. The caller's
  // `totalTrades` still counts them.
  const kept = trades.filter(({ netPnl, fee }) => Number.isFinite(netPnl) && Number.isFinite(fee))
  const wins = kept.filter(({ netPnl }) => netPnl > 0)
  const losses = kept.filter(({ netPnl }) => netPnl < 0)
  const flats = kept.filter(({ netPnl }) => netPnl === 0)
  // Flat trades stay out of the win rate: 3 wins, 1 loss and 1 flat make 75%, not 60%.
  const decisiveTrades = wins.length + losses.length
  return {
    wins,
    losses,
    flats,
    decisiveTrades,
    flatTrades: flats.length,
    winRate: (wins.length / (decisiveTrades || 1)) * 100,
    avgWin: netPnlOf(wins) / (wins.length || 1),
    avgLoss: Math.abs(netPnlOf(losses)) / (losses.length || 1),
    totalReturn: netPnlOf(kept),
    totalFees: kept.reduce((sum, { fee }) => sum + fee, 0),
  }
}

/**
 * With 10 trades, 6 wins and 3 losses, 1 is flat. Counts that do not fit together give 0 and never
 * a negative number.
 */
export function deriveFlatTradeCount(total: number, wins: number, losses: number): number {
  return Math.max(0, total - wins - losses)
}

/** A flat trade ends both kinds of streak. */
export function computeConsecutiveStreaks(trades: readonly Pick<BacktestTrade, 'netPnl'>[]) {
  let [wins, losses, maxConsecutiveWins, maxConsecutiveLosses] = [0, 0, 0, 0]
  for (const { netPnl } of trades) {
    // Each trade resets at least one of the two counters, so win, win, flat, win has a longest
    // streak of 2.
    wins = netPnl > 0 ? wins + 1 : 0
    losses = netPnl < 0 ? losses + 1 : 0
    maxConsecutiveWins = Math.max(maxConsecutiveWins, wins)
    maxConsecutiveLosses = Math.max(maxConsecutiveLosses, losses)
  }
  return { maxConsecutiveWins, maxConsecutiveLosses }
}

/** The returns are fractions for one period each, and the risk-free rate is a fraction for a year. */
export function computeSharpeRatio(returns: ArrayLike<number>, riskFreeRate: number, periodsPerYear: number): number {
  // The sample deviation divides by the count less one, so a single return has none.
  if (returns.length <= 1) return 0
  const mean = meanOf(returns)
  let squares = 0
  for (let i = 0; i < returns.length; i++) squares += (returns[i]! - mean) ** 2
  const deviation = Math.sqrt(squares / (returns.length - 1))
  // The mean grows with the number of periods and the deviation with its root, hence the root as
  // the factor. With no risk-free rate, a daily mean of 0.001 and a deviation of 0.01 give 0.1 *
  // 19.1, about 1.91.
  return deviation > 0 ? (excessOf(mean, riskFreeRate, periodsPerYear) / deviation) * Math.sqrt(periodsPerYear) : 0
}

/** The downside is measured from 0, not from the risk-free rate. */
export function computeSortinoRatio(returns: ArrayLike<number>, riskFreeRate: number, periodsPerYear: number): number {
  if (returns.length <= 1) return 0
  let squares = 0
  for (let i = 0; i < returns.length; i++) squares += Math.min(returns[i]!, 0) ** 2
  const yearlyExcess = excessOf(meanOf(returns), riskFreeRate, periodsPerYear) * Math.sqrt(periodsPerYear)
  // Divides by the count of all returns, gains included: 0.02 and -0.01 have a downside of the
  // root of 0.0001 / 2, about 0.0071. Without any loss the ratio is infinite or 0.
  return rewardPerRisk(yearlyExcess, Math.sqrt(squares / returns.length))
}

/**
 * A span that runs forward is measured from its first time to its last. Otherwise the bars are
 * counted, so 380 daily bars are 380 / 365.25, about 1.04 years.
 */
export function computeBacktestYears(
  candles: Pick<BarColumns, 'time'>,
  totalBars: number,
  periodsPerYear = estimatePeriodsPerYear(spanOf(candles)),
  span?: PeriodTimeSpan,
): number {
  const years =
    span && span.lastTime > span.firstTime
      ? (span.lastTime - span.firstTime) / YEAR_MS
      : totalBars / positiveOr(periodsPerYear, TRADING_DAYS_PER_YEAR)
  return Math.max(years, SHORTEST_BACKTEST_YEARS)
}

/** An account that has nothing left has no return. */
function computePeriodReturns(equity: ArrayLike<number>): Float64Array {
  const returns = new Float64Array(equity.length)
  let count = 0
  for (let i = 1; i < equity.length; i++) {
    const before = equity[i - 1]!
    // The return is skipped, not stored as 0, so `count` can lag behind `i`.
    if (before > 0) returns[count++] = (equity[i]! - before) / before
  }
  // Cuts off the unused tail, whose zeros would pass for flat periods and distort the mean and
  // deviation.
  return returns.subarray(0, count)
}

function spanOf({ time }: Pick<BarColumns, 'time'>): PeriodTimeSpan {
  return { firstTime: time[0] ?? 0, lastTime: time.at(-1) ?? 0, count: time.length }
}

function estimatePeriodsPerYear({ firstTime, lastTime, count }: PeriodTimeSpan): number {
  if (count < 2 || lastTime <= firstTime) return TRADING_DAYS_PER_YEAR
  // n bars have n - 1 gaps between them. Friday, Monday and Tuesday span 4 days in 2 gaps, so
  // closed days lengthen the average gap and lower the estimate.
  return Math.max(1, YEAR_MS / ((lastTime - firstTime) / (count - 1)))
}

function computeBuyAndHold({ open, close }: BarColumns) {
  const entryPrice = positiveOr(open[0], positiveOr(close[0], 0))
  // Without a usable first price there is nothing to compare with. Past this point at least one
  // bar exists, so the last close can be read.
  if (entryPrice === 0) return { buyHoldReturnPct: 0, buyHoldMaxDrawdownPct: 0 }
  return {
    buyHoldReturnPct: ((close.at(-1)! - entryPrice) / entryPrice) * 100,
    buyHoldMaxDrawdownPct: computeMaxDrawdown(close, entryPrice).fraction * 100,
  }
}

/** Both sides of every trade, in price points. */
function tradedValueOf(trades: readonly BacktestTrade[]): number {
  // Buying 1000 at 10 and selling at 15 makes 25,000. The caller applies the point value.
  const valueOf = ({ entryPrice, exitPrice, qty }: BacktestTrade) =>
    decimalProduct(decimalSum(entryPrice, exitPrice), qty)
  return trades.reduce((sum, trade) => decimalSum(sum, valueOf(trade)), 0)
}

/** A gain without any risk is infinitely good. */
export function rewardPerRisk(reward: number, risk: number): number {
  if (risk > 0) return reward / risk
  // With no risk, a reward of 0 or less gives 0, which avoids 0 / 0 for a run without trades.
  return reward > 0 ? Infinity : 0
}

function excessOf(meanReturn: number, riskFreeRate: number, periodsPerYear: number): number {
  // Brings the yearly rate down to one period: 0.02 over 365.25 periods is about 0.000055.
  return meanReturn - (periodsPerYear > 0 ? riskFreeRate / periodsPerYear : 0)
}

function netPnlOf(trades: readonly Outcome[]): number {
  return trades.reduce((sum, { netPnl }) => sum + netPnl, 0)
}

function meanOf(values: ArrayLike<number>): number {
  let sum = 0
  for (let i = 0; i < values.length; i++) sum += values[i]!
  // An empty list has a mean of 0.
  return sum / (values.length || 1)
}
