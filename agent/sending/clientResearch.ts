// The results of the page's own analyses, as they go with a question.
import { chartAgentRegistry } from '#agent/registry/chartAgentRegistry.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { ClientResearchSnapshot, TurnMode } from '#packages/core/agent/TurnRequest.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const log = createLogger('ClientResearch')

/** The kind of result that each tool gives. */
const RESULT_KINDS: Record<string, string> = {
  CHANLUN: 'chanlun',
  SMC: 'smc',
  DOW_THEORY: 'dow_theory',
  MAIN_FORCE: 'main_force',
  RESONANCE: 'resonance',
  DIVERGENCE_PANEL: 'divergence',
  VOLUME_PROFILE: 'volume_profile',
  PATTERNS: 'patterns',
}

/** During a replay nothing is collected: the analyses may have seen bars that the agent must not know. */
export function collectClientResearchForSend(
  mode: TurnMode,
  context: AgentChartContext | null,
  policy: AgentCapabilities | undefined,
): ClientResearchSnapshot | undefined {
  if (mode !== 'auto' || !context || !policy?.enabled || context.replayCutoffMs !== undefined) return undefined
  const research = collect(context)
  // A service that names no oldest version of the page is too old to know the patterns.
  if (!research || policy.minClientVersion) return research?.tools.length ? research : undefined
  return { ...research, tools: research.tools.filter(({ tool }) => tool !== 'PATTERNS') }
}

/** Whether the results are there that a question asks about. */
export function clientResearchCovers(research: ClientResearchSnapshot | undefined, tools: string[]): boolean {
  if (!research || tools.length === 0) return false
  return tools.every(
    (name) =>
      research.tools.some(({ tool, state }) => tool === name && state === 'open') &&
      (!RESULT_KINDS[name] || research.results.some(({ kind }) => kind === RESULT_KINDS[name])),
  )
}

/** An analysis that fails must not keep the question from being asked. */
function collect(context: AgentChartContext): ClientResearchSnapshot | undefined {
  const chartIndex = Number(context.chartId.slice('chart-'.length))
  try {
    return chartAgentRegistry.clientResearch?.(chartIndex, context)
  } catch (failure) {
    log.warn('The analyses of the chart could not be collected', failure)
    return undefined
  }
}
