import { t } from '#app/i18n/i18n.ts'
import { listSomeTexts } from '#app/i18n/joinTexts.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_SCRIPT_LENGTH,
  MAX_SCRIPT_SYNC_BYTES,
  MAX_SCRIPTS_OF_ACCOUNT,
  type RejectedScript,
  type ScriptSyncItem,
  type ScriptSyncRequest,
  type ScriptSyncResponse,
} from '#packages/core/wire/scriptSync.ts'
import {
  changedPlacementOf,
  contentHashOf,
  contentOf,
  dedupeScriptsForSync,
  makeUniqueScriptTitle,
  type SavedScript,
} from '#scripts/library/SavedScript.ts'
import { withoutActivations } from '#scripts/library/store/activeScriptsSlice.ts'
import { DRAFT_KEY, draftOf } from '#scripts/library/store/editorSlice.ts'
import type { ScriptListWriter } from '#scripts/library/store/ScriptListWriter.ts'
import type { ScriptSlice } from '#scripts/library/store/ScriptState.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { noteFirstSync } from '#state/sync/firstSync.ts'
import { mergeCloudScripts } from './mergeCloudScripts.ts'
import { unansweredScripts } from './unansweredScripts.ts'

const ORPHAN_SYNC_DELAY_MS = 200
const STATUS_SHOWN_MS = 3000
const RETRY_MS = 10_000
/** Characters of code in one request. Each may take three bytes, and there is more in a request than code. */
const MAX_CODE_OF_REQUEST = MAX_SCRIPT_SYNC_BYTES / 4

const REJECTION_KEYS: Record<RejectedScript['reason'], string> = {
  tooMany: 'scriptingUi.cloud.tooMany',
  tooLong: 'scriptingUi.cloud.tooLong',
  malformed: 'scriptingUi.cloud.malformed',
}

export interface ScriptSyncError {
  reason: 'auth' | 'network' | 'server' | 'unknown'
  code?: string
  message: string
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'script:synced': undefined
  }
}

const log = createLogger('ScriptSync')

/**
 * Keeps the saved scripts in step with the service. A request names them all and holds the changed texts, and its reply
 * is applied to the list as it is by then. Only very many new texts take more than one. One sync runs at a time, and all
 * that are asked for meanwhile become one more.
 */
export class ScriptCloudSync {
  private readonly nextSync = new Timer()
  private readonly statusReset = new Timer()
  private readonly returnRetry = new ReturnRetry(() => void this.syncToCloud())
  private running: { isWantedAgain: boolean; done: Promise<void> } | undefined
  /**
   * The cloud ids that the last reply showed to be duplicates. Only the request that follows at once deletes them. Were
   * they kept for later, another device might meanwhile have written new text into one.
   */
  private duplicateCloudIds: string[] = []

  constructor(
    private readonly store: ScriptSlice,
    private readonly writer: ScriptListWriter,
  ) {}

  private get hasUnsentWork(): boolean {
    const { savedScripts, deletedCloudScriptIds } = this.store.get()
    return deletedCloudScriptIds.length > 0 || savedScripts.some(hasUnsentChange)
  }

  /** It never rejects: the outcome shows in `cloudSyncStatus`. A chart window leaves it to the main one. */
  async syncToCloud(): Promise<void> {
    if (isDetachedChartWindow()) return
    if (this.running) return void (this.running.isWantedAgain = true)
    const context = persistenceManager.captureNamespaceContext()
    if (!this.store.get().isLoaded || !isOwnedBySession(context)) return
    this.nextSync.clear()
    this.statusReset.clear()
    this.store.set({ cloudSyncStatus: 'syncing' })
    const exchange = this.exchange(context)
    const sync = (this.running = { isWantedAgain: false, done: exchange.catch(() => {}) })
    try {
      await exchange
    } catch (error) {
      if (this.running === sync) {
        this.returnRetry.after(error)
        this.report(classifyScriptSyncError(error))
      }
    }
    if (this.running !== sync) return
    this.running = undefined
    this.statusReset.start(STATUS_SHOWN_MS, () => this.store.set({ cloudSyncStatus: 'idle' }))
    if (sync.isWantedAgain) this.syncAfter(0)
  }

