import { isSessionEndCode } from '#packages/core/accounts/errorCodes.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { isSyncedKey, SYNCABLE_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import { isAnonymousNamespace } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { warnUser } from '#state/persistence/persistenceEvents.ts'
import { CloudSyncTabCoordinator, type TabCoordinatorOptions } from './CloudSyncTabCoordinator.ts'
import { adoptEntries, fetchEntries, pullStores } from './pull.ts'
import { pushDirtyKeys, pushWhileHiding, type PushOutcome } from './push.ts'
import { SyncJournal } from './SyncJournal.ts'
import {
  StaleSyncOperationError,
  SyncOperation,
  type SyncSurroundings,
  type TrustedCloudIdentity,
} from './SyncOperation.ts'

const DEBOUNCE_MS = 2000
const BACKOFF_STEPS = [5000, 10_000, 30_000, 60_000, 120_000] as const
const MAX_SKIPPED_RETRIES = 3
const PULL_STALE_SECS = 30
const LOCK_WAIT_MS = 2000

/** What the user is told when the service finds a key's value too large. */
const NOT_SYNCED_TEXTS: Record<string, string> = {
  strategyLibrary: 'stateUi.persistence.installedScriptsNotSynced',
  'drawing-templates': 'stateUi.persistence.drawingSetsNotSynced',
}

const log = createLogger('CloudSync')

/** All that belongs to one run of the sync for one user. Stopping, or a change of user, begins a new one. */
class Generation {
  readonly controller = new AbortController()
  readonly pushes = new SerialQueue()
  /** For each key, the pushes in a row in which the service refused it. */
  readonly skippedRetryCountByKey = new Map<string, number>()
  trustedIdentity: TrustedCloudIdentity | undefined
  identityLookupInFlight: Promise<TrustedCloudIdentity> | undefined
  isPushing = false
  backoffMs = 0
  backoffStep = 0
  lastPullAt = -Infinity

  constructor(readonly number: number) {}
}

/**
 * Keeps the synced keys of the signed-in user in step with the operations service.
 *
 * Every write of such a key marks it dirty in the `SyncJournal`, and the tab that holds the writer lease pushes the
 * dirty keys once the writes have paused. Any tab may pull. Each key has a revision at the service, and a push names
 * the one that it builds on, so a change of another device is never overwritten unseen. The sync works on storage
 * alone: `lifecycle/` brings what was pulled into the running stores.
 */
export class CloudSync {
  private readonly debounceTimer = new Timer()
  private readonly tabCoordinator: CloudSyncTabCoordinator
  private readonly changeCounts = new Map<string, number>()
  private readonly toldKeys = new Set<string>()
  private generation = new Generation(0)
  /** The journal of the synced namespace. */
  private journal: SyncJournal | undefined
  private running = false
  private onVisibleSyncCallback: (() => Promise<void>) | undefined

  constructor(
    private readonly surroundings: SyncSurroundings,
    tabOptions?: Pick<TabCoordinatorOptions, 'createChannel'>,
  ) {
    surroundings.persistence.onKeyDirty(({ key, namespace, intent }) => this.markDirty(key, namespace, { intent }))
    this.tabCoordinator = new CloudSyncTabCoordinator({
      ...tabOptions,
      storage: () => surroundings.persistence.storage.entries,
      getDirtyKeys: () => this.getCurrentDirtyKeys(),
      onRemoteDirty: (keys) => {
        this.journal?.markDirty(keys.filter(isSyncedKey))
        this.scheduleFlush()
      },
      onLeadershipChange: (isWriter) => isWriter && this.scheduleFlush(),
    })
  }

  /** Prepares the sync for a user. It stays stopped until `start`. */
  beginAuthenticatedSession(namespace: string): void {
    this.stop({ clearDirty: false })
    this.journal = new SyncJournal(namespace, this.surroundings.persistence.storage.entries)
  }

  /** Saves the first operation from asking the service who is signed in. */
  bindTrustedIdentity(userId: string, sessionIdentity: string): TrustedCloudIdentity {
    if (userId !== this.journal?.namespace || !sessionIdentity) {
      throw new Error('Trusted cloud identity does not match the active namespace')
    }
    const identity = { namespace: userId, userId, sessionIdentity, identityEpoch: this.generation.number }
    return (this.generation.trustedIdentity = Object.freeze(identity))
  }

