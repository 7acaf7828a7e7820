/*
 * Carries a save from the request to its result. requestSave takes a snapshot of the editor,
 * prepare either writes it over its saved script or opens the dialog for a name, and confirmSaveAs
 * continues from there. Every save that has begun ends in finish, which resolves the caller's
 * promise once. The pending field ties this together: each step after a wait compares it with its
 * own save to learn whether that one still counts.
 */
import { createStore } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { makeCatalogId, parseCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { MAX_SCRIPT_NAME_LENGTH } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import {
  detectScriptKind,
  readScriptDeclarationTitle,
  replaceScriptDeclarationTitle,
} from '#pine/reading/declarationTitle.ts'
import {
  captureEditor,
  isSameUser,
  isStillInEditor,
  onUserChange,
  type EditorSnapshot,
} from '#scripts/studio/EditorSnapshot.ts'
import { keepRunsOfRenamedScript } from '#scripts/studio/run/studioRunStore.ts'
import { declaresTemplateTitle } from '#scripts/templates/builtinTemplates.ts'
import { loadedNameOf } from './scriptFiles.ts'

/**
 * Groups the detailed error codes into the few states that callers act on. The types of both are
 * derived from this table, so a new code needs just a new row.
 */
const STATE_BY_ERROR = {
  save_busy: 'busy',
  save_cancelled: 'cancelled',
  editor_unmounted: 'cancelled',
  save_identity_changed: 'stale',
  save_source_mismatch: 'stale',
  save_context_changed: 'stale',
  local_save_unavailable: 'failed',
  local_persist_failed: 'failed',
} as const

type SaveErrorCode = keyof typeof STATE_BY_ERROR

/**
 * A request that is refused at once, as busy or already aborted, carries only the state and the
 * error code. The other results also name the user and the namespace of the snapshot. If
 * localWriteStarted is true on a failure, the text may have reached the disk all the same.
 */
export interface ScriptSaveResult {
  state: 'saved' | (typeof STATE_BY_ERROR)[SaveErrorCode]
  errorCode?: SaveErrorCode
  message?: string
  scriptId?: string
  /** The SHA-256 of the code that was written. */
  sourceHash?: string
  namespace?: EditorSnapshot['context']['namespace']
  namespaceGeneration?: number
  userId?: string | null
  localWriteStarted?: boolean
}

export interface SaveOptions {
  signal?: AbortSignal
  /** Nothing is saved unless the editor's code has this SHA-256. */
  expectedSourceHash?: string
}

interface PendingScriptSave extends EditorSnapshot {
  phase: 'preparing' | 'dialog' | 'writing'
  resolve: (result: ScriptSaveResult) => void
  stopListening: Release
}

/**
 * Saves the editor's script, one save at a time. A save writes the text and the id that the editor had when it began,
 * whatever the editor holds by the time the user has named it or the disk has answered.
 */
export class ScriptSaver {
  /** The dialog that asks for a new script's name. */
  readonly saveAs = createStore(() => ({ isOpen: false, name: '' }))
  /**
   * Both the lock that admits one save at a time and the token by which a late answer recognises
   * that its save is over.
   */
  private pending: PendingScriptSave | undefined

  constructor(private readonly onAfterSaveAs?: () => void) {}

  /** Never rejects. */
  requestSave({ signal, expectedSourceHash }: SaveOptions = {}): Promise<ScriptSaveResult> {
    // A second request is turned away, not queued.
    if (this.pending) return Promise.resolve(failure('save_busy'))
    if (signal?.aborted) return Promise.resolve(failure('save_cancelled'))
    return new Promise((resolve) => {
      // Both callbacks need the pending save, which is set up just below, so neither may fire
      // while it is being registered.
      const stopListening = releaseAll(
        onUserChange(() => {
          if (isSameUser(save)) return
          this.finish(save, failure('save_identity_changed', t('scriptingMeta.script.save.accountChanged')))
        }),
        ...(signal ? [listen(signal, 'abort', () => this.cancel())] : []),
      )
      const save: PendingScriptSave = { ...captureEditor(), phase: 'preparing', resolve, stopListening }
      this.pending = save
      // Must come after pending is set. prepare can finish the save at once, and finish ignores a
      // save that is not the pending one, so the promise would never settle.
      this.prepare(save, expectedSourceHash)
    })
  }

  confirmSaveAs(): void {
    const save = this.pending
    // Does nothing unless the dialog is waiting, so confirming twice does not write twice.
    if (save?.phase !== 'dialog') return
    const title = this.saveAs.getState().name.trim()
    // A blank name leaves the save pending and the dialog open for another try.
    if (!title) notify.error(t('scriptStudio.fileOps.enterScriptName'))
    else if (isStillInEditor(save))
      void this.writeScriptSave(save, replaceScriptDeclarationTitle(save.code, title), title)
    else this.finish(save, failure('save_context_changed', t('scriptingMeta.script.save.contextChangedNotContinued')))
  }

  cancel(): void {
    // A write that has begun is not called back. Cancelling then just stops the waiting, and the
    // message says so.
    const isWriting = this.pending?.phase === 'writing'
    const message = t(isWriting ? 'scriptingMeta.script.save.stoppedWaiting' : 'scriptingMeta.script.save.cancelled')
    if (this.pending) this.finish(this.pending, failure('save_cancelled', message))
  }

  /** The studio is closing. A write that has begun still reaches the disk. */
  abandon(): void {
    if (this.pending)
      this.finish(this.pending, failure('editor_unmounted', t('scriptingMeta.script.save.editorClosed')))
  }

  /**
   * The order matters: storage and source are checked before anything is shown or written, so a
   * request that can't succeed never opens the dialog.
   */
  private prepare(save: PendingScriptSave, expectedSourceHash: string | undefined): void {
    if (!save.context.namespace) {
      this.finish(save, failure('local_save_unavailable', t('scriptingMeta.script.save.storageNotReady')))
    } else if (expectedSourceHash !== undefined && expectedSourceHash !== sha256Hex(save.code)) {
      this.finish(save, failure('save_source_mismatch', t('scriptingMeta.script.save.sourceChanged')))
    } else if (savedScriptOf(save.scriptId)) {
      void this.writeScriptSave(save, save.code)
    } else {
      save.phase = 'dialog'
      // The proposal is cut to the same limit that the dialog's field enforces on typing.
      this.saveAs.setState({ isOpen: true, name: proposeName(save.code).slice(0, MAX_SCRIPT_NAME_LENGTH) })
    }
  }

  /**
   * The title tells the two cases apart: without one the open script is overwritten, with one a
   * new script is added. The code then already contains that title.
   */
  private async writeScriptSave(save: PendingScriptSave, code: string, title?: string): Promise<void> {
    save.phase = 'writing'
    try {
      const { id, ...receipt } = await (title === undefined
        ? writeOpenScript(save)
        : StrategyCatalog.addScriptAndPersist({ ...contentOf(code), title, callerSource: 'editor' }, save.context))
      // The save was cancelled or abandoned during the write, and its promise has been resolved.
      if (this.pending !== save) return
      const written = { scriptId: parseCatalogId(id).key, sourceHash: sha256Hex(code) }
      // A new script takes the editor's place, which would undo whatever was typed or loaded during the write.
      const holds = title === undefined ? isSameUser(save) : isStillInEditor(save)
      // Even for the same user the saved script must still hold the code written here. Something
      // else may have updated or removed it in the meantime.
      if (!holds || savedScriptOf(written.scriptId)?.code !== code) {
        const stale = failure('save_context_changed', t('scriptingMeta.script.save.changedDuringSave'))
        // The result is stale, yet it carries the id and the hash, because the write itself did go
        // through.
        return this.finish(save, { ...stale, ...written })
      }
      const store = useScriptStore.getState()
      if (title !== undefined) {
        // Naming a script changes its code, for example from strategy("Cross") to strategy("Cross
        // (custom)"), so the run store is given the old code together with the new code and id.
        keepRunsOfRenamedScript(save.code, { code, scriptId: written.scriptId })
        store.openInEditor({ code, scriptId: written.scriptId })
      }
      store.addOutputLog({
        level: 'success',
        message: () => t('scriptingMeta.script.save.savedLocal'),
        category: 'lifecycle',
      })
      this.finish(save, { state: 'saved', ...written, ...receipt })
      // Runs after finish, so the callback can already request another save. An error that it
      // throws goes to the catch below and is dropped, since the save is no longer pending.
      if (title !== undefined) this.onAfterSaveAs?.()
    } catch (error) {
      if (this.pending === save) this.failWrite(save, error)
    }
  }

  /**
   * After a change of user the outcome is reported as unconfirmed. Otherwise the error's own
   * message is used, or a general one if that is empty.
   */
  private failWrite(save: PendingScriptSave, error: unknown): void {
    const isChanged = !isSameUser(save)
    const message = isChanged
      ? t('scriptingMeta.script.save.unconfirmedChanged')
      : (error instanceof Error && error.message) || t('scriptingMeta.script.save.localFailed')
    useScriptStore.getState().addOutputLog({ level: 'error', message, category: 'lifecycle' })
    notify.error(message)
    this.finish(save, failure(isChanged ? 'save_context_changed' : 'local_persist_failed', message))
  }

  private finish(save: PendingScriptSave, outcome: ScriptSaveResult): void {
    // The first outcome wins, and a later one for the same save is ignored.
    if (this.pending !== save) return
    this.pending = undefined
    save.stopListening()
    this.saveAs.setState({ isOpen: false })
    const { namespace, generation: namespaceGeneration } = save.context
    const localWriteStarted = save.phase === 'writing'
    // The outcome is spread last, so its own fields take precedence over those from the snapshot.
    save.resolve({ namespace, namespaceGeneration, userId: save.identity.userId, localWriteStarted, ...outcome })
  }
}

/**
 * A null id finds nothing, which makes an unnamed text count as not saved.
 */
export function savedScriptOf(scriptId: string | null) {
  return useScriptStore.getState().savedScripts.find(({ id }) => id === scriptId)
}

/** Writes the text over its saved script. A text that the editor has never shown is kept as a copy. */
export function writeOpenScript({ scriptId, code, context }: EditorSnapshot) {
  // The id must not be null. ScriptSaver gets here only after savedScriptOf has found the script.
  const id = makeCatalogId('custom', scriptId!)
  const store = useScriptStore.getState()
  // Has to run before the update, which replaces the stored text that may need keeping. The
  // baseline is the version that the editor knows of.
  StrategyCatalog.keepOtherVersion(id, { known: store.draftBaseline, next: code })
  const written = StrategyCatalog.updateScriptAndPersist(id, contentOf(code), context)
  // The list shows the text at once, and another edit may follow before the disk has it.
  store.setDraftBaseline(code)
  return written
}

function contentOf(code: string) {
  return { code, kind: detectScriptKind(code), language: 'pine' } as const
}

function failure(errorCode: SaveErrorCode, message?: string): ScriptSaveResult {
  return { state: STATE_BY_ERROR[errorCode], errorCode, ...(message && { message }) }
}

/** A copy of a template must not bear the template's own name. */
function proposeName(code: string): string {
  // The name of the loaded template comes first, then a title in the code that belongs to a
  // built-in template. Either gets the suffix, so "Cross by Ann" is proposed as "Cross by Ann
  // (custom)". Any other declared title is proposed unchanged.
  const declared = readScriptDeclarationTitle(code)
  const templateName = loadedNameOf(useScriptStore.getState()) ?? (declaresTemplateTitle(code) ? declared : null)
  if (templateName) return templateName + t('scriptStudio.fileOps.customSuffix')
  return declared ?? t('scriptStudio.common.unnamedScript')
}
