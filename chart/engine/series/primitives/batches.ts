import type { Surface } from '#chart/engine/frames/Surface.ts'
import { barDeviceWidths } from './barGeometry.ts'
import { crispLineMetrics } from './crispLineMetrics.ts'
import type { ShapeList } from './ShapeList.ts'

/** Strokes a list of wicks as one path, on whole device pixels. `wickDev` is that of `barDeviceWidths`. */
export function strokeWickBatch(surface: Surface, wicks: ShapeList, color: string, wickDev?: number): void {
  const { values, length } = wicks
  if (length === 0) return
  const metrics = crispLineMetrics(surface)
  const { scaleX, scaleY, originX, originY } = metrics
  const width = wickDev ?? barDeviceWidths(metrics, 1).wickDev
  const canvasHeight = beginDevicePath(surface)
  for (let i = 0; i < length; i += 3) {
    const x = nearestPixel((metrics.lineX(values[i]!, width) * scaleX + originX) * 2) / 2
    surface.moveTo(x, toPixelRow(values[i + 1]! * scaleY + originY, canvasHeight))
    surface.lineTo(x, toPixelRow(values[i + 2]! * scaleY + originY, canvasHeight))
  }
  surface.strokeStyle = color
  surface.lineWidth = width
  surface.lineCap = 'butt'
  surface.stroke()
  surface.restore()
}

/** Fills a list of rectangles as one path, with their edges on device pixels. */
export function fillRectBatch(surface: Surface, rects: ShapeList, color: string): void {
  const { values, length } = rects
  if (length === 0) return
  const { scaleX, scaleY, originX, originY } = crispLineMetrics(surface)
  const canvasHeight = beginDevicePath(surface)
  for (let i = 0; i < length; i += 4) {
    const x = values[i]! * scaleX + originX
    const y = values[i + 1]! * scaleY + originY
    const left = nearestPixel(x)
    const top = toPixelRow(y, canvasHeight)
    const right = nearestPixel(x + values[i + 2]! * scaleX)
    surface.rect(left, top, right - left, toPixelRow(y + values[i + 3]! * scaleY, canvasHeight) - top)
  }
  surface.fillStyle = color
  surface.fill()
  surface.restore()
}

/**
 * Saves the surface, starts a path in device pixels and gives the canvas's height. Whole numbers survive the
 * rasteriser's 32-bit floats; thirds of a CSS pixel would leave a faint fringe.
 */
function beginDevicePath(surface: Surface): number {
  surface.save()
  surface.resetTransform()
  surface.beginPath()
  return surface.canvas.height
}

/** On a scale set by hand a price can lie millions of pixels away, and a canvas drops a path that reaches so far. */
function toPixelRow(deviceY: number, canvasHeight: number): number {
  return deviceY <= 0 ? 0 : deviceY >= canvasHeight ? canvasHeight : nearestPixel(deviceY)
}

function nearestPixel(position: number): number {
  return Math.floor(position + 0.5)
}
