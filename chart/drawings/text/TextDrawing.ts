/*
 * Draws a text in a box whose font size and box size are tied together. A pull on the corner
 * becomes one scale factor, held within limits, and `scaleTo` applies it to width, height and
 * font. While the drag lasts, the unrounded font size takes precedence over the stored one; the
 * end of the drag settles on a whole number. Painting fits an AI's text first, then lays down
 * background, border and text.
 */
import { t } from '#app/i18n/i18n.ts'
import { Pen } from '#chart/drawings/figure/Pen.ts'
import { boundsOfRect, type DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { fillBox } from '#chart/drawings/model/labels/labelBoxes.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { isAiDrawing } from '#packages/core/drawings/DrawingRecord.ts'
import { TextBoxFigure, type TextLook } from './TextBoxFigure.ts'

/** Lengths are CSS px. */
const INSET = { own: 4, ai: 6 }
const FONT_SIZE = { usual: 14, least: 8, most: 96 }
const BACKGROUND = { color: '#131722', opacity: 0.75 }

/** A wrapped text. Pulling its corner scales box and font together, and only the box while the text is being edited. */
export class TextDrawing extends TextBoxFigure {
  override text = t('renderUi.drawing.defaultText.text')
  /** The stored size is a whole number. During a drag this one makes the text grow smoothly. */
  private exactFontSize: number | undefined

  constructor() {
    super('text', { width: 120, height: 36, minWidth: 30, minHeight: 20 })
  }

  override moveControlPoint(index: number, dx: number, dy: number): void {
    if (this.isEditing) return super.moveControlPoint(index, dx, dy)
    const { fontSize } = this
    const { width, height } = this.innerSize()
    // Projects the pull onto the box's diagonal. The first box is 120 by 36, so 112 by 28 inside
    // the insets: a pull of 112 and 28 gives 2, and one of 28 and -112, square to the diagonal,
    // gives 1.
    const alongDiagonal = 1 + (dx * width + dy * height) / (width ** 2 + height ** 2)
    // For that first box the limits are 12 / 28 = 0.43 by height and 8 / 14 = 0.57 by font, so the
    // font stops the shrinking.
    const least = Math.max(this.smallestScale(), FONT_SIZE.least / fontSize)
    this.scaleTo(fontSize * Math.min(Math.max(alongDiagonal, least), FONT_SIZE.most / fontSize))
  }

  override finishControlPointDrag(): void {
    if (this.exactFontSize === undefined) return
    const { fontSize } = this
    const nearest = Math.round(fontSize)
    // Rounding down could ask for less than the least size, where a setter would clamp one side
    // and break the proportion. At the least height, 20.4 therefore becomes 21 and not 20.
    this.scaleTo(nearest / fontSize < this.smallestScale() ? Math.ceil(fontSize) : nearest)
    // Left set, it would hide later changes to the style's font size.
    this.exactFontSize = undefined
  }

  protected get look(): TextLook {
    const padding = isAiDrawing(this) ? INSET.ai : INSET.own
    const isUnwrapped = !this.style.textWrap
    return { fontSize: this.fontSize, weight: 400, padding, lineHeightFactor: 1.4, isUnwrapped, bottomMargin: 0 }
  }

  protected paint(ctx: Surface, anchor: DrawingPoint): void {
    const { style, scene } = this
    // Has to come before `box` is read, since it decides where an AI's box lies.
    this.fitAiText(ctx, anchor)
    const pen = new Pen(ctx, this)
    const bounds = boundsOfRect(this.box)
    if (isAiDrawing(this)) fillBox(ctx, this.box, scene.colors.tooltipBg, 4)
    else if (style.textBackgroundVisible)
      pen.fillBox(bounds, {
        color: style.textBackgroundColor ?? style.fillColor ?? BACKGROUND.color,
        opacity: style.textBackgroundOpacity ?? style.fillOpacity ?? BACKGROUND.opacity,
      })
    if (style.textBorderVisible)
      pen.use({ color: style.textBorderColor, width: Math.max(1, style.lineWidth) }).box(bounds)
    this.writeText(ctx, this.resolveColor(style.fontColor))
    if (this.selected) pen.use({ dash: [3, 3] }).box(bounds)
  }

  private get fontSize(): number {
    return this.exactFontSize ?? this.style.fontSize ?? FONT_SIZE.usual
  }

  private innerSize(): { width: number; height: number } {
    return { width: this.width - 2 * INSET.own, height: this.height - 2 * INSET.own }
  }

  /** At this scale the box reaches its least width or height. */
  private smallestScale(): number {
    const { width, height } = this.innerSize()
    return Math.max((this.metrics.minWidth - 2 * INSET.own) / width, (this.metrics.minHeight - 2 * INSET.own) / height)
  }

  private scaleTo(fontSize: number): void {
    // Scale and inner size are taken before anything is assigned, since both read the fields that
    // change below.
    const scale = fontSize / this.fontSize
    const { width, height } = this.innerSize()
    this.width = 2 * INSET.own + width * scale
    this.height = 2 * INSET.own + height * scale
    this.exactFontSize = fontSize
    this.style = { ...this.style, fontSize: Math.round(fontSize) }
  }
}
