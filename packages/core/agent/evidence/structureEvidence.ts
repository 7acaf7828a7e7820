// How an instrument stands on several timeframes at once: direction, strength, and the levels around its price. Analyses
// are made by the second version of the rules, in which the user chooses the timeframes. Stored answers hold the first.
import { ADJUSTMENTS } from '#packages/core/agent/AgentChartContext.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFlag,
  isNullableFiniteNumber,
  isText,
  itemsOf,
  nullable,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guard,
  type Guarded,
} from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { EVIDENCE_FIELDS, exactly, hasDistinct } from './evidenceFields.ts'
import { TREND_DIRECTIONS } from './instrumentEvidence.ts'

/** The timeframes that a structure analysis may use, in the order in which they are shown. */
export const STRUCTURE_INTERVALS = ['5m', '15m', '30m', '1h', '4h', '1d', '1w', '1mo'] as const
export type StructureInterval = (typeof STRUCTURE_INTERVALS)[number]

export const STRENGTH_BANDS = ['weak', 'leaning_weak', 'range', 'leaning_strong', 'strong'] as const
/** "unread" when a timeframe has no bars, "limited" when it has too few for the longer averages. */
const STRUCTURE_ROW_STATES = ['ready', 'limited', 'unread'] as const

const MAX_TIMEFRAMES = 5

const isPositive: Guard<number> = (value): value is number => isFiniteNumber(value) && value > 0
const isDirection = choiceOf({ enum: TREND_DIRECTIONS })
const isInterval = choiceOf({ enum: STRUCTURE_INTERVALS })
const isScore = wholeOf({ minimum: 0, maximum: 100 })
const isBand = choiceOf({ enum: STRENGTH_BANDS })
const isAdjustment = choiceOf({ enum: ADJUSTMENTS })
const isSourceList = itemsOf(textOf({ maxLength: 60 }), { maxItems: 8 })

const SUBJECT_FIELDS = {
  ...EVIDENCE_FIELDS,
  kind: exactly('structure_analysis'),
  instrumentId: textOf({ maxLength: 64 }),
  close: isPositive,
}

const LEVEL_FIELDS = {
  kind: choiceOf({ enum: ['support', 'resistance'] }),
  price: isPositive,
  /** From the close, in percent of it; below it: negative. */
  distancePct: isFiniteNumber,
  /** What makes the level, in the words of the answer: "60-bar average". */
  sources: isSourceList,
}

/** Something that has happened lately, in the words of the answer. */
const isEvent = recordOf({ text: textOf({ maxLength: 120 }), direction: optionalOf(isDirection) })
const isEventList = optionalOf(itemsOf(isEvent, { maxItems: 3 }))

const isOptionalReading = recordOf({ available: isFlag })

export const isValidStructureStrengthV1 = recordOf({
  score: isScore,
  band: isBand,
  bandCuts: itemsOf(isFiniteNumber, { minItems: 4, maxItems: 4 }),
  consistency: isPlainRecord,
  maPosition: recordOf({ mas: itemsOf(recordOf({ value: isNullableFiniteNumber }), { maxItems: 3 }) }),
  momentum: isOptionalReading,
  volumeFlow: isOptionalReading,
})

export type StructureAnalysisV1 = Guarded<typeof isValidStructureAnalysisV1>
const isValidStructureAnalysisV1 = recordOf({
  ...SUBJECT_FIELDS,
  rulesVersion: optionalOf(exactly(1)),
  asOf: recordOf({
    time: isFiniteNumber,
    interval: exactly('1d'),
    adjustment: isAdjustment,
    forming: optionalOf(isFlag),
  }),
  limits: itemsOf(isText, { maxItems: 8 }),
  strength: optionalOf(nullable(isValidStructureStrengthV1)),
  timeframes: itemsOf(recordOf({ interval: isInterval, direction: isDirection, forming: optionalOf(isFlag) }), {
    minItems: 3,
    maxItems: 3,
  }),
  resonance: recordOf({
    code: choiceOf({ enum: ['all', 'higher', 'lower', 'mixed', 'unknown'] }),
    direction: optionalOf(isDirection),
    outlierDirection: optionalOf(isDirection),
  }),
  levels: itemsOf(recordOf(LEVEL_FIELDS), { maxItems: 5 }),
  events: isEventList,
})