  /**
   * For what the service is about to read: sends now what was saved a moment ago. Undefined when there is nothing to wait
   * for.
   */
  syncBeforeRead(): Promise<void> | undefined {
    return this.running || this.nextSync.isPending ? this.finishDueSyncs() : undefined
  }

  syncAfter(delayMs: number): void {
    this.nextSync.start(delayMs, () => void this.syncToCloud())
  }

  /** For a change of user. The reply of a sync that is under way is dropped. */
  cancel(): void {
    this.running = undefined
    this.duplicateCloudIds = []
    this.nextSync.clear()
    this.statusReset.clear()
    this.returnRetry.reset()
  }

  /** On this device only. The service sends its duplicates again, as they are by then. */
  removeDuplicates(occasion: string, context: NamespaceContext): void {
    if (isDetachedChartWindow()) return
    const { savedScripts } = this.store.get()
    const { scripts, removedCloudIds } = dedupeScriptsForSync(savedScripts)
    if (scripts.length === savedScripts.length) return
    const counts = `${savedScripts.length} → ${scripts.length}, removedCloudIds=${removedCloudIds.length}`
    log.warn(`Deduplicated scripts ${occasion}: ${counts}`)
    void this.writer.write(scripts, context)
  }

  private async finishDueSyncs(): Promise<void> {
    await this.running?.done
    if (this.nextSync.isPending) await this.syncToCloud()
  }

  private async exchange(context: NamespaceContext): Promise<void> {
    const duplicateCloudIds = this.duplicateCloudIds.splice(0)
    await this.writer.read(context)
    // The session may have changed hands during the read, and the request would carry the next user's token.
    if (!isOwnedBySession(context)) return
    this.removeDuplicates('before sync', context)
    const requests = splitIntoRequests(this.store.get().savedScripts.filter(hasUnsentText))
    for (const [index, withText] of requests.entries()) {
      const deletedCloudIds = [...this.store.get().deletedCloudScriptIds, ...(index === 0 ? duplicateCloudIds : [])]
      await this.send(withText, deletedCloudIds, context, { isLast: index === requests.length - 1 })
    }
    this.store.set({ cloudSyncStatus: 'success', lastSyncAt: new Date().toISOString() })
    noteFirstSync('scripts', 'filled')
    this.returnRetry.reset()
    eventBus.emit('script:synced')
  }

  private async send(
    withText: ReadonlySet<string>,
    deletedCloudIds: string[],
    context: NamespaceContext,
    { isLast }: { isLast: boolean },
  ): Promise<void> {
    const { savedScripts, lastSyncAt } = this.store.get()
    const sent = savedScripts.filter((script) => hasTitle(script) && (withText.has(script.id) || script.cloudId))
    const body: ScriptSyncRequest = {
      scripts: sent.map((script) => ({ ...toName(script), ...(withText.has(script.id) && toText(script)) })),
      deletedCloudIds,
      lastSyncAt: lastSyncAt ?? undefined,
    }
    const texts = sent.filter(({ id }) => withText.has(id))
    unansweredScripts.note(texts.map((script) => [script.id, contentHashOf(script)]))
    const reply = await apiRequest<ScriptSyncResponse>(OPERATIONS_ROUTES.scriptsSync, { method: 'POST', body })
    // Another tab may have saved meanwhile. The read also throws when the user has changed.
    await this.writer.read(context)
    persistenceManager.assertNamespaceContext(context)
    this.apply(reply, sent, context, { isLast })
  }

