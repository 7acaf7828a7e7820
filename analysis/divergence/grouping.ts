// What divergences of the same direction and kind say together.
import type { DivergenceHitRate, DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

const MIN_RESONANCE_GAP_BARS = 2

/** Takes the records of one indicator, and marks those that begin where the one before them ended. */
export function markTripleDivergences(records: DivergenceRecord[]): void {
  for (const group of groupAlike(records.filter(isConfirmed))) {
    group.forEach((record, i) => {
      if (i > 0 && Math.abs(record.startIndex - group[i - 1]!.endIndex) <= 1) record.triple = true
    })
  }
}

/** Marks the records of different indicators that end within `window` bars of the first of them. */
export function markDivergenceResonance(records: DivergenceRecord[], window: number): void {
  const gap = Math.max(window, MIN_RESONANCE_GAP_BARS)
  for (const group of groupAlike(records)) {
    while (group.length > 0) {
      const anchorIndex = group[0]!.endIndex
      const cluster = group.splice(0, group.findLastIndex(({ endIndex }) => endIndex <= anchorIndex + gap) + 1)
      const indicators = [...new Set(cluster.map(({ indicator }) => indicator))].sort()
      if (indicators.length > 1) for (const record of cluster) record.resonance = { indicators, anchorIndex }
    }
  }
}

/**
 * Counts how often the close had moved the expected way `horizonBars` after the entry. A pivot is known only a window
 * after its bar, so an honest `entryOffset` is the pivot window.
 */
export function measureDivergenceHitRate(
  records: readonly DivergenceRecord[],
  { close, length }: BarColumns,
  horizonBars = 10,
  minSamples = 5,
  entryOffset = 0,
): DivergenceHitRate[] {
  const offset = Math.max(0, Math.floor(entryOffset))
  const settled = records.filter((record) => isConfirmed(record) && record.endIndex + offset + horizonBars < length)
  return groupAlike(settled).map((group) => {
    const { direction, kind } = group[0]!
    const moves = group.map(({ endIndex }) => close[endIndex + offset + horizonBars]! - close[endIndex + offset]!)
    const wins = moves.filter((move) => (direction === 'bull' ? move > 0 : move < 0)).length
    const samples = group.length
    return { direction, kind, samples, wins, rate: samples >= minSamples ? wins / samples : null, horizonBars }
  })
}

/** Returns the groups that are not empty, each ordered by the bar at which its records end. */
function groupAlike(records: DivergenceRecord[]): DivergenceRecord[][] {
  const ordered = records.toSorted((a, b) => a.endIndex - b.endIndex)
  return ['bear', 'bull']
    .flatMap((direction) =>
      ['classic', 'hidden'].map((kind) =>
        ordered.filter((record) => record.direction === direction && record.kind === kind),
      ),
    )
    .filter((group) => group.length > 0)
}

function isConfirmed({ confirmation }: DivergenceRecord): boolean {
  return confirmation === 'confirmed'
}
