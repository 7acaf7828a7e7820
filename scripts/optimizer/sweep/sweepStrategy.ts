import { t } from '#app/i18n/i18n.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import type { ParamRow, ParamValues } from '#scripts/optimizer/inputs/paramRows.ts'
import type { BacktestSlice } from '#scripts/optimizer/walk-forward/WalkForwardResult.ts'
import type { BacktestReport, BacktestSettings } from '#scripts/run/BacktestReport.ts'
import { runBacktest } from '#scripts/run/runBacktest.ts'
import { noticesOf, type RunBars, type RunNotice } from '#scripts/run/RunBars.ts'
import { buildCombinations } from './paramGrid.ts'
import { runParamSweep, type SweepOutcome, type SweepRunSummary } from './runParamSweep.ts'
import { isCapitalLost, sweepRowOf, type SweepRow } from './sweepRows.ts'

/** What is backtested again and again. A run keeps its own, so nothing that changes meanwhile reaches it. */
export interface SweepSubject {
  code: string
  /** Null for a script that is not saved. */
  scriptId: string | null
  bars: RunBars
  settings: BacktestSettings
}

export interface Sweep {
  subject: SweepSubject
  paramRanges: readonly ParamRow[]
  rows: SweepRow[]
  summary: SweepRunSummary
  /** What the studio would warn of in a report of this script, such as a look-ahead. A lost capital is told of each row. */
  notices: RunNotice[]
}

interface SweepControl {
  signal: AbortSignal
  onProgress?: (done: number, total: number) => void
}

/** Backtests every combination of the ranges, exactly as the studio would with those values as the defaults. */
export async function sweepStrategy(
  subject: SweepSubject,
  paramRanges: readonly ParamRow[],
  control: SweepControl,
): Promise<Sweep> {
  let firstReport: BacktestReport | undefined

  async function runCombo(params: ParamValues, signal: AbortSignal): Promise<SweepOutcome<SweepRow>> {
    const outcome = await backtest(subject, params, signal)
    if (!outcome.ok) {
      if (outcome.reason === 'notAStrategy') return { kind: 'not_strategy' }
      return { kind: 'error', message: outcome.message }
    }
    firstReport ??= outcome.report
    const { metrics } = outcome.report
    return metrics.totalTrades > 0 ? { kind: 'ok', item: sweepRowOf(params, metrics) } : { kind: 'no_signal' }
  }

  const { results, summary } = await runParamSweep({
    combinations: buildCombinations(paramRanges),
    runCombo,
    ...control,
  })
  return {
    subject,
    paramRanges,
    rows: results,
    summary,
    notices: [
      ...(firstReport?.notices.filter(({ kind }) => kind !== 'capitalLost') ?? []),
      ...noticesOf([
        [
          'capitalLost',
          results.length > 0 &&
            results.every(isCapitalLost) &&
            (() => t('scriptStudio.panels.optimizer.allCapitalLost')),
        ],
      ]),
    ],
  }
}

/** The backtest of a walk-forward analysis, whose parts start cold. */
export function sliceBacktestOf(subject: SweepSubject, signal: AbortSignal): BacktestSlice {
  return async (candles: BarColumns, params) => {
    const outcome = await backtest({ ...subject, bars: { ...subject.bars, candles, warmupCount: 0 } }, params, signal)
    if (!outcome.ok) throw new Error(translateScriptMessage(outcome.message))
    return outcome.report
  }
}

function backtest({ code, bars, settings }: SweepSubject, inputOverrides: ParamValues, signal: AbortSignal) {
  return runBacktest({ code, bars, settings, inputOverrides, signal })
}
