// Notes what the service must still be told about the current user's watchlist, and sends the noted removals.
//
// All tabs share the stored record. So a change is a function, which is applied to the record as it is stored at that
// moment; a tab never writes its own copy back over the entries of the others.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { watchlistApi } from './watchlistApi.ts'
import {
  bySymbol,
  normalizeWatchlistSyncMeta,
  WATCHLIST_SYNC_META_KEY,
  without,
  type UnsentItem,
  type WatchlistDeletionEntry,
  type WatchlistSyncMeta,
} from './WatchlistSyncMeta.ts'

type Change = (meta: WatchlistSyncMeta) => WatchlistSyncMeta

export interface WatchlistFlushResult {
  succeeded: WatchlistDeletionEntry[]
  /** These stay in the outbox, unless they are also rolled back. */
  failed: WatchlistDeletionEntry[]
  /** The members of a batch that the service accepted only in part. The caller must put them back. */
  rolledBack: WatchlistDeletionEntry[]
}

const log = createLogger('Watchlist')

/** The record of one user, as this tab knows it. */
class SharedRecord {
  readonly flushes = new SerialQueue()
  private readonly writes = new SerialQueue()
  private stored = normalizeWatchlistSyncMeta(undefined)
  /** Changes that wait for their turn, and marks whose write failed. */
  private unwritten: { change: Change; isRetried?: boolean }[] = []

  constructor(readonly context: NamespaceContext) {}

  get meta(): WatchlistSyncMeta {
    return this.unwritten.reduce((meta, { change }) => change(meta), this.stored)
  }

  get isCurrent(): boolean {
    return persistenceManager.captureNamespaceContext() === this.context
  }

  refresh(): Promise<void> {
    return this.writes.run(async () => void (this.stored = await this.read()))
  }

  /** The change shows at once. When its write fails it is taken back, or with `keep` joins the next write. */
  update(change: Change, { keep = false } = {}): Promise<void> {
    const own = { change, isRetried: false }
    this.unwritten.push(own)
    return this.writes.run(async () => {
      const due = this.unwritten.filter((entry) => entry === own || entry.isRetried)
      try {
        this.stored = await this.read()
        this.stored = await this.write(due.reduce((meta, entry) => entry.change(meta), this.stored))
        this.unwritten = this.unwritten.filter((entry) => !due.includes(entry))
      } catch (error) {
        if (keep) own.isRetried = true
        else this.unwritten = this.unwritten.filter((entry) => entry !== own)
        throw error
      }
    })
  }

  private async read(): Promise<WatchlistSyncMeta> {
    const options = { context: this.context, throwOnError: true }
    return normalizeWatchlistSyncMeta(await persistenceManager.load(WATCHLIST_SYNC_META_KEY, options))
  }

  private async write(meta: WatchlistSyncMeta): Promise<WatchlistSyncMeta> {
    if (isSameStoredValue(meta, this.stored)) return meta
    await persistenceManager.persist(WATCHLIST_SYNC_META_KEY, meta, { context: this.context, throwOnError: true })
    return meta
  }
}

let record: SharedRecord | undefined
let lastStamp = 0

/** Reads the record again, since another tab may have changed it. */
export async function ensureWatchlistSyncMetaLoaded(): Promise<void> {
  await currentRecord()
    .refresh()
    .catch((error) => log.warn('加载 watchlist 同步元数据失败，使用默认值:', messageOf(error)))
}

export function isWatchlistDirty(): boolean {
  return currentRecord().meta.dirty
}

export function listUnsentItems(): UnsentItem[] {
  return Object.values(currentRecord().meta.unsentItems)
}

export function listWatchlistDeletions(): WatchlistDeletionEntry[] {
  return Object.values(currentRecord().meta.deletionOutbox)
}

/** Returns the notes, which `clearWatchlistDirty` takes once the service has these items. */
export function markWatchlistDirty(items: readonly Omit<UnsentItem, 'changedAt'>[]): UnsentItem[] {
  const changedAt = nextStamp()
  const unsent = items.map((item) => ({ ...item, changedAt }))
  const mark: Change = (meta) => ({
    ...mutated(meta, changedAt),
    unsentItems: {
      ...meta.unsentItems,
      ...bySymbol(unsent.map((item) => withLeftGroups(item, meta.unsentItems[item.symbol]))),
    },
  })
  currentRecord()
    .update(mark, { keep: true })
    .catch((error) => log.warn('持久化 watchlist dirty 标记失败:', messageOf(error)))
  return unsent
}

/** Whatever an item had left before, it has still left, unless it has come back. */
function withLeftGroups(item: UnsentItem, earlier: UnsentItem | undefined): UnsentItem {
  const left = new Set([...(earlier?.leftGroupIds ?? []), ...(item.leftGroupIds ?? [])])
  for (const id of item.groupIds) left.delete(id)
  return { ...item, leftGroupIds: [...left] }
}

