/*
 * Feeds small handmade price bars to the pattern detectors and compares what they report with
 * short strings. The detectors are taken from the built lesson catalog by lesson id, so the tests
 * also cover the link between a lesson and its detector. Bars are written as tuples, turned into
 * candles, and the findings are condensed to label, range and confidence. The tables run a second
 * time with prices scaled far down, which exposes any limit that is tied to an absolute price.
 */
import { expect, test } from 'vitest'
import type { DetectorCandle, LessonDetector } from '#features/education/detection/LessonDetector.ts'
import { buildLessonCatalog } from './lessonCatalog.ts'

/**
 * The translator hands back the key itself, so the catalog can be built without any language
 * texts. It is built once, and the lookups below share it.
 */
const lessons = buildLessonCatalog((key) => key)
/** What the button of a lesson looks for. */
const detectorOf = (id: string) => lessons.find((lesson) => lesson.id === id)!.detect!

/**
 * These lookups run while the module loads. An unknown id makes find return undefined, and reading
 * detect from it throws before a single test starts. A lesson that has no detector slips through
 * here and fails only when it is called, since the exclamation marks check nothing at run time.
 */
const detectDoji = detectorOf('doji')
const detectLongCandles = detectorOf('long-candles')
const detectMarubozu = detectorOf('marubozu')
const detectSpinningTop = detectorOf('spinning-top')
const detectCounterattack = detectorOf('counterattack')
const detectDarkCloudPiercing = detectorOf('dark-cloud-cover')
const detectEngulfing = detectorOf('engulfing')
const detectHarami = detectorOf('harami')
const detectTweezers = detectorOf('tweezers')
const detectAbandonedBaby = detectorOf('abandoned-baby')
const detectShrinkingReversal = detectorOf('shrinking-reversal')
const detectSoldiersCrows = detectorOf('soldiers-crows')
const detectStars = detectorOf('stars')
const detectThreeInside = detectorOf('three-inside')
const detectThreeMethods = detectorOf('three-methods')
const detectAscendingDescendingTriangle = detectorOf('ascending-triangle')
const detectChannel = detectorOf('channels')
const detectCupHandle = detectorOf('cup-handle')
const detectFlag = detectorOf('flags')
const detectRectangle = detectorOf('rectangle')
const detectSymmetricalTriangle = detectorOf('symmetrical-triangle')
const detectWedge = detectorOf('wedges')
const detectDiamond = detectorOf('diamond')
const detectDoubleTop = detectorOf('double-top')
const detectHeadShouldersTop = detectorOf('head-shoulders')
const detectIslandReversal = detectorOf('island')
const detectRoundingTurn = detectorOf('rounding')
const detectTripleTop = detectorOf('triple-top')
const detectVBottom = detectorOf('v-reversal')
const detectBreakOfStructure = detectorOf('break-of-structure')
const detectChangeOfCharacter = detectorOf('change-of-character')
const detectEqualHighsLows = detectorOf('liquidity-pool')
const detectFairValueGaps = detectorOf('fair-value-gap')
const detectLiquiditySweeps = detectorOf('liquidity-sweep')
const detectOrderBlocks = detectorOf('order-block')
const detectPremiumDiscount = detectorOf('premium-discount')
const detectRetracementZone = detectorOf('retracement-zone')
const detectStructureShift = detectorOf('market-structure')
const detectHeavyFallLightRebound = detectorOf('heavy-fall')
const detectHeavyRiseLightPullback = detectorOf('heavy-rise')
const detectLowVolumeBreakout = detectorOf('thin-breakout')
const detectRecordVolumeExtremes = detectorOf('record-volume')
const detectVolumeBuildUp = detectorOf('volume-build-up')
const detectVolumeTopDivergence = detectorOf('volume-divergence')

/**
 * The close comes second, before high and low, unlike the common order of open, high, low, close.
 * All four are numbers, so the compiler does not notice bars typed in the wrong order.
 */
type Bar = readonly [open: number, close: number, high: number, low: number]

/**
 * The candles carry no volume. The volume table adds it itself and uses this plain form to show
 * that its detectors stay silent without it.
 */
const candlesOf = (bars: readonly Bar[]) =>
  bars.map(([open, close, high, low]): DetectorCandle => ({ open, close, high, low }))

