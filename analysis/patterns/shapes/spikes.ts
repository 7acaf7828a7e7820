// A spike is a steep, straight run-up that is given back at once.
import { lastDrawnBar, lineAlong, withRoles, type Detection } from '#analysis/patterns/scan/Detection.ts'
import { horizontal, isBetween, isStraight, unit } from '#analysis/patterns/scan/geometry.ts'
import { followNeckline } from '#analysis/patterns/scan/lifecycle.ts'
import type { Pivot } from '#analysis/patterns/scan/pivots.ts'
import { referenceRange, type ScanContext } from '#analysis/patterns/scan/ScanContext.ts'
import type { PatternScale } from '#packages/core/analysis/patterns.ts'
import { countIn, firstIndexIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { SPIKES } from './options.ts'

/** The sequence ends with a high. */
export function detectSpike(context: ScanContext, sequence: Pivot[], scale: PatternScale): Detection | undefined {
  const { close } = context
  // Just the last two pivots matter. As the sequence ends with a high, the last is the apex and
  // the one before it the foot.
  const [foot, apex] = sequence.slice(-2)
  if (!foot || !apex) return undefined
  const { maxLegBars, minMoveATR } = SPIKES.scales[scale]
  const legBars = apex.index - foot.index
  const rise = apex.price - foot.price
  const range = referenceRange(context, foot.index, apex.index)
  const slope = rise / legBars / range
  // Minimum rise and slope work together: at the medium scale a leg of 10 bars needs 9 ranges by
  // its slope, not 7. The closes of as many bars before the foot must not lie below it, so that
  // the leg is no mere continuation of a longer rise.
  const isRunUp =
    isBetween(legBars, SPIKES.minLegBars, maxLegBars) &&
    rise >= minMoveATR * range &&
    slope >= SPIKES.minSlope &&
    lowestIn(close, foot.index - legBars, foot.index - 1) >= foot.price &&
    isStraight(close, foot, apex, SPIKES.maxBend * rise)
  const fallen = isRunUp ? findQuickFall(context, foot, apex) : undefined
  if (fallen === undefined) return undefined

  const dwellBars = countIn(foot.index, fallen, (i) => close[i]! >= apex.price - SPIKES.dwellBand * rise)
  // A leg of 6 bars allows 0.45 * 6 + 1 = 3.7 closes near the apex, so three pass and four make
  // the top too broad.
  const dwell = dwellBars / (SPIKES.dwellFactor * legBars + 1)
  if (dwell > 1) return undefined

  // The fall can be complete before the apex counts as a pivot, and detection then waits for the
  // later bar.
  const end = Math.max(fallen, apex.provisionalAt)
  // For a rise from 100 to 120 the neckline lies at 107.6. The height passed on is the remaining
  // 7.6, the distance from there down to the foot.
  const neckline = horizontal(apex.price - SPIKES.neckline * rise)
  const outcome = followNeckline(context, {
    neckline,
    invalidation: apex.price,
    height: (1 - SPIKES.neckline) * rise,
    start: end,
    maxWait: Math.max(5, legBars),
    maxHold: Math.max(10, 2 * legBars),
    range,
  })
  return {
    ...outcome,
    pattern: context.isMirrored ? 'spike_bottom' : 'spike_top',
    direction: 'bearish',
    anchors: [apex.index],
    pivots: withRoles([foot, apex, { index: end, price: close[end]! }], ['leg_start', 'apex', 'leg_end']),
    lines: [lineAlong('neckline', neckline, apex.index, lastDrawnBar(outcome, context))],
    start: foot.index,
    end,
    detected: end,
    quality: 0.5 * unit((slope - SPIKES.minSlope) / 0.6) + 0.5 * (1 - dwell),
  }
}

/** Returns the first bar that closes below the spike's upper part, if price leaves it about as fast as it came. */
function findQuickFall({ close, length }: ScanContext, foot: Pivot, apex: Pivot): number | undefined {
  const level = apex.price - SPIKES.nearTop * (apex.price - foot.price)
  // When no close before the apex reached the level, the rise through it counts as one bar.
  const approach = firstIndexIn(foot.index + 1, apex.index - 1, (i) => close[i]! >= level) ?? apex.index
  // If closes first reached the level two bars before the apex, the fall may take 3.4 bars. The
  // least allowance is 2.
  const maxBars = Math.max(2, SPIKES.dropSpeed * Math.max(1, apex.index - approach))
  const lastBar = Math.min(length - 1, apex.index + maxBars)
  // A new close above the apex ends the search too, and the next line turns that into a failure.
  const fallen = firstIndexIn(apex.index + 1, lastBar, (i) => close[i]! <= level || close[i]! > apex.price)
  return fallen !== undefined && close[fallen]! <= level ? fallen : undefined
}
