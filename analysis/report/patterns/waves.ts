/*
 * Counts waves on the pivots of the closes and reports those whose order and size fit a known
 * shape. The rules start from a pivot and walk on with firstAfter, which passes undefined along,
 * so a missing wave can be caught by one check at the end of the chain. Both corrections begin at
 * the peak that findTop picks, and the reversals are searched for at tops and bottoms separately.
 * The walk relies on pivot lists that run from old to new.
 */
import { highestIn } from '#packages/core/indicators/series/spans.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import type { Phrase } from '#analysis/report/reportTexts.ts'
import { createFamily, type DetectorSeries, type Finding } from './DetectedPattern.ts'

const FEWEST_BARS = 15
/** The two falling legs of an ABCD differ by less than this share. */
const LEG_TOLERANCE = 0.2
/** How much of the first falling leg the second wave of a correction takes back. */
const RETRACEMENT = { least: 0.3, most: 0.85 }
/** A correction that began earlier is over, or a new trend. */
const CORRECTION_BARS = 40

/** Waves are counted on closes. */
export const detectWavePatterns = createFamily(
  {
    abcd_pattern(series) {
      const { peaks, troughs, closeAt } = readWaves(series)
      const findings: Finding[] = []
      for (let i = 1; i < peaks.length; i++) {
        const [a, c] = [peaks[i - 1]!, peaks[i]!]
        // The nearest trough between the peaks is taken, not the lowest.
        const b = firstAfter(troughs, a, c)
        const d = firstAfter(troughs, c)
        if (b === undefined || d === undefined) continue
        const [ab, cd] = [closeAt(a) - closeAt(b), closeAt(c) - closeAt(d)]
        // The difference is a share of the first leg. Closes of 110, 100, 107 and 98 give legs of
        // 10 and 9, which differ by 0.1 and pass.
        if (ab <= 0 || cd <= 0 || Math.abs(ab - cd) / ab >= LEG_TOLERANCE) continue
        const message = { key: 'analysisData.detector.waveAbcd', prices: { ab, cd } }
        findings.push({ position: d, startPosition: a, confidence: 70, message })
      }
      return findings
    },

    elliott_impulse(series) {
      const { peaks, troughs, closeAt, last } = readWaves(series)
      if (troughs.length < 3 || peaks.length < 2) return []
      const start = troughs.at(-3)!
      // The bound makes sure that a peak lies between the third and the second trough from the
      // end. The search from there then leads to the last trough as the fourth point.
      const first = firstAfter(peaks, start, troughs.at(-2)!)
      const second = firstAfter(troughs, first)
      const third = firstAfter(peaks, second)
      const fourth = firstAfter(troughs, third)
      if (first === undefined || second === undefined || third === undefined || fourth === undefined) return []
      // The second point must hold above the start, the third must pass the first, and the fourth
      // may touch the first but not fall below it.
      const isImpulse =
        closeAt(second) > closeAt(start) && closeAt(third) > closeAt(first) && closeAt(fourth) >= closeAt(first)
      const w1 = closeAt(first) - closeAt(start)
      const w3 = closeAt(third) - closeAt(second)
      // The fifth wave runs to the last close, not to a peak, so it may still be growing. Closes
      // of 100, 110, 105, 125, 115 and now 122 give waves of 10, 20 and 7.
      const w5 = closeAt(last) - closeAt(fourth)
      const isThirdShortest = w3 < w1 && w3 < w5
      if (!isImpulse || isThirdShortest || w5 <= 0) return []
      const message = { key: 'analysisData.detector.waveImpulse', prices: { w1, w3, w5 } }
      return [{ position: last, startPosition: start, confidence: 70, message }]
    },

    one_two_three_reversal(series) {
      return [...findReversalAtTop(series), ...findReversalAtBottom(series)]
    },

    abc_correction(series) {
      const { peaks, troughs, closeAt } = readWaves(series)
      // The top must come before the last two troughs, so that the first fall and the end of the
      // correction are different troughs.
      const top = findTop(series, (peak) => troughs.length > 1 && peak < troughs.at(-2)!)
      const a = firstAfter(troughs, top)
      const c = troughs.at(-1)
      const b = firstAfter(peaks, a, c)
      if (top === undefined || a === undefined || b === undefined || c === undefined) return []
      // The rebound must stay below the top, while the last trough may equal the first. Closes of
      // 120, 110, 116 and 105 pass.
      if (closeAt(b) >= closeAt(top) || closeAt(c) > closeAt(a)) return []
      const prices = { a: closeAt(a), b: closeAt(b), c: closeAt(c) }
      return [
        { position: c, startPosition: top, confidence: 70, message: { key: 'analysisData.detector.waveAbc', prices } },
      ]
    },

    elliott_correction(series) {
      const { peaks, troughs, closeAt, last } = readWaves(series)
      // Here a trough and one more peak after the top are enough, because the last leg may still
      // be running.
      const top = findTop(series, (peak) => firstAfter(peaks, firstAfter(troughs, peak)) !== undefined)
      const a = firstAfter(troughs, top)
      const b = firstAfter(peaks, a)
      if (top === undefined || a === undefined || b === undefined || closeAt(b) >= closeAt(top)) return []
      const fall = closeAt(top) - closeAt(a)
      // With a top of 120, a trough of 100 and a rebound to 112, 12 of 20 are taken back: 0.6,
      // shown as 60. A fall of 0 would spoil the division, but the next line drops it before the
      // result is used.
      const retracement = (closeAt(b) - closeAt(a)) / fall
      if (fall <= 0 || retracement < RETRACEMENT.least || retracement > RETRACEMENT.most) return []
      const c = firstAfter(troughs, b)
      const values = { b: formatFixed(retracement * 100, 0) }
      const message: Phrase =
        c === undefined
          ? { key: 'analysisData.detector.waveAbcRunning', prices: { a: fall }, values }
          : { key: 'analysisData.detector.waveAbcDone', prices: { a: fall, c: closeAt(b) - closeAt(c) }, values }
      return [{ position: last, startPosition: top, confidence: c === undefined ? 60 : 70, message }]
    },
  },
  FEWEST_BARS,
)

