import type { LastingError } from '#agent/service/agentErrors.ts'
import type { ComposerAdditions } from '#agent/sending/TurnSendRequest.ts'
import type { PendingRequestState } from '#agent/sending/turnFailure.ts'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'

/** What the agent's panel shows. `TurnController` owns it; components select from it and call the controller. */
export interface PanelState {
  /** The text in the composer, and what goes with it. */
  question: string
  additions: ComposerAdditions

  conversation: ConversationState
  /** The id of the conversation that is being opened. */
  loadingConversationId: string | null
  /** The key of the text that tells why the conversation could not be opened or remembered. Empty for nothing to say. */
  conversationNotice: string
  /** The questions that were begun could not be read after a reload, or can't be kept for the next one. */
  draftWarning: 'lost' | 'unsaved' | null
  /** The conversation that could not be opened, and may be tried again. */
  failedConversationId: string | null

  /** The turn that is running, or the one that has just ended: it stays until the next question. */
  live: LiveTurnRecord | null
  /** The answer so far. It changes at most once a frame. */
  answerText: string
  /** A question has been sent and its stream is running. */
  isPending: boolean
  /** The live turn has been completed and is the last one of the conversation. */
  isAnswered: boolean

  /** Takes the live answer's place once the user has pressed Stop. */
  stoppedDraft: StoppedDraft | null
  /** A stop waits for the service's word on whether the turn had begun. */
  isStopRequested: boolean
  /** The service never began the stopped turn, and its question is back in the composer. */
  isStoppedBeforeStart: boolean

  /** A question whose outcome is unknown. */
  unresolved: TurnRequest | null
  /** It was asked in this conversation, which takes no other question meanwhile. */
  isUnresolvedHere: boolean
  recoveryState: PendingRequestState
  recovery: { phase: RecoveryPhase; elapsedMs: number }

  error: PanelError | null
  /** The question was written for another instrument than the one on the chart. */
  chartChanged: { text: () => string; targetSymbol: StockInfo; chartIndex?: number } | null
  /** The last question that failed had been sent again, about the chart as it was then. */
  isContextToReview: boolean
  /** The service takes no question before the user has accepted its documents. */
  isConsentNeeded: boolean
}

export interface ConversationState {
  /** Null until the service has stored the first turn. */
  id: string | null
  /** "new:" and a UUID for a conversation that began here, and stays the same when it gets its id. */
  key: string
  /** Empty until the first question gives it one. */
  title: string
  /** Where the first question puts a new conversation. */
  projectId?: string
  turns: Turn[]
}

export interface LiveTurnRecord {
  question: string
  startedAt: number
  /** All but the pieces of text and the blocks. Only the latest are kept. */
  events: AgentStreamEvent[]
  blocks: ReadonlyMap<string, AnswerBlock>
  turnId?: string
  model?: { id: string; displayName: string }
}

export interface StoppedDraft {
  text: string
  /** The service has not yet confirmed the stop. */
  settling: boolean
  /** It was asked long ago, and the panel goes on waiting. */
  confirming?: boolean
}

/** How the search for the answer to an unresolved question stands. All but the first two are final. */
export type RecoveryPhase = 'idle' | 'polling' | 'timed_out' | 'gone' | 'failed' | 'unconfirmed'

export interface PanelError extends LastingError {
  /** Sends the same request again, or the composer's question anew. */
  retry?: 'replay' | 'resend'
}
