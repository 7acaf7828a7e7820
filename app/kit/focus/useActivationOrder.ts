import { useMemo } from 'react'

let lastOrder = 0

/**
 * A number above all earlier ones each time `isActive` turns true, and 0 while it is false. It is taken while
 * rendering: effects run inside out, and would put a dialog above the menu that opens together with it.
 */
export function useActivationOrder(isActive: boolean): number {
  return useMemo(() => (isActive ? takeOrder() : 0), [isActive])
}

export function latestOf<Entry extends { order: number }>(entries: Iterable<Entry>): Entry | undefined {
  return [...entries].toSorted((a, b) => a.order - b.order).at(-1)
}

function takeOrder(): number {
  return ++lastOrder
}
