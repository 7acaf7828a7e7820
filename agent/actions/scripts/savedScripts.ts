// How the agent reaches the user's saved scripts. The service knows them by other ids than this device.
import { makeCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { contentHashOf, isSameScriptCode, type SavedScript } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { detectScriptKind } from '#pine/reading/declarationTitle.ts'

/** The only chart that the studio runs its scripts on. */
export const STUDIO_CHART_ID = 'chart-0'

const store = useScriptStore.getState

export function findSavedScript(cloudId: string | undefined): SavedScript | undefined {
  return cloudId === undefined ? undefined : store().savedScripts.find((script) => script.cloudId === cloudId)
}

export function savedScriptById(id: string): SavedScript | undefined {
  return store().savedScripts.find((script) => script.id === id)
}

/** The studio's editor holds a text of the script that has not been saved yet. */
export function hasUnsavedText({ id, code }: SavedScript): boolean {
  const { currentScriptId, currentCode } = store()
  return currentScriptId === id && !isSameScriptCode(currentCode, code)
}

/**
 * Brings the script to the service as it is now, so that its text can be brought back once it is replaced. False when the
 * service can't be reached.
 */
export async function storeAsVersion(id: string): Promise<boolean> {
  for (let attempt = 0; attempt < 2 && !isStored(id); attempt++) {
    await store().syncToCloud()
    // Another sync may have been under way, and began before the script's last change.
    await whenSynced()
  }
  return isStored(id)
}

/**
 * Writes a script's text, also into the editor where the script is open, whose next automatic save would otherwise bring
 * the old one back. The caller has made sure that the editor holds no unsaved text. Resolves when the disk has it.
 */
export async function writeScriptText(id: string, code: string): Promise<void> {
  const content = { code, kind: detectScriptKind(code), language: 'pine' } as const
  const written = StrategyCatalog.updateScriptAndPersist(makeCatalogId('custom', id), content)
  if (store().currentScriptId === id) {
    store().openInEditor({ code, scriptId: id })
  }
  await written
  tellService()
}

/** Runs one change of the list, and resolves when the disk has it. */
export async function persisted(
  change: (write: { onPersist: (written: Promise<unknown>) => void }) => void,
): Promise<void> {
  await new Promise<void>((resolve, reject) => {
    change({ onPersist: (written) => void written.then(() => resolve(), reject) })
  })
  tellService()
}

/** The next question may name the script. */
function tellService(): void {
  void store().syncToCloud()
}

function isStored(id: string): boolean {
  const script = savedScriptById(id)
  return script?.cloudId !== undefined && contentHashOf(script) === script.cloudHash
}

function whenSynced(): Promise<void> {
  if (store().cloudSyncStatus !== 'syncing') return Promise.resolve()
  return new Promise((resolve) => {
    const release = useScriptStore.subscribe(({ cloudSyncStatus }) => {
      if (cloudSyncStatus === 'syncing') return
      release()
      resolve()
    })
  })
}
