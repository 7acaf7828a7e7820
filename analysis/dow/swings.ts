import { toDowSwingConfig, type DowLevel, type DowTheoryParams } from '#packages/core/analysis/dowTheoryParams.ts'
import type { DowPoint, DowSwingPoint } from '#packages/core/analysis/DowTheoryResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { isPivotAt } from '#packages/core/indicators/series/spans.ts'

/** 1 stands for tops and -1 for bottoms. A price times its side is the greater, the more extreme it is. */
export type SwingSide = 1 | -1

const SIDES: SwingSide[] = [1, -1]

export function sideOf({ label }: DowSwingPoint): SwingSide {
  return label === 'HH' || label === 'LH' ? 1 : -1
}

export function swingsOn(side: number, swings: readonly DowSwingPoint[]): DowSwingPoint[] {
  return swings.filter((swing) => sideOf(swing) === side)
}

export function toPoint({ idx, time, price }: DowPoint): DowPoint {
  return { idx, time, price }
}

export function closePoint(bars: BarColumns, idx: number): DowPoint {
  return { idx, time: bars.time[idx]!, price: bars.close[idx]! }
}

/** Returns the swings from the bar `start` on that have a full window on both sides. */
export function detectSwings(bars: BarColumns, start: number, params: DowTheoryParams, level: DowLevel) {
  const window = windowOf(params, level)
  const swings: DowSwingPoint[] = []
  for (let i = Math.max(start, window); i < bars.length - window; i++) {
    for (const side of SIDES) {
      if (isSwing(bars, i, side, window, window)) swings.push(labelSwingPoint(bars, i, side, level, swings))
    }
  }
  return swings
}

/** Returns the bars at the right edge that will be primary swings unless a later bar passes them. */
export function detectProvisionalSwings(bars: BarColumns, params: DowTheoryParams, history: DowSwingPoint[]) {
  const window = windowOf(params, 'primary')
  const swings: DowSwingPoint[] = []
  for (let i = Math.max(window, bars.length - window); i < bars.length; i++) {
    for (const side of SIDES) {
      if (!isSwing(bars, i, side, window, bars.length - 1 - i)) continue
      swings.push({ ...labelSwingPoint(bars, i, side, 'primary', history), provisional: true })
    }
  }
  return swings
}

/** Merges the lists. When several swings lie on one bar, the one from the earliest list is kept. */
export function mergeAndDedupeSwings(...lists: DowSwingPoint[][]): DowSwingPoint[] {
  const byBar = new Map<number, DowSwingPoint>()
  for (const swing of lists.flat()) if (!byBar.has(swing.idx)) byBar.set(swing.idx, swing)
  return [...byBar.values()].sort((a, b) => a.time - b.time)
}

function labelSwingPoint(
  bars: BarColumns,
  idx: number,
  side: SwingSide,
  level: DowLevel,
  history: DowSwingPoint[],
): DowSwingPoint {
  const price = (side === 1 ? bars.high : bars.low)[idx]!
  const isHigher = price > (history.findLast((swing) => sideOf(swing) === side)?.price ?? -Infinity)
  const [higher, lower] = side === 1 ? (['HH', 'LH'] as const) : (['HL', 'LL'] as const)
  return { idx, time: bars.time[idx]!, price, label: isHigher ? higher : lower, level, fxIdx: idx }
}

function isSwing(bars: BarColumns, index: number, side: SwingSide, left: number, right: number): boolean {
  return isPivotAt(side === 1 ? bars.high : bars.low, index, side, left, right)
}

function windowOf(params: DowTheoryParams, level: DowLevel): number {
  return Math.max(1, Math.floor(toDowSwingConfig(params, level).minSwingBars))
}
