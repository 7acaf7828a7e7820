// The client of the WeChat official account, through which alerts reach people in WeChat.
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'

/**
 * Only subscribed is sure to be present. The other fields are left out when the reply has no text
 * for them.
 */
export interface WechatSubscribeGuide {
  subscribed: boolean
  sceneToken?: string
  /** The address that the QR code holds. */
  qrCodeUrl?: string
  expiresAt?: string
}

const READ_TIMEOUT_MS = 8000
const SEND_TIMEOUT_MS = 10_000

const ROOT = OPERATIONS_ROUTES.wechatOfficial

export async function fetchSubscribeGuide(signal?: AbortSignal): Promise<WechatSubscribeGuide> {
  const reply = await read('subscribe-qr', signal)
  // Fields without text are dropped here, so a caller can test for presence and never meets an
  // empty string.
  const given = Object.entries({
    sceneToken: trimmedText(reply['sceneToken']),
    qrCodeUrl: trimmedText(reply['qrCodeUrl']),
    expiresAt: trimmedText(reply['expiresAt']),
  }).filter(([, text]) => text)
  // Only a literal true counts: the string "true" or the number 1 reads as not subscribed.
  return { subscribed: reply['subscribed'] === true, ...Object.fromEntries(given) }
}

export async function fetchSubscribeStatus(signal?: AbortSignal): Promise<boolean> {
  return (await read('subscribe-status', signal))['subscribed'] === true
}

export function sendTextMessage(content: string, signal?: AbortSignal): Promise<unknown> {
  // Not retried, because a repeated POST could deliver the same message twice.
  const options: ApiRequestOptions = { method: 'POST', noRetry: true, timeoutMs: SEND_TIMEOUT_MS, signal }
  return apiRequest(`${ROOT}/messages`, { ...options, body: { content } })
}

/**
 * A reply that is not a record becomes an empty one, which both callers read as not subscribed. A
 * rejected request is not caught and reaches the caller.
 */
async function read(path: string, signal: AbortSignal | undefined): Promise<Record<string, unknown>> {
  const options: ApiRequestOptions = { cache: 'no-store', noRetry: true, timeoutMs: READ_TIMEOUT_MS, signal }
  const reply = await apiRequest(`${ROOT}/${path}`, options)
  return isRecord(reply) ? reply : {}
}
