/*
 * Checks, without rendering anything, what a typed count comes to and which movements count as a
 * swipe from the edge.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { readCustomTimeframe, type TimeframeUnit } from './customTimeframeInput.ts'
import { stepOf } from './edgeSwipe.ts'

// Awaited before the tests are declared, since they expect English messages and labels.
await speak('en')

test.each<{ count: string; unit?: TimeframeUnit; is: object }>([
  { count: ' ', is: { kind: 'empty' } },
  { count: '-3', is: { kind: 'invalid', message: 'Enter a whole number above 0' } },
  { count: '1000', is: { kind: 'invalid', message: 'The largest number is 999' } },
  { count: '90', is: { kind: 'create', label: '90 min', blocked: null } },
  { count: '60', is: { kind: 'existing', label: '1 h' } },
  { count: '1', unit: 'D', is: { kind: 'existing', label: 'Daily' } },
])('"$count" as a timeframe', ({ count, unit = 'm', is }) => {
  // Compares only the fields that a row lists, so the rows can leave out the timeframe itself.
  expect(readCustomTimeframe({ count, unit, customs: [], symbol: null }, t)).toMatchObject(is)
})

// Over 100 px the slope limit of 0.6 allows 60 px of straying, so 61 fails. The minimum length is
// 80 px, so 79 fails.
test.each([
  { name: 'too short', edge: 'right', by: { x: -79, y: 0 }, step: undefined },
  { name: 'too steep', edge: 'right', by: { x: -100, y: 61 }, step: undefined },
  { name: 'steep enough', edge: 'right', by: { x: -100, y: 60 }, step: 1 },
  { name: 'from the left edge', edge: 'left', by: { x: 100, y: 0 }, step: -1 },
  { name: 'out of the page', edge: 'left', by: { x: -100, y: 0 }, step: undefined },
] as const)('a swipe that is $name', ({ edge, by, step }) => {
  // The start is the origin, so `by` is also the end point.
  expect(stepOf({ edge, x: 0, y: 0 }, by)).toBe(step)
})
