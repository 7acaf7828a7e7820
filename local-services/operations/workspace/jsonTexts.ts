import { parseJson } from '#packages/core/records/parseJson.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { fromStoredForm } from '#packages/core/storage/storedForm.ts'

export type JsonTask = { split: string; path: readonly string[] } | { compare: [stored: Uint8Array, sent: Uint8Array] }

/** Runs a task of `UploadedTexts`. */
export function runJsonTask(task: JsonTask): unknown {
  if ('split' in task) return splitJson(parseJson(task.split), task.path)
  const [stored, sent] = task.compare.map((text) => fromStoredForm(JSON.parse(Buffer.from(text).toString())))
  return isSameJson(stored, sent)
}

/** Replaces each value at `path` by its JSON text in UTF-8. The name "*" stands for every key of a record. */
function splitJson(value: unknown, [name, ...path]: readonly string[]): unknown {
  if (name === undefined) return Buffer.from(JSON.stringify(value))
  if (!isPlainRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [key, name === '*' || name === key ? splitJson(field, path) : field]),
  )
}
