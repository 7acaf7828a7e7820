import { create } from 'zustand'

/**
 * Each dialog takes two z-index values, one for itself and one for its backdrop. A hundred dialogs fit beneath the
 * drop-down layer.
 */
const Z_STEP = 2

interface StackEntry {
  id: string
  order: number
  zIndex: number
}

interface DialogStack {
  /** Bottom first. Empty while no dialog is on the screen. */
  stack: StackEntry[]
  baseZ: number
  push(id: string, order: number): void
  pop(id: string): void
  setBaseZ(baseZ: number): void
}

export const dialogStack = create<DialogStack>((set, get) => {
  const restack = (entries: Omit<StackEntry, 'zIndex'>[], baseZ = get().baseZ) =>
    set({
      baseZ,
      stack: entries
        .toSorted((a, b) => a.order - b.order)
        .map((entry, depth) => ({ ...entry, zIndex: baseZ + depth * Z_STEP })),
    })
  const without = (id: string) => get().stack.filter((entry) => entry.id !== id)
  return {
    stack: [],
    baseZ: 1000,
    push: (id, order) => restack([...without(id), { id, order }]),
    pop: (id) => restack(without(id)),
    setBaseZ(baseZ) {
      if (baseZ !== get().baseZ) restack(get().stack, baseZ)
    },
  }
})

export function useDialogZIndex(id: string): number {
  return dialogStack(({ stack, baseZ }) => stack.find((entry) => entry.id === id)?.zIndex ?? baseZ)
}
