// Bars that show one structure as the textbooks draw it, with noise. Prices are in units of about one ATR.
import { barsAlong, type Leg } from '#analysis/barsAlong.testing.ts'
import type { PatternId } from '#packages/core/analysis/patternVocabulary.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

export const SIZES = {
  small: { length: 1, height: 1 },
  medium: { length: 1.5, height: 1.35 },
  large: { length: 2.2, height: 1.8 },
}

/** A slow fall that lets the ATR settle, and ends in the low from which every outline starts. */
const LEAD_IN_BARS = 30
const LEAD_IN_FALL = 5

interface Outline {
  top: PatternId
  /** The same outline upside down. */
  bottom?: PatternId
  legs: Leg[]
  /** For a structure whose pivots are not all at the ends of legs. */
  isSmooth?: boolean
}

/** A rise, then swings of six bars between the levels, then a run to the last level. */
const swings = (first: number, ...levels: number[]): Leg[] => [
  [16, first],
  ...levels.map((level, i): Leg => [i < levels.length - 1 ? 6 : 10, level]),
]
const arc = Array.from({ length: 8 }, (_, i): Leg => [4, 6 * (1 - ((i - 3) / 4) ** 2)])
const shelf = Array.from({ length: 14 }, (_, i): Leg => [2, 9 - 0.6 * ((i + 1) % 2)])

// oxfmt-ignore
const OUTLINES: Outline[] = [
  { top: 'double_top', bottom: 'double_bottom', legs: swings(9, 5, 9, 2) },
  { top: 'triple_top', bottom: 'triple_bottom', legs: swings(9, 5, 9, 5, 9, 2) },
  { top: 'head_shoulders_top', bottom: 'head_shoulders_bottom', legs: swings(9, 6, 11.5, 6, 9, 3) },
  { top: 'rectangle', legs: swings(9, 5, 9, 5, 9, 5, 9, 5, 12) },
  { top: 'ascending_triangle', bottom: 'descending_triangle', legs: swings(10, 4, 10, 5.8, 10, 7.6, 14) },
  { top: 'symmetrical_triangle', legs: swings(12, 5, 11, 6, 10, 7, 14) },
  { top: 'rising_wedge', bottom: 'falling_wedge', legs: [[8, 7], [6, 3], [6, 8.5], [6, 6], [6, 10], [4, 8.2], [4, 11], [10, 4]] },
  { top: 'ascending_channel', bottom: 'descending_channel', legs: [[7, 5], [6, 2], [7, 7], [6, 4], [7, 9], [6, 6], [7, 11], [12, 3]] },
  { top: 'bull_flag', bottom: 'bear_flag', legs: [[6, 9], [7, 7.4], [4, 12]] },
  { top: 'box', legs: [[8, 9], ...shelf, [6, 13]], isSmooth: true },
  { top: 'rounding_top', bottom: 'rounding_bottom', legs: [...arc, [4, -2.5]], isSmooth: true },
  { top: 'spike_top', bottom: 'spike_bottom', legs: [[5, 8], [5, 0], [4, -1]], isSmooth: true },
]

interface DrawnStructure {
  bars: BarColumns
  /** The times of the bars at which the outline starts and turns. Empty where it has no such corners. */
  corners: number[]
}

export function drawStructure(pattern: PatternId, size: keyof typeof SIZES, seed: number): DrawnStructure {
  const { top, legs, isSmooth } = OUTLINES.find((outline) => [outline.top, outline.bottom].includes(pattern))!
  const { length, height } = SIZES[size]
  const sign = pattern === top ? 1 : -1
  const sized: Leg[] = [[LEAD_IN_BARS, 0], ...legs.map(([n, to]): Leg => [Math.round(n * length), sign * to * height])]
  const bars = barsAlong(sign * LEAD_IN_FALL, sized, seed)
  let index = 0
  return { bars, corners: isSmooth ? [] : sized.map(([count]) => bars.time[(index += count)]!) }
}
