// What a change is about, in the words of the classifier: "alert" for all that it calls "alert.add", "alert.remove" and so on.
import type { ActionKind, RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { ToolName } from '#local-services/operations/agent/tools/agentTools.ts'
import type { ActionPayload } from '#packages/core/agent/actions/AgentAction.ts'
import type { ChartOpKind } from '#packages/core/agent/actions/ChartOp.ts'

const GROUPS = ['indicator', 'draw', 'alert', 'watch', 'chart', 'settings'] as const
export type ChangeGroup = (typeof GROUPS)[number]

/** The group of a kind such as "alert.add". Undefined for what has none, such as "undo". */
export function groupOfKind(kind: string): ChangeGroup | undefined {
  return GROUPS.find((group) => group === kind.split('.')[0])
}

const KINDS: Record<ChangeGroup, readonly ActionKind[]> = {
  indicator: [
    'addIndicator',
    'setIndicator',
    'removeIndicator',
    'hideIndicator',
    'removeIndicators',
    'hideIndicators',
    'showIndicators',
  ],
  draw: ['draw', 'drawLevels', 'moveDrawing', 'setDrawings', 'removeDrawings', 'hideDrawings', 'showDrawings'],
  alert: ['alert', 'moveAlert', 'removeAlerts', 'pauseAlerts', 'resumeAlerts'],
  watch: [
    'watch',
    'unwatch',
    'reorder',
    'createGroup',
    'renameGroup',
    'deleteGroup',
    'clearGroup',
    'deleteGroups',
    'clearWatchlist',
  ],
  chart: [
    'show',
    'timeframe',
    'type',
    'scale',
    'volume',
    'display',
    'view',
    'grid',
    'addChart',
    'closeCharts',
    'keepCharts',
  ],
  settings: ['theme', 'priceColors', 'newCharts'],
}

/** The group of what a typed request asks for. */
export function groupOfRequest({ kind }: Pick<RequestedAction, 'kind'>): ChangeGroup | undefined {
  return GROUPS.find((group) => KINDS[group].includes(kind))
}

/** How a chart is drawn counts both as its display and as a setting. */
const OPERATIONS: { [Kind in ChartOpKind]?: readonly ChangeGroup[] } = {
  indicator: ['indicator'],
  indicator_clear: ['indicator'],
  indicator_note: ['indicator'],
  template: ['indicator'],
  draw: ['draw'],
  erase: ['draw'],
  view: ['chart'],
  layout: ['chart'],
  display: ['chart', 'settings'],
}
const PAYLOADS: { [Field in keyof ActionPayload]?: readonly ChangeGroup[] } = {
  symbolSwitch: ['chart'],
  userDrawingEdit: ['draw'],
  drawingComposition: ['draw'],
  alertProposal: ['alert'],
  alertChange: ['alert'],
  watchlistChange: ['watch'],
  watchlistGroupChange: ['watch'],
  watchlistReorder: ['watch'],
  settingsChange: ['settings'],
}

/** Undefined for a change that may be asked for in words of several groups, such as a replay or a script. */
export function groupsOfChange(payload: ActionPayload): readonly ChangeGroup[] | undefined {
  const { chartOps: [operation] = [] } = payload
  if (operation) return OPERATIONS[operation.kind]
  const field = Object.keys(payload)[0] as keyof ActionPayload
  return PAYLOADS[field]
}

/** What was wanted by a call that was refused. */
export const GROUPS_OF_TOOLS: { [Name in ToolName]?: readonly ChangeGroup[] } = {
  set_chart_indicator: ['indicator'],
  apply_indicator_template: ['indicator'],
  annotate_indicator: ['indicator'],
  draw_on_chart: ['draw'],
  erase_chart_drawings: ['draw'],
  edit_member_drawings: ['draw'],
  manage_drawing_composition: ['draw'],
  create_price_alert: ['alert'],
  manage_alert: ['alert'],
  change_watchlist: ['watch'],
  manage_watchlist_group: ['watch'],
  reorder_watchlist: ['watch'],
  set_chart_view: ['chart'],
  set_workspace: ['chart'],
  switch_chart_symbol: ['chart'],
}
