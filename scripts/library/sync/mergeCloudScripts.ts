import type { CloudScript } from '#packages/core/wire/scriptSync.ts'
import {
  changedPlacementOf,
  contentHashOf,
  contentOf,
  newScriptId,
  placementOf,
  type SavedScript,
} from '#scripts/library/SavedScript.ts'

interface MergeInput {
  scripts: readonly SavedScript[]
  pulled: readonly CloudScript[]
  pendingDeleteIds: readonly string[]
  /** By local id, the content hashes of what this request sent, and those before it that got no reply. */
  sentHashes: ReadonlyMap<string, readonly string[]>
  editor: { currentScriptId: string | null; currentCode: string }
  completedAt: number
  versionCopyTitle: (title: string) => string
  dedupTitle: (title: string, scripts: readonly SavedScript[]) => string
}

interface MergeResult {
  scripts: SavedScript[]
  replacedFromCloud: number
  cloudVersionCopies: number
  /** The new text of the script that is open in the editor. */
  editorReplacement?: string
}

/** Takes the service's scripts into the list. Where both sides changed one, the service's text becomes a copy. */
export function mergeCloudScripts(input: MergeInput): MergeResult {
  const { pulled, pendingDeleteIds, sentHashes, editor, completedAt } = input
  const scripts = [...input.scripts]
  const result: MergeResult = { scripts, replacedFromCloud: 0, cloudVersionCopies: 0 }
  const conflicts: CloudScript[] = []

  for (const record of pulled) {
    if (pendingDeleteIds.includes(record.id)) continue
    const stamp = Date.parse(record.updatedAt)
    const cloudPlacement = placementOf(record)
    const cloudHash = contentHashOf(record)
    const known = { cloudUpdatedAt: Number.isNaN(stamp) ? undefined : stamp, cloudHash, cloudPlacement }
    const index = scripts.findIndex((script) => script.cloudId === record.id)
    const local = scripts[index]
    if (!local) {
      // Two tabs that pull the same script give it the same id.
      const id = `script_${record.id}`
      const writtenAt = known.cloudUpdatedAt ?? completedAt
      scripts.push({ ...scriptFrom(record, writtenAt), ...known, id, cloudId: record.id })
      continue
    }
    if (Number.isNaN(stamp)) continue

    const agreed = { ...cloudPlacement, ...changedPlacementOf(local), ...known }
    const localHash = contentHashOf(local)
    const isOpen = editor.currentScriptId === local.id
    const isEditorDirty = isOpen && editor.currentCode !== local.code
    // A script that was only moved elsewhere has a new stamp, and still the text from which a change here began.
    const ownHashes = [localHash, local.cloudHash, ...(sentHashes.get(local.id) ?? [])]
    if (ownHashes.includes(cloudHash)) {
      scripts[index] = { ...local, ...agreed }
    } else if (localHash === local.cloudHash && !isEditorDirty) {
      scripts[index] = { ...local, ...contentOf(record), ...agreed, updatedAt: stamp }
      result.replacedFromCloud++
      if (isOpen) result.editorReplacement = record.code
    } else {
      scripts[index] = { ...local, ...agreed, updatedAt: Math.max(local.updatedAt, stamp + 1, completedAt) }
      conflicts.push(record)
    }
  }

  for (const record of conflicts) {
    const title = input.dedupTitle(input.versionCopyTitle(record.title), scripts)
    // What the gallery has is the script's own copy. Withdrawing it changes one script alone.
    scripts.push({ ...scriptFrom({ ...record, publishedId: undefined }, completedAt), title })
  }
  return { ...result, cloudVersionCopies: conflicts.length }
}

function scriptFrom(record: CloudScript, nowMs: number): SavedScript {
  return { id: newScriptId(), ...contentOf(record), ...placementOf(record), createdAt: nowMs, updatedAt: nowMs }
}
