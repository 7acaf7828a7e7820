import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { fromStoredForm, toStoredForm, updateTimeOf } from '#packages/core/storage/storedForm.ts'
import { isSyncedKey } from '#packages/core/storage/storeKeys.ts'
import { createMemoryStorage, openPageStorage, type PageStorage } from './adapters/pageStorage.ts'
import { HostStoreAdapter, MemoryStorageAdapter } from './adapters/StorageAdapter.ts'
import { IDB_OVERFLOW_MARKER, StorageFullError, toJson, toShortJson } from './adapters/WebStorage.ts'
import { joinStoredValues, namesOfEntries } from '#packages/core/storage/madeLists.ts'
import { NamespaceMigrator } from './NamespaceMigrator.ts'
import {
  DESKTOP_NAMESPACE,
  describeNamespace,
  NamespaceChangedError,
  readRecordedUserId,
  WEB_NAMESPACE,
  type Namespace,
  type NamespaceContext,
} from './namespaces.ts'
import { announceCloudWrite, warnUser } from './persistenceEvents.ts'
import { EventBus } from '#services/events/EventBus.ts'
import { withChanges, type RecordChanges } from './recordChanges.ts'
import { SyncCopies, type Address } from './SyncCopies.ts'
import { TabCopies } from './TabCopies.ts'
import { WindowChanges, withOwnFields, type WindowChange } from './WindowChanges.ts'

const DEBOUNCE_MS = 300
/** Somebody who types without a pause would otherwise lose all of it in a crash. */
const MAX_POSTPONEMENT_MS = 3000

/** A closing page may not get through all its writes, so the keys that hold a person's own work go first. */
const PRIORITY_KEYS = /drawing|watchlist|settings|layout|alert|script|strategy|editorDraft|indicators|parameter-store/

const log = createLogger('PersistenceManager')

interface PersistenceOptions {
  /** The current context when absent. Work of several steps captures one and passes it to every call. */
  context?: NamespaceContext
  /** By default a failure is only logged. */
  throwOnError?: boolean
  /** "user" marks a change that the user made, which lets an empty value reach the cloud. */
  intent?: string
}

/** A synced key that has changed on this device. */
export interface DirtyKey extends Address {
  intent?: string
}

interface PendingWrite {
  key: string
  value: unknown
  context: NamespaceContext
  intent?: string
  timer: ReturnType<typeof setTimeout>
  /** Each further value puts the write off, but never beyond this time. */
  latestMs: number
}

/** How long a warning of lost changes holds back the next one. */
const REPEAT_WARNING_AFTER_MS = 60_000

/**
 * Keeps the workspace's keys on this device, separately for every user.
 *
 * Every key lives in a namespace: the id of the user who is signed in, or the anonymous one. An operation belongs to
 * the `NamespaceContext` in which it began and checks it after every wait, so nothing of one user is ever written to,
 * or returned for, another. A write that has begun still ends, in the namespace of its user. A detached chart window
 * writes nothing itself: it sends its changes to the main window.
 */
export class PersistenceManager {
  private readonly events = new EventBus<{ namespace: Namespace; dirty: DirtyKey }>()
  private readonly _pendingWrites = new Map<string, PendingWrite>()
  private readonly runningWrites = new Set<Promise<void>>()
  /** Each reads the record that it changes, which the one before must have written. */
  private readonly entryWrites = new SerialQueue()
  private readonly _locallyModifiedKeys = new Set<string>()
  private readonly _localModifiedAt = new Map<string, number>()
  private pageStorage!: PageStorage
  private copies!: SyncCopies
  private ownCopies!: TabCopies
  private windowChanges!: WindowChanges
  /** In a chart window: for each key, the entries of its lists that the window knows. */
  private readonly seenEntries = new Map<string, readonly string[]>()
  private migrator!: NamespaceMigrator
  private context!: NamespaceContext
  /** Whether the migrations of the current context are done. */
  private isReady = false
  private warnedOfFullStorageAt = -Infinity

