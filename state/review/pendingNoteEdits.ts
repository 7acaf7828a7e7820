import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

const flushes = new Set<() => void>()
onStartFresh(() => flushes.clear())

/** A note editor that delays its writes registers while it is shown. */
export function registerNoteEditFlush(flush: () => void): Release {
  flushes.add(flush)
  return () => void flushes.delete(flush)
}

/** Writes what is still being typed, so that it is saved under the date that it was typed for. */
export function flushPendingNoteEdits(): void {
  for (const flush of flushes) flush()
}
