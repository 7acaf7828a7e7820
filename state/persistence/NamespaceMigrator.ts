import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { KEY_PREFIX } from './adapters/PageEntries.ts'
import type { PageStorage } from './adapters/pageStorage.ts'
import { HostStoreAdapter } from './adapters/StorageAdapter.ts'
import { toJson } from './adapters/WebStorage.ts'
import { lockAcrossTabs } from './lockAcrossTabs.ts'
import { migrateAnonymousData, migrateToNamespace, type NamespaceAccess } from './namespaceMigrations.ts'
import { describeNamespace, isAnonymousNamespace, type Namespace, type NamespaceContext } from './namespaces.ts'
import { warnUser } from './persistenceEvents.ts'
import { nameOf, type Address, type SyncCopies } from './SyncCopies.ts'
import type { TabCopies } from './TabCopies.ts'

const LEGACY_MIGRATION_TIMEOUT_MS = 15_000
/** While the anonymous workspace is being copied to a user, this key of theirs holds the namespace it comes from. */
const UNFINISHED_COPY_KEY = '_unfinishedCopy'

const log = createLogger('PersistenceManager')

interface MigratorHost {
  storage: PageStorage
  copies: SyncCopies
  tabCopies: TabCopies
  isReadOnly(): boolean
  markDirty(address: Address): void
}

/** Decides which moves of stored data a namespace must wait for, runs them one after another, and reports failures. */
export class NamespaceMigrator {
  private legacyMigrationPromise: Promise<void> | undefined
  private legacyMigrationComplete = false

  constructor(private readonly host: MigratorHost) {}

  async atStart(namespace: string): Promise<void> {
    await this.observeMigrationFailure(this.ensureLegacyNamespaceMigration(), namespace)
    await this.finishCopy(namespace)
  }

  /** `running` are the writes that have begun for the one who leaves. They end before the workspace is moved. */
  atSwitch(
    { namespace: from, ready }: NamespaceContext,
    to: Namespace,
    { running, isFollowing }: { running: Promise<void>[]; isFollowing: boolean },
  ): Promise<void> {
    const moved = ready.catch(() => {}).then(() => this.ensureLegacyNamespaceMigration())
    const afterWrites = () => Promise.allSettled(running).then(() => moved)
    const isSignIn = from !== null && to !== null && isAnonymousNamespace(from) && !isAnonymousNamespace(to)
    if (!isSignIn || this.host.isReadOnly()) {
      // What a closed tab has left of a guest's charts would go to the next one who signs in here.
      const isUnfinished = from !== null && this.unfinishedSourceOf(from) !== undefined
      return this.observeMigrationFailure(isUnfinished ? afterWrites().then(() => this.finishCopy(from)) : moved, to)
    }
    try {
      if (!isFollowing) this.host.storage.entries.set(unfinishedCopyName(to), from)
    } catch (error) {
      log.warn('The copy cannot be resumed if this tab is closed.', error)
    }
    return this.observeMigrationFailure(
      afterWrites().then(() => this.copy(from, to, isFollowing)),
      to,
    )
  }

  /** Ends a copy that a closed tab cut off. If that fails, the user's own workspace must still open. */
  private async finishCopy(namespace: string): Promise<void> {
    const from = this.unfinishedSourceOf(namespace)
    if (from) await this.observeMigrationFailure(this.copy(from, namespace), namespace).catch(() => {})
  }

  private unfinishedSourceOf(namespace: string): string | undefined {
    const from = this.host.storage.entries.get(unfinishedCopyName(namespace))
    return from !== null && isAnonymousNamespace(from) && !this.host.isReadOnly() ? from : undefined
  }

