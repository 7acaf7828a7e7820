/*
 * Places notes on the panels they were written for and records where the pointer can hover over
 * them. Each frame first picks one group of notes per panel, then draws bands, levels and points
 * inside that panel's clip. Every drawn note goes through `addTarget`, which stores its hover area
 * and, for the hovered note, prepares the tooltip. The tooltip is drawn once all panels are done.
 * Texts written in a panel are remembered, so that later ones can avoid them.
 */
import { t } from '#app/i18n/i18n.ts'
import { barTimeText } from '#chart/engine/axes/time/barTimeText.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { clipTo, overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { toHitRect } from '#chart/engine/input/targets/hitAreas.ts'
import { fitTextToWidth } from '#chart/engine/legend/TextLine.ts'
import type { IndicatorTools } from '#chart/engine/marks/indicatorPanels.ts'
import { drawLabel, drawText, LABEL, labelWidth, traceDot } from '#chart/engine/marks/labels/drawLabels.ts'
import type { LabelBoard } from '#chart/engine/marks/labels/LabelBoard.ts'
import { layoutLabelLanes, type LaneLabel } from '#chart/engine/marks/labels/layoutLabelLanes.ts'
import { MarksLayer, type MarksContext } from '#chart/engine/marks/MarksLayer.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import type { AgentIndicatorNote, AgentNotePane } from '#packages/core/analysis/agentNotes.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { agreesWithPanel, locateNotePane, type AgentNoteGeometry } from './locateNotePane.ts'

/** The most notes that are drawn, in all panels together. */
const NOTE_BUDGET = 48
const ALPHA = { span: 0.1, zone: 0.1, level: 0.85, halo: 0.85, label: 0.92 }
/** The size and inset of a band's text, in CSS px. */
const BAND_TEXT = { size: 10, inset: 4 }
/** Some panels write their own levels just inside the right edge. */
const LEVEL_TEXT_INSET = 28
/**
 * The hover area of a band or level that has no text.
 */
const BARE_TARGET = { band: { width: 24, height: 14 }, level: { width: 40, height: 12 } }
const DOT = { radius: 3, ring: 1.6, halo: 3, hitMargin: 4 }
/**
 * Panels of this height or less show the dots of their points without labels.
 */
const LABELS_FROM_HEIGHT = 44
const TOOLTIP = { fontSize: 11, height: 21, gap: 6, edge: 4, top: 2 }
const TOOLTIP_ON_DARK = { fill: 'rgba(15, 18, 24, 0.96)', border: 'rgba(148, 163, 184, 0.6)' }

/**
 * Which of the two are set decides the tooltip's wording. Spans give a time, zones and levels a
 * value, and points both.
 */
interface Facts {
  timeText?: string
  valueText?: string
}

/**
 * A point that passed all checks. Its `y` comes from the panel's own value where there is one, not
 * from the note's.
 */
interface PlacedPoint extends Point {
  note: AgentIndicatorNote
  facts: Facts
}

/** Draws the agent's notes on the volume bars and on indicator panels, and the tooltip of the hovered one. */
export class AgentIndicatorNotesPass extends MarksLayer {
  /**
   * Filled by `addTarget` while the notes are drawn. It stays undefined when the hovered note was
   * not drawn in this frame.
   */
  private tooltip: { text: string; target: Rect } | undefined
  /** The boxes of the texts already drawn in the current panel. */
  private written: Rect[] = []

  constructor(
    context: MarksContext,
    labels: LabelBoard,
    private readonly tools: IndicatorTools,
  ) {
    super(context, labels)
  }

  hasContent(): boolean {
    return !this.context.isReplay && this.context.agentIndicatorNotes.length > 0
  }

  drawAgentIndicatorNotes(): void {
    const { ctx, pixelRatio } = this.context
    this.tooltip = undefined
    let budget = NOTE_BUDGET
    for (const { pane, geometry } of this.newestPanes()) {
      // With 30 notes in each of two panels, the first draws all 30 and the second only its first
      // 18.
      const notes = pane.notes.slice(0, budget)
      budget -= notes.length
      ctx.save()
      clipTo(ctx, [geometry.plot], pixelRatio)
      this.drawPane(notes, geometry)
      ctx.restore()
    }
    // This runs after the last `restore`, so no panel's clip cuts the tooltip and no note covers
    // it.
    this.drawTooltip()
  }

