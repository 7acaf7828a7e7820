import { useMemo } from 'react'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { useOptimizerStore } from './optimizerStore.ts'
import { pickBestRow, sortRows } from './sweep/sweepRows.ts'
import type { SweepSubject } from './sweep/sweepStrategy.ts'

/** What the dialog shows, given what the studio holds now. */
export function useScriptOptimizer(subject: SweepSubject) {
  const state = useOptimizerStore()
  const { sweep, walkForward, running, sortKey, sortAsc } = state
  const sortedResults = useMemo(() => sortRows(sweep?.rows ?? [], sortKey, sortAsc), [sweep, sortKey, sortAsc])
  const bestResult = useMemo(() => pickBestRow(sweep?.rows ?? []), [sweep])
  return {
    ...state,
    parsed: state.parsedScript !== undefined,
    isOptimizing: running?.kind === 'sweep',
    optimizationProgress: running?.kind === 'sweep' ? running.percent : 0,
    runSummary: sweep?.summary,
    sortedResults,
    bestResult,
    optimizationCurrent: sweep !== undefined && isSameSubject(sweep.subject, subject),
    wfResult: walkForward?.result,
    wfRunning: running?.kind === 'walkForward',
    wfProgress: running?.kind === 'walkForward' ? running.percent : 0,
    wfCurrent: walkForward !== undefined && walkForward.sweep === sweep && isSameSubject(walkForward.subject, subject),
  }
}

function isSameSubject(a: SweepSubject, b: SweepSubject): boolean {
  return a.code === b.code && isSameJson(outlineOf(a), outlineOf(b))
}

/** Each run in the studio loads its bars anew, so equal bars are not the same object. */
function outlineOf({ settings, bars: { symbol, timeframe, adjustment, warmupCount, candles } }: SweepSubject) {
  const ends = [candles.time[0], candles.close[0], candles.time.at(-1), candles.close.at(-1)]
  return [settings, symbol.market, symbol.code, timeframe, adjustment, warmupCount, candles.length, ends]
}
