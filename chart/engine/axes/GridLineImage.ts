import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { KeptImage } from '#chart/engine/frames/KeptImage.ts'
import { clearSurface, type ScratchSurface } from '#chart/engine/frames/Surface.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { crispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import { colorWithAlpha } from '#packages/core/theme/colorText.ts'

const DARK_DASH = [2, 6]
/** Lines fade over this share of their length at both ends, down to this share of their alpha. */
const FADE = { length: 0.12, alpha: 0.15 }

/** Everything that affects how a grid line looks. */
interface LineLook {
  /** Where the line begins, in CSS px from the canvas's edge. */
  start: number
  end: number
  color: string
  isDashed: boolean
  pixelRatio: number
}

/**
 * Draws the grid lines of one direction. They all look alike, so one is kept as an image, as thin as the line, and
 * copied. Stroking their thousands of dashes took a third of a pan step in software painting.
 */
export class GridLineImage {
  private readonly image = new KeptImage()

  constructor(private readonly direction: 'horizontal' | 'vertical') {}

  /** `positions` are the y of horizontal lines or the x of vertical ones. Those outside the plot are left out. */
  renderGridLines({ ctx, viewport, theme, pixelRatio }: PassContext, positions: readonly number[]): void {
    const { x, y, width, height } = getPlotClipRect(viewport.getConfig())
    if (width <= 0 || height <= 0) return
    const isHorizontal = this.direction === 'horizontal'
    const [start, end] = isHorizontal ? [x, x + width] : [y, y + height]
    const [first, last] = isHorizontal ? [y, y + height] : [x, x + width]
    const look = { start, end, color: theme.colors.grid, isDashed: !isLightTheme(theme), pixelRatio }
    const canvas = this.image.get(Object.values(look).join(), (image) => strokeLine(image, isHorizontal, look))
    const pixels = crispLineMetrics(ctx)
    const { deviceWidth } = pixels.lineWidth(1)

    ctx.save()
    ctx.setTransform(1, 0, 0, 1, pixels.originX, pixels.originY)
    let previous = -Infinity
    for (const position of positions) {
      const centre = isHorizontal ? pixels.lineY(position, deviceWidth) : pixels.lineX(position, deviceWidth)
      const edge = Math.round(centre * pixelRatio - deviceWidth / 2)
      // Lines that overlap, as with one for each of many thin bars, would add up to a stronger colour.
      if (position < first || position > last || Math.abs(edge - previous) < deviceWidth) continue
      if (isHorizontal) ctx.drawImage(canvas, 0, edge)
      else ctx.drawImage(canvas, edge, 0)
      previous = edge
    }
    ctx.restore()
  }
}

/** The image begins at the canvas's edge, so that its dashes fall on the same device pixels as they will there. */
function strokeLine(image: ScratchSurface, isHorizontal: boolean, look: LineLook): void {
  const { start, end, color, pixelRatio } = look
  image.setTransform(pixelRatio, 0, 0, pixelRatio, 0, 0)
  const { cssWidth, deviceWidth } = crispLineMetrics(image).lineWidth(1)
  const lengthDevicePx = Math.ceil(end * pixelRatio) + 1
  image.canvas.width = isHorizontal ? lengthDevicePx : deviceWidth
  image.canvas.height = isHorizontal ? deviceWidth : lengthDevicePx
  clearSurface(image, pixelRatio)

  const gradient = isHorizontal
    ? image.createLinearGradient(start, 0, end, 0)
    : image.createLinearGradient(0, start, 0, end)
  const faded = colorWithAlpha(color, FADE.alpha)
  gradient.addColorStop(0, faded)
  gradient.addColorStop(FADE.length, color)
  gradient.addColorStop(1 - FADE.length, color)
  gradient.addColorStop(1, faded)
  const line = beginHairline(image, { dash: look.isDashed ? DARK_DASH : [] })
  if (isHorizontal) line.horizontal(cssWidth / 2, start, end)
  else line.vertical(cssWidth / 2, start, end)
  image.strokeStyle = gradient
  image.stroke()
}
