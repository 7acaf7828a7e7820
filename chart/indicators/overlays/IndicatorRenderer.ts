import { indicatorColors } from '#chart/engine/color/indicatorColors.ts'
import type { OverlayIndicatorEntry } from '#chart/engine/context/records.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { legendBox } from '#chart/engine/legend/legendRow.ts'
import type { IndicatorPainter, VerticalSpan } from '#chart/engine/parts.ts'
import { latestCandleBox } from '#chart/engine/series/primitives/latestCandleBox.ts'
import {
  drawValueTag,
  drawValueTagColumn,
  tagColumnWidth,
  type ValueTag,
} from '#chart/indicators/value-tags/drawValueTags.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { DEFAULT_OVERLAY_COLORS, type OverlayLook } from './Overlay.ts'
import { overlayLookOf } from './overlayDispatch.ts'
import { openPricePane } from './PricePane.ts'

/**
 * Draws indicators on the price pane. Their value tags wait in a tag frame until everything else on the pane is
 * drawn, and are then placed together.
 */
export class IndicatorRenderer extends RenderPass implements IndicatorPainter {
  /** Null while no tag frame is open. */
  private pendingValueTags: ValueTag[] | null = null
  /** The boxes of the texts that overlays have written at the bars since the tag frame was opened. */
  private writtenBoxes: Rect[] = []

  renderOverlayFills(): void {
    for (const entry of this.context.overlayIndicators) this.paint('fill', entry)
  }

  renderOverlays(): void {
    this.beginOverlayValueTagFrame()
    for (const entry of this.context.overlayIndicators) this.paint('draw', entry)
  }

  /** One overlay that is not in the context's list, with its fill over the candles. */
  renderOverlay(result: IndicatorResult, colors?: string[], config?: IndicatorConfig): void {
    this.paint('fill', { result, colors, config })
    this.paint('draw', { result, colors, config })
  }

  beginOverlayValueTagFrame(): void {
    this.pendingValueTags = []
    this.writtenBoxes = []
  }

  /** Outside a tag frame, the tag is drawn at once where its value is. */
  emitValueTag(tag: ValueTag): void {
    if (this.pendingValueTags) this.pendingValueTags.push(tag)
    else drawValueTag(this.context.ctx, this.tagColumn(), tag)
  }

  flushOverlayValueTags(bounds: VerticalSpan, obstacles: readonly VerticalSpan[] = []): void {
    const tags = this.pendingValueTags ?? []
    this.pendingValueTags = null
    if (tags.length === 0) return
    const { ctx } = this.context
    const column = { ...bounds, ...this.tagColumn() }
    const tagsLeft =
      column.right -
      tagColumnWidth(
        ctx,
        tags.map(({ text }) => text),
      )
    const underTags = this.boxesToKeepClear()
      .filter(({ x, width }) => x + width > tagsLeft)
      .map(({ y, height }) => ({ top: y, bottom: y + height }))
    this.context.labelBoxes.push(...drawValueTagColumn(ctx, tags, column, [...obstacles, ...underTags]))
  }

  private paint(step: keyof OverlayLook, { result, colors, config }: OverlayIndicatorEntry): void {
    const { type, values } = result
    const handler = overlayLookOf(type)[step]
    if (!handler || config?.visible === false) return
    const { ctx, theme } = this.context
    const pane = openPricePane(this.context, {
      emitTag: (tag) => this.emitValueTag(tag),
      keepClear: (box) => this.writtenBoxes.push(box),
    })
    ctx.save()
    handler(pane, { type, values, colors: indicatorColors(type, colors ?? DEFAULT_OVERLAY_COLORS, theme), config })
    ctx.restore()
  }

  /**
   * Returns the boxes that value tags must avoid: the legend, other labels, and the latest candle with its counts and labels. Older
   * bars do not count, or the tags would jump while the chart scrolls.
   */
  private boxesToKeepClear(): Rect[] {
    const legend = legendBox(this.context)
    const candle = latestCandleBox(this.context.viewport)
    return [legend, ...this.context.labelBoxes, ...(candle ? [candle, ...this.writtenBoxes] : [])]
  }

  private tagColumn() {
    const { viewport, theme } = this.context
    const { x, width } = getPlotClipRect(viewport.getConfig())
    return { right: x + width, ground: theme.colors.background }
  }
}
