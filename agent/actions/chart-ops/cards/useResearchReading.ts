/*
 * Offers a button that hands the opened analyses of a turn to the agent. The hook first finds out
 * which of them are still shown on the turn's chart, then polls until research collected from that
 * chart covers them. Until then the button is there but disabled, with a label that says so. A
 * click makes that chart the active one before readResearch runs.
 */
import { use, useEffect, useState } from 'react'
import type { CardButton } from '#agent/actions/cards/CardButton.ts'
import { chartIndexOfAction, instrumentOfAction } from '#agent/actions/chart-ops/actionChart.ts'
import { ActionRunnerContext } from '#agent/actions/running/ActionRunnerContext.ts'
import { currentAgentChartContext } from '#agent/asking/charts/agentChartContext.ts'
import { collectClientResearch } from '#agent/research/collectClientResearch.ts'
import { clientResearchCovers } from '#agent/sending/clientResearch.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { isAnalysisShown } from '#state/analyses/analysisEntries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

const CHECK_MS = 500

/**
 * The button that lets the agent read the analyses that it has opened, once they have results. It goes with the analyses,
 * and while their chart shows another instrument.
 */
export function useResearchReading(turn: Turn, opened: readonly string[], blocked: boolean): CardButton | undefined {
  const { t } = useI18n()
  const readResearch = use(ActionRunnerContext)?.readResearch
  const chartIndex = chartIndexOfAction(turn)
  // The selector joins the names into one string, because strings compare by value. A new array
  // from each call would look like a change of the store every time.
  const toolNames = useAppStore((workspace) => {
    const isShown = chartSeriesOf(workspace, chartIndex)?.instrumentId === lowerText(instrumentOfAction(turn))
    return isShown ? opened.filter((tool) => isAnalysisShown(tool, workspace)).join(' ') : ''
  })
  const isReady = useHasResults(chartIndex, toolNames)
  // An empty string means that none of the analyses is left to read.
  if (!toolNames || !readResearch) return undefined
  return {
    label: t(isReady ? 'chartAgent.research.readAndContinue' : 'chartAgent.research.readComputing'),
    disabled: blocked || !isReady,
    onClick() {
      // A question is about the active chart.
      useAppStore.getState().setActiveChartIndex(chartIndex)
      readResearch(turn, toolNames.split(' '))
    },
  }
}

/**
 * Polls while there are tools to wait for, and stops for good at the first yes: isReady then keeps
 * the effect from starting another timer.
 */
function useHasResults(chartIndex: number, toolNames: string): boolean {
  const [isReady, setReady] = useState(false)
  useEffect(() => {
    if (isReady || !toolNames) return undefined
    const check = () => {
      // The context is built as if the turn's chart were the active one, without changing which
      // chart the user has active.
      const context = currentAgentChartContext({ ...useAppStore.getState(), activeChartIndex: chartIndex })
      const research = collectClientResearch(chartIndex, context)
      setReady(clientResearchCovers(research, toolNames.split(' ')))
    }
    const timer = setInterval(check, CHECK_MS)
    return () => clearInterval(timer)
  }, [chartIndex, toolNames, isReady])
  return isReady
}
