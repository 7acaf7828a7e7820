// The analyses that the data service runs on its own bars. All need a token, and all reply with the bare record.
import type { CandleSignal, PatternScanResult } from '#packages/core/analysis/patterns.ts'
import type { CandlePatternId } from '#packages/core/analysis/patternVocabulary.ts'
import type { MountedResonanceIndicator } from '#packages/core/analysis/resonance.ts'
import type { ResonanceSignal, ResonanceVerdict, SignalCounts } from '#packages/core/analysis/resonanceVerdict.ts'
import type { WyckoffResult } from '#packages/core/analysis/wyckoff.ts'
import type { Adjustment } from './bars.ts'

export const MAX_PATTERN_LOOKBACK = 2000
export const MAX_RESONANCE_ITEMS = 100
export const MAX_RESONANCE_TIMEFRAMES = 8
/** With fewer bars, the slower indicators have not begun to vote. */
export const MIN_RESONANCE_BARS = 60

export interface PatternsRequest {
  symbol: string
  instrumentId: string
  timeframe: string
  adjustment: Adjustment
  /** The lookback is counted in closed bars. */
  lookback: number
}

export interface PatternRecognitionResult extends PatternScanResult {
  meta: { symbol: string; timeframe: string; adjustment: Adjustment; scales: string[]; generatedAt: number }
}

/** All three come with status 200. */
export type PatternsReply = PatternRecognitionResult | { unsupported: true } | { error: 'insufficient_history' }

/** The answer to a `PatternsRequest` on the Wyckoff route. */
export type WyckoffReply = WyckoffResult | Exclude<PatternsReply, PatternRecognitionResult>

export interface ResonanceRequest {
  items: { symbol: string; instrumentId: string }[]
  timeframes: string[]
  mountedIndicators?: MountedResonanceIndicator[]
  threshold?: number
}

/** The vote on the newest bar of one timeframe, which may still be forming. */
export interface TimeframeVote {
  signal: ResonanceSignal
  /** From 0, when all indicators vote short, to 100, when all vote long. */
  score: number
  /** "high" when all agree, and "medium" when enough do to reach the threshold. */
  confluence: 'high' | 'medium' | 'low'
  indicatorCounts: SignalCounts
  /** The candle signals of the last closed bars that still stand, newest first. */
  patterns: ({ id: CandlePatternId } & Pick<CandleSignal, 'direction' | 'state'>)[]
  close: number
  /** Against the close of the bar before. */
  changePercent: number
}

/** "ambiguous_symbol" says that a request used one symbol for two instruments, so no answer would fit both. */
type ResonanceError = 'insufficient_history' | 'not_found' | 'ambiguous_symbol'
export type TimeframeEntry = TimeframeVote | { unsupported: true } | { error: ResonanceError }

export interface InstrumentResonance {
  timeframes: Record<string, TimeframeEntry>
  /** These two sum up the timeframes that have a vote. */
  counts: SignalCounts
  verdict: ResonanceVerdict
}

export interface ResonanceReply {
  /** The results, keyed by each item's symbol as it was sent. */
  results: Record<string, InstrumentResonance>
}
