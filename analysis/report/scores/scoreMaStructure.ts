/*
 * Scores the moving averages and the place of the price between its Bollinger bands, starting from
 * a neutral 50. Crossings move the score, tightly packed averages pull it back towards the middle,
 * and a price near a band shifts it a little the other way. One Notes object collects the
 * sentences as the steps run, so the order of the calls is the order of the details.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { AVERAGE_PERIODS, type AveragePeriod } from '#analysis/report/ReportIndicators.ts'
import { difference, lastValue } from '#analysis/report/series.ts'
import { Notes, type Grade, type ScoreSubject } from './ScoreSubject.ts'

const CROSSING_PAIRS: [short: AveragePeriod, long: AveragePeriod][] = [
  [5, 20],
  [10, 60],
  [5, 60],
  [20, 60],
]
const CROSSING_BARS = 10
const CROSS_DETAILS = {
  golden: { now: 'logicUi.engine.scoring.maCrossNowGolden', ago: 'logicUi.engine.scoring.maCrossAgoGolden' },
  death: { now: 'logicUi.engine.scoring.maCrossNowDeath', ago: 'logicUi.engine.scoring.maCrossAgoDeath' },
}
const FEWEST_AVERAGES = 3
/** Averages that spread by this share of their mean don't adhere at all. */
const WIDEST_SPREAD = 0.05
/**
 * Used for the top row of the grades and for the damping of the score, so that the label and the
 * effect change together.
 */
const TIGHT_ADHESION = 80
/** A close so near to the middle band counts as standing on it. */
const NEAR_MIDDLE = 0.005

export interface AverageCross {
  type: 'golden' | 'death'
  shortPeriod: number
  longPeriod: number
  daysAgo: number
}

export interface MaAnalysis {
  score: number
  crosses: AverageCross[]
  /** How close together the averages lie, from 0 to 100. */
  adhesion: number
  adhesionLabel: string
  /** Where the price stands between the Bollinger bands, from 0 to 100. */
  bollPosition: number
  bollLabel: string
  details: string[]
}

/**
 * Rows must run from high to low, since the first one reached wins. The row at 0 guarantees a
 * label for any adhesion from 0 to 100.
 */
const ADHESIONS: Grade[] = [
  {
    from: TIGHT_ADHESION,
    label: 'logicUi.engine.scoring.adhesionExtreme',
    detail: 'logicUi.engine.scoring.adhesionExtremeDetail',
  },
  { from: 60, label: 'logicUi.engine.scoring.adhesionTight' },
  { from: 40, label: 'logicUi.engine.scoring.adhesionModerate' },
  { from: 0, label: 'logicUi.engine.scoring.adhesionScattered' },
]

/**
 * There is no row below 70, so a price further inside gets no label here and placeBetweenBands
 * falls back to a middle one.
 */
const UPPER_BAND: Grade[] = [
  {
    from: 90,
    label: 'logicUi.engine.scoring.bollUpperTouch',
    detail: 'logicUi.engine.scoring.bollUpperTouchDetail',
  },
  { from: 70, label: 'logicUi.engine.scoring.bollUpperLean' },
]
/** By the distance from the upper band. */
const LOWER_BAND: Grade[] = [
  {
    from: 90,
    label: 'logicUi.engine.scoring.bollLowerTouch',
    detail: 'logicUi.engine.scoring.bollLowerTouchDetail',
  },
  { from: 70, label: 'logicUi.engine.scoring.bollLowerLean' },
]

