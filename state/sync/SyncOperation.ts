import { OPERATIONS_HEADERS } from '#packages/core/wire/operationsRoutes.ts'
import type { apiRequest, ApiRequestOptions } from '#services/http/apiRequest.ts'
import { NamespaceChangedError, type NamespaceContext } from '#state/persistence/namespaces.ts'
import type { PersistenceManager } from '#state/persistence/PersistenceManager.ts'
import type { SyncJournal } from './SyncJournal.ts'

/** Proof that the service's session belongs to the user whose namespace is synced. */
export interface TrustedCloudIdentity {
  readonly namespace: string
  readonly userId: string
  readonly sessionIdentity: string
  /** The generation in which it was proven. */
  readonly identityEpoch: number
}

/** What the sync of one page works with. A test gives each of its tabs and devices their own. */
export interface SyncSurroundings {
  persistence: PersistenceManager
  request: typeof apiRequest
  isSignedIn(): boolean
}

export class StaleSyncOperationError extends Error {
  override readonly name = 'StaleSyncOperationError'

  constructor(readonly namespace: string) {
    super('The sync stopped, or its user changed, while an exchange was running.')
  }
}

/** A key's local value at one moment. */
interface LocalValue {
  /** The stored form, or undefined when the key has none. */
  stored: unknown
  /** Whether this tab has changed the key since it was read. */
  isOutdated: () => boolean
}

/**
 * One pull or push. It belongs to the user for whom it began: after every wait it throws `StaleSyncOperationError` if
 * the sync has stopped or the user has changed meanwhile, so none of its steps can reach another user.
 */
export class SyncOperation {
  readonly namespace: string
  private readonly localContext: NamespaceContext

  constructor(
    private readonly surroundings: SyncSurroundings,
    readonly journal: SyncJournal,
    /** Aborted when the operation's generation ends. */
    private readonly signal: AbortSignal,
    /** Counts, for each key, the changes that this tab has made. */
    private readonly changeCounts: ReadonlyMap<string, number>,
  ) {
    this.namespace = journal.namespace
    this.localContext = surroundings.persistence.captureNamespaceContext()
  }

  get isCurrent(): boolean {
    return !this.signal.aborted && this.surroundings.persistence.isCurrent(this.localContext)
  }

  check(): void {
    if (!this.isCurrent) throw new StaleSyncOperationError(this.namespace)
  }

  isCancellation(error: unknown): boolean {
    return !this.isCurrent || error instanceof StaleSyncOperationError || error instanceof NamespaceChangedError
  }

  /** Stores the debounced writes, so that their keys are dirty before anything is decided about them. */
  flushPendingWrites(): void {
    this.surroundings.persistence.flushPendingWritesSync()
  }

  async request(path: string, identity: TrustedCloudIdentity, options?: ApiRequestOptions): Promise<unknown> {
    this.check()
    const headers = {
      [OPERATIONS_HEADERS.expectedUserId]: identity.userId,
      [OPERATIONS_HEADERS.expectedSessionIdentity]: identity.sessionIdentity,
      [OPERATIONS_HEADERS.identityEpoch]: String(identity.identityEpoch),
    }
    const answer = await this.surroundings.request(path, { signal: this.signal, ...options, headers })
    this.check()
    return answer
  }

  async read(key: string): Promise<LocalValue> {
    for (;;) {
      const count = this.changeCounts.get(key)
      const isOutdated = () => this.changeCounts.get(key) !== count
      const stored = await this.surroundings.persistence.loadRaw(key, {
        context: this.localContext,
        throwOnError: true,
      })
      this.check()
      if (!isOutdated()) return { stored, isOutdated }
    }
  }

  /** Returns undefined for a value that only the indexed database has. */
  readAtOnce(key: string): unknown {
    return this.surroundings.persistence.loadShadow(key)
  }

  /** Stores the value without marking it as changed here, and rejects when that fails. */
  async write(key: string, stored: unknown): Promise<void> {
    this.check()
    await this.surroundings.persistence.persistFromCloud(key, stored, {
      context: this.localContext,
      throwOnError: true,
    })
    this.check()
  }
}
