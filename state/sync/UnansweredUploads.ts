import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

/** An answer is lost at the beginning or the end of an outage, so of a long one's uploads only these are remembered. */
const KEPT_AT_EACH_END = 25

/**
 * For each thing of one kind, the hashes of what this device has sent without getting an answer. Any of them may have
 * arrived. When the service then turns out to hold one, that is this device's own earlier work and no conflict: the
 * next edit may replace it. The record outlasts the page, and all tabs share it.
 */
export class UnansweredUploads {
  /** Without a namespace, it is always the present user's. */
  constructor(
    private readonly storeKey: string,
    private readonly namespace?: string,
  ) {}

  read(): Map<string, string[]> {
    const stored = Object.entries(fieldsOf(readStoredJson(this.storeKey, undefined, this.namespace)))
    return new Map(stored.map(([id, hashes]) => [id, asStringList(hashes)]))
  }

  /** Call it before the request leaves, since the page may be gone when it fails. */
  note(uploads: readonly (readonly [id: string, hash: string])[]): void {
    if (uploads.length === 0) return
    const record = this.read()
    for (const [id, hash] of uploads) record.set(id, withUpload(record.get(id), hash))
    this.write(record)
  }

  settle(ids: readonly string[]): void {
    const record = this.read()
    const settled = ids.filter((id) => record.delete(id))
    if (settled.length > 0) this.write(record)
  }

  private write(record: Map<string, string[]>): void {
    writeStoredJson(this.storeKey, Object.fromEntries(record), this.namespace)
  }
}

export function withUpload(hashes: readonly string[] = [], hash: string): string[] {
  const all = [...new Set([...hashes, hash])]
  return all.length > 2 * KEPT_AT_EACH_END ? all.toSpliced(KEPT_AT_EACH_END, 1) : all
}
