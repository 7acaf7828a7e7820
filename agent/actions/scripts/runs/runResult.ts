// The parts of a `PineRunResult`, as both kinds of runs report them.
import { formatAskBarDate } from '#agent/asking/entry/askTexts.ts'
import { t } from '#app/i18n/i18n.ts'
import type { PineRunError, PineRunResult, PineRunStatus } from '#packages/core/agent/actions/scriptActions.ts'
import { clipEntryText } from '#packages/core/agent/entryChecks.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { PineDiagnostic, PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { BacktestStatistics } from '#pine/backtest/BacktestResult.ts'
import { explainDiagnostic, locateDiagnostic } from '#scripts/editor/translateScriptMessage.ts'
import type { ExecutionData } from '#scripts/studio/run/executeScript.ts'

/**
 * Limits on what a result carries, not on what a card shows: up to 40 plots are kept here, while
 * the card lists eight.
 */
const MAX = { errors: 10, notes: 10, noteLength: 500, plots: 40, plotNameLength: 80 }

/**
 * Being a full Record, this stops compiling when an error type is added without a status. A
 * permission error shares the status of a runtime error.
 */
const STATUS_OF_ERROR: Record<PineRunError['type'], PineRunStatus> = {
  data: 'data_failed',
  timeout: 'timed_out',
  runtime: 'runtime_failed',
  parse: 'parse_failed',
  backtest: 'backtest_failed',
  permission: 'runtime_failed',
}

/**
 * The first error alone decides, so a parse error followed by a runtime error gives parse_failed.
 * An empty list means ok.
 */
export function statusOfErrors([first]: readonly PineRunError[]): PineRunStatus {
  return first ? STATUS_OF_ERROR[first.type] : 'ok'
}

/**
 * The type and place come from locating the error, and the message from explaining it in the
 * user's terms, clipped to 500.
 */
export function runErrorOf(error: Omit<PineDiagnostic, 'type'> & Pick<PineRunError, 'type'>): PineRunError {
  const { type, line, column } = locateDiagnostic(error as PineDiagnostic)
  const place = (value: number | undefined) => (value && Number.isSafeInteger(value) && value > 0 ? value : undefined)
  const message = clipEntryText(explainDiagnostic(error as PineDiagnostic), MAX.noteLength)
  return withoutUndefined({ type, message, line: place(line), column: place(column) })
}

export function runErrorsOf(errors: readonly PineDiagnostic[]): PineRunError[] {
  return errors.slice(0, MAX.errors).map(runErrorOf)
}

export function cutNotes(notes: readonly string[]): string[] {
  // Repeats go before the limit is applied, so they take no room: twelve notes with three repeats
  // leave nine, all of which fit.
  return [...new Set(notes)].slice(0, MAX.notes).map((note) => clipEntryText(note, MAX.noteLength))
}

/** Names the bars of a run: the studio may load more of them than the chart has, and its figures then differ. */
export function describeScope(data: Omit<ExecutionData, 'adjustment'>, stock: StockInfo | null | undefined): string {
  const { source, barCount: bars, firstTime, lastTime, timeframe } = data
  // The dates are written for the stock and timeframe, so without a stock they stay empty and the
  // note still has the source and the count.
  const dateOf = (time: number) => (stock ? formatAskBarDate(time, stock, timeframe) : '')
  return t('chartAgent.pineRun.executionScope', { source, bars, from: dateOf(firstTime), to: dateOf(lastTime) })
}

/** The last value of each line. */
export function plotsOf({ plots }: PineScriptResult): PineRunResult['plots'] {
  return plots.slice(0, MAX.plots).map(({ title, values }) => {
    // A line with no values, or one that ends in NaN, gets null, which the card shows as a missing
    // number.
    const last = values.at(-1)
    return { name: clipEntryText(title, MAX.plotNameLength), last: isFiniteNumber(last) ? last : null }
  })
}

export function backtestFiguresOf(metrics: BacktestStatistics): NonNullable<PineRunResult['backtest']> {
  // toFixed gives a string with two decimals, and Number turns it back and drops trailing zeros:
  // 14.256 becomes 14.26, and 45.5 stays 45.5.
  const round = (value: number) => Number(value.toFixed(2))
  // For figures that may have no finite value. An infinite profit factor becomes null here instead
  // of a number.
  const known = (value: number) => (Number.isFinite(value) ? round(value) : null)
  return {
    totalTrades: metrics.totalTrades,
    winRate: round(metrics.winRate),
    totalReturnPct: round(metrics.totalReturnPct),
    annualizedReturn: known(metrics.annualizedReturn),
    maxDrawdownPct: round(metrics.maxDrawdownPct),
    sharpeRatio: round(metrics.sharpeRatio),
    profitFactor: known(metrics.profitFactor),
    buyHoldReturnPct: round(metrics.buyHoldReturnPct),
    avgHoldingBars: round(metrics.avgHoldingBars),
  }
}
