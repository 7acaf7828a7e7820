/*
 * Draws analysis annotations on the price pane and registers the areas where the pointer can hit
 * them. One call lays out the list, then handles labels and markers before lines, ranges and price
 * bands. Shapes are painted at once, while texts first claim a place through `labels` and are
 * queued with `drawLater`. Hit areas of texts and dots go straight into the context's list, and
 * those of wide shapes follow after the loop. The count of folded annotations comes last, because
 * its place depends on the labels drawn before it.
 */
import { t } from '#app/i18n/i18n.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { toHitRect } from '#chart/engine/input/targets/hitAreas.ts'
import {
  acceptedColor,
  drawLabelBox,
  drawLeader,
  drawText,
  LABEL,
  traceDot,
} from '#chart/engine/marks/labels/drawLabels.ts'
import { MarksLayer } from '#chart/engine/marks/MarksLayer.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { ANNOTATION_PINNED_IDS, type AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { BoundedCache } from '#packages/core/records/BoundedCache.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { accentText, wrapText, type WrappedText } from './annotationText.ts'
import { isAnchoredLabel, layoutAnalysisAnnotations } from './layoutAnalysisAnnotations.ts'

/** All lengths in this file are in CSS px. */
const LINE_HEIGHT = 11
const DOT_RADIUS = 3
const BAND_HEIGHT = 12
/**
 * A height of 24 leaves room for two text lines of 11.
 */
const PINNED_TEXT = { gap: 10, width: 118, height: 24 }
/**
 * A height of 18 holds one text line. With the inset on both sides, a range narrower than 30 gets
 * no title.
 */
const RANGE_TITLE = { inset: 3, minWidth: 24, width: 130, height: 18 }
const LINE_TITLE = { width: 200, step: 24 }
const FOLDED_COUNT = { top: 36, right: 10, height: 14 }
/**
 * `hoverGain` multiplies the alpha of ranges and bands, so a hovered range goes from 0.07 to
 * 0.119. Lines go to 1 instead.
 */
const ALPHA = { range: 0.07, band: 0.14, hoverGain: 1.7, line: 0.8, guide: 0.4 }

interface TextPlace {
  /** The largest box that the text may fill. The text stays there unless another label is in the way. */
  room: Rect
  /**
   * The box shrinks to its text. With 'right' it ends at the room's right edge, otherwise it
   * starts at the left one.
   */
  align?: 'right'
  /**
   * When set, a leader is drawn from this point to the box.
   */
  anchor?: Point
  /**
   * Gives the text weight 500 and the box a permanent outline, which other texts get only while
   * hovered.
   */
  isStrong?: boolean
}

/** Draws the remarks of analyses on the price pane, as many as stay readable, and says how many more there are. */
export class AnalysisAnnotationPass extends MarksLayer {
  /**
   * The hit areas of lines and ranges. They are kept apart so that they do not take the pointer from labels on them.
   */
  private wideAreas: { rect: Rect; annotation: AnalysisAnnotation }[] = []
  /** The lower edge of the badge and the labels at the right edge. */
  private columnBottom = 0
  /**
   * Kept from one call to the next, so an unchanged text is not wrapped again in every frame.
   */
  private readonly wrapped = new BoundedCache<WrappedText>(200)

  hasContent(): boolean {
    return !this.context.isReplay && this.context.analysisAnnotations.length > 0
  }