/** Those of a cheap coin. */
const atOtherPrices = (bars: readonly Bar[]) => bars.map((bar) => bar.map((price) => price / 2 ** 17) as unknown as Bar)

/** What a detector finds, such as "n22 0-1 90%". */
function lookAt(detect: LessonDetector, candles: readonly DetectorCandle[]): string[] {
  // The translator keeps only what follows the last dot of a key, so expectations do not depend on
  // wording. Labels repeat between groups of lessons: n22 stands in the results for three methods,
  // engulfing and order blocks alike. A label therefore identifies a pattern only together with
  // its detector.
  const found = detect(candles, (key) => key.split('.').at(-1)!)
  // Both indexes are included, so 0-1 covers two candles. The confidence is rounded to whole
  // percent, which hides smaller changes, while the order of the findings counts when the lists
  // are compared.
  return found.map(
    ({ startIndex, endIndex, confidence, label }) =>
      `${label} ${startIndex}-${endIndex} ${Math.round(confidence * 100)}%`,
  )
}

const look = (detect: LessonDetector, bars: readonly Bar[]) => lookAt(detect, candlesOf(bars))

/**
 * Nineteen like bars with a body of 1 and a range of 3. With one more they reach the twenty that
 * the long candle and premium tests need; one fewer, and the same long bar at the end yields
 * nothing.
 */
const usual = Array.from({ length: 19 }, (): Bar => [10, 11, 12, 9])

// Several rows sit exactly on a limit. For 17, 17, 20, 10 the lower shadow is 7 of 10, for 15, 14,
// 19.5, 9.5 the body is 1 of 10, and both still count. The bar without a range guards against
// dividing by zero.
test.each<{ name: string; detect: LessonDetector; bars: Bar[]; found: string[] }>([
  {
    name: 'the last of twenty',
    detect: detectLongCandles,
    bars: [...usual, [10, 20, 21, 9]],
    found: ['n31 19-19 100%'],
  },
  { name: 'nineteen bars', detect: detectLongCandles, bars: [...usual.slice(1), [10, 20, 21, 9]], found: [] },
  { name: 'equal shadows', detect: detectDoji, bars: [[10, 10, 12, 8]], found: ['n38 0-0 100%'] },
  { name: 'a lower shadow of exactly 70 %', detect: detectDoji, bars: [[17, 17, 20, 10]], found: ['n35 0-0 100%'] },
  { name: 'a body of exactly 10 %', detect: detectSpinningTop, bars: [[15, 14, 19.5, 9.5]], found: ['n39 0-0 90%'] },
  { name: 'no range', detect: detectSpinningTop, bars: [[10, 10, 10, 10]], found: [] },
  { name: 'bare at both ends', detect: detectMarubozu, bars: [[10, 20, 20, 10]], found: ['n40 0-0 100%'] },
])('one candle: $name', ({ detect, bars, found }) => {
  expect(look(detect, bars)).toEqual(found)
  // The scale divides by a power of two, which changes only the exponent of a floating point
  // number. Ratios such as 7 of 10 come out bit for bit the same, so even rows that sit on a limit
  // must give identical results.
  expect(look(detect, atOtherPrices(bars))).toEqual(found)
})

