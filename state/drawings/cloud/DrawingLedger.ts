import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { DrawingsMap } from '#state/drawings/drawingKeys.ts'
import type { DrawingSyncState } from '#state/drawings/DrawingsState.ts'
import { readDrawingRecoveryArea, writeDrawingRecoveryArea } from '#state/drawings/storage/recoveryArea.ts'
import { forgetCachedRevisions, noteCachedRevisions, readCachedRevisions } from '#state/drawings/storage/syncedLists.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'

type LedgerState = DrawingSyncState & { drawingsMap: DrawingsMap }

export interface LedgerHost {
  get(): LedgerState
  set(patch: Partial<DrawingSyncState>): void
  /** Writes the list into the local cache, where it is merged with what other tabs have written since. */
  cacheList(key: string, list: DrawingRecord[], mayOverwrite?: () => boolean): void
  /** Resolves to whether the local cache now holds every list of this tab. */
  flushCache(): Promise<boolean>
}

const log = createLogger('DrawingsStore')

/**
 * How each of one user's lists stands with the cloud: its baseline revision, and whether it is unsent or in conflict.
 * The store holds these facts. The ledger changes them, and keeps in step the two records that outlast the page.
 */
export class DrawingLedger {
  private readonly changeCounts = new Map<string, number>()
  /** The drafts that this tab has put into the recovery area, or has taken from there. */
  private readonly ownDrafts = new Map<string, DrawingRecord[]>()
  private readonly revisionsAtStart: Record<string, number>

  /** It must be made before the cache is read, or it could take a revision for a list that is older. */
  constructor(
    readonly namespace: string,
    private readonly host: LedgerHost,
  ) {
    this.revisionsAtStart = readCachedRevisions(namespace)
  }

  /** Drafts that never reached the cloud replace the cache's lists, and are unsent or in conflict as they were. */
  restore(cached: DrawingsMap): LedgerState {
    const area = readDrawingRecoveryArea(this.namespace)
    const drafts = Object.entries(area?.drawingsMap ?? {})
    if (drafts.length > 0) log.info(`绘图恢复区恢复 ${drafts.length} 个 symbol 的未保存草稿/冲突`)
    for (const [key, list] of drafts) {
      this.ownDrafts.set(key, list)
      if (isSameJson(list, cached[key])) continue
      // The cache's revision says nothing about what the draft contains.
      forgetCachedRevisions(this.namespace, [key])
      this.host.cacheList(key, list)
    }
    const drawingsMap = { ...cached, ...area?.drawingsMap }
    const hasList = (key: string) => Object.hasOwn(drawingsMap, key)
    const isSynced = (key: string) => Object.hasOwn(cached, key) && !area?.pending.includes(key)
    const synced = Object.entries(this.revisionsAtStart).filter(([key]) => isSynced(key))
    return {
      drawingsMap,
      lastSavedVersions: { ...Object.fromEntries(synced), ...area?.lastSavedVersions },
      pendingDrawingSyncKeys: area?.pending.filter(hasList) ?? [],
      drawingSyncConflicts: area?.conflicts.filter(hasList) ?? [],
    }
  }

  listOf(key: string): DrawingRecord[] | undefined {
    return ownValue(this.host.get().drawingsMap, key)
  }

  baselineOf(key: string): number | undefined {
    return ownValue(this.host.get().lastSavedVersions, key)
  }

  /** The revision that another tab has brought into the shared cache, when it is newer than this tab's. */
  newerRevisionInCache(key: string): number | undefined {
    const revision = ownValue(readCachedRevisions(this.namespace), key)
    return revision !== undefined && revision > (this.baselineOf(key) ?? 0) ? revision : undefined
  }

  /**
   * For a list just taken from the cloud. What another tab saved at an earlier revision is part of that list or has been
   * deleted since, so merging it in would bring deleted drawings back. What another tab has not sent yet is merged.
   */
  supersedeOtherTabs(key: string, revision: number): void {
    if (this.newerRevisionInCache(key) === undefined) return
    const mayOverwrite = () =>
      (ownValue(readCachedRevisions(this.namespace), key) ?? Infinity) <= revision &&
      !readDrawingRecoveryArea(this.namespace)?.pending.includes(key)
    this.host.cacheList(key, this.listOf(key) ?? [], mayOverwrite)
  }

