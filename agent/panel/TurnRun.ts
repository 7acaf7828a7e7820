import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { AccountScope } from '#services/auth/accountScope.ts'

/** One question on its way, from the moment it is sent. */
export interface TurnRun {
  /** Ends the stream, but not the turn. */
  readonly stream: AbortController
  readonly input: TurnRequest
  readonly account: AccountScope
  /** The request had been sent before, and its answer is looked for. */
  readonly isRecovery: boolean
  /** The question was taken from the composer. */
  readonly composerTurn: boolean
  readonly isOneClick: boolean
  readonly sentAt: number
  /** Known from the first event that names the turn. */
  turnId?: string
}
