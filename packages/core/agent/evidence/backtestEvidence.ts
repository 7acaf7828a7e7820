/*
 * Describes the result of a backtest once, as a guard, and derives the static type from that
 * guard, so the two can't drift apart. A value of unknown shape goes through
 * `isValidBacktestEvidence`, which applies one check to each field, and comes out typed. The
 * limits are shared: the guard hands them to its text and list checks, and other modules can
 * import the same numbers.
 */
import { ADJUSTMENTS } from '#packages/core/agent/AgentChartContext.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isNullableFiniteNumber,
  isSafeInteger,
  isText,
  itemsOf,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guarded,
} from '#packages/core/records/guards.ts'
import { EVIDENCE_FIELDS, exactly, READING_FIELDS } from './evidenceFields.ts'

/** "no_trades" ran to its end, but its rules never led to one. */
const BACKTEST_STATES = ['completed', 'no_trades', 'failed'] as const

/**
 * Each entry is passed whole to `textOf` or `itemsOf`, which is why the keys are named as their
 * options. The guard refuses what is longer and doesn't cut it, so whoever builds the evidence has
 * to cut first. Lowering a number also refuses evidence that passed before.
 */
export const BACKTEST_LIMITS = {
  errors: { maxItems: 5 },
  message: { maxLength: 200 },
  equityCurve: { maxItems: 120 },
  recentTrades: { maxItems: 10 },
  exitReason: { maxLength: 32 },
  warnings: { maxItems: 5 },
} as const

/**
 * Lines and columns count from 1, so 0 is refused. An error that has no place leaves them out.
 */
const isPositionOfText = optionalOf(wholeOf({ minimum: 1 }))
/**
 * Errors and warnings share it: a warning of 201 characters is refused.
 */
const isMessage = textOf(BACKTEST_LIMITS.message)

/** The result of a strategy that the agent has run. Percentages are percentages: 5 is 5 %. */
export type BacktestEvidence = Guarded<typeof isValidBacktestEvidence>
/**
 * The shared fields are spread first, so a field below with the same name would replace theirs.
 * Nothing here ties `status` to `metrics`, `errors` or the lists: a reader has to check that each
 * optional part is there, whatever the status says.
 */
export const isValidBacktestEvidence = recordOf({
  ...EVIDENCE_FIELDS,
  ...READING_FIELDS,
  kind: exactly('strategy_backtest'),
  interval: isText,
  adjustment: choiceOf({ enum: ADJUSTMENTS }),
  status: choiceOf({ enum: BACKTEST_STATES }),
  /** Of the strategy's code. */
  codeSha256: textOf({ pattern: String.raw`^[\da-f]{64}$` }),
  codeSource: recordOf({
    kind: choiceOf({ enum: ['draft', 'script'] }),
    turnId: optionalOf(textOf({ maxLength: 200 })),
    scriptId: optionalOf(textOf({ maxLength: 64 })),
    scriptName: optionalOf(textOf({ maxLength: 80 })),
  }),
  engine: recordOf({
    version: textOf({ maxLength: 32 }),
    /** Of the engine's source. The page compares it with its own. */
    sourceSha256: textOf({ maxLength: 64 }),
    build: textOf({ maxLength: 64 }),
  }),
  dataRange: recordOf({ bars: wholeOf({ minimum: 0 }), firstBarMs: isSafeInteger, lastBarMs: isSafeInteger }),
  config: recordOf({
    initialCapital: isFiniteNumber,
    commissionPct: isFiniteNumber,
    slippageTicks: isFiniteNumber,
    tradeDirection: choiceOf({ enum: ['both', 'long_only', 'short_only'] }),
    positionSizePct: optionalOf(isFiniteNumber),
  }),
  /** Null where too few trades or bars leave a figure without a meaning. */
  metrics: optionalOf(
    recordOf({
      totalReturnPct: isFiniteNumber,
      annualizedReturn: isNullableFiniteNumber,
      maxDrawdownPct: isFiniteNumber,
      winRate: isNullableFiniteNumber,
      profitFactor: isNullableFiniteNumber,
      totalTrades: isFiniteNumber,
      sharpeRatio: isNullableFiniteNumber,
      buyHoldReturnPct: isNullableFiniteNumber,
    }),
  ),
  errors: optionalOf(
    itemsOf(
      recordOf({
        /** "data" when the strategy asks for bars that can't be read. */
        type: choiceOf({ enum: ['parse', 'runtime', 'timeout', 'data', 'backtest'] }),
        message: isMessage,
        line: isPositionOfText,
        column: isPositionOfText,
      }),
      BACKTEST_LIMITS.errors,
    ),
  ),
  equityCurve: optionalOf(
    itemsOf(
      recordOf({ timeMs: isSafeInteger, equity: isFiniteNumber, drawdownPct: isFiniteNumber }),
      BACKTEST_LIMITS.equityCurve,
    ),
  ),
  recentTrades: optionalOf(
    itemsOf(
      recordOf({
        entryTimeMs: isSafeInteger,
        exitTimeMs: isSafeInteger,
        direction: choiceOf({ enum: ['long', 'short'] }),
        entryPrice: isFiniteNumber,
        exitPrice: isFiniteNumber,
        pnl: isFiniteNumber,
        pnlPct: isNullableFiniteNumber,
        exitReason: optionalOf(textOf(BACKTEST_LIMITS.exitReason)),
      }),
      BACKTEST_LIMITS.recentTrades,
    ),
  ),
  warnings: optionalOf(itemsOf(isMessage, BACKTEST_LIMITS.warnings)),
})
