import { bell, mix, uniform } from '#local-services/market/random.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Figures } from './Figures.ts'

/** The deviation of a random walk, as a share of its range. */
const DEVIATION_SHARE = 0.62
/** How far the buyers' share of a child may lie above or below the parent's: by the child's move, and by chance. */
const BUYERS_LEAN = { move: 0.3, chance: 0.25 }
/** The limit of `bendPath`. A stronger bend would flatten the bars near one extreme. */
const MAX_BEND = 0.35
/** The least share of its volume that a child keeps in each round of `leanShares`. */
const MIN_LEAN = 0.4
const LEAN_ROUNDS = 4

interface CutPlan {
  count: number
  /** A child's usual share of the volume. */
  weightOf: (child: number) => number
  /** How far a child usually moves, where 1 is the average. */
  paceOf: (child: number) => number
  key: number
  /** The turnover of one lot for one tick of price. */
  tickValue: number
}

// All cuts share these buffers, since cuts never overlap. A page of twelve-hour bars takes a thousand cuts, and
// allocating the buffers for each doubled its time.
const MAX_CHILDREN = 128
const path = new Float64Array(MAX_CHILDREN + 1)
const deviations = new Float64Array(MAX_CHILDREN)
const shares = new Float64Array(MAX_CHILDREN)

/** Cuts a bar into children whose aggregate is exactly the parent. */
export function cutBar(parent: Figures, { count, weightOf, paceOf, key, tickValue }: CutPlan): Figures[] {
  const averagePrice = parent.lots > 0 ? parent.turnover / parent.lots / tickValue : middleOf(parent)
  const usualDeviation = (DEVIATION_SHARE * (parent.high - parent.low)) / Math.sqrt(count)
  for (let i = 0; i < count; i++) deviations[i] = usualDeviation * paceOf(i)
  tracePath(parent, count, key)
  bendPath(parent, count, averagePrice)
  const children = shapeChildren(parent, count, mix(key, 1))

  const volumeKey = mix(key, 2)
  for (let i = 0; i < count; i++) {
    const { high, low } = children[i]!
    const luck = uniform(volumeKey, i)
    shares[i] = weightOf(i) * (1 + luck * luck) * (0.5 + (high - low) / (deviations[i]! + 1))
  }
  leanShares(children, averagePrice)
  shareOut(parent.lots, count)
  for (let i = 0; i < count; i++) children[i]!.lots = shares[i]!
  shareOutBoughtLots(parent, children, mix(key, 3))

  // The two sides' money is shared out apart, so that a child without bought lots has no bought money either.
  for (let i = 0; i < count; i++) shares[i] = children[i]!.boughtLots * middleOf(children[i]!)
  shareOut(parent.boughtTurnover, count)
  for (let i = 0; i < count; i++) {
    const child = children[i]!
    child.boughtTurnover = child.turnover = shares[i]!
    shares[i] = (child.lots - child.boughtLots) * middleOf(child)
  }
  shareOut(parent.turnover - parent.boughtTurnover, count)
  for (let i = 0; i < count; i++) children[i]!.turnover += shares[i]!
  return children
}

/**
 * Fills `path` with a random walk from open to close. Its three legs come near both extremes, so that neither is a lone
 * spike.
 */
function tracePath({ open, high, low, close }: Figures, count: number, key: number): void {
  const unit = (high - low) / Math.sqrt(count)
  const top = Math.max(high - unit / 3, open, close)
  const bottom = Math.min(low + unit / 3, open, close)
  const isLowFirst = uniform(key, -1) * (high - low) < (high - open + close - low) / 2
  const turns = isLowFirst ? [open, bottom, top, close] : [open, top, bottom, close]
  for (let leg = 0; leg < 3; leg++)
    shares[leg] = (Math.abs(turns[leg + 1]! - turns[leg]!) + unit) * (0.3 + uniform(key, -2 - leg))
  shareOut(count, 3)

  path[0] = open
  for (let leg = 0, first = 0; leg < 3; first += shares[leg++]!) {
    const steps = shares[leg]!
    for (let i = first + 1; i <= first + steps; i++) path[i] = path[i - 1]! + deviations[i - 1]! * bell(key, i)
    const missPerStep = (turns[leg + 1]! - path[first + steps]!) / steps
    for (let i = 1; i <= steps; i++) {
      const price = reflect(path[first + i]! + missPerStep * i, bottom, top)
      // Between its turns the path is pulled towards the middle. With reflection alone it would run flat along the
      // extremes.
      const inwards = Math.sqrt((i * (steps - i)) / (steps * count))
      path[first + i] = price + inwards * ((top + bottom) / 2 - price)
    }
  }
  path[count] = close
}

function reflect(price: number, low: number, high: number): number {
  if (price > high) return Math.max(low, 2 * high - price)
  return price < low ? Math.min(high, 2 * low - price) : price
}

