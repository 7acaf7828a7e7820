import { isValidAuthStorageRecord } from '#packages/core/accounts/isValidAuthStorageRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import type { PageEntries } from './adapters/PageEntries.ts'
import type { StorageAdapter } from './adapters/StorageAdapter.ts'

export const DESKTOP_NAMESPACE = '__local__'
export const WEB_NAMESPACE = '__web__'

const SESSION_RECORD_NAME = 'auth-storage'

/** A user's id, one of the two anonymous names, or null while persistence is disabled. */
export type Namespace = string | null

/** Binds the steps of one piece of work to the user for whom it began. */
export interface NamespaceContext {
  readonly namespace: Namespace
  /** Rises at every switch, so that a context is also outdated after its user has left and come back. */
  readonly generation: number
  readonly adapter: StorageAdapter
  /** Resolves when the namespace's migrations are done, and rejects when they failed. */
  readonly ready: Promise<void>
}

export class NamespaceChangedError extends Error {
  override readonly name = 'NamespaceChangedError'

  constructor(
    readonly context: NamespaceContext,
    readonly currentNamespace: Namespace,
  ) {
    super('The user changed while an operation on their storage was running.')
  }
}

export function isAnonymousNamespace(namespace: Namespace): boolean {
  return namespace === DESKTOP_NAMESPACE || namespace === WEB_NAMESPACE
}

export function describeNamespace(namespace: Namespace): string {
  return namespace ?? '<disabled>'
}

/** Returns the id of the user whom the stored session names, so that a reload starts in their workspace at once. */
export function readRecordedUserId(entries: PageEntries): string | undefined {
  const record = parseJson(entries.get(SESSION_RECORD_NAME) ?? '')
  if (!isValidAuthStorageRecord(record) || record.state.isLoggedIn === false) return undefined
  return record.state.user?.id || undefined
}
