// Turns what the broker reports of a strategy's run into a `BacktestResult`. No order is matched here: the script has
// already run, on the warm-up and then on the candles that are given.
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type {
  BarSnapshot,
  ClosedTrade,
  ExitKind,
  ReportedFill,
  StrategyExecutionReport,
  StrategyRejection,
} from '#packages/core/scripts/StrategyExecutionReport.ts'
import { DEFAULT_BACKTEST_CONFIG, type BacktestConfig, type BacktestProjectionConfig } from './BacktestConfig.ts'
import type {
  BacktestExitReason,
  BacktestResult,
  BacktestRuntimeSnapshot,
  BacktestSignal,
  BacktestTrade,
} from './BacktestResult.ts'
import { computeBacktestStatistics } from './backtestStatistics.ts'
import { buildDrawdownCurve, computeMonthlyReturns, computeYearlyReturns } from './equityCurves.ts'
import { createRejectReasonCounters } from './runPolicy.ts'

/** A smaller position is what rounding has left of a closed one. */
const FLAT_BELOW_SIZE = 1e-12

/**
 * Being a `Record` over `ExitKind`, this table stops compiling when a kind has no reason here.
 * Seven kinds fold into four reasons, so a result cannot tell a trailing stop from a plain stop
 * loss.
 */
const EXIT_REASONS: Record<ExitKind, BacktestExitReason> = {
  signal: 'signal',
  stop_loss: 'stop_loss',
  trailing_stop: 'stop_loss',
  take_profit: 'take_profit',
  close_all: 'close_all',
  margin_call: 'close_all',
  risk_halt: 'close_all',
}

/**
 * Thrown before anything is projected. Callers can branch on `code`, while the message carries the
 * lengths of the case at hand.
 */
export class BacktestProjectionError extends Error {
  override readonly name = 'BacktestProjectionError'

  constructor(
    readonly code: 'missing_runtime_output' | 'no_candles' | 'snapshot_length_mismatch',
    message: string,
  ) {
    super(message)
  }
}

/** What the warnings of a result are told from. */
export interface BacktestWarningsInput {
  /** The broker's report without the warm-up. */
  window: Omit<StrategyExecutionReport, 'barSnapshots'>
  scriptResult: PineScriptResult
  warmupCount: number
  /** The size of the position on the last bar. */
  openQty: number
  config: Pick<BacktestProjectionConfig, 'marketSimMode'>
}

/** The page tells them in the user's language, and the services have sentences of their own. */
type TellWarnings = (input: BacktestWarningsInput) => string[]

export class BacktestEngine {
  readonly config: Readonly<BacktestProjectionConfig>

  constructor(
    config: BacktestConfig = {},
    private readonly tellWarnings: TellWarnings = () => [],
  ) {
    // Undefined entries are dropped before the spread, because `{ slippage: undefined }` would
    // otherwise overwrite the default with nothing.
    this.config = { ...DEFAULT_BACKTEST_CONFIG, ...withoutUndefined(config) }
  }

  /** The candles are those of the window, without the warm-up. Throws a `BacktestProjectionError`. */
  run(candles: BarColumns, scriptResult: PineScriptResult): BacktestResult {
    // A projection that throws leaves `onProgress` uncalled.
    const result = projectBacktest(candles, scriptResult, this.config, this.tellWarnings)
    this.config.onProgress?.(100)
    return result
  }
}

/**
 * Validation comes first, since the later steps index by `warmupCount`. Trades, signals and
 * rejections come from the trimmed window, whereas equity and positions are read from the full
 * snapshots at an offset of `warmupCount`.
 */
