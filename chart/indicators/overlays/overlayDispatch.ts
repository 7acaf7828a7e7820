/*
 * Maps an indicator type to the functions that draw it on the price pane. A look has a `draw` and,
 * for some types, a `fill` kept apart from it, so that areas can be painted in an earlier pass
 * than lines. Callers ask `overlayLookOf`, which also answers for types that have no entry.
 */
import { bandOverlay } from './lines/bandOverlay.ts'
import { renderBBI, renderPlainLines } from './lines/plainLines.ts'
import { fillGMMABands, renderGMMA } from './lines/renderGMMA.ts'
import { renderHeikinAshi } from './lines/renderHeikinAshi.ts'
import { fillIchimokuCloud, renderICHIMOKU } from './lines/renderICHIMOKU.ts'
import { fillHalfTrendChannel, renderHalfTrend, renderSupertrend } from './lines/trailingStops.ts'
import { renderFractal, renderSAR } from './markers/pointMarkers.ts'
import { renderNineTurn } from './markers/renderNineTurn.ts'
import { renderPivotPoints } from './markers/renderPivotPoints.ts'
import { renderZigZag } from './markers/renderZigZag.ts'
import type { OverlayLook } from './Overlay.ts'

/**
 * The arguments name the keys under which an indicator stores its series. Types listed with the
 * same constant share one look object, so a change to it reaches them all.
 */
const bandWithMiddle = bandOverlay({ upper: 'upper', middle: 'middle', lower: 'lower' })
/**
 * The same band for indicators that store the middle series as `mid`; a type listed with the wrong
 * one would ask for a key its values lack.
 */
const bandWithMid = bandOverlay({ upper: 'upper', middle: 'mid', lower: 'lower' })

/** The types that are more than a line for each series. */
export const overlayDispatch: ReadonlyMap<string, OverlayLook> = new Map([
  ['BOLL', bandWithMiddle],
  ['KELTNER', bandWithMiddle],
  ['DONCHIAN', bandWithMiddle],
  ['PRICECHANNEL', bandWithMid],
  ['STARC', bandWithMid],
  ['STDERRBANDS', bandWithMid],
  ['LINEARREG', bandWithMid],
  ['ENVELOPE', bandOverlay({ upper: 'upper', lower: 'lower' })],
  ['OPENRANGE', bandOverlay({ upper: 'orHigh', lower: 'orLow' })],
  ['CHANDEKROLL', bandOverlay({ upper: 'longStop', lower: 'shortStop' })],
  ['ALLIGATOR', bandOverlay({ upper: 'jaw', middle: 'teeth', lower: 'lips' })],
  ['RANGEFILTER', bandOverlay({ upper: 'hband', middle: 'filt', lower: 'lband' })],

  ['ICHIMOKU', { fill: fillIchimokuCloud, draw: renderICHIMOKU }],
  ['SUPERTREND', { draw: renderSupertrend }],
  ['HALFTREND', { fill: fillHalfTrendChannel, draw: renderHalfTrend }],
  ['GMMA', { fill: fillGMMABands, draw: renderGMMA }],
  ['BBI', { draw: renderBBI }],
  ['HEIKIN_ASHI', { draw: renderHeikinAshi }],

  ['SAR', { draw: renderSAR }],
  ['ZIGZAG', { draw: renderZigZag }],
  ['FRACTAL', { draw: renderFractal }],
  ['PIVOT', { draw: renderPivotPoints }],
  ['NINE_TURN', { draw: renderNineTurn }],
])

/**
 * The lookup is exact, including case. An unlisted type such as `MA` gets plain lines and no fill.
 */
export function overlayLookOf(type: string): OverlayLook {
  return overlayDispatch.get(type) ?? { draw: renderPlainLines }
}
