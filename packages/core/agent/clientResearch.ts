// What the page tells of the analyses on its chart, when a question is asked. The page builds it and the service reads it
// by the same checks, so that nothing is sent which the service would refuse.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFilledText,
  isFlag,
  itemsOf,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guard,
  type Guarded,
} from '#packages/core/records/guards.ts'
import type { AgentChartContext } from './AgentChartContext.ts'
import { exactly } from './evidence/evidenceFields.ts'

/** The research tools that have results, and their kind. Other tools are only listed as open or closed. */
export const RESEARCH_RESULT_KIND_BY_TOOL = {
  CHANLUN: 'chanlun',
  SMC: 'smc',
  DOW_THEORY: 'dow_theory',
  MAIN_FORCE: 'main_force',
  RESONANCE: 'resonance',
  DIVERGENCE_PANEL: 'divergence',
  VOLUME_PROFILE: 'volume_profile',
  PATTERNS: 'patterns',
} as const

/**
 * Each entry has the form that textOf or itemsOf takes as its limit, so the checks below pass it
 * on as it is. Whoever builds a snapshot has to cut its lists to these sizes first, since one list
 * that is too long refuses the whole snapshot, not just the surplus.
 */
export const CLIENT_RESEARCH_LIMITS = {
  tools: { maxItems: 16 },
  engine: { maxLength: 80 },
  name: { maxLength: 60 },
  strokes: { maxItems: 12 },
  segments: { maxItems: 6 },
  pivots: { maxItems: 4 },
  points: { maxItems: 8 },
  structureBreaks: { maxItems: 8 },
  /** Order blocks, fair value gaps and liquidity, each. */
  zones: { maxItems: 6 },
  phases: { maxItems: 8 },
  swings: { maxItems: 8 },
  reversals: { maxItems: 6 },
  votes: { maxItems: 19 },
  divergences: { maxItems: 10 },
  bins: { maxItems: 5 },
  patterns: { maxItems: 6 },
  levels: { maxItems: 4 },
} as const
const LIMITS = CLIENT_RESEARCH_LIMITS

const isTime = wholeOf({ minimum: 0 })
const isName = textOf(LIMITS.name)
/**
 * Both ends belong to the range: 0, 0.25 and 1 pass, while 25 for a percentage does not.
 */
const isShare = (value: unknown): value is number => isFiniteNumber(value) && value >= 0 && value <= 1
const isBias = choiceOf({ enum: ['bullish', 'bearish', 'neutral'] })
/**
 * Not interchangeable with isBias: chanlun and dow_theory tell their trend in these words, but the
 * trend of smc is a bias.
 */
const isTrend = choiceOf({ enum: ['up', 'down', 'sideways', 'unknown'] })

/**
 * Spread into the records below. It checks each end by itself; the order of the two is compared in
 * isClientResearchResult, for the span of a whole result.
 */
const SPAN = { fromMs: isTime, toMs: isTime }
/**
 * Strokes and segments share this form. The member confirmed is left out of a settled movement, as
 * it is never sent as true.
 */
const isMovement = recordOf({
  ...SPAN,
  direction: choiceOf({ enum: ['up', 'down'] }),
  fromPrice: isFiniteNumber,
  toPrice: isFiniteNumber,
  /** Only of one that later bars may still undo. */
  confirmed: optionalOf(exactly(false)),
})
/**
 * For order blocks and fair value gaps. It has the time of its start but no end, unlike the
 * records that spread SPAN.
 */
const isZone = recordOf({ bias: isBias, fromMs: isTime, top: isFiniteNumber, bottom: isFiniteNumber })
const isLevel = recordOf({
  price: isFiniteNumber,
  touches: optionalOf(wholeOf({ minimum: 0 })),
  strength: optionalOf(isShare),
})

/**
 * The keys are the kinds of result. ResearchKind, the type of each kind's data and the number of
 * results in a snapshot all follow from this table, so a new analysis is added here. Its tool also
 * needs an entry in RESEARCH_RESULT_KIND_BY_TOOL, which nothing here compares with these keys.
 */