  constructor(
    storage: PageStorage,
    private readonly isChartWindow = isDetachedChartWindow,
  ) {
    this.open(storage)
  }

  /** Starts on a storage as a newly loaded page does: in the namespace of the recorded user, with nothing pending. */
  open(storage: PageStorage): void {
    this.flush()
    this.resetAllLocalModificationTracking()
    this.warnedOfFullStorageAt = -Infinity
    this.pageStorage = storage
    this.copies = new SyncCopies(storage)
    this.ownCopies = new TabCopies(storage)
    this.windowChanges = new WindowChanges(storage.entries)
    this.seenEntries.clear()
    const markDirty = (address: Address) => this.markDirty(address)
    const { copies, ownCopies: tabCopies, isChartWindow: isReadOnly } = this
    this.migrator = new NamespaceMigrator({ storage, copies, tabCopies, isReadOnly, markDirty })
    const namespace = readRecordedUserId(storage.entries) ?? this.anonymousNamespace
    this.enter(namespace, this.migrator.atStart(namespace))
  }

  get storage(): PageStorage {
    return this.pageStorage
  }

  get tabCopies(): TabCopies {
    return this.ownCopies
  }

  get anonymousNamespace(): string {
    return this.storage.adapter instanceof HostStoreAdapter ? DESKTOP_NAMESPACE : WEB_NAMESPACE
  }

  getNamespace(): Namespace {
    return this.context.namespace
  }

  isEnabled(): boolean {
    return this.context.namespace !== null
  }

  /**
   * Takes effect at once. Operations in the new context wait for its migrations; pending writes keep their own. A tab that
   * follows another one's sign-in leaves it to that one what the account takes over of the guest's charts.
   */
  setNamespace(namespace: Namespace, { isFollowing } = { isFollowing: false }): NamespaceContext {
    const left = this.context
    if (namespace === left.namespace) return left
    this.tabCopies.endCarryOver()
    const context = this.enter(
      namespace,
      this.migrator.atSwitch(left, namespace, { running: [...this.runningWrites], isFollowing }),
    )
    this.events.emit('namespace', namespace)
    return context
  }

  /** The listener runs inside `setNamespace`, when the new context is already in force. */
  onNamespaceChange(listener: (namespace: Namespace) => void): Release {
    return this.events.on('namespace', listener)
  }

  /** Cloud sync learns through this which keys it has to push. */
  onKeyDirty(listener: (dirty: DirtyKey) => void): Release {
    return this.events.on('dirty', listener)
  }

  captureNamespaceContext(): NamespaceContext {
    return this.context
  }

  isCurrent(context: NamespaceContext): boolean {
    return context.generation === this.context.generation && context.adapter === this.context.adapter
  }

  assertNamespaceContext(context: NamespaceContext): void {
    if (!this.isCurrent(context)) throw new NamespaceChangedError(context, this.context.namespace)
  }

  async waitForNamespaceMigration(context = this.context): Promise<void> {
    await context.ready
    this.assertNamespaceContext(context)
  }

  getNamespacedKey(key: string, { namespace } = this.context): string {
    return namespace === null ? key : `${namespace}:${key}`
  }

  persist(key: string, value: unknown, options: PersistenceOptions = {}): Promise<void> {
    return this.track(this.write(key, value, options))
  }

  /** Only this tab shows the value. What is stored for all of them stays, also on the account's other devices. */
  keepForTab(key: string, value: unknown): void {
    const { namespace } = this.context
    if (namespace !== null) this.tabCopies.keep({ namespace, key }, toStoredForm(key, value, Date.now()))
  }

