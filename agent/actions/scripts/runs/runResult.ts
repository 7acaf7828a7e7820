// The parts of a `PineRunResult`, as both kinds of runs report them.
import type { PineRunError, PineRunResult, PineRunStatus } from '#packages/core/agent/actions/scriptActions.ts'
import { clipEntryText } from '#packages/core/agent/entryChecks.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { PineDiagnostic, PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { BacktestStatistics } from '#pine/backtest/BacktestResult.ts'
import { explainDiagnostic, locateDiagnostic } from '#scripts/editor/translateScriptMessage.ts'

const MAX = { errors: 10, notes: 10, noteLength: 500, plots: 40, plotNameLength: 80 }

const STATUS_OF_ERROR: Record<PineRunError['type'], PineRunStatus> = {
  data: 'data_failed',
  timeout: 'timed_out',
  runtime: 'runtime_failed',
  parse: 'parse_failed',
  backtest: 'backtest_failed',
  permission: 'runtime_failed',
}

export function statusOfErrors([first]: readonly PineRunError[]): PineRunStatus {
  return first ? STATUS_OF_ERROR[first.type] : 'ok'
}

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
  return [...new Set(notes)].slice(0, MAX.notes).map((note) => clipEntryText(note, MAX.noteLength))
}

/** The last value of each line. */
export function plotsOf({ plots }: PineScriptResult): PineRunResult['plots'] {
  return plots.slice(0, MAX.plots).map(({ title, values }) => {
    const last = values.at(-1)
    return { name: clipEntryText(title, MAX.plotNameLength), last: isFiniteNumber(last) ? last : null }
  })
}

export function backtestFiguresOf(metrics: BacktestStatistics): NonNullable<PineRunResult['backtest']> {
  const round = (value: number) => Number(value.toFixed(2))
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