  /**
   * `wideAreas` and `columnBottom` hold state for one call only, so both are reset before the
   * first annotation is drawn.
   */
  drawAnalysisAnnotations(): void {
    const { viewport, analysisAnnotations, annotationHitAreas } = this.context
    const { plot } = this.labels
    const { visible, foldedCount } = layoutAnalysisAnnotations({
      annotations: analysisAnnotations,
      chartTop: plot.y,
      chartBottom: plot.y + plot.height,
      chartRight: plot.x + plot.width,
      viewportXForIndex: (index) => viewport.indexToX(index),
      viewportYForPrice: (price) => viewport.priceToY(price),
      lastIndex: lastKnownIndex(viewport),
    })
    // Without this reset, the areas of the previous call would be registered again.
    this.wideAreas = []
    this.columnBottom = plot.y + FOLDED_COUNT.top
    // The titles of lines and ranges can stand anywhere along them, so they are placed last.
    const isWide = ({ kind }: AnalysisAnnotation) =>
      Number(kind === 'hline' || kind === 'range' || kind === 'priceband')
    // `isWide` gives 0 or 1 and the sort is stable, so the layout's order is kept within both
    // groups.
    for (const { annotation, footprint } of visible.sort((a, b) => isWide(a.annotation) - isWide(b.annotation)))
      this.drawAnnotation(annotation, footprint)
    // Lower areas come first, so a band 12 high is listed before a range 300 high that surrounds
    // it.
    for (const { rect, annotation } of this.wideAreas.sort((a, b) => a.rect.height - b.rect.height))
      annotationHitAreas.push({ rect: toHitRect(rect), annotation })
    if (foldedCount > 0) this.drawFoldedCount(foldedCount)
  }

  private drawAnnotation(annotation: AnalysisAnnotation, footprint: Rect | undefined): void {
    const { ctx } = this.context
    const color = acceptedColor(this.context, annotation.color)
    ctx.fillStyle = ctx.strokeStyle = color
    // A band works out its own area from its price and positions, so it is handled before the
    // check for a footprint.
    if (annotation.kind === 'priceband') return this.drawPriceBand(annotation, color)
    if (!footprint) return
    if (annotation.kind === 'hline') return this.drawLine(annotation, footprint, color)
    if (annotation.kind === 'range') return this.drawRange(annotation, footprint, color)
    if (annotation.kind === 'marker') return this.drawMarker(annotation, footprint, color)
    if (isAnchoredLabel(annotation)) return this.drawAnchoredLabel(annotation, footprint, color)
    const box = this.addText(annotation, color, {
      room: footprint,
      align: 'right',
      isStrong: annotation.kind === 'badge',
    })
    // The box may have been moved from its footprint, so the lowest edge so far counts, plus a gap
    // of 2.
    if (box) this.columnBottom = Math.max(this.columnBottom, box.y + box.height + 2)
  }

  private drawMarker(annotation: AnalysisAnnotation, room: Rect, color: string): void {
    const { ctx, viewport } = this.context
    const index = Math.round(annotation.position!)
    const x = viewport.indexToX(index)
    if (!this.isInView(index) || !this.labels.holdsX(x)) return
    // The text is placed first because the guide starts at its box. If there is no room for the
    // text, the guide is left out too.
    const box = this.addText(annotation, color, { room })
    if (!box) return
    // The label stands at the top of the plot, so a faint line leads down to its bar.
    beginHairline(ctx, { alpha: ALPHA.guide, dash: [2, 3] }).vertical(
      x,
      box.y,
      Math.max(box.y, this.barEnds(index)[0] - 4),
    )
    // The guide ends 4 px above the bar: with the box at 20 and the bar's upper end at 150, it
    // runs to 146. If the bar reaches above the box, `Math.max` reduces the line to zero length.
    ctx.stroke()
  }

  /**
   * An ordinary label is only a text with a leader. A pinned one also gets a dot, which stays and
   * can be hovered even when its text finds no place.
   */
  private drawAnchoredLabel(annotation: AnalysisAnnotation, footprint: Rect, color: string): void {
    const { ctx, viewport, annotationHitAreas } = this.context
    const anchor = { x: viewport.indexToX(annotation.position!), y: viewport.priceToY(annotation.price!) }
    if (!this.labels.holdsX(anchor.x)) return
    if (!ANNOTATION_PINNED_IDS.has(annotation.id)) {
      this.addText(annotation, color, { room: footprint, anchor })
      return
    }
    // The context keeps the alpha of whatever was drawn before, so it is set again here.
    ctx.globalAlpha = 1
    traceDot(ctx, footprint.x + footprint.width / 2, anchor.y, DOT_RADIUS)
    ctx.fill()
    // The dot claims its place before the text looks for one, so that the text does not land on
    // it.
    this.labels.occupy(footprint)
    annotationHitAreas.push({ rect: toHitRect(footprint), annotation })
    const { gap, width, height } = PINNED_TEXT
    this.addText(annotation, color, {
      room: { x: anchor.x + gap, y: anchor.y - height / 2, width, height },
      anchor,
      isStrong: true,
    })
  }

