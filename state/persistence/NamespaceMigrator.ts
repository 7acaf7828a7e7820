import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { KEY_PREFIX } from './adapters/PageEntries.ts'
import type { PageStorage } from './adapters/pageStorage.ts'
import { HostStoreAdapter } from './adapters/StorageAdapter.ts'
import { migrateAnonymousData, migrateToNamespace, type NamespaceAccess } from './namespaceMigrations.ts'
import { describeNamespace, isAnonymousNamespace, type Namespace } from './namespaces.ts'
import { warnUser } from './persistenceEvents.ts'
import { nameOf, type Address, type SyncCopies } from './SyncCopies.ts'

const LEGACY_MIGRATION_TIMEOUT_MS = 15_000
/** While the anonymous workspace is being copied to a user, this key of theirs holds the namespace it comes from. */
const UNFINISHED_COPY_KEY = '_unfinishedCopy'

const log = createLogger('PersistenceManager')

interface MigratorHost {
  storage: PageStorage
  copies: SyncCopies
  isReadOnly(): boolean
  markDirty(address: Address): void
}

/** Decides which moves of stored data a namespace must wait for, runs them one after another, and reports failures. */
export class NamespaceMigrator {
  private legacyMigrationPromise: Promise<void> | undefined
  private legacyMigrationComplete = false

  constructor(private readonly host: MigratorHost) {}

  /** A copy that a closed tab cut off is finished now. If that fails, the user's own workspace must still open. */
  async atStart(namespace: string): Promise<void> {
    await this.observeMigrationFailure(this.ensureLegacyNamespaceMigration(), namespace)
    const from = this.host.storage.entries.get(unfinishedCopyName(namespace))
    if (from === null || !isAnonymousNamespace(from) || this.host.isReadOnly()) return
    await this.observeMigrationFailure(this.copy(from, namespace), namespace).catch(() => {})
  }

  atSwitch(from: Namespace, to: Namespace, earlier: Promise<void>): Promise<void> {
    const moved = earlier.catch(() => {}).then(() => this.ensureLegacyNamespaceMigration())
    const isSignIn = from !== null && to !== null && isAnonymousNamespace(from) && !isAnonymousNamespace(to)
    if (!isSignIn || this.host.isReadOnly()) return this.observeMigrationFailure(moved, to)
    try {
      this.host.storage.entries.set(unfinishedCopyName(to), from)
    } catch (error) {
      log.warn('The copy cannot be resumed if this tab is closed.', error)
    }
    return this.observeMigrationFailure(
      moved.then(() => this.copy(from, to)),
      to,
    )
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

  private async copy(from: string, to: string): Promise<void> {
    try {
      await migrateAnonymousData(from, to, this.createAccess())
    } finally {
      this.host.storage.entries.remove(unfinishedCopyName(to))
    }
  }

  private createAccess(): NamespaceAccess {
    const { storage, copies } = this.host
    const namesBelow = (address: Address) => {
      const prefix = nameOf(KEY_PREFIX, address)
      return storage.entries.names().filter((name) => name.startsWith(prefix))
    }
    return {
      async get(address) {
        const stored = await storage.adapter.get(nameOf('', address))
        const newest = copies.winningBuffer(address, stored) ?? stored
        return copies.newerShadow(address, newest) ?? newest
      },
      set: (address, stored) => storage.adapter.set(nameOf('', address), stored),
      delete(address) {
        copies.removeAll(address)
        return storage.adapter.delete(nameOf('', address))
      },
      markDirty: (address) => this.host.markDirty(address),
      entriesBelow: (address) => namesBelow(address).map((name) => [name, storage.entries.get(name) ?? '']),
      removeEntry: (name) => storage.entries.remove(name),
      copyEntries(source, namespace) {
        const start = nameOf(KEY_PREFIX, { ...source, key: '' }).length
        try {
          for (const name of namesBelow(source)) {
            const copy = nameOf(KEY_PREFIX, { namespace, key: name.slice(start) })
            if (storage.entries.get(copy) === null) storage.entries.set(copy, storage.entries.get(name) ?? '')
          }
        } catch (error) {
          log.warn(`The entries of "${source.key}" were not copied.`, error)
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
