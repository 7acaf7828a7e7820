import { isFilledText, isText, itemsOf, optionalOf, recordOf, textOf } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { PRIVATE_IMAGE_KEY } from '#packages/core/wire/operationsRoutes.ts'
import type { Attachment, TurnRequest } from './TurnRequest.ts'

const TURN_ID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i

const hasTurnFields = recordOf({
  id: isFilledText,
  conversationId: isFilledText,
  question: isText,
  contextHash: isText,
  createdAt: isText,
  evidence: isPlainRecord,
  usage: isPlainRecord,
  answer: recordOf({
    interpretation: isText,
    facts: Array.isArray as (value: unknown) => value is unknown[],
    unknowns: Array.isArray as (value: unknown) => value is unknown[],
  }),
})

/** Only what the user has uploaded as a private picture. Anything else could lead to an address outside the uploads. */
const isAttachmentList = optionalOf(itemsOf(recordOf({ objectKey: textOf({ pattern: PRIVATE_IMAGE_KEY }) })))

/** The attachments of a request or a turn. Absent means none. */
export function areValidAttachments(attachments: unknown): attachments is Attachment[] | undefined {
  return isAttachmentList(attachments)
}

function isTurnId(value: unknown): value is string {
  return isText(value) && TURN_ID.test(value)
}

/** Returns null when the turn answers this request: the same question, about the same chart, with the same pictures. */
export function validateAgentTurn(turn: unknown, request: TurnRequest): 'invalid_turn' | null {
  return isPlainRecord(turn) && isAnswerTo(turn, request) ? null : 'invalid_turn'
}

function isAnswerTo(turn: Record<string, unknown>, request: TurnRequest): boolean {
  const { attachments, context } = turn
  return (
    areValidAttachments(attachments) &&
    isSameJson(attachments ?? [], request.attachments ?? []) &&
    hasSourceOf(turn, request) &&
    isSameChart(context, request.context) &&
    hasTurnFields(turn) &&
    turn.conversationId === (request.conversationId ?? turn.conversationId) &&
    turn.question === request.question
  )
}

/** Only the drawing of another turn's key levels names a source. */
function hasSourceOf({ sourceTurnId, mode }: Record<string, unknown>, request: TurnRequest): boolean {
  if (sourceTurnId === undefined) return request.sourceTurnId === undefined
  const isMarking = mode === 'mark_key_levels' && request.mode === 'mark_key_levels'
  return isTurnId(sourceTurnId) && isMarking && sourceTurnId === request.sourceTurnId
}

const CHART_FIELDS = ['chartId', 'instrumentId', 'interval', 'adjustment', 'visibleFromMs', 'visibleToMs'] as const

/** The replay's cut-off isn't compared, since the service may answer as of an earlier moment. */
function isSameChart(answered: unknown, asked: TurnRequest['context'] | undefined): boolean {
  if (!asked) return answered === null
  if (!isPlainRecord(answered) || !CHART_FIELDS.every((field) => answered[field] === asked[field])) return false
  const { selectedRange } = answered
  if (!asked.selectedRange) return selectedRange === undefined
  const { fromMs, toMs } = asked.selectedRange
  return isPlainRecord(selectedRange) && selectedRange['fromMs'] === fromMs && selectedRange['toMs'] === toMs
}
