import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isMissing, updateTimeOf } from '#packages/core/storage/storedForm.ts'
import {
  HABIT_KEYS,
  isSyncedKey,
  LOCAL_ONLY_STORE_KEYS,
  REBUILDABLE_CACHE_KEYS,
  SYNCABLE_STORE_KEYS,
} from '#packages/core/storage/storeKeys.ts'
import type { HostStoreAdapter } from './adapters/StorageAdapter.ts'
import { joinStoredValues } from './madeLists.ts'
import { DESKTOP_NAMESPACE } from './namespaces.ts'
import { warnUser } from './persistenceEvents.ts'
import { LAST_WRITER_KEY, REVIEW_STORAGE_KEY, UNSAVED_KEY } from '#state/review/storage/reviewKeys.ts'
import { moveUnsentItems, WATCHLIST_SYNC_META_KEY } from '#state/watchlist/server/WatchlistSyncMeta.ts'
import type { Address } from './SyncCopies.ts'

const LEGACY_FLAG_KEY = '__migrated__'
const OVERSIZED_SCRIPTS_LIMIT = 500

/** Credentials, caches and the bookkeeping of one namespace are no part of a workspace. */
const UNMOVED_KEYS: ReadonlySet<string> = new Set([
  ...REBUILDABLE_CACHE_KEYS,
  'operations_access_token',
  'operations_refresh_token',
  'credentials',
  'remembered_account_v1',
  'dataSource',
  'stockList',
  'stockListUpdatedAt',
  'alerts',
  WATCHLIST_SYNC_META_KEY,
  '_catalog_backup',
  '_catalog_migrated',
  '_catalog_migration_meta',
  LEGACY_FLAG_KEY,
])

/** The schema version goes first. Values that arrived without it would be taken for the oldest form and rewritten. */
const MIGRATED_KEYS: ReadonlySet<string> = new Set(
  ['_schemaVersion', ...SYNCABLE_STORE_KEYS, ...LOCAL_ONLY_STORE_KEYS].filter((key) => !UNMOVED_KEYS.has(key)),
)

const log = createLogger('PersistenceManager')

/** Reaches stored forms in any namespace, whichever is current. */
export interface NamespaceAccess {
  get(address: Address): Promise<unknown>
  set(address: Address, stored: unknown): Promise<void>
  delete(address: Address): Promise<void>
  /** The entries of the page's key-value store whose keys begin with this, as texts by their names. */
  entriesBelow(address: Address): [name: string, text: string][]
  removeEntry(name: string): void
  /** Copies the entries of the page's key-value store whose keys begin with this, where the other namespace has none. */
  copyEntries(source: Address, namespace: string): void
  markDirty(address: Address): void
}

/**
 * Moves the keys that old desktop installations kept without a namespace into the anonymous one. Each key is written
 * before it is deleted and the flag comes last, so the next start finishes a move that failed half-way.
 */
export async function migrateToNamespace(host: HostStoreAdapter): Promise<void> {
  try {
    if ((await host.rawGet(LEGACY_FLAG_KEY)) === true) return
    for (const key of MIGRATED_KEYS) {
      const value = await host.rawGet(key)
      if (isMissing(value)) continue
      await host.rawSet(`${DESKTOP_NAMESPACE}:${key}`, value)
      await host.rawDelete(key)
    }
    await host.rawSet(LEGACY_FLAG_KEY, true)
    log.info('legacy keys migrated to __local__ namespace')
  } catch (error) {
    log.warn('migrateToNamespace failed:', error)
    throw error
  }
}

/**
 * Brings the anonymous workspace along at a sign-in. What the user lacks is copied. Of a synced key the newer value
 * wins, taking along what only the other list has, and the anonymous one is removed;
 * other keys stay where they are as well. Running it again does no harm.
 */