const DATA_CHECKS = {
  chanlun: recordOf({
    trend: isTrend,
    strokes: itemsOf(isMovement, LIMITS.strokes),
    segments: itemsOf(isMovement, LIMITS.segments),
    pivots: itemsOf(recordOf({ ...SPAN, level: isName, zg: isFiniteNumber, zd: isFiniteNumber }), LIMITS.pivots),
    points: itemsOf(
      recordOf({
        type: choiceOf({ enum: ['1buy', '2buy', '3buy', '1sell', '2sell', '3sell'] }),
        barMs: isTime,
        price: isFiniteNumber,
      }),
      LIMITS.points,
    ),
  }),
  smc: recordOf({
    trend: isBias,
    structureBreaks: itemsOf(
      recordOf({
        type: choiceOf({ enum: ['BOS', 'CHoCH'] }),
        bias: isBias,
        barMs: isTime,
        price: isFiniteNumber,
        internal: optionalOf(exactly(true)),
      }),
      LIMITS.structureBreaks,
    ),
    orderBlocks: itemsOf(isZone, LIMITS.zones),
    fairValueGaps: itemsOf(isZone, LIMITS.zones),
    liquidity: itemsOf(
      recordOf({
        type: choiceOf({ enum: ['strong_high', 'weak_high', 'strong_low', 'weak_low', 'EQH', 'EQL'] }),
        price: isFiniteNumber,
        barMs: isTime,
      }),
      LIMITS.zones,
    ),
  }),
  main_force: recordOf({
    signals: itemsOf(
      recordOf({
        ...SPAN,
        action: choiceOf({ enum: ['accumulation', 'probe', 'shakeout', 'rally', 'distribution'] }),
        confidence: choiceOf({ enum: ['high', 'medium', 'low'] }),
        score: isFiniteNumber,
        high: isFiniteNumber,
        low: isFiniteNumber,
        volumeRatio: optionalOf(isFiniteNumber),
      }),
      LIMITS.phases,
    ),
  }),
  dow_theory: recordOf({
    trend: isTrend,
    swings: itemsOf(
      recordOf({
        label: choiceOf({ enum: ['HH', 'HL', 'LH', 'LL'] }),
        level: choiceOf({ enum: ['primary', 'secondary', 'minor'] }),
        barMs: isTime,
        price: isFiniteNumber,
      }),
      LIMITS.swings,
    ),
    signals: itemsOf(
      recordOf({
        type: choiceOf({ enum: ['pattern_123', 'pattern_123_pending', 'pattern_2b', 'pattern_2b_pending'] }),
        bias: choiceOf({ enum: ['bullish', 'bearish'] }),
        barMs: isTime,
        price: optionalOf(isFiniteNumber),
      }),
      LIMITS.reversals,
    ),
  }),
  resonance: recordOf({
    score: isFiniteNumber,
    direction: isBias,
    threshold: optionalOf(isFiniteNumber),
    votes: itemsOf(recordOf({ member: isName, bias: isBias }), LIMITS.votes),
  }),
  divergence: recordOf({
    items: itemsOf(
      recordOf({
        ...SPAN,
        indicator: isName,
        kind: choiceOf({ enum: ['classic', 'hidden'] }),
        direction: choiceOf({ enum: ['bull', 'bear'] }),
        fromPrice: isFiniteNumber,
        toPrice: isFiniteNumber,
        confirmed: isFlag,
      }),
      LIMITS.divergences,
    ),
  }),
  volume_profile: recordOf({
    poc: isFiniteNumber,
    vah: isFiniteNumber,
    val: isFiniteNumber,
    bins: itemsOf(
      recordOf({ priceLow: isFiniteNumber, priceHigh: isFiniteNumber, volumePct: isFiniteNumber }),
      LIMITS.bins,
    ),
  }),
  patterns: recordOf({
    patterns: itemsOf(
      recordOf({ ...SPAN, name: isName, bias: isBias, confidence: optionalOf(isShare) }),
      LIMITS.patterns,
    ),
    supports: itemsOf(isLevel, LIMITS.levels),
    resistances: itemsOf(isLevel, LIMITS.levels),
  }),
}

