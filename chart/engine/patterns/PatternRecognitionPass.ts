/*
 * Paints chart structures first as lines and dots, then places their labels, and last adds the
 * candle signals with their triangles. Shapes go straight to the canvas, while label texts are
 * handed to the shared label board and painted later, so the order of requests decides who gets
 * the room. Finished structures turn grey, and those overlapped by a later detection fade further
 * and lose their label unless selected. Times become bars before anything is placed, and whatever
 * has no bar is left out.
 */
import { t } from '#app/i18n/i18n.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import {
  drawLabel,
  drawLeader,
  drawText,
  LABEL,
  labelWidth,
  strokeLine,
  traceDot,
  traceTriangle,
} from '#chart/engine/marks/labels/drawLabels.ts'
import { MarksLayer } from '#chart/engine/marks/MarksLayer.ts'
import type {
  CandleSignal,
  PatternDirection,
  PatternPoint,
  PatternStructure,
} from '#packages/core/analysis/patterns.ts'
import {
  CANDLE_PATTERN_NAME_KEYS,
  CANDLE_PATTERN_STATE_KEYS,
  PATTERN_NAME_KEYS,
  PATTERN_STATE_KEYS,
} from '#packages/core/analysis/patternVocabulary.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { drawLevels } from './drawLevels.ts'

/**
 * These factors multiply: the pivot line of a dimmed structure gets 0.45 * 0.65 = 0.29, that of a
 * superseded one 0.2 * 0.65 = 0.13. `dimLabel` stands alone and is higher than `dim`, so a grey
 * label stays easier to read than its lines.
 */
const ALPHA = { dim: 0.45, superseded: 0.2, pivotLine: 0.65, dimLabel: 0.65 }
/** The lengths in this file are in CSS px. */
const STROKES = {
  plain: { pivotLine: 1, dot: 2, line: 1.3 },
  selected: { pivotLine: 1.6, dot: 2.6, line: 2 },
}
const STRUCTURE_LABEL = { gap: 8, reach: 40, fontSize: 11 }
/**
 * The triangle's height follows from `halfWidth`: 1.6 * 4 = 6.4, so it is 8 wide and 6.4 high.
 */
const SIGNAL = { halfWidth: 4, gap: 4, textGap: 2, outline: 1.2 }
/**
 * With bars 100 to 200 in view, a structure that ends at bar 98 is still drawn, one that ends at
 * 97 is not.
 */
const NEAR_VIEW_BARS = 2

/**
 * A structure in one of these states is drawn in the neutral color, ranks last for label room and
 * can be superseded.
 */
const FINISHED_STATES: ReadonlySet<string> = new Set(['target_hit', 'invalidated', 'expired'])
/**
 * These structures get no line through their pivots: their own lines describe them, and it would only cross the bars.
 */
const WITHOUT_PIVOT_LINE: ReadonlySet<string> = new Set([
  'bull_flag',
  'bear_flag',
  'box',
  'rounding_top',
  'rounding_bottom',
])
/**
 * Lines in any other role are dashed.
 */
const SOLID_ROLES: ReadonlySet<string> = new Set(['upper', 'lower', 'pole', 'arc'])
/**
 * The pattern is not anchored, so a role matches when it merely contains one of these words. It
 * decides the label's side for neutral structures alone.
 */
const HIGH_ROLE = /high|top|head|shoulder|pole_end/

/** Draws recognised chart structures and candle signals, with labels that can be clicked. */
export class PatternRecognitionPass extends MarksLayer {
  /**
   * The comparison of all structures with each other is kept until the overlay brings another
   * array. An array changed in place would keep the old result.
   */
  private ranking: { structures: readonly PatternStructure[]; superseded: Set<string> } | undefined

  hasContent(): boolean {
    const { patternAnnotationsEnabled, patternOverlay: overlay } = this.context
    return patternAnnotationsEnabled && !!overlay && overlay.structures.length + overlay.candles.length > 0
  }

