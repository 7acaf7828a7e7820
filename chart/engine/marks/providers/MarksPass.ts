/*
 * Turns the providers' marks into dots, shaded ranges, price lines and pills, and shows a text
 * card for the label under the pointer. `refresh()` has to come first in a frame: it takes the
 * current marks and empties the list of explained labels, which `drawMarks()` fills again and the
 * tooltip methods read. Dots, ranges and lines are painted at once, while the labels of dots and
 * lines claim room on the shared label board and are painted later. Pills in the time axis only
 * avoid each other, through a list that lasts for one call.
 */
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { contains, overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { acceptedColor, drawLeader, drawText, traceDot } from '#chart/engine/marks/labels/drawLabels.ts'
import { drawTextCard } from '#chart/engine/marks/labels/drawTextCard.ts'
import type { LabelBoard } from '#chart/engine/marks/labels/LabelBoard.ts'
import { MarksLayer, type MarksContext } from '#chart/engine/marks/MarksLayer.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { fillWithGradient } from '#chart/engine/series/primitives/fillWithGradient.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import type { BarMark, ChartMark, HLineMark, RangeMark, TimescaleMark } from './MarksProvider.ts'
import { MarksQuery } from './MarksQuery.ts'
import type { MarksRegistry } from './MarksRegistry.ts'

/** The lengths in this file are in CSS px. */
const FONT_SIZE = { least: 10, most: 12 }
const DOT = { distance: 10, radius: 3.5, glow: 8 }
/**
 * `distances` is the number of steps that are tried away from the dot, not a length.
 */
const BAR_PILL = { padding: 6, offsetX: 5, gapAbove: 2, gapBelow: 5, spacing: 3, distances: 6, alpha: 0.22 }
const TIME_PILL = { padding: 5, height: 16, top: 2, radius: 7, alpha: 0.15 }
const LINE_PILL = { padding: 4, height: 16, inset: 10, radius: 3, alpha: 0.2, textAlpha: 0.9 }
const RANGE = { opacity: 0.12, minWidth: 2 }
const DASHES = { solid: [], dashed: [6, 4], dotted: [2, 4] }
/** The chart's background is painted under a pill, so that its text is readable on top of bars and lines. */
const GROUND_ALPHA = 0.85
const BAR_SHEEN = ['rgba(255,255,255,0.08)', 'rgba(0,0,0,0.04)'] as const
const AXIS_SHEEN = ['rgba(255,255,255,0.07)', 'rgba(0,0,0,0.05)'] as const

interface PillStyle {
  color: string
  font: string
  padding: number
  radius: number
  alpha: number
  textAlpha?: number
  sheen: readonly [top: string, bottom: string]
}

/** Draws the marks of the providers: dots at bars, shaded ranges, price lines, and pills in the time axis. */
export class MarksPass extends MarksLayer {
  private readonly query: MarksQuery
  private shown: readonly ChartMark[] = []
  /** The labels of this frame that have something to add. */
  private readonly explained: { mark: BarMark; box: Rect }[] = []

  constructor(
    context: MarksContext,
    labels: LabelBoard,
    private readonly registry: MarksRegistry,
  ) {
    super(context, labels)
    this.query = new MarksQuery(context, registry)
  }

  hasContent(): boolean {
    return this.shown.length > 0
  }

  /**
   * True also while no mark has arrived yet, unlike `hasContent()`.
   */
  hasProviders(): boolean {
    return this.registry.getEnabledProviders().length > 0
  }

  /** Takes the marks of this frame, and asks the providers when those at hand are for another window. */
  refresh(): void {
    this.shown = this.query.current()
    // The boxes belong to the previous frame's layout. Kept, they would answer the pointer where
    // no label is any more.
    this.explained.length = 0
  }

  hasTooltip(): boolean {
    return this.explainedAtPointer() !== undefined
  }

  drawTooltip(): void {
    const { mark, box } = this.explainedAtPointer() ?? {}
    // The first text is the heading and the others are the body. Without a first text no card is
    // drawn.
    const [title, ...body] = mark?.tooltip ?? []
    if (mark && box && title) drawTextCard(this.context, box, { title, body, color: mark.color })
  }

  /** A drawing tool needs its view of the bars, and the crosshair of a linked chart points at no label. */
  private explainedAtPointer() {
    const { mousePosition, isDrawing } = this.context
    if (!mousePosition || mousePosition.isExternal || isDrawing) return undefined
    return this.explained.find(({ box }) => contains(box, mousePosition))
  }

  drawMarks(): void {
    // The order matters: earlier marks ask for label room first, so when it is scarce the later
    // ones go without a label.
    for (const mark of this.shown) {
      if (mark.kind === 'bar') this.drawBarMark(mark)
      else if (mark.kind === 'range') this.drawRangeMark(mark)
      else if (mark.kind === 'hline') this.drawHLineMark(mark)
    }
  }

  drawTimeAxisMarks(): void {
    const taken: Rect[] = []
    for (const mark of this.shown) if (mark.kind === 'timescale') this.drawTimescaleMark(mark, taken)
  }

  private drawBarMark(mark: BarMark): void {
    const { ctx, viewport } = this.context
    const index = this.barAt(mark.time)
    // A mark whose time has no bar, or whose bar is out of view, is dropped with its label.
    if (index === undefined || !this.isInView(index)) return
    const [top, bottom] = this.barEnds(index)
    const anchor = {
      x: viewport.indexToX(index),
      y: mark.position === 'above' ? top - DOT.distance : bottom + DOT.distance,
    }
    // Resolved before the styles are set, because checking a colour can itself overwrite the
    // canvas's fill style.
    const dotColor = acceptedColor(this.context, mark.color)
    ctx.globalAlpha = 1
    ctx.fillStyle = ctx.shadowColor = dotColor
    ctx.shadowBlur = DOT.glow
    traceDot(ctx, anchor.x, anchor.y, DOT.radius)
    ctx.fill()
    // The glow would otherwise spread to everything that is drawn after the dot.
    ctx.shadowBlur = 0

    const { label } = mark
    // A mark without a label stays a bare dot, with neither click area nor tooltip.
    if (!label) return
    // The text grows with the candles between 10 and 12 px: a candle width of 6 gives 11.3,
    // rounded to 11, and from about 7.3 on it stays at 12.
    const size = Math.round(clamp(viewport.getCandleWidth() * 0.55 + 8, FONT_SIZE.least, FONT_SIZE.most))
    const font = canvasFont(size, 600)
    const box = this.placeBarLabel(mark, anchor, measureTextInFont(ctx, font, label) + 2 * BAR_PILL.padding, size + 5)
    // Without room the dot remains alone. Click area and tooltip depend on the box, so they are
    // left out too.
    if (!box) return
    if (mark.onClick) this.addClickArea(mark.id, box, () => mark.onClick?.())
    if (mark.tooltip) this.explained.push({ mark, box })
    const color = mark.labelColor ? acceptedColor(this.context, mark.labelColor) : dotColor
    // Painting waits so that marks later in the list do not cover the label. The room is already
    // claimed, so the box is final.
    this.labels.drawLater(() => {
      drawLeader(ctx, anchor, box, color)
      drawPill(this.context, box, label, { ...BAR_PILL, color, font, radius: box.height / 2, sheen: BAR_SHEEN })
    })
  }

  /** Tries both sides at each distance, the mark's own side first. */
  private placeBarLabel({ position }: BarMark, anchor: Point, width: number, height: number): Rect | undefined {
    const { labels } = this
    const x = labels.keepInside(anchor.x + BAR_PILL.offsetX, width)
    for (let step = 0; step < BAR_PILL.distances; step++) {
      // A label 15 px high moves in steps of 18 px, so the six distances are 0, 18, 36, 54, 72 and
      // 90.
      const distance = step * (height + BAR_PILL.spacing)
      const above = { x, y: anchor.y - height - BAR_PILL.gapAbove - distance, width, height }
      const below = { x, y: anchor.y + BAR_PILL.gapBelow + distance, width, height }
      // `??` asks for the second side only when the first gave nothing, so a label never takes two
      // places.
      const box =
        position === 'above' ? (labels.take(above) ?? labels.take(below)) : (labels.take(below) ?? labels.take(above))
      if (box) return box
    }
    return undefined
  }

  private drawRangeMark({ startTime, endTime, color, opacity = RANGE.opacity }: RangeMark): void {
    const { ctx, viewport } = this.context
    const { plot } = this.labels
    // The two times may come in either order. A range whose earlier time has no bar is not drawn,
    // while one whose later time has none runs to the last known bar.
    const first = this.barAt(Math.min(startTime, endTime))
    if (first === undefined) return
    const last = this.barAt(Math.max(startTime, endTime)) ?? lastKnownIndex(viewport)
    const x = viewport.indexToX(first)
    ctx.fillStyle = acceptedColor(this.context, color)
    // An opacity of 1.7 becomes 1, and NaN, which `clamp` is not left to deal with, becomes the
    // default.
    ctx.globalAlpha = Number.isFinite(opacity) ? clamp(opacity, 0, 1) : RANGE.opacity
    // Start and end on the same bar give a width of 0, which the minimum turns into a visible
    // strip of 2 px.
    ctx.fillRect(x, plot.y, Math.max(RANGE.minWidth, viewport.indexToX(last) - x), plot.height)
  }

  private drawHLineMark({ price, width, style = 'solid', label, ...mark }: HLineMark): void {
    const { ctx, viewport } = this.context
    const { plot } = this.labels
    const y = viewport.priceToY(price)
    // Written as a negation so that a NaN coordinate is rejected along with prices outside the
    // plot.
    if (!(y >= plot.y && y <= plot.y + plot.height)) return
    const color = acceptedColor(this.context, mark.color)
    ctx.strokeStyle = color
    beginHairline(ctx, { width, dash: DASHES[style] }).horizontal(y, plot.x, plot.x + plot.width)
    ctx.stroke()
    if (!label) return

    const font = canvasFont(FONT_SIZE.least, 600)
    const pillWidth = measureTextInFont(ctx, font, label) + 2 * LINE_PILL.padding
    const x = plot.x + plot.width - LINE_PILL.inset - pillWidth
    // The pill is wanted centred on its line, but the board may return another place. Without any,
    // the line stays unlabelled.
    const box = this.labels.takeNear({ x, y: y - LINE_PILL.height / 2, width: pillWidth, height: LINE_PILL.height })
    if (!box) return
    this.labels.drawLater(() => {
      drawLeader(ctx, { x: box.x + box.width / 2, y }, box, color)
      drawPill(this.context, box, label, { ...LINE_PILL, color, font, sheen: AXIS_SHEEN })
    })
  }

  private drawTimescaleMark({ time, label, color }: TimescaleMark, taken: Rect[]): void {
    const { ctx, viewport, mobile, renderers } = this.context
    const index = this.barAt(time)
    // `keepInside` would press the pill of a bar beyond the edge against that edge, so such bars
    // are turned away first.
    if (index === undefined || !label || !this.labels.holdsX(viewport.indexToX(index))) return
    const font = canvasFont(FONT_SIZE.least)
    const width = measureTextInFont(ctx, font, label) + 2 * TIME_PILL.padding
    const x = this.labels.keepInside(viewport.indexToX(index) - width / 2, width)
    const y = viewport.getConfig().height - timeAxisHeight(mobile) + TIME_PILL.top
    const box = { x, y, width, height: TIME_PILL.height }
    // The earlier mark keeps its place, and a later pill that would touch it is dropped rather
    // than moved.
    if (taken.some((other) => overlaps(box, other))) return

    // A date that the pill would half cover is painted over. One under an earlier pill has been already.
    for (const date of renderers.gridRenderer.getTimeAxisLabels()) {
      // Blanking a date under an earlier pill again would cut a hole into that pill.
      if (overlaps(box, date, 2) && !taken.some((other) => overlaps(other, date, 2))) this.blank(date)
    }
    // Added only after the dates are handled. Otherwise this pill would count as an earlier one,
    // and no date under it would be blanked.
    taken.push(box)
    drawPill(this.context, box, label, {
      ...TIME_PILL,
      color: acceptedColor(this.context, color),
      font,
      sheen: AXIS_SHEEN,
    })
  }

  private blank({ x, y, width, height }: Rect): void {
    const { ctx, theme } = this.context
    ctx.globalAlpha = 1
    ctx.fillStyle = theme.colors.background
    ctx.fillRect(x - 1, y, width + 2, height)
  }
}

/**
 * Filling does not use up the path, so the ground and the tint share one outline. The ground has
 * to come first, as the tint is mostly transparent.
 */
function drawPill({ ctx, theme }: MarksContext, box: Rect, text: string, style: PillStyle): void {
  ctx.beginPath()
  ctx.roundRect(box.x, box.y, box.width, box.height, style.radius)
  ctx.globalAlpha = GROUND_ALPHA
  ctx.fillStyle = theme.colors.background
  ctx.fill()
  ctx.globalAlpha = style.alpha
  ctx.fillStyle = style.color
  ctx.fill()
  // The sheen's colours carry their own transparency, which the tint's alpha would weaken further.
  ctx.globalAlpha = 1
  fillWithGradient(ctx, box, 'down', ...style.sheen)
  ctx.globalAlpha = style.textAlpha ?? 1
  drawText(ctx, text, box.x + style.padding, box.y + box.height / 2 + 0.5, style)
}
