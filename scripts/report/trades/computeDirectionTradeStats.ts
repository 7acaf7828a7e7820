/*
 * Computes the figures of one column of the statistics table from a list of trades.
 * summarizeTradeOutcomes splits the list into wins and losses, and the means, extremes and shares
 * are then taken over the whole list or one of the parts. The largest win's percentage is that of
 * the trade with the most profit, not the highest percentage of all.
 */
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { rewardPerRisk, summarizeTradeOutcomes } from '#pine/backtest/backtestStatistics.ts'

export type DirectionTradeStats = ReturnType<typeof computeDirectionTradeStats>

type Figure = 'netPnl' | 'returnPct' | 'holdingBars'

/** Losses are positive amounts. Without trades every figure is 0. */
export function computeDirectionTradeStats(trades: readonly BacktestTrade[]) {
  const { wins, losses, flatTrades, winRate, avgWin, avgLoss } = summarizeTradeOutcomes(trades)
  const best = firstExtreme(wins, 1)
  const worst = firstExtreme(losses, -1)
  return {
    totalTrades: trades.length,
    winTrades: wins.length,
    lossTrades: losses.length,
    flatTrades,
    winRate,
    avgPnl: meanOf(trades, 'netPnl'),
    avgPnlPct: meanOf(trades, 'returnPct'),
    avgWin,
    avgWinPct: meanOf(wins, 'returnPct'),
    avgLoss,
    avgLossPct: Math.abs(meanOf(losses, 'returnPct')),
    avgWinLossRatio: rewardPerRisk(avgWin, avgLoss),
    maxWin: best?.netPnl ?? 0,
    maxWinPct: best?.returnPct ?? 0,
    maxWinOfTotalProfit: best ? (best.netPnl / sumOf(wins, 'netPnl')) * 100 : 0,
    maxLoss: Math.abs(worst?.netPnl ?? 0),
    maxLossPct: Math.abs(worst?.returnPct ?? 0),
    maxLossOfTotalLoss: worst ? (worst.netPnl / sumOf(losses, 'netPnl')) * 100 : 0,
    avgBars: meanOf(trades, 'holdingBars'),
    avgWinBars: meanOf(wins, 'holdingBars'),
    avgLossBars: meanOf(losses, 'holdingBars'),
  }
}

/**
 * Finds the highest profit for sign 1 and the lowest for -1: of -5 and -12 it picks -12, since 12
 * > 5. Equal trades leave the earlier one in place, and an empty list gives undefined.
 */
function firstExtreme(trades: readonly BacktestTrade[], sign: 1 | -1): BacktestTrade | undefined {
  let extreme = trades[0]
  for (const trade of trades) if (sign * trade.netPnl > sign * extreme!.netPnl) extreme = trade
  return extreme
}

function sumOf(trades: readonly BacktestTrade[], figure: Figure): number {
  return trades.reduce((sum, trade) => sum + trade[figure], 0)
}

/**
 * An empty list is divided by 1, which gives 0 and not NaN.
 */
function meanOf(trades: readonly BacktestTrade[], figure: Figure): number {
  return sumOf(trades, figure) / (trades.length || 1)
}