  isPending(key: string): boolean {
    return this.host.get().pendingDrawingSyncKeys.includes(key)
  }

  isInConflict(key: string): boolean {
    return this.host.get().drawingSyncConflicts.includes(key)
  }

  /** The function that it returns tells whether a key has been committed since. */
  watchChanges(): (key: string) => boolean {
    const counts = new Map(this.changeCounts)
    return (key) => this.changeCounts.get(key) !== counts.get(key)
  }

  markPending(key: string): void {
    this.changeCounts.set(key, (this.changeCounts.get(key) ?? 0) + 1)
    this.host.set({ pendingDrawingSyncKeys: withKey(this.host.get().pendingDrawingSyncKeys, key, true) })
    this.storeDraft(key)
  }

  markConflict(key: string): void {
    this.host.set({ drawingSyncConflicts: withKey(this.host.get().drawingSyncConflicts, key, true) })
    this.markPending(key)
  }

  /** The key stays pending. */
  endConflict(key: string): void {
    this.host.set({ drawingSyncConflicts: withKey(this.host.get().drawingSyncConflicts, key, false) })
    this.storeDraft(key)
  }

  /** The key's list builds on this revision from now on. It stays pending only if it has changed since it was sent. */
  claim(key: string, revision: number, { staysPending = false } = {}): void {
    const { pendingDrawingSyncKeys, drawingSyncConflicts } = this.host.get()
    this.host.set({
      pendingDrawingSyncKeys: withKey(pendingDrawingSyncKeys, key, staysPending),
      drawingSyncConflicts: withKey(drawingSyncConflicts, key, false),
    })
    this.raiseBaselines(new Map([[key, revision]]))
    this.storeDraft(key)
  }

  raiseBaselines(revisions: ReadonlyMap<string, number>): void {
    if (revisions.size === 0) return
    this.host.set({ lastSavedVersions: { ...this.host.get().lastSavedVersions, ...Object.fromEntries(revisions) } })
    void this.host.flushCache().then((isWritten) => isWritten && noteCachedRevisions(this.namespace, revisions))
  }

  /** Removes the key's draft, whichever tab wrote it. A failure of the storage is thrown. */
  discardDraft(key: string): void {
    writeDrawingRecoveryArea(this.namespace, key, undefined)
    this.ownDrafts.delete(key)
  }

  /** A failure stops no save, since the cloud is then the only safe place. */
  private storeDraft(key: string): void {
    try {
      if (!this.isPending(key)) {
        // Another tab may have put a later draft of its own there.
        const stored = readDrawingRecoveryArea(this.namespace)?.drawingsMap ?? {}
        if (isSameJson(ownValue(stored, key), this.ownDrafts.get(key))) this.discardDraft(key)
        return
      }
      const list = this.listOf(key) ?? []
      const draft = { list, baseline: this.baselineOf(key), isInConflict: this.isInConflict(key) }
      writeDrawingRecoveryArea(this.namespace, key, draft)
      this.ownDrafts.set(key, list)
    } catch (error) {
      log.warn(`绘图恢复区写入失败（${key}）:`, messageOf(error))
      // Without a draft, only this keeps the next start or a sign-out from taking the cached list for a synced one.
      forgetCachedRevisions(this.namespace, [key])
      this.markUnsentInCache(key).catch((cause) => log.warn(`"${key}" could not be noted as unsent.`, messageOf(cause)))
    }
  }

  /**
   * Stands in for a draft that is too large: at the next start neither an older draft nor the cloud's list replaces the
   * cached one. It names no baseline, since the cache may fall behind, so a cloud list that differs ends in a conflict.
   */
  private async markUnsentInCache(key: string): Promise<void> {
    const isCached = await this.host.flushCache()
    if (!isCached || persistenceManager.getNamespace() !== this.namespace) return
    if (!this.isPending(key) || this.ownDrafts.get(key) === this.listOf(key)) return
    const mark = { list: undefined, baseline: undefined, isInConflict: this.isInConflict(key) }
    writeDrawingRecoveryArea(this.namespace, key, mark)
    this.ownDrafts.delete(key)
  }
}

function withKey(keys: string[], key: string, isIn: boolean): string[] {
  if (keys.includes(key) === isIn) return keys
  return isIn ? [...keys, key] : keys.filter((other) => other !== key)
}

function ownValue<Value>(record: Readonly<Record<string, Value>>, key: string): Value | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined
}
