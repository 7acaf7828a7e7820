/*
 * Condenses the review of a finished question into the record that is sent to the agent. The
 * review's timeline gives the rounds; each round that was entered and closed becomes a trade, with
 * its plan, its result and how the market stood before the entry. Prices are rounded to the
 * symbol's scale and shares become percentages. Long lists are cut to fixed limits, while the
 * counts still cover the trades that were cut.
 */
import { buildReviewTimeline } from '#features/training/review/buildReviewTimeline.ts'
import { questionDrawdown } from '#features/training/review/questionDrawdown.ts'
import { aggregateBarsToTimeframe, bucketStartTime } from '#features/training/session/barBuckets.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { ReviewOp, ReviewRound } from '#packages/core/training/ReviewTimeline.ts'
import type { EvaluatedOp, EvaluatedQuestion, EvaluatedTrade } from '#packages/core/training/TrainingEvaluation.ts'
import type { DrillRecord, DrillReview } from '#packages/core/wire/drills.ts'

/** More would not fit into a question. The trades that changed the account most are kept. */
const MAX_TRADES = 30
/**
 * Per trade, and the latest ones are kept.
 */
const MAX_OPS = 3
/**
 * Counted in days that have bars before the entry day, not in calendar days.
 */
const RANGE_DAYS = 20
/**
 * How many of the latest days the average true range may cover.
 */
const ATR_DAYS = 14
const ADJUSTMENTS: Record<string, EvaluatedQuestion['adjustment']> = {
  forward: 'qfq',
  qfq: 'qfq',
  back: 'hfq',
  hfq: 'hfq',
}

/** The record of a finished question that goes with the request for its evaluation. Null for a question without bars. */
export function buildAiEvalQuestion(review: DrillReview): (EntryData & { question: EvaluatedQuestion }) | null {
  const { questionNo, official, symbol, timeframe, adjust, bars, run, finishReason, records } = review
  // The cursor counts from the start of the series, while `items` begins at `from`. A cursor of
  // 150 with `from` at 100 means index 50, or 39 if just 40 bars are there.
  const last = Math.min(run.cursor - bars.from, bars.items.length - 1)
  // Written as a negation so that NaN is refused along with 0 and negative numbers.
  if (bars.items.length === 0 || !(questionNo >= 1)) return null
  const timeline = buildReviewTimeline(review)
  // Records are matched to rounds by position, so the two lists must have the same order. A round
  // that gives no trade drops out here.
  const trades = timeline.rounds.flatMap((round, index) => buildAiEvalTrade(round, records[index]!, review) ?? [])
  const kept = keepWeightiest(trades)
  // Rounds that were planned but never held a position. They are told by number, as they don't
  // appear among the trades.
  const unfilledRounds = timeline.rounds
    .filter(({ holding, ops }) => !holding && ops.some(({ kind }) => kind === 'plan' || kind === 'plan_amended'))
    .map(({ roundNo }) => roundNo)
  // Counts and returns are taken before the cut: with 35 trades, `tradeCount` is 35, `trades`
  // holds 30 and `omittedTrades` is 5. Without a trade, return and drawdown are left out rather
  // than sent as 0.
  const question: EvaluatedQuestion = {
    questionNo,
    official,
    ...(symbol.code && {
      symbol: { code: symbol.code.slice(0, 24), market: symbol.market.slice(0, 8), name: symbol.name.slice(0, 40) },
    }),
    interval: timeframe,
    adjustment: ADJUSTMENTS[adjust] ?? 'raw',
    windowFromMs: timeline.times[timeline.startIndex]!,
    windowToMs: timeline.times[Math.max(last, timeline.startIndex)]!,
    bars: Math.max(0, last - timeline.startIndex),
    ...(finishReason && { finishReason: finishReason.slice(0, 16) }),
    ...(trades.length > 0 && {
      returnPct: toPercent(timeline.finalReturn),
      maxDrawdownPct: toPercent(questionDrawdown(timeline)),
    }),
    tradeCount: trades.length,
    winCount: trades.filter(({ returnPct }) => returnPct > 0).length,
    ...(unfilledRounds.length > 0 && { unfilledCount: unfilledRounds.length, unfilledRounds }),
    ...(kept.length < trades.length && { omittedTrades: trades.length - kept.length }),
    trades: kept,
  }
  return { kind: 'training', view: 'question', question }
}

/**
 * Ranks a copy by the size of the account's change, gains and losses alike, then filters the
 * original list so that the trades stay in their order. A trade without an account return weighs 0
 * and goes first when there are too many.
 */
function keepWeightiest(trades: EvaluatedTrade[]): EvaluatedTrade[] {
  const weightOf = ({ accountReturnPct = 0 }: EvaluatedTrade) => Math.abs(accountReturnPct)
  const kept = new Set(trades.toSorted((a, b) => weightOf(b) - weightOf(a)).slice(0, MAX_TRADES))
  return trades.filter((trade) => kept.has(trade))
}

/**
 * Gives null unless the round has both an entry and an exit, so an open or unfilled round never
 * becomes a trade.
 */
