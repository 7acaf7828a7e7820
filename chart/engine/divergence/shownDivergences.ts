import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { Segment } from '#chart/engine/input/targets/hitAreas.ts'
import { strokeLine, traceDot } from '#chart/engine/marks/labels/drawLabels.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'

const DASHES = { forming: [2, 4], hidden: [4, 3], classic: [] }
const HALO = { extraWidth: 2.5, alpha: 0.85, ringWidth: 1.6 }

/** A divergence whose end is in view. */
export interface ShownDivergence {
  record: DivergenceRecord
  /**
   * The key is made of bar times, not indices, so that a hovered divergence stays highlighted when earlier bars arrive.
   */
  key: string
  /** The line between the two pivots on the price pane. */
  segment: Segment
  color: string
  isHovered: boolean
  /** The opacity with which the divergence is drawn. */
  emphasis: number
}

/** The style of a divergence's line. Lengths are in CSS px. */
interface DivergenceLineStyle {
  width: number
  resonantWidth: number
  dotRadius: number
  formingAlpha: number
  /** The colour of a halo that sets the line apart from the indicator's own. A line with a halo has hollow dots. */
  halo?: string
}

export function shownDivergences(context: PassContext): ShownDivergence[] {
  const { viewport, theme, divergenceRecords, hoveredDivergenceKey, divergenceIdleAlpha } = context
  const { candles, start, end } = viewport.getVisibleRange()
  return divergenceRecords
    .filter(
      ({ startIndex, endIndex }) => startIndex >= 0 && startIndex <= endIndex && endIndex >= start && endIndex <= end,
    )
    .map((record) => {
      const { indicator, kind, direction, startIndex, endIndex } = record
      const key = `${indicator}|${kind}|${direction}|${candles.time[startIndex]}|${candles.time[endIndex]}`
      const isHovered = key === hoveredDivergenceKey
      return {
        record,
        key,
        segment: {
          x1: viewport.indexToX(startIndex),
          y1: viewport.priceToY(record.startPrice),
          x2: viewport.indexToX(endIndex),
          y2: viewport.priceToY(record.endPrice),
        },
        color: direction === 'bull' ? theme.colors.bullish : theme.colors.bearish,
        isHovered,
        emphasis: isHovered ? 1 : divergenceIdleAlpha,
      }
    })
}

export function hoveredLast<Item extends { isHovered: boolean }>(items: readonly Item[]): Item[] {
  return items.toSorted((a, b) => Number(a.isHovered) - Number(b.isHovered))
}

export function isResonant({ resonance }: DivergenceRecord): boolean {
  return (resonance?.indicators.length ?? 0) >= 2
}

export function strokeDivergenceLine(
  ctx: Surface,
  { record, color, emphasis }: ShownDivergence,
  { x1, y1, x2, y2 }: Segment,
  style: DivergenceLineStyle,
): void {
  const isForming = record.confirmation === 'forming'
  const width = isResonant(record) ? style.resonantWidth : style.width
  if (style.halo) {
    ctx.globalAlpha = HALO.alpha * emphasis
    ctx.strokeStyle = style.halo
    ctx.lineWidth = width + HALO.extraWidth
    ctx.lineCap = 'round'
    strokeLine(ctx, x1, y1, x2, y2)
    ctx.lineCap = 'butt'
  }
  ctx.globalAlpha = emphasis * (isForming ? style.formingAlpha : 1)
  ctx.strokeStyle = color
  ctx.lineWidth = width
  ctx.setLineDash(DASHES[isForming ? 'forming' : record.kind])
  strokeLine(ctx, x1, y1, x2, y2)
  ctx.setLineDash([])

  const radius = style.dotRadius + Number(isResonant(record))
  ctx.fillStyle = style.halo ?? color
  ctx.lineWidth = HALO.ringWidth
  for (const [x, y] of [
    [x1, y1],
    [x2, y2],
  ] as const) {
    traceDot(ctx, x, y, radius)
    ctx.fill()
    if (style.halo) ctx.stroke()
  }
}

/** Groups items by key. The groups are ordered by their first members. */
export function groupsOf<Item>(items: readonly Item[], keyOf: (item: Item) => string): Item[][] {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    groups.set(key, [...(groups.get(key) ?? []), item])
  }
  return [...groups.values()]
}
