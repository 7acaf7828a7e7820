// A detached chart window stores nothing. It reports its changes to the main window, which merges them. For a short
// time they then lie over every commit of that instrument, because a chart may still commit a list from before them.
import { applyDrawingChanges, byId, type DrawingChanges } from '#packages/core/drawings/drawingLists.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'

const OVERLAY_LIFETIME_MS = 2000

type CommitReporter = (commit: { key: string; previous: DrawingRecord[]; next: DrawingRecord[] }) => void

interface Overlay extends DrawingChanges {
  /** The instrument's drawings before the merge. */
  before: ReadonlyMap<string, DrawingRecord>
  expiresAt: number
}

/** In the order of the merges. Several windows may have changed one instrument. */
const overlays = new Map<string, Overlay[]>()
let reporter: CommitReporter | undefined

onStartFresh(() => {
  reporter = undefined
})

/** In a detached chart window, the reporter gets every commit in place of the local cache and the cloud. */
export function setDrawingCommitReporter(provided: CommitReporter | undefined): void {
  reporter = provided
}

export function reportCommit(...commit: Parameters<CommitReporter>): void {
  reporter?.(...commit)
}

/** `before` is the list into which the changes are merged. */
export function recordOverlay(key: string, before: readonly DrawingRecord[], changes: DrawingChanges): void {
  const overlay = { ...changes, before: byId(before), expiresAt: Date.now() + OVERLAY_LIFETIME_MS }
  overlays.set(key, [...liveOverlays(key), overlay])
}

export function forgetOverlays(): void {
  overlays.clear()
}

/** The overlays end when they have expired, or with the first list that already has their changes. */
export function applyOverlay(key: string, list: DrawingRecord[]): DrawingRecord[] {
  const changed = liveOverlays(key).reduce(applyToOlder, list)
  if (isSameJson(changed, list)) {
    overlays.delete(key)
    return list
  }
  return changed
}

function liveOverlays(key: string): Overlay[] {
  return (overlays.get(key) ?? []).filter(({ expiresAt }) => expiresAt > Date.now())
}

/** A drawing that is no longer as it was before the merge has been changed on a chart since, and stays. */
function applyToOlder(list: DrawingRecord[], { before, upserts, deletedIds }: Overlay): DrawingRecord[] {
  const records = byId(list)
  const isOlder = (id: string) => isSameJson(records.get(id), before.get(id))
  return applyDrawingChanges(list, {
    upserts: upserts.filter(({ id }) => isOlder(id)),
    deletedIds: deletedIds.filter(isOlder),
  })
}
