// Joins what the page knows to the questions that are sent. It loads with the first of them.
import { buildAgentIndicatorInventory } from '#agent/indicators/indicatorInventory.ts'
import '#agent/actions/workspaceExtras.ts'
import { registerClientResearch, registerIndicators, registerRequestExtra } from '#agent/registry/chartAgentRegistry.ts'
import { hasFeature } from '#agent/service/agentPolicy.ts'
import { collectClientResearch } from './collectClientResearch.ts'
import { watchlistGroupsSummary } from './watchlistGroups.ts'

registerClientResearch(collectClientResearch)

registerIndicators((policy) =>
  buildAgentIndicatorInventory({
    chartStyle: hasFeature(policy, 'chartDisplay'),
    indicatorTemplates: hasFeature(policy, 'memberData'),
  }),
)

registerRequestExtra('member_data.watchlistGroups', ({ policy }) => {
  const watchlistGroups = hasFeature(policy, 'memberData') ? watchlistGroupsSummary() : []
  return watchlistGroups.length > 0 ? { watchlistGroups } : {}
})