  start(): void {
    if (this.running || !this.journal) return
    this.running = true
    this.tabCoordinator.start(this.journal.namespace)
    log.info('Cloud sync started')
    this.scheduleFlush()
  }

  /** Cancels every running exchange. Keys that stay dirty go out when their user signs in again. */
  stop({ clearDirty = true } = {}): void {
    if (this.running) log.info(`Cloud sync stopped${clearDirty ? '' : ' (dirty keys preserved)'}`)
    this.running = false
    this.tabCoordinator.stop()
    this.debounceTimer.clear()
    this.generation.controller.abort()
    this.generation = new Generation(this.generation.number + 1)
    if (clearDirty) this.journal?.markClean(this.journal.dirtyKeys)
    this.journal = undefined
  }

  captureIdentityContext(): TrustedCloudIdentity | undefined {
    return this.generation.trustedIdentity
  }

  isIdentityContextCurrent(identity: TrustedCloudIdentity | undefined): boolean {
    return this.running && identity?.identityEpoch === this.generation.number
  }

  /** The callback takes the place of the bare pull in `pullIfStale` and `resume`. */
  registerOnVisibleSync(callback: (() => Promise<void>) | undefined): void {
    this.onVisibleSyncCallback = callback
  }

  /** A key is noted also while the sync is stopped. A guest's keys are noted when they are copied at a sign-in. */
  markDirty(key: string, namespace = this.journal?.namespace, { intent }: { intent?: string } = {}): void {
    if (!isSyncedKey(key) || namespace === undefined || isAnonymousNamespace(namespace)) return
    const { entries } = this.surroundings.persistence.storage
    const journal = namespace === this.journal?.namespace ? this.journal : new SyncJournal(namespace, entries)
    journal.markDirty([key], intent === 'user')
    if (journal !== this.journal) return
    this.changeCounts.set(key, (this.changeCounts.get(key) ?? 0) + 1)
    this.generation.skippedRetryCountByKey.delete(key)
    this.tabCoordinator.notifyDirty([key])
    this.scheduleFlush()
  }

  getCurrentDirtyKeys(): string[] {
    return this.journal?.dirtyKeys ?? []
  }

  hasPendingChanges(): boolean {
    return this.generation.isPushing || this.getCurrentDirtyKeys().length > 0
  }

  /** Resolves to the identity that it used, or to nothing while the sync is stopped. It rejects when the pull fails. */
  async pullFromCloud(): Promise<TrustedCloudIdentity | undefined> {
    const { generation } = this
    const operation = this.beginOperation()
    if (!operation) return undefined
    try {
      const identity = await this.ensureOperationIdentity(operation, generation)
      log.info('Pulling from cloud...')
      await pullStores(operation, identity)
      generation.lastPullAt = Date.now()
      // The service has answered, so a back-off is over. A push that is due soon must not be put off by a pull.
      if (generation.backoffStep > 0) this.debounceTimer.clear()
      generation.backoffMs = generation.backoffStep = 0
      if (!this.debounceTimer.isPending) this.scheduleFlush()
      return identity
    } catch (error) {
      if (operation.isCancellation(error)) log.info(`Pull cancelled for stale namespace: ${operation.namespace}`)
      else log.warn('Pull from cloud failed (offline/storage unavailable?):', error)
      if (isIdentityMismatch(error)) generation.trustedIdentity = undefined
      throw error
    }
  }

  /**
   * Takes in these keys alone, and leaves the page's next whole pull as due as it was. It never rejects, and resolves with
   * whether the service has answered.
   */
  async pullKeys(keys: readonly string[]): Promise<boolean> {
    const operation = this.beginOperation()
    if (!operation) return false
    try {
      const identity = await this.ensureOperationIdentity(operation, this.generation)
      await adoptEntries(operation, await fetchEntries(operation, identity, keys))
      return true
    } catch (error) {
      if (!operation.isCancellation(error)) log.warn(`Pull of ${keys.join()} failed:`, messageOf(error))
      return false
    }
  }

