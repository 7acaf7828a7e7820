import { clamp } from '#packages/core/math/clamp.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

interface HttpErrorOptions {
  status?: number | null
  code?: string | null
  isNetworkError?: boolean | null
  retryAfterMs?: number | null
  body?: unknown
}

/** Messages are cut to this length, because a proxy may send a whole page of HTML. */
const MAX_MESSAGE_LENGTH = 300

export const MAX_RETRY_AFTER_MS = 30_000

/** How every client of a service reports a failure, in pages and Node processes alike. */
export class HttpError extends Error {
  override readonly name = 'HttpError'
  /** 0 when no response arrived. */
  readonly status: number
  /** The server's code where it gave one, else one chosen by the client. */
  readonly code: string
  readonly isNetworkError: boolean
  /** The delay that the server asked for; 0 for none. */
  readonly retryAfterMs: number
  /** The response's body, when it was JSON. */
  readonly body: unknown

  constructor(message: string, options: HttpErrorOptions = {}) {
    super(message)
    this.status = options.status ?? 500
    this.code = options.code ?? 'HTTP_ERROR'
    this.isNetworkError = options.isNetworkError ?? false
    this.retryAfterMs = options.retryAfterMs ?? 0
    this.body = options.body ?? undefined
  }
}

export function parseHttpErrorBody(bodyText: string): { message: string; body?: unknown } {
  const text = bodyText.trim()
  const body = parseJson(text)
  if (isRecord(body)) return { message: messageOf(body), body }
  return { message: text.length > MAX_MESSAGE_LENGTH ? `${text.slice(0, MAX_MESSAGE_LENGTH)}…` : text }
}

function messageOf({ error, message }: Record<string, unknown>): string {
  const candidates = [isRecord(error) ? error['message'] : undefined, message, error]
  return candidates.map((text) => (typeof text === 'string' ? text.trim() : '')).find(Boolean) ?? ''
}

/** Reads a "Retry-After" header, which holds seconds or a date. Anything else means no delay. */
export function parseRetryAfterMsValue(header: string | null | undefined, nowMs = Date.now()): number {
  const text = header?.trim() ?? ''
  const seconds = Number(text)
  // A negative number must not reach the date parser, which reads "-2099" as a year.
  const delayMs = Number.isFinite(seconds) ? seconds * 1000 : Date.parse(text) - nowMs
  return clamp(delayMs || 0, 0, MAX_RETRY_AFTER_MS)
}
