import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { createFamily, type PatternRule } from './DetectedPattern.ts'

const FEWEST_BARS = 30
const TOLERANCE = 0.05

/** The last five turns of the closes, X to D, by the lengths between them as shares of the leg from X to A. */
interface Ratios {
  ab: number
  /** Of the leg from A to B instead. */
  bc: number
  /** From A to D, on the side of A where X lies. Negative on the other side. */
  ad: number
  xc: number
}

export const detectHarmonicPatterns = createFamily(
  {
    gartley: harmonic('analysisData.detector.harmonicGartley', {
      fits: ({ ab, bc, ad }) => isNear(ab, 0.618) && isBetween(bc, 0.382, 0.886) && isNear(ad, 0.786),
    }),
    butterfly: harmonic('analysisData.detector.harmonicButterfly', {
      fits: ({ ab, ad }) => isNear(ab, 0.786) && isBetween(ad, 1.272, 1.618),
    }),
    crab: harmonic('analysisData.detector.harmonicCrab', {
      fits: ({ ab, ad }) => isBetween(ab, 0.382, 0.618) && isNear(ad, 1.618, 1.5 * TOLERANCE),
      confidence: 70,
    }),
    bat: harmonic('analysisData.detector.harmonicBat', {
      fits: ({ ab, ad }) => isBetween(ab, 0.382, 0.5) && isNear(ad, 0.886),
    }),
    shark: harmonic('analysisData.detector.harmonicShark', {
      fits: ({ ab, xc }) => isBetween(ab, 0.382, 0.886) && isBetween(xc, 1.13, 1.618),
      confidence: 65,
      endsAtC: true,
    }),
  },
  FEWEST_BARS,
)

function harmonic(
  key: string,
  {
    fits,
    confidence = 75,
    endsAtC = false,
  }: { fits: (ratios: Ratios) => boolean; confidence?: number; endsAtC?: boolean },
): PatternRule {
  return ({ bars, closing, turns }) => {
    const ratios = turns && measure(turns.map((index) => bars.close[index]!))
    if (!turns || !ratios || !fits(ratios)) return []
    const position = turns[endsAtC ? 3 : 4]!
    const percent = (ratio: number) => formatFixed(ratio * 100, 0)
    const values = { ab: percent(ratios.ab), d: percent(endsAtC ? ratios.xc : ratios.ad) }
    // Price is expected to turn where the pattern ends.
    const type = closing.troughs.includes(position) ? 'bullish' : 'bearish'
    return [{ position, startPosition: turns[0]!, type, confidence, message: { key, values } }]
  }
}

function measure(prices: number[]): Ratios | undefined {
  const [x, a, b, c, d] = prices as [number, number, number, number, number]
  const [xa, ab] = [Math.abs(a - x), Math.abs(b - a)]
  if (xa === 0 || ab === 0) return undefined
  return { ab: ab / xa, bc: Math.abs(c - b) / ab, ad: (a - d) / (a - x), xc: Math.abs(c - x) / xa }
}

function isNear(ratio: number, wanted: number, tolerance = TOLERANCE): boolean {
  return Math.abs(ratio - wanted) < tolerance
}

function isBetween(ratio: number, least: number, most: number): boolean {
  return ratio >= least - TOLERANCE && ratio <= most + TOLERANCE
}
