/*
 * Draws bars and a line in two bands of one panel, each with its own scale. The inner height is
 * split by `DELTA_SHARE`: of 200 px, the bars get the upper 80 and the line the lower 120.
 */
import { innerBand, scaleOn, type Panel } from '#chart/indicators/panels/Panel.ts'
import { barsBySign, inkPair, reader } from '#chart/indicators/panels/primitives/barRules.ts'
import { drawBars } from '#chart/indicators/panels/primitives/drawBars.ts'
import { drawZeroLine } from '#chart/indicators/panels/primitives/levels.ts'
import { traceAcrossGaps } from '#chart/indicators/panels/primitives/lines.ts'
import { strokePath } from '#chart/indicators/strokes/Pen.ts'
import { centredRange, extremesOf, padSpan } from '#chart/indicators/strokes/scales/panelScales.ts'

const DELTA_SHARE = 0.4
const LINE_PADDING = 0.05
const LINE_COLOR = '#2196f3'
const LINE_WIDTH = 1.5

/** Two bands: each bar's delta above, their running sum below. */
export function renderCVD(panel: Panel, { lineColor }: { lineColor: string | undefined }): void {
  const { cvd, delta } = panel.values
  if (!cvd || !delta) return
  const deltaSpan = centredRange([delta], panel.range)
  const sumSpan = extremesOf([cvd], panel.range)
  // Gives up only if neither band has anything to show: no delta span, and a sum that is flat or
  // absent in view.
  if (!deltaSpan && sumSpan.max <= sumSpan.min) return

  const { top, height } = innerBand(panel)
  const deltaHeight = height * DELTA_SHARE
  const deltaY = scaleOn(panel, deltaSpan ?? { min: -1, max: 1 }, { top, height: deltaHeight })
  const sumY = scaleOn(panel, padSpan(sumSpan, LINE_PADDING), { top: top + deltaHeight, height: height - deltaHeight })
  drawBars(panel, barsBySign(reader(delta), inkPair([panel.up, panel.down])), deltaY)
  // This leaves an open path on the context, so the stroke must follow before anything else begins
  // a path.
  traceAcrossGaps(panel, cvd, sumY)
  strokePath(panel.ctx, { color: lineColor || LINE_COLOR, width: LINE_WIDTH })
  drawZeroLine(panel, deltaY(0))
}
