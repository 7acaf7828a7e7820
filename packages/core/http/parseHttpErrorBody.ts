/*
 * Turns the text of a failed response into a short message, and keeps the parsed body when it is a
 * record.
 */
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

/** A proxy may answer with a whole page of HTML. */
const MAX_MESSAGE_LENGTH = 300

export function parseHttpErrorBody(bodyText: string): { message: string; body?: unknown } {
  const text = bodyText.trim()
  const body = parseJson(text)
  if (isRecord(body)) return { message: messageOf(body), body }
  return { message: text.length > MAX_MESSAGE_LENGTH ? `${text.slice(0, MAX_MESSAGE_LENGTH)}…` : text }
}

function messageOf({ error, message }: Record<string, unknown>): string {
  // The order is the precedence, and blank texts are passed over: { error: { message: '' },
  // message: 'busy' } gives "busy".
  const candidates = [isRecord(error) ? error['message'] : undefined, message, error]
  return candidates.map((text) => (typeof text === 'string' ? text.trim() : '')).find(Boolean) ?? ''
}