  /** Changes only these entries of a stored record. Its others may have been changed by another tab, and stay. */
  persistEntries(key: string, changes: RecordChanges, options: PersistenceOptions = {}): Promise<void> {
    const { context = this.context } = options
    const address = this.writableAddress(key, options, 'write')
    if (!address) return Promise.resolve()
    this.noteChange(key, Date.now())
    const write = () => this.writeEntries(address, changes, { ...options, context })
    // A chart window may close at once, so its changes wait for nothing. The main window knows the record.
    return this.track(this.isChartWindow() ? write() : this.entryWrites.run(write))
  }

  /** Writes the last value given for the key once none has come for the delay, or they have kept coming too long. */
  persistDebounced(key: string, value: unknown, delayMs = DEBOUNCE_MS, { intent }: { intent?: string } = {}): void {
    if (!this.isEnabled()) return
    const { context } = this
    const id = getPendingWriteId(key, context)
    const pending = this._pendingWrites.get(id)
    clearTimeout(pending?.timer)
    const latestMs = pending?.latestMs ?? Date.now() + Math.max(delayMs, MAX_POSTPONEMENT_MS)
    const timer = setTimeout(
      () => {
        this._pendingWrites.delete(id)
        void this.persist(key, value, { context, intent })
      },
      Math.min(delayMs, latestMs - Date.now()),
    )
    this._pendingWrites.set(id, { key, value, context, intent, timer, latestMs })
  }

  /** Stores a value that is already in its stored form, without marking it as changed here. */
  async persistFromCloud(key: string, stored: unknown, options: PersistenceOptions = {}): Promise<void> {
    const { context = this.context } = options
    const address = this.writableAddress(key, { context }, 'write')
    if (!address || this.isChartWindow()) return
    try {
      await this.inContext(context, () => {
        const json = toJson(stored)
        this.tabCopies.noteNews(address, stored)
        this.writeShadow(address, json)
        return context.adapter.set(this.getNamespacedKey(key, context), stored, json)
      })
      announceCloudWrite(key)
    } catch (error) {
      reportFailure('persistFromCloud', key, error, options)
    }
  }

  /** In the main window: stores what chart windows change, and calls back with each key that they have changed. */
  receiveWindowChanges(onStored: (key: string) => void): Release {
    return this.windowChanges.receive(async (change) => {
      await this.storeWindowChange(change)
      onStored(change.key)
    })
  }

  /** Resolves with the value as it was given to `persist`, or with undefined. */
  async load(key: string, options: PersistenceOptions = {}): Promise<unknown> {
    const { context = this.context } = options
    if (context.namespace === null) return undefined
    const address = { namespace: context.namespace, key }
    try {
      const stored = await this.inContext(context, () => context.adapter.get(this.getNamespacedKey(key, context)))
      const buffered = this.copies.winningBuffer(address, stored)
      if (buffered !== undefined) void this.persist(key, fromStoredForm(buffered), { context })
      const value = this._pickNewest(
        address,
        buffered ?? (stored === IDB_OVERFLOW_MARKER ? undefined : stored),
        context,
      )
      if (!this.isChartWindow()) return fromStoredForm(this.tabCopies.choose(address, value))
      this.seenEntries.set(key, namesOfEntries(key, value))
      return fromStoredForm(value)
    } catch (error) {
      return reportFailure('load', key, error, options)
    }
  }

  /** Resolves with the stored form, which has the update times. */
  async loadRaw(key: string, options: PersistenceOptions = {}): Promise<unknown> {
    const { context = this.context } = options
    if (context.namespace === null) return undefined
    try {
      const stored = await this.inContext(context, () => context.adapter.get(this.getNamespacedKey(key, context)))
      return this._pickNewest({ namespace: context.namespace, key }, stored, context)
    } catch (error) {
      return reportFailure('loadRaw', key, error, options)
    }
  }

  /** Returns the stored form of a synced key without waiting, or undefined when only the indexed database has it. */
  loadShadow(key: string): unknown {
    return this.copies.readShadow({ namespace: describeNamespace(this.context.namespace), key })
  }

