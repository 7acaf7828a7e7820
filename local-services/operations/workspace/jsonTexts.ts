import { checkJsonSize } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { omitSecrets } from '#local-services/operations/accounts/secretFields.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fromStoredForm } from '#packages/core/storage/storedForm.ts'

/** What `StoredTexts` has done, on the spot or in its thread. All texts are in UTF-8. */
export type JsonTask =
  | { split: ArrayBuffer; path: readonly string[] }
  | { compare: [stored: Uint8Array, sent: Uint8Array] }
  | { omitSecretsOf: Uint8Array }

export interface JsonResult {
  value: unknown
  /** The texts within `value`, which a thread hands over uncopied. */
  texts: ArrayBuffer[]
}

export function runJsonTask(task: JsonTask): JsonResult {
  const texts: ArrayBuffer[] = []
  if ('split' in task) return { value: splitJson(parseBody(task.split), task.path, texts), texts }
  if ('omitSecretsOf' in task) return { value: encode(omitSecrets(decode(task.omitSecretsOf)), texts), texts }
  const [stored, sent] = task.compare.map((text) => fromStoredForm(JSON.parse(decode(text))))
  return { value: isSameJson(stored, sent), texts }
}

/** Undefined for a text that is no JSON, or too deep to be walked through. */
function parseBody(body: ArrayBuffer): unknown {
  const text = decode(body)
  try {
    checkJsonSize(text, Infinity)
  } catch (error) {
    if (error instanceof InvalidField) return undefined
    throw error
  }
  return parseJson(text)
}

/** Replaces each value at `path` by its JSON text. The name "*" stands for every key of a record. */
function splitJson(value: unknown, [name, ...path]: readonly string[], texts: ArrayBuffer[]): unknown {
  if (name === undefined) return encode(JSON.stringify(value), texts)
  if (!isPlainRecord(value)) return value
  const splitField = ([key, field]: [string, unknown]) =>
    name === '*' || name === key ? [key, splitJson(field, path, texts)] : [key, field]
  return Object.fromEntries(Object.entries(value).map(splitField))
}

function encode(json: string, texts: ArrayBuffer[]): Uint8Array {
  const text = new TextEncoder().encode(json)
  texts.push(text.buffer)
  return text
}

function decode(text: ArrayBuffer | Uint8Array): string {
  return new TextDecoder().decode(text)
}
