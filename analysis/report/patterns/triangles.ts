/*
 * Finds shapes made of a line over the highs and a line under the lows, or of a sharp move
 * followed by a pause. The rules are built once, when the module loads, and passed to
 * createFamily. They go through amongPivots, which ends early when pivots are too few.
 * betweenLines then takes the slopes of both lines and leaves the choice of shape to a small test,
 * while flag and pennant share measurePole.
 */
import { highestIn, lowestIn, meanIn } from '#packages/core/indicators/series/spans.ts'
import { pointsSlope } from '#analysis/report/series.ts'
import {
  createFamily,
  LOOKBACK,
  windowStart,
  type DetectorSeries,
  type Finding,
  type PatternRule,
  type PatternType,
} from './DetectedPattern.ts'

const FEWEST_BARS = 15
/** A line is drawn through at most so many of the newest pivots. */
const PIVOTS_OF_LINE = 4
/** Slopes for each bar, as shares of the price. A line that rises or falls by less than the first is level. */
const LEVEL_SLOPE = 0.002
/**
 * Looser than LEVEL_SLOPE, so shapes can overlap: slopes of -0.0015 above and 0.003 below pass for
 * an ascending and a symmetrical triangle at once.
 */
const CLEAR_SLOPE = 0.001
/** One line of a wedge is so many times as steep as the other at most. */
const WEDGE_RATIO = 1.5

const FLAG_BARS = 10
const POLE_MOVE = 0.03
const FLAG_HEIGHT = 0.5
const PENNANT_RANGE = 0.7

const RECTANGLE_BARS = 30
const FEWEST_RECTANGLE_BARS = 15
const EDGE_DISTANCE = 0.02
const FEWEST_HEIGHT = 0.02

/**
 * Both slopes of a falling wedge are negative, which turns its ratio test round: with -0.003
 * above, the limit is -0.0045, so a lower line of -0.004 passes and one of -0.005 doesn't.
 */
export const detectTrianglePatterns = createFamily(
  {
    ascending_triangle: betweenLines((upper, lower) => Math.abs(upper) < LEVEL_SLOPE && lower > LEVEL_SLOPE, {
      confidence: 70,
      key: 'analysisData.detector.priceAscendingTriangle',
    }),
    descending_triangle: betweenLines((upper, lower) => upper < -LEVEL_SLOPE && Math.abs(lower) < LEVEL_SLOPE, {
      confidence: 70,
      key: 'analysisData.detector.priceDescendingTriangle',
    }),
    symmetrical_triangle: betweenLines((upper, lower) => upper < -CLEAR_SLOPE && lower > CLEAR_SLOPE, {
      confidence: 65,
      key: 'analysisData.detector.priceSymmetricalTriangle',
    }),
    rising_wedge: betweenLines(
      (upper, lower) => upper > CLEAR_SLOPE && lower > CLEAR_SLOPE && upper < WEDGE_RATIO * lower,
      { confidence: 65, key: 'analysisData.detector.priceRisingWedge' },
    ),
    falling_wedge: betweenLines(
      (upper, lower) => upper < -CLEAR_SLOPE && lower < -CLEAR_SLOPE && lower > WEDGE_RATIO * upper,
      { confidence: 65, key: 'analysisData.detector.priceFallingWedge' },
    ),
    flag: amongPivots(({ bars }) => {
      const { move, relativeMove, poleStart, flagStart } = measurePole(bars)
      const height = highestIn(bars.high, flagStart, bars.length) - lowestIn(bars.low, flagStart, bars.length)
      // The pause must be small beside the pole. After a rise from 100 to 106 the pole is 6%, so
      // the height has to be below 3% of 106, which is 3.18.
      if (relativeMove <= POLE_MOVE || height / bars.close[flagStart]! >= FLAG_HEIGHT * relativeMove) return []
      const key = move > 0 ? 'analysisData.detector.priceFlagUp' : 'analysisData.detector.priceFlagDown'
      return [{ ...atEnd(bars), startPosition: poleStart, type: typeOf(move), confidence: 65, message: { key } }]
    }),
    pennant: amongPivots(({ bars }) => {
      const { move, relativeMove, poleStart, flagStart } = measurePole(bars)
      const rangeAt = (index: number) => bars.high[index]! - bars.low[index]!
      // Only two bars are compared: if the one at flagStart spans 4, the last must span less than
      // 2.8.
      if (relativeMove <= POLE_MOVE || rangeAt(bars.length - 1) >= PENNANT_RANGE * rangeAt(flagStart)) return []
      const message = { key: 'analysisData.detector.pricePennant' }
      return [{ ...atEnd(bars), startPosition: poleStart, type: typeOf(move), confidence: 65, message }]
    }),
    rectangle: amongPivots(({ bars: { length, high, low } }) => {
      const first = length - Math.min(RECTANGLE_BARS, length - windowStart(length, LOOKBACK))
      if (length - first < FEWEST_RECTANGLE_BARS) return []
      const [top, bottom] = [highestIn(high, first, length), lowestIn(low, first, length)]
      const [meanHigh, meanLow] = [meanIn(high, first, length), meanIn(low, first, length)]
      // One spike can spoil an edge: with a mean high of 100, the top must stay below 102.
      const isEven = (top - meanHigh) / meanHigh < EDGE_DISTANCE && (meanLow - bottom) / meanLow < EDGE_DISTANCE
      if (!isEven || (top - bottom) / bottom <= FEWEST_HEIGHT) return []
      const message = { key: 'analysisData.detector.priceRectangle', prices: { low: bottom, high: top } }
      return [{ position: length - 1, startPosition: first, confidence: 60, message }]
    }),
  },
  FEWEST_BARS,
)

