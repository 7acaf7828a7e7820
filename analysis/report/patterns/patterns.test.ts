/*
 * Runs single patterns by id on made-up bars and compares the findings. The bars come from drawn
 * structures, from closes that turn at listed levels, or from hand-written candles, and the
 * positions expected follow from how many bars are put in front. Several tests pair a case that
 * must be found with a near twin that must not, so that a detector which finds everything or
 * nothing fails.
 */
import { expect, test } from 'vitest'
import { barsAlong, type Leg } from '#analysis/barsAlong.testing.ts'
import { drawStructure } from '#analysis/patterns/drawStructure.testing.ts'
import { detect } from '#analysis/report/report.testing.ts'
import { loadReportTexts } from '#analysis/report/reportTexts.ts'
import { barsOf } from '#chart/indicators/calculators/bars.testing.ts'
import type { PatternId } from '#packages/core/analysis/patternVocabulary.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { PATTERN_REGISTRY } from './patternRegistry.ts'
import { patternNameKey } from './settlePatterns.ts'

const LEG_BARS = 5

/** Straight moves of five bars from one level to the next, which end two bars before the last level. */
function closesAlong(...levels: number[]): number[] {
  // Each move leaves its end level to the next one, so a turn stands in the path once, and the
  // last level is added at the end: levels 0 and 10 give 0, 2, 4, 6, 8, 10. As `slice(1)` drops
  // the first level, `leg` points at the start of the move in the full list.
  const path = levels.slice(1).flatMap((level, leg) => {
    const start = levels[leg]!
    return Array.from({ length: LEG_BARS }, (_, i) => start + ((level - start) * i) / LEG_BARS)
  })
  return [...path, levels.at(-1)!]
}

/**
 * Asks again after each added bar, as a report would while time passes, because a pattern may be
 * found only while it is recent. Fewer than 30 bars are never asked about and give false.
 */
function isFoundOnTheWay(bars: BarColumns, patternId: string): boolean {
  for (let end = 30; end <= bars.length; end++) if (detect(patternId, sliceBars(bars, 0, end)).length > 0) return true
  return false
}

test.each([
  'double_top',
  'double_bottom',
  'triple_top',
  'triple_bottom',
  'head_shoulders_top',
  'head_shoulders_bottom',
  'rising_wedge',
  'falling_wedge',
  'ascending_channel',
  'descending_channel',
  'rounding_top',
  'rounding_bottom',
] satisfies PatternId[])('a drawn %s is found', (pattern) => {
  // Collects the seeds that fail instead of stopping at the first, so that a failure shows which
  // drawings were missed.
  const missed = [1, 2, 3, 4, 5].filter((seed) => !isFoundOnTheWay(drawStructure(pattern, 'small', seed).bars, pattern))
  expect(missed).toEqual([])
})

test.each<[pattern: string, ...levels: number[]]>([
  ['ascending_triangle', 12, 2, 12, 4, 12, 6, 12, 8, 12, 10],
  ['descending_triangle', 0, 10, 0, 8, 0, 6, 0, 4, 0, 2],
  ['symmetrical_triangle', 16, 0, 14, 2, 12, 4, 10, 6, 8],
])('steep lines make a drawn %s', (pattern, ...levels) => {
  // A leg of 20 bars comes first, then one of five bars for each listed level.
  const legs: Leg[] = [[20, 0], ...levels.map((level): Leg => [LEG_BARS, level])]
  expect(isFoundOnTheWay(barsAlong(0, legs), pattern)).toBe(true)
})

/** The turns of the closes. Before the first one, price comes from afar. */
test.each<{ pattern: string; levels: number[]; found: object[] }>([
  { pattern: 'abcd_pattern', levels: [110, 104, 108, 102, 105], found: [{ type: 'bullish', position: 35 }] },
  { pattern: 'elliott_impulse', levels: [100, 106, 102, 112, 107, 111], found: [{ position: 45 }] },
  { pattern: 'elliott_impulse', levels: [100, 106, 102, 112, 105, 111], found: [] },
  { pattern: 'one_two_three_reversal', levels: [110, 104, 108, 101], found: [{ type: 'bearish', position: 35 }] },
  { pattern: 'abc_correction', levels: [125, 110, 118, 106, 109], found: [{ position: 35, startPosition: 20 }] },
  { pattern: 'elliott_correction', levels: [125, 110, 118, 106, 109], found: [{ strength: 70 }] },
  { pattern: 'gartley', levels: [100, 110, 103.8, 107.6, 102.1, 104], found: [{ type: 'bullish', position: 40 }] },
  { pattern: 'bat', levels: [100, 110, 105.5, 108.6, 101.1, 104], found: [{ type: 'bullish' }] },
  { pattern: 'butterfly', levels: [100, 110, 102.1, 107, 96, 99], found: [{ type: 'bullish' }] },
  { pattern: 'crab', levels: [100, 110, 105, 108, 93.8, 97], found: [{ type: 'bullish' }] },
  { pattern: 'shark', levels: [100, 110, 104, 113, 101, 104], found: [{ type: 'bearish', position: 35 }] },
  // D is as far from A as in a crab, but on the other side: price has only risen.
  { pattern: 'crab', levels: [100, 110, 105, 130, 126.2, 129], found: [] },
])('$pattern in closes that turn at $levels', ({ pattern, levels, found }) => {
  // The lead-in comes from the side to which the first move goes, which makes the first level a
  // turn as well. For the gartley, 100 to 110 gives 1, and price falls through 120, 115, 110 and
  // 105 to 100.
  const sign = Math.sign(levels[1]! - levels[0]!)
  const leadIn = [20, 15, 10, 5].map((distance) => levels[0]! + sign * distance)
  // Four lead-in levels of five bars each put the first listed level at bar 20 and the others five
  // bars apart. Position 35 is thus the fourth level, and 40 the fifth.
  const bars = barsOf(closesAlong(...leadIn, ...levels))
  // Compares only the fields listed, but the number of findings must match, so an empty list
  // demands that nothing is found.
  expect(detect(pattern, bars)).toMatchObject(found)
})

