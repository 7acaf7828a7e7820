/*
 * Opens the agent with a question about an optimisation, either about the best row of a sweep or
 * about the outcome of a walk-forward check. Both exported functions choose a set of parameters
 * and the lines of figures that go with it, then hand them to `ask`. That helper adds the script
 * of the studio and the instrument of the sweep, and builds the payload, so the visible text and
 * the data sent share one script handle.
 */
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { t } from '#app/i18n/i18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { formatParamValue, type ParamValues } from '#scripts/optimizer/inputs/paramRows.ts'
import { mayWin, sweepRowOf, type SweepRow } from '#scripts/optimizer/sweep/sweepRows.ts'
import type { Sweep } from '#scripts/optimizer/sweep/sweepStrategy.ts'
import type { WalkForwardResult } from '#scripts/optimizer/walk-forward/WalkForwardResult.ts'
import { chosenWindowsOf } from '#scripts/optimizer/walk-forward/walkForwardScores.ts'
import { formatFigure, formatPercent, formatSignedPercent } from '#scripts/report/reportFormat.ts'
import { buildOptimizationAskPayload, walkForwardSampleLines } from './optimizationEntry.ts'
import { studioScriptHandle } from './scriptRef.ts'

interface AskedSweep {
  sweep: Sweep
  best: SweepRow
  /**
   * The filter by `mayWin` keeps the order of these rows, so they must arrive already ranked.
   */
  sortedRows: readonly SweepRow[]
  /** Only while it belongs to these rows. */
  walkForward: WalkForwardResult | undefined
}

/** `onDone` takes away what would cover the agent's panel. */
export function askAboutSweep({ sweep, best, sortedRows, walkForward }: AskedSweep, onDone: () => void): void {
  // `as const` keeps the keys as literal types, which `t` can check, where a plain array would
  // widen them to strings.
  const figures = [
    ['scriptStudio.common.returnPct', formatSignedPercent(best.totalReturnPct)],
    ['scriptStudio.panels.optimizer.metricSharpeShort', formatFigure(best.sharpeRatio, 2)],
    ['scriptStudio.common.winRate', formatPercent(best.winRate, 1)],
    ['scriptStudio.panels.optimizer.drawdownShort', formatPercent(best.maxDrawdownPct)],
    ['scriptStudio.common.tradeCount', formatCount(best.totalTrades)],
  ] as const
  // Stays undefined without a walk-forward result or without sample lines; the question then shows
  // the sweep's own figures alone.
  const unseen = walkForward && walkForwardSampleLines(walkForward)?.outOfSample
  ask({
    params: best.params,
    valueText: (title, value) => formatParamValue(sweep.paramRanges, title, value),
    samples: [...figures.map(([key, value]) => `${t(key)} ${value}`), ...(unseen ?? [])],
    payload: { sweep, best, top: sortedRows.filter(mayWin), walkForward },
    onDone,
  })
}

export function askAboutWalkForward(sweep: Sweep, result: WalkForwardResult, onDone: () => void): void {
  // The latest chosen window supplies the parameters, and its in-sample metrics become the `best`
  // row of the payload.
  const last = chosenWindowsOf(result.windows).at(-1)
  const samples = walkForwardSampleLines(result)
  // Without a chosen window or sample lines nothing opens, and `onDone` is not passed on to
  // anyone.
  if (!last || !samples) return
  ask({
    params: last.bestParams,
    valueText: (_title, value) => String(value),
    samples: [samples.inSample, ...samples.outOfSample],
    payload: { sweep, best: sweepRowOf(last.bestParams, last.inSampleMetrics), walkForward: result },
    onDone,
  })
}

function ask({
  params,
  valueText,
  samples,
  payload,
  onDone,
}: {
  params: ParamValues
  valueText: (title: string, value: number) => string
  samples: string[]
  /**
   * `ref` is left out because `ask` reads it itself.
   */
  payload: Omit<Parameters<typeof buildOptimizationAskPayload>[0], 'ref'>
  onDone: () => void
}): void {
  // Read once, so the label, the mentions and the payload describe the same script even if the
  // editor changes later.
  const ref = studioScriptHandle()
  const { symbol } = payload.sweep.subject.bars
  const separator = t('askAi.value.itemSeparator')
  openAskAi({
    scene: 'backtest.optimize',
    values: {
      strategy: ref.label,
      best: Object.entries(params)
        .map(([title, value]) => `${title}=${valueText(title, value)}`)
        .join(separator),
      samples: samples.join(separator),
    },
    mentions: [...ref.mentions, ...(instrumentMentionFor(symbol)?.mentions ?? [])],
    targetSymbol: symbol,
    targetChartIndex: 0,
    ...buildOptimizationAskPayload({ ...payload, ref }),
    onDone,
  })
}
