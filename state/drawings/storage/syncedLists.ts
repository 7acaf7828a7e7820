// For each instrument, the cloud revision that the list in the local cache contains. With it, a page that starts
// offline, or a second tab, can go on from that revision instead of running into a conflict with its own device.
// A revision is noted only after the cache has been written.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { KEY_PREFIX } from '#state/persistence/adapters/PageEntries.ts'
import { nameOf } from '#state/persistence/SyncCopies.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { REVISIONS_KEY } from './storageKeys.ts'

/** Stands for the revision of a list that somebody has drawn as a guest. */
export const NEVER_SENT = 0

export function cachedRevisionsEntry(namespace: string): string {
  return nameOf(KEY_PREFIX, { namespace, key: REVISIONS_KEY })
}

export function readCachedRevisions(namespace: string): Record<string, number> {
  return readRevisions(readStoredJson(REVISIONS_KEY, undefined, namespace))
}

/** A revision only grows, whichever tab comes last. */
export function noteCachedRevisions(namespace: string, revisions: ReadonlyMap<string, number>): void {
  const stored = new Map(Object.entries(readCachedRevisions(namespace)))
  for (const [key, revision] of revisions) stored.set(key, Math.max(revision, stored.get(key) ?? 0))
  writeStoredJson(REVISIONS_KEY, Object.fromEntries(stored), namespace)
}

export function forgetCachedRevisions(namespace: string, keys: readonly string[]): void {
  const kept = Object.entries(readCachedRevisions(namespace)).filter(([key]) => !keys.includes(key))
  writeStoredJson(REVISIONS_KEY, Object.fromEntries(kept), namespace)
}

export function readRevisions(stored: unknown): Record<string, number> {
  const entries = Object.entries(fieldsOf(stored))
  return Object.fromEntries(entries.filter((entry): entry is [string, number] => isFiniteNumber(entry[1])))
}
