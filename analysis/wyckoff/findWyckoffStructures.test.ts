/*
 * Checks which structures are found in bars built from a few price turns. Each structure is
 * shortened to one line of text, and each case is run a second time with its prices mirrored.
 * Straight trends must give nothing.
 */
import { expect, test } from 'vitest'
import { barsThrough, withPrices, type Turn } from '#analysis/chanlun/bars.testing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { findWyckoffStructures } from './findWyckoffStructures.ts'

/** A fall to 100, then closes between 100 and 106. */
const RANGE: Turn[] = [160, [100, 70], 106, 101, 105, 101, 105, 102, 105]
/**
 * The dip to 98 passes the floor of 100, but the close is back at 102 one turn later, so it is a
 * piercing and not a break.
 */
const SPRING: Turn[] = [
  [101, 4],
  [98, 1],
  [102, 1],
]

function barsOf(turns: Turn[]): BarColumns {
  const bars = barsThrough(turns, 4)
  return { ...bars, high: bars.high.map((price) => price + 0.5), low: bars.low.map((price) => price - 0.5) }
}

function summaryOf(bars: BarColumns) {
  return findWyckoffStructures(bars).map(({ kind, state, phase, events, springMissing }) => {
    // Minor events, such as the `st` tests, stay out of the summary.
    const major = events.filter((event) => event.major).map(({ type }) => type)
    return `${kind} ${state} ${phase}: ${major.join(' ')}${springMissing ? ' (no spring)' : ''}`
  })
}

test.each<{ turns: Turn[]; found: string; mirrored: string }>([
  { turns: RANGE, found: 'accumulation forming B: sc ar', mirrored: 'distribution forming B: bc ar' },
  {
    turns: [...RANGE, ...SPRING, [111, 8], [107, 4], [120, 10]],
    found: 'accumulation completed E: sc ar spring sos lps',
    mirrored: 'distribution completed E: bc ar ut sow lpsy',
  },
  {
    turns: [...RANGE, [96, 9]],
    found: 'redistribution confirmed D: sc ar sow (no spring)',
    mirrored: 'reaccumulation confirmed D: bc ar sos (no spring)',
  },
  {
    turns: [...RANGE, [103, 3], [110, 8], [94, 14]],
    found: 'accumulation failed D: sc ar sos (no spring)',
    mirrored: 'distribution failed D: bc ar sow (no spring)',
  },
])('finds $found, and its mirror image', ({ turns, found, mirrored }) => {
  const bars = barsOf(turns)
  // The fall to 100 becomes a rise to 300 − 100 = 200, so `sc` turns into `bc`.
  expect([summaryOf(bars), summaryOf(withPrices(bars, (price) => 300 - price))]).toEqual([[found], [mirrored]])
})

// In a steady rise later highs are higher and earlier lows are lower, so no bar passes as a
// climax.
test.each([101, 130, 400])('a straight trend from 100 to %d has no range', (end) => {
  expect(findWyckoffStructures(barsOf([100, [end, 300]]))).toEqual([])
})
