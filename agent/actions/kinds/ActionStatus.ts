import type { ActionAuthority } from '#packages/core/agent/actions/AgentAction.ts'

/** How an action stands. */
export type ActionStatusKind =
  /** It waits for the user's word, until it expires. */
  | 'awaiting_confirmation'
  /** Done here, and the service doesn't know of it yet. */
  | 'receipt_pending'
  /** It was begun here, and nobody knows how it has ended. */
  | 'recovery_required'
  | 'running'
  /** The answer is still being written, and decides at its end whether it runs by itself. */
  | 'waiting'
  /** It needs no word of the user, but this page may not start it by itself. */
  | 'needs_click'
  | 'applied'
  | 'undone'
  | 'applied_with_issue'
  | 'partial'
  | 'cancelled'
  /** The tool refused, so there is no action. */
  | 'not_executed'
  | 'failed'
  | 'expired'

export type ActionTone = 'attention' | 'progress' | 'done' | 'issue' | 'muted' | 'failure'

export interface ActionStatus {
  kind: ActionStatusKind
  /** `ActionKindSpec.status`, "plan", or "other" for a step of an unknown type. */
  action: string
  basis?: ActionAuthority['basis']
  quote?: string
  expiresAt?: string
  reasonCode?: string
  /** In a plan: the step whose reason it is. */
  reasonAction?: string
  /** How much of a partial action was done. */
  applied?: number
  total?: number
  /** Of a plan. */
  steps?: ActionStatus[]
}
