import type { Figures } from './Figures.ts'

/** A bar, and how long the market was open in it. */
export interface Stretch {
  figures: Figures
  lengthMs: number
}

export interface Neighbours {
  before?: Stretch | undefined
  after?: Stretch | undefined
}

/** The lowest level in the middle of a bar. Between two far busier neighbours it would otherwise fall to zero. */
const MIN_MIDDLE = 0.5

/**
 * Returns factors around 1 for the volume and the pace of each child, which blend into the levels of the neighbouring
 * bars at both edges. Without them, a minute chart would show a step at every hour.
 */
export function easeBetween(own: Stretch, neighbours: Neighbours, count: number) {
  return { volumeAt: ease(volumeRate, own, neighbours, count), paceAt: ease(pace, own, neighbours, count) }
}

function ease(
  levelOf: (stretch: Stretch) => number,
  own: Stretch,
  { before = own, after = own }: Neighbours,
  count: number,
) {
  // The harmonic mean of two levels, which both sides of the edge work out alike.
  const edgeAt = (other: Stretch) => (2 * levelOf(other)) / (levelOf(other) + levelOf(own))
  const first = edgeAt(before)
  const last = edgeAt(after)
  const middle = Math.max(MIN_MIDDLE, 2 - (first + last) / 2)
  return (child: number) => {
    const along = (2 * child + 1) / count - 1
    return middle + Math.abs(along) * ((along < 0 ? first : last) - middle)
  }
}

function volumeRate({ figures, lengthMs }: Stretch): number {
  return (figures.lots + 1) / lengthMs
}

function pace({ figures, lengthMs }: Stretch): number {
  return (figures.high - figures.low + 1) / Math.sqrt(lengthMs)
}