  /** Each panel shows the newest of the groups of notes that were written for it. */
  private newestPanes() {
    const bySlot = new Map<string, { pane: AgentNotePane; geometry: AgentNoteGeometry }>()
    for (const pane of this.context.agentIndicatorNotes) {
      const geometry = locateNotePane(this.context, this.tools, pane)
      // A group without a place drops out before the comparison, so it cannot push out an older
      // group that has one.
      if (!geometry) continue
      const rival = bySlot.get(geometry.slot)?.pane
      // On a tie the later group in the list wins. A missing `createdAt` counts as 0.
      if (!rival || (pane.createdAt ?? 0) >= (rival.createdAt ?? 0)) bySlot.set(geometry.slot, { pane, geometry })
    }
    return bySlot.values()
  }

  private drawPane(notes: readonly AgentIndicatorNote[], geometry: AgentNoteGeometry): void {
    this.written = []
    // Bands come first, then levels, then points, so that the finer marks lie on top. The labels
    // of points are placed last because they must avoid the texts of bands and levels.
    for (const note of notes) {
      if (note.kind === 'span') this.drawSpan(note, geometry)
      else if (note.kind === 'zone') this.drawZone(note, geometry)
    }
    for (const note of notes) if (note.kind === 'hline') this.drawLevel(note, geometry)
    this.drawPoints(
      notes.flatMap((note) => this.placePoint(note, geometry) ?? []),
      geometry,
    )
  }

  /**
   * Both ends must be the exact times of loaded bars, or the span is left out. It covers its end
   * bars in full: with candles 8 px wide and centres at 100 and 140, it runs from 96 to 144.
   */
  private drawSpan(note: AgentIndicatorNote, geometry: AgentNoteGeometry): void {
    const { viewport } = this.context
    const { plot } = geometry
    const [first, last] = [this.exactBarAt(note.timeMs), this.exactBarAt(note.toMs)]
    if (first === undefined || last === undefined) return
    // A span over one very narrow bar still gets a width of 2 px.
    const halfBar = Math.max(1, viewport.getCandleWidth() / 2)
    const x = Math.max(plot.x, viewport.indexToX(first) - halfBar)
    const width = Math.min(plot.x + plot.width, viewport.indexToX(last) + halfBar) - x
    const timeText = `${barTimeText(this.context, note.timeMs!)}–${barTimeText(this.context, note.toMs!)}`
    if (width > 0) this.drawBand(note, geometry, { ...plot, x, width }, ALPHA.span, { timeText })
  }

  private drawZone(note: AgentIndicatorNote, geometry: AgentNoteGeometry): void {
    const [a, b] = [yInside(geometry, note.value), yInside(geometry, note.toValue)]
    // A zone with an end off the panel's scale is dropped, not cut. One without height is dropped
    // too.
    if (a === undefined || b === undefined || a === b) return
    const valueText = `${geometry.format(note.value!)}–${geometry.format(note.toValue!)}`
    // Either value can be the upper one on the screen, since the scale may be inverted.
    this.drawBand(note, geometry, { ...geometry.plot, y: Math.min(a, b), height: Math.abs(a - b) }, ALPHA.zone, {
      valueText,
    })
  }

  private drawBand(
    note: AgentIndicatorNote,
    geometry: AgentNoteGeometry,
    band: Rect,
    alpha: number,
    facts: Facts,
  ): void {
    const { ctx } = this.context
    const { plot } = geometry
    ctx.globalAlpha = alpha
    ctx.fillStyle = this.toneColor(note)
    ctx.fillRect(band.x, band.y, band.width, band.height)
    // The text is raised when the band begins near the panel's bottom. In a plot from 0 to 100, a
    // band at 95 gets its text at 88, not 97.
    const top = Math.min(band.y + 2, plot.y + plot.height - BAND_TEXT.size - 2)
    const bare = {
      ...band,
      width: Math.min(BARE_TARGET.band.width, band.width),
      height: Math.min(BARE_TARGET.band.height, band.height),
    }
    // Only the text reacts to the pointer, or a small corner if there is none, so a wide band does
    // not claim the whole panel.
    this.addTarget(
      note,
      geometry,
      this.drawBandText(note, { x: band.x + BAND_TEXT.inset, y: top }, 'left') ?? bare,
      facts,
    )
  }

