// What a question tells of an optimisation and of its check on unseen bars.
import { scriptObjectKey } from '#agent/asking/entry/entryKeys.ts'
import type { AskAiOptions } from '#agent/asking/entry/AskAiOptions.ts'
import { t } from '#app/i18n/i18n.ts'
import { clipEntryText, normalizeEntryInstrumentId, roundEntryNumber } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { formatParamValue, type ParamRow } from '#scripts/optimizer/inputs/paramRows.ts'
import type { SweepRow } from '#scripts/optimizer/sweep/sweepRows.ts'
import type { Sweep } from '#scripts/optimizer/sweep/sweepStrategy.ts'
import type { WalkForwardResult } from '#scripts/optimizer/walk-forward/WalkForwardResult.ts'
import { chosenWindowsOf } from '#scripts/optimizer/walk-forward/walkForwardScores.ts'
import { hasTooFewTrades } from '#scripts/optimizer/walk-forward/walkForwardVerdict.ts'
import { warningsForQuestion } from './backtestEntry.ts'
import { buildScriptRef, type AskScriptHandle, type ScriptRef } from './scriptRef.ts'

/**
 * `top` keeps the first rows and `windows` keeps the last ones, while `objectiveLength` is handed
 * to `clipEntryText`.
 */
const MAX = { objectiveLength: 24, top: 5, windows: 8 }

interface AskedOptimization {
  /** Its bars are those of the run, whatever the chart shows by now. */
  sweep: Pick<Sweep, 'subject' | 'notices' | 'paramRanges'>
  /** What the best row is best at. */
  objective?: string
  /**
   * Sent on its own, whether or not `top` holds the same row.
   */
  best: SweepRow
  top?: readonly SweepRow[]
  /**
   * Reaches the question only if at least one of its windows counts as chosen.
   */
  walkForward?: WalkForwardResult | undefined
}

/** The two groups of figures that the question names. */
export interface WalkForwardSamples {
  inSample: string
  /**
   * The return comes first. After it stands either the trade count alone or the decay and the
   * consistency.
   */
  outOfSample: string[]
}

export function buildOptimizationAskPayload({
  ref,
  ...asked
}: AskedOptimization & { ref: AskScriptHandle }): Pick<AskAiOptions, 'data' | 'object'> {
  // Under the default policy the source goes along only if the script has no valid cloud id or
  // differs from its saved text, and then only if it is not empty and fits.
  const script = buildScriptRef(ref.entry)
  const { symbol, timeframe } = asked.sweep.subject.bars
  // The object's key needs an instrument in any case, so the plain code steps in here. The entry's
  // own `instrumentId` has no such fallback.
  const instrumentId = normalizeEntryInstrumentId(symbol.instrumentId) ?? symbol.code
  return {
    data: buildOptimizationEntry({ ...asked, script }),
    object: scriptObjectKey(script.ref, instrumentId, timeframe),
  }
}

export function buildOptimizationEntry({
  script,
  sweep: { subject, notices, paramRanges },
  objective,
  best,
  top = [],
  walkForward,
}: AskedOptimization & { script: ScriptRef }): EntryData {
  const { symbol, timeframe } = subject.bars
  // Nothing is sorted here, so `top` must arrive with the rows that matter most in front.
  const candidates = top.slice(0, MAX.top).map((row) => candidateOf(row, paramRanges))
  // An empty objective, an empty `top` and a walk-forward without chosen windows all become
  // undefined, for `withoutUndefined` to take out.
  return withoutUndefined({
    kind: 'optimization',
    script,
    instrumentId: normalizeEntryInstrumentId(symbol.instrumentId),
    symbol: { code: symbol.code, market: symbol.market },
    interval: timeframe,
    objective: clipEntryText(objective, MAX.objectiveLength) || undefined,
    best: candidateOf(best, paramRanges),
    top: candidates.length > 0 ? candidates : undefined,
    walkForward:
      walkForward && chosenWindowsOf(walkForward.windows).length > 0 ? describeWalkForward(walkForward) : undefined,
    warnings: warningsForQuestion(notices),
  })
}