/** Crossings of the averages, how they lie to each other, and the price between its bands. */
export function scoreMaStructure(subject: ScoreSubject): MaAnalysis {
  const notes = new Notes(subject.wording)
  const crosses = findCrosses(subject)
  for (const { type, shortPeriod, longPeriod, daysAgo } of crosses) {
    const details = CROSS_DETAILS[type]
    notes.add(daysAgo === 0 ? details.now : details.ago, { short: shortPeriod, long: longPeriod, count: daysAgo })
  }
  const adhesion = measureAdhesion(subject)
  const adhesionLabel = notes.grade(adhesion, ADHESIONS)!
  const { bollPosition, bollLabel } = placeBetweenBands(subject, notes)

  let score = 50
  for (const { type } of crosses) score += type === 'golden' ? 10 : -10
  // Damping comes before the band steps, which keep their full weight. Two golden crosses, an
  // adhesion of 85 and a position of 85 give 70, then 0.7 * 70 + 15 = 64, then 59.
  if (adhesion >= TIGHT_ADHESION) score = 0.7 * score + 0.3 * 50
  if (bollPosition >= 80) score -= 5
  if (bollPosition <= 20) score += 5
  return {
    score: clamp(score, 0, 100),
    crosses,
    adhesion,
    adhesionLabel,
    bollPosition,
    bollLabel,
    details: notes.details,
  }
}

function findCrosses({ bars: { length }, indicators: { averages } }: ScoreSubject): AverageCross[] {
  const crosses: AverageCross[] = []
  for (const [shortPeriod, longPeriod] of CROSSING_PAIRS) {
    const gapAt = (index: number) => difference(averages[shortPeriod][index]!, averages[longPeriod][index]!)
    // Starts at 1 at the earliest, because the bar before is read too. A pair that crosses more
    // than once in these bars yields an entry each time.
    for (let i = Math.max(length - CROSSING_BARS, 1); i < length; i++) {
      const [before, now] = [gapAt(i - 1), gapAt(i)]
      const found = { shortPeriod, longPeriod, daysAgo: length - 1 - i }
      // A gap of 0 may precede a cross to either side: gaps of -1, 0 and 2 give one golden cross,
      // on the bar with 2.
      if (before <= 0 && now > 0) crosses.push({ type: 'golden', ...found })
      if (before >= 0 && now < 0) crosses.push({ type: 'death', ...found })
    }
  }
  return crosses
}

function measureAdhesion({ indicators }: ScoreSubject): number {
  // Averages without a finite last value are left out; with fewer than three left, the adhesion is
  // 0.
  const averages = AVERAGE_PERIODS.map((period) => lastValue(indicators.averages[period])).filter(Number.isFinite)
  if (averages.length < FEWEST_AVERAGES) return 0
  const mean = averages.reduce((sum, average) => sum + average, 0) / averages.length
  const variance = averages.reduce((sum, average) => sum + (average - mean) ** 2, 0) / averages.length
  // The spread is the standard deviation as a share of the mean. Averages of 99, 100 and 101 give
  // about 0.0082, and so an adhesion of about 84.
  const spread = mean === 0 ? 0 : Math.sqrt(variance) / mean
  return clamp((1 - spread / WIDEST_SPREAD) * 100, 0, 100)
}

function placeBetweenBands({ bars, indicators: { bollinger } }: ScoreSubject, notes: Notes) {
  const close = bars.close[bars.length - 1]!
  const [upper, middle, lower] = [lastValue(bollinger.upper), lastValue(bollinger.middle), lastValue(bollinger.lower)]
  const width = difference(upper, lower)
  // Bands without any width, or without values, put the price in the middle. With bands at 90 and
  // 110, a close of 108 stands at 90.
  const bollPosition = width > 0 ? clamp(((close - lower) / width) * 100, 0, 100) : 50
  const isAtMiddle = middle !== 0 && Math.abs(close - middle) / middle < NEAR_MIDDLE
  const between = isAtMiddle ? 'logicUi.engine.scoring.bollNearMidDetail' : 'logicUi.engine.scoring.bollNearMid'
  // One scale serves each half, and grade also adds its sentence, so only the nearer band is
  // asked. A position of 8 is graded as 92 on the lower scale.
  const atBand = bollPosition > 50 ? notes.grade(bollPosition, UPPER_BAND) : notes.grade(100 - bollPosition, LOWER_BAND)
  return { bollPosition, bollLabel: atBand ?? notes.label(between) }
}