/** A shape needs a line above and one below, so all of them need two pivots on each side. */
function amongPivots(find: (series: DetectorSeries) => Finding[]): PatternRule {
  return (series) => (series.narrow.peaks.length < 2 || series.narrow.troughs.length < 2 ? [] : find(series))
}

/** The test gets the slopes of the upper and the lower line, as shares of the price. */
function betweenLines(
  isShape: (upper: number, lower: number) => boolean,
  { confidence, key }: { confidence: number; key: string },
): PatternRule {
  return amongPivots(({ bars, narrow }) => {
    const [peaks, troughs] = [narrow.peaks.slice(-PIVOTS_OF_LINE), narrow.troughs.slice(-PIVOTS_OF_LINE)]
    // Dividing by the last close lets the same limits fit any price: a line that gains 0.3 a bar
    // at a price of 100 has a slope of 0.003.
    const price = bars.close[bars.length - 1]!
    if (!isShape(pointsSlope(peaks, bars.high) / price, pointsSlope(troughs, bars.low) / price)) return []
    return [{ ...atEnd(bars), startPosition: Math.min(peaks[0]!, troughs[0]!), confidence, message: { key } }]
  })
}

/** The straight move before the last ten bars. */
function measurePole({ length, close }: DetectorSeries['bars']) {
  // With 15 bars the flag starts at index 5, which leaves fewer than ten bars for the pole, so its
  // start is bounded by the window.
  const flagStart = length - FLAG_BARS
  const poleStart = Math.max(windowStart(length, LOOKBACK), flagStart - FLAG_BARS)
  const move = close[flagStart]! - close[poleStart]!
  return { move, relativeMove: Math.abs(move) / close[poleStart]!, poleStart, flagStart }
}

function atEnd({ length }: DetectorSeries['bars']): { position: number } {
  return { position: length - 1 }
}

/**
 * A move of 0 would be bearish, but both callers have dropped moves of 3% or less by then.
 */
function typeOf(move: number): PatternType {
  return move > 0 ? 'bullish' : 'bearish'
}
