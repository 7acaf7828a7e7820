import { useMemo } from 'react'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { withoutDefaults } from './inputs/applyParamToScript.ts'
import { readParamRows, type ParamRow } from './inputs/paramRows.ts'
import { useOptimizerStore, type OptimizerState } from './optimizerStore.ts'
import { pickBestRow, sortRows, type SweepRow } from './sweep/sweepRows.ts'
import type { SweepSubject } from './sweep/sweepStrategy.ts'

/** What the dialog shows, given what the studio holds now. */
export function useScriptOptimizer(subject: SweepSubject) {
  const state = useOptimizerStore()
  const { sweep, walkForward, running, sortKey, sortAsc } = state
  const sortedResults = useMemo(() => sortRows(sweep?.rows ?? [], sortKey, sortAsc), [sweep, sortKey, sortAsc])
  const bestResult = useMemo(() => pickBestRow(sweep?.rows ?? []), [sweep])
  const isBestTested = useMemo(
    () => !!walkForward && !!bestResult && hasTested(walkForward, bestResult),
    [walkForward, bestResult],
  )
  // It used the script's own switches and choices, so that only its numbers may have changed since.
  const wfCurrent =
    walkForward !== undefined &&
    walkForward.sweep === sweep &&
    isSameSubject(walkForward.subject, subject, walkForward.numbers)
  return {
    ...state,
    parsed: state.parsedScript !== undefined,
    isOptimizing: running?.kind === 'sweep',
    optimizationProgress: running?.kind === 'sweep' ? running.percent : 0,
    runSummary: sweep?.summary,
    sortedResults,
    bestResult,
    optimizationCurrent: sweep !== undefined && isSameSubject(sweep.subject, subject, sweep.paramRanges),
    wfResult: walkForward?.result,
    wfRunning: running?.kind === 'walkForward',
    wfProgress: running?.kind === 'walkForward' ? running.percent : 0,
    wfCurrent,
    /** The report, if it says how the best values do on unseen bars. */
    wfOfBest: wfCurrent && isBestTested ? walkForward.result : undefined,
  }
}

/** Whether the analysis varied the same numbers in the same ranges, with the best row's switches and choices. */
export function hasTested(
  { subject, numbers, sweep }: NonNullable<OptimizerState['walkForward']>,
  best: Pick<SweepRow, 'params'>,
): boolean {
  const ownRows = readParamRows(subject.code) ?? []
  const hasOwnChoice = (row: ParamRow) =>
    ownRows.some((own) => own.title === row.title && own.options && own.defaultValue === best.params[row.title])
  return (
    isSameJson(
      numbers,
      sweep.paramRanges.filter((row) => !row.options),
    ) && sweep.paramRanges.every((row) => !row.options || hasOwnChoice(row))
  )
}

/** The defaults of the inputs that were varied have no part in the results, and change when the best ones are applied. */
function isSameSubject(a: SweepSubject, b: SweepSubject, varied: readonly ParamRow[]): boolean {
  if (!isSameJson(outlineOf(a), outlineOf(b))) return false
  return a.code === b.code || withoutDefaults(a.code, varied) === withoutDefaults(b.code, varied)
}

/** Each run in the studio loads its bars anew, so equal bars are not the same object. */
function outlineOf({ settings, bars: { symbol, timeframe, adjustment, warmupCount, candles } }: SweepSubject) {
  const ends = [candles.time[0], candles.close[0], candles.time.at(-1), candles.close.at(-1)]
  return [settings, symbol.market, symbol.code, timeframe, adjustment, warmupCount, candles.length, ends]
}
