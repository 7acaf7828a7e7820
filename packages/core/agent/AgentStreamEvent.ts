import type { AnswerBlock } from './blocks/AnswerBlock.ts'
import type { ToolState, Turn } from './Turn.ts'

/** One data frame of a turn's stream. Frames are numbered from 1, also across the connections that carry them. */
export type AgentStreamEvent = { sequence: number; turnId?: string } & (
  | { type: 'accepted' | 'answer_ready' }
  | { type: 'tool_started'; toolName: string; errorCode?: string }
  | { type: 'tool_finished'; toolName: string; state: ToolState; errorCode?: string }
  /** `deltaSeq` numbers the pieces from 1. With `reset`, the piece replaces the text so far. */
  | { type: 'answer_delta'; text: string; deltaSeq: number; reset?: true }
  | { type: 'answer_block'; turnId: string; block?: AnswerBlock; superseded?: true }
  | { type: 'thinking'; round: number; phase: ThinkingPhase }
  | { type: 'completed'; turn: Turn }
  | { type: 'failed'; error: TurnFailure }
)

export const THINKING_PHASES = ['planning', 'analyzing', 'answering'] as const
export type ThinkingPhase = (typeof THINKING_PHASES)[number]

export interface TurnFailure {
  /** As an HTTP answer would have it. */
  status: number
  code: string
  message: string
  reason?: string
}

/** The longest piece of text in one "answer_delta" frame, in UTF-16 units. */
export const MAX_DELTA_LENGTH = 8192
/** The longest frame that the page accepts, in UTF-16 units. */
export const MAX_FRAME_LENGTH = 2 ** 20