  private drawLine(annotation: AnalysisAnnotation, footprint: Rect, color: string): void {
    const { ctx, hoveredAnnotation } = this.context
    // The comparison is by identity: an equal copy of the hovered annotation does not count as
    // hovered.
    const alpha = annotation === hoveredAnnotation ? 1 : ALPHA.line
    beginHairline(ctx, { alpha, dash: [6, 4] }).horizontal(footprint.y + footprint.height / 2, 0, footprint.width)
    ctx.stroke()
    this.wideAreas.push({ rect: footprint, annotation })
    this.addLineTitle(annotation, footprint, color)
  }

  private drawPriceBand(annotation: AnalysisAnnotation, color: string): void {
    const { viewport } = this.context
    const { plot } = this.labels
    // Without a price, y becomes NaN, and `shade` then rejects the band.
    const { price = NaN, startPosition, endPosition } = annotation
    const y = viewport.priceToY(price) - BAND_HEIGHT / 2
    // An open start reaches to the plot's left edge, and an open end to its right edge.
    const x = startPosition === undefined ? plot.x : viewport.indexToX(startPosition)
    const right = endPosition === undefined ? plot.x + plot.width : viewport.indexToX(endPosition)
    // The positions may come in either order: edges at 300 and 120 give x 120 and width 180.
    const band = this.shade(
      annotation,
      { x: Math.min(x, right), y, width: Math.abs(right - x), height: BAND_HEIGHT },
      ALPHA.band,
    )
    if (band) this.addLineTitle(annotation, band, color)
  }

  private drawRange(annotation: AnalysisAnnotation, footprint: Rect, color: string): void {
    const area = this.shade(annotation, footprint, ALPHA.range)
    const { inset, minWidth, height } = RANGE_TITLE
    if (!area || area.width < minWidth + 2 * inset) return
    // An area 100 wide leaves 94 for the title, and a wide one is capped at 130.
    const width = Math.min(RANGE_TITLE.width, area.width - 2 * inset)
    this.addText(annotation, color, {
      room: { x: area.x + inset, y: area.y + area.height - height - inset, width, height },
    })
  }

  /** Fills the part of an area that lies in the plot, lets it be hovered, and returns that part. */
  private shade(annotation: AnalysisAnnotation, area: Rect, alpha: number): Rect | undefined {
    const { ctx, hoveredAnnotation } = this.context
    const { plot } = this.labels
    const x = Math.max(area.x, plot.x)
    // Only the horizontal extent is clipped. In a plot from 0 to 800, an area at −50 with width
    // 200 becomes x 0 and width 150.
    const rect = { ...area, x, width: Math.min(area.x + area.width, plot.x + plot.width) - x }
    // Written as a negated condition so that NaN coordinates, for which every comparison is false,
    // are rejected as well.
    if (!(rect.width > 0 && rect.y + rect.height > plot.y && rect.y < plot.y + plot.height)) return undefined
    ctx.globalAlpha = annotation === hoveredAnnotation ? alpha * ALPHA.hoverGain : alpha
    ctx.fillRect(rect.x, rect.y, rect.width, rect.height)
    this.wideAreas.push({ rect, annotation })
    return rect
  }

  /** Writes the text on the line, at the first free place from its left end. */
  private addLineTitle(annotation: AnalysisAnnotation, line: Rect, color: string): void {
    const { ctx, theme, annotationHitAreas } = this.context
    const { labels } = this
    const font = canvasFont(LABEL.fontSize, 500)
    const { lines, width } = this.wrap(annotation.text, font, LINE_TITLE.width, 1)
    const box = { ...line, x: Math.max(line.x, labels.plot.x) + LABEL.padding, width: width + 2 * LABEL.padding }
    const fits = () => box.x + box.width <= line.x + line.width
    // Tries a place every 24 px until one is free or the title would run past the line's end. In
    // the latter case it is dropped.
    while (fits() && !labels.isFree(box)) box.x += LINE_TITLE.step
    if (!annotation.text || !fits()) return
    // `isFree` only asks, so the place has to be claimed separately.
    labels.occupy(box)
    annotationHitAreas.push({ rect: toHitRect(box), annotation })
    // This runs after other drawing has changed the context, so it sets alpha and colours itself.
    labels.drawLater(() => {
      ctx.globalAlpha = 1
      ctx.fillStyle = theme.colors.background
      // The background interrupts the dashes behind the text. On a band, the title stands directly
      // on the tint.
      if (annotation.kind === 'hline') ctx.fillRect(box.x, box.y, box.width, box.height)
      drawText(ctx, lines[0]!, box.x + LABEL.padding, box.y + box.height / 2 + 0.5, {
        font,
        color: accentText(theme, color),
      })
    })
  }