  async pullIfStale(): Promise<void> {
    // A clock that was set back must not put off the next pull.
    if (Math.abs(Date.now() - this.generation.lastPullAt) >= PULL_STALE_SECS * 1000) await this.syncNow()
  }

  /** For the moment when the service can be reached again: it pulls, and pushes without waiting out the back-off. */
  async resume(): Promise<void> {
    await this.syncNow()
    await this.pushToCloud()
  }

  /** It never rejects. A call during a push waits for it, and then sends what is left. */
  pushToCloud({ isUrgent = false } = {}): Promise<void> {
    const { generation } = this
    return generation.pushes.run(async () => {
      const operation = generation === this.generation ? this.beginWriting({ isUrgent }) : undefined
      if (operation) await this.push(operation, generation)
    })
  }

  /**
   * For what the service is about to read: sends these keys now, from any tab, if one of them has changed. Undefined when
   * there is nothing to wait for. After a failure they wait for their next try as ever.
   */
  pushBeforeRead(keys: readonly string[]): Promise<void> | undefined {
    const operation = this.beginOperation()
    operation?.flushPendingWrites()
    const hasChanged = keys.some((key) => operation?.journal.isDirty(key))
    return hasChanged && this.generation.backoffMs === 0 ? this.pushToCloud({ isUrgent: true }) : undefined
  }

  /** Looks at every key, and sends those that differ from what was last exchanged. */
  pushAllToCloud(): Promise<void> {
    if (this.running) this.journal?.markDirty(SYNCABLE_STORE_KEYS)
    return this.pushToCloud()
  }

  /** For a page that is being hidden. What does not fit into its request is left to the scheduled push. */
  flushSync({ isLeaving = false } = {}): void {
    const operation = this.beginWriting()
    const identity = this.generation.trustedIdentity
    if (operation && identity) {
      pushWhileHiding(operation, identity).catch((error) => {
        if (!operation.isCancellation(error)) log.warn('flushSync keepalive 推送失败:', messageOf(error))
      })
    }
    if (isLeaving) this.tabCoordinator.releaseLease()
  }

  private async syncNow(): Promise<void> {
    if (!this.running || !this.surroundings.isSignedIn()) return
    // A pull that fails has logged why.
    await (this.onVisibleSyncCallback?.() ?? this.pullFromCloud().catch(() => {}))
  }