// Some rows differ from a found one in a single respect. The flat first candle opens and closes at
// 20, so it has no direction. In the gap that closes, the middle high goes from 11 to 13.5 and so
// touches the first low of 13.5, which is enough to end the pattern.
test.each<{ name: string; detect: LessonDetector; bars: Bar[]; found: string[] }>([
  {
    name: 'a morning star',
    detect: detectStars,
    bars: [
      [20, 12, 21, 11],
      [10.5, 10, 11, 9.5],
      [11, 19, 20, 10.5],
    ],
    found: ['n5 0-2 100%'],
  },
  {
    name: 'a flat first candle',
    detect: detectStars,
    bars: [
      [20, 20, 21, 11],
      [10.5, 10, 11, 9.5],
      [11, 19, 20, 10.5],
    ],
    found: [],
  },
  {
    name: 'soldiers from one open',
    detect: detectSoldiersCrows,
    bars: [
      [10, 12, 12, 10],
      [10, 13, 13, 10],
      [10, 14, 14, 10],
    ],
    found: ['n9 0-2 100%'],
  },
  {
    name: 'three inside up',
    detect: detectThreeInside,
    bars: [
      [20, 12, 20.5, 11.5],
      [13, 17, 17.5, 12.5],
      [17, 21, 21.5, 16.5],
    ],
    found: ['n15 0-2 91%'],
  },
  {
    name: 'falling three methods',
    detect: detectThreeMethods,
    bars: [
      [22, 13, 22.5, 12.5],
      [14, 16, 16.5, 13.5],
      [15.5, 17.5, 18, 15],
      [17, 19, 19.5, 16.5],
      [18, 9, 18.5, 8.5],
    ],
    found: ['n22 0-4 100%'],
  },
  {
    name: 'a baby below',
    detect: detectAbandonedBaby,
    bars: [
      [21, 14, 21.5, 13.5],
      [10, 10, 11, 9.5],
      [13, 20, 20.5, 12.5],
    ],
    found: ['n29 0-2 100%'],
  },
  {
    name: 'a gap that closes',
    detect: detectAbandonedBaby,
    bars: [
      [21, 14, 21.5, 13.5],
      [10, 10, 13.5, 9.5],
      [13, 20, 20.5, 12.5],
    ],
    found: [],
  },
  {
    name: 'a fading fall',
    detect: detectShrinkingReversal,
    bars: [
      [20, 12, 20.5, 11.5],
      [13, 11, 13.5, 10.5],
      [11.5, 10.5, 12, 10],
      [10.5, 19, 19.5, 10],
    ],
    found: ['n35 0-3 100%'],
  },
])('three and more candles: $name', ({ detect, bars, found }) => {
  expect(look(detect, bars)).toEqual(found)
  expect(look(detect, atOtherPrices(bars))).toEqual(found)
  // Without its first candle a pattern must vanish, which proves that the detector really uses
  // that candle. The fading fall, for one, has bodies of 8, 2 and 1 before the turn; with only 2
  // and 1 left, nothing is found.
  expect(look(detect, bars.slice(1))).toEqual([])
})

test('a fading fall is one turn, though it can be read from its second candle on, too', () => {
  // The falling bodies measure 8, 6, 2 and 1, then comes a rise of 8.5. Both the run from the
  // first candle and the shorter one from the second would qualify, but only the longer may be
  // reported.
  const bars: Bar[] = [
    [20, 12, 20.5, 11.5],
    [13, 7, 13.5, 6.5],
    [8, 6, 8.5, 5.5],
    [6.5, 5.5, 7, 5],
    [5.5, 14, 14.5, 5],
  ]
  expect(look(detectShrinkingReversal, bars)).toEqual(['n35 0-4 100%'])
  // The indexes count from the start of the list that is passed in, so 0-3 here are the candles 1
  // to 4 of the full list. This shows that the shorter reading is valid by itself and was left out
  // above on purpose.
  expect(look(detectShrinkingReversal, bars.slice(1))).toEqual(['n35 0-3 100%'])
})

// The engulfing rows vary the ratio of the bodies: 3 to 2 gives 90 %, 3 to 1 gives 100 %, and 3 to
// 3 gives nothing. For the dark cloud an open at 20 lies above the high of 19 and counts, while an
// open at exactly 19 does not. One pair can also yield two findings, as the tweezers with equal
// highs and equal lows do.
test.each<{ name: string; detect: LessonDetector; bars: Bar[]; found: string[] }>([
  {
    name: 'a body half as long again',
    detect: detectEngulfing,
    bars: [
      [16, 14, 17, 12],
      [13, 16, 17, 12],
    ],
    found: ['n22 0-1 90%'],
  },
  {
    name: 'equal bodies',
    detect: detectEngulfing,
    bars: [
      [16, 13, 17, 12],
      [13, 16, 17, 12],
    ],
    found: [],
  },
  {
    name: 'a bearish one after a rise',
    detect: detectEngulfing,
    bars: [
      [13, 14, 17, 12],
      [15, 12, 17, 12],
    ],
    found: ['n23 0-1 100%'],
  },
  {
    name: 'a dark cloud',
    detect: detectDarkCloudPiercing,
    bars: [
      [12, 18, 19, 11],
      [20, 14, 22, 13],
    ],
    found: ['n24 0-1 70%'],
  },
  {
    name: 'a cloud that opens at the high',
    detect: detectDarkCloudPiercing,
    bars: [
      [12, 18, 19, 11],
      [19, 14, 22, 13],
    ],
    found: [],
  },
  {
    name: 'a piercing line',
    detect: detectDarkCloudPiercing,
    bars: [
      [18, 12, 19, 11],
      [10, 16, 17, 9],
    ],
    found: ['n25 0-1 70%'],
  },
  {
    name: 'equal highs and lows',
    detect: detectTweezers,
    bars: [
      [17, 13, 19, 11],
      [13, 17, 19, 11],
    ],
    found: ['n26 0-1 65%', 'n27 0-1 65%'],
  },
  {
    name: 'a harami at the upper edge',
    detect: detectHarami,
    bars: [
      [19, 11, 21, 10],
      [13, 19, 20, 12],
    ],
    found: ['n28 0-1 60%'],
  },
  {
    name: 'a counterattack',
    detect: detectCounterattack,
    bars: [
      [17, 12, 18, 11],
      [10, 12, 14, 9],
    ],
    found: ['n32 0-1 55%'],
  },
])('two candles: $name', ({ detect, bars, found }) => {
  expect(look(detect, bars)).toEqual(found)
  expect(look(detect, atOtherPrices(bars))).toEqual(found)
  // One candle is left over, too few for a pattern of two.
  expect(look(detect, bars.slice(1))).toEqual([])
})

