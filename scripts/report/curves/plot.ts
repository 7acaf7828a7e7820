// What the equity curve and the drawdown curve share: their frame, the choice of points, lines and areas.
import type { Surface } from './useCanvasRedraw.ts'

export const MARGIN_PX = { top: 4, right: 10, bottom: 14, left: 54 }
export const LABEL_GAP_PX = 6

export interface Plot {
  left: number
  right: number
  top: number
  bottom: number
  xOf: (index: number) => number
  yOf: (value: number) => number
}

interface PlotScale {
  count: number
  lowest: number
  highest: number
}

export function layOutPlot(size: { width: number; height: number }, scale: PlotScale, margin = MARGIN_PX): Plot {
  const { left, top } = margin
  const [right, bottom] = [size.width - margin.right, size.height - margin.bottom]
  return {
    left,
    right,
    top,
    bottom,
    xOf: (index) => left + (index / (scale.count - 1)) * (right - left),
    yOf: (value) => top + ((scale.highest - value) / (scale.highest - scale.lowest)) * (bottom - top),
  }
}

export function extremesOf(values: ArrayLike<number>): { lowest: number; highest: number } {
  let [lowest, highest] = [Infinity, -Infinity]
  for (let i = 0; i < values.length; i++) {
    const value = values[i]!
    if (value < lowest) lowest = value
    if (value > highest) highest = value
  }
  return { lowest, highest }
}

/**
 * Returns the indexes to draw where there are more points than pixel columns: the first, the last, and of each column
 * the lowest, so that thinning never hides the deepest fall. `keepHighest` adds each column's peak.
 */
export function pointsToDraw(values: ArrayLike<number>, widthPx: number, { keepHighest = false } = {}): number[] {
  const step = Math.max(1, Math.floor(values.length / Math.max(1, widthPx)))
  const indexes = new Set([0])
  for (let from = 0; from < values.length; from += step) {
    let [low, high] = [from, from]
    for (let i = from + 1; i < Math.min(values.length, from + step); i++) {
      if (values[i]! < values[low]!) low = i
      if (values[i]! > values[high]!) high = i
    }
    if (keepHighest) indexes.add(Math.min(low, high)).add(Math.max(low, high))
    else indexes.add(low)
  }
  return [...indexes.add(values.length - 1)]
}

/** The curve, and the area between it and the level `baseY`. */
export function traceCurve(plot: Plot, values: ArrayLike<number>, indexes: number[], baseY: number) {
  const line = new Path2D()
  for (const index of indexes) line.lineTo(plot.xOf(index), plot.yOf(values[index]!))
  const area = new Path2D(line)
  area.lineTo(plot.right, baseY)
  area.lineTo(plot.left, baseY)
  return { line, area }
}

export function drawLevel({ ctx }: Surface, plot: Plot, y: number, color: string, dash: number[] = []): void {
  ctx.strokeStyle = color
  ctx.lineWidth = 1
  ctx.setLineDash(dash)
  ctx.beginPath()
  ctx.moveTo(plot.left, Math.floor(y) + 0.5)
  ctx.lineTo(plot.right, Math.floor(y) + 0.5)
  ctx.stroke()
  ctx.setLineDash([])
}

export function drawAxisLabel({ ctx }: Surface, plot: Plot, y: number, text: string, color: string): void {
  ctx.fillStyle = color
  ctx.textAlign = 'right'
  ctx.fillText(text, plot.left - LABEL_GAP_PX, y + 1)
}

export function faded(color: string, percent: number): string {
  return `color-mix(in srgb, ${color} ${percent}%, transparent)`
}
