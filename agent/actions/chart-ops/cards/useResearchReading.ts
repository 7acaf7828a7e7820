import { use, useEffect, useState } from 'react'
import type { CardButton } from '#agent/actions/cards/CardButton.ts'
import { chartIndexOfAction } from '#agent/actions/chart-ops/actionChart.ts'
import { ActionRunnerContext } from '#agent/actions/running/ActionRunnerContext.ts'
import { collectClientResearch } from '#agent/research/collectClientResearch.ts'
import { clientResearchCovers } from '#agent/sending/clientResearch.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'

const CHECK_MS = 500

/** The button that lets the agent read the analyses that it has opened, once they have results. */
export function useResearchReading(turn: Turn, tools: readonly string[], blocked: boolean): CardButton | undefined {
  const { t } = useI18n()
  const readResearch = use(ActionRunnerContext)?.readResearch
  const isReady = useHasResults(turn, tools)
  if (tools.length === 0 || !readResearch) return undefined
  return {
    label: t(isReady ? 'chartAgent.research.readAndContinue' : 'chartAgent.research.readComputing'),
    disabled: blocked || !isReady,
    onClick: () => readResearch(turn, [...tools]),
  }
}

function useHasResults(turn: Turn, tools: readonly string[]): boolean {
  const [isReady, setReady] = useState(false)
  const toolNames = tools.join(' ')
  useEffect(() => {
    if (isReady || !toolNames) return undefined
    const check = () => {
      const research = collectClientResearch(chartIndexOfAction(turn), turn.context ?? undefined)
      setReady(clientResearchCovers(research, toolNames.split(' ')))
    }
    const timer = setInterval(check, CHECK_MS)
    return () => clearInterval(timer)
  }, [turn, toolNames, isReady])
  return isReady
}
