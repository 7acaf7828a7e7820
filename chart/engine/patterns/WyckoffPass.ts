/*
 * Turns each trading range of the overlay into a pixel box once per draw, and all later steps work
 * from that result. Boxes and phase bands are painted first, under a clip that spares labels
 * already on the chart. After the clip is lifted, each range places its title, then its events,
 * then its levels if it is selected. The ranges in focus go first, because places on the shared
 * label board are given in the order of asking. Label texts are painted later, through callbacks.
 */
import { t } from '#app/i18n/i18n.ts'
import { overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { drawLabel, drawText, LABEL, labelWidth, traceDot } from '#chart/engine/marks/labels/drawLabels.ts'
import { MarksLayer } from '#chart/engine/marks/MarksLayer.ts'
import { wickEnds } from '#chart/engine/series/primitives/barGeometry.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { WyckoffOverlay, WyckoffStructure } from '#packages/core/analysis/wyckoff.ts'
import {
  isBullishWyckoffKind,
  isEndedWyckoffState,
  isWyckoffEventAtLow,
  isWyckoffEventType,
  WYCKOFF_KIND_KEYS,
  WYCKOFF_PHASE_KEYS,
  WYCKOFF_STATE_KEYS,
  wyckoffEventCode,
  wyckoffEventNameKey,
  wyckoffEventShortKey,
  type WyckoffEventType,
  type WyckoffKind,
  type WyckoffLabelMode,
} from '#packages/core/analysis/wyckoffVocabulary.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { drawLevels } from './drawLevels.ts'

/**
 * The shape values are multiplied by the range's own alpha: the fill of a faded range gets 0.45 *
 * 0.06 = 0.027. `fadedLabel` is used as it is. The two `phases` values alternate, so that
 * neighbouring phases can be told apart.
 */
const ALPHA = {
  faded: 0.45,
  fadedLabel: 0.65,
  box: 0.06,
  selectedBox: 0.096,
  edge: 0.85,
  phases: [0.28, 0.16],
  phaseText: 0.9,
}
/** The lengths are in CSS px. `reach` is how far outside the plot something may lie and still be drawn. */
const BOX = { reach: 40, edgeWidth: 1.2, selectedEdgeWidth: 1.6, titleInset: 3, titleGap: 2 }
/**
 * `fontSize` also serves as the assumed width of the phase letter.
 */
const PHASE_STRIP = { height: 10, fontSize: 8, minTextWidth: 12 }
const EVENT = { reach: 20, gap: 7, radius: 2.2, highlightedRadius: 3.4, ringRadius: 6 }

/**
 * The texts are looked up at each call and not when the module loads, so they follow the current
 * language. The code of L1 does not depend on the kind of range.
 */
const EVENT_TEXTS: Record<WyckoffLabelMode, (kind: WyckoffKind, type: WyckoffEventType) => string> = {
  L1: (_, type) => wyckoffEventCode(type),
  L2: (kind, type) => t(wyckoffEventShortKey(kind, type)),
  L3: (kind, type) => t(wyckoffEventNameKey(kind, type)),
}

/**
 * `alpha` applies to the shapes and `labelAlpha` to the texts. `lastIndex` is the bar where the
 * box ends and the levels begin.
 */
interface ShownRange {
  structure: WyckoffStructure
  box: Rect
  lastIndex: number
  color: string
  isSelected: boolean
  alpha: number
  labelAlpha: number
}

/** Draws Wyckoff trading ranges with their phases, events and title. */
export class WyckoffPass extends MarksLayer {
  hasContent(): boolean {
    return this.context.wyckoffAnnotationsEnabled && !!this.context.wyckoffOverlay?.structures.length
  }

  /**
   * Needs an overlay, which `hasContent` checks. Among ranges of equal alpha, the later one in the
   * overlay places its labels first.
   */
  draw(): void {
    const overlay = this.context.wyckoffOverlay!
    const ranges = overlay.structures.flatMap((structure) => this.place(structure, overlay) ?? [])
    // The saved state limits the clip of `spareLabels` to the boxes and bands. Without the
    // restore, it would also cut into the titles and events.
    this.context.ctx.save()
    this.spareLabels(ranges)
    for (const range of ranges) {
      this.drawBox(range)
      this.drawPhaseBand(range)
    }
    this.context.ctx.restore()
    // The ranges in focus choose the places of their labels first.
    for (const range of ranges.reverse().sort((a, b) => b.alpha - a.alpha)) {
      this.drawTitle(range)
      this.drawEvents(range, overlay)
      if (range.isSelected) this.drawLevels(range)
    }
  }

  /**
   * Returns undefined for a range that must not or need not be drawn, and `draw` drops it.
   */
  private place(structure: WyckoffStructure, { primaryId, selectedId }: WyckoffOverlay): ShownRange | undefined {
    const { viewport, theme } = this.context
    const { plot } = this.labels
    const { id, kind, range, events, phases } = structure
    // A range that replay has not fully reached is skipped, because its title and levels would reveal the future.
    const latest = Math.max(
      range.startT,
      range.endT,
      ...events.map((event) => event.t),
      ...phases.map(({ fromT }) => fromT),
    )
    if (!(kind in WYCKOFF_KIND_KEYS) || !Number.isFinite(latest) || this.isHiddenByReplay(latest)) return undefined

    // A range without an end runs to the last known bar, and a later end is cut back to that bar.
    const lastIndex = Math.min(lastKnownIndex(viewport), range.endT ? viewport.timeToIndex(range.endT) : Infinity)
    // The box reaches half a bar past the centers of its outer bars, so that it covers them whole.
    // With candles 6 wide and 2 apart that is 4 on each side; very dense bars still get 0.5.
    const halfBar = Math.max(1, viewport.getCandleWidth() + viewport.getCandleSpacing()) / 2
    const left = this.xAt(range.startT) - halfBar
    const right = viewport.indexToX(lastIndex) + halfBar
    if (right <= left || right < plot.x - BOX.reach || left > plot.x + plot.width + BOX.reach) return undefined
    const [top, bottom] = wickEnds(viewport.priceToY(range.resistance), viewport.priceToY(range.support))
    // The primary and the selected range may differ, and then both keep their full strength.
    const isFaded = id !== primaryId && id !== selectedId
    return {
      structure,
      box: { x: left, y: top, width: right - left, height: bottom - top },
      lastIndex,
      color: isBullishWyckoffKind(kind) ? theme.colors.bullish : theme.colors.bearish,
      isSelected: id === selectedId,
      alpha: isFaded ? ALPHA.faded : 1,
      labelAlpha: isFaded ? ALPHA.fadedLabel : 1,
    }
  }

  /** A range often ends at the highest or lowest price in view, and its edge would strike that label through. */
  private spareLabels(ranges: readonly ShownRange[]): void {
    const { ctx, labelBoxes } = this.context
    const touched = labelBoxes.filter((label) => ranges.some(({ box }) => overlaps(label, box)))
    // With nothing to spare, no clip is set and the boxes are painted freely.
    if (touched.length === 0) return
    ctx.beginPath()
    // The extra pixel makes up for rounding the start down. A label from 10.9 with width 20.9 ends
    // at 31.8: without it the hole would end at 31, with it at 32.
    for (const { x, y, width, height } of [this.labels.plot, ...touched])
      ctx.rect(Math.floor(x), Math.floor(y), Math.ceil(width) + 1, Math.ceil(height) + 1)
    // Under the even-odd rule a point inside the plot is crossed once and stays paintable. Inside
    // a label it is covered twice and becomes a hole.
    ctx.clip('evenodd')
  }

  private drawBox({ structure, box, color, isSelected, alpha }: ShownRange): void {
    const { ctx } = this.context
    ctx.fillStyle = ctx.strokeStyle = color
    ctx.globalAlpha = alpha * (isSelected ? ALPHA.selectedBox : ALPHA.box)
    ctx.fillRect(box.x, box.y, box.width, box.height)
    // A dashed edge marks a range that is still a hypothesis.
    const edges = beginHairline(ctx, {
      width: isSelected ? BOX.selectedEdgeWidth : BOX.edgeWidth,
      alpha: alpha * ALPHA.edge,
      dash: structure.hypothesis ? [5, 4] : [],
    })
    // Only the top and bottom get an edge; the sides are shown by the fill alone.
    for (const y of [box.y, box.y + box.height]) edges.horizontal(y, box.x, box.x + box.width)
    ctx.stroke()
    // Keeps the dashes of a hypothesis out of later strokes.
    ctx.setLineDash([])
  }

  private drawPhaseBand({ structure, box, color, alpha }: ShownRange): void {
    const { ctx, viewport, theme } = this.context
    // The band may take up at most half of the box, so a box lower than 20 gets none.
    if (box.height < 2 * PHASE_STRIP.height) return
    const y = box.y + box.height - PHASE_STRIP.height
    // A phase may run on past the end of the box, up to the last known bar.
    const openEnd = Math.max(box.x + box.width, viewport.indexToX(lastKnownIndex(viewport)))
    const style = {
      font: canvasFont(PHASE_STRIP.fontSize),
      color: theme.colors.textSecondary,
      align: 'center',
    } as const
    structure.phases.forEach(({ phase, fromT, toT }, k) => {
      const left = this.xAt(fromT)
      // A phase without an end reaches `openEnd`, and one that ends later is cut there.
      const width = Math.min(openEnd, toT ? this.xAt(toT) : Infinity) - left
      // Written as a negation so that a NaN width is skipped too.
      if (!(width > 0)) return
      ctx.globalAlpha = alpha * ALPHA.phases[k % 2]!
      ctx.fillStyle = color
      ctx.fillRect(left, y, width, PHASE_STRIP.height)
      ctx.globalAlpha = alpha * ALPHA.phaseText
      // The letter's box is centered in the phase: from 100 with width 30 it starts at 100 + (30 -
      // 8) / 2 = 111.
      const letter = {
        x: left + (width - PHASE_STRIP.fontSize) / 2,
        y,
        width: PHASE_STRIP.fontSize,
        height: PHASE_STRIP.height,
      }
      // The letter is painted at once and takes no place on the board, so it gives way to labels
      // there but does not hold back later ones.
      if (width >= PHASE_STRIP.minTextWidth && this.labels.isFree(letter))
        drawText(ctx, phase, left + width / 2, y + PHASE_STRIP.height / 2 + 0.5, style)
    })
  }

  private drawEvents(range: ShownRange, { showAllEvents, labelMode, highlight }: WyckoffOverlay): void {
    const { context, labels } = this
    const { ctx, viewport } = context
    const { structure, color } = range
    const font = canvasFont(LABEL.fontSize)
    // `filter` makes a new array, so the sort below leaves the overlay's events in their order.
    const events = structure.events.filter(({ type, major }) => (showAllEvents || major) && isWyckoffEventType(type))
    for (const { type, t: time, p: price } of events.sort((a, b) => a.t - b.t)) {
      const anchor = { x: this.xAt(time), y: viewport.priceToY(price) }
      if (!labels.holdsX(anchor.x, EVENT.reach)) continue
      // The highlight is matched by range and time, not by type, so events of one range at the
      // same time light up together.
      const isHighlighted = highlight?.structureId === structure.id && highlight.t === time
      ctx.globalAlpha = range.alpha
      ctx.fillStyle = ctx.strokeStyle = color
      traceDot(ctx, anchor.x, anchor.y, isHighlighted ? EVENT.highlightedRadius : EVENT.radius)
      ctx.fill()
      if (isHighlighted) {
        ctx.lineWidth = 1
        ctx.setLineDash([])
        traceDot(ctx, anchor.x, anchor.y, EVENT.ringRadius)
        ctx.stroke()
      }

      const text = EVENT_TEXTS[labelMode](structure.kind, type)
      const side = this.outerSide(isWyckoffEventAtLow(structure.kind, type) ? 'low' : 'high')
      const box = labels.takeBeside({
        anchor,
        side,
        gap: EVENT.gap,
        width: labelWidth(ctx, font, text),
        height: LABEL.height,
      })
      // Without room for its text the event keeps its dot but cannot be clicked.
      if (!box) continue
      const style = { font, color, anchor, alpha: range.labelAlpha, outline: isHighlighted ? color : undefined }
      labels.drawLater(() => drawLabel(context, box, text, style))
      this.makeClickable(`ev-${structure.id}-${type}-${time}`, box, structure)
    }
  }

  private drawLevels({ structure: { levels, pnf }, lastIndex, color }: ShownRange): void {
    const muted = this.context.theme.colors.textSecondary
    // A price of 0 stands for a level that does not exist. Missing `pnf` targets are turned into 0
    // and filtered out with the rest.
    const all = [
      { nameKey: 'chartUi.wyckoff.card.invalidation', price: levels.invalidation, color: muted, dash: [2, 3] },
      { nameKey: 'chartUi.wyckoff.card.measured1', price: levels.measured1, color, dash: [6, 4] },
      { nameKey: 'chartUi.wyckoff.card.measured2', price: levels.measured2, color, dash: [3, 4] },
      { nameKey: 'chartUi.wyckoff.card.pnfConservative', price: pnf?.conservative ?? 0, color, dash: [8, 3] },
      { nameKey: 'chartUi.wyckoff.card.pnfAggressive', price: pnf?.aggressive ?? 0, color, dash: [8, 3] },
    ]
    drawLevels(
      this.context,
      this.labels,
      lastIndex,
      all.filter(({ price }) => price !== 0),
    )
  }

  private drawTitle({ structure, box: range, color, isSelected, labelAlpha }: ShownRange): void {
    const { context, labels } = this
    // Entries that do not apply are false and drop out before joining, so no separator is left
    // over.
    const keys = [
      WYCKOFF_KIND_KEYS[structure.kind],
      structure.hypothesis && 'chartUi.wyckoff.hypothesis',
      WYCKOFF_PHASE_KEYS[structure.phase],
      isEndedWyckoffState(structure.state) && WYCKOFF_STATE_KEYS[structure.state],
    ]
    const text = keys.flatMap((key) => (key ? t(key) : [])).join(' · ')
    const font = canvasFont(LABEL.fontSize, 500)
    // The title sits just above the range. If that would be above the label area, it moves down
    // and may then cover the top of the range.
    const y = Math.max(labels.top + 1, range.y - LABEL.height - BOX.titleGap)
    const size = { width: labelWidth(context.ctx, font, text), height: LABEL.height }
    const x = labels.keepInside(range.x + BOX.titleInset, size.width)
    // A title that must give way goes upwards first, because the range below it is full of bars.
    const box =
      labels.take({ x, y, ...size }) ??
      labels.takeBeside({ anchor: { x: x + size.width / 2, y }, side: 'above', gap: BOX.titleGap, ...size })
    if (!box) return
    // The anchor is worked out from the wanted place, not from the box that was granted. Unless
    // the title was moved down, its y is the range's top edge: y + height + gap undoes the
    // subtraction above.
    const anchor = { x: x + LABEL.padding, y: y + LABEL.height + BOX.titleGap }
    const style = { font, color, anchor, alpha: labelAlpha, outline: isSelected ? color : undefined }
    labels.drawLater(() => drawLabel(context, box, text, style))
    this.makeClickable(`title-${structure.id}`, box, structure)
  }

  /**
   * Registers nothing when the host has no handler. The name tells a range's title from its
   * events, which also carry type and time.
   */
  private makeClickable(name: string, box: Rect, { id }: WyckoffStructure): void {
    const { host } = this.context
    if (host.onWyckoffLabelClick) this.addClickArea(`wyckoff-${name}`, box, () => host.onWyckoffLabelClick?.(id))
  }

  /** Returns the x of a time, even one before the first bar: a range may begin in history that is not loaded. */
  private xAt(time: number): number {
    const { viewport } = this.context
    return viewport.indexToX(viewport.timeToIndex(time))
  }
}
