import { importForUser } from '#app/i18n/i18n.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { fromStoredForm, isMissing, toStoredForm } from '#packages/core/storage/storedForm.ts'
import {
  HABIT_KEYS,
  isSyncedKey,
  LOCAL_ONLY_STORE_KEYS,
  ownerOf,
  REBUILDABLE_CACHE_KEYS,
  SYNCABLE_STORE_KEYS,
} from '#packages/core/storage/storeKeys.ts'
import type { HostStoreAdapter } from './adapters/StorageAdapter.ts'
import { joinStoredValues } from '#packages/core/storage/madeLists.ts'
import { DESKTOP_NAMESPACE } from './namespaces.ts'
import { warnUser } from './persistenceEvents.ts'
import { DRAWINGS_CACHE_KEY, RECOVERY_KEY, REVISIONS_KEY, UNWRITTEN_KEY } from '#state/drawings/storage/storageKeys.ts'
import { LAST_WRITER_KEY, OWED_KEY, REVIEW_STORAGE_KEY, UNSAVED_KEY } from '#state/review/storage/reviewKeys.ts'
import { joinUnsentItems, WATCHLIST_SYNC_META_KEY } from '#state/watchlist/server/WatchlistSyncMeta.ts'
import type { Address } from './SyncCopies.ts'

const LEGACY_FLAG_KEY = '__migrated__'
const SCHEMA_VERSION_KEY = '_schemaVersion'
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
  [SCHEMA_VERSION_KEY, ...SYNCABLE_STORE_KEYS, ...LOCAL_ONLY_STORE_KEYS].filter((key) => !UNMOVED_KEYS.has(key)),
)

/** These are joined with what the account has, by rules of their own. */
const SCRIPTS_KEY = 'scripts'
const DRAFT_KEY = 'editorDraft'
const OWN_RULES: ReadonlySet<string> = new Set([REVIEW_STORAGE_KEY, SCRIPTS_KEY, DRAFT_KEY, DRAWINGS_CACHE_KEY])

/** A guest's deletions would take scripts from the account. */
const DELETED_SCRIPTS_KEY = 'deletedScriptCloudIds'
/** For each script, what the user has set for it. */
const INPUTS_KEY = 'scriptInputOverridesById'

/** A guest's setting gets this time, so that the first pull prefers the one that the account has at the service. */
const OLDEST_TIME_MS = 1

const log = createLogger('PersistenceManager')