  /**
   * Relies on `hasContent` having returned true, as the overlay is read without a check.
   */
  draw(): void {
    const { structures, candles, selectedId } = this.context.patternOverlay!
    if (this.ranking?.structures !== structures) this.ranking = { structures, superseded: supersededOf(structures) }
    // Selecting a superseded structure brings back its full strength and its label.
    const isSuperseded = ({ id }: PatternStructure) => id !== selectedId && this.ranking!.superseded.has(id)
    const shown = structures.filter((structure) => this.isNearView(structure))
    for (const structure of shown) this.drawStructure(structure, structure.id === selectedId, isSuperseded(structure))

    // Where room is short, the labels go to the selected structure, then to living ones, and among these to the newest.
    const rank = (structure: PatternStructure) => (structure.id === selectedId ? 0 : isGrey(structure) ? 2 : 1)
    // Sorting in place is fine here, because `filter` has already made a new array.
    for (const structure of shown.sort((a, b) => rank(a) - rank(b) || b.detectedAt - a.detectedAt)) {
      if (!isSuperseded(structure)) this.drawStructureLabel(structure, structure.id === selectedId)
      // The selected structure ranks first, so its levels are placed before the labels of the
      // other structures.
      if (structure.id === selectedId) this.drawLevels(structure)
    }
    const signalRank = (signal: CandleSignal) => (signal.id === selectedId ? 0 : isSpent(signal) ? 2 : 1)
    // The signals come after the structures and share the room that is left. `toSorted` leaves the
    // overlay's own array in its order.
    for (const signal of candles.toSorted((a, b) => signalRank(a) - signalRank(b) || b.endIndex - a.endIndex))
      this.drawCandleSignal(signal, signal.id === selectedId)
  }

  private isNearView(structure: PatternStructure): boolean {
    const { viewport } = this.context
    const { start, end } = viewport.getVisibleRange()
    // A time of 0 counts as not set, so the end falls back from resolution to confirmation to the
    // last bar of the shape.
    const lastTime = structure.resolvedAt || structure.confirmedAt || structure.endT
    // An unknown pattern is dropped here, since its label would have no name to look up. The
    // replay check takes the latest of the times, so that a structure does not show before it was
    // detected.
    return (
      structure.pattern in PATTERN_NAME_KEYS &&
      !this.isHiddenByReplay(Math.max(lastTime, structure.endT, structure.detectedAt)) &&
      viewport.timeToIndex(lastTime) >= start - NEAR_VIEW_BARS &&
      viewport.timeToIndex(structure.startT) <= end + NEAR_VIEW_BARS
    )
  }

  private drawStructure(structure: PatternStructure, isSelected: boolean, isSuperseded: boolean): void {
    const { ctx } = this.context
    const strokes = isSelected ? STROKES.selected : STROKES.plain
    const alpha = isSuperseded ? ALPHA.superseded : isGrey(structure) && !isSelected ? ALPHA.dim : 1
    ctx.strokeStyle = ctx.fillStyle = this.colorOf(structure)
    ctx.lineJoin = 'round'
    if (!WITHOUT_PIVOT_LINE.has(structure.pattern) && structure.pivots.length >= 2) {
      // Base pivots and pivots without a bar are left out, and the line joins the remaining
      // neighbours directly.
      const points = structure.pivots.flatMap((pivot) => (pivot.role !== 'base' && this.pointOf(pivot)) || [])
      ctx.globalAlpha = alpha * ALPHA.pivotLine
      ctx.lineWidth = strokes.pivotLine
      ctx.setLineDash([])
      ctx.beginPath()
      // On an empty path the first `lineTo` only sets the starting point, so no `moveTo` is
      // needed.
      for (const { x, y } of points) ctx.lineTo(x, y)
      ctx.stroke()
      ctx.globalAlpha = alpha
      for (const { x, y } of points) {
        traceDot(ctx, x, y, strokes.dot)
        ctx.fill()
      }
    }
    // Set again because the pivot block may have been skipped.
    ctx.globalAlpha = alpha
    ctx.lineWidth = strokes.line
    for (const line of structure.lines) {
      const [from, to] = [this.pointOf(line.from), this.pointOf(line.to)]
      ctx.setLineDash(SOLID_ROLES.has(line.role) ? [] : [5, 4])
      if (from && to) strokeLine(ctx, from.x, from.y, to.x, to.y)
    }
  }

