import type { Panel } from '#chart/indicators/panels/Panel.ts'
import type { Pen } from '#chart/indicators/strokes/Pen.ts'
import type { ValueToY } from '#chart/indicators/strokes/scales/panelScales.ts'
import { strokeSeries } from '#chart/indicators/strokes/seriesLines.ts'
import { valueAt, type Series } from '#chart/indicators/strokes/seriesValues.ts'

/** The usual pens of an indicator's line and of the signal that follows it. */
export const MAIN_PEN: Pen = { color: '#5b5ef4', width: 1.5 }
export const SIGNAL_PEN: Pen = { color: '#ff6d00', width: 1, style: 'dashed' }

export interface PanelLine {
  values: Series | undefined
  pen: Pen
}

export function renderIndicatorLine({ ctx, range, xOf }: Panel, { values, pen }: PanelLine, yOf: ValueToY): void {
  if (values) strokeSeries(ctx, values, pen, { ...range, xOf, yOf, isLinear: true })
}

/** The lines as the instance wants them, by their position in the list. The hidden and the missing are left out. */
export function styledLines({ style }: Panel, usual: readonly PanelLine[]): PanelLine[] {
  return usual.flatMap(({ values, pen }, position) =>
    values && style.subVisible(position) ? [{ values, pen: style.subPen(position, pen) }] : [],
  )
}

/** Begins a path through the values in view that runs on across gaps, and gives the x of its two ends. */
export function traceAcrossGaps({ ctx, range, xOf }: Panel, values: Series, yOf: ValueToY): [from: number, to: number] {
  let fromX = NaN
  let x = NaN
  ctx.beginPath()
  for (let i = range.startIndex; i <= range.endIndex; i++) {
    const value = valueAt(values, i)
    if (Number.isNaN(value)) continue
    x = xOf(i)
    if (Number.isNaN(fromX)) fromX = x
    ctx.lineTo(x, yOf(value))
  }
  return [fromX, x]
}
