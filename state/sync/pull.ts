// From the service to this device. A push that meets a conflict settles it by the same rules.
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { contentHash, isEmptyValue, updateTimeOf } from '#packages/core/storage/storedForm.ts'
import { isSyncedKey, SYNCABLE_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { CloudSyncEntry } from '#packages/core/wire/storeSync.ts'
import { joinStoredValues } from '#packages/core/storage/madeLists.ts'
import type { SyncOperation, TrustedCloudIdentity } from './SyncOperation.ts'

type Outcome = 'skipped' | 'reconciled' | 'kept' | 'written' | 'failed'

const log = createLogger('CloudSync')

/** Takes in every key that the service has newer, and marks as dirty what this device has newer. */
export async function pullStores(operation: SyncOperation, identity: TrustedCloudIdentity): Promise<void> {
  const entries = await fetchEntries(operation, identity)
  const outcomes = await adoptEntries(operation, entries)
  const queued = await markLocalNewerKeys(operation, entries)
  if (queued > 0) log.info(`Bi-directional sync: ${queued} local-newer keys queued for push`)
  const count = (outcome: Outcome) => outcomes.filter((other) => other === outcome).length
  log.info(
    `Pull complete: ${count('written')} stores updated from cloud, ${count('reconciled')} identical revisions reconciled`,
  )
}

export async function fetchEntries(
  operation: SyncOperation,
  identity: TrustedCloudIdentity,
  keys?: readonly string[],
): Promise<Map<string, CloudSyncEntry>> {
  const query = keys ? `?keys=${keys.map(encodeURIComponent).join(',')}` : ''
  const { stores } = fieldsOf(await operation.request(OPERATIONS_ROUTES.sync + query, identity))
  // Taken for an empty account, such an answer would make this device push all that it has.
  if (!isRecord(stores)) throw new Error('The answer holds no stores.')
  return new Map(
    Object.entries(stores).flatMap(([key, entry]) => {
      const { data, updatedAt } = fieldsOf(entry)
      return isSyncedKey(key) && data !== undefined && isFiniteNumber(updatedAt) ? [[key, { data, updatedAt }]] : []
    }),
  )
}

/** A key that cannot be stored costs no other, and keeps its base, so that the next pull fetches it again. */
export function adoptEntries(operation: SyncOperation, entries: Map<string, CloudSyncEntry>): Promise<Outcome[]> {
  operation.flushPendingWrites()
  const adopt = ([key, entry]: [string, CloudSyncEntry]) =>
    adoptEntry(operation, key, entry).catch((error): Outcome => {
      operation.check()
      log.warn(`"${key}" could not be taken from the cloud.`, messageOf(error))
      return 'failed'
    })
  return Promise.all([...entries].map(adopt))
}

/** The newest revision that a local value is known to build on. */
export function baseOf(operation: SyncOperation, key: string, stored: unknown): number | undefined {
  const bases = [operation.journal.knownOf(key).base, fieldsOf(stored)['__serverUpdatedAt']].filter(isFiniteNumber)
  return bases.length > 0 ? Math.max(...bases) : undefined
}

async function adoptEntry(operation: SyncOperation, key: string, entry: CloudSyncEntry): Promise<Outcome> {
  const { journal } = operation
  const { data, updatedAt: revision } = entry
  const isSeen = () => revision <= (journal.knownOf(key).base ?? -1)
  if (isSeen()) return 'skipped'
  const local = await operation.read(key)
  if (isSeen()) return 'skipped'

  const { stored } = local
  const remoteHash = contentHash(data)
  const localHash = stored === undefined ? undefined : contentHash(stored)
  if (localHash === remoteHash) {
    journal.noteRevision(key, revision, { data, hash: remoteHash })
    if (!local.isOutdated()) journal.markClean([key])
    return 'reconciled'
  }

  // What this device has pushed itself tells nothing new, also while the answer to that push is missing.
  const isOwnPush = journal.wasSent(key, remoteHash)
  const isFirstPull = baseOf(operation, key, stored) === undefined && !isOwnPush
  const isWorthKeeping = stored !== undefined && (!isEmptyValue(stored) || journal.hasClearIntent(key))
  const isChangedHere =
    isWorthKeeping && (isFirstPull || (journal.isDirty(key) && localHash !== journal.knownOf(key).hash))
  const localWins = isChangedHere && (!isFirstPull || isEmptyValue(data) || updateTimeOf(stored) >= remoteTimeOf(entry))

  const remote = toLocalForm(entry)
  const { here, byService } = journal.entriesSeen(key)
  const [winner, loser, seen] = localWins
    ? [stored, remote, { byWinner: here, byLoser: byService }]
    : [remote, isChangedHere ? stored : undefined, { byWinner: byService, byLoser: here }]
  const value = localWins && isOwnPush ? stored : joinStoredValues(key, winner, loser, seen)
  if (local.isOutdated()) return adoptEntry(operation, key, entry)
  // The mark goes first, so that a tab that closes during the write still leaves the joined value to be pushed.
  if (value !== remote) journal.markDirty([key])
  if (value !== stored) await operation.write(key, value)
  // An edit during the write has replaced the value without knowing the service's.
  if (local.isOutdated()) return adoptEntry(operation, key, entry)
  journal.noteRevision(key, revision, { data, hash: remoteHash })
  if (value === remote) journal.markClean([key])
  return value === stored ? 'kept' : 'written'
}

/** Finds changes whose mark was lost, and values that the service has never had. Returns their number. */
async function markLocalNewerKeys(operation: SyncOperation, entries: Map<string, CloudSyncEntry>): Promise<number> {
  const { journal } = operation
  const values = await Promise.all(SYNCABLE_STORE_KEYS.map((key) => operation.read(key)))
  const newer = SYNCABLE_STORE_KEYS.filter((key, index) => {
    const { stored } = values[index]!
    const entry = entries.get(key)
    if (isEmptyValue(stored)) return false
    if (!entry) return true
    return updateTimeOf(stored) > remoteTimeOf(entry) && contentHash(stored) !== journal.knownOf(key).hash
  })
  for (const key of newer) if (!entries.has(key)) journal.forgetHash(key)
  journal.markDirty(newer)
  return newer.length
}

/** When the value was changed on the device that sent it, or else when the service stored it. */
function remoteTimeOf({ data, updatedAt }: CloudSyncEntry): number {
  return updateTimeOf(data) || updatedAt
}

function toLocalForm(entry: CloudSyncEntry): unknown {
  const { data, updatedAt } = entry
  if (!isRecord(data)) return data
  const times = { __updatedAt: remoteTimeOf(entry), __serverUpdatedAt: updatedAt }
  return Array.isArray(data) ? { __data: data, ...times } : { ...data, ...times }
}