  /**
   * The levels start at the confirming bar, or at the end of the shape while it is unconfirmed.
   */
  private drawLevels(structure: PatternStructure): void {
    const index = this.barAt(structure.confirmedAt || structure.endT)
    if (index === undefined) return
    const { breakout, target, invalidation } = structure.levels
    const color = this.colorOf(structure)
    drawLevels(this.context, this.labels, index, [
      { nameKey: 'chartUi.patterns.card.breakout', price: breakout, color, dash: [] },
      { nameKey: 'chartUi.patterns.card.target', price: target, color, dash: [6, 4] },
      {
        nameKey: 'chartUi.patterns.card.invalidation',
        price: invalidation,
        color: this.colorFor('neutral'),
        dash: [2, 3],
      },
    ])
  }

  private drawStructureLabel(structure: PatternStructure, isSelected: boolean): void {
    const { context, labels } = this
    const { id, pivots, direction } = structure
    // The last pivot that is not a base carries the label. If there are only base pivots the last
    // of them serves, and without pivots there is no label.
    const pivot = pivots.findLast(({ role }) => role !== 'base') ?? pivots.at(-1)
    const anchor = pivot && this.pointOf(pivot)
    if (!anchor || !labels.holdsX(anchor.x, STRUCTURE_LABEL.reach)) return
    // Bearish labels go to the high side and bullish ones to the low side. For a neutral structure
    // the role of the anchor pivot decides.
    const isAtHigh = direction === 'bearish' || (direction === 'neutral' && HIGH_ROLE.test(pivot.role))
    const text = `${t(PATTERN_NAME_KEYS[structure.pattern])} · ${t(PATTERN_STATE_KEYS[structure.state])}`
    const font = canvasFont(STRUCTURE_LABEL.fontSize)
    const size = { width: labelWidth(context.ctx, font, text), height: LABEL.height + 2 }
    const box = labels.takeBeside({
      anchor,
      side: this.outerSide(isAtHigh ? 'high' : 'low'),
      gap: STRUCTURE_LABEL.gap,
      ...size,
    })
    if (!box) return

    const color = this.colorOf(structure)
    const alpha = isGrey(structure) && !isSelected ? ALPHA.dimLabel : 1
    labels.drawLater(() =>
      drawLabel(context, box, text, { font, color, alpha, anchor, outline: isSelected ? color : undefined }),
    )
    // The handler is looked up again at the click, so a host that has removed it meanwhile causes
    // no error.
    if (context.host.onPatternLabelClick)
      this.addClickArea(`pattern-${id}`, box, () => context.host.onPatternLabelClick?.(id))
  }