  private apply(
    reply: ScriptSyncResponse,
    sent: SavedScript[],
    context: NamespaceContext,
    { isLast }: { isLast: boolean },
  ): void {
    const state = this.store.get()
    const isHeld = (localId: string) => state.savedScripts.some(({ id }) => id === localId)
    const followed = state.savedScripts.flatMap((script) => followService(script, reply))
    // An unknown script may be one of this device whose first reply was lost, and that a later request names.
    const isKnown = (id: string) => isLast || followed.some(({ cloudId }) => cloudId === id)
    const orphans = reply.createdMappings.filter(({ localId }) => !isHeld(localId)).map(({ cloudId }) => cloudId)
    const earlier = unansweredScripts.read()
    const merged = mergeCloudScripts({
      scripts: followed,
      pulled: reply.pulled.filter(({ id }) => isKnown(id)),
      pendingDeleteIds: [...orphans, ...state.deletedCloudScriptIds],
      sentHashes: new Map(
        sent.map((script) => [script.id, [contentHashOf(script), ...(earlier.get(script.id) ?? [])]]),
      ),
      editor: state,
      completedAt: Date.now(),
      versionCopyTitle: (title) => t('scriptingUi.cloud.versionCopy', { title }),
      dedupTitle: makeUniqueScriptTitle,
    })

    const { editorReplacement } = merged
    const { scripts, removedCloudIds } = dedupeScriptsForSync(merged.scripts)
    this.duplicateCloudIds = removedCloudIds
    const isChanged =
      scripts.length !== state.savedScripts.length || scripts.some((s, i) => s !== state.savedScripts[i])
    if (isChanged) void this.writer.write(scripts, context)
    unansweredScripts.settle([...earlier.keys()].filter((id) => !isHeld(id) || sent.some((script) => script.id === id)))
    if (orphans.length + reply.deleted.length > 0) void this.writer.changeDeletedIds(orphans, reply.deleted, context)
    this.forget(state.savedScripts.map(({ id }) => id).filter((id) => !scripts.some((script) => script.id === id)))
    if (editorReplacement !== undefined) {
      this.store.set({ currentCode: editorReplacement, parseErrors: [] })
      void persistenceManager.persist(DRAFT_KEY, draftOf(this.store.get()), { context })
    }

    reportRejected(reply.rejected, sent)
    const { created, deleted, updated, pulled } = reply
    log.info(
      `Cloud sync complete: created=${created.length}, deleted=${deleted.length}, updated=${updated.length}, ` +
        `pulled=${pulled.length}, replacedFromCloud=${merged.replacedFromCloud}, ` +
        `cloudVersionCopies=${merged.cloudVersionCopies}, orphansQueuedForDelete=${orphans.length}`,
    )
    const isToBeSentAsNew = ({ id, cloudId }: SavedScript) => !cloudId && sent.some((s) => s.id === id && s.cloudId)
    // After a lost reply the service holds an earlier text, and takes the present one only with that text's stamp.
    const isToBeSentAgain = (script: SavedScript) =>
      hasUnsentChange(script) && sent.some((s) => s.id === script.id && s.cloudUpdatedAt !== script.cloudUpdatedAt)
    const hasMoreToSend = scripts.some((script) => isToBeSentAsNew(script) || isToBeSentAgain(script))
    if (merged.cloudVersionCopies > 0 || hasMoreToSend) this.writer.changed.emit()
    if (orphans.length + removedCloudIds.length > 0) this.syncAfter(ORPHAN_SYNC_DELAY_MS)
  }

  /** For scripts that another device has deleted. The editor keeps its text. */
  private forget(ids: string[]): void {
    if (ids.includes(this.store.get().currentScriptId ?? '')) this.store.set({ currentScriptId: null })
    this.store.save(withoutActivations(this.store.get(), ids))
  }

  private report(failure: ScriptSyncError): void {
    log.warn('Cloud sync failed:', failure)
    this.store.set({ cloudSyncStatus: 'error' })
    noteFirstSync('scripts', 'failed')
    if (failure.reason === 'auth' || failure.reason === 'unknown') eventBus.emit('script:sync-error', failure)
    else if (this.hasUnsentWork) this.syncAfter(RETRY_MS)
  }
}

