/*
 * Paints shapes whose pixel numbers are already worked out, so that little but canvas calls
 * remains. `paintReadyPaths` sets the colour and begins a path for each entry, then the painter
 * named by `kind` adds all the shapes and fills or strokes them at once. The painters rely on that
 * order, as none of them begins a path itself.
 */
import type { Surface } from '#chart/engine/frames/Surface.ts'

/** One path of a picture, in whole pixels. Lines and areas hold points, the other kinds four numbers for each shape. */
export interface ReadyPath {
  kind: keyof typeof PAINTERS
  numbers: Float64Array
}

const PAINTERS = {
  rects(ctx, at) {
    for (let i = 0; i < at.length; i += 4) ctx.rect(at[i]!, at[i + 1]!, at[i + 2]!, at[i + 3]!)
    ctx.fill()
  },
  segments(ctx, at) {
    for (let i = 0; i < at.length; i += 4) {
      ctx.moveTo(at[i]!, at[i + 1]!)
      ctx.lineTo(at[i + 2]!, at[i + 3]!)
    }
    ctx.stroke()
  },
  ellipses(ctx, at) {
    for (let i = 0; i < at.length; i += 4) {
      // Moves to the point at angle 0, where the ellipse starts. Without this a line would join it
      // to the shape before.
      ctx.moveTo(at[i]! + at[i + 2]!, at[i + 1]!)
      ctx.ellipse(at[i]!, at[i + 1]!, at[i + 2]!, at[i + 3]!, 0, 0, 2 * Math.PI)
    }
    ctx.stroke()
  },
  dots(ctx, at) {
    for (let i = 0; i < at.length; i += 2) {
      ctx.moveTo(at[i]! + 2, at[i + 1]!)
      ctx.arc(at[i]!, at[i + 1]!, 2, 0, 2 * Math.PI)
    }
    ctx.fill()
  },
  line(ctx, at) {
    // On an empty path the first `lineTo` only sets the starting point, so the first point needs
    // no case of its own.
    for (let i = 0; i < at.length; i += 2) ctx.lineTo(at[i]!, at[i + 1]!)
    ctx.lineWidth = 1.5
    ctx.lineJoin = 'round'
    ctx.stroke()
  },
  area(ctx, at) {
    for (let i = 0; i < at.length; i += 2) ctx.lineTo(at[i]!, at[i + 1]!)
    const gradient = ctx.createLinearGradient(0, 0, 0, 800)
    gradient.addColorStop(0, '#f2364540')
    gradient.addColorStop(1, '#f2364505')
    ctx.fillStyle = gradient
    ctx.fill()
  },
} satisfies Record<string, (ctx: Surface, numbers: Float64Array) => void>

/** The bare loops: no projection, no snapping, no sorting by colour. */
export function paintReadyPaths(ctx: Surface, paths: readonly ReadyPath[]): void {
  for (const [n, { kind, numbers }] of paths.entries()) {
    // The colour goes by position alone, so a list made of rising and falling pairs alternates
    // correctly.
    ctx.fillStyle = ctx.strokeStyle = n % 2 ? '#f23645' : '#089981'
    ctx.beginPath()
    PAINTERS[kind](ctx, numbers)
  }
}
