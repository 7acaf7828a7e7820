import { clamp } from '#packages/core/math/clamp.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { formatSignedPercent } from '#scripts/report/reportFormat.ts'

interface ReturnBucket {
  label: string
  /** A flat trade counts as a win here. */
  wins: number
  losses: number
  /** Percent of all trades. */
  share: number
}

const BUCKET_PERCENT = 2
const OUTERMOST_PERCENT = 20

/** Returns the buckets that hold a trade, from the worst to the best. A bucket is named after its lower edge. */
export function bucketTradeReturns(trades: readonly Pick<BacktestTrade, 'returnPct' | 'netPnl'>[]): ReturnBucket[] {
  const buckets = new Map<number, ReturnBucket>()
  for (const { returnPct, netPnl } of trades) {
    if (!Number.isFinite(returnPct)) continue
    const edge = clamp(Math.floor(returnPct / BUCKET_PERCENT) * BUCKET_PERCENT, -OUTERMOST_PERCENT, OUTERMOST_PERCENT)
    const bucket = buckets.get(edge) ?? { label: labelOf(edge), wins: 0, losses: 0, share: 0 }
    buckets.set(edge, bucket)
    bucket[netPnl >= 0 ? 'wins' : 'losses']++
    bucket.share = ((bucket.wins + bucket.losses) / trades.length) * 100
  }
  return [...buckets].toSorted(([a], [b]) => a - b).map(([, bucket]) => bucket)
}

function labelOf(edge: number): string {
  if (edge === -OUTERMOST_PERCENT) return `<${formatSignedPercent(edge + BUCKET_PERCENT, 0)}`
  return (edge === OUTERMOST_PERCENT ? '≥' : '') + formatSignedPercent(edge, 0)
}
