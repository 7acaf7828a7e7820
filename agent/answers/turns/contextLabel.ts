import { barTimeText, instrumentNameOf } from '#agent/answers/answerInstrument.ts'
import { selectionRangeLabelKey } from '#agent/asking/data/agentTimes.ts'
import { analysisEvidenceOf } from '#agent/registry/chartAgentRegistry.ts'
import { t } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { instrumentDisplayTitle } from '#market-data/instruments/instrumentNames.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { ResearchTarget, Turn } from '#packages/core/agent/Turn.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** Evidence that is worked out from an instrument's bars, and so stands for a chart when it names that one's instrument. */
const KINDS_FROM_BARS = [
  'indicator_values',
  'multi_timeframe_summary',
  'structure_analysis',
  'strategy_backtest',
  'reference',
]

/** Names the chart that an answer is about. Nothing when it is about something else than what the chart has shown. */
export function boundChartLabel(turn: Turn): string | undefined {
  const target = turn.researchResults?.find(({ target: { source } }) => source === 'current_chart')?.target
  return turn.context && showsChartBinding(turn) ? contextLabel(turn.context, target) : undefined
}

function showsChartBinding(turn: Turn): boolean {
  const { mode, context, action, pineDraft, clientResearch = [], researchResults = [] } = turn
  if (mode !== 'auto' || action || pineDraft || clientResearch.length > 0) return true
  const instrumentId = context?.instrumentId.toLowerCase()
  return (
    researchResults.some(({ target }) => target.source === 'current_chart') ||
    analysisEvidenceOf(turn).some(
      (item) =>
        KINDS_FROM_BARS.includes(item.kind) &&
        'instrumentId' in item &&
        item.instrumentId?.toLowerCase() === instrumentId,
    )
  )
}

/** Names the chart that a question was about, with the bars that were chosen: "ETH/USDT 4h". */
export function contextLabel(context: AgentChartContext, target?: ResearchTarget): string {
  const { instrumentId, interval, adjustment, selectedRange } = context
  const chart = t('chartAgent.binding', {
    symbol: instrumentLabel(instrumentId, target),
    interval: translateTimeframeLabel(interval, t),
  })
  // Forward-adjusted prices are what a chart shows unless its reader has chosen otherwise.
  const isShare = instrumentId.includes('stock')
  const adjusted =
    adjustment === 'hfq'
      ? t('chartAgent.backAdjusted')
      : adjustment === 'raw' && isShare
        ? t('chartAgent.evidence.adjustment.raw')
        : ''
  if (!selectedRange) return [chart, adjusted].filter(Boolean).join(' · ')
  const range = t(selectionRangeLabelKey(), {
    from: barTimeText(selectedRange.fromMs, interval, instrumentId),
    to: barTimeText(selectedRange.toMs, interval, instrumentId),
  })
  return [chart, adjusted, range].filter(Boolean).join(' · ')
}

/** The instrument as the page knows it, or else as the answer calls it. */
function instrumentLabel(instrumentId: string, target: ResearchTarget | undefined): string {
  const { chartSessions } = useAppStore.getState()
  const shown = Object.values(chartSessions).find(({ symbol }) => symbol?.instrumentId === instrumentId)?.symbol
  if (shown) return instrumentDisplayTitle(shown).title
  return target?.name || instrumentNameOf(instrumentId)
}