export type ResearchKind = keyof typeof DATA_CHECKS
/**
 * Derived from the check, so that a changed check changes the type with it and the two cannot
 * drift apart.
 */
export type ResearchData<Kind extends ResearchKind> = Guarded<(typeof DATA_CHECKS)[Kind]>

/** What one analysis has found. */
export type ClientResearchResult<Kind extends ResearchKind = ResearchKind> = {
  /**
   * Makes one object type for each kind and then joins them into a union. That ties data to its
   * kind: once kind is compared with "smc", data is known to be that of smc. A single object type
   * with both unions would also allow mixed pairs.
   */
  [Each in Kind]: {
    kind: Each
    /** Who computed it, and with which settings. */
    engine: string
    /** The first and the last bar that it covers. */
    fromMs: number
    /**
     * May equal fromMs, as for a result on a single bar, but may not lie before it.
     */
    toMs: number
    barCount: number
    data: ResearchData<Each>
  }
}[Kind]

/** A result as an answer cites it. */
export type CitedResearchResult = ClientResearchResult & { id: string }

/**
 * Holds what is the same for all kinds. The members kind and data are left out because the check
 * of data depends on kind.
 */
const hasResultFields = recordOf({ ...SPAN, engine: textOf(LIMITS.engine), barCount: wholeOf({ minimum: 0 }) })

function isClientResearchResult(value: unknown): value is ClientResearchResult {
  // The fields have to be checked first, since only then are both times known to be numbers that
  // can be compared.
  if (!hasResultFields(value) || value.fromMs > value.toMs) return false
  // The cast runs ahead of the proof: kind can still be anything here, and the next line settles
  // it.
  const { kind, data } = value as unknown as ClientResearchResult
  // Asking for an own key keeps inherited names such as "toString" from being called as a check.
  // An unknown kind is refused before data is looked at.
  return Object.hasOwn(DATA_CHECKS, kind) && DATA_CHECKS[kind](data)
}

const hasId = recordOf({ id: isFilledText })

/**
 * Unlike the results of a snapshot, these need an id that is not empty, and two of the same kind
 * may stand side by side.
 */
export const areCitedResearchResults: Guard<CitedResearchResult[]> = itemsOf(
  (value: unknown): value is CitedResearchResult => isClientResearchResult(value) && hasId(value),
)

/**
 * There is room for one result of each kind, eight with the present table. That alone does not
 * rule out two of a kind, which isClientResearchOf does.
 */
const hasSnapshotFields = recordOf({
  chartId: isName,
  instrumentId: textOf({ maxLength: 191 }),
  interval: isName,
  capturedAtMs: isTime,
  tools: itemsOf(recordOf({ tool: isName, state: choiceOf({ enum: ['open', 'closed'] }) }), LIMITS.tools),
  results: itemsOf(isClientResearchResult, { maxItems: Object.keys(DATA_CHECKS).length }),
})

/** Everything that the chart of a question showed at one moment. */
export type ClientResearchSnapshot = Guarded<typeof hasSnapshotFields>

/** A snapshot must be about the chart of its question, and have one result of a kind at most. */
export function isClientResearchOf(context: AgentChartContext | null, value: unknown): value is ClientResearchSnapshot {
  // The order matters when context is null: chartId is then compared with undefined, which no
  // checked text equals, so the lines after it never read from null. The set drops repeated kinds:
  // two chanlun results give a size of 1 against a length of 2, and the snapshot is refused. One
  // without results passes, as 0 equals 0.
  return (
    hasSnapshotFields(value) &&
    value.chartId === context?.chartId &&
    value.instrumentId === context.instrumentId &&
    value.interval === context.interval &&
    new Set(value.results.map(({ kind }) => kind)).size === value.results.length
  )
}
