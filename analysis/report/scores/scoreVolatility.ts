/*
 * Describes how volatile a series is by the width of its Bollinger bands, its ATR and the z-score
 * of its last close. Only the z-score moves the score; the bands and the ATR supply labels, states
 * and details. `judgeBands` compares the present width with the recent mean, `compareToBaseline`
 * does the same for the ATR, and `measureZScore` places the last close among the recent ones. All
 * details are gathered in one `Notes`.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { difference, lastValue } from '#analysis/report/series.ts'
import { compareToBaseline } from '#analysis/report/volatilityContext.ts'
import { Notes, type Grade, type ScoreSubject } from './ScoreSubject.ts'

const WIDTH_BARS = 20
const FEWEST_WIDTHS = 5
const SQUEEZE = 0.7
const EXPANSION = 1.3
const Z_SCORE_BARS = 60

export interface VolatilityAnalysis {
  score: number
  /** Between the Bollinger bands, in percent of the middle one. */
  bollWidth: number
  bollState: 'squeeze' | 'expanding' | 'normal'
  atrValue: number
  /** The ATR against its own mean. */
  atrRatio: number
  atrLabel: string
  /** How many standard deviations the close lies from its mean. */
  zScore: number
  zScoreLabel: string
  details: string[]
}

const ATR_SCALE: Grade[] = [
  { from: 1.5, label: 'logicUi.engine.scoring.atrVeryHigh', detail: 'logicUi.engine.scoring.atrVeryHighDetail' },
  { from: 1.2, label: 'logicUi.engine.scoring.atrHigh' },
]
/** By the ratio below 0, since a lower one is further down the scale. */
const LOW_ATR_SCALE: Grade[] = [
  { from: -0.6, label: 'logicUi.engine.scoring.atrVeryLow', detail: 'logicUi.engine.scoring.atrVeryLowDetail' },
  { from: -0.8, label: 'logicUi.engine.scoring.atrLow' },
]
const HIGH_Z_SCALE: Grade[] = [
  { from: 2, label: 'logicUi.engine.scoring.zExtremeHigh', detail: 'logicUi.engine.scoring.zExtremeHighDetail' },
  { from: 1, label: 'logicUi.engine.scoring.zHigh' },
]
const LOW_Z_SCALE: Grade[] = [
  { from: 2, label: 'logicUi.engine.scoring.zExtremeLow', detail: 'logicUi.engine.scoring.zExtremeLowDetail' },
  { from: 1, label: 'logicUi.engine.scoring.zLow' },
]

export function scoreVolatility(subject: ScoreSubject): VolatilityAnalysis {
  const notes = new Notes(subject.wording)
  const { bollWidth, bollState } = judgeBands(subject, notes)

  // An ATR without any values comes back as 0 with a ratio of 1, which ends in the normal label.
  const { latest: atrValue, ratio: atrRatio } = compareToBaseline(subject.indicators.atr)
  const ratio = { ratio: formatFixed(atrRatio, 1) }
  // The high scale is tried first, then the low one with the sign turned. A ratio of 0.7 becomes
  // -0.7, which reaches -0.8 but not -0.6, so it is low and not very low. Ratios between 0.8 and
  // 1.2 match neither scale.
  const atrLabel =
    notes.grade(atrRatio, ATR_SCALE, ratio) ??
    notes.grade(-atrRatio, LOW_ATR_SCALE, ratio) ??
    notes.label('logicUi.engine.scoring.atrNormal')

  const zScore = measureZScore(subject.bars.close)
  // The text shows the distance without its sign, as the label already tells the side.
  const value = { value: formatFixed(Math.abs(zScore), 2) }
  const zScoreLabel =
    notes.grade(zScore, HIGH_Z_SCALE, value) ??
    notes.grade(-zScore, LOW_Z_SCALE, value) ??
    notes.label('logicUi.engine.scoring.zNormal')

  if (bollState === 'squeeze') notes.add('logicUi.engine.scoring.volatilityVeryLowOutlook')
  // A price far from its mean tends to come back.
  const distance = Math.abs(zScore)
  // The score stays between 40 and 60. A z-score of 2.4 gives 40, and one of -1.5 gives 53.
  const points = distance >= 2 ? 10 : distance >= 1 ? 3 : 0
  const score = clamp(50 - Math.sign(zScore) * points, 0, 100)
  return { score, bollWidth, bollState, atrValue, atrRatio, atrLabel, zScore, zScoreLabel, details: notes.details }
}

function judgeBands(
  { bars: { length }, indicators: { bollinger } }: ScoreSubject,
  notes: Notes,
): Pick<VolatilityAnalysis, 'bollWidth' | 'bollState'> {
  const { upper, middle, lower } = bollinger
  // NaN stands for no width, which covers empty bands as well as a middle of 0 that cannot be
  // divided by. The caller and the loop below handle it differently.
  const widthOf = (top: number, mean: number, bottom: number) =>
    mean === 0 ? NaN : (difference(top, bottom) / mean) * 100
  const bollWidth = widthOf(lastValue(upper), lastValue(middle), lastValue(lower)) || 0

  let sum = 0
  let count = 0
  // The present bar is part of the mean that it is compared with. Bars without a width are skipped
  // and do not count as 0, which would pull the mean down.
  for (let i = Math.max(0, length - WIDTH_BARS); i < length; i++) {
    const width = widthOf(upper[i]!, middle[i]!, lower[i]!)
    if (Number.isNaN(width)) continue
    sum += width
    count++
  }
  if (count < FEWEST_WIDTHS) return { bollWidth, bollState: 'normal' }
  const mean = sum / count
  const values = { width: formatFixed(bollWidth, 2), avg: formatFixed(mean, 2) }
  // With a mean of 10, widths under 7 are a squeeze, 7 to 13 are normal and anything wider is
  // expanding. If all widths are 0, the strict comparison fails and the state is normal.
  if (bollWidth < SQUEEZE * mean) {
    notes.add('logicUi.engine.scoring.bollNarrowing', values)
    return { bollWidth, bollState: 'squeeze' }
  }
  if (bollWidth <= EXPANSION * mean) return { bollWidth, bollState: 'normal' }
  notes.add('logicUi.engine.scoring.bollExpanding', values)
  return { bollWidth, bollState: 'expanding' }
}

function measureZScore(close: Float64Array): number {
  const recent = close.subarray(-Z_SCORE_BARS)
  // Taken from the last close, so that equal ones have no spread at all.
  const last = recent.at(-1)!
  let sum = 0
  let squares = 0
  for (const value of recent) {
    sum += value - last
    squares += (value - last) ** 2
  }
  // The mean less the last close, so the z-score below is its negative over the deviation. For
  // closes of 10, 10 and 13 the offset is -2, the variance 18 / 3 - 4 = 2 and the z-score 2 / 1.41
  // = 1.41.
  const offset = sum / recent.length
  // Rounding can push the variance slightly below 0, and the root of that would be NaN.
  const deviation = Math.sqrt(Math.max(0, squares / recent.length - offset * offset))
  // A spread that is mere rounding at this price counts as none. Dividing by it would give a huge
  // or undefined score.
  return difference(deviation, 0, last) === 0 ? 0 : -offset / deviation
}