/** Bars along the legs between these prices, with small bodies and shadows. */
function barsAlong(prices: readonly number[], barsInLeg: number): Bar[] {
  // Dropping the first price leaves the ends of the legs, so the same index in the full list gives
  // the start of a leg. A leg includes its start but not its end, because the next leg begins
  // there and would repeat it. From 10 to 20 in five bars this makes 10, 12, 14, 16, 18.
  const course = prices.slice(1).flatMap((to, leg) => {
    const from = prices[leg]!
    return Array.from({ length: barsInLeg }, (_, step) => from + ((to - from) * step) / barsInLeg)
  })
  // The very last price belongs to no leg and is appended, so 30, 10, 30 with six bars in a leg
  // gives 13 bars. Bodies alternate between 0.1 up and 0.1 down, so no bar is flat: a price of 10
  // at an even index closes at 10.1, with a high of 10.3 and a low of 9.8.
  return [...course, prices.at(-1)!].map((price, index): Bar => {
    const close = price + (index % 2 === 0 ? 0.1 : -0.1)
    return [price, close, Math.max(price, close) + 0.2, Math.min(price, close) - 0.2]
  })
}

/**
 * A parabola around index 9.5: it starts near 9.97, reaches about 19.97 at the indexes 9 and 10,
 * and falls again symmetrically.
 */
const rounding = Array.from({ length: 20 }, (_, index) => 20 - ((index - 9.5) / 3) ** 2)
/**
 * The cup sinks from 20 to 10 and is back at 20 at index 14. The handle dips to 18.5 and ends at
 * 19.8, still below the rim.
 */
const cup = [20, 17, 14, 12, 11, 10.5, 10.2, 10, 10, 10.2, 10.5, 11, 13, 16, 20, 19.5, 19, 18.5, 19, 19.8]
/**
 * The swings widen until they span 18 to 24 and then narrow towards 20.4.
 */
const diamond = [20, 20.5, 20, 20.5, 20, 22, 19, 23, 18, 24, 19, 23, 19.5, 22.5, 20, 20.6, 20.2, 20.5, 20.3, 20.4]