export function projectBacktest(
  candles: BarColumns,
  scriptResult: PineScriptResult,
  given: BacktestProjectionConfig,
  tellWarnings: TellWarnings,
): BacktestResult {
  // The callback is blanked, so that the `config` put into the result holds settings alone.
  const config = withoutUndefined({ ...given, onProgress: undefined })
  const { report, warmupCount } = validateRuntimeOutput(candles, scriptResult)
  const window = trimReportToWindow(report, warmupCount)
  const trades = window.closedTrades.map((trade, index) => toBacktestTrade(trade, index, candles, config.pointValue))
  const snapshots = report.barSnapshots
  const { equity, positionState } = readAccount(snapshots, warmupCount)
  let runtimeSnapshots: BacktestRuntimeSnapshot[] | undefined
  const monthlyReturns = computeMonthlyReturns(equity, candles, config.initialCapital)
  // The sign decides first, so a remnant of 3e-13 gives 0 here and not its own size. Validation
  // has made sure that there is a last snapshot.
  const openQty = positionState.at(-1) ? Math.abs(snapshots.at(-1)!.positionSize) : 0
  return {
    trades,
    equity,
    drawdownSeries: buildDrawdownCurve(equity, config.initialCapital),
    monthlyReturns,
    yearlyReturns: computeYearlyReturns(monthlyReturns),
    positionState,
    signals: toBacktestSignals(window.fills),
    metrics: computeBacktestStatistics({ trades, equity, totalBars: candles.length, config, candles }),
    config,
    interactionStats: countRejectReasons(window.rejections),
    openQty,
    // The page's language may have changed by the time that they are read.
    get warnings() {
      return tellWarnings({ window, scriptResult, warmupCount, openQty, config })
    },
    // Made when first read: a record for each bar takes several times as long as the rest of the projection.
    get runtimeSnapshots() {
      // Later reads return the same array. The slice makes `index` count from the window's first
      // bar, as `candles` does, and the closure keeps the snapshots in memory as long as the
      // result lives.
      return (runtimeSnapshots ??= snapshots
        .slice(warmupCount)
        .map((snapshot, index) => toRuntimeSnapshot(snapshot, index, candles)))
    },
  }
}

export function toBacktestSignals(fills: readonly ReportedFill[]): BacktestSignal[] {
  // The side is that of the fill, not of the position. `||` also passes over empty ids, so the
  // label is the first one with text.
  return fills.map((fill) => ({
    barIndex: fill.barIndex,
    time: fill.time,
    type: fill.direction === 'long' ? 'buy' : 'sell',
    price: fill.price,
    label: fill.fromEntryId || fill.signalId || fill.orderId,
  }))
}

/**
 * The trade's bars must already be counted from the window's first, because they index `time` when
 * the broker gave no time. The broker's `pnl` is net, so the commission is added back for the
 * gross figure. With a `pnl` of 95, a commission of 5 and 20 units entered at 50, the gross is
 * 100, the net 95 and the return 95 / 1000 = 9.5 %.
 */
export function toBacktestTrade(
  trade: ClosedTrade,
  index: number,
  { time }: Pick<BarColumns, 'time'>,
  pointValue = 1,
): BacktestTrade {
  const { direction, entryPrice, entryBar, exitPrice, exitBar, qty, pnl, commission } = trade
  const entryValue = entryPrice * qty * pointValue
  return {
    id: trade.entryId || `runtime-${index}`,
    direction,
    entryPrice,
    entryBar,
    entryTime: trade.entryTime || (time[entryBar] ?? 0),
    exitPrice,
    exitBar,
    exitTime: trade.exitTime || (time[exitBar] ?? 0),
    qty,
    pnl: pnl + commission,
    fee: commission,
    netPnl: pnl,
    holdingBars: Math.max(0, exitBar - entryBar),
    returnPct: entryValue > 0 ? (pnl / entryValue) * 100 : 0,
    exitReason: EXIT_REASONS[trade.exitReason],
  }
}

function validateRuntimeOutput(candles: BarColumns, { strategyRuntimeOutput: report }: PineScriptResult) {
  if (!report) {
    const message = 'strategyRuntimeOutput missing: run the script with strategyConfig before projecting'
    throw new BacktestProjectionError('missing_runtime_output', message)
  }
  if (candles.length === 0) throw new BacktestProjectionError('no_candles', 'cannot project a backtest without candles')
  // A missing or negative start means that there was no warm-up.
  const warmupCount = Math.max(0, report.windowStartIndex ?? 0)
  // Snapshots and candles are paired by position alone. With 100 bars of warm-up and 500 candles
  // there must be 600 snapshots, and snapshot 100 belongs to candle 0. Any other length would pair
  // equity with the wrong bars.
  if (report.barSnapshots.length !== candles.length + warmupCount) {
    const expected = `candles.length (${candles.length})${warmupCount > 0 ? ` + warmup (${warmupCount})` : ''}`
    const message = `barSnapshots.length (${report.barSnapshots.length}) !== ${expected}; re-run the script on the backtest window`
    throw new BacktestProjectionError('snapshot_length_mismatch', message)
  }
  return { report, warmupCount }
}

