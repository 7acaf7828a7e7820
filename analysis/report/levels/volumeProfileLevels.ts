/*
 * Spreads the volume of the newest bars over bins of price and offers the busiest bins as support
 * or resistance. `weighVolumes` builds the profile, or gives up when the bars span no height.
 * Local maxima of the smoothed volumes are then scored, sorted and split by the side of the price
 * on which they lie.
 */
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { LevelCandidate, LevelType } from './levelCandidates.ts'

const PROFILE_BARS = 180
const FEWEST_BARS = 20
const FEWEST_BINS = 3
/** As a share of the price, no bin is lower than this. */
const LOWEST_BIN = 0.0012
const LOWEST_SCORE = 0.2
const NODES_PER_SIDE = 6

interface Profile {
  low: number
  binHeight: number
  /** Volumes, smoothed over the neighbouring bins. */
  volumes: Float64Array
  /**
   * How many bars reached into the bin. Unlike the volumes, these are not smoothed.
   */
  touches: Float64Array
}

/** Prices at which much was traded. A bar's volume counts most near its close. */
export function volumeProfileLevelCandidates(all: BarColumns, price: number): LevelCandidate[] {
  const first = Math.max(0, all.length - PROFILE_BARS)
  const barCount = all.length - first
  const profile = barCount >= FEWEST_BARS ? weighVolumes(all, first, price) : undefined
  if (!profile) return []
  const { low, binHeight, volumes, touches } = profile
  const most = highestIn(volumes, 0, volumes.length)
  // Without volume there are no nodes, and the score below would divide by zero.
  if (most <= 0) return []

  const nodes: { price: number; score: number; touches: number }[] = []
  // The outermost bins lack a neighbour on one side, so they can't be nodes.
  for (let bin = 1; bin < volumes.length - 1; bin++) {
    if (volumes[bin]! < volumes[bin - 1]! || volumes[bin]! < volumes[bin + 1]!) continue
    // With 100 bars, 18 touches earn the full quarter. A bin with half the highest volume and 9
    // touches scores 0.375 + 0.125 = 0.5.
    const score = 0.75 * (volumes[bin]! / most) + 0.25 * Math.min(1, touches[bin]! / Math.max(6, barCount * 0.18))
    if (score >= LOWEST_SCORE) nodes.push({ price: low + (bin + 0.5) * binHeight, score, touches: touches[bin]! })
  }
  nodes.sort((a, b) => b.score - a.score)
  // Relies on the sorting above, so that the cut keeps the best scores. A node exactly at the
  // price falls on neither side.
  const pick = (type: LevelType, isOnSide: (level: number) => boolean): LevelCandidate[] =>
    nodes
      .filter((node) => isOnSide(node.price))
      .slice(0, NODES_PER_SIDE)
      .map((node) => ({
        price: node.price,
        type,
        methods: ['volumeProfile'],
        touches: Math.max(1, Math.round(node.touches * node.score)),
      }))
  return [...pick('support', (level) => level < price), ...pick('resistance', (level) => level > price)]
}

function weighVolumes({ length, ...bars }: BarColumns, first: number, price: number): Profile | undefined {
  const low = lowestIn(bars.low, first, length)
  const span = highestIn(bars.high, first, length) - low
  if (!(span > 0) || !Number.isFinite(span)) return undefined
  const wantedBins = Math.round(clamp(Math.sqrt(length - first) * 10, 80, 180))
  // With 100 bars, a span of 10 and a price of 100, the wanted height of 0.1 is raised to 0.12,
  // which leaves 84 bins.
  const binHeight = Math.max(span / wantedBins, price * LOWEST_BIN)
  const binCount = Math.max(FEWEST_BINS, Math.ceil(span / binHeight))
  const volumes = new Float64Array(binCount)
  const touches = new Float64Array(binCount)
  // The highest high can fall just past the last bin, so it is pulled back into it.
  const binOf = (level: number) => clamp(Math.floor((level - low) / binHeight), 0, binCount - 1)
  for (let i = first; i < length; i++) {
    const [from, to] = [binOf(bars.low[i]!), binOf(bars.high[i]!)]
    // At least one bin high, so that a bar without a range doesn't cause a division by zero.
    const range = Math.max(bars.high[i]! - bars.low[i]!, binHeight)
    const share = Math.max(0, bars.volume[i] || 0) / (to - from + 1)
    for (let bin = from; bin <= to; bin++) {
      const distance = Math.abs(low + (bin + 0.5) * binHeight - bars.close[i]!)
      // The weight falls with the distance from the close: half a range away it is 0.5, and it
      // never drops below 0.3. The weighted shares therefore need not add up to the bar's volume.
      volumes[bin]! += share * clamp(1 - distance / range, 0.3, 1.2)
      touches[bin]!++
    }
  }
  // Reads the raw volumes while writing to a new array. An outermost bin stands in for the
  // neighbour it lacks.
  const smoothed = volumes.map(
    (volume, bin) => 0.25 * (volumes[bin - 1] ?? volume) + 0.5 * volume + 0.25 * (volumes[bin + 1] ?? volume),
  )
  return { low, binHeight, volumes: smoothed, touches }
}
