import { t } from '#app/i18n/i18n.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { applyDrawingChanges, diffDrawings, mergeDrawingsThreeWay } from '#packages/core/drawings/drawingLists.ts'
import { readDrawingRecords, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { NO_DRAWINGS, readDrawingsMap, type DrawingsMap } from '#state/drawings/drawingKeys.ts'
import { KEY_PREFIX } from '#state/persistence/adapters/PageEntries.ts'
import { changedEntryOf, OVERFLOW_NEWS_NAME } from '#state/persistence/adapters/WebStorage.ts'
import { isAnonymousNamespace, type NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { readStoredJson, removeStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { DRAWINGS_CACHE_KEY, UNWRITTEN_KEY } from './storageKeys.ts'

const log = createLogger('DrawingsStore')

/**
 * One user's drawings on this device, as one tab sees them. For a guest they are the only copy.
 *
 * All tabs share the stored map. So a write reads the map as it is at that moment, and replaces only the instruments
 * that were changed here; an instrument that another tab has changed too is merged. Writes run one after another. A
 * detached chart window only reads.
 */
export class DrawingsCache {
  /** For each instrument, the list against which this tab's changes are computed. */
  private readonly bases = new Map<string, DrawingRecord[]>()
  private readonly unwritten = new Map<string, DrawingRecord[]>()
  private readonly overwriteChecks = new WeakMap<DrawingRecord[], () => boolean>()
  private writing: Promise<void> | undefined
  private lastWritten: unknown
  private isRescued = false
  private hasFailed = false

  /** `onMerged` gets a list that now also holds what another tab did. */
  constructor(
    readonly context: NamespaceContext,
    private readonly onMerged: (key: string, list: DrawingRecord[]) => void,
  ) {}

  /** Rejects when the storage cannot be read, or the user has changed. */
  async load(): Promise<DrawingsMap> {
    const stored = readDrawingsMap(await this.readStored())
    for (const [key, list] of Object.entries(stored)) this.bases.set(key, list)
    for (const [key, changes] of Object.entries(fieldsOf(readStoredJson(UNWRITTEN_KEY)))) {
      const { upserts, deletedIds } = fieldsOf(changes)
      const rescued = { upserts: readDrawingRecords(upserts), deletedIds: asStringList(deletedIds) }
      this.isRescued = true
      this.save(key, applyDrawingChanges(this.baseOf(key), rescued))
    }
    return { ...stored, ...Object.fromEntries(this.unwritten) }
  }

  /** `mayOverwrite` is asked at the moment of the write. When it agrees, the list replaces the stored one unmerged. */
  save(key: string, list: DrawingRecord[], mayOverwrite?: () => boolean): void {
    if (mayOverwrite) this.overwriteChecks.set(list, mayOverwrite)
    this.unwritten.set(key, list)
    if (isDetachedChartWindow()) return
    if (globalThis.document?.hidden) this.rescue()
    this.writing ??= this.writeAll()
  }

  /** Resolves to whether every list has been written. */
  async flush(): Promise<boolean> {
    await this.writing
    return this.unwritten.size === 0 && !this.hasFailed
  }

  /** For a page that is closing or whose user is leaving, and so cannot wait: the next load completes the write. */
  rescue(): void {
    if (this.unwritten.size === 0 || this.context.namespace === null || isDetachedChartWindow()) return
    const changes = [...this.unwritten].map(([key, list]) => [key, diffDrawings(this.baseOf(key), list)])
    writeStoredJson(UNWRITTEN_KEY, Object.fromEntries(changes), this.context.namespace)
    this.isRescued = true
  }

  /**
   * Takes in what a guest's other tab has written, or in a detached chart window the main one. The tabs of an account
   * follow one another through the cloud: taken from here, a line that its tab has not sent yet would look deleted as
   * soon as this tab pulls the cloud's list.
   */
  followOtherTab(event: StorageEvent): void {
    if (changedEntryOf(event) !== KEY_PREFIX + persistenceManager.getNamespacedKey(DRAWINGS_CACHE_KEY)) return
    const sharesMap = isDetachedChartWindow() || isAnonymousNamespace(this.context.namespace)
    if (event.key === OVERFLOW_NEWS_NAME) {
      if (sharesMap) void this.takeInLargeMap()
      return
    }
    const { oldValue, newValue } = event
    const stored = persistenceManager.loadShadow(DRAWINGS_CACHE_KEY)
    if (this.lastWritten && isSameJson(stored, this.lastWritten))
      this.joinCrossedWrite(fieldsOf(parseJson(oldValue ?? '')), readDrawingsMap(fieldsOf(parseJson(newValue ?? ''))))
    else if (sharesMap) this.takeIn(readDrawingsMap(fieldsOf(stored)))
  }

  /** A map that is too long for the page's store lies in the database. */
  private async takeInLargeMap(): Promise<void> {
    try {
      this.takeIn(readDrawingsMap(await this.readStored()))
    } catch (error) {
      if (persistenceManager.isCurrent(this.context)) log.warn("Another tab's drawings could not be read.", error)
    }
  }

  /**
   * Tabs learn of each other's writes a moment late. When this tab's own map is the stored one as it hears of another's,
   * it has written over that one unseen. It takes in the other's new drawings, which would else count as deleted.
   */
  private joinCrossedWrite(before: Record<string, unknown>, written: DrawingsMap): void {
    const own = fieldsOf(this.lastWritten)
    for (const [key, theirs] of Object.entries(written)) {
      const known = new Set([before[key], own[key]].flatMap((list) => readDrawingRecords(list).map(({ id }) => id)))
      const upserts = theirs.filter(({ id }) => !known.has(id))
      if (upserts.length === 0) continue
      const joined = applyDrawingChanges(this.unwritten.get(key) ?? this.baseOf(key), { upserts, deletedIds: [] })
      this.save(key, joined)
      this.onMerged(key, joined)
    }
  }

  /** What was drawn here and is not written yet stays on top of the stored list, which will have it too in the end. */
  private takeIn(stored: DrawingsMap): void {
    for (const [key, theirs] of Object.entries(stored)) {
      const base = this.baseOf(key)
      if (isSameJson(base, theirs)) continue
      const merged = mergeDrawingsThreeWay(base, this.unwritten.get(key) ?? base, theirs)
      this.bases.set(key, theirs)
      if (this.unwritten.has(key)) this.unwritten.set(key, merged)
      this.onMerged(key, merged)
    }
  }

  private async writeAll(): Promise<void> {
    try {
      while (this.unwritten.size > 0) await this.write()
      if (this.isRescued) removeStoredJson(UNWRITTEN_KEY, this.context.namespace ?? undefined)
      this.isRescued = this.hasFailed = false
    } catch (error) {
      if (persistenceManager.isCurrent(this.context)) this.reportFailure(error)
    } finally {
      this.writing = undefined
    }
  }

  private async write(): Promise<void> {
    const stored = await this.readStored()
    const writes = [...this.unwritten].map(([key, list]) => {
      const theirs = readDrawingRecords(stored[key])
      const base = this.baseOf(key)
      // Deleting all drawings leaves an empty list. A missing one was forgotten when another tab signed out.
      const isForgotten = !Object.hasOwn(stored, key)
      const isWhole = isForgotten || isSameJson(base, theirs) || this.overwriteChecks.get(list)?.()
      return { key, list, merged: isWhole ? list : mergeDrawingsThreeWay(base, list, theirs) }
    })
    const map = { ...stored, ...Object.fromEntries(writes.map(({ key, merged }) => [key, merged])) }
    await persistenceManager.persist(DRAWINGS_CACHE_KEY, map, { context: this.context, throwOnError: true })
    this.lastWritten = map

    for (const { key, list, merged } of writes) {
      // A list that was changed again during the write does not know the other tab's part, and is merged once more.
      const isLatest = this.unwritten.get(key) === list
      this.bases.set(key, isLatest ? merged : list)
      if (!isLatest) continue
      this.unwritten.delete(key)
      if (merged !== list) this.onMerged(key, merged)
    }
  }

  /** The lists stay unwritten, and go out with the next change. */
  private reportFailure(error: unknown): void {
    log.warn('The drawings could not be saved.', error)
    if (!this.hasFailed) eventBus.emit('store:toast', { type: 'error', message: t('stateUi.drawing.notSaved') })
    this.hasFailed = true
  }

  private async readStored(): Promise<Record<string, unknown>> {
    return fieldsOf(await persistenceManager.load(DRAWINGS_CACHE_KEY, { context: this.context, throwOnError: true }))
  }

  private baseOf(key: string): DrawingRecord[] {
    return this.bases.get(key) ?? NO_DRAWINGS
  }
}
