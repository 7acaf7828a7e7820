import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { ChartOp, ChartOpReceipt } from './ChartOp.ts'
import type { ActionItemResult } from './ActionReceipt.ts'
import type { MemberPayloads } from './memberActions.ts'
import type { PineRunResult, ScriptPayloads } from './scriptActions.ts'

const ACTION_STATES = ['pending', 'applied', 'failed', 'cancelled', 'undone'] as const
export type ActionState = (typeof ACTION_STATES)[number]

/** How far each state lies from the proposal. An action never goes back, so of two reports the further one is newer. */
export const ACTION_PROGRESS: Readonly<Record<ActionState, number>> = {
  pending: 0,
  applied: 1,
  failed: 1,
  cancelled: 1,
  undone: 2,
}

/** Why the agent may act. Only "question" rests on words of the user. */
export type AuthorityBasis = 'question' | 'follow_up' | 'answer_annotation'

export interface ActionAuthority {
  basis: AuthorityBasis
  /** The words of the question that ask for the action. Marks that belong to an answer need none. */
  quote: string
  /** "follow_up_origin" and "negation_hint" are shown beside a waiting action. */
  reasons: string[]
}

/** What an answer proposes to do. */
export interface AgentAction extends ActionPayload {
  type: string
  /** Unique within its turn. */
  id: string
  state: ActionState
  /** The turn's, for an action on the chart. Whoever runs it refuses another one. */
  contextHash: string
  requiresConfirmation: boolean
  /** From then on the action can no longer be confirmed. */
  expiresAt?: string
  /** False when it can't be taken back, although others of its type can. */
  undoable?: boolean
  authority?: ActionAuthority
  /** Where the action works when that is not the context's chart. */
  chartTarget?: Pick<AgentChartContext, 'chartId' | 'instrumentId' | 'interval'>
  itemResults?: ActionItemResult[]
  objectIds?: string[]
  errorCode?: string
  /** What has become of each operation, as the page has reported it. */
  chartOpResults?: ChartOpReceipt[]
  /** What the run of a script has shown, as the page has reported it. */
  pineRunResult?: PineRunResult
}

/** What the action is about. Each type has a field of its own. */
export interface ActionPayload extends MemberPayloads, ScriptPayloads {
  chartOps?: ChartOp[]
  symbolSwitch?: SymbolSwitch
  userDrawingEdit?: UserDrawingEdit
}

/** Another instrument for a chart. */
export interface SymbolSwitch {
  chartId: string
  /** What the chart showed when the answer was written. Absent for a chart that the same answer adds. */
  fromInstrumentId?: string
  toInstrumentId: string
  displaySymbol: string
  name: string
}

/** Changes to drawings that the user has made: one by one, or many of a kind at once. */
export interface UserDrawingEdit {
  chartId: string
  instrumentId: string
  ops?: UserDrawingOp[]
  bulk?: UserDrawingBulk
}

export interface UserDrawingOp {
  drawingId: string
  op: 'remove' | 'update'
  /** The drawing's state when the question was asked. One that has changed since is left alone. */
  rev: string
  type: string
  patch?: DrawingPatch
}

export interface UserDrawingBulk {
  op: 'remove' | 'update'
  scope: 'type' | 'all'
  drawingType?: string
  /** Of "all", these types stay as they are. */
  exceptTypes?: string[]
  patch?: DrawingPatch
  /** How many drawings the agent expects to change. */
  count: number
}

export interface DrawingPatch {
  color?: string
  lineStyle?: string
  lineWidth?: number
  fillColor?: string
  fillOpacity?: number
  extendLeft?: boolean
  extendRight?: boolean
  fontSize?: number
  text?: string
  price?: number
  visible?: boolean
  locked?: boolean
}