  private drawLevel(note: AgentIndicatorNote, geometry: AgentNoteGeometry): void {
    const { ctx } = this.context
    const { plot } = geometry
    const y = yInside(geometry, note.value)
    if (y === undefined) return
    const right = plot.x + plot.width
    beginHairline(ctx, { alpha: ALPHA.level, dash: [4, 3] }).horizontal(y, plot.x, right)
    ctx.strokeStyle = this.toneColor(note)
    ctx.stroke()
    // Without this reset, the rings of the points drawn later in this panel would be dashed too.
    ctx.setLineDash([])
    const above = y - BAND_TEXT.size - 2
    // The text goes above the line if it fits. In a plot that starts at 200, a level at 205 would
    // need 193, so its text goes below, at 207.
    const box = this.drawBandText(
      note,
      { x: right - LEVEL_TEXT_INSET, y: above >= plot.y ? above - 1 : y + 2 },
      'right',
    )
    const { width, height } = BARE_TARGET.level
    this.addTarget(note, geometry, box ?? { x: right - width, y: y - height / 2, width, height }, {
      valueText: geometry.format(note.value!),
    })
  }

  /** `corner` is at the top of the text. A text that would cover an earlier one moves inwards past it. */
  private drawBandText(note: AgentIndicatorNote, corner: Point, align: 'left' | 'right'): Rect | undefined {
    const { ctx, theme } = this.context
    // The callers then fall back to a bare hover area.
    if (!note.text) return undefined
    const font = canvasFont(BAND_TEXT.size, 600)
    const width = measureTextInFont(ctx, font, note.text)
    const box = { x: align === 'left' ? corner.x : corner.x - width, y: corner.y, width, height: BAND_TEXT.size + 2 }
    // Each step moves the box 8 px, to the right for bands and to the left for levels, until it is
    // clear of every earlier text.
    while (this.written.some((other) => overlaps(box, other, 1)))
      box.x += 2 * (align === 'left' ? BAND_TEXT.inset : -BAND_TEXT.inset)
    this.written.push(box)
    // The band or line before this left its own alpha on the canvas.
    ctx.globalAlpha = 1
    drawText(ctx, note.text, box.x, box.y + box.height / 2, {
      font,
      color: this.toneColor(note),
      halo: theme.colors.background,
    })
    return box
  }

  /** The dot sits on the panel's own value. A note that disagrees with it was written about other bars, and is dropped. */
  private placePoint(note: AgentIndicatorNote, geometry: AgentNoteGeometry): PlacedPoint | undefined {
    const index = this.exactBarAt(note.timeMs)
    const { kind, line, value } = note
    if (kind !== 'point' || !line || value === undefined || index === undefined || !this.isInView(index))
      return undefined
    // Where the panel has no value of its own at this bar, the note's value stands in and is
    // compared with itself.
    const own = geometry.ownAt(line, index) ?? value
    const agrees = agreesWithPanel(value, own, geometry.amplitude)
    const [x, y] = [this.context.viewport.indexToX(index), yInside(geometry, own)]
    if (!agrees || y === undefined || !this.labels.holdsX(x)) return undefined
    return { note, x, y, facts: { timeText: barTimeText(this.context, note.timeMs!), valueText: geometry.format(own) } }
  }

  private drawPoints(points: readonly PlacedPoint[], geometry: AgentNoteGeometry): void {
    const { ctx, theme, hoveredAgentNoteId } = this.context
    // Labels are drawn before the dots, so a dot stays visible where the two meet.
    if (geometry.plot.height > LABELS_FROM_HEIGHT)
      this.drawPointLabels(
        points.filter(({ note }) => note.text),
        geometry,
      )
    for (const { note, x, y, facts } of points) {
      // One path serves three steps: a wide stroke in the background colour as a halo, a fill that
      // hides the line beneath, and the coloured ring. The hovered dot has a radius of 4 instead
      // of 3.
      traceDot(ctx, x, y, DOT.radius + Number(note.id === hoveredAgentNoteId))
      ctx.fillStyle = ctx.strokeStyle = theme.colors.background
      ctx.globalAlpha = ALPHA.halo
      ctx.lineWidth = DOT.ring + DOT.halo / 2
      ctx.stroke()
      ctx.globalAlpha = 1
      ctx.fill()
      ctx.strokeStyle = this.toneColor(note)
      ctx.lineWidth = DOT.ring
      ctx.stroke()
      // The reach of 7 px leaves out the hover growth, so the target does not change size under
      // the pointer.
      const reach = DOT.radius + DOT.hitMargin
      this.addTarget(note, geometry, { x: x - reach, y: y - reach, width: 2 * reach, height: 2 * reach }, facts)
    }
  }