test('a gap is open, runs on, or is filled', () => {
  const risen = Array.from({ length: 25 }, (_, i): Partial<Candle> => ({ close: 100 + i / 10 }))
  // From the last close of 102.4 to this low is about 2 percent, between the limits of 1 and 3
  // percent in `gaps.ts`. The volume has to exceed twice the mean for the exhaustion gap.
  const gap: Partial<Candle> = { close: 105, low: 104.5, high: 105.5, volume: 250 }
  const open = barsOf([...risen, gap, 106])
  // The close of 102 lies below the 102.4 from before the gap, so the same gap now counts as
  // filled and the two open readings vanish.
  const filled = barsOf([...risen, gap, 106, 102])
  const idsIn = (bars: BarColumns) =>
    ['breakaway_gap', 'runaway_gap', 'exhaustion_gap', 'gap_fill'].filter((id) => detect(id, bars).length > 0)
  expect({ open: idsIn(open), filled: idsIn(filled) }).toEqual({
    open: ['breakaway_gap', 'runaway_gap'],
    filled: ['exhaustion_gap', 'gap_fill'],
  })
})

const candle = (open: number, high: number, low: number, close: number) => ({ open, high, low, close })

test.each([
  ['hammer', [candle(12, 12, 11, 11), candle(11, 11, 10, 10), candle(10, 10.32, 9, 10.3)]],
  ['shooting_star', [candle(10, 11, 10, 11), candle(11, 12, 11, 12), candle(12.3, 13.3, 11.98, 12)]],
  ['bullish_engulfing', [candle(11, 11, 11, 11), candle(10, 10, 10, 10), candle(9.9, 11, 9.9, 10.9)]],
  ['morning_star', [candle(12, 12, 10, 10.1), candle(10, 10.3, 9.8, 10), candle(10.1, 12, 10.1, 11.9)]],
  ['evening_star', [candle(10, 12, 10, 11.9), candle(12, 12.2, 11.7, 12), candle(11.9, 11.9, 10, 10.1)]],
  ['three_white_soldiers', [candle(10, 11, 10, 11), candle(10.5, 12, 10.5, 12), candle(11.5, 13, 11.5, 13)]],
  ['three_black_crows', [candle(13, 13, 12, 12), candle(12.5, 12.5, 11, 11), candle(11.5, 11.5, 10, 10)]],
  ['dark_cloud_cover', [candle(9, 9, 9, 9), candle(10, 12, 10, 12), candle(12.5, 12.5, 10.5, 10.6)]],
])('%s is found among the last ten bars only', (pattern, candles) => {
  const still = (count: number) => Array.from({ length: count }, () => candles.at(-1)!.close)
  // With 20 bars in front, the three candles stand at bars 20 to 22. Ten later bars make bar 22
  // the eleventh from the end, just too old.
  const at = (later: number) => detect(pattern, barsOf([...still(20), ...candles, ...still(later)]))
  expect(at(0)).toMatchObject([{ position: 22 }])
  expect(at(10).filter(({ position }) => position <= 22)).toEqual([])
})

test('a forming bar is no dry-up', () => {
  // The last bar trades 5 against 1000 before. The same bars are checked with and without the
  // argument 29, which shows that this argument alone suppresses the finding.
  const falling = Array.from({ length: 30 }, (_, i) => ({ close: 100 - i, volume: i === 29 ? 5 : 1000 }))
  expect(detect('dryup_volume_bottom', barsOf(falling), 29)).toEqual([])
  expect(detect('dryup_volume_bottom', barsOf(falling))).toMatchObject([{ position: 29 }])
})

test('a range is left upwards or downwards, and says so', () => {
  const bars = (last: number) => barsOf([...Array.from({ length: 40 }, (_, i) => 100 + (i % 3)), last])
  expect([110, 90].map((last) => detect('range_breakout', bars(last))[0]!.type)).toEqual(['bullish', 'bearish'])
})

test('every pattern has a name', async () => {
  const translate = await loadReportTexts('en')
  // A key that comes back unchanged counts as a missing name.
  const unnamed = PATTERN_REGISTRY.map(({ id }) => patternNameKey({ patternId: id })).filter(
    (key) => translate(key) === key,
  )
  // The fixed count has to change with each entry added to or removed from the registry.
  expect({ count: PATTERN_REGISTRY.length, unnamed }).toEqual({ count: 67, unnamed: [] })
})