  /** The result holds only the keys that have a value. A change of user always rejects, whatever the options say. */
  async loadMany(keys: readonly string[], options: PersistenceOptions = {}): Promise<Record<string, unknown>> {
    const bound = { ...options, context: options.context ?? this.context }
    const values = await Promise.all(keys.map((key) => this.load(key, bound)))
    this.assertNamespaceContext(bound.context)
    return Object.fromEntries(keys.flatMap((key, index) => (values[index] === undefined ? [] : [[key, values[index]]])))
  }

  async remove(key: string, options: PersistenceOptions = {}): Promise<void> {
    const { context = this.context } = options
    const address = this.writableAddress(key, options, 'removal')
    if (!address) return
    try {
      this.assertNamespaceContext(context)
      // Both happen before the first wait, or they would take with them a write that is called later.
      this.cancelPendingWrite(key, context)
      if (this.isChartWindow()) return await this.sendToMainWindow(address, {}, context)
      this.copies.removeAll(address)
      this.tabCopies.forget(address)
      await this.inContext(context, () => context.adapter.delete(this.getNamespacedKey(key, context)))
    } catch (error) {
      reportFailure('remove', key, error, options)
    }
  }

  /** For a page that is being hidden, or whose user is about to change. It saves what it can without waiting. */
  flushPendingWritesSync(): void {
    const rank = ({ key }: PendingWrite) => (PRIORITY_KEYS.test(key) ? 0 : 1)
    const writes = this.takePendingWrites().sort((a, b) => rank(a) - rank(b))
    if (writes.length === 0 || !this.isEnabled()) return
    for (const { key, value, context, intent } of writes) {
      const address = { namespace: describeNamespace(context.namespace), key }
      if (!this.isChartWindow()) {
        this.copies.writeAtPageHide(address, toJson(toStoredForm(key, value, Date.now())))
        this.markDirty({ ...address, intent })
      }
      if (this.isCurrent(context)) void this.persist(key, value, { context, intent })
    }
    log.info(`flushPendingWritesSync: 刷盘 ${writes.length} 个待写入 key`)
  }

  /** Starts the pending writes, and resolves when they and all that were already running have been stored or failed. */
  async flushPendingWrites(): Promise<void> {
    const writes = this.takePendingWrites()
    for (const { key, value, context, intent } of writes) {
      this.persist(key, value, { context, intent, throwOnError: true }).catch((error) =>
        log.warn('flushPendingWrites: async persist failed:', key, error),
      )
    }
    await Promise.allSettled(this.runningWrites)
    if (writes.length > 0) log.info(`flushPendingWrites: 异步刷盘 ${writes.length} 个待写入 key`)
  }

  /** Discards the pending writes. */
  flush(): void {
    this.takePendingWrites()
  }

  isLocallyModified(key: string): boolean {
    return this._locallyModifiedKeys.has(key)
  }

  isLocallyModifiedAfter(key: string, timeMs: number): boolean {
    return (this._localModifiedAt.get(key) ?? -Infinity) >= timeMs
  }

  getLocalModifiedAt(key: string): number | undefined {
    return this._localModifiedAt.get(key)
  }

  /** Whether a change made here is still on its way. What is stored is older, and must not replace it. */
  hasUnstoredChange(key: string): boolean {
    const isPending = [...this._pendingWrites.values()].some((write) => write.key === key)
    return isPending || this.windowChanges.isSending(key)
  }

  /** Forgets which keys were modified, but keeps their times. */
  resetLocalModifications(): void {
    this._locallyModifiedKeys.clear()
  }

  resetAllLocalModificationTracking(): void {
    this._locallyModifiedKeys.clear()
    this._localModifiedAt.clear()
  }