/** A lower top, and then a close below the trough before it. */
function findReversalAtTop(series: DetectorSeries): Finding[] {
  const { peaks, troughs, closeAt, last } = readWaves(series)
  const first = peaks.at(-2)
  const trough = firstAfter(troughs, first)
  const lowerTop = firstAfter(peaks, trough)
  if (first === undefined || trough === undefined || lowerTop === undefined || closeAt(lowerTop) >= closeAt(first)) {
    return []
  }
  // Without this close the shape is still reported, as forming, with less confidence and placed at
  // the lower top.
  const isConfirmed = closeAt(last) < closeAt(trough)
  const key = isConfirmed ? 'analysisData.detector.waveReversalConfirmed' : 'analysisData.detector.waveReversalForming'
  return [
    {
      position: isConfirmed ? last : lowerTop,
      startPosition: first,
      type: 'bearish',
      confidence: isConfirmed ? 75 : 60,
      message: { key, prices: { price: closeAt(trough) } },
    },
  ]
}

/**
 * The mirror of the search at the top, except that it reports nothing until the last close is
 * above the peak between the two troughs.
 */
function findReversalAtBottom(series: DetectorSeries): Finding[] {
  const { peaks, troughs, closeAt, last } = readWaves(series)
  const first = troughs.at(-2)
  const peak = firstAfter(peaks, first)
  const higherBottom = firstAfter(troughs, peak)
  if (first === undefined || peak === undefined || higherBottom === undefined) return []
  if (closeAt(higherBottom) <= closeAt(first) || closeAt(last) <= closeAt(peak)) return []
  const message = { key: 'analysisData.detector.waveBottomReversalConfirmed', prices: { price: closeAt(peak) } }
  return [{ position: last, startPosition: first, type: 'bullish', confidence: 75, message }]
}

function readWaves({ bars, closing: { peaks, troughs } }: DetectorSeries) {
  return { peaks, troughs, closeAt: (index: number) => bars.close[index]!, last: bars.length - 1 }
}

/** The top from which a correction falls: the highest close of recent time, if the waves after it are there already. */
function findTop({ bars, closing }: DetectorSeries, hasRoom: (peak: number) => boolean): number | undefined {
  const first = bars.length - CORRECTION_BARS
  // When the highest close isn't a pivot, as when the last bar sets a new high, no peak matches
  // and there is no correction to report.
  const highest = highestIn(bars.close, first, bars.length)
  return closing.peaks.find((peak) => peak >= first && bars.close[peak] === highest && hasRoom(peak))
}

/** The first pivot between the two bars. Undefined when there is none, or no bar to begin at. */
function firstAfter(pivots: readonly number[], after: number | undefined, before = Infinity): number | undefined {
  // Both bounds are exclusive, and an undefined upper bound means no bound, as the default
  // applies.
  return after === undefined ? undefined : pivots.find((pivot) => pivot > after && pivot < before)
}
