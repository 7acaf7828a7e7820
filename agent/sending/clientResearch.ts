// What goes with a question of the chart itself: the results of its analyses, and its indicators.
import { chartAgentRegistry } from '#agent/registry/chartAgentRegistry.ts'
import { hasFeature } from '#agent/service/agentPolicy.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import { RESEARCH_RESULT_KIND_BY_TOOL, type ClientResearchSnapshot } from '#packages/core/agent/clientResearch.ts'
import type { TurnMode, TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const log = createLogger('ClientResearch')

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
      research.tools.some(({ tool, state }) => tool === name && state === 'open') && hasResultsOf(name, research),
  )
}

/** A tool without results of its own only has to be open. */
function hasResultsOf(tool: string, { results }: ClientResearchSnapshot): boolean {
  const kinds: Partial<Record<string, string>> = RESEARCH_RESULT_KIND_BY_TOOL
  return !kinds[tool] || results.some(({ kind }) => kind === kinds[tool])
}

/** For a service that can change the indicators of a chart. */
export function collectIndicatorsForSend(
  mode: TurnMode,
  context: AgentChartContext | null,
  policy: AgentCapabilities | undefined,
): TurnRequest['indicators'] {
  if (mode !== 'auto' || !context || !hasFeature(policy, 'indicatorActions')) return undefined
  return unlessFailing(() => chartAgentRegistry.indicators?.(policy))
}

function collect(context: AgentChartContext): ClientResearchSnapshot | undefined {
  const chartIndex = Number(context.chartId.slice('chart-'.length))
  return unlessFailing(() => chartAgentRegistry.clientResearch?.(chartIndex, context))
}

/** What can't be described must not keep the question from being asked. */
function unlessFailing<Described>(describe: () => Described): Described | undefined {
  try {
    return describe()
  } catch (failure) {
    log.warn('A question goes without a part of what is on the chart', failure)
    return undefined
  }
}
