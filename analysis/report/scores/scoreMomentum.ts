/*
 * Turns the RSI, MACD and KDJ readings of a series into one momentum score from 0 to 100, together
 * with labels and written details. The score starts at 50, and every reading adds or takes points.
 * `scoreMomentum` creates a single `Notes` and hands it to the helpers, which add their details to
 * it while they return a verdict; the verdicts then pick the points. A missing RSI or KDJ value is
 * taken as 50, and NaN in the MACD fails the comparisons, so gaps in the data do not turn the
 * score into NaN.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { formatFixed, formatPlainNumber } from '#packages/core/numbers/decimals.ts'
import { difference, lastValue } from '#analysis/report/series.ts'
import { findDivergence } from './findDivergence.ts'
import { Notes, type Grade, type ScoreSubject } from './ScoreSubject.ts'

const CROSSING_BARS = 5
/** The histogram is compared with the bar so many before, and must have moved by this share of the larger one. */
const HISTOGRAM_BARS = 2
/**
 * With 0.40 before and 0.41 now, the change of 0.01 stays within 0.05 * 0.41 = 0.0205, which
 * counts as flat.
 */
const HISTOGRAM_CHANGE = 0.05
const FEWEST_DIVERGENCE_BARS = 30
const DIVERGENCE = { bars: 60, halfWindow: 3 }
const MACD_DECIMALS = 3
const DIVERGENCE_DETAILS = {
  bearish: 'logicUi.engine.scoring.macdTopDivergenceDetail',
  bullish: 'logicUi.engine.scoring.macdBottomDivergenceDetail',
}

export interface MomentumAnalysis {
  score: number
  rsiValue: number
  rsiLabel: string
  macdSignal: 'golden' | 'death' | 'none'
  macdHistTrend: 'rising' | 'falling' | 'flat'
  macdDivergence: 'bullish' | 'bearish' | 'none'
  kdjK: number
  kdjD: number
  kdjLabel: string
  details: string[]
}

const OVERBOUGHT: Grade[] = [
  {
    from: 80,
    label: 'logicUi.engine.scoring.rsiExtremeOverbought',
    detail: 'logicUi.engine.scoring.rsiExtremeOverboughtDetail',
  },
  { from: 70, label: 'logicUi.engine.scoring.rsiOverbought', detail: 'logicUi.engine.scoring.rsiOverboughtDetail' },
]
/** By the distance of the RSI from 100. */
const OVERSOLD: Grade[] = [
  {
    from: 80,
    label: 'logicUi.engine.scoring.rsiExtremeOversold',
    detail: 'logicUi.engine.scoring.rsiExtremeOversoldDetail',
  },
  { from: 70, label: 'logicUi.engine.scoring.rsiOversold', detail: 'logicUi.engine.scoring.rsiOversoldDetail' },
]

export function scoreMomentum(subject: ScoreSubject): MomentumAnalysis {
  const { bars, indicators, wording } = subject
  const notes = new Notes(wording)
  // An RSI without any value becomes 50, which earns no points below and lies in neither table.
  const rsiValue = valueOr50(indicators.rsi)
  const values = { value: formatFixed(rsiValue, 1) }
  // Only one table can apply, by the side of 50. A low RSI is mirrored so that both tables can use
  // rising limits: 15 becomes 85 and passes the 80 of the extreme grade, while the text still
  // shows 15.
  const rsiLabel =
    (rsiValue > 50 ? notes.grade(rsiValue, OVERBOUGHT, values) : notes.grade(100 - rsiValue, OVERSOLD, values)) ??
    notes.label('logicUi.engine.label.sentimentNeutral')

  const macdSignal = findMacdCross(subject, notes)
  const macdHistTrend = followHistogram(subject)
  const macdDivergence = findMacdDivergence(subject, notes)
  const [kdjK, kdjD] = [valueOr50(indicators.kdj.k), valueOr50(indicators.kdj.d)]
  const kdjLabel = judgeKdj(kdjK, kdjD, notes)

  let score = 50
  // Between 30 and 70 the RSI counts as strength, beyond that as a move that has gone too far. So
  // 60 gives +3, 80 gives -5 and 20 gives +5. The sign turns at the limits: 69 still gives +5.7,
  // but 70 gives 0.
  if (rsiValue >= 70) score -= (rsiValue - 70) * 0.5
  else if (rsiValue <= 30) score += (30 - rsiValue) * 0.5
  else score += (rsiValue - 50) * 0.3
  score += { golden: 12, death: -12, none: 0 }[macdSignal]
  score += { rising: 5, falling: -5, flat: 0 }[macdHistTrend]
  score += { bullish: 10, bearish: -10, none: 0 }[macdDivergence]
  score += kdjK > kdjD ? 3 : -3
  // The sign alone counts, as the size of a MACD depends on the price level. The close sets the
  // rounding tolerance, since a comparison with 0 has no scale of its own. A MACD without values
  // gives 0 points.
  score += 3 * Math.sign(difference(lastValue(indicators.macd.macd) || 0, 0, bars.close[bars.length - 1]))
  return {
    score: clamp(score, 0, 100),
    rsiValue,
    rsiLabel,
    macdSignal,
    macdHistTrend,
    macdDivergence,
    kdjK,
    kdjD,
    kdjLabel,
    details: notes.details,
  }
}

