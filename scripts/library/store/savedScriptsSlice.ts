/*
 * Adds, changes and removes scripts in the saved list. Each operation builds a new array from the
 * current state, gives it to the writer with a namespace context, and then emits `changed`. The
 * write is not awaited here. A caller that must know when it is done gets its promise through
 * `onPersist`, which is called before `changed` goes out.
 */
import { makeUniqueScriptTitle, nextUpdatedAt, type SavedScript } from '#scripts/library/SavedScript.ts'
import { unansweredScripts } from '#scripts/library/sync/unansweredScripts.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { withoutActivations } from './activeScriptsSlice.ts'
import type { ScriptListWriter } from './ScriptListWriter.ts'
import type { ScriptSlice, ScriptWriteOptions } from './ScriptState.ts'

export function savedScriptsSlice({ get, set, save }: ScriptSlice, writer: ScriptListWriter) {
  function writeList(scripts: SavedScript[], id: string, write: ScriptWriteOptions | undefined): void {
    const written = writer.write(scripts, contextOf(write), id)
    write?.onPersist?.(written)
    writer.changed.emit()
  }

  return {
    /** A title that is taken gets a number. `source` only names the caller. */
    addScript(script: SavedScript, options: { write?: ScriptWriteOptions; source?: string } = {}): true {
      const { savedScripts } = get()
      const title = makeUniqueScriptTitle(script.title, savedScripts)
      writeList([...savedScripts, { ...script, title }], script.id, options.write)
      return true
    },

    /** An import finds a library by its title, so a new one that is taken gets a number here, too. */
    updateScript(id: string, patch: Partial<SavedScript>, write?: ScriptWriteOptions): void {
      const others = get().savedScripts.filter((script) => script.id !== id)
      const update = (script: SavedScript) => {
        const { title = script.title } = patch
        // An unchanged title is kept even if another script has it too. `others` leaves out the
        // script itself, so its own old title never counts as taken.
        const unique = title === script.title ? title : makeUniqueScriptTitle(title, others)
        // Title and time come after the patch, so a patch can neither set `updatedAt` nor blank
        // the title with an undefined one.
        return { ...script, ...patch, title: unique, updatedAt: nextUpdatedAt(script) }
      }
      writeList(
        get().savedScripts.map((script) => (script.id === id ? update(script) : script)),
        id,
        write,
      )
    },

    removeScript(id: string, write?: ScriptWriteOptions): void {
      const context = contextOf(write)
      const { savedScripts, currentScriptId } = get()
      const cloudId = savedScripts.find((script) => script.id === id)?.cloudId
      // A script that was sent without a reply has no cloud id here, yet the service may hold it.
      // Its deletion is then noted under the local id.
      const mayBeStored = cloudId !== undefined || unansweredScripts.read().has(id)
      const marked = mayBeStored ? writer.changeDeletedIds([cloudId ?? id], [], context) : undefined
      const kept = savedScripts.filter((script) => script.id !== id)
      const written = writer.write(kept, context, id)
      // The caller gets the receipt of the list write, but only once the deletion mark is written
      // as well. If either fails, the promise rejects.
      write?.onPersist?.(Promise.all([written, marked]).then(([receipt]) => receipt))
      if (currentScriptId === id) set({ currentScriptId: null })
      save(withoutActivations(get(), [id]))
      writer.changed.emit()
    },
  }
}

function contextOf(write: ScriptWriteOptions | undefined) {
  const context = write?.context ?? persistenceManager.captureNamespaceContext()
  persistenceManager.assertNamespaceContext(context)
  return context
}
