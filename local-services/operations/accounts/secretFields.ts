// Documents are written by many features, so a secret is known by the name of its field.

import { parseJson } from '#packages/core/records/parseJson.ts'

const SECRET_FIELD = /(?:secret|password|passwordHash|token)$/i
/** Finds such a name in JSON text, also in JSON that was stored as a string. */
const MAY_HOLD_SECRET = /(?:secret|password|passwordHash|token)\\*"\s*:/i

/** Reads the bytes as Latin-1, which takes no time to decode, and in which the names look the same as in UTF-8. */
export function mayHoldSecret(json: Buffer): boolean {
  return MAY_HOLD_SECRET.test(json.toString('latin1'))
}

/** Returns the JSON text without the fields that hold secrets. */
export function omitSecrets(json: string): string {
  return JSON.stringify(JSON.parse(json), omitSecret)
}

function omitSecret(field: string, value: unknown): unknown {
  if (typeof value !== 'string') return value
  if (SECRET_FIELD.test(field)) return undefined
  const inner = MAY_HOLD_SECRET.test(value) ? parseJson(value) : undefined
  return inner === undefined ? value : JSON.stringify(inner, omitSecret)
}
