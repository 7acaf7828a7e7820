import type { ChartState } from '#chart/engine/context/ChartState.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** A list of findings is compared by identity, so a cleared one must not be a new array each time. */
const NONE: readonly never[] = []

/**
 * Keeps whatever names a bar by its index on that bar, after a change has moved the series' bars to other indices. A
 * mark whose bar is gone goes too. A new kind of mark should keep its bar's time instead, and needs no place here.
 */
export function moveMarks(state: ChartState, oldTimes: Column, newTimes: Column): void {
  const newIndices = findNewIndices(oldTimes, newTimes)
  if (newIndices.every((newIndex, index) => newIndex === index)) return
  const last = newIndices.length - 1

  /** Returns a copy with new indices in the named fields, or null when a bar is gone. A missing index stays missing. */
  const moved = <Mark extends object>(mark: Mark | null, ...fields: (keyof Mark)[]): Mark | null => {
    const copy = mark && { ...mark }
    for (const field of copy ? fields : []) {
      const index = copy![field]
      if (typeof index !== 'number') continue
      // A mark may reach past the bars. It keeps its distance from the outermost one.
      const bar = clamp(Math.trunc(index), 0, last)
      if (newIndices[bar]! < 0) return null
      copy![field] = (newIndices[bar]! + index - bar) as never
    }
    return copy
  }

  state.patternHighlightRange = moved(state.patternHighlightRange, 'start', 'end')
  state.patternArrowMarker = moved(state.patternArrowMarker, 'index')
  state.patternCircleHighlight = moved(state.patternCircleHighlight, 'index')
  state.patternGuideLabel = moved(state.patternGuideLabel, 'index')
  state.flashArrow = moved(state.flashArrow, 'index')
  // The pointer stays over the chart whatever lies under it. The next frame reads its place again.
  state.mousePosition = moved(state.mousePosition, 'index') ?? state.mousePosition

  const annotations = new Map(
    state.analysisAnnotations.map((mark) => [mark, moved(mark, 'position', 'startPosition', 'endPosition')]),
  )
  state.analysisAnnotations = [...annotations.values()].filter((mark) => mark !== null)
  state.hoveredAnnotation = (state.hoveredAnnotation && annotations.get(state.hoveredAnnotation)) ?? null
  state.divergenceRecords = state.divergenceRecords.flatMap((mark) => {
    const record = moved(mark, 'startIndex', 'endIndex')
    const resonance = moved(mark.resonance ?? null, 'anchorIndex')
    return record ? { ...record, resonance: resonance ?? undefined } : []
  })
  if (state.resonanceBars.length > 0) {
    const votes = Array.from<(typeof state.resonanceBars)[number]>({ length: newTimes.length })
    state.resonanceBars.forEach((vote, index) => (newIndices[index] ?? -1) >= 0 && (votes[newIndices[index]!] = vote))
    state.resonanceBars = votes
  }
}

/** Takes all marks away, because the bars of another series are about to come. The pointer stays. */
export function clearMarks(state: ChartState): void {
  state.patternHighlightRange = null
  state.patternArrowMarker = state.patternCircleHighlight = state.patternGuideLabel = state.flashArrow = null
  state.hoveredAnnotation = null
  state.analysisAnnotations = state.divergenceRecords = state.resonanceBars = NONE
}

/** Returns the new index of each old bar, or −1 for a bar that is gone. */
function findNewIndices(oldTimes: Column, newTimes: Column): Int32Array {
  const indices = new Int32Array(oldTimes.length)
  let next = 0
  for (let i = 0; i < oldTimes.length; i++) {
    while (newTimes[next]! < oldTimes[i]!) next++
    indices[i] = newTimes[next] === oldTimes[i] ? next : -1
  }
  return indices
}
