// What remains of a round: its record on this device, and the usage events.
import {
  appendTrainingArchiveRecord,
  type TrainingArchiveRecord,
} from '#features/training/archive/trainingArchiveStore.ts'
import { rewardToRisk } from '#features/training/plan/planRules.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { describeTrainingOutcome } from '#packages/core/training/describeTrainingOutcome.ts'
import { summarizeTrainingRound } from '#packages/core/training/trainingRunMetrics.ts'
import type { TrainingEvent, TrainingRoundSummary, TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { trackEvent } from '#services/reporting/trackEvent.ts'

/** The rounds of a question with its last one, which may already be among them once the question has ended. */
export function withLastRound(
  run: TrainingRun,
  rounds: readonly TrainingRoundSummary[],
): readonly TrainingRoundSummary[] {
  // While the run is unfinished the caller's own array comes back, so nothing is summarised for a
  // round that may still change.
  if (run.status !== 'finished') return rounds
  const last = summarizeTrainingRound(run, rounds)
  // A trade may begin and end on the bar on which the one before it has ended.
  const isCounted = rounds.some(({ startTime, endTime }) => startTime === last.startTime && endTime === last.endTime)
  // Both times have to match for a round to count as present. The input array is never changed; a
  // missing round goes into a new one.
  return isCounted ? rounds : [...rounds, last]
}

/**
 * `owner` is the `trainingArchiveOwner` with whom the question began, and `isHidden` whether it may go on. Returns the
 * record's id.
 */
export function archiveRound(
  run: TrainingRun,
  rounds: readonly TrainingRoundSummary[],
  { blind, isHidden, owner }: { blind: boolean; isHidden: boolean; owner: string },
): string {
  // `rounds` goes to the summary alone; the record itself is built from the run and that summary.
  const record = buildTrainingArchiveRecord(run, summarizeTrainingRound(run, rounds), blind)
  // The `isHidden` key is written only when it is true, so a record without the key stands for a
  // round that is not hidden.
  appendTrainingArchiveRecord(isHidden ? { ...record, isHidden } : record, owner)
  return record.id
}

/**
 * Joins the summary's figures with what the events say about prices. A round that was never filled
 * still gets a record, with null for `fillPrice`. `scored` needs a closed trade and a halt reason
 * other than `void`, whatever the summary says.
 */
function buildTrainingArchiveRecord(
  run: TrainingRun,
  summary: TrainingRoundSummary,
  blind: boolean,
): TrainingArchiveRecord {
  // A run without a halt reason counts as ended by `end`, which matters for `exitReason` below.
  const { source, plan, events, haltReason = 'end' } = run
  const { market, code, name, type } = source.symbol
  // A return rate marks the closing event, so the first fill without one is the entry. Later fills
  // that enlarge the position also lack one, which is why the order of events matters here.
  const entry = events.find((event) => event.kind === 'fill' && event.returnRate === undefined)
  const exit = events.find(({ returnRate }) => returnRate !== undefined)
  // This time is part of the record's id, so archiving the same round again at another millisecond
  // gives a different id.
  const finishedAt = Date.now()
  // These three reasons are kept even when no entry fill is found. With any other reason and no
  // entry, `exitReason` becomes `unfilled`: `end` without a fill turns into `unfilled`, while
  // `stop` stays `stop`.
  const isByLevel = haltReason === 'stop' || haltReason === 'target' || haltReason === 'void'
  // A plan with an entry mode has no entry price of its own to record, so `planEntry` is null for
  // it. Stop and target don't depend on this; a level of 0 becomes null there through `||`.
  const isPriced = plan !== null && plan.entryMode === undefined
  return {
    id: `${run.id}:${summary.startTime}:${finishedAt}`,
    finishedAt,
    symbol: { market, code, name, type },
    timeframe: source.timeframe,
    adjust: source.adjust,
    mode: summary.mode,
    scored: summary.scored && summary.closedTrades > 0 && haltReason !== 'void',
    blind,
    side: summary.side,
    entryMode: plan?.entryMode ?? 'price',
    priceScale: source.priceScale,
    planEntry: isPriced ? plan.entryCents : null,
    planStop: plan?.stopCents || null,
    planTarget: plan?.targetCents || null,
    fillPrice: entry?.priceCents ?? null,
    exitPrice: exit?.priceCents ?? null,
    exitReason: isByLevel || entry ? haltReason : 'unfilled',
    returnRate: summary.returnRate,
    realizedR: summary.realizedR,
    mfe: summary.maxFavorableExcursion,
    mae: summary.maxAdverseExcursion,
    holdingBars: summary.holdingBars,
    startTime: summary.startTime,
    endTime: summary.endTime,
    fills: events.flatMap(toFill),
    ...(plan?.size !== undefined && { openSize: plan.size }),
    ...(summary.accountReturnRate !== null && { accountReturnRate: summary.accountReturnRate }),
  }
}

/**
 * Gives an array of one fill or none, so that `flatMap` can drop the other events in the same
 * pass.
 */
function toFill({ kind, time, side, priceCents, size, scale, returnRate }: TrainingEvent) {
  // The price is compared with undefined, not tested for truth, so a price of 0 would still count
  // as a fill.
  const isFill = (kind === 'fill' || kind === 'trigger') && side && priceCents !== undefined
  if (!isFill) return []
  // A return rate decides first and makes it an exit. Otherwise the scale kind names the role, and
  // a fill without one is the entry.
  const role = returnRate !== undefined ? ('exit' as const) : (scale ?? ('entry' as const))
  return [{ time, action: side, price: priceCents, kind: role, ...(size !== undefined && { size }) }]
}

/** How the bars of a round were moved on. */
export interface RoundSteps {
  /**
   * Both counts are spread into the `training_round_ended` event, so renaming a field here also
   * renames the event's property.
   */
  manualSteps: number
  autoSteps: number
}

/**
 * A run that already has events is reported as `resume`, even when it is a random one; its mode is
 * looked at only after that.
 */
export function reportRoundStart(run: TrainingRun): void {
  const { market, type } = run.source.symbol
  void trackEvent('training_round_started', 'training', {
    entry: run.events.length > 0 ? 'resume' : run.mode === 'random' ? 'random' : 'toolbar',
    market: type === 'etf' || type === 'index' ? 'index_etf' : trainingMarketCategory(market),
    timeframe: run.source.timeframe,
    mode: modeOf(run),
    blind: run.mode === 'random',
  })
}

/** The first match names the category of a market. */
const MARKET_CATEGORIES: readonly (readonly [RegExp, string])[] = [
  [/^(?:cn|a|sh(?!fe)|sz|bj)/, 'cn_stock'],
  [/^hk/, 'hk_stock'],
  [/^(?:us|nasdaq|nyse)/, 'us_stock'],
  [/future|cffex|shfe|dce|czce|ine|gfex/, 'futures'],
  [/crypto|coin|hyperliquid|binance|okx/, 'crypto'],
  [/forex|fx/, 'forex'],
  [/etf|index/, 'index_etf'],
]

/**
 * Trims and lowercases before matching, since the patterns are in lower case. " SHFE " becomes
 * "shfe", which the first pattern refuses through its lookahead and the futures pattern accepts. A
 * market that matches nothing is `other`.
 */
function trainingMarketCategory(market: string): string {
  const name = market.trim().toLowerCase()
  return MARKET_CATEGORIES.find(([pattern]) => pattern.test(name))?.[1] ?? 'other'
}

/** `sinceMs` is when the round began. */
export function reportPlan({ id, plan }: TrainingRun, sinceMs: number): void {
  // The run must have a plan by now; destructuring null would throw.
  const { side, entryCents: entry, stopCents: stop, targetCents: target, entryMode } = plan!
  // Buckets are whole numbers: an entry of 1000 with a stop at 950 gives a `stopBucket` of 5
  // percent. A ratio that can't be told is sent as 0. Apart from `next_open`, each entry mode, and
  // a missing one, is sent as `limit`.
  void trackEvent('training_plan_set', 'training', {
    runId: id,
    side,
    rrBucket: Math.round(rewardToRisk({ entry, stop, target }) ?? 0),
    stopBucket: Math.round((Math.abs(entry - stop) / entry) * 100),
    secondsToPlan: (Date.now() - sinceMs) / SECOND_MS,
    entryMode: entryMode === 'next_open' ? entryMode : 'limit',
  })
}

/**
 * A practice round is sent as `redo` whatever its outcome was. An unknown R is sent as `na`, which
 * keeps it apart from a round that ended at 0.
 */
export function reportRoundEnd(run: TrainingRun, exitReason: string, steps: RoundSteps): void {
  const { scored, holdingBars, realizedR, mode } = summarizeTrainingRound(run)
  const { kind } = describeTrainingOutcome(run)
  void trackEvent('training_round_ended', 'training', {
    runId: run.id,
    outcome: mode === 'practice' ? 'redo' : kind === 'abandoned' ? 'abandon' : kind,
    rBucket: realizedR === null ? 'na' : Math.round(realizedR),
    holdingBars,
    ...steps,
    exitReason,
    mode: modeOf(run),
    scored,
  })
}

/**
 * Reduces the modes to two for the events, so practice is told as `manual` here.
 */
function modeOf({ mode }: TrainingRun): string {
  return mode === 'random' ? 'random' : 'manual'
}
