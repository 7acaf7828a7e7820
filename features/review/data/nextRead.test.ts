/*
 * Pins when figures are read again, given their failures, lateness and next change. "soon" wins
 * over a set time: late figures with `nextAtMs` 7 give "soon", while a missing sign-in alone
 * leaves the 7 standing.
 */
import { expect, test } from 'vitest'
import type { ReviewFailure } from './failures.ts'
import { nextReadOf } from './useReviewData.ts'

const REFUSED: ReviewFailure = { source: 'limitList', reason: 'loginNeeded' }
const FAILED: ReviewFailure = { source: 'indexQuotes', reason: 'serviceRetry' }

test.each([
  { name: 'what only lacks an account waits for the sign-in', loaded: { failures: [REFUSED] }, next: undefined },
  { name: 'public figures renew beside it', loaded: { failures: [REFUSED], nextAtMs: 7 }, next: 7 },
  { name: 'a source that failed beside it is read again', loaded: { failures: [REFUSED, FAILED] }, next: 'soon' },
  { name: 'late figures are read again', loaded: { failures: [], isLate: true, nextAtMs: 7 }, next: 'soon' },
])('$name', ({ loaded, next }) => {
  expect(nextReadOf(loaded)).toBe(next)
})
