// What a question tells of the workspace, so that its answer can propose changes to what is there.
import { agentPanels } from '#agent/actions/chart-ops/workspace/panels.ts'
import { agentReplayCutoff } from '#agent/asking/charts/agentChartState.ts'
import { agentLayoutSnapshot } from '#agent/chart-layer/agentLayoutSnapshot.ts'
import { registerRequestExtra, type RequestExtraInput } from '#agent/registry/chartAgentRegistry.ts'
import { hasFeature } from '#agent/service/agentPolicy.ts'
import { drawingsOfChart } from '#chart/host/linking/mountedCharts.ts'
import { DISPLAY_SWITCHES, type AgentChartDisplay, type AgentReplay } from '#packages/core/agent/workspaceState.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useDrawingTemplatesStore } from '#state/drawings/DrawingTemplatesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { clientSettingsSnapshot } from './settings/clientSettings.ts'
import { userDrawingsSnapshot } from './drawing-edits/userDrawings.ts'

/**
 * Keeps the request small for a user with many compositions: of 120, the 20 that were updated
 * longest ago are left out.
 */
const MAX_COMPOSITIONS = 100

registerRequestExtra('member_data.userDrawings', ({ policy, request, off }) => {
  const { context, mode } = request
  // An empty object adds nothing to the request. The check of the context also has to come before
  // its chartId is read below.
  if (!hasFeature(policy, 'memberData') || mode !== 'auto' || !context || off.has('drawings')) return {}
  // A chart without any says so. Of one that isn't open, nobody knows.
  const drawings = drawingsOfChart(Number(context.chartId.slice('chart-'.length)))?.getDrawingRecords()
  // An empty list is truthy and still goes to the snapshot, so "no drawings" can be told.
  // Undefined, for a chart that isn't open, ends at the next check.
  const userDrawings = drawings && userDrawingsSnapshot(context, drawings)
  if (!userDrawings) return {}
  // Without a limit in the policy, a request of whatever size passes.
  const maxBytes = policy?.inputLimits?.maxRequestBytes ?? Infinity
  // Measures the request together with the drawings. Above the limit they are left out as a whole,
  // not shortened, so the answer never takes a part for all of them.
  return jsonBytes({ ...request, userDrawings }) <= maxBytes ? { userDrawings } : {}
})

registerRequestExtra('member_actions.clientSettings', ({ policy, request }) => {
  if (!hasFeature(policy, 'memberData') || request.mode !== 'auto') return {}
  return { clientSettings: clientSettingsSnapshot() }
})

registerRequestExtra('member_actions.drawingCompositions', ({ policy, request }) => {
  if (!hasFeature(policy, 'memberData') || request.mode !== 'auto') return {}
  const { compositions } = useDrawingTemplatesStore.getState()
  if (compositions.length === 0) return {}
  // toSorted makes a copy, as sorting in place would reorder the array that the store holds.
  const newest = compositions.toSorted((a, b) => b.updatedAt - a.updatedAt).slice(0, MAX_COMPOSITIONS)
  // Only the number of drawings goes along, not the drawings themselves.
  return { drawingCompositions: newest.map(({ id, name, drawings }) => ({ id, name, count: drawings.length })) }
})

registerRequestExtra('t78.chartDisplay', (input) =>
  hasFeature(input.policy, 'chartDisplay') && canChangeCharts(input) ? { chartDisplay: describeDisplay() } : {},
)

registerRequestExtra('t78.layout', (input) => {
  if (!hasFeature(input.policy, 'multiChart') || !canChangeCharts(input)) return {}
  const layout = agentLayoutSnapshot(useAppStore.getState(), input.request.context)
  // A single chart has no layout worth telling: 1 × 1 is left out, 1 × 2 is sent.
  return layout && layout.rows * layout.cols > 1 ? { layout } : {}
})

// Depends on no feature of the policy, unlike the display and the layout.
registerRequestExtra('t78.customTimeframes', (input) => {
  const { customTimeframes } = useAppStore.getState()
  if (!canChangeCharts(input) || customTimeframes.length === 0) return {}
  return { customTimeframes: customTimeframes.map(({ id, label }) => ({ id, label })) }
})

registerRequestExtra('t78.replay', (input) => {
  const replay = canChangeCharts(input) ? describeReplay() : undefined
  return replay ? { replay } : {}
})

/**
 * The common condition of the chart extras. It also admits 'mark_key_levels', while the extras on
 * drawings, settings and compositions want 'auto'.
 */
function canChangeCharts({ request: { context, mode } }: RequestExtraInput): boolean {
  return context !== null && (mode === 'auto' || mode === 'mark_key_levels')
}

/**
 * Joins the settings of the workspace with the magnet, which the drawings store keeps. The
 * switches are picked by DISPLAY_SWITCHES, so each name there has to be a key of the chart
 * settings too.
 */
function describeDisplay(): AgentChartDisplay {
  const { chartSettings } = useAppStore.getState()
  return {
    chartType: chartSettings.chartType,
    scale: chartSettings.scaleType,
    volumePane: chartSettings.showVolume,
    magnet: useDrawingsStore.getState().magnetMode,
    switches: Object.fromEntries(DISPLAY_SWITCHES.map((name) => [name, chartSettings[name]])),
    panels: agentPanels().map(({ id }) => id),
  }
}

/**
 * Undefined outside of replay, which keeps the whole field out of the request. A missing or
 * negative chart index counts as the first chart, 0, and a cutoff of null becomes undefined, so
 * that cursorMs is dropped rather than sent empty.
 */
function describeReplay(): AgentReplay | undefined {
  const workspace = useAppStore.getState()
  if (!workspace.replayMode) return undefined
  return withoutUndefined({
    chartId: chartIdOf(Math.max(0, workspace.replayChartIndex ?? 0)),
    cursorMs: agentReplayCutoff(workspace) ?? undefined,
    speed: workspace.replaySpeed,
  })
}