// These rows list turning points, and legs says how many bars lead from one to the next. Left out,
// it is 1, and the prices become the bars directly. Only the label is given, because such a course
// may contain further patterns and ranges that the row does not want to fix.
test.each<{ name: string; detect: LessonDetector; prices: number[]; legs?: number; label: string }>([
  {
    name: 'head and shoulders',
    detect: detectHeadShouldersTop,
    prices: [10, 20, 15, 26, 15, 20, 8],
    legs: 6,
    label: 'n35',
  },
  { name: 'two tops', detect: detectDoubleTop, prices: [10, 20, 14, 20, 8], legs: 6, label: 'n36' },
  { name: 'three tops', detect: detectTripleTop, prices: [10, 20, 14, 20, 14, 20, 8], legs: 6, label: 'n38' },
  { name: 'a V', detect: detectVBottom, prices: [30, 10, 30], legs: 6, label: 'n37' },
  { name: 'a rounding top', detect: detectRoundingTurn, prices: rounding, label: 'n40' },
  { name: 'a diamond', detect: detectDiamond, prices: diamond, label: 'n43' },
  {
    name: 'an ascending triangle',
    detect: detectAscendingDescendingTriangle,
    prices: [10, 20, 12, 20, 14, 20, 16, 20, 18, 26],
    legs: 5,
    label: 'n29',
  },
  {
    name: 'a symmetrical triangle',
    detect: detectSymmetricalTriangle,
    prices: [10, 30, 12, 28, 14, 26, 16, 24, 18, 30],
    legs: 5,
    label: 'n31',
  },
  { name: 'a rising wedge', detect: detectWedge, prices: [8, 20, 12, 22, 16, 24, 20, 26, 12], legs: 5, label: 'n34' },
  {
    name: 'a rectangle',
    detect: detectRectangle,
    prices: [6, 20, 12, 20, 12, 20, 12, 20, 12, 28],
    legs: 5,
    label: 'n36',
  },
  { name: 'a cup with its handle', detect: detectCupHandle, prices: cup, label: 'n37' },
  {
    name: 'a rising channel',
    detect: detectChannel,
    prices: [10, 18, 14, 22, 18, 26, 22, 30, 26, 34, 20],
    legs: 5,
    label: 'n38',
  },
  { name: 'a structure break', detect: detectBreakOfStructure, prices: [10, 17, 14, 21], legs: 6, label: 'n28' },
  {
    name: 'a trend change',
    detect: detectChangeOfCharacter,
    prices: [10, 14, 12, 18, 15, 21, 12],
    legs: 5,
    label: 'n30',
  },
  { name: 'a deep pullback', detect: detectRetracementZone, prices: [12, 10, 22, 14, 18], legs: 5, label: 'n32' },
  {
    name: 'a structure that turns down',
    detect: detectStructureShift,
    prices: [8, 14, 11.4, 17, 14.4, 20.5, 14, 18.4, 11.6],
    legs: 4,
    label: 'n37',
  },
])('$name is found at any price', ({ detect, prices, legs = 1, label }) => {
  const bars = barsAlong(prices, legs)
  // Keeps the first word of a finding, so "n22 0-1 90%" becomes n22, and the set merges repeated
  // labels.
  const labelsOf = (given: readonly Bar[]) => new Set(look(detect, given).map((found) => found.split(' ')[0]))
  expect(labelsOf(bars)).toContain(label)
  expect(labelsOf(atOtherPrices(bars))).toContain(label)
  // An empty list and a motionless price must both give nothing, without an error. The 60 flat
  // bars outnumber the longest course above, the channel with 51, so the silence cannot come from
  // having too few bars.
  expect(look(detect, [])).toEqual([])
  expect(
    look(
      detect,
      Array.from({ length: 60 }, (): Bar => [10, 10, 10, 10]),
    ),
  ).toEqual([])
})

test('a flag drifts back from its pole, and an island lies between two gaps', () => {
  // Three bars carry the pole from 10 to 20, five drift back to 19, and the bar at index 8 breaks
  // out. The finding ends at 7, before the breakout.
  const flag: Bar[] = [
    [10, 13, 13, 10],
    [13, 16, 16, 13],
    [16, 20, 20, 16],
    [20, 19.8, 20, 19.5],
    [19.8, 19.6, 19.9, 19.3],
    [19.6, 19.4, 19.7, 19.2],
    [19.4, 19.2, 19.5, 19],
    [19.2, 19, 19.3, 18.9],
    [19, 22, 22, 19],
    [22, 24, 24, 22],
  ]
  expect(look(detectFlag, flag)).toEqual(['n32 0-7 90%'])
  // The breakout bar at index 8 is still included here, but the bar after it is gone, and that
  // alone is enough for no finding.
  expect(look(detectFlag, flag.slice(0, 9))).toEqual([])
  // The bar at index 2 has its low at 14, while the neighbours on both sides reach no higher than
  // 12. The range 2-3 runs from this bar to the one after the second gap.
  const island: Bar[] = [
    [10, 11, 11, 10],
    [11, 12, 12, 11],
    [14, 15, 15, 14],
    [12, 11, 12, 11],
    [11, 10, 11, 10],
  ]
  expect(look(detectIslandReversal, island)).toEqual(['n41 2-3 90%'])
})

/**
 * Mirrors the course at 100. High and low trade places, as the former low becomes the greatest
 * value; left in order, the high would lie below the low. Prices must stay under 200 to remain
 * positive. Distances are kept, but their share of the price is not.
 */
