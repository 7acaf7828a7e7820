import type { ChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import type { ChanLunBi, ChanLunDirection, ChanLunXianDuan } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import { extremeOf, isBeyond, opposite } from './movements.ts'

/** One or more strokes against a segment's direction, merged as bars are. */
interface ChanLunFeatureElement {
  high: number
  low: number
  startBiIndex: number
  endBiIndex: number
}

/** The position of a segment's last stroke, and how the segment ended. */
interface SegmentEnd {
  last: number
  breakType: ChanLunXianDuan['breakType']
}

export function buildXianDuans(context: ChanLunContext): void {
  const { bis, params } = context
  context.xianDuans = []
  if (params.segmentAlgorithm === 'simple_overlap') buildXianDuansBySimpleOverlap(context)
  else buildXianDuansByFeatureSequence(context)

  const last = context.xianDuans.at(-1)
  if (last) last.isSure = isLeftBehind(last, bis)
}

function buildXianDuansByFeatureSequence(context: ChanLunContext): void {
  const { bis } = context
  for (let first = 0; first + 2 < bis.length;) {
    const end = findType1SegmentEnd(bis, first) ?? findType2SegmentEnd(bis, first)
    const last = end?.last ?? bis.length - 1
    pushXianDuan(context, first, last, end?.breakType)
    first = last + 1
  }
}

/** The segment ends where the strokes against it form a fractal. */
function findType1SegmentEnd(bis: ChanLunBi[], first: number): SegmentEnd | undefined {
  const { direction } = bis[first]!
  const sequence: ChanLunFeatureElement[] = []
  for (let i = first + 1; i < bis.length; i += 2) {
    if (!mergeFeatureSequence(sequence, bis[i]!, direction) || !endsInFractal(sequence, direction)) continue
    const before = sequence.at(-3)!
    const peak = sequence.at(-2)!
    const turn = findTurningBi(bis, peak, direction)
    const hasGap = before.low > peak.high || peak.low > before.high
    if (!hasGap) return { last: turn - 1, breakType: 'type1_nogap' }
    if (confirmGapSegmentBreak(bis, direction, turn)) return { last: turn - 1, breakType: 'type1_gap' }
  }
  return undefined
}

/** After a gap, the new segment must form a fractal of its own before the old extreme is passed. */
function confirmGapSegmentBreak(bis: ChanLunBi[], oldDirection: ChanLunDirection, turn: number): boolean {
  const oldExtreme = bis[turn]!.startFx.price
  const direction = opposite(oldDirection)
  const sequence: ChanLunFeatureElement[] = []
  for (let i = turn + 1; i < bis.length && !isBeyond(bis[i]!.endFx.price, oldExtreme, oldDirection); i += 2) {
    if (mergeFeatureSequence(sequence, bis[i]!, direction) && endsInFractal(sequence, direction)) return true
  }
  return false
}

/** The segment ends before the first stroke that passes its starting price. */
function findType2SegmentEnd(bis: ChanLunBi[], first: number): SegmentEnd | undefined {
  const against = opposite(bis[first]!.direction)
  const startPrice = bis[first]!.startFx.price
  for (let i = first + 3; i < bis.length; i += 2) {
    if (isBeyond(extremeOf(bis[i]!, against), startPrice, against)) return { last: i - 1, breakType: 'type2' }
  }
  return undefined
}

/**
 * Adds a stroke to the sequence and returns whether it opened a new element. Later merges only move an element further
 * from the one before it, so a fractal can be judged at that moment, without reading the remaining strokes.
 */
function mergeFeatureSequence(sequence: ChanLunFeatureElement[], bi: ChanLunBi, direction: ChanLunDirection): boolean {
  const { high, low, id } = bi
  const last = sequence.at(-1)
  if (!last || (high > last.high && low > last.low) || (high < last.high && low < last.low)) {
    sequence.push({ high, low, startBiIndex: id, endBiIndex: id })
    return true
  }
  const rises = sequence.length > 1 ? last.high > sequence.at(-2)!.high : direction === 'down'
  last.high = rises ? Math.max(last.high, high) : Math.min(last.high, high)
  last.low = rises ? Math.max(last.low, low) : Math.min(last.low, low)
  last.endBiIndex = id
  return false
}

function endsInFractal(sequence: ChanLunFeatureElement[], direction: ChanLunDirection): boolean {
  if (sequence.length < 3) return false
  const peak = extremeOf(sequence.at(-2)!, direction)
  return (
    isBeyond(peak, extremeOf(sequence.at(-3)!, direction), direction) &&
    isBeyond(peak, extremeOf(sequence.at(-1)!, direction), direction)
  )
}

/**
 * Returns the stroke that starts furthest in the direction, among those merged into the element. The first wins a tie.
 */
function findTurningBi(bis: ChanLunBi[], element: ChanLunFeatureElement, direction: ChanLunDirection): number {
  let turn = element.startBiIndex
  for (let i = turn + 2; i <= element.endBiIndex; i += 2) {
    if (isBeyond(bis[i]!.startFx.price, bis[turn]!.startFx.price, direction)) turn = i
  }
  return turn
}

/** A segment lasts while its strokes have a price in common. Neighbouring segments share a stroke. */
function buildXianDuansBySimpleOverlap(context: ChanLunContext): void {
  const { bis } = context
  for (let first = 0; first + 2 < bis.length;) {
    const last = findOverlapEnd(bis, first)
    if (last < first + 2) first++
    else {
      pushXianDuan(context, first, last)
      first = last
    }
  }
}

function findOverlapEnd(bis: ChanLunBi[], first: number): number {
  const against = opposite(bis[first]!.direction)
  let { high: top, low: bottom } = bis[first]!
  let farExtreme = extremeOf(bis[first]!, against)
  for (let i = first + 1; i < bis.length; i++) {
    const bi = bis[i]!
    top = Math.min(top, bi.high)
    bottom = Math.max(bottom, bi.low)
    if (top <= bottom) return i - 1
    if (!isBeyond(extremeOf(bi, against), farExtreme, against)) continue
    if (i > first + 2 && bi.direction === against) return i - 1
    farExtreme = extremeOf(bi, against)
  }
  return bis.length - 1
}

function pushXianDuan(context: ChanLunContext, first: number, last: number, breakType?: SegmentEnd['breakType']): void {
  const { bis, xianDuans } = context
  const startBi = bis[first]!
  let { high, low } = startBi
  for (let i = first + 1; i <= last; i++) {
    high = Math.max(high, bis[i]!.high)
    low = Math.min(low, bis[i]!.low)
  }
  xianDuans.push({
    id: xianDuans.length,
    direction: startBi.direction,
    startBi,
    endBi: bis[last]!,
    high,
    low,
    biCount: last - first + 1,
    isSure: true,
    breakType,
  })
}

/** The last segment is sure once two strokes follow it and one of them has moved back past its end. */
function isLeftBehind({ direction, endBi }: ChanLunXianDuan, bis: ChanLunBi[]): boolean {
  const against = opposite(direction)
  const following = bis.slice(endBi.id + 1)
  return (
    following.length >= 2 &&
    following.some((bi) => bi.direction === against && isBeyond(extremeOf(bi, against), endBi.endFx.price, against))
  )
}
