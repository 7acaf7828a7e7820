/*
 * Lets a set of indicators vote on each requested instrument and timeframe and grades the outcome.
 * For each pair it reads the bars, counts the votes, and describes those on the newest bar, which
 * may still be forming. The entries of one instrument are then summed up in a verdict across its
 * timeframes. A pair that cannot be voted on gets a failure entry of its own, so the rest of the
 * request is still answered.
 */
import { detectPatterns } from '#analysis/patterns/recognizePatterns.ts'
import {
  computeResonanceValues,
  computeResonanceVotes,
  summarizeResonanceVotes,
  type ResonanceConfig,
  type ResonanceVotes,
} from '#analysis/resonance/computeResonanceVotes.ts'
import { indicatorCalculators } from '#chart/indicators/calculators/indicatorCalculators.ts'
import { normalizeIndicatorParams } from '#chart/indicators/engine/normalizeIndicatorParams.ts'
import { readSeries, toColumns, type ServedBar } from '#local-services/data/bars/Series.ts'
import type { Sources } from '#local-services/data/Sources.ts'
import type { Turns } from '#local-services/http/turns.ts'
import { RESONANCE_DAILY_LOOKBACK_BARS, type ResonanceSnapshot } from '#packages/core/analysis/resonance.ts'
import { resonanceVerdict } from '#packages/core/analysis/resonanceVerdict.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import {
  MIN_RESONANCE_BARS,
  type InstrumentResonance,
  type ResonanceReply,
  type ResonanceRequest,
  type TimeframeEntry,
  type TimeframeVote,
} from '#packages/core/wire/analyses.ts'
import { isBarInterval } from '#packages/core/wire/bars.ts'

/**
 * Counted in closed bars, back from the newest one.
 */
const RECENT_SIGNAL_BARS = 5
const SIGNALS = { bull: 'bullish', bear: 'bearish', mixed: 'neutral' } as const

export async function answerResonance(
  sources: Sources,
  { items, timeframes, mountedIndicators, threshold }: Required<ResonanceRequest>,
  turns: Turns,
): Promise<ResonanceReply> {
  const nowMs = sources.clock.now()
  const catalogue = sources.market.catalogueAt(nowMs)
  const config = { enabled: true, threshold, mountedIndicators }
  // A map takes any symbol as a key, even "__proto__", and Object.fromEntries later turns each
  // into a property of its own. A repeated symbol ends up as one result.
  const results = new Map<string, InstrumentResonance>()

  for (const { symbol, instrumentId } of items) {
    const instrument = catalogue.find(instrumentId)
    // The same pair sent twice is not ambiguous. Only a symbol that stands for different
    // instruments is, since the results could not tell them apart.
    const isAmbiguous = items.some((other) => other.symbol === symbol && other.instrumentId !== instrumentId)
    // The order of the checks decides which failure is reported: the symbol, then the instrument,
    // then the timeframe.
    const entryFor = (interval: string): TimeframeEntry => {
      if (isAmbiguous) return { error: 'ambiguous_symbol' }
      if (!instrument) return { error: 'not_found' }
      if (!isBarInterval(interval)) return { unsupported: true }
      // The daily lookback applies to every timeframe here.
      const query = { nowMs, limit: RESONANCE_DAILY_LOOKBACK_BARS, adjustment: 'qfq' } as const
      const { bars } = readSeries(sources, { instrument, instrumentId, interval }, query)
      return bars.length < MIN_RESONANCE_BARS
        ? { error: 'insufficient_history' }
        : describeVote(bars, countVotes(bars, config), threshold)
    }
    const entries = await turns.map(timeframes, (timeframe) => [timeframe, entryFor(timeframe)] as const)
    // Failed entries have no signal and are left out, so the verdict rests on the timeframes that
    // did vote.
    const { counts, verdict } = resonanceVerdict(entries.flatMap(([, entry]) => ('signal' in entry ? entry : [])))
    results.set(symbol, { timeframes: Object.fromEntries(entries), counts, verdict })
  }
  return { results: Object.fromEntries(results) }
}

export function countVotes(bars: readonly ServedBar[], config: ResonanceConfig): ResonanceVotes {
  const candles = toColumns(bars)
  // The indicator engine would keep every result in its caches, and none is asked for twice.
  const indicatorValues = computeResonanceValues(config, (type, params) =>
    indicatorCalculators.get(type)!(candles, normalizeIndicatorParams(type, params)),
  )
  return computeResonanceVotes({ config, candles, indicatorValues })
}

/** Sums up the votes on the newest bar. */
export function describeVote(bars: readonly ServedBar[], votes: ResonanceVotes, threshold: number): TimeframeVote {
  const tally = summarizeResonanceVotes(votes, threshold)
  const { longVotes, shortVotes, neutralVotes, totalEnabledIndicators } = tally
  // Needs at least two bars, for the newest close and the one before it.
  const { close } = bars.at(-1)!
  const previous = bars.at(-2)!.close
  // The score runs from 0 for all short to 100 for all long. Two long votes and one short give 50
  // + 50 * 1 / 3, rounded to 67, and no voters give 50 because the divisor is at least 1. The
  // change divides by the absolute close, so a rise stays positive below zero as well: from -10 to
  // -5 is 50 percent.
  return {
    signal: SIGNALS[tally.state],
    score: Math.round(50 + (50 * (longVotes - shortVotes)) / Math.max(1, totalEnabledIndicators)),
    confluence: confluenceOf(tally),
    indicatorCounts: { bullish: longVotes, bearish: shortVotes, neutral: neutralVotes },
    patterns: recentSignals(bars.filter(({ isFinal }) => isFinal)),
    close,
    changePercent: previous === 0 ? 0 : roundTo((100 * (close - previous)) / Math.abs(previous), 2),
  }
}

/**
 * High means that all enabled indicators agree. Three of four give medium, and a mixed state is
 * low however the votes are split.
 */
function confluenceOf({ state, longVotes, shortVotes, totalEnabledIndicators }: ResonanceSnapshot) {
  if (state === 'mixed') return 'low'
  return Math.max(longVotes, shortVotes) === totalEnabledIndicators ? 'high' : 'medium'
}

/**
 * With 300 closed bars, only signals that end at index 295 or later are kept. The reversal works
 * on the array that map has just made, so the detector's own list keeps its order.
 */
function recentSignals(closed: ServedBar[]): TimeframeVote['patterns'] {
  return detectPatterns(toColumns(closed), { auto: true, candles: true })
    .candles.filter(({ endIndex }) => endIndex >= closed.length - RECENT_SIGNAL_BARS)
    .filter(({ state }) => state === 'pending' || state === 'confirmed')
    .map(({ pattern, direction, state }) => ({ id: pattern, direction, state }))
    .reverse()
}
