import { z } from 'zod'
import type { CitedResearchResult } from '#packages/core/agent/clientResearch.ts'
import { defineTool, ToolRefusal } from './AgentTool.ts'

interface ChartAnalyses {
  instrumentId: string
  interval: string
  results: CitedResearchResult[]
}

/**
 * The analyses that the user has switched on depend on the user's settings, so the page's results are the ones that the
 * chart shows. For patterns and levels there is the service's own report.
 */
export const readChartAnalyses = defineTool({
  purpose:
    "What the analyses that the user has switched on show on the chart, as the user's page computed them: ChanLun, smart " +
    'money, Dow theory, main force, resonance of indicators, divergences and the volume profile.',
  args: z.object({}),
  gives: 'clientResearch',
  hasOthersWords: false,
  // The evidence doesn't say which chart it is about.
  digest: (data: ChartAnalyses) => data,
  run(_, reading) {
    const { clientResearch } = reading.request
    const results = (clientResearch?.results ?? [])
      .filter(({ kind }) => kind !== 'patterns')
      .map((result): CitedResearchResult => ({ ...result, id: reading.newEvidenceId() }))
    if (!clientResearch || results.length === 0) {
      throw new ToolRefusal('no_open_analysis', 'No analysis is open on the chart.')
    }
    const { instrumentId, interval } = clientResearch
    return { data: { instrumentId, interval, results }, evidence: results }
  },
})
