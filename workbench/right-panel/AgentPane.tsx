import { ChartAgentPanel } from '#agent/panel/ChartAgentPanel.tsx'
import { showChart } from './rightPanelCommands.ts'

/** In a narrow window the agent covers the chart, and gives way while the user chooses bars there. */
export function AgentPane() {
  return <ChartAgentPanel onOpenChart={showChart} />
}
