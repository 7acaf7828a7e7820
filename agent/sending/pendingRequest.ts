// The question that is being answered, kept in the tab's storage so that a reload finds it again, and the turn that the
// service has made of it. Each user has their own.
import { t } from '#app/i18n/i18n.ts'
import { tabStore } from '#app/platform/browserStores.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { areValidAttachments } from '#packages/core/agent/validateAgentTurn.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isFilledText, isText, nullable, optionalOf, recordOf } from '#packages/core/records/guards.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

/** In UTF-8. */
const MAX_REQUEST_BYTES = 128 * 1024
const MAX_POINTER_LENGTH = 1024

const requestKeyOf = (userId: string) => `kestrune-chart-agent-request:${userId}`
const pointerKeyOf = (userId: string) => `kestrune-chart-agent-request-turn:${userId}`

/** Where the answer to a saved request will be. */
export interface PendingTurnPointer {
  idempotencyKey: string
  turnId: string
  /** When the question was sent. */
  startedAt: number
}

const isSavedRequest = recordOf({
  idempotencyKey: isText,
  question: isText,
  attachments: areValidAttachments,
  context: optionalOf(nullable(recordOf({ instrumentId: isText }))),
})
const isPointer = recordOf({ idempotencyKey: isText, turnId: isFilledText, startedAt: isFiniteNumber })

/** Throws when the request can't be kept. It must not be sent then, since a reload would lose it. */
export function savePendingAgentRequest(userId: string, request: TurnRequest): void {
  const text = JSON.stringify(request)
  if (bytesOf(text) > MAX_REQUEST_BYTES) throw new Error(t('chartAgent.errors.requestTooLargeSaved'))
  if (!tabStore.set(requestKeyOf(userId), text)) throw new Error(t('chartAgent.errors.recoverySaveFailed'))
}

export function loadPendingAgentRequest(userId: string): TurnRequest | undefined {
  const text = tabStore.get(requestKeyOf(userId)) ?? ''
  const request = text.length <= MAX_REQUEST_BYTES && bytesOf(text) <= MAX_REQUEST_BYTES ? parseJson(text) : undefined
  // Only the page itself writes here, so these fields tell a whole request from a damaged or foreign entry.
  return isSavedRequest(request) ? (request as TurnRequest) : undefined
}

/** Forgets the request and its turn. */
export function clearPendingAgentRequest(userId: string): void {
  tabStore.remove(requestKeyOf(userId))
  tabStore.remove(pointerKeyOf(userId))
}

/** Without the pointer the request can still be sent again, so a full storage does no harm here. */
export function savePendingTurnPointer(userId: string, pointer: PendingTurnPointer): void {
  tabStore.set(pointerKeyOf(userId), JSON.stringify(pointer))
}

export function loadPendingTurnPointer(userId: string, idempotencyKey: string): PendingTurnPointer | undefined {
  const text = tabStore.get(pointerKeyOf(userId)) ?? ''
  const pointer = text.length <= MAX_POINTER_LENGTH ? parseJson(text) : undefined
  if (!isPointer(pointer) || pointer.idempotencyKey !== idempotencyKey) return undefined
  const { turnId, startedAt } = pointer
  return { idempotencyKey, turnId, startedAt }
}

/** `conversationKeys` has the key of the conversation in which each request was made, by the request's own key. */
export function isTurnOfCurrentConversation(
  request: TurnRequest,
  conversationId: string | null,
  conversationKeys: ReadonlyMap<string, string>,
  currentKey: string,
): boolean {
  if (request.conversationId !== undefined) return request.conversationId === conversationId
  return conversationId === null && (conversationKeys.get(request.idempotencyKey) ?? currentKey) === currentKey
}

function bytesOf(text: string): number {
  return new TextEncoder().encode(text).length
}