  private async push(operation: SyncOperation, generation: Generation): Promise<void> {
    const pushId = `push-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
    generation.isPushing = true
    try {
      const identity = await this.ensureOperationIdentity(operation, generation)
      this.noteAnswer(await pushDirtyKeys(operation, identity, pushId), operation, generation)
    } catch (error) {
      if (operation.isCancellation(error))
        log.info(`Push cancelled for stale namespace: ${operation.namespace} [${pushId}]`)
      else this.noteFailure(error, generation, pushId)
    }
    generation.isPushing = false
    if (operation.isCurrent) this.scheduleFlush()
  }

  private noteAnswer(
    { confirmed, refused, unsettled }: PushOutcome,
    { journal }: SyncOperation,
    generation: Generation,
  ) {
    const counts = generation.skippedRetryCountByKey
    if (unsettled.length > 0) climbBackoff(generation)
    else generation.backoffMs = generation.backoffStep = 0
    for (const key of confirmed) counts.delete(key)
    for (const key of refused) {
      const count = (counts.get(key) ?? 0) + 1
      if (count < MAX_SKIPPED_RETRIES) {
        counts.set(key, count)
        generation.backoffMs = Math.max(generation.backoffMs, BACKOFF_STEPS[count - 1]!)
      } else {
        counts.delete(key)
        journal.markClean([key])
        log.warn(`暂停自动重试被服务端跳过的同步 key: ${key}（本地数据保留，等待下一次真实修改）`)
        this.tellNotSynced(key)
      }
    }
  }

  /** Once for each page. All other keys stay far below what the service takes. */
  private tellNotSynced(key: string): void {
    const messageKey = NOT_SYNCED_TEXTS[key]
    if (!messageKey || this.toldKeys.has(key)) return
    this.toldKeys.add(key)
    warnUser(messageKey, { key, reason: 'oversized', details: {} })
  }

  /** A 401 alone stops nothing: the refresh behind it may merely have got no answer. */
  private noteFailure(error: unknown, generation: Generation, pushId: string): void {
    const { status, code, retryAfterMs } = error instanceof HttpError ? error : new HttpError('')
    if (isIdentityMismatch(error)) {
      generation.trustedIdentity = undefined
    } else if (status === 403 || isSessionEndCode(code)) {
      log.warn(`Push failed with auth error ${status}, stopping retry until re-login`)
      return this.stop({ clearDirty: false })
    } else if (status === 409 && code === 'SYNC_CONFLICT') {
      const waitMs = retryAfterMs > 0 ? retryAfterMs : LOCK_WAIT_MS
      generation.backoffMs = waitMs + Math.floor(Math.random() * clamp(waitMs / 2, 250, 1000))
      return log.info(`Push deferred by store-sync lock for ${generation.backoffMs}ms [${pushId}]`)
    }
    climbBackoff(generation)
    const seconds = generation.backoffMs / 1000
    if (status === 429)
      log.warn(`Push hit rate limit (step ${generation.backoffStep}), backing off for ${seconds}s [${pushId}]`)
    else log.warn(`Push to cloud failed [${pushId}], will retry in ${seconds}s:`, error)
  }

  /** Every call starts the delay again, so that a burst of changes goes out as one request. */
  private scheduleFlush(): void {
    if (!this.running || this.getCurrentDirtyKeys().length === 0) return
    this.debounceTimer.start(this.generation.backoffMs || DEBOUNCE_MS, () => void this.pushToCloud())
  }

  /**
   * Returns nothing when there is nothing to send, or when that is another tab's job. What is urgent can't wait for that tab,
   * and the service's revisions make it safe that both send.
   */
  private beginWriting({ isUrgent = false } = {}): SyncOperation | undefined {
    const operation = this.beginOperation()
    if (!operation) return undefined
    operation.flushPendingWrites()
    const { dirtyKeys } = operation.journal
    if (isUrgent || this.tabCoordinator.canWrite()) return dirtyKeys.length > 0 ? operation : undefined
    this.tabCoordinator.notifyDirty(dirtyKeys)
    return undefined
  }

  private beginOperation(): SyncOperation | undefined {
    const { journal, surroundings } = this
    if (!this.running || !journal || !surroundings.isSignedIn()) return undefined
    if (surroundings.persistence.getNamespace() === journal.namespace) {
      return new SyncOperation(surroundings, journal, this.generation.controller.signal, this.changeCounts)
    }
    log.warn('Cloud sync skipped because local persistence namespace is not aligned')
    return undefined
  }

  private async ensureOperationIdentity(
    operation: SyncOperation,
    generation: Generation,
  ): Promise<TrustedCloudIdentity> {
    if (generation.trustedIdentity) return generation.trustedIdentity
    generation.identityLookupInFlight ??= this.lookUpIdentity(operation, generation).finally(
      () => (generation.identityLookupInFlight = undefined),
    )
    const identity = await generation.identityLookupInFlight
    operation.check()
    return identity
  }

  private async lookUpIdentity(operation: SyncOperation, { controller }: Generation): Promise<TrustedCloudIdentity> {
    const user = await this.surroundings.request(OPERATIONS_ROUTES.me, { priority: 'high', signal: controller.signal })
    operation.check()
    const { id, sessionIdentity } = fieldsOf(user)
    if (id !== operation.namespace || typeof sessionIdentity !== 'string' || !sessionIdentity) {
      throw new StaleSyncOperationError(operation.namespace)
    }
    return this.bindTrustedIdentity(id, sessionIdentity)
  }
}

export const cloudSync = new CloudSync({ persistence: persistenceManager, request: apiRequest, isSignedIn })

onStartFresh(() => cloudSync.stop({ clearDirty: false }))

function climbBackoff(generation: Generation): void {
  generation.backoffMs = BACKOFF_STEPS[Math.min(generation.backoffStep++, BACKOFF_STEPS.length - 1)]!
}

/** The user has a new session, as after a sign-in in another tab. The next operation proves the identity again. */
function isIdentityMismatch(error: unknown): boolean {
  return error instanceof HttpError && error.code === 'IDENTITY_MISMATCH'
}
