import { Failure } from '#local-services/operations/api/failures.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'

/** For whom an action is carried out, and with what. */
export interface Acting {
  operations: Operations
  owner: string
  /** Of the page that asks for it. */
  language: Language
}

/** Each runs inside a transaction, so whatever throws has changed nothing. */
export interface ServiceAction {
  /** Returns what has become of the action beside its state. */
  execute: (action: AgentAction, acting: Acting) => Partial<AgentAction>
  /** Takes the action back, or throws when its target is no longer as the action left it. */
  undo?: (action: AgentAction, acting: Acting) => void
}

/** The reason is one for which the page has a text. */
export function conflict(reason: string): Failure {
  return new Failure('CHART_AGENT_ACTION_CONFLICT', { reason })
}
