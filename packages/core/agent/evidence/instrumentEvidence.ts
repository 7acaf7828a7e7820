// Evidence that was worked out from an instrument's bars: its indicators, its timeframes, and its peers.
import { ADJUSTMENTS } from '#packages/core/agent/AgentChartContext.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isNullableFiniteNumber,
  isText,
  itemsOf,
  optionalOf,
  recordOf,
  type Guarded,
} from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { EVIDENCE_FIELDS, exactly } from './evidenceFields.ts'

export type IndicatorValuesEvidence = Guarded<typeof isValidIndicatorValues>
export const isValidIndicatorValues = recordOf({
  ...EVIDENCE_FIELDS,
  kind: exactly('indicator_values'),
  instrumentId: optionalOf(isText),
  indicatorId: isText,
  params: isPlainRecord,
  interval: isText,
  adjustment: optionalOf(choiceOf({ enum: ADJUSTMENTS })),
  retrievedAt: optionalOf(isText),
  series: itemsOf(
    recordOf({
      name: isText,
      /** Of closed bars alone, the newest last. */
      points: itemsOf(
        recordOf({
          /** "2026-03-05", by the clock of the chart's days. */
          date: isText,
          barMs: optionalOf(isFiniteNumber),
          value: isNullableFiniteNumber,
        }),
      ),
    }),
  ),
})

export const TREND_DIRECTIONS = ['up', 'down', 'sideways', 'unknown'] as const
export type TrendDirection = (typeof TREND_DIRECTIONS)[number]

/** One timeframe of an instrument. An overview of several is one item for each. */
export type TimeframeSummaryEvidence = Guarded<typeof isValidTimeframeSummary>
export const isValidTimeframeSummary = recordOf({
  ...EVIDENCE_FIELDS,
  kind: exactly('multi_timeframe_summary'),
  instrumentId: optionalOf(isText),
  interval: choiceOf({ enum: BAR_INTERVALS }),
  trend: choiceOf({ enum: TREND_DIRECTIONS }),
  facts: itemsOf(recordOf({ label: isText, value: isText })),
  /** The end of the latest bar. */
  latestBarMs: optionalOf(isFiniteNumber),
})

export type ComparisonEvidence = Guarded<typeof isValidComparison>
export const isValidComparison = recordOf({
  ...EVIDENCE_FIELDS,
  kind: exactly('symbol_comparison'),
  symbols: itemsOf(
    recordOf({ instrumentId: optionalOf(isText), name: optionalOf(isText), displaySymbol: optionalOf(isText) }),
  ),
  rows: itemsOf(
    recordOf({
      instrumentId: isText,
      /** Percentages: 5 is 5 %. */
      returnPct: optionalOf(isNullableFiniteNumber),
      volatilityPct: optionalOf(isNullableFiniteNumber),
      /** How the growth of the price compares with that of the benchmark: 1.1 is a tenth ahead of it. */
      relativeStrength: optionalOf(isNullableFiniteNumber),
    }),
  ),
  /** Without it, the first row is what the others are measured by. */
  benchmarkInstrumentId: optionalOf(isText),
  period: optionalOf(recordOf({ fromMs: isFiniteNumber, toMs: isFiniteNumber })),
  scopeNote: optionalOf(isText),
})
