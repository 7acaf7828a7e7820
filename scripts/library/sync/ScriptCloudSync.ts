import { t } from '#app/i18n/i18n.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_SCRIPT_LENGTH,
  MAX_SCRIPTS_OF_ACCOUNT,
  type RejectedScript,
  type ScriptSyncItem,
  type ScriptSyncRequest,
  type ScriptSyncResponse,
} from '#packages/core/wire/scriptSync.ts'
import {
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
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { mergeCloudScripts } from './mergeCloudScripts.ts'
import { unansweredScripts } from './unansweredScripts.ts'

const ORPHAN_SYNC_DELAY_MS = 200
const STATUS_SHOWN_MS = 3000
const RETRY_MS = 10_000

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
 * Keeps the saved scripts in step with the service. One request sends them all, and its reply is applied to the list as
 * it is by then. One sync runs at a time, and all that are asked for meanwhile become one more.
 */
export class ScriptCloudSync {
  private readonly nextSync = new Timer()
  private readonly statusReset = new Timer()
  private running: { isWantedAgain: boolean } | undefined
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
    const sync = (this.running = { isWantedAgain: false })
    this.nextSync.clear()
    this.statusReset.clear()
    this.store.set({ cloudSyncStatus: 'syncing' })
    try {
      await this.exchange(context)
    } catch (error) {
      if (this.running === sync) this.report(classifyScriptSyncError(error))
    }
    if (this.running !== sync) return
    this.running = undefined
    this.statusReset.start(STATUS_SHOWN_MS, () => this.store.set({ cloudSyncStatus: 'idle' }))
    if (sync.isWantedAgain) this.syncAfter(0)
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

  private async exchange(context: NamespaceContext): Promise<void> {
    const duplicateCloudIds = this.duplicateCloudIds.splice(0)
    await this.writer.read(context)
    // The session may have changed hands during the read, and the request would carry the next user's token.
    if (!isOwnedBySession(context)) return
    this.removeDuplicates('before sync', context)
    const { savedScripts, deletedCloudScriptIds, lastSyncAt } = this.store.get()
    const sent = savedScripts.filter(hasTitle)
    const body: ScriptSyncRequest = {
      scripts: sent.map(toItem),
      deletedCloudIds: [...deletedCloudScriptIds, ...duplicateCloudIds],
      lastSyncAt: lastSyncAt ?? undefined,
    }
    unansweredScripts.note(sent.filter(hasUnsentChange).map((script) => [script.id, contentHashOf(script)]))
    const reply = await apiRequest<ScriptSyncResponse>(OPERATIONS_ROUTES.scriptsSync, { method: 'POST', body })
    // Another tab may have saved meanwhile. The read also throws when the user has changed.
    await this.writer.read(context)
    persistenceManager.assertNamespaceContext(context)
    this.apply(reply, sent, context)
  }

  private apply(reply: ScriptSyncResponse, sent: SavedScript[], context: NamespaceContext): void {
    const state = this.store.get()
    const isHeld = (localId: string) => state.savedScripts.some(({ id }) => id === localId)
    const orphans = reply.createdMappings.filter(({ localId }) => !isHeld(localId)).map(({ cloudId }) => cloudId)
    const earlier = unansweredScripts.read()
    const merged = mergeCloudScripts({
      scripts: state.savedScripts.flatMap((script) => followService(script, reply)),
      pulled: reply.pulled,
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
    this.store.set({ cloudSyncStatus: 'success', lastSyncAt: new Date().toISOString() })

    eventBus.emit('script:synced')
    for (const rejected of reply.rejected) reportRejected(rejected, sent)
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
  return contentHashOf(script) !== script.cloudHash
}

function hasTitle({ id, title }: SavedScript): boolean {
  if (!title) log.warn(`Skipping script with invalid title: id=${id}`)
  return !!title
}

function toItem(script: SavedScript): ScriptSyncItem {
  const { id, cloudId, cloudUpdatedAt } = script
  // `toJSON` gives null for a time that no date can hold.
  const updatedAt = new Date(script.updatedAt).toJSON() ?? new Date().toISOString()
  return { ...contentOf(script), id: cloudId, localId: id, updatedAt, cloudUpdatedAt }
}

/** Gives a script its new cloud id. One that was deleted elsewhere goes, unless it has changes: then it counts as new. */
function followService(script: SavedScript, { createdMappings, deleted }: ScriptSyncResponse): SavedScript[] {
  const unsynced = { ...script, cloudId: undefined, cloudUpdatedAt: undefined, cloudHash: undefined }
  const cloudId = createdMappings.find(({ localId }) => localId === script.id)?.cloudId
  if (cloudId) return [cloudId === script.cloudId ? script : { ...unsynced, cloudId }]
  if (!script.cloudId || !deleted.includes(script.cloudId)) return [script]
  return contentHashOf(script) === script.cloudHash ? [] : [unsynced]
}

function reportRejected({ localId, reason }: RejectedScript, sent: SavedScript[]): void {
  const title = sent.find(({ id }) => id === localId)?.title ?? ''
  const limit = reason === 'tooMany' ? MAX_SCRIPTS_OF_ACCOUNT : MAX_SCRIPT_LENGTH
  eventBus.emit('script:sync-error', {
    reason: 'limit',
    code: reason,
    message: t(REJECTION_KEYS[reason], { title, limit }),
  })
}