export function walkForwardSampleLines(result: WalkForwardResult): WalkForwardSamples | undefined {
  const { aggregatedOOSMetrics, avgSharpeDecay, consistencyScore } = result
  const windows = chosenWindowsOf(result.windows)
  // Without this return the mean below would be 0 / 0, and the line would read NaN.
  if (windows.length === 0) return undefined
  // A plain mean in which each chosen window weighs the same: returns of 12, 6 and 3 give 21 / 3 =
  // 7, told as "7.00%". The unseen return is not averaged here but read from the aggregated
  // metrics.
  const seen = windows.reduce((sum, { inSampleMetrics }) => sum + inSampleMetrics.totalReturnPct, 0) / windows.length
  // Only the value passes through `withRealMinus`, so a hyphen in the translated label stays as it
  // is.
  const line = (key: string, value: string) => `${t(`scriptStudio.panels.wf.${key}`)} ${withRealMinus(value)}`
  // When there are too few trades, their number takes the place of decay and consistency. The
  // decay is a fraction, so 0.25 is told as "25.00%".
  return {
    inSample: line('thIsReturn', `${seen.toFixed(2)}%`),
    outOfSample: [
      line('thOosReturn', `${aggregatedOOSMetrics.totalReturnPct.toFixed(2)}%`),
      ...(hasTooFewTrades(result)
        ? [line('tradesShort', String(aggregatedOOSMetrics.totalTrades))]
        : [
            line('avgDecay', `${(avgSharpeDecay * 100).toFixed(2)}%`),
            line('consistency', `${consistencyScore.toFixed(0)}/100`),
          ]),
    ],
  }
}

/** Switches and choices are told by the words of the table, since their numbers mean nothing outside a run. */
function candidateOf(
  { params, totalReturnPct, winRate, maxDrawdownPct, sharpeRatio, totalTrades }: SweepRow,
  rows: readonly ParamRow[],
) {
  // Parameters are matched to their rows by title. One without options, or without a row, keeps
  // its raw value, so the result can mix text and numbers.
  const told = Object.entries(params).map(([title, value]) => {
    const hasOptions = rows.find((row) => row.title === title)?.options !== undefined
    return [title, hasOptions ? formatParamValue(rows, title, value) : value]
  })
  // `winRate` is renamed to `winRatePct` without being scaled, so the sweep's row must already
  // hold a percentage.
  return {
    params: Object.fromEntries(told) as Record<string, string | number>,
    totalReturnPct: roundEntryNumber(totalReturnPct, 2),
    winRatePct: roundEntryNumber(winRate, 2),
    maxDrawdownPct: roundEntryNumber(maxDrawdownPct, 2),
    sharpe: roundEntryNumber(sharpeRatio, 3),
    totalTrades,
  }
}

function describeWalkForward(result: WalkForwardResult) {
  const { aggregatedOOSMetrics: unseen, consistencyScore, avgSharpeDecay } = result
  // Windows are filtered before they are cut, so those not chosen take up no place: of 11 chosen
  // ones the last 8 remain. Consistency and decay still come from the whole result, and are left
  // out under the same test as in `walkForwardSampleLines`. Spreading `false` adds no field.
  return {
    outOfSample: {
      totalReturnPct: roundEntryNumber(unseen.totalReturnPct, 2),
      maxDrawdownPct: roundEntryNumber(unseen.maxDrawdownPct, 2),
      totalTrades: unseen.totalTrades,
    },
    windows: chosenWindowsOf(result.windows)
      .slice(-MAX.windows)
      .map(({ inSampleMetrics, outOfSampleMetrics, bestParams }) => ({
        isReturnPct: roundEntryNumber(inSampleMetrics.totalReturnPct, 2),
        oosReturnPct: roundEntryNumber(outOfSampleMetrics.totalReturnPct, 2),
        params: bestParams,
      })),
    ...(!hasTooFewTrades(result) && {
      consistency: roundEntryNumber(consistencyScore, 1),
      avgSharpeDecayPct: roundEntryNumber(avgSharpeDecay * 100, 1),
    }),
  }
}