  private drawCandleSignal(signal: CandleSignal, isSelected: boolean): void {
    const { context, labels } = this
    const { ctx, viewport, host, theme } = context
    // The mark belongs to the last bar of the signal. An empty list yields NaN as the time.
    const index = this.barAt(signal.bars.at(-1) ?? NaN)
    const nameKey = CANDLE_PATTERN_NAME_KEYS[signal.pattern]
    if (index === undefined || !nameKey || !this.isInView(index)) return
    if (this.isHiddenByReplay(Math.max(signal.confirmedAt, signal.resolvedAt))) return

    const isBelow = signal.direction === 'bullish'
    const away = isBelow ? 1 : -1
    const x = viewport.indexToX(index)
    // Canvas y grows downwards. A bullish signal under a bar that ends at y 200 has its apex at
    // 204 and its base at 210.4; a bearish one over a bar that starts at 100 has them at 96 and
    // 89.6.
    const apexY = this.barEnds(index)[isBelow ? 1 : 0] + away * SIGNAL.gap
    const baseY = apexY + away * 1.6 * SIGNAL.halfWidth
    const color = this.colorFor(signal.direction)
    const alpha = isSpent(signal) && !isSelected ? ALPHA.dim : 1
    ctx.globalAlpha = alpha
    ctx.fillStyle = ctx.strokeStyle = color
    ctx.lineWidth = SIGNAL.outline
    ctx.setLineDash([])
    traceTriangle(ctx, x, apexY, baseY, SIGNAL.halfWidth)
    // A pending signal is an outline, and it is filled once its state changes.
    if (signal.state === 'pending') ctx.stroke()
    else ctx.fill()

    const text = isSelected ? `${t(nameKey)} · ${t(CANDLE_PATTERN_STATE_KEYS[signal.state])}` : t(nameKey)
    const fontSize = isSelected ? STRUCTURE_LABEL.fontSize : LABEL.fontSize
    const font = canvasFont(fontSize)
    const anchor = { x, y: baseY }
    const size = { width: measureTextInFont(ctx, font, text), height: fontSize + 2 }
    const box = labels.takeBeside({ anchor, side: isBelow ? 'below' : 'above', gap: SIGNAL.textGap, ...size })
    const triangle = {
      x: x - SIGNAL.halfWidth,
      y: Math.min(apexY, baseY),
      width: 2 * SIGNAL.halfWidth,
      height: Math.abs(baseY - apexY),
    }
    labels.occupy(triangle)
    // Text and triangle share one name and one action. The text's box is missing when no room was
    // found, and the triangle can still be clicked then.
    for (const area of host.onPatternLabelClick ? [box, triangle] : [])
      if (area) this.addClickArea(`pattern-candle-${signal.id}`, area, () => host.onPatternLabelClick?.(signal.id))
    if (!box) return
    // This runs after other drawing has changed the canvas state, so the alpha is set anew.
    labels.drawLater(() => {
      drawLeader(ctx, anchor, box, color, alpha)
      ctx.globalAlpha = alpha
      drawText(ctx, text, box.x, box.y + box.height / 2, { font, color, halo: theme.colors.background })
    })
  }

  private pointOf({ t: time, p: price }: PatternPoint): Point | undefined {
    const { viewport } = this.context
    const index = this.barAt(time)
    return index === undefined ? undefined : { x: viewport.indexToX(index), y: viewport.priceToY(price) }
  }

  private colorOf(structure: PatternStructure): string {
    return this.colorFor(isGrey(structure) ? 'neutral' : structure.direction)
  }

  private colorFor(direction: PatternDirection): string {
    const { colors } = this.context.theme
    // The other directions have the same names as their theme colors.
    return direction === 'neutral' ? colors.textSecondary : colors[direction]
  }
}

/** Returns the ids of the finished structures whose bars overlap a structure that was detected later. */
export function supersededOf(structures: readonly PatternStructure[]): Set<string> {
  // The later detection must be strictly newer, so a structure never replaces itself, nor one
  // detected at the same moment. Touching counts as overlap: bars 10 to 20 and 20 to 30 share bar
  // 20.
  const isReplacedBy = (old: PatternStructure, other: PatternStructure) =>
    other.detectedAt > old.detectedAt && other.startT <= old.endT && other.endT >= old.startT
  // The old structure must be finished, but the one that replaces it may be in any state.
  const superseded = structures.filter((old) => isGrey(old) && structures.some((other) => isReplacedBy(old, other)))
  return new Set(superseded.map(({ id }) => id))
}

function isGrey({ state }: PatternStructure): boolean {
  return FINISHED_STATES.has(state)
}

function isSpent({ state }: CandleSignal): boolean {
  return state === 'failed' || state === 'expired'
}
