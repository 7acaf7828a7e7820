import type { Series } from '#chart/indicators/strokes/seriesValues.ts'
import { extremesOf, padSpan, type ValueSpan } from './panelScales.ts'

const PADDING = 0.1
/** Plots of these styles are bars, which stand on a base such as 0. */
export const STYLES_WITH_BASE: ReadonlySet<string | undefined> = new Set(['histogram', 'columns'])

type Level = number | null | undefined

interface LineEnds {
  y1: Level
  y2: Level
}

/** The outputs of a script that affect the scale of its panel. */
export interface ScriptPanelContent {
  plots?: readonly { values: Series; style?: string; histbase?: number }[]
  plotCandles?: readonly { opens: Series; highs: Series; lows: Series; closes: Series }[]
  lines?: readonly LineEnds[]
  linefills?: readonly { line1: LineEnds; line2: LineEnds }[]
  boxes?: readonly { top: Level; bottom: Level }[]
  hlines?: readonly { price: Level }[]
  labels?: readonly { price: Level }[]
  shapes?: readonly { barIndex: number; location?: string; price?: Level }[]
}

/** `adjMin` to `adjMax` is what the panel spans. */
interface ValueRange extends ValueSpan {
  readonly adjMin: number
  readonly adjMax: number
}

/** Series and shapes count from `firstIndex` to `lastIndex`, drawings wherever they are. Null when nothing has a value. */
export function computeScriptSubPanelRange(
  content: ScriptPanelContent,
  firstIndex: number,
  lastIndex: number,
): ValueRange | null {
  const { plots = [], plotCandles = [], shapes = [] } = content
  const series = [
    ...plots.map(({ values }) => values),
    ...plotCandles.flatMap(({ opens, highs, lows, closes }) => [opens, highs, lows, closes]),
  ]
  const shapesInView = shapes.filter(({ barIndex }) => barIndex >= firstIndex && barIndex <= lastIndex)
  const hasPrice = ({ location, price }: (typeof shapes)[number]) => location === 'absolute' && Number.isFinite(price)
  const levels = [
    ...plots.filter(({ style }) => STYLES_WITH_BASE.has(style)).map(({ histbase }) => histbase ?? 0),
    ...drawingLevels(content),
    ...shapesInView.filter(hasPrice).map(({ price }) => price),
  ]
  const ofLevels = extremesOf([levels], { startIndex: 0, endIndex: levels.length })
  const ofValues = extremesOf(series, { startIndex: firstIndex, endIndex: lastIndex }, ofLevels)
  const hasValues = ofValues.min <= ofValues.max
  if (!hasValues && shapesInView.length === 0) return null
  // Markers without a price stand at the panel's edges. They need a scale only when nothing else gives one.
  const span = hasValues ? ofValues : { min: 0, max: 1 }
  const padded = padSpan(span, PADDING)
  return { ...span, adjMin: padded.min, adjMax: padded.max }
}

function drawingLevels({
  lines = [],
  linefills = [],
  boxes = [],
  hlines = [],
  labels = [],
}: ScriptPanelContent): Level[] {
  return [
    ...[...lines, ...linefills.flatMap(({ line1, line2 }) => [line1, line2])].flatMap(({ y1, y2 }) => [y1, y2]),
    ...boxes.flatMap(({ top, bottom }) => [top, bottom]),
    ...[...hlines, ...labels].map(({ price }) => price),
  ]
}
