import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import type { VerticalSpan } from '#chart/engine/parts.ts'
import { drawLabelBox } from '#chart/indicators/strokes/drawLabelBox.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { parseRgba, withAlpha } from '#packages/core/theme/colorText.ts'
import { relativeLuminance } from '#packages/core/theme/relativeLuminance.ts'
import { layoutValueTags, VALUE_TAG_HEIGHT } from './layoutValueTags.ts'

const FONT_SIZE_PX = 11
const TEXT_PADDING_PX = 10
/** Clear of the price badge's tip, which reaches 5 px into the plot. */
const RIGHT_INSET_PX = 7
const FILL_ALPHA = 0.88
/** On a fill that is brighter than this, such as white or yellow, white text cannot be read. */
const PALE_LUMINANCE = 0.55
const TEXT_ON_PALE = '#1f2937'

/** The last value of a line, at the right edge of the plot. */
export interface ValueTag {
  /** The y of the tagged value. */
  centerY: number
  text: string
  color: string
}

interface TagColumn {
  right: number
  /** The pane's colour. It goes under a tag, so that lines and counts do not show through its text. */
  ground: string
}

export function drawValueTag(ctx: Surface, column: TagColumn, tag: ValueTag): void {
  ctx.save()
  ctx.font = tagFont()
  drawInTagFont(ctx, column, tag)
  ctx.restore()
}

/** How far the widest of the tags with these texts reaches into the plot from its right edge. */
export function tagColumnWidth(ctx: Surface, texts: readonly string[]): number {
  ctx.save()
  const textWidth = Math.max(0, ...texts.map((text) => measureTextInFont(ctx, tagFont(), text)))
  ctx.restore()
  return textWidth + TEXT_PADDING_PX + RIGHT_INSET_PX
}

/**
 * Returns the room that the tags take. A tag whose value lies outside the column is left out: half of it would show,
 * under a neighbour or on the badge.
 */
export function drawValueTagColumn(
  ctx: Surface,
  tags: readonly ValueTag[],
  column: TagColumn & VerticalSpan,
  obstacles: readonly VerticalSpan[],
): Rect[] {
  const inside = tags.filter(({ centerY }) => centerY >= column.top && centerY <= column.bottom)
  const centres = layoutValueTags(
    inside.map(({ centerY }) => centerY),
    column,
    obstacles,
  )
  ctx.save()
  ctx.font = tagFont()
  centres.forEach((centerY, k) => centerY !== null && drawInTagFont(ctx, column, { ...inside[k]!, centerY }))
  ctx.restore()
  const width = tagColumnWidth(
    ctx,
    inside.map(({ text }) => text),
  )
  return centres
    .filter((centerY) => centerY !== null)
    .map((centerY) => ({ x: column.right - width, y: centerY - VALUE_TAG_HEIGHT / 2, width, height: VALUE_TAG_HEIGHT }))
}

function drawInTagFont(ctx: Surface, { right, ground }: TagColumn, { centerY, text, color }: ValueTag): void {
  const width = measureTextInFont(ctx, tagFont(), text) + TEXT_PADDING_PX
  const box = { x: right - width - RIGHT_INSET_PX, y: centerY - VALUE_TAG_HEIGHT / 2, width, height: VALUE_TAG_HEIGHT }
  drawLabelBox(ctx, box, text, {
    fontSizePx: FONT_SIZE_PX,
    radiusPx: VALUE_TAG_HEIGHT / 2,
    ground,
    fill: withAlpha(color, FILL_ALPHA),
    textColor: textColorOn(color),
  })
}

function tagFont(): string {
  return canvasFont(FONT_SIZE_PX, 500)
}

function textColorOn(fill: string): string {
  const rgba = parseRgba(fill)
  return rgba && relativeLuminance(rgba.r, rgba.g, rgba.b) > PALE_LUMINANCE ? TEXT_ON_PALE : '#fff'
}
