// What a question tells of an optimisation and of its check on unseen bars.
import { scriptObjectKey } from '#agent/asking/entry/entryKeys.ts'
import type { AskAiOptions } from '#agent/asking/entry/AskAiOptions.ts'
import { t } from '#app/i18n/i18n.ts'
import { clipEntryText, normalizeEntryInstrumentId, roundEntryNumber } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { SweepRow } from '#scripts/optimizer/sweep/sweepRows.ts'
import type { Sweep } from '#scripts/optimizer/sweep/sweepStrategy.ts'
import type { WalkForwardResult } from '#scripts/optimizer/walk-forward/WalkForwardResult.ts'
import { warningsForQuestion } from './backtestEntry.ts'
import { buildScriptRef, type AskScriptHandle, type ScriptRef } from './scriptRef.ts'

const MAX = { objectiveLength: 24, top: 5, windows: 8 }

interface AskedOptimization {
  /** Its bars are those of the run, whatever the chart shows by now. */
  sweep: Pick<Sweep, 'subject' | 'notices'>
  /** What the best row is best at. */
  objective?: string
  best: SweepRow
  top?: readonly SweepRow[]
  walkForward?: WalkForwardResult | undefined
}

/** The two groups of figures that the question names. */
export interface WalkForwardSamples {
  inSample: string
  outOfSample: string[]
}

export function buildOptimizationAskPayload({
  ref,
  ...asked
}: AskedOptimization & { ref: AskScriptHandle }): Pick<AskAiOptions, 'data' | 'object'> {
  const script = buildScriptRef(ref.entry)
  const { symbol, timeframe } = asked.sweep.subject.bars
  const instrumentId = normalizeEntryInstrumentId(symbol.instrumentId) ?? symbol.code
  return {
    data: buildOptimizationEntry({ ...asked, script }),
    object: scriptObjectKey(script.ref, instrumentId, timeframe),
  }
}

export function buildOptimizationEntry({
  script,
  sweep: { subject, notices },
  objective,
  best,
  top = [],
  walkForward,
}: AskedOptimization & { script: ScriptRef }): EntryData {
  const { symbol, timeframe } = subject.bars
  const candidates = top.slice(0, MAX.top).map(candidateOf)
  return withoutUndefined({
    kind: 'optimization',
    script,
    instrumentId: normalizeEntryInstrumentId(symbol.instrumentId),
    symbol: { code: symbol.code, market: symbol.market },
    interval: timeframe,
    objective: clipEntryText(objective, MAX.objectiveLength) || undefined,
    best: candidateOf(best),
    top: candidates.length > 0 ? candidates : undefined,
    walkForward: walkForward && walkForward.windows.length > 0 ? describeWalkForward(walkForward) : undefined,
    warnings: warningsForQuestion(notices),
  })
}

export function walkForwardSampleLines(result: WalkForwardResult): WalkForwardSamples | undefined {
  const { windows, aggregatedOOSMetrics, avgSharpeDecay, consistencyScore } = result
  if (windows.length === 0) return undefined
  const seen = windows.reduce((sum, { inSampleMetrics }) => sum + inSampleMetrics.totalReturnPct, 0) / windows.length
  const line = (key: string, value: string) => `${t(`scriptStudio.panels.wf.${key}`)} ${value}`
  return {
    inSample: line('thIsReturn', `${seen.toFixed(2)}%`),
    outOfSample: [
      line('thOosReturn', `${aggregatedOOSMetrics.totalReturnPct.toFixed(2)}%`),
      line('avgDecay', `${(avgSharpeDecay * 100).toFixed(2)}%`),
      line('consistency', `${consistencyScore.toFixed(0)}/100`),
    ],
  }
}

function candidateOf({ params, totalReturnPct, winRate, maxDrawdownPct, sharpeRatio, totalTrades }: SweepRow) {
  return {
    params,
    totalReturnPct: roundEntryNumber(totalReturnPct, 2),
    winRatePct: roundEntryNumber(winRate, 2),
    maxDrawdownPct: roundEntryNumber(maxDrawdownPct, 2),
    sharpe: roundEntryNumber(sharpeRatio, 3),
    totalTrades,
  }
}

function describeWalkForward({ windows, consistencyScore, avgSharpeDecay }: WalkForwardResult) {
  return {
    windows: windows.slice(-MAX.windows).map(({ inSampleMetrics, outOfSampleMetrics, bestParams }) => ({
      isReturnPct: roundEntryNumber(inSampleMetrics.totalReturnPct, 2),
      oosReturnPct: roundEntryNumber(outOfSampleMetrics.totalReturnPct, 2),
      params: bestParams,
    })),
    consistency: roundEntryNumber(consistencyScore, 1),
    avgSharpeDecayPct: roundEntryNumber(avgSharpeDecay * 100, 1),
  }
}