/** Drops the events of the warm-up, and counts the others' bars from the window's first. */
function trimReportToWindow(
  report: StrategyExecutionReport,
  warmupCount: number,
): Omit<StrategyExecutionReport, 'barSnapshots'> {
  // Without a warm-up the broker's own report is handed on, not a copy, so the window must be
  // treated as read-only.
  if (warmupCount === 0) return report
  const shift = (bar: number) => bar - warmupCount
  // Bars are shifted before they are filtered: after a warm-up of 100, bar 99 becomes -1 and is
  // dropped, and bar 100 becomes 0.
  const trim = <Event extends { barIndex: number }>(events: Event[]) =>
    events.map((event) => ({ ...event, barIndex: shift(event.barIndex) })).filter((event) => event.barIndex >= 0)
  // A trade belongs to the window by its entry. After a warm-up of 100, one from bar 98 to bar 103
  // becomes -2 to 3 and is dropped, though its closing fill on bar 3 stays.
  return {
    ...report,
    windowStartIndex: 0,
    fills: trim(report.fills),
    rejections: trim(report.rejections),
    closedTrades: report.closedTrades
      .map((trade) => ({ ...trade, entryBar: shift(trade.entryBar), exitBar: shift(trade.exitBar) }))
      .filter((trade) => trade.entryBar >= 0),
    marginCallBars: report.marginCallBars.map(shift).filter((bar) => bar >= 0),
    riskHaltBars: report.riskHaltBars.map(shift).filter((bar) => bar >= 0),
  }
}

function readAccount(snapshots: readonly BarSnapshot[], warmupCount: number) {
  const equity = new Float64Array(snapshots.length - warmupCount)
  const positionState = new Int8Array(equity.length)
  for (let i = 0; i < equity.length; i++) {
    const snapshot = snapshots[warmupCount + i]!
    equity[i] = snapshot.equity
    positionState[i] = positionSign(snapshot.positionSize)
  }
  return { equity, positionState }
}

/**
 * `barIndex` counts from the window's first bar. The size is passed on unrounded, so a "flat"
 * record may still show a tiny `positionSize`.
 */
function toRuntimeSnapshot(snapshot: BarSnapshot, barIndex: number, candles: BarColumns): BacktestRuntimeSnapshot {
  const sign = positionSign(snapshot.positionSize)
  return {
    barIndex,
    time: snapshot.time || candles.time[barIndex]!,
    equity: snapshot.equity,
    cash: snapshot.cash,
    positionSize: snapshot.positionSize,
    positionAvgPrice: snapshot.positionAvgPrice,
    positionDirection: sign === 0 ? 'flat' : sign > 0 ? 'long' : 'short',
  }
}

/**
 * The check for finite numbers matters because NaN fails every comparison and would end up as -1,
 * a short position. A size of exactly 1e-12 still counts as open.
 */
function positionSign(size: number): 1 | -1 | 0 {
  if (!Number.isFinite(size) || Math.abs(size) < FLAT_BELOW_SIZE) return 0
  return size > 0 ? 1 : -1
}

/** A reason counts only in a phase that has a counter for it. */
function countRejectReasons(rejections: readonly StrategyRejection[]): BacktestResult['interactionStats'] {
  // The counters are made anew for each result, as the loop changes them in place.
  const counters = createRejectReasonCounters()
  for (const { phase, reason } of rejections) {
    const counts: Record<string, number> = counters[phase]
    // Without this test an unknown reason would add a key of its own holding NaN, since
    // `undefined` cannot be incremented.
    if (reason in counts) counts[reason]!++
  }
  return { entryRejectReasons: counters.entry, closeRejectReasons: counters.close }
}
