/*
 * Holds which drawings are selected and which one is primary, mirrors membership in each drawing's
 * `selected` flag, and tells listeners of changes. `select` and `keepOnly` only work out a new
 * list and primary; `selectMany` alone writes the flags and both fields, then emits.
 */
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

export type SelectionMode = 'replace' | 'add' | 'toggle'

const log = createLogger('DrawingManager')

/** The selected drawings in the order of their selection. Handles and the properties panel belong to the primary one. */
export class DrawingSelection {
  private primary: DrawingObject | null = null
  private selected: readonly DrawingObject[] = []
  private readonly listeners = new Listeners<[primary: DrawingObject | null, all: readonly DrawingObject[]]>(
    'selection',
    log,
  )

  get current(): DrawingObject | null {
    return this.primary
  }

  getSelected(): readonly DrawingObject[] {
    return this.selected
  }

  select(drawing: DrawingObject | null, mode: SelectionMode = 'replace'): void {
    if (!drawing || mode === 'replace') return this.selectMany(drawing ? [drawing] : [])
    if (!drawing.selected) return this.selectMany([...this.selected, drawing])
    if (mode === 'add') return this.selectMany(this.selected, drawing)
    const others = this.selected.filter((other) => other !== drawing)
    // Toggling off the primary hands its role to the earliest one left: with A, B, C selected and
    // C primary, A takes over. Toggling off another leaves the primary alone.
    this.selectMany(others, this.primary === drawing ? (others[0] ?? null) : this.primary)
  }

  selectMany(drawings: readonly DrawingObject[], primary = drawings.at(-1) ?? null): void {
    // Equal length plus every flag set counts as the same selection, so a mere change of order
    // with the same primary is not stored or emitted.
    const isSame = drawings.length === this.selected.length && drawings.every((drawing) => drawing.selected)
    if (isSame && primary === this.primary) return
    // The old flags go first; the other way round, a drawing in both lists would end up
    // unselected.
    for (const drawing of this.selected) drawing.selected = false
    for (const drawing of drawings) drawing.selected = true
    this.selected = drawings
    this.primary = primary
    this.listeners.emit(primary, drawings)
  }

  /** The primary stays if it is kept; otherwise the last one kept takes its place. */
  keepOnly(keeps: (drawing: DrawingObject) => boolean): void {
    const kept = this.selected.filter(keeps)
    this.selectMany(
      kept,
      kept.find((drawing) => drawing === this.primary),
    )
  }

  addListener(listener: (primary: DrawingObject | null, all: readonly DrawingObject[]) => void): Release {
    return this.listeners.add(listener)
  }

  dispose(): void {
    // Cleared first, so the final deselection resets the flags without calling a listener.
    this.listeners.clear()
    this.select(null)
  }
}
