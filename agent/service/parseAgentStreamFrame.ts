/*
 * Turns the text of one data frame into a typed event, or into the reason why the stream has to
 * end. A table lists for each event type which fields it must have and which may be dropped. The
 * parser checks what all frames share, then the fields of the type, and then builds a new object
 * from the known fields. It keeps no count itself: the caller passes the expected sequence number
 * and the request with each frame.
 */
import {
  MAX_DELTA_LENGTH,
  THINKING_PHASES,
  type AgentStreamEvent,
  type TurnFailure,
} from '#packages/core/agent/AgentStreamEvent.ts'
import { isValidAnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import { TOOL_STATES, type Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { validateAgentTurn } from '#packages/core/agent/validateAgentTurn.ts'
import {
  choiceOf,
  isFilledText,
  isFlag,
  isText,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guard,
} from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { normalizeAgentTurn } from './normalizeAgentTurn.ts'

/** Why a stream can't be trusted any further. */
export type StreamRejection = 'invalid_progress' | 'unknown_event' | 'invalid_turn' | 'frame_too_large'

type Fields = Record<string, unknown>

interface FrameContext {
  /** The number that the frame must have. */
  sequence: number
  request: TurnRequest
  /** Whether the page has said that it can show answer blocks. */
  answerBlocks: boolean
}

/**
 * What `also` returns is laid over the fields from `needs`, so it can replace or remove them.
 */
interface EventTraits {
  /** Fields that the frame must have, or it ends the stream. The event takes them over. */
  needs: Record<string, Guard<unknown>>
  /** Fields that are left out when they aren't as they should be. */
  also?: (frame: Fields) => Fields
}

const isToolName = textOf({ pattern: '^[A-Za-z0-9_.:-]{1,64}$' })
const isDelta: Guard<string> = (value): value is string => isText(value) && value.length <= MAX_DELTA_LENGTH
const isReason = textOf({ pattern: '^[a-z][a-z0-9_]{0,63}$' })
const isFailure = recordOf({ status: wholeOf({ minimum: 400, maximum: 599 }), code: isText, message: isText })

/**
 * A code that isn't text turns undefined and is dropped later, which costs the event its code but
 * not the stream.
 */
const errorCodeOf = ({ errorCode }: Fields) => ({ errorCode: isText(errorCode) ? errorCode : undefined })

const EVENTS: Record<AgentStreamEvent['type'], EventTraits> = {
  accepted: { needs: {} },
  answer_ready: { needs: {} },
  tool_started: { needs: { toolName: isToolName }, also: errorCodeOf },
  tool_finished: { needs: { toolName: isToolName, state: choiceOf({ enum: TOOL_STATES }) }, also: errorCodeOf },
  answer_delta: {
    needs: { text: isDelta, deltaSeq: wholeOf({ minimum: 1 }), reset: optionalOf(isFlag) },
    // False and absent mean the same, so the event either has `reset: true` or no such field.
    also: ({ reset }) => ({ reset: reset || undefined }),
  },
  answer_block: {
    needs: { turnId: isFilledText, superseded: optionalOf(isFlag) },
    // Without a valid block the event still goes on, to keep the sequence whole. Its `superseded`
    // must be cleared explicitly, as it was already copied from `needs`.
    also: ({ block, superseded }) =>
      isValidAnswerBlock(block) ? { block, superseded: superseded || undefined } : { superseded: undefined },
  },
  thinking: { needs: { round: wholeOf({ minimum: 1, maximum: 64 }), phase: choiceOf({ enum: THINKING_PHASES }) } },
  completed: { needs: {}, also: ({ turn }) => ({ turn: normalizeAgentTurn(turn as Turn) }) },
  failed: {
    needs: { error: isFailure },
    also({ error }) {
      const { status, code, message, reason } = error as TurnFailure
      return { error: withoutUndefined({ status, code, message, reason: isReason(reason) ? reason : undefined }) }
    },
  },
}

/** Reads one data frame of a turn's stream. The event holds only the fields that its type has. */
export function parseAgentStreamFrame(text: string, context: FrameContext): AgentStreamEvent | StreamRejection {
  const frame = parseJson(text)
  if (!isPlainRecord(frame)) return 'invalid_progress'
  const { type, turnId, sequence } = frame
  // Only the very next number passes: after frame 3 it must be 4, so a gap and a repeated frame
  // both end the stream.
  if (sequence !== context.sequence || !isText(type)) return 'invalid_progress'
  if (!isEventType(type) || (type === 'answer_block' && !context.answerBlocks)) return 'unknown_event'
  const { needs, also } = EVENTS[type]
  if (!optionalOf(isFilledText)(turnId) || !recordOf(needs)(frame)) return 'invalid_progress'
  // This must come before `also`, which casts the turn and normalizes it without checking that it
  // is one.
  if (type === 'completed' && !isAnswer(frame, context.request)) return 'invalid_turn'
  const fields = Object.fromEntries(Object.keys(needs).map((name) => [name, frame[name]]))
  return withoutUndefined({ sequence, turnId, type, ...fields, ...also?.(frame) }) as AgentStreamEvent
}

function isAnswer({ turn, turnId }: Fields, request: TurnRequest): boolean {
  // Null means that the validation found no fault. If the frame names a turn too, it must be the
  // same one.
  return validateAgentTurn(turn, request) === null && (turnId === undefined || (turn as Turn).id === turnId)
}

function isEventType(type: string): type is AgentStreamEvent['type'] {
  // A plain lookup would also find inherited names: "constructor" would yield a function that has
  // no `needs`.
  return Object.hasOwn(EVENTS, type)
}
