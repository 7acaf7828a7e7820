/*
 * Scores from 0 to 100 whether the traded volume supports the move of the price. `scoreVolume`
 * computes the mean volume once and passes it to `followVolume` and `countVolumeRun`, which both
 * treat a mean of 0 as nothing to judge. The volume trend earns points only together with the
 * price direction, and a divergence or a surge adds to that. A run of rising or falling volumes is
 * reported but does not change the score. A series that is too short leaves early with neutral
 * values.
 */
import { meanIn, sumIn } from '#packages/core/indicators/series/spans.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { findDivergence } from './findDivergence.ts'
import { Notes, type ScoreSubject } from './ScoreSubject.ts'
import { countRun } from './scoreTrend.ts'

const MEAN_BARS = 20
/**
 * These bars are also part of the 20 in the mean. A ratio of 1.3 therefore needs more than it
 * seems: 130 in the last five against 90 in the other fifteen gives a mean of 100.
 */
const RECENT_BARS = 5
const INCREASE = 1.3
const DECREASE = 0.7
const DIVERGENCE = { bars: 30, halfWindow: 2 }
/** A new extreme on less than this share of the earlier one's volume lacks support. */
const WEAK_VOLUME = 0.8
/**
 * Serves both as the number of closed bars needed to look for a run and as the shortest run worth
 * telling.
 */
const FEWEST_RUN_BARS = 3
const SURGE = 3

export interface VolumeAnalysis {
  score: number
  /** The last volume against the mean of 20. */
  relativeVolume: number
  volumeTrend: 'increasing' | 'decreasing' | 'stable'
  vpDivergence: 'bullish' | 'bearish' | 'none'
  /** For how many bars the volume has gone one way. */
  consecutiveDays: number
  consecutiveLabel: string
  details: string[]
}

/** What a rising or falling price says together with the trend of the volume. */
const PRICE_WITH_VOLUME = {
  up: {
    increasing: { points: 15, detail: 'logicUi.engine.scoring.volumeRiseHealthy' },
    decreasing: { points: -5, detail: 'logicUi.engine.scoring.volumeRiseWeak' },
  },
  down: {
    increasing: { points: -15, detail: 'logicUi.engine.scoring.volumeFallHeavy' },
    decreasing: { points: 5, detail: 'logicUi.engine.scoring.volumeFallEasing' },
  },
}

export function scoreVolume(subject: ScoreSubject): VolumeAnalysis {
  const { bars, wording } = subject
  const { length, close, volume } = bars
  const notes = new Notes(wording)
  // The sums below reach back 20 bars, so a shorter series must leave before them.
  if (length < MEAN_BARS) {
    notes.add('logicUi.engine.label.insufficient')
    return { ...NO_VOLUME_ANALYSIS, consecutiveLabel: notes.label('logicUi.engine.label.none'), details: notes.details }
  }

  const mean = sumIn(volume, length - MEAN_BARS, length - 1) / MEAN_BARS
  // A last volume that is NaN counts as 0. Without any volume the ratio is 1, so it cannot look
  // like a surge or a lull.
  const relativeVolume = mean > 0 ? (volume[length - 1] || 0) / mean : 1
  const volumeTrend = followVolume(subject, mean, notes)
  const vpDivergence = findVolumeDivergence(subject, notes)
  const { consecutiveDays, consecutiveLabel } = countVolumeRun(subject, mean, notes)

  // Compares with the close five bars back, the span that `followVolume` looks at. An unchanged
  // close counts as down.
  const direction = close[length - 1]! > close[Math.max(0, length - 6)]! ? 'up' : 'down'
  let score = 50
  if (volumeTrend !== 'stable') {
    // A stable trend has no entry in the table, so the check above is needed. A rise on shrinking
    // volume costs 5 points, and a fall on shrinking volume earns 5.
    const { points, detail } = PRICE_WITH_VOLUME[direction][volumeTrend]
    score += points
    notes.add(detail)
  }
  score += { bullish: 10, bearish: -10, none: 0 }[vpDivergence]
  if (relativeVolume >= SURGE) {
    notes.add('logicUi.engine.scoring.volumeSurgeAverage', { ratio: formatFixed(relativeVolume, 1) })
    // A surge strengthens whichever way the price goes. With every part at its best the score is
    // 50 + 15 + 10 + 5 = 80, and at its worst 20.
    score += direction === 'up' ? 5 : -5
  }
  return {
    score: clamp(score, 0, 100),
    relativeVolume,
    volumeTrend,
    vpDivergence,
    consecutiveDays,
    consecutiveLabel,
    details: notes.details,
  }
}

/** Of a series that is too short. */
export const NO_VOLUME_ANALYSIS = {
  score: 50,
  relativeVolume: 1,
  volumeTrend: 'stable',
  vpDivergence: 'none',
  consecutiveDays: 0,
} as const

function followVolume(
  { bars: { length, volume } }: ScoreSubject,
  mean: number,
  notes: Notes,
): VolumeAnalysis['volumeTrend'] {
  const recent = sumIn(volume, length - RECENT_BARS, length - 1) / RECENT_BARS
  // Must come before the ratios, which would otherwise divide by 0.
  if (mean <= 0) return 'stable'
  if (recent / mean >= INCREASE) {
    notes.add('logicUi.engine.scoring.volumeSurge5d')
    return 'increasing'
  }
  if (recent / mean > DECREASE) return 'stable'
  notes.add('logicUi.engine.scoring.volumeShrink5d')
  return 'decreasing'
}

function findVolumeDivergence({ bars }: ScoreSubject, notes: Notes): VolumeAnalysis['vpDivergence'] {
  // The mean of three bars keeps a single odd volume at the extreme from deciding.
  const volumeAround = (index: number) => meanIn(bars.volume, index - 1, index + 1)
  const found = findDivergence(bars, {
    ...DIVERGENCE,
    // The same test serves highs and lows, since little volume weakens either. After 1000 at the
    // earlier extreme, 790 at the later one diverges and 800 does not.
    diverges: (from, to) => volumeAround(to) < WEAK_VOLUME * volumeAround(from),
  })
  if (!found) return 'none'
  const key =
    found.type === 'bearish'
      ? 'logicUi.engine.scoring.volumePriceTopDivergenceDetail'
      : 'logicUi.engine.scoring.volumePriceBottomDivergenceDetail'
  notes.add(key, {}, found.prices)
  return found.type
}

/** A bar that is still forming would end every run of rising volumes, and bars without any volume have none. */
function countVolumeRun({ bars: { volume }, closedCount }: ScoreSubject, mean: number, notes: Notes) {
  const closed = volume.subarray(0, closedCount)
  const consecutiveDays = closedCount < FEWEST_RUN_BARS || mean <= 0 ? 0 : countRun(closed)
  // A run of 1 or 2 is still returned as a number, but it gets the label for none and no detail.
  if (consecutiveDays < FEWEST_RUN_BARS) {
    return { consecutiveDays, consecutiveLabel: notes.label('logicUi.engine.label.none') }
  }
  // Must treat equal volumes as a rise, as `countRun` does, or the label could contradict the run.
  // A run of three moves has at least four values, so both entries exist.
  const isRising = closed.at(-1)! >= closed.at(-2)!
  const key = isRising ? 'logicUi.engine.scoring.volumeSurgeDays' : 'logicUi.engine.scoring.volumeShrinkDays'
  const values = { days: consecutiveDays }
  notes.add(key, values)
  return { consecutiveDays, consecutiveLabel: notes.label(key, values) }
}
