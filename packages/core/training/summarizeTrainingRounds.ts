import { maxDrawdownOf } from './trainingRunMetrics.ts'
import type { TrainingRoundSummary } from './TrainingRun.ts'

/** Fewer settled rounds say little about how somebody trades. */
const ENOUGH_ROUNDS = 10
/** Keeps the compounded return defined after a total loss. */
const MIN_GROWTH = 0.000001

/** What the statistics read of a round. */
export type SummedRound = Pick<
  TrainingRoundSummary,
  'side' | 'returnRate' | 'realizedR' | 'closedTrades' | 'haltReason' | 'scored'
> & { accountReturnRate?: number | null }

export interface SideFigures {
  count: number
  winRate: number | null
  averageReturnRate: number | null
}

export interface TrainingRoundStatistics {
  /** Scored rounds; practice is counted apart. */
  roundCount: number
  practiceCount: number
  unfilledCount: number
  abandonedCount: number
  voidCount: number
  settledCount: number
  winRate: number | null
  averageReturnRate: number | null
  compoundedReturnRate: number | null
  maxDrawdown: number | null
  /** In multiples of the risk; null unless every settled round has such a result. */
  maxDrawdownR: number | null
  averageR: number | null
  payoffRatio: number | null
  maxConsecutiveLosses: number
  long: SideFigures
  short: SideFigures
  lowSample: boolean
}

export function summarizeTrainingRounds(rounds: readonly SummedRound[]): TrainingRoundStatistics {
  const scored = rounds.filter((round) => round.scored !== false)
  const settled = scored.filter(({ closedTrades }) => closedTrades > 0)
  const unsettled = scored.filter(({ closedTrades }) => closedTrades === 0)
  const haltedBy = (reason: string) => unsettled.filter(({ haltReason }) => haltReason === reason).length
  const returns = settled.map(roundReturn)
  const results = settled.map(({ realizedR }) => realizedR).filter((result) => result !== null)
  return {
    roundCount: scored.length,
    practiceCount: rounds.length - scored.length,
    unfilledCount: unsettled.length - haltedBy('manual') - haltedBy('void'),
    abandonedCount: haltedBy('manual'),
    voidCount: scored.filter(({ haltReason }) => haltReason === 'void').length,
    settledCount: settled.length,
    ...compoundedFigures(returns),
    maxDrawdownR: settled.length > 0 && results.length === settled.length ? largestFall(results) : null,
    averageR: mean(results),
    payoffRatio: payoffRatio(returns),
    maxConsecutiveLosses: longestLosses(returns),
    long: sideFigures(settled, 'long'),
    short: sideFigures(settled, 'short'),
    lowSample: settled.length < ENOUGH_ROUNDS,
  }
}

/** What an account has gained after these returns, one after the other. */
export function compoundReturns(rates: readonly number[]): number {
  return rates.reduce((equity, rate) => equity * growthOf(rate), 1) - 1
}

/** What a return multiplies the account by. */
export function growthOf(rate: number): number {
  return Math.max(1 + rate, MIN_GROWTH)
}

/** What a round has made of the whole account. A trade of half the account counts half. */
export function roundReturn({
  accountReturnRate,
  returnRate,
}: Pick<SummedRound, 'accountReturnRate' | 'returnRate'>): number {
  return accountReturnRate ?? returnRate
}

function compoundedFigures(returns: readonly number[]) {
  const { winRate, averageReturnRate } = averagesOf(returns)
  if (returns.length === 0) return { winRate, averageReturnRate, compoundedReturnRate: null, maxDrawdown: null }
  let equity = 1
  const equities = returns.map((rate) => (equity *= growthOf(rate)))
  return {
    winRate,
    averageReturnRate,
    compoundedReturnRate: compoundReturns(returns),
    maxDrawdown: maxDrawdownOf(equities),
  }
}

function averagesOf(returns: readonly number[]) {
  const wins = returns.filter((rate) => rate > 0).length
  return { winRate: returns.length > 0 ? wins / returns.length : null, averageReturnRate: mean(returns) }
}

function sideFigures(settled: readonly SummedRound[], side: 'long' | 'short'): SideFigures {
  const returns = settled.filter((round) => round.side === side).map(roundReturn)
  return { count: returns.length, ...averagesOf(returns) }
}

function payoffRatio(returns: readonly number[]): number | null {
  const [win, loss] = [mean(returns.filter((rate) => rate > 0)), mean(returns.filter((rate) => rate < 0))]
  return win !== null && loss !== null ? win / Math.abs(loss) : null
}

function longestLosses(returns: readonly number[]): number {
  let [longest, current] = [0, 0]
  for (const rate of returns) {
    current = rate < 0 ? current + 1 : 0
    longest = Math.max(longest, current)
  }
  return longest
}

/** How far the running sum fell below its peak, which begins at 0. */
function largestFall(results: readonly number[]): number {
  let [sum, peak, fall] = [0, 0, 0]
  for (const result of results) {
    sum += result
    peak = Math.max(peak, sum)
    fall = Math.max(fall, peak - sum)
  }
  return fall
}

function mean(values: readonly number[]): number | null {
  return values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : null
}
