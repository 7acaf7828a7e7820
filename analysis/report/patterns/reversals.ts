/*
 * Finds reversal formations at tops and bottoms with one set of rules. `onTops` and `onBottoms`
 * describe a side of the market, with its swings, outer prices and sign, and the rules multiply
 * price differences by that sign, so each comparison is written once, for tops. Head and shoulders
 * and pairs look for a neckline break, which raises the confidence and moves the finding to the
 * breaking bar. Triples need no break, and rounding reads the latest closes instead of the swings.
 */
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { firstIndexIn, highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { seriesSlope } from '#analysis/report/series.ts'
import { createFamily, windowStart, type DetectorSeries, type Finding, type PatternRule } from './DetectedPattern.ts'

const FEWEST_BARS = 20
/** A formation is confirmed when a close breaks its neckline within so many bars after its last extreme. */
const CONFIRMING_BARS = 3

/**
 * Share of the head's price: with a head at 110 the shoulders must lie less than 5.5 apart.
 */
const SHOULDER_TOLERANCE = 0.05
/**
 * Holds on each side of the head.
 */
const FEWEST_BARS_TO_HEAD = 5
/**
 * In a pair it limits the distance between the two, as a share of the first; in a triple, the
 * distance of each from their mean.
 */
const EXTREME_TOLERANCE = 0.03
const FEWEST_BARS_BETWEEN = 8
/** The second extreme of a pair is weaker when it trades at most so many times the first one's volume. */
const FADING_VOLUME = 1.1

const ROUNDING_LOOKBACK = 120
const ROUNDING_BARS = 40
/**
 * For each bar, as a share of the first close: closes that start at 200 must gain or lose more
 * than 0.2 a bar.
 */
const ROUNDING_SLOPE = 0.001
/**
 * Share of the range between the lowest and the highest close.
 */
const NEAR_END = 0.1
const FEWEST_CLOSES_NEAR_END = 3

const TEXTS = {
  top: {
    headForming: 'analysisData.detector.priceHsTopForming',
    headConfirmed: 'analysisData.detector.priceHsTopConfirmed',
    pairForming: 'analysisData.detector.priceDoubleTopForming',
    pairConfirmed: 'analysisData.detector.priceDoubleTopConfirmed',
    pairConfirmedByVolume: 'analysisData.detector.priceDoubleTopConfirmedVolume',
    triple: 'analysisData.detector.priceTripleTop',
    rounding: 'analysisData.detector.priceRoundingTop',
  },
  bottom: {
    headForming: 'analysisData.detector.priceHsBottomForming',
    headConfirmed: 'analysisData.detector.priceHsBottomConfirmed',
    pairForming: 'analysisData.detector.priceDoubleBottomForming',
    pairConfirmed: 'analysisData.detector.priceDoubleBottomConfirmed',
    pairConfirmedByVolume: 'analysisData.detector.priceDoubleBottomConfirmedVolume',
    triple: 'analysisData.detector.priceTripleBottom',
    rounding: 'analysisData.detector.priceRoundingBottom',
  },
}

/** One rule finds tops and, upside down, bottoms. */
interface Side {
  /** 1 for tops. */
  sign: 1 | -1
  texts: (typeof TEXTS)['top']
  /**
   * Bar indexes, oldest first. The rules subtract neighbours to get the bars between them.
   */
  extremes: readonly number[]
  /** The prices of the extremes. */
  outer: Column
  /** How far price went back between two bars. */
  innermost: (first: number, last: number) => number
}

type SideRule = (series: DetectorSeries, side: Side) => Finding[]

export const detectReversalPatterns = createFamily(
  {
    head_shoulders_top: onTops(findHeadAndShoulders),
    head_shoulders_bottom: onBottoms(findHeadAndShoulders),
    double_top: onTops(findPairs),
    double_bottom: onBottoms(findPairs),
    triple_top: onTops(findTriples),
    triple_bottom: onBottoms(findTriples),
    rounding_top: onTops(findRounding),
    rounding_bottom: onBottoms(findRounding),
  },
  FEWEST_BARS,
)

function onTops(find: SideRule): PatternRule {
  return (series) => {
    const { bars, swings } = series
    const innermost = (first: number, last: number) => lowestIn(bars.low, first, last)
    return find(series, { sign: 1, texts: TEXTS.top, extremes: swings.peaks, outer: bars.high, innermost })
  }
}

/**
 * The mirror of `onTops`: lows are the outer prices, and the way back is measured by the highest
 * high.
 */
function onBottoms(find: SideRule): PatternRule {
  return (series) => {
    const { bars, swings } = series
    const innermost = (first: number, last: number) => highestIn(bars.high, first, last)
    return find(series, { sign: -1, texts: TEXTS.bottom, extremes: swings.troughs, outer: bars.low, innermost })
  }
}

function findHeadAndShoulders(series: DetectorSeries, side: Side): Finding[] {
  const { sign, texts, extremes, outer, innermost } = side
  const findings: Finding[] = []
  for (let i = 2; i < extremes.length; i++) {
    const [left, head, right] = [extremes[i - 2]!, extremes[i - 1]!, extremes[i]!]
    // With the sign -1 a low of 90 between lows of 95 gives 5 on both sides and passes as a head.
    // An equal shoulder gives 0 and fails.
    const isHead = sign * (outer[head]! - outer[left]!) > 0 && sign * (outer[head]! - outer[right]!) > 0
    const isEven = Math.abs(outer[left]! - outer[right]!) / outer[head]! < SHOULDER_TOLERANCE
    if (!isHead || !isEven || head - left < FEWEST_BARS_TO_HEAD || right - head < FEWEST_BARS_TO_HEAD) continue
    const necks = [innermost(left, head), innermost(head, right)] as const
    // Takes the pullback that lies nearer to the head: for a top with lows of 95 and 97 it is 97,
    // so a close at 96 already breaks it.
    const neckline = sign === 1 ? Math.max(...necks) : Math.min(...necks)
    const brokenAt = findBreak(series, side, right, neckline)
    const isBroken = brokenAt !== undefined
    // Without a break the formation is still reported, at its right shoulder and with less
    // confidence.
    findings.push({
      position: brokenAt ?? right,
      startPosition: left,
      confidence: isBroken ? 85 : 65,
      message: { key: isBroken ? texts.headConfirmed : texts.headForming, prices: { price: neckline } },
    })
  }
  return findings
}

/**
 * Judges each two neighbouring extremes by themselves, so three even tops can give two overlapping
 * pairs.
 */
function findPairs(series: DetectorSeries, side: Side): Finding[] {
  const { sign, texts, extremes, outer, innermost } = side
  const { volume } = series.bars
  const findings: Finding[] = []
  for (let i = 1; i < extremes.length; i++) {
    const [first, second] = [extremes[i - 1]!, extremes[i]!]
    // Against a first top of 100, one at 102 passes and one at 103 is refused.
    const gap = Math.abs(outer[first]! - outer[second]!) / outer[first]!
    if (second - first < FEWEST_BARS_BETWEEN || gap >= EXTREME_TOLERANCE) continue
    const neckline = innermost(first, second)
    // Bars without volume confirm nothing by it.
    const isFading = volume[first]! > 0 && volume[second]! <= FADING_VOLUME * volume[first]!
    const brokenAt = findBreak(series, side, second, neckline)
    const found = { position: brokenAt ?? second, startPosition: first }
    if (brokenAt === undefined) {
      const [from, to] = [outer[first]!, outer[second]!]
      const prices: Record<string, number> =
        sign === 1 ? { high1: from, high2: to, neckline } : { low1: from, low2: to, neckline }
      findings.push({ ...found, confidence: isFading ? 70 : 60, message: { key: texts.pairForming, prices } })
    } else {
      const key = isFading ? texts.pairConfirmedByVolume : texts.pairConfirmed
      findings.push({ ...found, confidence: isFading ? 85 : 75, message: { key, prices: { price: neckline } } })
    }
  }
  return findings
}

function findTriples(_: DetectorSeries, { texts, extremes, outer }: Side): Finding[] {
  const findings: Finding[] = []
  for (let i = 2; i < extremes.length; i++) {
    const group = extremes.slice(i - 2, i + 1)
    const [first, second, third] = group as [number, number, number]
    if (second - first < FEWEST_BARS_BETWEEN || third - second < FEWEST_BARS_BETWEEN) continue
    // Measuring from the mean lets the outer two differ by more than a pair may: 100, 102 and 104
    // each lie within 2 percent of 102.
    const mean = (outer[first]! + outer[second]! + outer[third]!) / 3
    if (group.some((index) => Math.abs(outer[index]! - mean) / mean >= EXTREME_TOLERANCE)) continue
    const message = { key: texts.triple, prices: { price: mean } }
    findings.push({ position: third, startPosition: first, confidence: 80, message })
  }
  return findings
}

function findRounding({ bars }: DetectorSeries, { sign, texts }: Side): Finding[] {
  // At most 40 bars, fewer when the series or the lookback window is shorter. An odd span gives
  // its extra bar to the second half.
  const span = Math.min(ROUNDING_BARS, bars.length - windowStart(bars.length, ROUNDING_LOOKBACK))
  const closes = bars.close.subarray(-span)
  const half = Math.floor(span / 2)
  const steepness = ROUNDING_SLOPE * closes[0]!
  // A top has to rise in its first half and fall in its second, a bottom the reverse, both faster
  // than the limit.
  const isRound =
    sign * seriesSlope(closes.subarray(0, half)) > steepness && sign * seriesSlope(closes.subarray(half)) < -steepness
  if (!isRound) return []
  const [lowest, highest] = [lowestIn(closes, 0, span), highestIn(closes, 0, span)]
  const end = sign === 1 ? highest : lowest
  // Tells a rounded turn from a single spike. With closes from 100 to 110, a top needs at least
  // three of them at 109 or higher.
  const nearEnd = closes.filter((close) => Math.abs(end - close) <= NEAR_END * (highest - lowest)).length
  if (nearEnd < FEWEST_CLOSES_NEAR_END) return []
  const position = bars.length - 1
  return [{ position, startPosition: bars.length - span, confidence: 65, message: { key: texts.rounding } }]
}

/** The first bar after an extreme that closes beyond the neckline, if it comes soon. */
function findBreak({ bars }: DetectorSeries, { sign }: Side, extreme: number, neckline: number): number | undefined {
  // After an extreme at bar 30 only the closes of bars 31 to 33 count, or fewer at the end of the
  // series. A close exactly on the neckline is no break.
  const last = Math.min(extreme + CONFIRMING_BARS, bars.length - 1)
  return firstIndexIn(extreme + 1, last, (i) => sign * (bars.close[i]! - neckline) < 0)
}
