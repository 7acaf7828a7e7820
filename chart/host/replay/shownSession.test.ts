/*
 * Compares the replay's place before a move with its place after it, and checks whether the move
 * counts as choosing a start.
 */
import { expect, test } from 'vitest'
import { isReplayStart } from './shownSession.ts'

/** The replay stands at the bar of time 50, and its bars are 10 apart. */
const BEFORE = { situation: 'active', cursorTime: 50, nextBarTime: 60 } as const

// The time of the next bar decides. A longer timeframe moves the cursor from 50 back to 0, but its
// next bar at 100 is not before 50.
test.each([
  { name: 'the first cut', before: { ...BEFORE, situation: 'selecting', cursorTime: null } as const, isStart: true },
  { name: 'a jump to an earlier bar', cursorTime: 20, nextBarTime: 30, isStart: true },
  { name: 'a step back', cursorTime: 40, nextBarTime: 50, isStart: false },
  { name: 'a longer timeframe, whose bar began earlier', cursorTime: 0, nextBarTime: 100, isStart: false },
  { name: 'a jump ahead', cursorTime: 90, nextBarTime: 100, isStart: false },
])('$name: is a start chosen? $isStart', ({ before = BEFORE, cursorTime = 50, nextBarTime = 60, isStart }) => {
  expect(isReplayStart(before, { situation: 'active', cursorTime, nextBarTime })).toBe(isStart)
})
