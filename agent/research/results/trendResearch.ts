// The results of Dow theory and of the main force's phases.
import {
  CLIENT_RESEARCH_LIMITS,
  type ClientResearchResult,
  type ResearchData,
} from '#packages/core/agent/clientResearch.ts'
import type { DowTheoryResult } from '#packages/core/analysis/DowTheoryResult.ts'
import type { MainForceResult } from '#packages/core/analysis/MainForceResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { inOrderOf, tellNewest, windowOf } from './resultParts.ts'

type DowData = ResearchData<'dow_theory'>
type Reversal = DowData['signals'][number]

const LIMITS = CLIENT_RESEARCH_LIMITS
/**
 * Translates the engine's trend names; "choppy" is sent as "sideways".
 */
const DOW_TRENDS = { up: 'up', down: 'down', choppy: 'sideways' } as const

export function dowTheoryResearchSnapshot(result: DowTheoryResult, bars: BarColumns): ClientResearchResult | undefined {
  const window = windowOf(bars)
  if (!window) return undefined
  // Provisional swings are left out before the newest are picked, so they don't use up places.
  const swings = result.swingPoints.filter(({ provisional }) => !provisional)
  return {
    kind: 'dow_theory',
    engine: 'dow-theory',
    ...window,
    data: {
      trend: DOW_TRENDS[result.currentState.primaryTrend],
      swings: tellNewest(
        inOrderOf(swings, ({ time }) => time),
        LIMITS.swings,
        ({ label, level, time, price }) => ({ label, level, barMs: time, price }),
      ),
      signals: tellNewest(
        inOrderOf(findReversals(result), ({ barMs }) => barMs),
        LIMITS.reversals,
        (reversal) => reversal,
      ),
    },
  }
}

/**
 * Brings both kinds of reversal into one shape. They come out grouped by kind and not by time, so
 * the caller has to sort them before it takes the newest. Those not yet confirmed stay in, with
 * "_pending" in their type.
 */
function findReversals({ patterns123, patterns2b }: DowTheoryResult): Reversal[] {
  return [
    ...patterns123.map(({ kind, status, point2, point3 }): Reversal => {
      // Dated and priced at the third point once there is one, otherwise at the second. Time and
      // price are taken from the same point, so they fit together.
      const { time, price } = point3 ?? point2
      return { type: status === 'confirmed' ? 'pattern_123' : 'pattern_123_pending', bias: kind, barMs: time, price }
    }),
    ...patterns2b.map((pattern): Reversal => ({
      type: pattern.status === 'confirmed' ? 'pattern_2b' : 'pattern_2b_pending',
      bias: pattern.kind,
      barMs: pattern.confirmTime ?? pattern.falseBreakoutTime,
      price: pattern.confirmPrice ?? pattern.falseBreakoutPrice,
    })),
  ]
}

/**
 * Zones hold bar indexes and not times, so the bars must be the series in which they were found.
 * With another series the dates would be wrong without any sign of it, as long as the indexes
 * exist there.
 */
export function mainForceResearchSnapshot(
  { zones }: MainForceResult,
  bars: BarColumns,
): ClientResearchResult | undefined {
  const window = windowOf(bars)
  if (!window) return undefined
  // Ordered by where the phases start, so the newest are those that began last. An index outside
  // the bars gives NaN, and the phase is passed over. A volume ratio that isn't finite is left out
  // as a field, because a NaN there would cost the whole phase.
  const signals = tellNewest(
    inOrderOf(zones, ({ startIndex }) => startIndex),
    LIMITS.phases,
    ({ action, confidence, score, startIndex, endIndex, highPrice, lowPrice, volumeRatio }) => ({
      action,
      confidence,
      score: roundTo(score, 1),
      fromMs: bars.time[startIndex] ?? NaN,
      toMs: bars.time[endIndex] ?? NaN,
      high: highPrice,
      low: lowPrice,
      ...(isFiniteNumber(volumeRatio) && { volumeRatio: roundTo(volumeRatio, 2) }),
    }),
  )
  return { kind: 'main_force', engine: 'main-force-v7', ...window, data: { signals } }
}