export function classifyScriptSyncError(error: unknown): ScriptSyncError {
  const message = (error instanceof Error && error.message) || t('scriptingUi.cloud.failed')
  if (!(error instanceof HttpError)) return { reason: 'unknown', message }
  const { code, status } = error
  if (status === 401) return { reason: 'auth', code, message: t('scriptingUi.cloud.authExpired') }
  if (error.isNetworkError) return { reason: 'network', code, message: t('scriptingUi.cloud.network') }
  if (status >= 500) return { reason: 'server', code, message: t('scriptingUi.cloud.server') }
  return { reason: 'unknown', code, message }
}

function isOwnedBySession(context: NamespaceContext): boolean {
  return persistenceManager.isCurrent(context) && context.namespace !== null && context.namespace === currentUserId()
}

function hasUnsentChange(script: SavedScript): boolean {
  return hasUnsentText(script) || Object.keys(changedPlacementOf(script)).length > 0
}

function hasUnsentText(script: SavedScript): boolean {
  return contentHashOf(script) !== script.cloudHash
}

/** For each request, the local ids of the scripts that it sends with their texts. There is always one. */
function splitIntoRequests(scripts: readonly SavedScript[]): Set<string>[] {
  const requests = [new Set<string>()]
  let length = 0
  for (const { id, code } of scripts) {
    const added = Math.min(code.length, MAX_SCRIPT_LENGTH)
    if (length + added > MAX_CODE_OF_REQUEST) {
      requests.push(new Set())
      length = 0
    }
    requests.at(-1)!.add(id)
    length += added
  }
  return requests
}

function hasTitle({ id, title }: SavedScript): boolean {
  if (!title) log.warn(`Skipping script with invalid title: id=${id}`)
  return !!title
}

function toName(script: SavedScript): ScriptSyncItem {
  const { id, cloudId, cloudUpdatedAt } = script
  return { id: cloudId, localId: id, cloudUpdatedAt, ...changedPlacementOf(script) }
}

function toText(script: SavedScript): Partial<ScriptSyncItem> {
  // `toJSON` gives null for a time that no date can hold.
  const updatedAt = new Date(script.updatedAt).toJSON() ?? new Date().toISOString()
  // One character too many is enough for the service to refuse a text that would fill the request.
  const code = script.code.slice(0, MAX_SCRIPT_LENGTH + 1)
  return { ...contentOf(script), code, updatedAt }
}

/** Gives a script its new cloud id. One that was deleted elsewhere goes, unless it has changes: then it counts as new. */
function followService(script: SavedScript, { createdMappings, deleted, missing }: ScriptSyncResponse): SavedScript[] {
  const known = { cloudId: undefined, cloudUpdatedAt: undefined, cloudHash: undefined, cloudPlacement: undefined }
  const unsynced = { ...script, ...known }
  const cloudId = createdMappings.find(({ localId }) => localId === script.id)?.cloudId
  if (cloudId) return [cloudId === script.cloudId ? script : { ...unsynced, cloudId }]
  if (!script.cloudId) return [script]
  if (missing.includes(script.cloudId)) return [unsynced]
  if (!deleted.includes(script.cloudId)) return [script]
  return contentHashOf(script) === script.cloudHash ? [] : [unsynced]
}

/** Once for each reason, with all scripts that it keeps on this device. */
function reportRejected(rejected: readonly RejectedScript[], sent: readonly SavedScript[]): void {
  for (const reason of new Set(rejected.map((one) => one.reason))) {
    const titles = rejected.flatMap((one) =>
      one.reason === reason ? (sent.find(({ id }) => id === one.localId)?.title ?? '') : [],
    )
    const limit = reason === 'tooMany' ? MAX_SCRIPTS_OF_ACCOUNT : MAX_SCRIPT_LENGTH
    const message = t(REJECTION_KEYS[reason], { titles: listSomeTexts(titles), limit: formatCount(limit) })
    eventBus.emit('script:sync-error', { reason: 'limit', code: reason, message })
  }
}
