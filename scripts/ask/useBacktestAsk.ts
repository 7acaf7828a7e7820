/*
 * Turns the backtest on show into a question for the agent. The hook works out the context of
 * symbol and timeframe while rendering, and that context decides both whether asking is offered
 * and whether `ask` does anything. The script is read only when `ask` is called. The wording, the
 * mentions and the data then all go into one call that opens the agent.
 */
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import type { BacktestStatistics } from '#pine/backtest/BacktestResult.ts'
import type { ZeroTradeDiagnosis } from '#scripts/report/curves/buildZeroTradeDiagnosis.ts'
import { formatFigure, formatPercent, formatSignedPercent, reportFormatFor } from '#scripts/report/reportFormat.ts'
import type { BacktestWindowAnalysis } from '#scripts/report/window/sliceBacktestResult.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { useIsBacktestOutdated } from '#scripts/studio/run/studioRunStore.ts'
import { backtestContextOf, buildBacktestAskPayload } from './backtestEntry.ts'
import { studioScriptHandle } from './scriptRef.ts'

type BacktestScene = 'backtest.summary' | 'backtest.zeroTrades'

interface BacktestAsk {
  /** The agent knows the instrument of the result. */
  available: boolean
  /** The result is of the script, the chart and the settings that the studio holds now. */
  current: boolean
  ask: (scene: BacktestScene) => void
}

/** Asks about the studio's backtest, as far as the report's window shows it. */
export function useBacktestAsk(
  result: BacktestReport,
  view: BacktestWindowAnalysis,
  zeroTrade?: ZeroTradeDiagnosis,
): BacktestAsk {
  const timeframeLabel = useTimeframeLabel()
  const isOutdated = useIsBacktestOutdated()
  const context = backtestContextOf(result, timeframeLabel(result.timeframe))
  return {
    available: context !== undefined,
    current: !isOutdated,
    ask(scene) {
      // The zero-trade scene has nothing to tell without a diagnosis, so the call ends silently,
      // as it does for an unknown instrument.
      if (!context || (scene === 'backtest.zeroTrades' && !zeroTrade)) return
      // Read from the store at the time of the call, so the question has the editor's present text
      // even if nothing has rendered since.
      const ref = studioScriptHandle()
      const isSummary = scene === 'backtest.summary'
      openAskAi({
        scene,
        values: {
          strategy: ref.label,
          symbol: context.symbol.label,
          timeframe: context.timeframe,
          ...(isSummary && describe(view.metrics)),
        },
        mentions: [...ref.mentions, ...context.symbol.mentions],
        targetSymbol: result.symbol,
        targetChartIndex: 0,
        ...buildBacktestAskPayload({
          focus: isSummary ? 'summary' : 'zero_trades',
          result: shownPartOf(result, view),
          ref,
          context,
          metrics: view.metrics,
          shownTrades: view.trades,
          zeroTrade,
        }),
      })
    },
  }
}

/** The result with the dates of the window, so that they fit the figures that the question names. */
function shownPartOf(result: BacktestReport, { startIndex, endIndex }: BacktestWindowAnalysis): BacktestReport {
  const { time } = result.candles
  // `endIndex` is inclusive: with 500 bars the full window runs from 0 to 499, and the result goes
  // out untouched.
  if (startIndex === 0 && endIndex === result.equity.length - 1) return result
  const { fullTime } = reportFormatFor(result.symbol, result.timeframe)
  // Both ends count, so a window from 100 to 149 has 50 bars.
  const dataMeta = {
    ...result.dataMeta,
    effectiveStartDate: fullTime(time[startIndex]!),
    effectiveEndDate: fullTime(time[endIndex]!),
    loadedBarCount: endIndex - startIndex + 1,
  }
  // Only the dates and the bar count are narrowed. Candles, equity and trades stay those of the
  // whole run, and the window's own metrics and trades travel beside them.
  return { ...result, dataMeta }
}

function describe({ totalReturnPct, maxDrawdownPct, winRate, totalTrades, profitFactor }: BacktestStatistics) {
  return {
    returnRate: formatSignedPercent(totalReturnPct),
    maxDrawdown: formatPercent(maxDrawdownPct),
    winRate: formatPercent(winRate, 1),
    trades: String(totalTrades),
    profitFactor: formatFigure(profitFactor, 2),
  }
}
