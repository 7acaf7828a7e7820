import { barDeviceWidths } from '#chart/engine/series/primitives/barGeometry.ts'
import { fillRectBatch } from '#chart/engine/series/primitives/batches.ts'
import { ShapeList } from '#chart/engine/series/primitives/ShapeList.ts'
import type { Panel } from '#chart/indicators/panels/Panel.ts'
import type { ValueToY } from '#chart/indicators/strokes/scales/panelScales.ts'
import { withInk, type Ink } from './Ink.ts'

/** A hollow bar smaller than this has no room for a frame, and is tinted instead. */
const HOLLOW = { minWidthDevicePx: 4, minHeightDevicePx: 3, insideAlpha: 0.14, smallAlpha: 0.3 }
const OUTLINE_WIDTH = 1

export interface BarInk extends Ink {
  /** Solid when absent. A hollow bar is tinted inside its frame; an outlined one is empty. */
  shape?: 'hollow' | 'outlined'
}

/** Bars that stand on zero or hang from it. */
export interface Bars {
  /** No bar for NaN or 0. */
  valueOf: (index: number) => number
  /** Return one of a few shared objects: all bars with the same ink are filled in one call. */
  inkOf: (value: number, index: number) => BarInk
}

/** These lists are reused between calls to avoid allocation. Their content is valid during one call only. */
const listsByInk: ShapeList[] = []
const frames = new ShapeList()
const insides = new ShapeList()
const smallBars = new ShapeList()

/** Draws bars on whole device pixels, aligned with the candles' bodies, and always high enough to be seen. */
export function drawBars(panel: Panel, { valueOf, inkOf }: Bars, yOf: ValueToY): void {
  const { metrics, range, xOf, inverted } = panel
  const { bodyDev } = barDeviceWidths(metrics, panel.candleWidth)
  const width = bodyDev / metrics.scaleX
  const minHeight = Math.max(1, Math.floor(metrics.scaleY)) / metrics.scaleY
  const baseY = metrics.edgeY(yOf(0))
  const firstX = xOf(range.startIndex)
  const step = xOf(range.startIndex + 1) - firstX
  const inks: BarInk[] = []

  for (let i = range.startIndex; i <= range.endIndex; i++) {
    const value = valueOf(i)
    if (!value) continue
    const height = Math.max(minHeight, Math.abs(metrics.edgeY(yOf(value)) - baseY))
    const pointsUp = value > 0 !== inverted
    const x = metrics.lineX(firstX + (i - range.startIndex) * step, bodyDev) - width / 2
    listFor(inks, inkOf(value, i)).addBox(x, pointsUp ? baseY - height : baseY, width, height)
  }

  inks.forEach((ink, k) => {
    if (ink.shape) fillFramed(panel, listsByInk[k]!, ink)
    else fill(panel, listsByInk[k]!, ink)
  })
}

function listFor(inks: BarInk[], ink: BarInk): ShapeList {
  const known = inks.indexOf(ink)
  if (known >= 0) return listsByInk[known]!
  const list = (listsByInk[inks.push(ink) - 1] ??= new ShapeList())
  list.clear()
  return list
}

function fillFramed(panel: Panel, { values, length }: ShapeList, { color, shape }: BarInk): void {
  const { scaleX, scaleY } = panel.metrics
  const edge = shape === 'hollow' ? 1 / scaleX : panel.metrics.lineWidth(OUTLINE_WIDTH).cssWidth
  const bar = { x: 0, y: 0, width: 0, height: 0 }
  for (const list of [frames, insides, smallBars]) list.clear()

  for (let i = 0; i < length; i += 4) {
    bar.x = values[i]!
    bar.y = values[i + 1]!
    bar.width = values[i + 2]!
    bar.height = values[i + 3]!
    const isSmall =
      Math.round(bar.width * scaleX) < HOLLOW.minWidthDevicePx ||
      Math.round(bar.height * scaleY) < HOLLOW.minHeightDevicePx
    if (shape === 'outlined') frames.addFrame(bar, edge)
    else if (isSmall) smallBars.addRect(bar)
    else {
      frames.addFrame(bar, edge)
      insides.addBox(bar.x + edge, bar.y + edge, bar.width - 2 * edge, bar.height - 2 * edge)
    }
  }

  fill(panel, insides, { color, alpha: HOLLOW.insideAlpha })
  fill(panel, smallBars, { color, alpha: HOLLOW.smallAlpha })
  fill(panel, frames, { color })
}

function fill({ ctx }: Panel, rects: ShapeList, ink: Ink): void {
  withInk(ctx, ink, (color) => fillRectBatch(ctx, rects, color))
}
