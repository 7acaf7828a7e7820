import { clamp } from '#packages/core/math/clamp.ts'

type BacktestGrade = 'S' | 'A' | 'B' | 'C' | 'D'

export interface BacktestScore {
  /** 0 to 100. */
  score: number | null
  grade: BacktestGrade | null
  tone: 'positive' | 'negative'
  scored: boolean
}

type ScoredFigures = Record<'totalTrades' | 'totalReturnPct' | 'maxDrawdownPct' | 'winRate' | 'profitFactor', number>

const PROFIT_FACTOR_WITHOUT_LOSS = 4

const LOWEST_SCORES: [BacktestGrade, number][] = [
  ['S', 90],
  ['A', 80],
  ['B', 70],
  ['C', 60],
]

/** A run without trades gets no grade, and neither does one whose script could read later bars. */
export function scoreBacktest(statistics: ScoredFigures, { knowsFuture = false } = {}): BacktestScore {
  const tone = statistics.totalReturnPct >= 0 ? 'positive' : 'negative'
  if (statistics.totalTrades === 0 || knowsFuture) return { score: null, grade: null, tone, scored: false }
  const score = Math.round(unroundedScore(statistics))
  const grade = LOWEST_SCORES.find(([, lowest]) => score >= lowest)?.[0] ?? 'D'
  return { score, grade, tone, scored: true }
}

/** For rankings, where rounding would make ties. The four parts add up to 100 at most. */
export function unroundedScore({ totalReturnPct, maxDrawdownPct, winRate, profitFactor }: ScoredFigures): number {
  const factor = profitFactor === Infinity ? PROFIT_FACTOR_WITHOUT_LOSS : profitFactor
  return (
    clamp((totalReturnPct + 20) * 0.35, 0, 35) +
    clamp(25 - maxDrawdownPct * 1.1, 0, 25) +
    clamp(winRate * 0.25, 0, 25) +
    clamp((factor - 0.6) * 9, 0, 15)
  )
}