/** Reaches stored forms in any namespace, whichever is current. */
export interface NamespaceAccess {
  /** What this tab shows of a key that is a tab's own, or else what is stored for all of them. */
  get(address: Address): Promise<unknown>
  getShared(address: Address): Promise<unknown>
  set(address: Address, stored: unknown): Promise<void>
  /** Another tab has signed in, and this one follows it. */
  readonly isFollowing: boolean
  /** This tab goes on showing its own value. What is stored for all of them stays, in both places. */
  carryOver(source: Address, target: Address): void
  delete(address: Address): Promise<void>
  /** The entries of the page's key-value store whose keys begin with this, as texts by their names. */
  entriesBelow(address: Address): [name: string, text: string][]
  removeEntry(name: string): void
  /** These two read and write one entry of that store as JSON. Undefined removes it. */
  getEntry(address: Address): unknown
  setEntry(address: Address, value: unknown): void
  /** Moves the entries of the page's key-value store whose keys begin with this, where the other namespace has none. */
  moveEntries(source: Address, namespace: string): void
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
 * Joins a guest's workspace into that of the user who signs in, who then has both what the account had and what the guest
 * has made. Of a setting, the account's value stays, but for the instrument that the page's address names. Each key is
 * removed from the guest's workspace once the user has it, or it would go to the next one who signs in here too. Only the
 * settings of the device stay behind as well.
 *
 * Running it again does no harm, and completes a run that was cut off.
 */
export async function migrateAnonymousData(from: string, to: string, access: NamespaceAccess): Promise<void> {
  try {
    let count = 0
    for (const key of MIGRATED_KEYS) if (!OWN_RULES.has(key) && (await handOver(key, from, to, access))) count++
    for (const key of Object.values(HABIT_KEYS)) access.moveEntries(at(from, key), to)
    await handOverScripts(from, to, access)
    await handOverDrawings(from, to, access)
    await handOverWatchlistAdditions(from, to, access)
    await handOverReview(from, to, access)
    if (count > 0) log.info(`Moved ${count} keys from ${from} to ${to}`)
  } catch (error) {
    log.warn('migrateAnonymousData failed:', error)
    throw error
  }
}

/** Returns whether the guest had the key. */
async function handOver(key: string, from: string, to: string, access: NamespaceAccess): Promise<boolean> {
  const [source, target] = [at(from, key), at(to, key)]
  const value = await access.get(source)
  if (isMissing(value)) return false
  if (ownerOf(key) === 'tab' && (access.isFollowing || isMissing(await access.getShared(source)))) {
    // The guest's other tab has signed in, and moves the shared value. This one only goes on showing its own: if it stored
    // that, the account would lose what it had on all devices.
    access.carryOver(source, target)
    return true
  }
  const existing = await access.getShared(target)
  // A tab that has followed the sign-in shows its own value there. If it finishes the move, the account gets that one.
  const given = isMissing(existing) ? ((await access.get(target)) ?? value) : value
  const joined = joinWork(key, existing, given)
  if (joined !== existing) await access.set(target, joined)
  if (ownerOf(key) === 'device' || key === SCHEMA_VERSION_KEY) return true
  // The key is marked before its source goes, because a run that is cut off and resumed no longer finds it.
  if (isSyncedKey(key)) access.markDirty(target)
  await access.delete(source)
  return true
}

function joinWork(key: string, own: unknown, guest: unknown): unknown {
  if (key === DELETED_SCRIPTS_KEY) return own
  if (isMissing(own)) return toStoredForm(key, fromStoredForm(guest), OLDEST_TIME_MS)
  if (key === INPUTS_KEY && isPlainRecord(own) && isPlainRecord(guest)) return { ...guest, ...own }
  return joinStoredValues(key, own, guest)
}

/** Of two unsaved texts in the studio, the newer one stays in the editor, and the other becomes a script. */
async function handOverScripts(from: string, to: string, access: NamespaceAccess): Promise<void> {
  const scripts = await access.get(at(from, SCRIPTS_KEY))
  const isRefused = refuseOversizedScripts(to, scripts)
  // The text that was stored last may be another tab's.
  const draft = at(from, DRAFT_KEY)
  const drafts = [await access.get(draft), await access.getShared(draft)].filter((one) => !isMissing(one))
  if ((isRefused || isMissing(scripts)) && drafts.length === 0) return
  // An unsaved text that becomes a script may take its name from the interface's texts.
  const { joinGuestScripts } = await importForUser(() => import('./joinGuestScripts.ts'))
  const joined = joinGuestScripts(
    { scripts: isRefused ? [] : scripts, drafts },
    { scripts: await access.get(at(to, SCRIPTS_KEY)), drafts: [await access.get(at(to, DRAFT_KEY))] },
  )
  await access.set(at(to, SCRIPTS_KEY), joined.scripts)
  if (!isMissing(joined.draft)) await access.set(at(to, DRAFT_KEY), joined.draft)
  if (!isRefused) await access.delete(at(from, SCRIPTS_KEY))
  await access.delete(draft)
}

async function handOverDrawings(from: string, to: string, access: NamespaceAccess): Promise<void> {
  const lists = await access.get(at(from, DRAWINGS_CACHE_KEY))
  const unwritten = access.getEntry(at(from, UNWRITTEN_KEY))
  if (isMissing(lists) && isMissing(unwritten)) return
  const { joinGuestDrawings } = await import('#state/drawings/storage/joinGuestDrawings.ts')
  const joined = joinGuestDrawings(
    { lists, unwritten },
    {
      lists: await access.get(at(to, DRAWINGS_CACHE_KEY)),
      recovery: access.getEntry(at(to, RECOVERY_KEY)),
      revisions: access.getEntry(at(to, REVISIONS_KEY)),
    },
  )
  // A list whose revision is known would be replaced by the cloud's. So the revisions go first.
  access.setEntry(at(to, REVISIONS_KEY), joined.revisions)
  access.setEntry(at(to, RECOVERY_KEY), joined.recovery)
  await access.set(at(to, DRAWINGS_CACHE_KEY), joined.lists)
  await access.delete(at(from, DRAWINGS_CACHE_KEY))
  access.setEntry(at(from, UNWRITTEN_KEY), undefined)
}

/** What the guest added is still to be sent. The guest's removals are dropped, or they would delete from the account. */
async function handOverWatchlistAdditions(from: string, to: string, access: NamespaceAccess): Promise<void> {
  const guest = await access.get(at(from, WATCHLIST_SYNC_META_KEY))
  if (isMissing(guest)) return
  const joined = joinUnsentItems(await access.get(at(to, WATCHLIST_SYNC_META_KEY)), guest)
  if (joined) await access.set(at(to, WATCHLIST_SYNC_META_KEY), joined)
  await access.delete(at(from, WATCHLIST_SYNC_META_KEY))
}

/** A ledger that stayed behind would go to the next account that signs in here. */
async function handOverReview(from: string, to: string, access: NamespaceAccess): Promise<void> {
  const guest = await access.get(at(from, REVIEW_STORAGE_KEY))
  const unsaved = access.entriesBelow(at(from, UNSAVED_KEY))
  if (isMissing(guest) && unsaved.length === 0) return
  const { joinGuestReview } = await import('#state/review/storage/joinGuestReview.ts')
  const unsavedThere = access.entriesBelow(at(to, UNSAVED_KEY))
  const textsOf = (entries: [string, string][]) => entries.map(([, text]) => text)
  const joined = joinGuestReview(
    { stored: guest, unsaved: textsOf(unsaved) },
    { stored: await access.get(at(to, REVIEW_STORAGE_KEY)), unsaved: textsOf(unsavedThere) },
  )
  await access.set(at(to, REVIEW_STORAGE_KEY), joined)
  // Other devices would miss the guest's holdings until somebody opened the review here.
  if (access.getEntry(at(from, OWED_KEY)) === true) access.setEntry(at(to, OWED_KEY), true)
  await access.delete(at(from, REVIEW_STORAGE_KEY))
  access.setEntry(at(from, OWED_KEY), undefined)
  const outdated = access.entriesBelow(at(to, LAST_WRITER_KEY))
  for (const [name] of [...unsaved, ...unsavedThere, ...outdated]) access.removeEntry(name)
}

function refuseOversizedScripts(namespace: string, value: unknown): boolean {
  if (!Array.isArray(value) || value.length <= OVERSIZED_SCRIPTS_LIMIT) return false
  log.warn(`Skipping oversized scripts migration (${value.length} items) to ${namespace}`)
  const details = { count: value.length, threshold: OVERSIZED_SCRIPTS_LIMIT }
  warnUser('stateUi.persistence.scriptsNotSynced', { key: SCRIPTS_KEY, reason: 'oversized', details })
  return true
}

function at(namespace: string, key: string): Address {
  return { namespace, key }
}
