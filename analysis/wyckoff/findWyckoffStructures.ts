// Finds trading ranges, and reads Wyckoff's events and phases from what their bars did.
import type { WyckoffEvent, WyckoffStructure } from '#packages/core/analysis/wyckoff.ts'
import type { WyckoffEventType, WyckoffPhase } from '#packages/core/analysis/wyckoffVocabulary.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { atrFromFirstBar } from '#packages/core/indicators/series/prices.ts'
import { highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'

export const MIN_WYCKOFF_BARS = 120

const RANGE = { bars: 30, maxHeightAtr: 6, moveBars: 40 }
/** A bar within this share of the height from an edge is at that edge. */
const EDGE_SHARE = 0.25
/** A close this many ATR beyond an edge is a break, unless one of the next `holdBars` closes comes back. */
const BREAK = { atr: 0.5, holdBars: 3 }
/** The bars on each side that a climax, a test or a pullback must stand out from. */
const TURN_BARS = 3
const ATR_PERIOD = 14
const VOLUME = { meanBars: 20, high: 1.5, low: 0.7 }
const PNF = { boxesPerHeight: 10, reversal: 3 }

/** 1 is up, −1 down. Multiplying prices by it turns every rule for tops into the rule for bottoms. */
type Side = 1 | -1

interface Range {
  first: number
  /** The direction of the move that led into it. */
  move: Side
  support: number
  resistance: number
  /** The first bar that came back into the half of the climax. The first reaction ends before it. */
  returned: number
}

interface Scan {
  bars: BarColumns
  atr: Column
}

/** Returns the structures from the oldest to the newest. All bars must be closed. */
export function findWyckoffStructures(bars: BarColumns): WyckoffStructure[] {
  const scan = { bars, atr: atrFromFirstBar(bars, ATR_PERIOD) }
  const structures: WyckoffStructure[] = []
  for (let first = RANGE.moveBars; first + RANGE.bars <= bars.length; first++) {
    const range = rangeAt(scan, first, -1) ?? rangeAt(scan, first, 1)
    if (!range) continue
    const exit = findExit(scan, range)
    structures.push(describeStructure(scan, range, exit))
    first = exit.breakout?.index ?? bars.length
  }
  return structures
}

/** A range begins with the climax of a move, and its closes cross it and come back. A mere slow trend does neither. */
function rangeAt({ bars, atr }: Scan, first: number, move: Side): Range | undefined {
  if (!isTurn(bars, first, move)) return undefined
  const { close } = bars
  const last = first + RANGE.bars - 1
  const [support, resistance] = [lowestIn(close, first, last), highestIn(close, first, last)]
  const height = resistance - support
  if (!(height > 0 && height <= RANGE.maxHeightAtr * atr[last]!)) return undefined

  const climaxEdge = move > 0 ? resistance : support
  const depthOf = (price: number) => (move * (climaxEdge - price)) / height
  const origin = (move > 0 ? lowestIn : highestIn)(close, first - RANGE.moveBars, first)
  if (depthOf(close[first]!) > EDGE_SHARE || depthOf(origin) - depthOf(close[first]!) < 1) return undefined
  const crossed = findBar(first, last, (i) => depthOf(close[i]!) > 1 - EDGE_SHARE)
  const returned = findBar(crossed ?? Infinity, last, (i) => depthOf(close[i]!) < 0.5)
  return returned === undefined ? undefined : { first, move, support, resistance, returned }
}

/** Follows the range up to its break. A piercing on the last bars is neither, until it is known whether it holds. */
function findExit({ bars, atr }: Scan, range: Range) {
  const piercings: { index: number; side: Side }[] = []
  for (let index = range.first + RANGE.bars; index + BREAK.holdBars < bars.length; index++) {
    for (const side of [1, -1] as const) {
      const beyond = (price: number) => side * (price - edgeOf(range, side))
      const margin = BREAK.atr * atr[index]!
      if (beyond(extremeOf(bars, index, side)) < margin) continue
      const back = findBar(index, index + BREAK.holdBars, (i) => beyond(bars.close[i]!) <= 0)
      if (back === undefined && beyond(bars.close[index]!) >= margin) return { piercings, breakout: { index, side } }
      if (back !== undefined && isTurn(bars, index, side)) piercings.push({ index, side })
    }
  }
  return { piercings, breakout: undefined }
}

function describeStructure(
  scan: Scan,
  range: Range,
  { piercings, breakout }: ReturnType<typeof findExit>,
): WyckoffStructure {
  const { bars } = scan
  const { first, move, support, resistance } = range
  const height = resistance - support
  const against = -move as Side
  const side = breakout?.side ?? against
  const last = breakout ? breakout.index - 1 : bars.length - 1
  const edge = edgeOf(range, side)
  const levels = {
    invalidation: side > 0 ? lowestIn(bars.low, first, last) : highestIn(bars.high, first, last),
    measured1: edge + side * height,
    measured2: edge + 2 * side * height,
  }
  const outcome = breakout && followBreak(scan, breakout, edge, levels)

  const reactionPrice =
    against > 0 ? highestIn(bars.high, first + 1, range.returned) : lowestIn(bars.low, first + 1, range.returned)
  const reaction = findBar(first + 1, range.returned, (i) => extremeOf(bars, i, against) === reactionPrice)!
  const tests = findTests(bars, range, last).filter((index) => !piercings.some((piercing) => piercing.index === index))
  const shakeout = piercings.find((piercing) => piercing.side !== side)?.index
  const events = [
    eventAt(scan, move > 0 ? 'bc' : 'sc', first, move),
    eventAt(scan, 'ar', reaction, against),
    ...tests.map((index) => ({ ...eventAt(scan, 'st', index, move), major: false })),
    ...piercings.map((each) => ({
      ...eventAt(scan, each.side > 0 ? 'ut' : 'spring', each.index, each.side),
      major: each.side !== side,
    })),
    ...(breakout ? [eventAt(scan, side > 0 ? 'sos' : 'sow', breakout.index, side)] : []),
    ...(outcome?.pullback ? [eventAt(scan, side > 0 ? 'lps' : 'lpsy', outcome.pullback, -side as Side)] : []),
  ].sort((a, b) => a.t - b.t)
  const majorCount = events.filter(({ major }) => major).length

  const firstTest = tests.find((index) => index < (shakeout ?? Infinity))
  const phases = toPhases(bars, { A: first, B: firstTest, C: shakeout, D: breakout?.index, E: outcome?.reachedFirst })
  const { phase } = phases.at(-1)!
  return {
    id: `wyckoff-${bars.time[first]}`,
    kind: `${side === move ? 're' : ''}${side > 0 ? 'accumulation' : 'distribution'}`,
    hypothesis: !breakout,
    state: outcome?.state ?? 'forming',
    phase,
    phases,
    unproven: phase === 'A',
    springMissing: !!breakout && shakeout === undefined,
    confidence: majorCount >= 5 ? 'high' : majorCount >= 3 ? 'medium' : 'low',
    detectedAt: bars.time[first + RANGE.bars - 1]!,
    range: { startT: bars.time[first]!, endT: breakout ? bars.time[breakout.index]! : 0, support, resistance },
    events,
    levels: { ...levels, measured1: Math.max(0, levels.measured1), measured2: Math.max(0, levels.measured2) },
    pnf: countPointAndFigure(bars.close, range, last, side),
  }
}

function findTests(bars: BarColumns, range: Range, last: number): number[] {
  const { move, returned } = range
  const reach = EDGE_SHARE * (range.resistance - range.support)
  const indexes = Array.from({ length: last - returned + 1 }, (_, i) => returned + i)
  return indexes.filter(
    (i) => move * (edgeOf(range, move) - extremeOf(bars, i, move)) <= reach && isTurn(bars, i, move),
  )
}

function followBreak(
  { bars, atr }: Scan,
  { index, side }: { index: number; side: Side },
  edge: number,
  levels: WyckoffStructure['levels'],
) {
  const reaches = (level: number, until: number) =>
    findBar(index, until, (i) => side * (extremeOf(bars, i, side) - level) >= 0)
  const failed = findBar(index, bars.length - 1, (i) => side * (bars.close[i]! - levels.invalidation) < 0)
  const completed = reaches(levels.measured2, failed ?? bars.length - 1)
  const last = completed ?? failed ?? bars.length - 1
  const holds = (i: number) => side * (bars.close[i]! - edge) >= -BREAK.atr * atr[i]!
  const turn = findBar(index + 1, last, (i) => isTurn(bars, i, -side as Side))
  return {
    state:
      completed !== undefined
        ? ('completed' as const)
        : failed !== undefined
          ? ('failed' as const)
          : ('confirmed' as const),
    reachedFirst: reaches(levels.measured1, last),
    pullback: turn !== undefined && holds(turn) ? turn : undefined,
  }
}

function toPhases({ time }: BarColumns, starts: Record<WyckoffPhase, number | undefined>): WyckoffStructure['phases'] {
  const begun = Object.entries(starts).flatMap(([phase, index]) =>
    index === undefined ? [] : { phase: phase as WyckoffPhase, fromT: time[index]! },
  )
  return begun.map((each, i) => ({ ...each, toT: begun[i + 1]?.fromT ?? 0 }))
}

/** The wider the range, the more columns it has, and the further the count reaches from its two edges. */
function countPointAndFigure(close: Column, range: Range, last: number, side: Side): WyckoffStructure['pnf'] {
  const box = (range.resistance - range.support) / PNF.boxesPerHeight
  let [columns, direction, extreme] = [1, -range.move, close[range.first]!]
  for (let i = range.first + 1; i <= last; i++) {
    const advance = direction * (close[i]! - extreme)
    if (advance <= -PNF.reversal * box) [columns, direction, extreme] = [columns + 1, -direction, close[i]!]
    else if (advance > 0) extreme = close[i]!
  }
  const targetFrom = (edge: Side) => Math.max(0, edgeOf(range, edge) + side * columns * box * PNF.reversal)
  return { columns, box, reversal: PNF.reversal, conservative: targetFrom(-side as Side), aggressive: targetFrom(side) }
}

function eventAt({ bars, atr }: Scan, type: WyckoffEventType, index: number, side: Side): WyckoffEvent {
  const meanVolume =
    bars.volume.subarray(index - VOLUME.meanBars, index).reduce((sum, volume) => sum + volume, 0) / VOLUME.meanBars
  const volumeRatio = meanVolume > 0 ? roundTo(bars.volume[index]! / meanVolume, 2) : 0
  const volumeClass = volumeRatio >= VOLUME.high ? 'high' : volumeRatio <= VOLUME.low ? 'low' : 'normal'
  const spreadAtr = roundTo((bars.high[index]! - bars.low[index]!) / atr[index]! || 0, 2)
  return {
    type,
    t: bars.time[index]!,
    p: extremeOf(bars, index, side),
    major: true,
    volumeRatio,
    spreadAtr,
    ...(meanVolume > 0 && { volumeClass }),
  }
}

/** Whether the bar reaches further to the side than those before it, and at least as far as those after it. */
function isTurn(bars: BarColumns, index: number, side: Side): boolean {
  if (index + TURN_BARS >= bars.length) return false
  const lead = (other: number) => side * (extremeOf(bars, index, side) - extremeOf(bars, other, side))
  for (let step = 1; step <= TURN_BARS; step++) if (lead(index - step) <= 0 || lead(index + step) < 0) return false
  return true
}

function extremeOf({ high, low }: BarColumns, index: number, side: Side): number {
  return (side > 0 ? high : low)[index]!
}

function edgeOf({ support, resistance }: Range, side: Side): number {
  return side > 0 ? resistance : support
}

function findBar(first: number, last: number, holds: (index: number) => boolean): number | undefined {
  for (let i = first; i <= last; i++) if (holds(i)) return i
  return undefined
}
