/*
 * Collects the instrument and interval of each chart in the grid and checks them against the
 * context of the question. The grid is walked by chart index, charts without a valid series are
 * left out, and the whole snapshot is dropped if the asking chart does not match.
 */
import { isAgentChartContext, type AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { AgentLayout } from '#packages/core/agent/workspaceState.ts'
import { isWhole } from '#packages/core/wire/contract.ts'
import { cutText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'

const MAX_SIDE = 3
const MAX_NAME_LENGTH = 40

type Pane = AgentLayout['panes'][number]

/**
 * What the charts of the grid show, as it travels with a question. Undefined when the question's own chart is not among
 * them as the context has it.
 */
export function agentLayoutSnapshot(
  workspace: AppState,
  context: AgentChartContext | null | undefined,
): AgentLayout | undefined {
  const { rows, cols } = workspace.chartLayout
  // Both sides must be whole numbers from 1 to 3, which caps the panes at 9.
  if (!context || ![rows, cols].every((side) => isWhole(side, 1) && side <= MAX_SIDE)) return undefined
  const panes = Array.from({ length: rows * cols }, (_, index) => paneOf(workspace, index)).filter((pane) => !!pane)
  const own = panes.find(({ chartId }) => chartId === context.chartId)
  // The workspace may show another instrument or interval than the context names; a snapshot that
  // contradicts the question is not sent.
  if (!own || own.instrumentId !== context.instrumentId || own.interval !== context.interval) return undefined
  return { rows, cols, activeChartId: context.chartId, panes }
}

function paneOf(workspace: AppState, chartIndex: number): Pane | undefined {
  const chartId = chartIdOf(chartIndex)
  const series = chartSeriesOf(workspace, chartIndex)
  // The same check as for a full context is applied here. A pane has no visible range of its own,
  // so a fixed, ascending pair fills those fields.
  if (!series || !isAgentChartContext({ ...series, chartId, visibleFromMs: 1, visibleToMs: 2 })) return undefined
  const name = cutText(trimmedText(followedStock(workspace, chartIndex)?.name), MAX_NAME_LENGTH) || undefined
  return withoutUndefined({ chartId, ...series, name })
}
