import type { AgentChartContext } from './AgentChartContext.ts'

export const ACTION_STATES = ['pending', 'applied', 'failed', 'cancelled', 'undone'] as const
export type ActionState = (typeof ACTION_STATES)[number]

/** What an answer proposes to do. The field that holds its payload depends on the type. */
export interface AgentAction {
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
  /** Why the agent may act, with the user's words that asked for it. */
  authority?: { basis: string; quote: string; reasons: string[] }
  /** Where the action works when that is not the context's chart. */
  chartTarget?: Pick<AgentChartContext, 'chartId' | 'instrumentId' | 'interval'>
  itemResults?: { index: number; status: string; count?: number; errorCode?: string }[]
  objectIds?: string[]
  errorCode?: string
}
