/*
 * Builds the starting state of a training round, either from scratch or as the sequel to an
 * earlier one. Both ways end in createTrainingRun, which drops bars that are still forming, finds
 * the start bar among the rest, checks the bars it keeps and returns a run without plan, order or
 * position. continueTrainingRun works out the start index and the time already seen, then hands
 * over to it. Unusable input leaves through refuse with a message key, so the caller gets either a
 * complete run or a refusal.
 */
import type { Candle } from '#packages/core/bars/Candle.ts'
import { priceScaleOfTick, resolvePriceScale } from '#packages/core/instruments/prices/resolvePriceScale.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { lastReachableIndex } from './position.ts'
import { refuse } from './TrainingMessage.ts'
import { revealedUntil } from './trainingRunMetrics.ts'
import {
  TRAINING_SCHEMA_VERSION,
  type TrainingMode,
  type TrainingRoundSummary,
  type TrainingRun,
  type TrainingSource,
} from './TrainingRun.ts'

/**
 * Upper end of the clamp on feeRate: 0.25 is stored as 0.1, while a negative, missing or NaN rate
 * becomes 0.
 */
const MAX_FEE_RATE = 0.1
/** No question is longer: 120 days of quarter hours are about 3100 bars. */
const MAX_BARS_AFTER_START = 5000

export type TrainingSourceInput = Omit<TrainingSource, 'priceScale'> & { priceScale?: number }

export interface TrainingRunOptions {
  mode?: TrainingMode | undefined
  rules?: { feeRate?: number } | undefined
  /** The time up to which the user has already seen this instrument. A round that begins before it is practice. */
  revealedUntil?: number | undefined
}

/** Begins a round at the bar `startIndex` of the given bars. Throws a `TrainingRefusal`. */
export function createTrainingRun(
  id: string,
  owner: string,
  source: TrainingSourceInput,
  startIndex: number,
  { mode = 'manual', rules, revealedUntil: seenUntil = NaN }: TrainingRunOptions = {},
): TrainingRun {
  if (!id || !owner || !source.dataRevision) refuse('miscUi.training.err.missingIdentity')
  const closed = closedBars(source.candles)
  if (closed.length < 2) refuse('miscUi.training.err.needClosedBars')
  // startIndex counts in the bars as given, forming ones included, so the bar is looked up there
  // first and then found by identity in the filtered list. With one forming bar before it, a start
  // of 3 becomes 2. A start that is out of range or itself forming ends at -1.
  const start = source.candles[startIndex]
  const index = start ? closed.indexOf(start) : -1
  if (index < 0) refuse('miscUi.training.err.badIndex', { name: { key: 'miscUi.training.name.start' } })

  // Keeps all closed bars before the start, the start itself and up to 5000 after it: index 100
  // gives at most 5101. Bars beyond the cut are not validated.
  const candles = closed.slice(0, index + 1 + MAX_BARS_AFTER_START)
  candles.forEach((bar, i) => validateTrainingBar(bar, candles[i - 1]?.time))
  const { time } = candles[index]!
  // The cursor stands on the start bar, so that bar is already visible and the first one played is
  // the next. The default NaN for seenUntil compares false and leaves the mode alone, as does a
  // start exactly at seenUntil.
  return {
    schemaVersion: TRAINING_SCHEMA_VERSION,
    id,
    owner,
    source: {
      ...source,
      timeframe: normalizeTimeframe(source.timeframe),
      candles,
      priceScale: source.priceScale ?? priceScaleOf(source.symbol),
    },
    mode: seenUntil > time ? 'practice' : mode,
    rules: { feeRate: Math.min(Math.max(rules?.feeRate || 0, 0), MAX_FEE_RATE) },
    startIndex: index,
    cursor: index,
    sequence: 0,
    status: 'active',
    windowTruncated: candles.length < closed.length,
    plan: null,
    entryOrder: null,
    position: null,
    events: [],
    receipts: {},
    marks: [{ time, returnRate: 0 }],
  }
}

export interface ContinueOptions {
  mode?: TrainingMode
  rounds?: readonly Pick<TrainingRoundSummary, 'endTime'>[]
  seenUntil?: number
}

/** The next round begins at the bar at which the last one ended. Returns null when no bar follows it. */
export function continueTrainingRun(
  run: TrainingRun,
  source: TrainingSourceInput,
  { mode = run.mode, rounds = [], seenUntil = 0 }: ContinueOptions = {},
): TrainingRun | null {
  if (run.cursor >= lastReachableIndex(run)) return null
  const { time } = run.source.candles[run.cursor] ?? refuse('miscUi.training.err.needClosedBars')
  const candles = closedBars(source.candles)
  // Matched by time because the new source may hold other bars at other indices. If the time is
  // gone, -1 is passed on and createTrainingRun refuses it as a bad index.
  const startIndex = candles.findIndex((bar) => bar.time === time)
  const { priceScale = run.source.priceScale } = source
  const nextSource = { ...source, candles, priceScale }
  return createTrainingRun(run.id, run.owner, nextSource, startIndex, {
    mode,
    rules: run.rules,
    revealedUntil: Math.max(seenUntil, revealedUntil(rounds)),
  })
}

/** Throws a `TrainingRefusal` for a bar that no round can be played on. */
export function validateTrainingBar(bar: Candle, previousTime?: number): void {
  const { time, open, high, low, close, volume } = bar
  if (!isPositive(time)) refuse('miscUi.training.err.barTime')
  // Equal times are refused as well, so times rise strictly. The first bar has no predecessor and
  // skips this check.
  if (previousTime !== undefined && time <= previousTime) refuse('miscUi.training.err.barOrder')
  const hasPrices = [open, high, low, close].every(isPositive)
  if (!hasPrices || high < Math.max(open, close) || low > Math.min(open, close)) refuse('miscUi.training.err.barOhlc')
  if (!Number.isFinite(volume) || volume < 0) refuse('miscUi.training.err.barVolume')
  if (!isClosed(bar)) refuse('miscUi.training.err.barOpen')
}

function closedBars(bars: readonly Candle[]): Candle[] {
  return bars.filter(isClosed)
}

function isClosed({ _factState }: Candle): boolean {
  // A bar without any state counts as closed.
  return _factState !== 'forming'
}

function isPositive(value: number): boolean {
  return Number.isFinite(value) && value > 0
}

function priceScaleOf({ market, code, type, tickSize }: StockInfo): number {
  return (tickSize ? priceScaleOfTick(tickSize) : resolvePriceScale(market, code, type)).pricescale
}