export function buildAiEvalTrade(
  { ops, side, entryPrice, exitPrice, entryIndex, exitIndex, roundNo, exitKind }: ReviewRound,
  record: DrillRecord,
  { bars, priceScale }: Pick<DrillReview, 'bars' | 'priceScale'>,
): EvaluatedTrade | null {
  const [entry, exit] = [ops.find(({ kind }) => kind === 'entry'), ops.find(({ kind }) => kind === 'exit')]
  // Indexes are compared with null because 0 is a valid bar, whereas a price of 0 counts as
  // missing.
  if (!entry || !exit || !side || !entryPrice || !exitPrice || entryIndex === null || exitIndex === null) return null
  // Compared by sequence, not time, as a plan and its fill may share a bar. The last of these is
  // the plan that was traded on.
  const plans = ops.filter((op) => (op.kind === 'plan' || op.kind === 'plan_amended') && op.sequence < entry.sequence)
  const plan = plans.at(-1)
  // The scale gives the number of decimals: 100 means two.
  const price = (value: number) => roundTo(value, Math.round(Math.log10(priceScale)))
  // Measured from the actual fill, not the planned entry. A fill at 10 with a stop at 9.5 gives
  // 0.05; a level that is 0 or missing gives 0.
  const distance = (level: number | undefined) => (level ? Math.abs(entryPrice - level) / entryPrice : 0)
  const [stopShare, targetShare] = [distance(plan?.stop), distance(plan?.target)]
  // The ratio is left out when the stop share is 0, which would mean dividing by zero; 0.1 over
  // 0.05 gives an `rr` of 2. `holdingBars` counts both ends, so an entry on bar 3 and an exit on
  // bar 5 make 3.
  return withoutUndefined({
    n: roundNo,
    side,
    entryMode: plan ? (plan.nextOpen ? 'next_open' : 'price') : 'market',
    sizePct: toPercent(entry.size ?? 1),
    plan: {
      ...(plan?.entry !== undefined && { entry: price(plan.entry) }),
      stop: price(plan?.stop ?? 0),
      target: price(plan?.target ?? 0),
    },
    ...(plan && {
      stopPct: toPercent(stopShare),
      targetPct: toPercent(targetShare),
      ...(stopShare > 0 && { rr: roundTo(targetShare / stopShare, 2) }),
    }),
    ...surroundingsOf(bars.items, entryIndex, entryPrice),
    waitBars: plan ? Math.max(0, entryIndex - plans[0]!.barIndex) : 0,
    planEdits: plans.length > 0 ? plans.length - 1 : 0,
    fill: { price: price(entryPrice), timeMs: entry.time },
    exit: { price: price(exitPrice), timeMs: exit.time, reason: record.haltReason ?? exitKind ?? 'manual' },
    returnPct: toPercent(record.returnRate),
    ...(record.accountReturnRate !== null && { accountReturnPct: toPercent(record.accountReturnRate) }),
    ...(record.realizedR !== null && { realizedR: roundTo(record.realizedR, 2) }),
    mfePct: toPercent(record.maxFavorableExcursion ?? 0),
    maePct: toPercent(record.maxAdverseExcursion ?? 0),
    holdingBars: Math.max(1, exitIndex - entryIndex + 1),
    ops: ops.flatMap((op) => laterOp(op, price)).slice(-MAX_OPS),
  })
}

/** What was done with the trade once it was open. */
function laterOp(
  { kind, time, price: filled, size, stop, target }: ReviewOp,
  price: (value: number) => number,
): EvaluatedOp[] {
  // Gives one entry or none, for `flatMap`. The plan, the entry and the exit are told elsewhere in
  // the trade, so they fall through to the empty list.
  if (kind === 'exit_amended') return [{ kind: 'amend', timeMs: time, stop: price(stop!), target: price(target!) }]
  if (kind !== 'add' && kind !== 'reduce') return []
  return [{ kind, timeMs: time, price: price(filled!), sizePct: toPercent(size ?? 0) }]
}

/** How the market had moved in the days before the entry. A stop is judged by the days, whatever bars were played on. */
function surroundingsOf(bars: readonly Candle[], entryIndex: number, fillPrice: number) {
  const entryDay = bucketStartTime(bars[entryIndex]!.time, '1d')
  // The entry's own day is dropped whole, even its bars before the entry, so that a part of a day
  // is never measured as a full one.
  const days = aggregateBarsToTimeframe(bars.slice(0, entryIndex), '1d').filter(({ time }) => time < entryDay)
  const recent = days.slice(-RANGE_DAYS)
  // One day alone shows no change, so none of these fields is given.
  if (recent.length < 2) return {}
  // True range: the day's span, widened to the close before it. High 12 and low 11 after a close
  // of 10 give 2, not 1. The first day in the window has no earlier close here and uses its own
  // span.
  const ranges = days.slice(-ATR_DAYS).map(({ high, low }, index, all) => {
    const before = all[index - 1]?.close ?? low
    return Math.max(high, before) - Math.min(low, before)
  })
  const high = Math.max(...recent.map((day) => day.high))
  const low = Math.min(...recent.map((day) => day.low))
  // Divides by the days that were found, which may be fewer than `ATR_DAYS`. `rangePos` may leave
  // 0 to 1: a fill at 11.5 in a range from 9 to 11 gives 1.25.
  const atr = ranges.reduce((sum, range) => sum + range, 0) / ranges.length
  return {
    atrPct: toPercent(atr / fillPrice),
    ...(high > low && { rangePos: roundTo((fillPrice - low) / (high - low), 2) }),
    prior20Pct: toPercent(recent.at(-1)!.close / recent[0]!.close - 1),
  }
}

function toPercent(fraction: number): number {
  return roundTo(fraction * 100, 2)
}
