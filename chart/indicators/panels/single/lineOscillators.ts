/*
 * Draws three oscillators as plain lines over dotted levels. Each renderer checks the series it
 * cannot do without, chooses a span and leaves the drawing to `drawOscillator`. They differ in the
 * span: fixed, widened both ways, or widened only upwards.
 */
import { RED } from '#chart/engine/color/indicatorColors.ts'
import { drawOscillator } from '#chart/indicators/panels/families/oscillators.ts'
import type { Panel } from '#chart/indicators/panels/Panel.ts'
import { styledLines } from '#chart/indicators/panels/primitives/lines.ts'
import { extremesOf } from '#chart/indicators/strokes/scales/panelScales.ts'

const PERCENT = { min: 0, max: 100 }
const DMI_USUAL_RANGE = { min: 0, max: 50 }
/**
 * Applied to the larger of 50 and the highest value in view: 50 gives a top of 55, and 60 gives
 * 66.
 */
const DMI_HEADROOM = 1.1

export function renderRSI(panel: Panel): void {
  const { rsi } = panel.values
  if (!rsi) return
  drawOscillator(
    panel,
    PERCENT,
    [70, 50, 30],
    styledLines(panel, [{ values: rsi, pen: { color: '#7b1fa2', width: 1.5 } }]),
  )
}

/** Only J can leave 0 to 100, so only J widens the range. */
export function renderKDJ(panel: Panel): void {
  const { k, d, j } = panel.values
  if (!k || !d || !j) return
  const lines = styledLines(panel, [
    { values: k, pen: { color: '#5dade2', width: 1.25 } },
    { values: d, pen: { color: '#f5c878', width: 1.25 } },
    { values: j, pen: { color: '#bb86fc', width: 1 } },
  ])
  drawOscillator(panel, extremesOf([j], panel.range, PERCENT), [80, 50, 20], lines)
}

export function renderDMI(panel: Panel): void {
  const { pdi, mdi, adx } = panel.values
  if (!pdi || !mdi) return
  const { max } = extremesOf([pdi, mdi, adx], panel.range, DMI_USUAL_RANGE)
  const lines = styledLines(panel, [
    { values: pdi, pen: { color: '#5b5ef4', width: 1.5 } },
    { values: mdi, pen: { color: RED, width: 1.5 } },
    { values: adx, pen: { color: '#ff9800', width: 2 } },
  ])
  // The order of the levels decides which label survives: if 0 to 55 spans 100 px, the two are
  // about 9 px apart, less than a label's 11, and only 20 is written.
  drawOscillator(panel, { min: 0, max: max * DMI_HEADROOM }, [20, 25], lines)
}
