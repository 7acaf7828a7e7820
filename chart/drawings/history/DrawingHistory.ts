import { byId } from '#packages/core/drawings/drawingLists.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'

const DEFAULT_MAX_STEPS = 100

/** A whole list. It costs one reference a drawing, since lists share the records of what has not changed. */
export type Snapshot = readonly DrawingRecord[]

/** The lists to which undo and redo return. The last of each stack is the next. */
export class DrawingHistory {
  private undoStack: Snapshot[] = []
  private redoStack: Snapshot[] = []

  constructor(private readonly maxSteps = DEFAULT_MAX_STEPS) {}

  push(snapshot: Snapshot): void {
    this.pushBounded(this.undoStack, snapshot)
    this.redoStack = []
  }

  /** Takes the newest step out, if it is the one from this list. */
  drop(snapshot: Snapshot): boolean {
    const isNewest = this.undoStack.at(-1) === snapshot
    if (isNewest) this.undoStack.pop()
    return isNewest
  }

  undo(current: Snapshot): Snapshot | null {
    if (this.canUndo()) this.pushBounded(this.redoStack, current)
    return this.undoStack.pop() ?? null
  }

  redo(current: Snapshot): Snapshot | null {
    if (this.canRedo()) this.pushBounded(this.undoStack, current)
    return this.redoStack.pop() ?? null
  }

  canUndo(): boolean {
    return this.undoStack.length > 0
  }

  canRedo(): boolean {
    return this.redoStack.length > 0
  }

  rebaseSnapshots(rebase: (snapshot: Snapshot) => Snapshot): void {
    this.undoStack = this.undoStack.map(rebase)
    this.redoStack = this.redoStack.map(rebase)
  }

  clear(): void {
    this.undoStack = []
    this.redoStack = []
  }

  private pushBounded(stack: Snapshot[], snapshot: Snapshot): void {
    if (stack.push(snapshot) > this.maxSteps) stack.shift()
  }
}

/**
 * Returns the function that carries the step from `current` to `incoming` into a snapshot, so that an undo does not
 * take back what was done elsewhere. What only the snapshot holds, having been deleted here since, stays in it.
 */
export function rebaseHistorySnapshot(current: Snapshot, incoming: Snapshot): (snapshot: Snapshot) => Snapshot {
  const [before, after] = [byId(current), byId(incoming)]
  const added = incoming.filter(({ id }) => !before.has(id))
  const replacements = new Map<string, DrawingRecord | undefined>()
  for (const [id, record] of before) if (!isSameJson(record, after.get(id))) replacements.set(id, after.get(id))

  return (snapshot) => {
    const missing = byId(added)
    const kept: DrawingRecord[] = []
    for (const record of snapshot) {
      missing.delete(record.id)
      const rebased = replacements.has(record.id) ? replacements.get(record.id) : record
      if (rebased) kept.push(rebased)
    }
    return [...kept, ...missing.values()]
  }
}