  /** Adds a text and returns its box, which also serves to keep other labels away and as the hover area. */
  private addText(
    annotation: AnalysisAnnotation,
    color: string,
    { room, align, anchor, isStrong }: TextPlace,
  ): Rect | undefined {
    const { context, labels } = this
    if (!annotation.text) return undefined
    const font = canvasFont(LABEL.fontSize, isStrong ? 500 : 400)
    // The room's height decides how many lines fit, for example 24 / 11 gives two. A badge always
    // has one.
    const maxLines = annotation.kind === 'badge' ? 1 : Math.floor(room.height / LINE_HEIGHT)
    const text = this.wrap(annotation.text, font, room.width - 2 * LABEL.padding, maxLines)
    const width = Math.ceil(text.width) + 2 * LABEL.padding
    // Each line after the first adds 11, but the box never grows taller than its room.
    const height = Math.min(room.height, LABEL.height + 2 + (text.lines.length - 1) * LINE_HEIGHT)
    const x = align ? room.x + room.width - width : room.x
    // The box returned may stand elsewhere than asked, so everything below uses it. Without a free
    // place, the text is neither drawn nor hoverable.
    const box = labels.takeNear({ x, y: room.y + (room.height - height) / 2, width, height })
    if (!box) return undefined

    context.annotationHitAreas.push({ rect: toHitRect(box), annotation })
    labels.drawLater(() => {
      // The leader is drawn before the box, so that the box lies on top of its end.
      if (anchor) drawLeader(context.ctx, anchor, box, color)
      drawLabelBox(context, box, { outline: isStrong || annotation === context.hoveredAnnotation ? color : undefined })
      // Centres the lines as a block: in a box 24 high, two lines stand at 7 and 18 below its top.
      const firstY = box.y + (box.height - (text.lines.length - 1) * LINE_HEIGHT) / 2 + 0.5
      const style = { font, color: accentText(context.theme, color) }
      text.lines.forEach((line, k) =>
        drawText(context.ctx, line, box.x + LABEL.padding, firstY + k * LINE_HEIGHT, style),
      )
    })
    return box
  }

  private drawFoldedCount(count: number): void {
    const { ctx, theme } = this.context
    const { labels } = this
    const text = t('renderUi.analysis.moreSignals', { count })
    const style = { font: canvasFont(LABEL.fontSize), color: theme.colors.textSecondary, halo: theme.colors.background }
    const width = measureTextInFont(ctx, style.font, text)
    const x = labels.plot.x + labels.plot.width - FOLDED_COUNT.right - width
    // Starts below the labels at the right edge, or 36 below the plot's top if there are none.
    // Without a free place, the count is left out.
    const box = labels.takeNear({ x, y: this.columnBottom, width, height: FOLDED_COUNT.height })
    if (!box) return
    labels.drawLater(() => {
      ctx.globalAlpha = 1
      drawText(ctx, text, box.x, box.y + box.height / 2, style)
    })
  }

  /** The text's whole width is part of the key, because it changes when a font has finished loading. */
  private wrap(text: string, font: string, maxWidth: number, maxLines: number): WrappedText {
    const { ctx } = this.context
    // The width is rounded, so rooms that differ by a fraction of a pixel can share an entry.
    const key = `${measureTextInFont(ctx, font, text)}|${Math.round(maxWidth)}|${maxLines}|${text}`
    return this.wrapped.get(key) ?? this.wrapped.set(key, wrapText(ctx, font, text, maxWidth, maxLines))
  }
}
