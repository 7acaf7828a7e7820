import { scaleOn, type Panel } from '#chart/indicators/panels/Panel.ts'
import type { ValueSpan } from '#chart/indicators/strokes/scales/panelScales.ts'
import { drawBars, type Bars } from './drawBars.ts'
import { drawZeroLine } from './levels.ts'
import { renderIndicatorLine, type PanelLine } from './lines.ts'

interface CentredContent {
  /** Nothing is drawn when the span is null, as it is when all values in view are zero. */
  span: ValueSpan | null
  bars: readonly Bars[]
  lines?: readonly PanelLine[]
}

/** A panel with zero in its middle: bars, lines over them, and the zero line. */
export function drawCentred(panel: Panel, { span, bars, lines = [] }: CentredContent): void {
  if (!span) return
  const yOf = scaleOn(panel, span)
  for (const set of bars) drawBars(panel, set, yOf)
  for (const line of lines) renderIndicatorLine(panel, line, yOf)
  drawZeroLine(panel, yOf(0))
}
