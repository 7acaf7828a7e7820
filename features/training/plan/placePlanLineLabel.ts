import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { PlotArea } from './trainingViewportTicker.ts'

export const LABEL_HEIGHT_PX = 18
/** Between a label and its line. */
const LABEL_GAP_PX = 2

/**
 * Where the labels of lines at these heights begin, so that none covers another: above their line, and the lowest one
 * below it. Lines that lie close together push the upper labels up.
 */
export function placeLineLabels(heights: readonly number[], { top, bottom }: PlotArea): number[] {
  const tops: number[] = []
  const fromBelow = heights.map((_, index) => index).sort((a, b) => heights[b]! - heights[a]!)
  let free = bottom
  for (const [rank, index] of fromBelow.entries()) {
    const y = heights[index]!
    const below = y + LABEL_GAP_PX
    const fitsBelow = rank === 0 && fromBelow.length > 1 && below + LABEL_HEIGHT_PX <= bottom
    const wanted = fitsBelow ? below : Math.min(y - LABEL_GAP_PX, free) - LABEL_HEIGHT_PX
    tops[index] = Math.max(top, wanted)
    free = tops[index]!
  }
  return tops
}

/** A label stands at the right, or at the left where something else lies over the chart there. */
export function placePlanLineLabel(label: Rect, left: number, obstacles: readonly Rect[]): 'left' | 'right' {
  const isHidden = (x: number) => obstacles.some((obstacle) => overlap({ ...label, x }, obstacle))
  return isHidden(label.x) && !isHidden(left) ? 'left' : 'right'
}

function overlap(a: Rect, b: Rect): boolean {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height
}