  /** One move runs at a time. A caller waits for it only so long, but the move itself goes on. */
  private async ensureLegacyNamespaceMigration(): Promise<void> {
    const { adapter } = this.host.storage
    if (!(adapter instanceof HostStoreAdapter) || this.legacyMigrationComplete || this.host.isReadOnly()) return
    this.legacyMigrationPromise ??= migrateToNamespace(adapter)
      .then(() => void (this.legacyMigrationComplete = true))
      .finally(() => (this.legacyMigrationPromise = undefined))

    const timeout = new Error(`Desktop legacy namespace migration timed out after ${LEGACY_MIGRATION_TIMEOUT_MS}ms`)
    let timer: ReturnType<typeof setTimeout> | undefined
    const expiry = new Promise<never>((_, reject) => (timer = setTimeout(reject, LEGACY_MIGRATION_TIMEOUT_MS, timeout)))
    await Promise.race([this.legacyMigrationPromise, expiry]).finally(() => clearTimeout(timer))
  }

  private async copy(from: string, to: string, isFollowing = false): Promise<void> {
    await lockAcrossTabs(UNFINISHED_COPY_KEY, () => migrateAnonymousData(from, to, this.createAccess(isFollowing)))
    // A tab that only follows leaves the charts to the one that signs in, which may be closed before it has moved them.
    if (!isFollowing) this.host.storage.entries.remove(unfinishedCopyName(to))
  }

  private createAccess(isFollowing: boolean): NamespaceAccess {
    const { storage, copies, tabCopies } = this.host
    const { adapter, entries } = storage
    const namesBelow = (address: Address) => {
      const prefix = nameOf(KEY_PREFIX, address)
      return entries.names().filter((name) => name.startsWith(prefix))
    }
    const getShared = async (address: Address) => {
      const stored = await adapter.get(nameOf('', address))
      const newest = copies.winningBuffer(address, stored) ?? stored
      return copies.newerShadow(address, newest) ?? newest
    }
    return {
      getShared,
      get: async (address) => tabCopies.shown(address) ?? (await getShared(address)),
      set(address, stored) {
        tabCopies.keep(address, stored)
        return adapter.set(nameOf('', address), stored)
      },
      isFollowing,
      carryOver(source, target) {
        const own = tabCopies.shown(source)
        if (own !== undefined) tabCopies.carryOver(target, own)
        tabCopies.forget(source)
      },
      delete(address) {
        copies.removeAll(address)
        tabCopies.forget(address)
        return adapter.delete(nameOf('', address))
      },
      markDirty: (address) => this.host.markDirty(address),
      entriesBelow: (address) => namesBelow(address).map((name) => [name, entries.get(name) ?? '']),
      removeEntry: (name) => entries.remove(name),
      getEntry: (address) => parseJson(entries.get(nameOf(KEY_PREFIX, address)) ?? ''),
      setEntry(address, value) {
        const name = nameOf(KEY_PREFIX, address)
        if (value === undefined) entries.remove(name)
        else entries.set(name, toJson(value))
      },
      moveEntries(source, namespace) {
        const start = nameOf(KEY_PREFIX, { ...source, key: '' }).length
        try {
          const names = namesBelow(source)
          for (const name of names) {
            const key = name.slice(start)
            const moved = nameOf(KEY_PREFIX, { namespace, key })
            const value = tabCopies.shown({ ...source, key }) ?? parseJson(entries.get(name) ?? '')
            if (entries.get(moved) === null) {
              entries.set(moved, toJson(value))
              tabCopies.keep({ namespace, key }, value)
            }
            entries.remove(name)
          }
          // Another tab may have moved the entry, and this one still show a value of its own.
          const [own, target] = [tabCopies.shown(source), { ...source, namespace }]
          if (names.length === 0 && own !== undefined && tabCopies.shown(target) === undefined) {
            tabCopies.keep(target, own)
          }
          tabCopies.forget(source)
        } catch (error) {
          log.warn(`The entries of "${source.key}" were not moved.`, error)
        }
      },
    }
  }

  private observeMigrationFailure(migration: Promise<void>, namespace: Namespace): Promise<void> {
    migration.catch((error) => {
      log.error('namespace migration failed:', namespace, messageOf(error))
      const details = { namespace: describeNamespace(namespace), stage: 'namespace' }
      warnUser('stateUi.persistence.namespaceMigrationFailed', { key: '_namespace', reason: 'failed', details })
    })
    return migration
  }
}

function unfinishedCopyName(namespace: string): string {
  return nameOf(KEY_PREFIX, { namespace, key: UNFINISHED_COPY_KEY })
}
