// The results of the analyses that compare indicators: their common vote, and their divergences from price.
import { CLIENT_RESEARCH_LIMITS, type ClientResearchResult } from '#packages/core/agent/clientResearch.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { ResonanceSnapshot } from '#packages/core/analysis/resonance.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { engineText, inOrderOf, nameText, tellNewest, windowOf } from './resultParts.ts'

const LIMITS = CLIENT_RESEARCH_LIMITS
/**
 * Both tables translate the engine's words into those of the result. Their keys have to cover each
 * state and bias that can occur, or the field would be undefined.
 */
const DIRECTIONS = { bull: 'bullish', bear: 'bearish', mixed: 'neutral' } as const
const VOTES = { long: 'bullish', short: 'bearish', neutral: 'neutral' } as const

/**
 * Describes the vote from the snapshot alone, without the chart's bars. Whether it belongs to the
 * chart has to be settled by the caller.
 */
export function resonanceResearchSnapshot(snapshot: ResonanceSnapshot): ClientResearchResult | undefined {
  const { dataStart, dataEnd, sampleSize = 0, totalEnabledIndicators, longVotes, shortVotes, threshold } = snapshot
  // Long votes minus short ones: 5 against 2 gives 3, and 2 against 5 gives -3. Neutral votes
  // leave it unchanged.
  const score = longVotes - shortVotes
  // A start equal to the end is accepted. The negated comparison also turns away NaN.
  if (dataStart === undefined || dataEnd === undefined || !(dataEnd >= dataStart)) return undefined
  // When no indicator is enabled, a score of 0 would look like a balanced vote, so there is no
  // result at all.
  if (!(totalEnabledIndicators > 0) || !isFiniteNumber(score)) return undefined
  return {
    kind: 'resonance',
    engine: engineText(snapshot.algorithmVersion ?? 'resonance-v2'),
    fromMs: dataStart,
    toMs: dataEnd,
    barCount: Math.round(sampleSize),
    data: {
      score: roundTo(score, 2),
      direction: DIRECTIONS[snapshot.state],
      ...(isFiniteNumber(threshold) && { threshold: roundTo(threshold, 4) }),
      votes: snapshot.votes
        .slice(0, LIMITS.votes.maxItems)
        .map(({ type, bias }) => ({ member: nameText(type), bias: VOTES[bias] })),
    },
  }
}

export function divergenceResearchSnapshot(
  records: readonly DivergenceRecord[],
  bars: BarColumns,
): ClientResearchResult | undefined {
  // The window spans the whole series and not just the stretch in which divergences lie.
  const window = windowOf(bars)
  // After older bars arrive, or another instrument, records name the wrong bars until they are found anew.
  if (!window || !records.every((record) => beginsOnItsBar(record, bars))) return undefined
  // The helper takes items from the end of the list, so the records are ordered by where they end.
  // An end index beyond the bars has no time, becomes NaN, and the record is passed over.
  const items = tellNewest(
    inOrderOf(records, ({ endIndex }) => endIndex),
    LIMITS.divergences,
    ({ indicator, kind, direction, confirmation, ...record }) => ({
      indicator: nameText(indicator),
      kind,
      direction,
      fromMs: bars.time[record.startIndex] ?? NaN,
      toMs: bars.time[record.endIndex] ?? NaN,
      fromPrice: record.startPrice,
      toPrice: record.endPrice,
      confirmed: confirmation !== 'forming',
    }),
  )
  return { kind: 'divergence', engine: 'divergence-pivots', ...window, data: { items } }
}

/**
 * Compares the recorded start price with the bar at that index: the high for a bearish divergence,
 * the low otherwise. If 50 older bars are put in front, index 80 points to what was bar 30, whose
 * price will usually differ. An index outside the series gives undefined and fails. One record
 * that doesn't fit discards the whole set, as a shift affects them all.
 */
function beginsOnItsBar({ direction, startIndex, startPrice }: DivergenceRecord, { high, low }: BarColumns): boolean {
  return (direction === 'bear' ? high : low)[startIndex] === startPrice
}