/** The latest crossing decides, and each is told. */
function findMacdCross({ bars: { length, close }, indicators }: ScoreSubject, notes: Notes) {
  const { macd, signal } = indicators.macd
  // NaN in either line makes the gap NaN. Both tests in the loop then fail, so the warm-up of the
  // indicator yields no crossing.
  const gapAt = (index: number) => difference(macd[index]!, signal[index]!, close[index])
  let latest: MomentumAnalysis['macdSignal'] = 'none'
  // Each step also reads the bar before it, so the loop starts at index 1 at the earliest.
  for (let i = Math.max(length - CROSSING_BARS, 1); i < length; i++) {
    const [before, now] = [gapAt(i - 1), gapAt(i)]
    // A gap of exactly 0 belongs to both sides, so a crossing that pauses on 0 is found once:
    // -0.2, 0, 0.1 is golden at the last step only. Without `difference`, rounding could make such
    // a 0 look like a crossing.
    if (before <= 0 && now > 0) {
      latest = 'golden'
      notes.add('logicUi.engine.scoring.macdGoldenDetail')
    } else if (before >= 0 && now < 0) {
      latest = 'death'
      notes.add('logicUi.engine.scoring.macdDeathDetail')
    }
  }
  return latest
}

function followHistogram({ bars: { length, close }, indicators }: ScoreSubject): MomentumAnalysis['macdHistTrend'] {
  const { histogram } = indicators.macd
  // In a series of fewer than three bars the earlier index is negative and reads undefined. The
  // change becomes NaN, both comparisons fail and the result is flat.
  const [before, now] = [histogram[length - 1 - HISTOGRAM_BARS]!, histogram[length - 1]!]
  const change = difference(now, before, close[length - 1])
  // The band grows with the histogram, so the same rule fits cheap and expensive instruments. Two
  // zeros give a band of 0, and the strict comparisons keep that flat.
  const deadBand = HISTOGRAM_CHANGE * Math.max(Math.abs(now), Math.abs(before))
  if (change > deadBand) return 'rising'
  return change < -deadBand ? 'falling' : 'flat'
}

function findMacdDivergence({ bars, indicators }: ScoreSubject, notes: Notes): MomentumAnalysis['macdDivergence'] {
  if (bars.length < FEWEST_DIVERGENCE_BARS) return 'none'
  const { macd } = indicators.macd
  const found = findDivergence(bars, {
    ...DIVERGENCE,
    isKnown: (index) => !Number.isNaN(macd[index]),
    // `sign` lets one test serve both directions. With 1 the MACD must fall from above 0, as from
    // 1.2 to 0.8; with -1 it must rise from below 0, as from -1.2 to -0.8.
    diverges: (from, to, sign) => sign * (macd[to]! - macd[from]!) < 0 && sign * macd[from]! > 0,
  })
  if (!found) return 'none'
  const macdText = (index: number) => formatPlainNumber(macd[index]!, MACD_DECIMALS)
  notes.add(
    DIVERGENCE_DETAILS[found.type],
    { macdFrom: macdText(found.from), macdTo: macdText(found.to) },
    found.prices,
  )
  return found.type
}

function judgeKdj(k: number, d: number, notes: Notes): string {
  const values = { k: formatFixed(k, 1), d: formatFixed(d, 1) }
  // Both lines must be in the zone. K at 85 with D at 78 falls through to the plain comparison,
  // which gives a label but no detail, and where equal lines count as bearish.
  if (k >= 80 && d >= 80) {
    notes.add('logicUi.engine.scoring.kdjOverboughtZoneDetail', values)
    return notes.label('logicUi.engine.scoring.kdjOverboughtZone')
  }
  if (k <= 20 && d <= 20) {
    notes.add('logicUi.engine.scoring.kdjOversoldZoneDetail', values)
    return notes.label('logicUi.engine.scoring.kdjOversoldZone')
  }
  return notes.label(k > d ? 'logicUi.engine.label.sentimentBullish' : 'logicUi.engine.label.sentimentBearish')
}

function valueOr50(series: Float64Array): number {
  const value = lastValue(series)
  return Number.isNaN(value) ? 50 : value
}