/** An item that was changed again since keeps its note. The mark goes with the last note. */
export function clearWatchlistDirty(sent: readonly UnsentItem[]): Promise<void> {
  const lastReconciledAt = Date.now()
  return currentRecord().update((meta) => {
    const done = sent.filter(({ symbol, changedAt }) => meta.unsentItems[symbol]?.changedAt === changedAt)
    const unsentItems = without(meta.unsentItems, done)
    return meta.dirty ? { ...meta, unsentItems, dirty: Object.keys(unsentItems).length > 0, lastReconciledAt } : meta
  })
}

/** Resolves when the removals are stored. When that fails, they are not in the outbox. */
export async function enqueueWatchlistDeletions(
  items: readonly { stock: StockInfo; groupIds: readonly string[]; order: number; addedAt?: number }[],
  batchId?: string,
): Promise<WatchlistDeletionEntry[]> {
  const entries = items.map((item) => ({
    ...item,
    symbol: toQualifiedCode(item.stock),
    deletedAt: nextStamp(),
    batchId,
  }))
  await currentRecord().update((meta) => ({
    ...mutated(meta, entries.at(-1)?.deletedAt ?? 0),
    unsentItems: without(meta.unsentItems, entries),
    deletionOutbox: { ...meta.deletionOutbox, ...bySymbol(entries) },
  }))
  return entries
}

/** For an instrument that is added again, which its earlier removal must not delete later. */
export function cancelWatchlistDeletions(symbols: readonly string[]): Promise<void> {
  const nowMs = Date.now()
  return currentRecord().update((meta) => {
    const waiting = symbols.filter((symbol) => Object.hasOwn(meta.deletionOutbox, symbol))
    if (waiting.length === 0) return meta
    const cancelled = waiting.map((symbol) => ({ symbol }))
    return { ...mutated(meta, nowMs), deletionOutbox: without(meta.deletionOutbox, cancelled) }
  })
}

/**
 * A call that the service fails is reported in the result, and never thrown. `prepare` runs before the first removal is
 * sent. When it fails, none is.
 */
export function flushWatchlistDeletionOutbox(prepare: () => Promise<void>): Promise<WatchlistFlushResult> {
  const shared = currentRecord()
  return shared.flushes.run(async () => {
    const result: WatchlistFlushResult = { succeeded: [], failed: [], rolledBack: [] }
    if (shared.isCurrent) await ensureWatchlistSyncMetaLoaded()
    const waiting = Object.values(shared.meta.deletionOutbox)
    if (waiting.length === 0) return result
    try {
      await prepare()
    } catch (error) {
      log.warn('The removals wait, since the service could not be prepared for them:', messageOf(error))
      return { ...result, failed: waiting }
    }
    for (const batch of intoBatches(Object.values(shared.meta.deletionOutbox))) await sendBatch(shared, batch, result)
    return result
  })
}

async function sendBatch(shared: SharedRecord, batch: WatchlistDeletionEntry[], result: WatchlistFlushResult) {
  if (!shared.isCurrent) return void result.failed.push(...batch)
  // An instrument may have been added again while the removals before it were sent.
  const entries = stillPending(shared.meta, batch)
  const outcomes = await Promise.allSettled(entries.map(({ symbol }) => watchlistApi.remove(symbol)))
  const failed = entries.filter((_, index) => outcomes[index]!.status === 'rejected')
  if (failed.length === entries.length) return void result.failed.push(...failed)
  try {
    await shared.update((meta) => ({
      ...meta,
      deletionOutbox: without(meta.deletionOutbox, stillPending(meta, entries)),
    }))
  } catch {
    // The entries are still in the outbox, and sending a removal twice does no harm.
    return void result.failed.push(...entries)
  }
  result.failed.push(...failed)
  result[failed.length === 0 ? 'succeeded' : 'rolledBack'].push(...entries)
}

/** A single removal is a batch of its own. These come first. */
function intoBatches(entries: WatchlistDeletionEntry[]): WatchlistDeletionEntry[][] {
  const batchIds = new Set(entries.flatMap(({ batchId }) => batchId ?? []))
  return [
    ...entries.filter(({ batchId }) => batchId === undefined).map((entry) => [entry]),
    ...[...batchIds].map((id) => entries.filter(({ batchId }) => batchId === id)),
  ]
}

function stillPending({ deletionOutbox }: WatchlistSyncMeta, entries: WatchlistDeletionEntry[]) {
  return entries.filter(({ symbol, deletedAt }) => deletionOutbox[symbol]?.deletedAt === deletedAt)
}

function mutated(meta: WatchlistSyncMeta, timeMs: number): WatchlistSyncMeta {
  return { ...meta, dirty: true, lastMutationAt: Math.max(meta.lastMutationAt, timeMs) }
}

/** The present time, but never the same twice, so that it tells two changes of one symbol apart. */
function nextStamp(): number {
  return (lastStamp = Math.max(Date.now(), lastStamp + 1))
}

function currentRecord(): SharedRecord {
  return (record = record?.isCurrent ? record : new SharedRecord(persistenceManager.captureNamespaceContext()))
}
