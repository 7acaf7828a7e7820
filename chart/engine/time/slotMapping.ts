import type { Column } from '#packages/core/bars/BarColumns.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'

/** Where bars lie when there are none to look at. Slots count from the bar that starts at `barTime`. */
export interface SlotGrid {
  /** Returns the start of the slot that is `slots` away; never asked for 0. */
  timeAt(barTime: number, slots: number): number
  /** Returns how far away the slot is that holds the time or, in a gap, comes next. */
  slotsTo(barTime: number, time: number): number
}

/** `times` are the bars' starts; there is at least one. */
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
  // Between two bars, slots that got no bar take no room.
  return before + (before === times.length - 1 ? slots : Math.min(1, slots))
}

/** Returns the index of the last value at or before the given one, or -1 when every value is later. */
export function lastAtOrBefore(ascending: ArrayLike<number>, value: number): number {
  return lastIndexWhere(ascending.length, (index) => ascending[index]! <= value)
}