  private async writeEntries(
    address: Address,
    changes: RecordChanges,
    options: PersistenceOptions & { context: NamespaceContext },
  ): Promise<void> {
    const { key } = address
    const { context, intent } = options
    try {
      if (this.isChartWindow()) return await this.sendToMainWindow(address, { changes, intent }, context)
      // A record that cannot be read must not be replaced by its changes alone.
      const stored = await this.load(key, { ...options, throwOnError: true })
      await this.write(key, withChanges(stored, changes), options)
    } catch (error) {
      reportFailure('persistEntries', key, error, options)
    }
  }

  private track(write: Promise<void>): Promise<void> {
    const forget = () => this.runningWrites.delete(write)
    this.runningWrites.add(write)
    write.then(forget, forget)
    return write
  }

  private noteChange(key: string, nowMs: number): void {
    this._locallyModifiedKeys.add(key)
    this._localModifiedAt.set(key, nowMs)
  }

  private async write(key: string, value: unknown, options: PersistenceOptions): Promise<void> {
    const { context = this.context, throwOnError, intent } = options
    const address = this.writableAddress(key, options, 'write')
    if (!address) return
    try {
      this.assertNamespaceContext(context)
      this.cancelPendingWrite(key, context)
      const nowMs = Date.now()
      this.noteChange(key, nowMs)
      if (this.isChartWindow()) return await this.sendToMainWindow(address, { value, intent }, context)
      const stored = toStoredForm(key, value, nowMs)
      const json = toShortJson(stored)
      this.tabCopies.keep(address, stored)
      const buffered = this.copies.bufferText(address)
      // Once the shadow holds the change it will be loaded again, even if the rest of this write is dropped.
      const isShadowed = json !== undefined && this.writeShadow(address, json)
      if (isShadowed) this.markDirty({ ...address, intent })

      const set = () => context.adapter.set(this.getNamespacedKey(key, context), stored, json)
      // With no migration to wait for, what is flushed right before a change of user still belongs to the one who leaves.
      await (this.isReady ? context.ready.then(set) : this.inContext(context, set))
      // A page hide may have buffered a newer value meanwhile.
      if (buffered !== null && buffered === this.copies.bufferText(address)) this.copies.removeBuffer(address)
      if (!isShadowed) this.markDirty({ ...address, intent })
      // Without a time, the shadow copy can't win against the value that the host had when other windows heard of it.
      if (!isShadowed || updateTimeOf(stored) === 0) this.copies.tellOtherWindows(address)
    } catch (error) {
      if (error instanceof NamespaceChangedError) log.error('persist dropped (namespace changed):', key)
      else log.error('persist failed:', key, error)
      if (error instanceof StorageFullError) this.warnOfFullStorage(key)
      if (throwOnError) throw error
    }
    // The value is stored, but what the caller does next was meant for a user who has left.
    if (throwOnError) this.assertNamespaceContext(context)
  }

  /** Resolves once the change is stored there, and rejects when it can't be. */
  private async sendToMainWindow(
    { namespace, key }: Address,
    change: Pick<WindowChange, 'value' | 'changes' | 'intent'>,
    context: NamespaceContext,
  ): Promise<void> {
    const seen = this.seenEntries.get(key) ?? []
    this.seenEntries.set(key, [...new Set([...seen, ...namesOfEntries(key, toStoredForm(key, change.value, 0))])])
    try {
      await this.windowChanges.send({ namespace, key, ...change, seen })
    } catch (error) {
      if (error instanceof StorageFullError) this.warnOfFullStorage(key)
      throw error
    }
    this.assertNamespaceContext(context)
  }

  private async storeWindowChange({ namespace, key, value, changes, intent, seen }: WindowChange): Promise<void> {
    const { context } = this
    if (namespace !== context.namespace) throw new Error('Another user is signed in.')
    const options = { context, intent, throwOnError: true }
    if (changes) return this.persistEntries(key, withOwnFields(key, changes, {}), options)
    if (value === undefined) return this.remove(key, options)
    const stored = await this.loadRaw(key, options)
    // What either side has deleted since the window read the list stays deleted.
    const changed = toStoredForm(key, withOwnFields(key, value, stored), Date.now())
    const joined = joinStoredValues(key, changed, stored, {
      byWinner: seen,
      byLoser: seen,
    })
    await this.persist(key, fromStoredForm(joined), options)
  }

