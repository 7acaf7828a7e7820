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

/** Between two far busier neighbours, the middle would else fall to nothing. */
const MIN_MIDDLE = 0.5

/**
 * How volume and pace, around 1, run through a bar's children so that they meet those of its neighbours at both edges.
 * Cut evenly, each hour would show in the minutes as a step.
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
