// Sums up the signals that one instrument shows on several timeframes.

export type ResonanceSignal = 'bullish' | 'bearish' | 'neutral'
export type SignalCounts = Record<ResonanceSignal, number>
export type ResonanceVerdict = 'bullish-strong' | 'bullish' | 'bearish-strong' | 'bearish' | 'mixed' | 'unknown'

interface TimeframeScan {
  signal: ResonanceSignal
  score: number
  unsupported?: boolean
  error?: string | null
}

/** Scans that failed or are unsupported do not count. */
export function resonanceVerdict(scans: readonly TimeframeScan[]) {
  const usable = scans.filter(({ unsupported, error }) => !unsupported && !error)
  const counts: SignalCounts = { bullish: 0, bearish: 0, neutral: 0 }
  for (const { signal } of usable) counts[signal]++
  // The divisor is at least 1, so without a usable scan the average is 0, not NaN. Scores of 60,
  // 70 and 71 give 67.
  const averageScore = Math.round(usable.reduce((sum, { score }) => sum + score, 0) / Math.max(1, usable.length))
  return { verdict: verdictOf(counts), averageScore, counts }
}

function verdictOf({ bullish, bearish, neutral }: SignalCounts): ResonanceVerdict {
  if (bullish + bearish + neutral === 0) return 'unknown'
  // The directional signals must outnumber the neutral ones: 3 bullish and 2 neutral give
  // "bullish", 2 and 2 give "mixed".
  if ((bullish > 0 && bearish > 0) || bullish + bearish <= neutral) return 'mixed'
  // Just one side can be above zero here, because the line before has returned for both and for
  // none.
  const side = bullish > 0 ? 'bullish' : 'bearish'
  return neutral === 0 ? `${side}-strong` : side
}
