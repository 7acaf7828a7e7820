import type { ChartState } from '#chart/engine/context/ChartState.ts'

/** Earlier bars were put in front: whatever points at a bar by its index stays on that bar. */
export function shiftHighlights(state: ChartState, addedBars: number): void {
  const shifted = <Marker extends { index: number }>(marker: Marker | null) =>
    marker && { ...marker, index: marker.index + addedBars }
  const range = state.patternHighlightRange
  state.patternHighlightRange = range && { ...range, start: range.start + addedBars, end: range.end + addedBars }
  state.patternArrowMarker = shifted(state.patternArrowMarker)
  state.patternCircleHighlight = shifted(state.patternCircleHighlight)
  state.patternGuideLabel = shifted(state.patternGuideLabel)
  state.flashArrow = shifted(state.flashArrow)
  state.mousePosition = shifted(state.mousePosition)
}