export async function migrateAnonymousData(from: string, to: string, access: NamespaceAccess): Promise<void> {
  const count = { copied: 0, upgraded: 0, cleaned: 0 }
  try {
    for (const key of MIGRATED_KEYS) {
      // It is joined with what the account has.
      if (key === REVIEW_STORAGE_KEY) continue
      const source = { namespace: from, key }
      const target = { namespace: to, key }
      const value = await access.get(source)
      if (isMissing(value)) continue
      const existing = await access.get(target)
      if (isMissing(existing)) {
        if (refuseOversizedScripts(target, value)) continue
        await access.set(target, value)
        count.copied++
      } else if (isSyncedKey(key)) {
        const isNewer = updateTimeOf(value) > updateTimeOf(existing)
        const joined = isNewer ? joinStoredValues(key, value, existing) : joinStoredValues(key, existing, value)
        if (joined !== existing) {
          await access.set(target, joined)
          count.upgraded++
        }
      }
      if (!isSyncedKey(key)) continue
      // The key is marked before its source goes, because a copy that is cut off and resumed no longer finds it.
      access.markDirty(target)
      await access.delete(source)
      count.cleaned++
    }
    // The memberships mean nothing without their groups. The next account would get groups without a name for them.
    await access.delete({ namespace: from, key: 'watchlistGroupAssign' })
    for (const key of Object.values(HABIT_KEYS)) access.copyEntries({ namespace: from, key }, to)
    await handOverWatchlistAdditions(from, to, access)
    await handOverReview(from, to, access)
  } catch (error) {
    log.warn('migrateAnonymousData failed:', error)
    throw error
  }
  if (count.copied + count.upgraded + count.cleaned === 0) return
  log.info(
    `Migrated ${count.copied} keys, upgraded ${count.upgraded} keys, cleaned ${count.cleaned} anonymous source keys from ${from} to ${to}`,
  )
}

/** What the guest added is still to be sent. The guest's removals stay behind, or they would delete from the account. */
async function handOverWatchlistAdditions(from: string, to: string, access: NamespaceAccess): Promise<void> {
  const source = { namespace: from, key: WATCHLIST_SYNC_META_KEY }
  const target = { namespace: to, key: WATCHLIST_SYNC_META_KEY }
  const moved = moveUnsentItems(await access.get(source), await access.get(target))
  if (!moved) return
  await access.set(target, moved.user)
  await access.set(source, moved.guest)
}

/** A ledger that stayed behind would go to the next account that signs in here. */
async function handOverReview(from: string, to: string, access: NamespaceAccess): Promise<void> {
  const source = { namespace: from, key: REVIEW_STORAGE_KEY }
  const target = { namespace: to, key: REVIEW_STORAGE_KEY }
  const guest = await access.get(source)
  const unsaved = access.entriesBelow({ namespace: from, key: UNSAVED_KEY })
  if (isMissing(guest) && unsaved.length === 0) return
  const { joinGuestReview } = await import('#state/review/storage/joinGuestReview.ts')
  const unsavedThere = access.entriesBelow({ namespace: to, key: UNSAVED_KEY })
  const textsOf = (entries: [string, string][]) => entries.map(([, text]) => text)
  const joined = joinGuestReview(
    { stored: guest, unsaved: textsOf(unsaved) },
    { stored: await access.get(target), unsaved: textsOf(unsavedThere) },
  )
  await access.set(target, joined)
  await access.delete(source)
  const outdated = access.entriesBelow({ namespace: to, key: LAST_WRITER_KEY })
  for (const [name] of [...unsaved, ...unsavedThere, ...outdated]) access.removeEntry(name)
}

function refuseOversizedScripts({ namespace, key }: Address, value: unknown): boolean {
  if (key !== 'scripts' || !Array.isArray(value) || value.length <= OVERSIZED_SCRIPTS_LIMIT) return false
  log.warn(`Skipping oversized scripts migration (${value.length} items) to ${namespace}`)
  const details = { count: value.length, threshold: OVERSIZED_SCRIPTS_LIMIT }
  warnUser('stateUi.persistence.scriptsNotSynced', { key, reason: 'oversized', details })
  return true
}