export type StructureTimeframe = Guarded<typeof isTimeframe>
const isTimeframe = recordOf({
  interval: isInterval,
  direction: isDirection,
  status: choiceOf({ enum: STRUCTURE_ROW_STATES }),
  forming: isFlag,
  /** Whether trading has gone on since the last bar. */
  stale: isFlag,
  /** How many bars were read. */
  bars: wholeOf({ minimum: 0 }),
  /** The end of the latest bar; 0 when there is none. */
  time: isFiniteNumber,
  /** How many of its moving averages the price lies above, and how many there are. */
  averagesBelow: wholeOf({ minimum: 0 }),
  averages: wholeOf({ minimum: 0 }),
  rsi: isNullableFiniteNumber,
})

const isIntervalList = itemsOf(isInterval, { minItems: 1, maxItems: MAX_TIMEFRAMES })
const isGroup = optionalOf(recordOf({ intervals: isIntervalList, direction: isDirection }))
const isCount = wholeOf({ minimum: 0, maximum: MAX_TIMEFRAMES })

export type StructureResonance = Guarded<typeof hasResonanceFields>
const hasResonanceFields = recordOf({
  code: choiceOf({ enum: ['single', 'all', 'split', 'mixed', 'unknown'] }),
  direction: optionalOf(isDirection),
  interval: optionalOf(isInterval),
  /** Of a split, the timeframes on either side. */
  longer: isGroup,
  shorter: isGroup,
  counts: optionalOf(recordOf({ up: isCount, sideways: isCount, down: isCount, unknown: isCount })),
})

export type StructureAnalysisV2 = Guarded<typeof hasFieldsV2>
const hasFieldsV2 = recordOf({
  ...SUBJECT_FIELDS,
  rulesVersion: exactly(2),
  timeframeSet: recordOf({
    selected: isIntervalList,
    /** What strength and levels are read from. It differs from the requested one when that one has no bars. */
    primary: isInterval,
    requestedPrimary: isInterval,
  }),
  asOf: recordOf({ time: isFiniteNumber, interval: isInterval, adjustment: isAdjustment, forming: optionalOf(isFlag) }),
  /** What the analysis could not take into account, in the words of the answer. */
  limits: itemsOf(isText, { maxItems: 12 }),
  strength: optionalOf(nullable(recordOf({ score: isScore, band: isBand }))),
  timeframes: itemsOf(isTimeframe),
  resonance: hasResonanceFields,
  levels: itemsOf(recordOf({ ...LEVEL_FIELDS, intervals: isIntervalList }), { maxItems: 5 }),
  events: isEventList,
})

export type StructureAnalysisEvidence = StructureAnalysisV1 | StructureAnalysisV2

export function isValidStructureAnalysis(item: unknown): item is StructureAnalysisEvidence {
  return isPlainRecord(item) && item['rulesVersion'] === 2
    ? isValidStructureAnalysisV2(item)
    : isValidStructureAnalysisV1(item)
}

export function isValidStructureAnalysisV2(item: unknown): item is StructureAnalysisV2 {
  if (!hasFieldsV2(item)) return false
  const { timeframeSet, asOf, timeframes, resonance, levels } = item
  const { selected, primary, requestedPrimary } = timeframeSet
  const rows = timeframes.map(({ interval }) => interval)
  return (
    hasDistinct(selected) &&
    areAllIn(selected, [primary, requestedPrimary]) &&
    asOf.interval === primary &&
    rows.length === selected.length &&
    hasDistinct(rows) &&
    areAllIn(selected, rows) &&
    isValidStructureResonanceV2(resonance, selected) &&
    levels.every(({ intervals }) => areAllIn(selected, intervals))
  )
}

export function isValidStructureResonanceV2(
  resonance: unknown,
  selected: readonly StructureInterval[],
): resonance is StructureResonance {
  if (!hasResonanceFields(resonance)) return false
  const { code, interval, longer, shorter } = resonance
  if (interval !== undefined && !selected.includes(interval)) return false
  if (code === 'split' && !(longer && shorter)) return false
  return [longer, shorter].every((group) => !group || areAllIn(selected, group.intervals))
}

function areAllIn(selected: readonly StructureInterval[], intervals: readonly StructureInterval[]): boolean {
  return intervals.every((interval) => selected.includes(interval))
}
