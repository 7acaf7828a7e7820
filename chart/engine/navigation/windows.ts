import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import type { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import type { SlotWindow } from '#chart/engine/viewport/window/placeWindow.ts'

export function centredWindow(viewport: ChartViewport, index: number): SlotWindow {
  const slots = viewport.getVisibleCandleCount()
  const start = Math.max(0, index - Math.floor(slots / 2))
  return { start, end: start + slots - 1 }
}

/** By how many slots the window follows a replay's cursor; none when the cursor has jumped too far to be followed. */
export function replayShift({ start, end }: SlotWindow, cursor: number, follow: boolean): number | undefined {
  if (cursor > end) return follow || cursor === end + 1 ? cursor - end : undefined
  if (cursor >= start || follow) return 0
  return cursor === start - 1 ? -1 : undefined
}

/** The slots between two times, moved into the bars. Times less than two slots apart get a full window around them. */
export function windowForTimes(viewport: ChartViewport, timeA: number, timeB: number): SlotWindow {
  const last = viewport.getAllCandles().length - 1
  let start = viewport.timeToIndex(Math.min(timeA, timeB))
  let end = viewport.timeToIndex(Math.max(timeA, timeB))
  if (end - start < 2) {
    const slots = Math.max(2, viewport.getVisibleCandleCount())
    start = Math.round((start + end) / 2) - Math.floor(slots / 2)
    end = start + slots
  }
  const span = end - start
  if (end > last) return { start: Math.max(0, last - span), end: last }
  return start < 0 ? { start: 0, end: Math.min(last, span) } : { start, end }
}

/** −1 before the first bar. */
export function rightEdgeIndex(viewport: ChartViewport, time: number): number {
  return lastAtOrBefore(viewport.getAllCandles().time, time)
}
