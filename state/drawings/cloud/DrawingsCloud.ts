import { t } from '#app/i18n/i18n.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { readDrawingRecords, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { contentHash } from '#packages/core/storage/storedForm.ts'
import { MAX_KEYS_PER_UPLOAD } from '#packages/core/wire/storeSync.ts'
import { currentUserId, isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { drawingSymbolKey } from '#state/drawings/drawingKeys.ts'
import type { DrawingListState } from '#state/drawings/DrawingsState.ts'
import { expireDrawingTombstones, keepTombstones } from '#state/drawings/editing/tombstones.ts'
import { describeNamespace, isAnonymousNamespace, type NamespaceContext } from '#state/persistence/namespaces.ts'
import { withMissing } from '#state/drawings/storage/joinGuestDrawings.ts'
import { cachedRevisionsEntry, NEVER_SENT, readCachedRevisions } from '#state/drawings/storage/syncedLists.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { UnansweredUploads, withUpload } from '#state/sync/UnansweredUploads.ts'
import { DrawingLedger, type LedgerHost } from './DrawingLedger.ts'
import { BACKGROUND, drawingsApi } from './drawingsApi.ts'

const RETRY_INTERVAL_MS = 10_000

interface CloudHost extends LedgerHost {
  get(): DrawingListState
  set(patch: Partial<DrawingListState>): void
  /** Keeps a list of the cloud on this device, and hands it to the charts. */
  replace(key: string, list: DrawingRecord[]): void
  isSeen(key: string): boolean
}

const log = createLogger('DrawingsStore')

/**
 * The cloud side of one user's drawings: one document for each instrument, each with a revision.
 *
 * A save names the revision that its list builds on. When another device has moved on, the key is in conflict: its list
 * stays on this device, and nothing is sent for it until the user has chosen a side. A list of the cloud replaces the
 * local one only while that has no unsent change. With what somebody has drawn before they signed in, it is joined.
 */
export class DrawingsCloud {
  readonly ledger: DrawingLedger
  /** The retry timer leaves out the keys that the service refused for want of authorisation. */
  private readonly refusedKeys = new Set<string>()
  /** For each key, the list that the service refused as too large. The key is tried again at its next change. */
  private readonly oversizedLists = new Map<string, DrawingRecord[]>()
  private readonly unanswered: UnansweredUploads
  /**
   * The unanswered uploads that this tab's lists build on: its own, and those that it found at its start. What another
   * tab has sent since may hold lines that this one lacks.
   */
  private readonly ownUploads: Map<string, string[]>
  private readonly queues = new Map<string, SerialQueue>()
  private readonly retryTimer = new Timer()

  constructor(
    private readonly context: NamespaceContext,
    private readonly host: CloudHost,
  ) {
    this.ledger = new DrawingLedger(describeNamespace(context.namespace), host)
    this.unanswered = new UnansweredUploads('drawing-unanswered-uploads', this.ledger.namespace)
    this.ownUploads = this.unanswered.read()
  }

  private get isCurrent(): boolean {
    return persistenceManager.captureNamespaceContext() === this.context
  }

  private get canCall(): boolean {
    return this.isCurrent && isSignedIn() && !isDetachedChartWindow() && currentUserId() === this.context.namespace
  }

  dispose(): void {
    this.retryTimer.clear()
  }

  /** The key is noted also while the session is still being restored, and is sent once it stands. */
  commit(key: string, source?: string): void {
    const { ledger } = this
    if (isAnonymousNamespace(this.context.namespace)) return
    if (!ledger.listOf(key)?.length && !this.host.isSeen(key) && ledger.baselineOf(key) === undefined) {
      return log.info(
        `跳过云端写入（${key}）：本会话未见过该标的绘图，空画布可能是云端数据尚未加载完成，写入会误伤云端数据`,
      )
    }
    this.refusedKeys.delete(key)
    ledger.markPending(key)
    void this.queueSave(key, source)
  }

  /** Resolves when each unsent key has had its turn. It goes on trying at intervals while any is left. */
  async savePending(): Promise<void> {
    const keys = this.host.get().pendingDrawingSyncKeys.filter((key) => !this.refusedKeys.has(key))
    await Promise.all(keys.map((key) => this.queueSave(key)))
  }

  /** Resolves to whether the service answered. */
  async fetch(key: string, source: string): Promise<boolean> {
    if (!this.canCall) return false
    const hasChanged = this.ledger.watchChanges()
    try {
      const { drawings, updatedAt } = await drawingsApi.getDocument(key, source)
      if (!this.isCurrent) return false
      if (updatedAt !== null) this.adopt({ [key]: drawings }, { [key]: updatedAt }, hasChanged)
      return true
    } catch (error) {
      if (isRefusal(error)) log.info(`绘图 API 未授权（${key}），回退到内存数据: ${messageOf(error)}`)
      else if (this.isCurrent) log.warn(`从 API 加载绘图失败（${key}），使用内存数据:`, messageOf(error))
      return false
    }
  }

  /** Fetches the lists of which another tab has brought a newer revision to this device. */
  followOtherTab({ key: entryName }: StorageEvent): void {
    const { ledger } = this
    if (entryName !== cachedRevisionsEntry(ledger.namespace)) return
    const keys = Object.keys(readCachedRevisions(ledger.namespace))
    for (const key of keys) if (ledger.newerRevisionInCache(key) !== undefined) void this.fetch(key, BACKGROUND)
  }

  async loadAll(isWanted: () => boolean): Promise<void> {
    if (!this.canCall || !isWanted()) return
    const hasChanged = this.ledger.watchChanges()
    try {
      const { drawingsMap, updatedAtMap } = await drawingsApi.getAllDocuments('startup')
      if (!this.isCurrent || !isWanted()) return
      this.adopt(drawingsMap, updatedAtMap, hasChanged)
      const { deletedDrawingIds, tombstoneTimestamps } = this.host.get()
      this.host.set({ ...expireDrawingTombstones(deletedDrawingIds, tombstoneTimestamps) })
      log.info(`绘图从 API 加载并合并 ${Object.keys(drawingsMap).length} 个 symbol`)
      await this.uploadLocalOnly(updatedAtMap)
    } catch (error) {
      if (this.isCurrent) log.warn('绘图从 API 批量加载失败，尝试从本地缓存恢复:', messageOf(error))
    }
    if (this.isCurrent) void this.savePending()
  }

  /** On failure it rejects with a message for the user, and the conflict remains. */
  async resolve(key: string, choice: 'local' | 'remote'): Promise<void> {
    const { ledger } = this
    const hasChanged = ledger.watchChanges()
    const assertSameUser = () => {
      if (!this.canCall) throw new Error(t('residualUi.store.drawingAccountSwitched'))
    }
    assertSameUser()
    const { drawings, updatedAt } = await drawingsApi.getDocument(key, BACKGROUND)
    assertSameUser()
    if (hasChanged(key)) throw new Error(t('residualUi.store.drawingLocalChanged'))
    if (choice === 'remote') return this.takeRemote(key, drawings, updatedAt ?? 0)

    const revision = await this.send(key, ledger.listOf(key) ?? [], updatedAt ?? 0).catch((error) => {
      throw hasStatus(error, 409) ? new Error(t('residualUi.store.drawingCloudChanged')) : error
    })
    assertSameUser()
    this.confirm(key, revision, { staysPending: hasChanged(key) })
    this.refusedKeys.delete(key)
    log.info(`绘图冲突已裁决（${key}）：保留本机，修订号 → ${revision}`)
    await this.queueSave(key)
  }

  private takeRemote(key: string, list: DrawingRecord[], revision: number): void {
    try {
      this.ledger.discardDraft(key)
    } catch (cause) {
      throw new Error(t('residualUi.store.drawingLocalKept', { message: messageOf(cause) }), { cause })
    }
    this.refusedKeys.delete(key)
    this.host.replace(key, list)
    this.confirm(key, revision)
    log.info(`绘图冲突已裁决（${key}）：使用云端，修订号 → ${revision}`)
  }

  /** A list reaches the charts in the same step as its revision, or their next line would overwrite it unseen. */
  private adopt(
    lists: Record<string, unknown>,
    revisions: Record<string, number>,
    hasChanged: (key: string) => boolean,
  ) {
    const { ledger, host } = this
    const adopted = new Map<string, number>()
    const joinedKeys: string[] = []
    for (const [key, revision] of Object.entries(revisions)) {
      if (revision <= (ledger.baselineOf(key) ?? -1) || hasChanged(key)) continue
      const cloud = readDrawingRecords(lists[key])
      const isUnknownThere = ledger.baselineOf(key) === NEVER_SENT && !ledger.isInConflict(key)
      if (!isUnknownThere && (ledger.isPending(key) || ledger.isInConflict(key))) {
        if (isSameJson(cloud, ledger.listOf(key))) this.confirm(key, revision)
        else if (ledger.isInConflict(key) && (ledger.newerRevisionInCache(key) ?? 0) >= revision) {
          // By now another tab of this device has this revision in the shared cache, with which saving merges the list.
          ledger.endConflict(key)
          void this.queueSave(key)
        } else
          log.info(
            `绘图拉取：${key} 有未保存的本地草稿，保留本地 ${ledger.listOf(key)?.length} 个（云端 ${cloud.length} 个，等待 CAS 保存或冲突裁决）`,
          )
        continue
      }
      host.set({ ...keepTombstones(host.get(), key, (id) => cloud.some((drawing) => drawing.id === id)) })
      const { deletedDrawingIds } = host.get()
      const known = Object.hasOwn(deletedDrawingIds, key)
        ? cloud.filter(({ id }) => !deletedDrawingIds[key]!.includes(id))
        : cloud
      const list = isUnknownThere ? withMissing(known, ledger.listOf(key) ?? []) : known
      if (list !== known) joinedKeys.push(key)
      if (!isSameJson(list, ledger.listOf(key))) host.replace(key, list)
      ledger.supersedeOtherTabs(key, revision)
      adopted.set(key, revision)
    }
    ledger.raiseBaselines(adopted)
    for (const key of joinedKeys) this.commit(key)
  }

  /** For lists that have never been in the cloud, such as those that the user drew as a guest. */
  private async uploadLocalOnly(cloudRevisions: Record<string, number>): Promise<void> {
    const { ledger } = this
    const { drawingsMap } = this.host.get()
    const isAlias = (key: string) => drawingSymbolKey(key) !== key && Object.hasOwn(drawingsMap, drawingSymbolKey(key))
    const isLocalOnly = (key: string) =>
      !Object.hasOwn(cloudRevisions, key) && !ledger.baselineOf(key) && !ledger.isPending(key)
    // Any beyond the limit go with the next load.
    const lists = Object.entries(drawingsMap)
      .filter(([key, list]) => list.length > 0 && isLocalOnly(key) && !isAlias(key))
      .slice(0, MAX_KEYS_PER_UPLOAD)
    if (lists.length === 0) return
    log.info(`绘图迁移：本地 ${lists.length} 个 symbol → API`)
    const hasChanged = ledger.watchChanges()
    this.noteUploads(lists)
    const upload = drawingsApi.batchSave(Object.fromEntries(lists), BACKGROUND)
    // The save of a line that is drawn meanwhile must wait for the revision that this upload creates.
    const settled = upload.then(
      ({ updatedAtMap, existingKeys }) => {
        if (!this.isCurrent) return
        for (const [key, revision] of Object.entries(updatedAtMap))
          this.confirm(key, revision, { staysPending: hasChanged(key) })
        // Their saves find the other document, and end in a conflict unless it holds the same list.
        for (const key of existingKeys) ledger.markPending(key)
        log.info('绘图迁移完成')
      },
      (error) => {
        log.warn('绘图迁移失败:', messageOf(error))
        // Saved one by one, a list that is too large holds back no other.
        if (this.isCurrent && hasStatus(error, 413)) for (const [key] of lists) ledger.markPending(key)
      },
    )
    await Promise.all(lists.map(([key]) => this.queueOf(key).run(() => settled)))
  }

  private queueSave(key: string, source?: string): Promise<void> {
    if (!this.ledger.isPending(key) || this.ledger.isInConflict(key)) return Promise.resolve()
    this.retryTimer.start(RETRY_INTERVAL_MS, () => void this.savePending())
    return this.queueOf(key).run(() => this.save(key, source).catch((error) => this.noteFailure(key, error)))
  }

  /** It sends the list as it is when its turn comes, so of several queued saves the later ones find nothing to do. */
  private async save(key: string, source?: string): Promise<void> {
    const { ledger } = this
    const isDue = () => this.canCall && ledger.isPending(key) && !ledger.isInConflict(key)
    if (!isDue()) return
    const cachedRevision = ledger.newerRevisionInCache(key)
    if (cachedRevision !== undefined) {
      this.host.cacheList(key, ledger.listOf(key) ?? [])
      if ((await this.host.flushCache()) && isDue()) ledger.claim(key, cachedRevision, { staysPending: true })
    }
    if (!isDue()) return

    const hasChanged = ledger.watchChanges()
    const list = ledger.listOf(key) ?? []
    if (list === this.oversizedLists.get(key)) return
    this.noteUploads([[key, list]])
    const revision = await this.send(key, list, ledger.baselineOf(key) ?? 0, source).catch((error) => {
      if (hasStatus(error, 413)) this.noteOversized(key, list)
      if (!hasStatus(error, 409)) throw error
      return this.healConflict(key, list)
    })
    if (!this.canCall) return
    if (revision !== undefined) {
      this.confirm(key, revision, { staysPending: hasChanged(key) })
      return log.info(`绘图云端保存成功（${key}），修订号 → ${revision}`)
    }
    this.forgetUploads(key)
    if (ledger.baselineOf(key) === NEVER_SENT) {
      // Once it is joined with the cloud's, it can be sent. Without an answer, the timer tries again.
      if (await this.fetch(key, BACKGROUND)) await this.save(key, source)
      return
    }
    // Another tab of this device may have saved meanwhile. Its list is in the cache, and the next try takes it along.
    const newerRevision = ledger.newerRevisionInCache(key)
    if (newerRevision !== undefined && newerRevision !== cachedRevision) return this.save(key, source)
    ledger.markConflict(key)
    log.warn(`绘图保存冲突（${key}）：云端修订号已前进，等待用户裁决`)
  }

  private noteUploads(lists: [key: string, list: DrawingRecord[]][]): void {
    const uploads = lists.map(([key, list]) => [key, contentHash(list)] as const)
    for (const [key, hash] of uploads) this.ownUploads.set(key, withUpload(this.ownUploads.get(key), hash))
    this.unanswered.note(uploads)
  }

  private forgetUploads(key: string): void {
    this.ownUploads.delete(key)
    this.unanswered.settle([key])
  }

  /**
   * The cloud holds this device's list at the revision. Its tombstones have then done their work: kept longer, they
   * would hide a drawing that somebody brings back, and the next save would delete it.
   */
  private confirm(key: string, revision: number, { staysPending = false } = {}): void {
    this.forgetUploads(key)
    this.oversizedLists.delete(key)
    if (!staysPending) this.host.set({ ...keepTombstones(this.host.get(), key, () => false) })
    this.ledger.claim(key, revision, { staysPending })
  }

  private send(key: string, list: DrawingRecord[], baseline: number, source?: string): Promise<number> {
    return drawingsApi.save(key, list, baseline, { source, userId: this.ledger.namespace })
  }

  /**
   * After a lost answer the cloud holds a list that this page sent, which is no conflict. Resolves to the revision at
   * which the cloud has `list`, or to nothing when the document is somebody else's work.
   */
  private async healConflict(key: string, list: DrawingRecord[]) {
    if (!this.canCall) return undefined
    const { drawings, updatedAt } = await drawingsApi.getDocument(key, BACKGROUND)
    if (updatedAt !== null && isSameJson(drawings, list)) {
      log.info(`绘图保存冲突自愈（${key}）：云端文档与本地提交一致，认领修订号`)
      return updatedAt
    }
    const isOwn = updatedAt === null || this.ownUploads.get(key)?.includes(contentHash(drawings))
    return isOwn && this.canCall ? this.send(key, list, updatedAt ?? 0) : undefined
  }

  /** A 401 is no refusal here: the refresh behind it may merely have got no answer. */
  private noteFailure(key: string, error: unknown): void {
    if (!this.isCurrent) return
    if (!hasStatus(error, 403)) return log.warn(`绘图保存到 API 失败（${key}），已标记重试:`, messageOf(error))
    this.refusedKeys.add(key)
    log.warn(`绘图保存被服务端拒绝（${key}, status=403），等待重新登录/授权`)
  }

  private noteOversized(key: string, list: DrawingRecord[]): void {
    const isKnown = this.oversizedLists.has(key)
    this.oversizedLists.set(key, list)
    if (isKnown || !this.isCurrent) return
    eventBus.emit('store:toast', { type: 'warning', message: t('stateUi.drawing.tooLarge', { symbol: key }) })
  }

  private queueOf(key: string): SerialQueue {
    if (!this.queues.has(key)) this.queues.set(key, new SerialQueue())
    return this.queues.get(key)!
  }
}

function hasStatus(error: unknown, status: number): boolean {
  return error instanceof HttpError && error.status === status
}

function isRefusal(error: unknown): boolean {
  return hasStatus(error, 401) || hasStatus(error, 403)
}