  private enter(namespace: Namespace, ready: Promise<void>): NamespaceContext {
    const generation = this.context ? this.context.generation + 1 : 0
    const adapter = namespace === null ? new MemoryStorageAdapter() : this.storage.adapter
    const context = Object.freeze({ namespace, generation, adapter, ready })
    this.context = context
    this.isReady = false
    ready.then(
      () => (this.isReady ||= context === this.context),
      // The migrator has reported the failure already, and each operation of the context will meet it again.
      () => {},
    )
    return context
  }

  /** Runs one call of the adapter after the context's migrations, and checks the context before and after it. */
  private async inContext<Result>(context: NamespaceContext, call: () => Promise<Result>): Promise<Result> {
    await context.ready
    this.assertNamespaceContext(context)
    const result = await call()
    this.assertNamespaceContext(context)
    return result
  }

  private writableAddress(key: string, options: PersistenceOptions, act: 'write' | 'removal'): Address | undefined {
    const { namespace } = options.context ?? this.context
    if (namespace !== null) return { namespace, key }
    if (options.throwOnError) throw new Error(`Persistence is disabled; cannot confirm ${act} for key: ${key}`)
    return undefined
  }

  private writeShadow(address: Address, json: string): boolean {
    try {
      return isSyncedKey(address.key) && this.copies.writeShadow(address, json)
    } catch (error) {
      log.error('persist sync localStorage write failed:', address.key, error)
      return false
    }
  }

  private _pickNewest(address: Address, stored: unknown, context: NamespaceContext): unknown {
    const shadow = this.copies.newerShadow(address, stored)
    if (shadow === undefined) return stored
    if (!this.isChartWindow()) {
      context.adapter
        .set(this.getNamespacedKey(address.key, context), shadow)
        .catch((error) => log.warn('shadow repair failed:', address.key, error))
    }
    return shadow
  }

  private markDirty(dirty: DirtyKey): void {
    if (isSyncedKey(dirty.key)) this.events.emit('dirty', dirty)
  }

  private cancelPendingWrite(key: string, context: NamespaceContext): void {
    const id = getPendingWriteId(key, context)
    clearTimeout(this._pendingWrites.get(id)?.timer)
    this._pendingWrites.delete(id)
  }

  private takePendingWrites(): PendingWrite[] {
    const writes = [...this._pendingWrites.values()]
    for (const { timer } of writes) clearTimeout(timer)
    this._pendingWrites.clear()
    return writes
  }

  private warnOfFullStorage(key: string): void {
    // Each change that is lost is a new one.
    if (Date.now() - this.warnedOfFullStorageAt < REPEAT_WARNING_AFTER_MS) return
    this.warnedOfFullStorageAt = Date.now()
    warnUser('stateUi.persistence.storageFull', { key, reason: 'full', details: {} })
  }
}

export const persistenceManager = new PersistenceManager(
  openPageStorage(() =>
    warnUser('stateUi.persistence.nothingKept', { key: '_storage', reason: 'unavailable', details: {} }),
  ),
)

onStartFresh(() => persistenceManager.open(createMemoryStorage()))

/** Calls back whenever the user changes: at a sign-in, a sign-out and a switch to another account. */
export function onUserNamespaceChange(callback: (namespace: Namespace) => void): Release {
  return persistenceManager.onNamespaceChange(callback)
}

function getPendingWriteId(key: string, { generation, namespace }: NamespaceContext): string {
  return `${generation}:${describeNamespace(namespace)}:${key}`
}

function reportFailure(operation: string, key: string, error: unknown, options: PersistenceOptions): undefined {
  if (!(error instanceof NamespaceChangedError)) log.warn(`${operation} failed:`, key, error)
  if (options.throwOnError) throw error
}