const upsideDown = (bars: readonly Bar[]) =>
  bars.map(([open, close, high, low]): Bar => [200 - open, 200 - close, 200 - low, 200 - high])

/** Equal lows are so by a share of the price, so those of the drawing need a higher one. */
const equalLows = (
  [
    [16.4, 13.2, 17, 12],
    [13.2, 16.6, 17.4, 12.2],
    [16.6, 13.4, 18.4, 12.1],
    [13.4, 15.6, 16.2, 12],
    [15.6, 12.8, 15.9, 11.5],
    [11.4, 9.6, 11.6, 9.2],
  ] as const
).map(([open, close, high, low]): Bar => [open + 80, close + 80, high + 80, low + 80])

/**
 * The bars at 5 and 6 share a high of 17.5. The next one reaches 19.5 but closes at 17, back below
 * that level, and two falling bars follow.
 */
const sweep: Bar[] = [
  [8, 9, 9.4, 7.6],
  [9, 10, 10.4, 8.7],
  [10, 11, 11.4, 9.7],
  [11, 13, 13.4, 10.6],
  [13, 15, 15.4, 12.7],
  [15, 17, 17.5, 14.8],
  [17, 16.2, 17.5, 15.6],
  [16.2, 17, 19.5, 15.9],
  [17, 14.6, 17.2, 14.2],
  [14.6, 12, 14.8, 11.6],
]

// The mirrored results have a column of their own, as a turned pattern usually bears another
// label. A close at 11.25 between 9 and 12 lies at three quarters and gives 50 %. The exact
// middle, 10.5, gives 0 % and keeps the label n34 in both directions.
test.each<{ name: string; detect: LessonDetector; bars: Bar[]; found: string[]; mirrored: string[] }>([
  {
    name: 'the last rising bar before a drop',
    detect: detectOrderBlocks,
    bars: [
      [22.5, 20.5, 23.2, 20],
      [20, 18, 20.5, 17.6],
      [18, 19.4, 19.8, 17.6],
      [19, 12, 19.3, 11.6],
      [12, 11, 12.4, 10.4],
    ],
    found: ['n23 2-3 100%'],
    mirrored: ['n22 2-3 100%'],
  },
  {
    name: 'bars that never meet',
    detect: detectFairValueGaps,
    bars: [
      [8.5, 9.5, 10, 8],
      [9.5, 12, 12, 9],
      [12, 12.5, 13, 11],
    ],
    found: ['n24 0-2 50%'],
    mirrored: ['n25 0-2 50%'],
  },
  {
    name: 'lows at one level',
    detect: detectEqualHighsLows,
    bars: equalLows,
    found: ['n27 0-3 80%', 'n27 1-3 60%'],
    mirrored: ['n26 0-4 100%', 'n26 1-3 60%'],
  },
  {
    name: 'a share that is suspended',
    detect: detectEqualHighsLows,
    bars: [[10, 11, 12, 9], ...Array.from({ length: 9 }, (): Bar => [11, 11, 11, 11])],
    found: [],
    mirrored: [],
  },
  {
    name: 'a sweep over two equal highs',
    detect: detectLiquiditySweeps,
    bars: sweep,
    found: ['n35 6-9 70%'],
    mirrored: ['n36 6-9 70%'],
  },
  {
    name: 'a close at three quarters of the range',
    detect: detectPremiumDiscount,
    bars: [...usual, [10, 11.25, 12, 9]],
    found: ['n33 19-19 50%'],
    mirrored: ['n34 19-19 50%'],
  },
  {
    name: 'a close in the middle of the range',
    detect: detectPremiumDiscount,
    bars: [...usual, [10, 10.5, 12, 9]],
    found: ['n34 19-19 0%'],
    mirrored: ['n34 19-19 0%'],
  },
  { name: 'nineteen bars', detect: detectPremiumDiscount, bars: usual, found: [], mirrored: [] },
  {
    name: 'no range',
    detect: detectPremiumDiscount,
    bars: Array.from({ length: 20 }, (): Bar => [10, 10, 10, 10]),
    found: [],
    mirrored: [],
  },
])('smart money: $name', ({ detect, bars, found, mirrored }) => {
  expect(look(detect, bars)).toEqual(found)
  expect(look(detect, atOtherPrices(bars))).toEqual(found)
  // Ranges can differ as well as labels. The lows of 92 and 91.5 are 0.5 apart, about 0.54 % of
  // the price, but turned into highs of 108 and 108.5 they are only about 0.46 % apart. The
  // mirrored group reaches to bar 4, the original only to bar 3.
  expect(look(detect, upsideDown(bars))).toEqual(mirrored)
})

