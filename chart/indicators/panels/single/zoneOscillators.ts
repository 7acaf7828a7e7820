/*
 * Picks the series for several bounded oscillators and hands them, with their zones, to one shared
 * renderer. Most need just a main line and a signal line, which go through the same helper so that
 * their pens match. A missing main series leaves the panel undrawn, while a missing signal is
 * passed on as undefined.
 */
import { renderZoneOscillatorBase, type Zones } from '#chart/indicators/panels/families/oscillators.ts'
import type { Panel } from '#chart/indicators/panels/Panel.ts'
import { MAIN_PEN, SIGNAL_PEN, styledLines, type PanelLine } from '#chart/indicators/panels/primitives/lines.ts'
import type { Series } from '#chart/indicators/strokes/seriesValues.ts'

const WAVE_TREND_LEVEL = 60

/**
 * `min` and `max` give the range, `upper` and `lower` the zone edges. `satisfies` checks the rows
 * against `Zones` without losing their exact keys.
 */
const ZONES = {
  stochastic: { min: 0, max: 100, upper: 80, lower: 20, levels: [80, 50, 20], ...zoneFills(0.06) },
  woodies: { min: -200, max: 200, upper: 100, lower: -100, levels: [200, 100, 0, -100, -200], ...zoneFills(0.15) },
  qqe: { min: 0, max: 100, upper: 70, lower: 30, levels: [70, 50, 30], ...zoneFills(0.12) },
  percentB: { min: 0, max: 1, upper: 0.8, lower: 0.2, levels: [1, 0.8, 0.5, 0.2, 0], ...zoneFills(0.15) },
} satisfies Record<string, Zones>

/** Draws any of the stochastics, whether its series are named in upper or lower case. */
export function renderSTOCH(panel: Panel): void {
  const { K, k, D, d } = panel.values
  // Main and signal fall back separately, and `??` does so only when the upper-case series is
  // absent.
  const main = K ?? k
  if (main) renderZoneOscillatorBase(panel, lineWithSignal(panel, main, D ?? d), ZONES.stochastic)
}

/** Its zones begin at two of its parameters. It keeps its range when a line is hidden. */
export function renderWAVETREND(panel: Panel): void {
  const { wt1, wt2 } = panel.values
  const upper = panel.style.subNumberParam('obLevel', WAVE_TREND_LEVEL)
  const lower = panel.style.subNumberParam('osLevel', -WAVE_TREND_LEVEL)
  // Here the range ends where the zones begin: with the defaults it runs from -60 to 60, with
  // levels at 60, 0 and -60. Both series are also passed separately, apart from the styled lines,
  // which is what keeps the range independent of a hidden line.
  const zones = { min: lower, max: upper, upper, lower, levels: [upper, 0, lower], ...zoneFills(0.06) }
  if (wt1) renderZoneOscillatorBase(panel, lineWithSignal(panel, wt1, wt2), zones, [wt1, wt2])
}

export function renderWOODIES(panel: Panel): void {
  const { cci, turboCCI } = panel.values
  if (cci) renderZoneOscillatorBase(panel, lineWithSignal(panel, cci, turboCCI), ZONES.woodies)
}

export function renderQQE(panel: Panel): void {
  const { qqeLine, qqeUpper } = panel.values
  if (qqeLine) renderZoneOscillatorBase(panel, lineWithSignal(panel, qqeLine, qqeUpper), ZONES.qqe)
}

export function renderBBP(panel: Panel): void {
  const { bbp } = panel.values
  if (!bbp) return
  // The colour must follow the spread, or the one in `MAIN_PEN` would win.
  const lines = styledLines(panel, [{ values: bbp, pen: { ...MAIN_PEN, color: '#4caf50' } }])
  renderZoneOscillatorBase(panel, lines, ZONES.percentB)
}

/**
 * The main line comes first in the list, so index 0 is the main line and index 1 the signal in
 * whatever `styledLines` reads by position.
 */
function lineWithSignal(panel: Panel, main: Series, signal: Series | undefined): PanelLine[] {
  return styledLines(panel, [
    { values: main, pen: MAIN_PEN },
    { values: signal, pen: SIGNAL_PEN },
  ])
}

/**
 * The hues are fixed, red above and teal below; callers vary just the strength.
 */
function zoneFills(alpha: number) {
  return { upperFill: `rgba(239, 83, 80, ${alpha})`, lowerFill: `rgba(38, 166, 154, ${alpha})` }
}
