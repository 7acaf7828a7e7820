import type { Column } from '#packages/core/bars/BarColumns.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'

/** Maps slots to times where no bars are loaded. Slots count from the bar that starts at `barTime`. */
export interface SlotGrid {
  /** Returns the start of the slot that is `slots` away. It is never called with 0. */
  timeAt(barTime: number, slots: number): number
  /** Returns how far away the slot is that holds the time or, in a gap, comes next. */
  slotsTo(barTime: number, time: number): number
}

/** Returns the start time of a slot. `times` holds the bars' starts, and must not be empty. */
export function slotToTime(index: number, times: Column, grid: SlotGrid): number {
  const slot = Math.round(index)
  const last = times.length - 1
  if (slot < 0) return grid.timeAt(times[0]!, slot)
  return slot > last ? grid.timeAt(times[last]!, slot - last) : times[slot]!
}

export function timeToSlot(time: number, times: Column, grid: SlotGrid): number {
  const before = lastAtOrBefore(times, time)
  if (before < 0) return Math.min(0, grid.slotsTo(times[0]!, time))
  if (times[before] === time) return before
  const slots = Math.max(0, grid.slotsTo(times[before]!, time))
  // Slots that have no bar take no room between two loaded bars.
  return before + (before === times.length - 1 ? slots : Math.min(1, slots))
}

/** Returns the index of the last value at or before the given one, or -1 when every value is later. */
export function lastAtOrBefore(ascending: ArrayLike<number>, value: number): number {
  return lastIndexWhere(ascending.length, (index) => ascending[index]! <= value)
}