// The closes hold one number more than the volumes, because the first is only an open. Limits are
// tested from both sides: a dip in volume from 100 to 96 passes and one to 95 does not, and a
// breakout on 128 against 160, exactly 80 %, is not found.
test.each<{ name: string; detect: LessonDetector; closes: number[]; volumes: number[]; found: string[] }>([
  {
    name: 'a heavy rise and a light pullback',
    detect: detectHeavyRiseLightPullback,
    closes: [10, 12, 14.5, 17, 19, 17, 16, 15.5],
    volumes: [80, 120, 150, 160, 50, 40, 35],
    found: ['n4 1-5 75%'],
  },
  {
    name: 'a heavy fall and a light rebound',
    detect: detectHeavyFallLightRebound,
    closes: [20, 18, 15, 12, 10, 12, 13, 13.5],
    volumes: [100, 140, 170, 160, 45, 40, 30],
    found: ['n8 1-5 70%'],
  },
  {
    name: 'new highs on record volume, and a new low on the least',
    detect: detectRecordVolumeExtremes,
    closes: [12, 14, 16, 19, 22, 19, 17, 15, 10],
    volumes: [60, 80, 120, 200, 90, 50, 30, 15],
    found: ['n11 1-1 80%', 'n11 2-2 80%', 'n11 3-3 80%', 'n12 7-7 75%'],
  },
  {
    name: 'a higher top on less volume, but none at the edges',
    detect: detectVolumeTopDivergence,
    closes: [12, 14, 17, 15, 18, 16, 19, 17, 20],
    volumes: [60, 150, 70, 130, 60, 100, 50, 75],
    found: ['n15 3-5 35%'],
  },
  {
    name: 'volume that grows, with one small dip',
    detect: detectVolumeBuildUp,
    closes: [14, 14.5, 15, 14.8, 15.2, 15.5],
    volumes: [100, 96, 100, 110, 160],
    found: ['n17 0-4 48%'],
  },
  {
    name: 'volume that dips by a twentieth',
    detect: detectVolumeBuildUp,
    closes: [14, 14.5, 15, 14.8, 15.2, 15.5],
    volumes: [100, 95, 100, 110, 160],
    found: [],
  },
  {
    name: 'closes above an old high that had twice the volume',
    detect: detectLowVolumeBreakout,
    closes: [12, 14, 17, 19.5, 16, 15, 17, 20.5, 22],
    volumes: [80, 140, 160, 90, 60, 70, 85, 110],
    found: ['n22 2-6 77%', 'n22 2-7 61%'],
  },
  {
    name: 'a breakout on exactly 80 %',
    detect: detectLowVolumeBreakout,
    closes: [12, 14, 17, 19.5, 16, 15, 17, 20.5],
    volumes: [80, 140, 160, 90, 60, 70, 128],
    found: [],
  },
])('volume: $name', ({ detect, closes, volumes, found }) => {
  /** Each bar opens where the one before closed, and the first price is only an open. A rising bar reaches above it. */
  const bars = closes.slice(1).map((close, index): Bar => {
    // The list was shortened by its first entry, so the same index in the full list is the close
    // before.
    const open = closes[index]!
    // After a rise to 19 the next bar opens at 19 as well. The rising bar reaches 19.25 and a
    // falling one after it only 19.125, so the top belongs to one bar instead of two equal ones.
    return [open, close, Math.max(open, close) + (close > open ? 0.25 : 0.125), Math.min(open, close) - 0.25]
  })
  const lookWith = (given: readonly Bar[]) => {
    // Volumes are matched by position and are not scaled with the prices, so both runs below see
    // the same ones.
    const candles = candlesOf(given).map((candle, index) => ({ ...candle, volume: volumes[index] }))
    return lookAt(detect, candles)
  }
  expect(lookWith(bars)).toEqual(found)
  expect(lookWith(atOtherPrices(bars))).toEqual(found)
  // The same bars without volume must give nothing, which shows that price alone does not trigger
  // these detectors.
  expect(look(detect, bars)).toEqual([])
})