/**
 * Shifts the path towards the parent's average price, keeping its ends and extremes. Otherwise `leanShares` would have
 * to distort the volumes too much.
 */
function bendPath({ high, low }: Figures, count: number, averagePrice: number): void {
  const range = Math.max(1, high - low)
  const leewayAt = (i: number) => ((path[i]! - low) * (high - path[i]!) * Math.min(3, i, count - i)) / (3 * range)
  let miss = 0
  let leeway = 0
  for (let i = 1; i < count; i++) {
    miss += averagePrice - path[i]!
    leeway += leewayAt(i)
  }
  const bend = leeway > 0 ? clamp(miss / leeway, -MAX_BEND, MAX_BEND) : 0
  for (let i = 1; i < count; i++) path[i] = Math.round(path[i]! + bend * leewayAt(i))
}

function shapeChildren(parent: Figures, count: number, key: number): Figures[] {
  const children: Figures[] = []
  let highest = 0
  let lowest = 0
  for (let i = 0; i < count; i++) {
    // The prices are made small integers, which the JavaScript engine stores inline. Floats would each be allocated.
    const open = path[i]! | 0
    const close = path[i + 1]! | 0
    const top = Math.max(open, close)
    const bottom = Math.min(open, close)
    const high = top + wickOf(top - bottom, deviations[i]!, parent.high - top, uniform(key, 2 * i))
    const low = bottom - wickOf(top - bottom, deviations[i]!, bottom - parent.low, uniform(key, 2 * i + 1))
    children.push({ open, high, low, close, lots: 0, turnover: 0, boughtLots: 0, boughtTurnover: 0 })
    if (high > children[highest]!.high) highest = i
    if (low < children[lowest]!.low) lowest = i
  }
  children[highest]!.high = parent.high
  children[lowest]!.low = parent.low
  return children
}

/**
 * Returns the length of a wick. A smaller body gets a longer wick, so that neighbouring bars have similar ranges. A
 * wick that lacks room is shortened at random; simply clipping it would line up a row of bars on the parent's extreme.
 */
function wickOf(body: number, deviation: number, room: number, luck: number): number {
  const overshoot = (Math.sqrt(body * body + deviation * deviation * (0.3 + 3.4 * luck)) - body) / 2
  return (Math.min(overshoot, room * luck) + luck) | 0
}

/**
 * Moves volume towards the higher or the lower children until their weighted average is `price`. Otherwise their
 * turnovers would imply prices outside their own ranges.
 */
function leanShares(children: readonly Figures[], price: number): void {
  for (let round = 0, isMet = false; !isMet && round < LEAN_ROUNDS; round++) {
    let miss = 0
    let spread = 0
    for (let i = 0; i < children.length; i++) {
      const distance = middleOf(children[i]!) - price
      miss += shares[i]! * distance
      spread += shares[i]! * distance * distance
    }
    if (spread === 0) return
    isMet = true
    for (let i = 0; i < children.length; i++) {
      const lean = 1 - (miss / spread) * (middleOf(children[i]!) - price)
      if (lean < MIN_LEAN) isMet = false
      shares[i]! *= Math.max(MIN_LEAN, lean)
    }
  }
}

/** Buyers take more of a child that rises. No child gets more bought lots than it has lots. */
function shareOutBoughtLots(parent: Figures, children: readonly Figures[], key: number): void {
  const usualShare = parent.boughtLots / Math.max(1, parent.lots)
  let all = 0
  for (let i = 0; i < children.length; i++) {
    const { open, high, low, close, lots } = children[i]!
    const lean = (BUYERS_LEAN.move * (close - open)) / (high - low + 1) + BUYERS_LEAN.chance * (2 * uniform(key, i) - 1)
    shares[i] = lots * clamp(usualShare + lean, 0, 1)
    all += shares[i]!
  }
  let [covered, given, lotsAhead] = [0, 0, parent.lots]
  for (let i = 0; i < children.length; i++) {
    const child = children[i]!
    covered += shares[i]!
    lotsAhead -= child.lots
    const missing = parent.boughtLots - given
    const fair = Math.floor(parent.boughtLots * (all > 0 ? covered / all : 1) + 0.5) - given
    child.boughtLots = clamp(fair, Math.max(0, missing - lotsAhead), Math.min(child.lots, missing))
    given += child.boughtLots
  }
}

function middleOf({ high, low }: Figures): number {
  return (high + low) / 2
}

/** Turns the first `count` shares into whole numbers of the same proportions that add up to `total`. */
function shareOut(total: number, count: number): void {
  let all = 0
  for (let i = 0; i < count; i++) all += shares[i]!
  let covered = 0
  let given = 0
  for (let i = 0; i < count; i++) {
    covered += shares[i]!
    const upToHere = all > 0 ? Math.floor(total * (covered / all) + 0.5) : total
    shares[i] = upToHere - given
    given = upToHere
  }
}
