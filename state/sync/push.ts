// From this device to the service. A key stays dirty until the service has confirmed the very value that it holds.
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { contentHash, isEmptyValue, updateTimeOf } from '#packages/core/storage/storedForm.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { MAX_SYNC_BODY_BYTES, type CloudSyncPushEntry } from '#packages/core/wire/storeSync.ts'
import type { ApiRequestOptions } from '#services/http/apiRequest.ts'
import { adoptEntries, baseOf, fetchEntries } from './pull.ts'
import type { SyncOperation, TrustedCloudIdentity } from './SyncOperation.ts'

/** Browsers refuse a request that is to outlive its page when its body has more than 64 KiB. */
const MAX_KEEPALIVE_BYTES = 60 * 1024
/** An allowance for the braces and the key around an entry. */
const ENTRY_FRAME_BYTES = 128

interface Outgoing {
  key: string
  entry: CloudSyncPushEntry
  /** The `contentHash` of the entry's data. */
  hash: string
}

/** The keys of a push that the service did not take. */
export interface PushOutcome {
  confirmed: string[]
  /** The service skipped them, or could not store them. */
  refused: string[]
  /** Another device has changed them, and that change could not be taken in. */
  unsettled: string[]
}

const log = createLogger('CloudSync')

export async function pushDirtyKeys(
  operation: SyncOperation,
  identity: TrustedCloudIdentity,
  pushId: string,
): Promise<PushOutcome> {
  const changed: Outgoing[] = []
  for (const key of operation.journal.dirtyKeys) {
    const { stored, isOutdated } = await operation.read(key)
    const outgoing = toOutgoing(operation, key, stored)
    if (outgoing) changed.push(outgoing)
    else if (!isOutdated()) operation.journal.markClean([key])
  }
  const sent = takeWhatFits(changed, MAX_SYNC_BODY_BYTES)
  // A value that fits into no request is refused here, as the service would refuse it.
  const oversized = changed.filter((one) => takeWhatFits([one], MAX_SYNC_BODY_BYTES).length === 0).map(({ key }) => key)
  if (sent.length === 0) return { confirmed: [], refused: oversized, unsettled: [] }

  const { confirmed, conflicts, refused } = await send(operation, identity, sent)
  log.info(
    `Push complete [${pushId}]: ${confirmed.length} updated, ${refused.length} skipped, ${conflicts.length} conflicts`,
  )
  if (conflicts.length + refused.length > 0) log.warn('Cloud sync rejected keys', { skipped: refused, conflicts })
  const unsettled = conflicts.length > 0 ? await settleConflicts(operation, identity, conflicts) : []
  return { confirmed, refused: [...refused, ...oversized], unsettled }
}

/** Sends what fits before it first waits, since a page that is being hidden may get no further turn. */
export async function pushWhileHiding(operation: SyncOperation, identity: TrustedCloudIdentity): Promise<void> {
  const changed = operation.journal.dirtyKeys.flatMap(
    (key) => toOutgoing(operation, key, operation.readAtOnce(key)) ?? [],
  )
  const sent = takeWhatFits(changed, MAX_KEEPALIVE_BYTES)
  // The request carries no signal: a sign-out that follows at once must not cancel the user's last changes.
  if (sent.length > 0) await send(operation, identity, sent, { keepalive: true, skipThrottle: true, signal: undefined })
}

/** Returns nothing for a value that need not be sent. */
function toOutgoing(operation: SyncOperation, key: string, stored: unknown): Outgoing | undefined {
  const { journal } = operation
  if (stored === undefined || (isEmptyValue(stored) && !journal.hasClearIntent(key))) return undefined
  const hash = contentHash(stored)
  if (hash === journal.knownOf(key).hash) return undefined
  const updatedAt = updateTimeOf(stored) || Date.now()
  return { key, hash, entry: { data: stored, updatedAt, baseServerUpdatedAt: baseOf(operation, key, stored) } }
}

/** The others stay dirty, and go out with the next push. */
function takeWhatFits(changed: readonly Outgoing[], maxBytes: number): Outgoing[] {
  let freeBytes = maxBytes
  return changed.filter(({ entry }) => {
    const bytes = new Blob([JSON.stringify(entry)]).size + ENTRY_FRAME_BYTES
    if (bytes > freeBytes) return false
    freeBytes -= bytes
    return true
  })
}

/** Only a key that the answer lists as updated is confirmed. One that it does not mention counts as refused. */
async function send(
  operation: SyncOperation,
  identity: TrustedCloudIdentity,
  sent: readonly Outgoing[],
  options?: ApiRequestOptions,
) {
  for (const { key, hash, entry } of sent) operation.journal.noteSent(key, { data: entry.data, hash })
  const body = { stores: Object.fromEntries(sent.map(({ key, entry }) => [key, entry])) }
  const answer = fieldsOf(
    await operation.request(OPERATIONS_ROUTES.sync, identity, { method: 'POST', body, ...options }),
  )
  if (!Array.isArray(answer['updated'])) throw new Error('The answer names no updated keys.')
  const isIn = (list: string, key: string) => listOf(answer[list]).includes(key)

  const result = { confirmed: [] as string[], conflicts: [] as string[], refused: [] as string[] }
  for (const { key, hash, entry } of sent) {
    const revision = fieldsOf(answer['serverUpdatedAt'])[key]
    if (isIn('conflicts', key)) {
      result.conflicts.push(key)
    } else if (isIn('updated', key) && !isIn('skipped', key) && !isIn('errored', key) && isFiniteNumber(revision)) {
      result.confirmed.push(key)
      operation.journal.noteRevision(key, revision, { data: entry.data, hash })
      await markCleanIfUnchanged(operation, key, hash)
    } else {
      result.refused.push(key)
    }
  }
  return result
}

/** The value is read again, because this tab or another may have changed it while it was on its way. */
async function markCleanIfUnchanged(operation: SyncOperation, key: string, sentHash: string): Promise<void> {
  const { stored, isOutdated } = await operation.read(key)
  if (!isOutdated() && (stored === undefined || contentHash(stored) === sentHash)) operation.journal.markClean([key])
}

/** A base rises only once the service's value has been taken in, or the retry would overwrite it unseen. */
async function settleConflicts(operation: SyncOperation, identity: TrustedCloudIdentity, keys: string[]) {
  const basesBefore = keys.map((key) => operation.journal.knownOf(key).base)
  try {
    await adoptEntries(operation, await fetchEntries(operation, identity, keys))
  } catch (error) {
    operation.check()
    log.warn('Cloud sync conflict verification pull failed:', messageOf(error))
  }
  return keys.filter((key, index) => operation.journal.knownOf(key).base === basesBefore[index])
}
