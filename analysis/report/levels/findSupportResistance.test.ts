/*
 * Checks the search for levels from bars to result, and then its parts alone: clustering, round
 * prices, the hold rate and the histogram fallback. The expected strengths follow from the
 * tolerance and weights of the code, so a change to those shows here.
 */
import { expect, test } from 'vitest'
import { barsAlong, type Leg } from '#analysis/barsAlong.testing.ts'
import { barsOf } from '#chart/indicators/calculators/bars.testing.ts'
import { clusterLevelCandidates, findSupportResistance, levelHoldRate } from './findSupportResistance.ts'
import { histogramSupportResistance } from './histogramSupportResistance.ts'
import { roundPriceLevelCandidates, type LevelCandidate } from './levelCandidates.ts'

const candidate = (price: number, touches = 1, methods = ['peakTrough']): LevelCandidate => {
  return { price, type: 'support', methods, touches }
}

test('the edges of a range are its levels', () => {
  // The last leg ends halfway, so that both edges lie clear of the last close.
  const swings = Array.from({ length: 12 }, (_, i): Leg => [6, i % 2 ? 0 : 8])
  const { supports, resistances } = findSupportResistance(barsAlong(0, [...swings, [3, 4]]))
  const rounded = (levels: { price: number }[]) => levels.map(({ price }) => Math.round(price))
  expect(rounded(supports)).toContain(60)
  expect(rounded(resistances)).toContain(68)
})

// Prices 0.25% apart join: two touches give 29 points and one method 10. At 0.35% each stays alone
// with 18 and 10. Seven touches give 54, and four methods are capped at 35.
test.each([
  { candidates: [candidate(100), candidate(100.25)], strengths: [39] },
  { candidates: [candidate(100), candidate(100.35)], strengths: [28, 28] },
  {
    candidates: [candidate(100, 4, ['a']), ...['b', 'c', 'd'].map((way) => candidate(100, 1, [way]))],
    strengths: [89],
  },
])('levels of strength $strengths', ({ candidates, strengths }) => {
  expect(clusterLevelCandidates(candidates, 110).map(({ strength }) => strength)).toEqual(strengths)
})

// One vote for each side is a tie, which the current price decides.
test('a level that was both counts for the side on which it lies now', () => {
  const both: LevelCandidate[] = [candidate(100), { ...candidate(100), type: 'resistance' }]
  const sides = [90, 110].map((price) => clusterLevelCandidates([...both], price)[0])
  expect(sides).toMatchObject([{ type: 'resistance', isRoleReversed: true }, { type: 'support' }])
})

test.each([
  [1523.4, 1500, 1550],
  [1500, 1450, 1550],
  [10.1, 10, 10.5],
  [0.0000213, 0.000021, 0.000022],
])('around %d, %d and %d are round', (price, below, above) => {
  expect(roundPriceLevelCandidates(price).map((level) => level.price)).toEqual([below, above])
})

// Bars 6 and 11 touch 10. A close of 11 follows the first, only closes of 9 the second, so one of
// two held. Nothing touches 5, which gets the neutral half.
test('a support holds when a close soon turns up', () => {
  const bars = barsOf([...Array.from({ length: 6 }, () => 12), 10, 11, 12, 12, 12, 10, 9, 9, 9, 9])
  expect(levelHoldRate(bars, 10, 'support')).toBe(0.5)
  expect(levelHoldRate(bars, 5, 'support')).toBe(0.5)
})

test('the fallback is empty for few bars, and the price for flat ones', () => {
  const flat = (count: number) => histogramSupportResistance(barsOf(Array.from({ length: count }, () => 10)))
  expect([flat(19), flat(20)]).toEqual([{}, { support: 10, resistance: 10 }])
})
