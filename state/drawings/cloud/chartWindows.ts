/**
 * A detached chart window stores nothing. It reports its changes to the main window, which merges them. For a short
 * time they then lie over every commit of that instrument, because a chart may still commit a list from before them.
 */
import { applyDrawingChanges, type DrawingChanges } from '#packages/core/drawings/drawingLists.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'

const OVERLAY_LIFETIME_MS = 2000

type CommitReporter = (commit: { key: string; previous: DrawingRecord[]; next: DrawingRecord[] }) => void

const overlays = new Map<string, DrawingChanges & { expiresAt: number }>()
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

export function recordOverlay(key: string, changes: DrawingChanges): void {
  overlays.set(key, { ...changes, expiresAt: Date.now() + OVERLAY_LIFETIME_MS })
}

export function forgetOverlays(): void {
  overlays.clear()
}

/** An overlay ends when it has expired, or with the first list that already has its changes. */
export function applyOverlay(key: string, list: DrawingRecord[]): DrawingRecord[] {
  const overlay = overlays.get(key)
  const changed = overlay && overlay.expiresAt > Date.now() ? applyDrawingChanges(list, overlay) : list
  if (isSameJson(changed, list)) {
    overlays.delete(key)
    return list
  }
  return changed
}
