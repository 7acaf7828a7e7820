/*
 * Marks the bars on which enough indicators start to point the same way. A scan over all bars
 * turns the votes into a sorted list of run starts, and the pass keeps that list until its input
 * changes. Each frame then only looks up the part of the list that is in view and draws its
 * triangles, reserving their room on the shared label board.
 */
import { traceTriangle } from '#chart/engine/marks/labels/drawLabels.ts'
import { MarksLayer } from '#chart/engine/marks/MarksLayer.ts'
import type { ResonanceBarVote } from '#packages/core/analysis/resonance.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'

/** The triangle's lengths are in CSS px. */
const TRIANGLE = { size: 5, gap: 4, outline: 'rgba(0,0,0,0.45)', outlineWidth: 0.8 }

type Votes = readonly (ResonanceBarVote | undefined)[]
type Direction = 'bull' | 'bear'

interface Occurrence {
  direction: Direction
  barIndex: number
}

/** Puts a triangle under each bar on which the indicators begin to agree. */
export class ResonanceMarksPass extends MarksLayer {
  /**
   * The bars are compared by identity, so new votes must arrive as a new array; a change inside
   * the same array does not trigger a new scan.
   */
  private scan: { bars: Votes; threshold: number; occurrences: Occurrence[] } | undefined

  hasContent(): boolean {
    return this.context.resonanceCanvasMarkersEnabled && this.context.resonanceBars.length > 0
  }

  drawResonanceMarks(): void {
    const { resonanceBars: bars, resonanceThreshold: threshold, viewport } = this.context
    if (this.scan?.bars !== bars || this.scan.threshold !== threshold)
      this.scan = { bars, threshold, occurrences: scanFirstOccurrences(bars, bars.length, threshold) }
    const { occurrences } = this.scan
    const { start, end } = viewport.getVisibleRange()
    // The occurrences ascend by bar, so the search can skip to the first one in view. With marks
    // at bars 2, 9 and 15 and a range that starts at 8, the last one before it is at position 0,
    // so drawing begins at 1.
    const first = lastIndexWhere(occurrences.length, (k) => occurrences[k]!.barIndex < start) + 1
    for (let k = first; k < occurrences.length && occurrences[k]!.barIndex <= end; k++) {
      const { barIndex, direction } = occurrences[k]!
      const x = viewport.indexToX(barIndex)
      if (this.labels.holdsX(x))
        this.drawTriangle(x, this.barEnds(barIndex)[1] + TRIANGLE.gap + TRIANGLE.size, direction)
    }
  }

  /**
   * `y` is the middle of the reserved square, not the tip. With `y` at 100 a bullish tip lies at
   * 95 and its base at 102.5, since canvas y grows downwards; a bearish one has them at 105 and
   * 97.5. The caller adds gap and size, so the square starts 4 px from the bar's end.
   */
  private drawTriangle(x: number, y: number, direction: Direction): void {
    const { ctx, theme } = this.context
    const { size } = TRIANGLE
    const tip = direction === 'bull' ? -size : size
    ctx.fillStyle = direction === 'bull' ? theme.colors.bullish : theme.colors.bearish
    ctx.strokeStyle = TRIANGLE.outline
    ctx.lineWidth = TRIANGLE.outlineWidth
    traceTriangle(ctx, x, y + tip, y - tip / 2, 0.8 * size)
    ctx.fill()
    ctx.stroke()
    this.labels.occupy({ x: x - size, y: y - size, width: 2 * size, height: 2 * size })
  }
}

/** Returns the first bar of each run of bars that agree on a direction. A bar without votes does not end a run. */
export function scanFirstOccurrences(bars: Votes, count: number, threshold: number): Occurrence[] {
  const occurrences: Occurrence[] = []
  let running: Direction | undefined
  for (let barIndex = 0; barIndex < count; barIndex++) {
    const bar = bars[barIndex]
    if (!bar) continue
    const direction = directionOf(bar, threshold)
    if (direction && direction !== running) occurrences.push({ direction, barIndex })
    // Also stores "no direction", which ends the run: bull, none, bull gives two marks. A missing
    // bar never gets here, so bull, missing, bull gives one.
    running = direction
  }
  return occurrences
}

/**
 * The threshold is a share of the enabled indicators, not of the votes cast. At 0.5, two long and
 * two short votes out of four satisfy both sides, and the long side wins because it is tested
 * first. A total of zero returns early and avoids the division.
 */
function directionOf(bar: ResonanceBarVote, threshold: number): Direction | undefined {
  const total = bar.totalEnabledIndicators
  if (total <= 0) return undefined
  if (bar.longVotes / total >= threshold) return 'bull'
  return bar.shortVotes / total >= threshold ? 'bear' : undefined
}
