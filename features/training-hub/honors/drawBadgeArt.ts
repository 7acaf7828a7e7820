/*
 * Paints a badge record onto a 2D canvas in two passes: the named gradients are made first, then
 * the layers are drawn in list order, so later ones cover earlier ones. A layer is either a glyph,
 * stroked in one colour, or a path with its own fill and stroke.
 */
import { HONOR_ART_SIZE, type BadgeArtRecord } from './badgeArt.ts'
import { GLYPH_BOX, HONOR_GLYPHS } from './honorGlyphs.ts'

interface Place {
  x: number
  y: number
  /** Width and height. */
  size: number
}

/** Draws a badge as it looks on the page. */
export function drawBadgeArt(ctx: CanvasRenderingContext2D, { gradients, layers }: BadgeArtRecord, place: Place): void {
  // A gradient's points are read in the coordinates in force when it is painted with, so it can be
  // made before the canvas is moved and scaled.
  const paints = new Map(
    Object.entries(gradients).map(([name, { x1, y1, x2, y2, stops }]) => {
      const gradient = ctx.createLinearGradient(x1, y1, x2, y2)
      for (const [offset, color] of stops) gradient.addColorStop(offset, color)
      return [name, gradient]
    }),
  )
  const paintOf = (paint: string | { grad: string }) => (typeof paint === 'string' ? paint : paints.get(paint.grad)!)
  ctx.save()
  ctx.translate(place.x, place.y)
  ctx.scale(place.size / HONOR_ART_SIZE, place.size / HONOR_ART_SIZE)
  ctx.lineJoin = 'round'
  for (const layer of layers) {
    // Alpha, line dash and the glyph's transform would otherwise carry over to the next layer.
    ctx.save()
    ctx.globalAlpha = layer.op ?? 1
    if ('glyph' in layer) {
      const { glyph, cx, cy, size, color } = layer
      // Centres the glyph's box on cx, cy. At size 12 the scale is 12 / 24 = 0.5, so the stroke of
      // 2 comes out 1 art unit wide.
      ctx.translate(cx - size / 2, cy - size / 2)
      ctx.scale(size / GLYPH_BOX, size / GLYPH_BOX)
      ctx.lineCap = 'round'
      ctx.lineWidth = 2
      ctx.strokeStyle = color
      ctx.stroke(new Path2D(HONOR_GLYPHS[glyph]))
    } else {
      const { d, fill, stroke, sw = 1, dash } = layer
      const path = new Path2D(d)
      if (fill) {
        ctx.fillStyle = paintOf(fill)
        ctx.fill(path)
      }
      if (stroke) {
        ctx.strokeStyle = paintOf(stroke)
        ctx.lineWidth = sw
        if (dash) ctx.setLineDash([3, 2])
        ctx.stroke(path)
      }
    }
    ctx.restore()
  }
  ctx.restore()
}
