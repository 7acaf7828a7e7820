/*
 * Holds the tuning values and the chart colours of the Dow theory analysis. One defaults object
 * gives the parameter type, the exported defaults and the fallback of the bar limit. The two
 * palettes share one shape. Their direction colours go through `editionPair`, which lets the
 * edition decide whether red or green means up, and `directionColors` then spreads such a pair
 * over segments, markers and patterns. Both palettes are built once, as the module loads.
 */
import { byEdition } from '#packages/core/markets/edition.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'

/**
 * The least bar limit that is accepted. A smaller one is not raised to 20 but replaced by the
 * default.
 */
const MIN_ANALYSIS_BARS = 20

/** The `ChangePct` fields are fractions in spite of their name: 0.08 is 8 %. */
const DEFAULTS = {
  primaryMinBars: 5,
  primaryMinChangePct: 0.08,
  secondaryMinBars: 3,
  secondaryMinChangePct: 0.04,
  minorMinBars: 2,
  minorMinChangePct: 0.015,
  volumeConfirmRatio: 1.5,
  volumeDivergeRatio: 0.7,
  analysisWindow: 120,
  /** Read it through `resolveDowAnalysisBars`. */
  maxAnalysisBars: 3000,
  maxBrokenAge: 100,
  showPrimary: true,
  showSecondary: false,
  showMinor: false,
  showSwingLabels: false,
  showTrendLines: true,
  showVolumeConfirms: false,
  show123Patterns: true,
  showPatternDetails: false,
  show2BPatterns: true,
  showStages: false,
}

export type DowTheoryParams = typeof DEFAULTS
export type DowLevel = 'primary' | 'secondary' | 'minor'

/**
 * This is the same object as `DEFAULTS`, and `Readonly` binds only the type checker. A write that
 * got past it would also change the fallback in `resolveDowAnalysisBars`.
 */
export const DOW_THEORY_DEFAULTS: Readonly<DowTheoryParams> = DEFAULTS

export function toDowSwingConfig(params: DowTheoryParams, level: DowLevel): { minSwingBars: number } {
  // The level is part of the field name, so "secondary" reads `secondaryMinBars`, 3 by default. A
  // new `DowLevel` needs a `MinBars` field of its own to compile.
  return { minSwingBars: params[`${level}MinBars`] }
}

export function resolveDowAnalysisBars(bars: unknown): number {
  // There is no upper limit and no rounding: 20 stays 20 and 5000 stays 5000, while 19 or a value
  // that is not a number gives 3000.
  return isFiniteNumber(bars) && bars >= MIN_ANALYSIS_BARS ? bars : DEFAULTS.maxAnalysisBars
}

export const DOW_THEORY_COLORS_DARK = {
  ...directionColors(
    { up: EDITION_UP_COLOR, down: EDITION_DOWN_COLOR },
    editionPair('rgba(242, 54, 69, 0.08)', 'rgba(8, 153, 129, 0.08)'),
  ),
  choppySegment: 'rgba(100, 116, 139, 0.05)',
  primaryTrendLine: 'rgba(242, 54, 69, 0.7)',
  secondaryTrendLine: 'rgba(100, 116, 139, 0.6)',
  reversalLine: 'rgba(8, 153, 129, 0.8)',
  volumeConfirmIcon: '#ee6570',
  stageAccumulation: '#6366f1',
  stageParticipation: '#a855f7',
  stageExcess: '#f59e0b',
  pattern2B: '#f59e0b',
}

/**
 * Taken from the dark palette, so a colour added there must be added to the light one before the
 * code compiles.
 */
export type DowTheoryColors = typeof DOW_THEORY_COLORS_DARK

export const DOW_THEORY_COLORS_LIGHT: DowTheoryColors = {
  ...directionColors(
    editionPair('#e21c3d', '#0a7d66'),
    editionPair('rgba(226, 28, 61, 0.1)', 'rgba(10, 125, 102, 0.1)'),
  ),
  choppySegment: 'rgba(71, 85, 105, 0.06)',
  primaryTrendLine: 'rgba(226, 28, 61, 0.75)',
  secondaryTrendLine: 'rgba(71, 85, 105, 0.65)',
  reversalLine: 'rgba(10, 125, 102, 0.85)',
  volumeConfirmIcon: '#e21c3d',
  stageAccumulation: '#4f46e5',
  stageParticipation: '#9333ea',
  stageExcess: '#d97706',
  pattern2B: '#d97706',
}

/** The index with which the trend of a stock on each board is compared. */
export const BOARD_BENCHMARK_INDEX = {
  SH_MAIN: '000300.SH',
  SZ_MAIN: '000300.SH',
  SZ_CHINEXT: '399006.SZ',
  SH_STAR: '000688.SH',
  BJ: '899050.BJ',
} as const

interface ColorPair {
  up: string
  down: string
}

/**
 * The arguments go by hue, not by direction. The "cn" edition rises in red and falls in green, and
 * "global" is the reverse, so swapping the arguments would turn every direction round.
 */
function editionPair(red: string, green: string): ColorPair {
  return byEdition({ cn: { up: red, down: green }, global: { up: green, down: red } })
}

/**
 * `tint` fills the trend segments with translucent colours, and the first pair colours markers and
 * patterns. Higher highs and higher lows count as up, lower highs and lower lows as down.
 */
export function directionColors({ up, down }: ColorPair, tint: ColorPair) {
  return {
    uptrendSegment: tint.up,
    downtrendSegment: tint.down,
    hhMarker: up,
    hlMarker: up,
    lhMarker: down,
    llMarker: down,
    bullishPattern: up,
    bearishPattern: down,
  }
}