  private drawPointLabels(points: readonly PlacedPoint[], geometry: AgentNoteGeometry): void {
    const { context } = this
    const { plot } = geometry
    const font = canvasFont(LABEL.fontSize, 600)
    const labels = points.map(({ note, x, y }): LaneLabel => {
      const width = labelWidth(context.ctx, font, note.text!)
      // The label goes towards the panel's middle, where there is more room: a point in the upper
      // half gets it below.
      const side = y < plot.y + plot.height / 2 ? 'below' : 'above'
      return { x: this.labels.keepInside(x - width / 2, width) + width / 2, width, anchorY: y, side, rowCount: 1 }
    })
    const bounds = { left: plot.x, right: plot.x + plot.width, top: plot.y, bottom: plot.y + plot.height }
    const places = layoutLabelLanes(labels, bounds, (box) => !this.written.some((other) => overlaps(box, other)))
    points.forEach((point, k) => {
      const { note, facts } = point
      const { box, isFree } = places[k]!
      // A label without a free place is left out. Its dot is still drawn and can still be hovered.
      if (!isFree) return
      const alpha = note.id === context.hoveredAgentNoteId ? 1 : ALPHA.label
      drawLabel(context, box, note.text!, { font, color: this.toneColor(note), alpha, anchor: point })
      this.addTarget(note, geometry, box, facts)
    })
  }

  private addTarget(
    note: AgentIndicatorNote,
    { label }: AgentNoteGeometry,
    target: Rect,
    { timeText, valueText }: Facts,
  ): void {
    this.context.agentNoteHoverTargets.push({ id: note.id, rect: toHitRect(target) })
    // The first target of the hovered note holds the tooltip. For a point that is its label, if
    // one was drawn, and otherwise its dot.
    if (note.id !== this.context.hoveredAgentNoteId || this.tooltip) return
    const key = !valueText
      ? 'renderUi.agentNote.tooltipSpan'
      : timeText
        ? 'renderUi.agentNote.tooltip'
        : 'renderUi.agentNote.tooltipLevel'
    const facts = t(key, { pane: label, time: timeText ?? '', value: valueText ?? '' })
    this.tooltip = { target, text: note.text ? `${facts} · ${note.text}` : facts }
  }

  private drawTooltip(): void {
    if (!this.tooltip) return
    const { ctx, theme, viewport } = this.context
    const { target } = this.tooltip
    const { height, gap, edge } = TOOLTIP
    const chartWidth = viewport.getConfig().width
    const font = canvasFont(TOOLTIP.fontSize)
    // The text is shortened first, so that the box with its padding fits between the chart's edges
    // and the clamp below has a valid range.
    const text = fitTextToWidth(ctx, this.tooltip.text, chartWidth - 2 * (edge + LABEL.padding), font)
    const width = labelWidth(ctx, font, text)
    const x = clamp(target.x + (target.width - width) / 2, edge, chartWidth - edge - width)
    const above = target.y - gap - height
    // A target at y 40 gets its tooltip at 13. At y 20 it would start at −7, so it goes below the
    // target.
    const y = above >= TOOLTIP.top ? above : target.y + target.height + gap
    drawLabel(this.context, { x, y, width, height }, text, { font, color: theme.colors.text, onDark: TOOLTIP_ON_DARK })
  }

  /**
   * Returns a bar only when its time is exactly `time`. A missing time becomes NaN, which equals
   * nothing, and a time before the first bar finds no entry, so both give undefined.
   */
  private exactBarAt(time = NaN): number | undefined {
    const times = this.context.viewport.getAllCandles().time
    const index = lastAtOrBefore(times, time)
    return times[index] === time ? index : undefined
  }

  private toneColor({ tone }: AgentIndicatorNote): string {
    const { colors } = this.context.theme
    // Any other tone, or none, takes the highlight colour.
    return tone === 'bullish' || tone === 'bearish' ? colors[tone] : colors.highlight
  }
}

/** Returns the y of a value that lies on the panel's scale, give or take a pixel. */
function yInside({ plot, toY }: AgentNoteGeometry, value = NaN): number | undefined {
  const y = toY(value)
  // A y of NaN fails both comparisons, so it counts as outside.
  return y >= plot.y - 1 && y <= plot.y + plot.height + 1 ? y : undefined
}
